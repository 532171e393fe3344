// Models. Skinned or rigid: a mesh without bones follows a matrix that leaves it where it is.
//
// diffuseTex  the colour; alpha cuts leaves and billboards out
// normalMap   r along u, g along v, b outwards
// glossTex    r how much it shines, g how sharply, b how much it takes the team's dye, a how much it glows
// teamTex     the dye: mid grey leaves a colour as it is. Without it teamColour is the dye.

//@use lights haze shadows fogofwar
//@option shadowcaster scarring highlight camouflage
//@state replace
//@param engine mat43 blendMatrix[1]
//@param engine volume os_diffuse = clamp
//@param texture diffuseTex
//@param vec4 camouflageColour = 0.6 0.7 0.6 1
//@param instance vec4 uvOffset

// Solid things; common.glsl lists their parameters. emission: how bright glow is. soldierLight: how much it takes of the
// light that makes soldiers stand out.
//@shader model
//@use solid

// The same with the colour of its shine, and its occlusion, in textures of their own. Each texture costs much without a
// graphics card, also one that is missing.
//@shader model_detailed
//@use solid
//@param texture occlusionTex
//@param texture specularTex

// Panels and ribbons of buildings. texCoord2 leads into the flat atlas damageTex, unless it is negative: r is the light
// that soot and cracks leave, where g is above a half coreTex shows (by texCoord1), where a is below a half is the hole.
// Nothing is drawn where texCoord3, the distances in front of two planes, is above 0.
//@shader model_building
//@use solid
//@vertex 0 1? 2? 3 4 5 8 9 10 11? 12? 13?
//@param texture damageTex
//@param texture coreTex

// Leaves and nets: diffuseTex alone, seen from both sides and lit by the normals that the artist gave them. windSway: how
// far a breeze moves what is 10 units above the model's foot.
//@shader model_alpha
//@vertex 0 1? 2? 3 6? 8
//@option treedetail
//@param float windSway

// The same, modelled around its origin in x and y, which turn to the eye's right and up.
//@shader model_billboard
//@vertex 0 1? 2? 3 6? 8

#ifndef USE_SOLID
#define CUT_OUT
#endif

VARYING vec2 uv;
#ifdef SHADER_model_building
VARYING vec4 damageAndCuts;
VARYING vec2 coreUv;
#endif
#ifndef SHADOWCASTER_ON
VARYING vec3 place;
VARYING vec3 outwards;
#ifdef CUT_OUT
// Leaves fill the frame many times over, so all but sun and texture is settled at their corners.
VARYING vec3 shadeLight; // already dimmed by paint, fog of war and haze, as the sunlight is
VARYING vec3 sunLight;
VARYING vec3 hazeLight;
#elif defined(SCARRING_ON)
VARYING vec4 scars[2];  // u, v, slice, and the number of the scar or 0
VARYING vec2 scarCheck; // the squares of the numbers
#else
VARYING vec3 alongU;
VARYING vec3 alongV;
#endif
#endif

uniform vec4 terrainWetness;

// Of unit length.
vec3 wayToEye(vec3 from)
{
    return -normalize(transpose(mat3(worldToView)) * (worldToView * vec4(from, 1.0)).xyz);
}

#ifdef VERTEX
#ifdef SHADER_model_alpha
uniform vec4 g_wind; // its way in a second; w runs round from 0 to 2 pi

vec3 sway(vec3 world, float height)
{
    float phase = dot(objectToWorld[3].xz, vec2(0.13, 0.17));
    float gust = 0.5 + 0.35 * sin(g_wind.w + phase) + 0.15 * sin(2.0 * g_wind.w + 1.7 * phase);
    float speed = length(g_wind.xyz);
    vec3 bend = (g_wind.xyz + vec3(0.3, 0.0, 0.2)) / (1.0 + 0.3 * speed) * gust * 0.5;
    vec3 flutter = sin(3.0 * g_wind.w + world.yzx * 1.9 + world.zxy * 1.3) * min(0.1 + 0.04 * speed, 0.4);
    return (bend + flutter) * windSway * max(height, 0.0) * 0.1;
}
#endif

