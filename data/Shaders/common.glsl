// Stands in front of every shader. A shader file has the functions
//     vec4 vertex()      gives the place in clip space (y up, depth 0 to 1)
//     vec4 fragment()    gives the colour
// under #ifdef VERTEX and FRAGMENT, and passes values from one to the other with VARYING.
// Vertex components that it names with //@vertex are there as position, normal, colour, texCoord0 ...
// Frames, images and texture coordinates begin at the top left.

#if !defined(VERTEX) || !defined(POSED)
uniform mat4 objectToWorld;
#endif
uniform mat4 worldToView;
uniform mat4 worldToClip;

// The slice of a volume that lies at z, from 0 to 1.
vec4 volumeSlice(sampler2DArray volume, vec3 at)
{
    return texture(volume, vec3(at.xy, floor(at.z * float(textureSize(volume, 0).z))));
}

#ifdef POSED
// The lights of each copy lie there too.
uniform samplerBuffer lights;
#ifdef VERTEX
flat out int firstLight;
#else
flat in int firstLight;
#endif
#define lightTexel(index) texelFetch(lights, first + index)
void findLights(int first) { FIND_LIGHTS }
#endif

#ifdef VERTEX
#define VARYING out

vec4 vertex();

#ifdef POSED
// Copies of a mesh are drawn in one call. The matrices of each lie in one buffer with those of all others: three texels
// for its way into the world, then the place of its bones, whether vertices follow one alone, and the place of its lights.
uniform samplerBuffer matrices;
uniform ivec2 matrixPlace; // of the first copy, and from one to the next

mat4 objectToWorld;
int firstBone;
bool singleBone;

void findCopy()
{
    int place = matrixPlace.x + matrixPlace.y * gl_InstanceID;
    vec4 a = texelFetch(matrices, place), b = texelFetch(matrices, place + 1), c = texelFetch(matrices, place + 2);
    objectToWorld = mat4(vec4(a.xyz, 0.0), vec4(a.w, b.xy, 0.0), vec4(b.zw, c.x, 0.0), vec4(c.yzw, 1.0));
    vec4 bones = texelFetch(matrices, place + 3);
    firstBone = int(bones.x);
    singleBone = bones.y > 0.0;
    firstLight = int(bones.z);
}

mat3x4 boneMatrix(uint bone)
{
    int place = firstBone + int(bone) * 3;
    vec4 a = texelFetch(matrices, place), b = texelFetch(matrices, place + 1), c = texelFetch(matrices, place + 2);
    return mat3x4(a.x, a.w, b.z, c.y, a.y, b.x, b.w, c.z, a.z, b.y, c.x, c.w);
}

// Object space to object space, by the bones that the vertex follows: point * matrix, with w 1 for places and 0 for
// directions.
mat3x4 poseMatrix(uvec4 indices, vec4 weights)
{
    mat3x4 matrix = boneMatrix(indices.x);
    if (singleBone || weights.x == 1.0)
        return matrix;
    matrix = matrix * weights.x + boneMatrix(indices.y) * weights.y;
    if (weights.z > 0.0) // indices without weight may lead anywhere
        matrix += boneMatrix(indices.z) * weights.z;
    if (weights.w > 0.0)
        matrix += boneMatrix(indices.w) * weights.w;
    return matrix;
}

vec4 pose(vec4 point, uvec4 indices, vec4 weights) { return vec4(point * poseMatrix(indices, weights), point.w); }
#endif

vec4 toWorld(vec4 object) { return objectToWorld * object; }
vec4 project(vec4 world) { return worldToClip * world; }

void main()
{
#ifdef POSED
    findCopy();
    findLights(firstLight);
#endif
    vec4 place = vertex();
    gl_Position = vec4(place.x, -place.y, 2.0 * place.z - place.w, place.w);
}
#endif

// --- what shaders take with //@use ---

//@group lights
//@param engine vec3 DirLight0_Dir = 0 -1 0
//@param engine vec4 DirLight0_Diffuse
//@param engine vec3 DirLight1_Dir = 0 -1 0
//@param engine vec4 DirLight1_Diffuse
//@param engine vec4 PointLight0_Position_AttenStart
//@param engine vec4 PointLight0_Diffuse_AttenInvRange
//@param engine vec4 PointLight1_Position_AttenStart
//@param engine vec4 PointLight1_Diffuse_AttenInvRange
//@param engine vec4 PointLight2_Position_AttenStart
//@param engine vec4 PointLight2_Diffuse_AttenInvRange
//@param engine vec4 PointLight3_Position_AttenStart
//@param engine vec4 PointLight3_Diffuse_AttenInvRange
//@param engine vec4 SHLight[7]
//@param engine vec4 PointLightActive = 1 1 1 1
// That one says which lights have shadow maps. No shader here takes those: point lights shine without.

