// What the sky brings.

//@shader sky
//@use sky
//@vertex 0
//@state nodepth replace

//@shader rain
//@param texture diffuseTex = white clamp
//@param vec2 RainParticleOffsets[4]
//@param vec2 RainParticleUVs[4]
//@param vec3 RainEmitterVolumeSize = 1 1 1
//@param vec3 RainHalfEmitterVolumeSize = 0.5 0.5 0.5
//@param vec2 RainTileFractionalPart
//@param float fallen
//@param vec3 velocity = 0 -1 0
//@vertex 0 8
//@state nodepthwrite

//@shader rainsplashes
//@param texture diffuseTex = white clamp
//@param vec2 RainParticleOffsets[4]
//@param vec2 RainParticleUVs[4]
//@vertex 0 3 6 8
//@state nodepthwrite

#if defined(SHADER_rain)
VARYING vec2 uv;

#ifdef VERTEX
// Each drop falls through a space around the eye and comes in again above. How far the wind has carried the drops and
// how far they have fallen are shares of that space.
vec4 vertex()
{
    int corner = int(texCoord0.x);
    uv = RainParticleUVs[corner];
    vec3 eye = -(transpose(mat3(worldToView)) * worldToView[3].xyz);
    vec3 share = position.xyz + vec3(RainTileFractionalPart.x, fallen, RainTileFractionalPart.y);
    vec3 place = eye + mod(share * RainEmitterVolumeSize - eye, RainEmitterVolumeSize) - RainHalfEmitterVolumeSize;
    vec3 side = normalize(cross(velocity, place - eye));
    return project(vec4(place + side * RainParticleOffsets[corner].x + velocity * RainParticleOffsets[corner].y, 1.0));
}
#else
vec4 fragment() { return vec4(0.75, 0.80, 0.86, 0.35) * texture(diffuseTex, uv); }
#endif

#elif defined(SHADER_rainsplashes)
VARYING vec4 tint;
VARYING vec2 uv;

#ifdef VERTEX
// It lies on its surface, which always faces up. texCoord0: the number of the corner, and the radius.
vec4 vertex()
{
    int corner = int(texCoord0.x);
    tint = colour;
    uv = RainParticleUVs[corner];
    vec3 across = normalize(vec3(normal.y, -normal.x, 0.0));
    vec2 offset = RainParticleOffsets[corner] * texCoord0.y;
    return project(toWorld(vec4(position.xyz + across * offset.x + cross(normal.xyz, across) * offset.y, 1.0)));
}
#else
vec4 fragment() { return tint * texture(diffuseTex, uv); }
#endif

#else
VARYING vec3 way;

#ifdef VERTEX
vec4 vertex()
{
    way = position.xyz;
    vec3 eye = -(transpose(mat3(worldToView)) * worldToView[3].xyz);
    vec4 place = project(vec4(eye + position.xyz * 100.0, 1.0));
    return vec4(place.xy, place.w, place.w); // behind everything
}
#endif

#ifdef FRAGMENT
uniform vec3 fog_light_direction; // to the sun

vec4 fragment()
{
    vec3 direction = normalize(way);
    float sun = smoothstep(0.9994, 0.9998, dot(direction, fog_light_direction));
    return vec4(mix(skyColour(direction), vec3(1.0, 0.98, 0.92), sun), 1.0);
}
#endif
#endif