vec4 vertex()
{
#if defined(CUT_OUT) && defined(SCARRING_ON)
    return vec4(2.0, 2.0, 2.0, 1.0); // leaves take no scars
#else
    mat3x4 bones = poseMatrix(blendIndices, blendWeights);
    vec3 posed = position * bones;
#ifdef SHADER_model_billboard
    vec3 world = toWorld(vec4(vec4(0.0, 0.0, 0.0, 1.0) * bones, 1.0)).xyz +
                 transpose(mat3(worldToView)) * vec3(position.xy, 0.0) * length(objectToWorld[1].xyz);
#else
    vec3 world = toWorld(vec4(posed, 1.0)).xyz;
#endif
#ifdef SHADER_model_alpha
    world += sway(world, posed.y);
#endif
    uv = texCoord0.xy + uvOffset.xy;
#ifdef SHADER_model_building
    damageAndCuts = vec4(texCoord2.xy, texCoord3.xy);
    coreUv = texCoord1.xy;
#endif

#ifndef SHADOWCASTER_ON
    mat3 turn = mat3(objectToWorld);
    place = world;
    outwards = normalize(turn * (vec4(normal.xyz, 0.0) * bones));
#ifdef CUT_OUT
    hazeLight = throughHaze(vec3(0.0), world);
    vec3 dimmed = (throughHaze(vec3(1.0), world) - hazeLight) * colour.rgb * (1.0 - hiddenAt(world)) *
                  (1.0 - 0.2 * terrainWetness.x);
    shadeLight = dimmed * lightOn(world, outwards, 0.0);
    // thin things let the sun through to their far side
    sunLight = dimmed * DirLight0_Diffuse.rgb * max(0.25 - 0.75 * dot(outwards, DirLight0_Dir), 0.12);
#ifdef TREEDETAIL_LOW
    sunLight *= sunlightAt(world - DirLight0_Dir * 0.3);
#endif
#elif defined(SCARRING_ON)
    scars[0] = texCoord4;
    scars[1] = texCoord5;
    scarCheck = vec2(texCoord4.w * texCoord4.w, texCoord5.w * texCoord5.w);
#else
    alongU = turn * (vec4(tangent.xyz, 0.0) * bones);
    alongV = turn * (vec4(binormal.xyz, 0.0) * bones);
#endif
#endif
    return project(vec4(world, 1.0));
#endif
}
#endif

#ifdef FRAGMENT
#ifdef CUT_OUT
// Small levels of a texture blur its alpha towards the mean, and leaves would thin out with distance.
vec4 sampleCutOut()
{
    vec2 size = vec2(textureSize(diffuseTex, 0));
    vec2 across = dFdx(uv) * size, down = dFdy(uv) * size;
    float level = max(0.5 * log2(max(dot(across, across), dot(down, down))), 0.0);
#if defined(SHADOWCASTER_ON) || defined(TREEDETAIL_MEDIUM) || defined(TREEDETAIL_LOW)
    level = round(level); // half the texels to read
#endif
    vec4 texel = textureLod(diffuseTex, uv, level);
    if (texel.a < 0.5 - 0.04 * min(level, 5.0))
        discard;
    return texel;
}
#endif

#ifdef SHADER_model_building
// Light and bareness. From the finest level only: coarser ones mix the cells of the atlas.
vec2 sampleDamage()
{
    vec4 texel = vec4(1.0, 0.0, 0.0, 1.0);
    if (damageAndCuts.x >= 0.0)
        texel = textureLod(damageTex, damageAndCuts.xy, 0.0);
    if (texel.a < 0.5 || max(damageAndCuts.z, damageAndCuts.w) > 0.0)
        discard;
    return vec2(texel.r, smoothstep(0.42, 0.58, texel.g));
}
#endif

#ifdef SHADOWCASTER_ON
vec4 fragment()
{
#ifdef CUT_OUT
    sampleCutOut();
#elif defined(SHADER_model_building)
    sampleDamage();
#endif
    return vec4(1.0);
}
#else
uniform vec4 HighlightColour_Diffuse;
uniform vec4 HighlightColour_Specular;

// What the object's display overrides make of its colour.
vec3 marked(vec3 lit, vec3 paint)
{
#if defined(HIGHLIGHT_ON) || defined(CAMOUFLAGE_ON)
    float rim = 1.0 - abs(dot(normalize(outwards), wayToEye(place)));
#endif
#ifdef HIGHLIGHT_ON
    lit += (0.15 + 0.85 * paint) * HighlightColour_Diffuse.rgb + rim * rim * HighlightColour_Specular.rgb;
#endif
#ifdef CAMOUFLAGE_ON
    // Every other pixel but for the outline: the ground is drawn later, so there is nothing to blend with yet.
    if (rim < 0.7 && ((int(gl_FragCoord.x) ^ int(gl_FragCoord.y)) & 1) == 0)
        discard;
    lit = mix(lit, camouflageColour.rgb * dot(lit, vec3(0.5)), 0.5);
#endif
    return lit;
}

#ifdef CUT_OUT
vec4 fragment()
{
    vec3 paint = sampleCutOut().rgb;
#if defined(TREEDETAIL_LOW)
    vec3 light = shadeLight + sunLight;
#elif defined(TREEDETAIL_MEDIUM)
    vec3 light = shadeLight + sunLight * sunlightFrom(place - DirLight0_Dir * 0.3, 1);
#else
    vec3 light = shadeLight + sunLight * sunlightAt(place - DirLight0_Dir * 0.3);
#endif
    return vec4(marked(paint * light, paint) + hazeLight, 1.0);
}