#ifdef USE_LIGHTS
// Light from all around, as the seven constants describe it.
vec3 surroundingLight(vec3 normal)
{
    vec4 n = vec4(normal, 1.0);
    vec4 products = normal.xyzz * normal.yzzx;
    vec3 light = vec3(dot(SHLight[0], n), dot(SHLight[1], n), dot(SHLight[2], n));
    light += vec3(dot(SHLight[3], products), dot(SHLight[4], products), dot(SHLight[5], products));
    light += SHLight[6].rgb * (normal.x * normal.x - normal.y * normal.y);
    return max(light, vec3(0.0));
}

vec3 pointLight(vec4 positionStart, vec4 diffuseRange, vec3 place, vec3 normal)
{
    vec3 way = positionStart.xyz - place;
    float distance = max(length(way), 0.0001);
    float strength = clamp(1.0 - (distance - positionStart.w) * diffuseRange.w, 0.0, 1.0);
    return diffuseRange.rgb * strength * max(dot(normal, way / distance), 0.0);
}

// What falls on a surface, to be multiplied with its colour. Place and normal in the world; shadow 0 to 1 is what
// is left of the first light.
vec3 lightWith(vec3 near, vec3 normal, float shadow)
{
    vec3 light = surroundingLight(normal);
    light += DirLight0_Diffuse.rgb * shadow * max(-dot(normal, DirLight0_Dir), 0.0);
    light += DirLight1_Diffuse.rgb * max(-dot(normal, DirLight1_Dir), 0.0);
    return light + near * max(1.0 - 0.6 * light.g, 0.3); // a flash that lights up the night hardly shows at noon
}

// The same with the object's own four point lights as what is near.
vec3 lightOn(vec3 place, vec3 normal, float shadow)
{
    vec3 near = pointLight(PointLight0_Position_AttenStart, PointLight0_Diffuse_AttenInvRange, place, normal);
    near += pointLight(PointLight1_Position_AttenStart, PointLight1_Diffuse_AttenInvRange, place, normal);
    near += pointLight(PointLight2_Position_AttenStart, PointLight2_Diffuse_AttenInvRange, place, normal);
    near += pointLight(PointLight3_Position_AttenStart, PointLight3_Diffuse_AttenInvRange, place, normal);
    return lightWith(near, normal, shadow);
}
#endif

//@group flashes
//@param engine texture g_texPointLightmap = black clamp

#ifdef USE_FLASHES
uniform vec2 pointLightmapSizeInv;

// All point lights as they are seen from above. For what is large or made of pieces: four lights for each piece of
// the ground would leave seams in a fight.
vec3 flashesAt(vec3 place)
{
    vec3 light = textureLod(g_texPointLightmap, place.xz * pointLightmapSizeInv + 0.5, 0.0).rgb;
    return light * max(light.r, max(light.g, light.b));
}
#endif

//@group fogofwar
//@param engine texture FOWTexture = black clamp
//@option FOW

#ifdef USE_FOGOFWAR
uniform vec4 FOWTextureWorldScaleOffset;

// 0: in sight, 1: never seen.
float hiddenAt(vec3 place)
{
#ifdef FOW_OFF
    return 0.0;
#else
    return texture(FOWTexture, place.xz * FOWTextureWorldScaleOffset.xy + FOWTextureWorldScaleOffset.zw).r;
#endif
}

// Explored land, at 0.5, keeps its fires; where nobody has been, nothing shows above the ground.
float knownShare(float hidden)
{
    return 1.0 - smoothstep(0.6, 0.85, hidden);
}
#endif

//@group haze
//@param engine texture lightscatter_Texture = black clamp

#ifdef USE_HAZE
uniform vec4 fogConstant; // start and 1 / length, towards the sun and away from it
uniform vec3 fog_light_direction; // to the sun

// What is left of a colour on its way to the eye. Place in the world.
vec3 throughHaze(vec3 colour, vec3 place)
{
    if (fogConstant.y + fogConstant.w == 0.0)
        return colour;
    vec3 seen = (worldToView * vec4(place, 1.0)).xyz;
    float distance = max(length(seen), 0.0001);
    vec3 way = transpose(mat3(worldToView)) * (seen / distance);
    vec2 along = clamp((distance - fogConstant.xz) * fogConstant.yw, 0.0, 1.0);
    vec4 towards = texture(lightscatter_Texture, vec2(along.x, 0.25));
    vec4 away = texture(lightscatter_Texture, vec2(along.y, 0.75));
    vec4 haze = mix(away, towards, 0.5 + 0.5 * dot(way, fog_light_direction));
    return mix(colour, haze.rgb, haze.a);
}
#endif