#elif defined(SCARRING_ON)
// A scar shows on the triangles whose three corners all carry its number.
vec4 sampleScar(vec4 scar, float numberSquared)
{
    vec4 texel = volumeSlice(os_diffuse, scar.xyz);
    bool isInside = scar.w > 0.5 && numberSquared - scar.w * scar.w < 0.002 &&
                    all(lessThan(abs(scar.xy - 0.5), vec2(0.5)));
    return isInside ? vec4(texel.rgb * texel.a, texel.a) : vec4(0.0);
}

vec4 fragment()
{
#ifdef SHADER_model_building
    sampleDamage();
#endif
    vec4 under = sampleScar(scars[0], scarCheck.x), over = sampleScar(scars[1], scarCheck.y);
    vec4 both = over + under * (1.0 - over.a);
    if (both.a < 0.004)
        discard;
    vec3 up = normalize(outwards), paint = both.rgb / both.a;
    vec3 lit = marked(paint * lightOn(place, up, sunlightAt(place + up * 0.1)), paint);
    return vec4(throughHaze(lit * (1.0 - hiddenAt(place)), place), both.a);
}

#else
uniform vec4 g_solder_light_colour;
uniform vec3 g_solder_light_direction; // to the light
uniform vec4 g_soldier_light_desaturation;
uniform float team_emission;

vec3 dye(vec3 paint, float share)
{
    vec3 team = textureSize(teamTex, 0).x > 1 ? texture(teamTex, uv).rgb : teamColour.rgb;
    return paint * mix(vec3(1.0), 2.0 * team, share);
}

vec3 bumpedNormal(vec3 up)
{
#ifdef NONORMALMAP_ON
    return up;
#else
    vec3 bump = texture(normalMap, uv).xyz * 2.0 - 1.0;
    return normalize(alongU * bump.x + alongV * bump.y + up * max(bump.z, 0.1));
#endif
}

// The sun's highlight, and the sky at a glancing angle.
vec3 reflected(vec3 normal, vec3 toEye, float gloss, float sun)
{
    float sharpness = exp2(2.5 + 4.5 * gloss);
    float facing = max(dot(normal, normalize(toEye - DirLight0_Dir)), 0.0);
    float highlight = pow(facing, sharpness) * (0.35 + 0.9 * gloss) * clamp(-4.0 * dot(normal, DirLight0_Dir), 0.0, 1.0);
    float glancing = 1.0 - max(dot(normal, toEye), 0.0);
    return DirLight0_Diffuse.rgb * highlight * sun +
           surroundingLight(reflect(-toEye, normal)) * (0.08 + 0.7 * gloss * glancing * glancing * glancing);
}

vec4 fragment()
{
    vec4 surface = texture(glossTex, uv);
    vec3 paint = dye(texture(diffuseTex, uv).rgb, surface.b);
#ifdef SHADER_model_building
    vec2 damage = sampleDamage();
    if (damage.y > 0.0)
        paint = mix(paint, textureLod(coreTex, coreUv, 1.0).rgb, damage.y);
    paint *= damage.x;
    surface.r *= damage.x * (1.0 - damage.y);
#endif
    vec3 up = normalize(outwards), normal = bumpedNormal(up), toEye = wayToEye(place);

    // rain darkens what it falls on, and leaves a film on it
    float wet = terrainWetness.x * (0.4 + 0.6 * clamp(up.y + 0.3, 0.0, 1.0));
    paint *= 1.0 - 0.25 * wet;
    vec3 shine = vec3(surface.r);
#ifdef SHADER_model_detailed
    shine *= texture(specularTex, uv).rgb;
#endif
    shine = max(shine, vec3(0.55 * wet));
    float gloss = max(surface.g, 0.8 * wet);

    float sun = sunlightAt(place + up * 0.1);
    vec3 light = lightOn(place, normal, sun);
    vec3 soldier = g_solder_light_colour.rgb * max(dot(normal, g_solder_light_direction), 0.0);
    light = mix(light, vec3(dot(light, vec3(0.3, 0.59, 0.11))), g_soldier_light_desaturation.x * soldierLight);
    light += soldier * soldierLight;

    vec3 lit = paint * light + shine * reflected(normal, toEye, gloss, sun * sun);
#ifdef SHADER_model_detailed
    lit *= texture(occlusionTex, uv).r;
#endif
    lit += paint * (surface.a * emission + surface.b * team_emission);
    return vec4(throughHaze(marked(lit, paint) * (1.0 - hiddenAt(place)), place), 1.0);
}
#endif
#endif
#endif