//@group shadows
//@param engine shadow ShadowTexture = clamp
//@param engine shadow NearShadowTexture = clamp
//@option shadow pcf

#ifdef USE_SHADOWS
uniform mat4 ShadowMatrix, NearShadowMatrix; // from the world to texture and depth
uniform float g_shadow_intensity;

bool isInShadowMap(vec3 at) { return all(lessThanEqual(abs(at - 0.5), vec3(0.5))); }

float sunlightIn(sampler2DShadow map, vec3 at, int samples)
{
    vec2 texel = 1.0 / vec2(textureSize(map, 0));
    float lit = 0.0;
    for (int i = 0; i < samples; ++i)
        lit += texture(map, vec3(at.xy + (vec2(i & 1, i >> 1) - 0.5) * texel, at.z));
    return mix(1.0 - g_shadow_intensity, 1.0, lit / float(samples));
}

// What is left of the sun's light, for lightOn. The place lies a little outside of the surface, or that would shade
// itself. One sample gives a harder edge than four.
float sunlightFrom(vec3 place, int samples)
{
#ifdef SHADOW_DUAL
    vec3 close = (NearShadowMatrix * vec4(place, 1.0)).xyz;
    if (isInShadowMap(close))
        return sunlightIn(NearShadowTexture, close, samples);
#endif
#if defined(SHADOW_SINGLE) || defined(SHADOW_DUAL)
    vec3 at = (ShadowMatrix * vec4(place, 1.0)).xyz;
    if (isInShadowMap(at))
        return sunlightIn(ShadowTexture, at, samples);
#endif
    return 1.0;
}

#ifdef PCF_POINT
float sunlightAt(vec3 place) { return sunlightFrom(place, 1); }
#else
float sunlightAt(vec3 place) { return sunlightFrom(place, 4); }
#endif
#endif

//@group sky
//@param engine texture env_map = black
//@param engine vec2 atmosphericSkyBlend = 0 1

#ifdef USE_SKY
// What one sees there, without the sun itself. Below the horizon: the horizon. The atmosphere may turn the sky, by
// radians, and make it brighter or darker.
vec3 skyColour(vec3 direction)
{
    float height = asin(clamp(direction.y, 0.0, 1.0)) / 1.5707964;
    vec2 level = direction.xz == vec2(0.0) ? vec2(0.0, 1.0) : direction.xz; // straight up there is no side
    float side = (atan(level.x, level.y) - atmosphericSkyBlend.x) / 6.2831853;
    return texture(env_map, vec2(side, clamp(1.0 - height, 0.02, 0.98))).rgb * atmosphericSkyBlend.y;
}
#endif

//@group solid
//@vertex 0 1? 2? 3 4 5 8 12? 13?
//@state cull
//@option nonormalmap
//@param texture normalMap
//@param texture glossTex = black
//@param texture teamTex
//@param vec4 teamColour = 0.5 0.5 0.5 1
//@param float emission
//@param float soldierLight

//@group grass

#ifdef USE_GRASS
float grassNoise(vec2 p)
{
    vec2 cell = floor(p), f = smoothstep(0.0, 1.0, p - cell);
    vec4 corners = fract(sin(vec4(dot(cell, vec2(127.1, 311.7)), dot(cell + vec2(1, 0), vec2(127.1, 311.7)),
                                  dot(cell + vec2(0, 1), vec2(127.1, 311.7)), dot(cell + vec2(1, 1), vec2(127.1, 311.7)))) *
                         43758.5453);
    return mix(mix(corners.x, corners.y, f.x), mix(corners.z, corners.w, f.x), f.y);
}

// Grass and earth in patches, so that one sees how fast the camera moves.
vec3 grassColour(vec2 p)
{
    float patches = grassNoise(p * 0.06) * 0.6 + grassNoise(p * 0.23) * 0.3 + grassNoise(p * 1.1) * 0.1;
    vec3 colour = mix(vec3(0.30, 0.36, 0.17), vec3(0.47, 0.41, 0.28), smoothstep(0.45, 0.62, patches));
    return colour * (0.85 + 0.3 * grassNoise(p * 2.7));
}
#endif

#ifdef FRAGMENT
#define VARYING in

uniform vec4 flatColour;
uniform float alphaScale;

layout(location = 0) out vec4 target0;

vec4 fragment();

void main()
{
#ifdef POSED
    findLights(firstLight);
#endif
    vec4 result = fragment();
    target0 = flatColour.a > 0.0 ? flatColour : vec4(result.rgb, result.a * alphaScale);
}
#endif
