// Paints strips and splats over the tiles of the ground. The first pass has colours; the second has
// bumps along the ground's own axes, and gloss as alpha.

//@state nodepth covering

//@shader terrainsplatblend
//@vertex 0 6 8 9? 4? 5?
//@param texture splatTexture0 = black clamp
//@param texture splatTexture1 = normal clamp
//@param texture splatMask = white clamp
//@param vec4 windowOffsetScale
//@option splat_diffuse splat_specular

//@shader terrainstripblend
//@vertex 0 6 8 9? 4? 5? 10
//@param texture stripTexture0 = black clamp
//@param texture stripTexture1 = normal clamp
//@param texture stripMask = white clamp
//@param vec2 renderTargetSize
//@param vec4 chunkViewport[30]
//@param vec4 chunkWindowOffsetScale[30]
//@param texture clipTexture = white clamp
//@option strip_diffuse strip_specular

VARYING vec4 uv; // xy of the colours, zw of gloss and bumps
VARYING vec4 tint;
VARYING vec4 axes; // xy: where the texture's x runs in the world, zw: its y

#ifdef SHADER_terrainstripblend
VARYING vec2 inChunk; // -1 to 1
#define TEXTURE0 stripTexture0
#define TEXTURE1 stripTexture1
#define MASK stripMask
#else
#define TEXTURE0 splatTexture0
#define TEXTURE1 splatTexture1
#define MASK splatMask
#endif

#ifdef VERTEX
vec4 vertex()
{
    uv = vec4(texCoord0.xy, texCoord1.xy);
    tint = colour;
#ifdef SHADER_terrainstripblend
    axes = vec4(binormal.x, tangent.x, binormal.y, tangent.y);
    int slot = int(texCoord2.x);
    vec4 window = chunkWindowOffsetScale[slot], viewport = chunkViewport[slot];
    inChunk = (position.xy + window.xy) * window.zw;
    return vec4(mix(viewport.xz, viewport.yw, inChunk * 0.5 + 0.5), 0.5, 1.0);
#else
    axes = vec4(tangent.x, binormal.x, tangent.y, binormal.y);
    return vec4((position.xy + windowOffsetScale.xy) * windowOffsetScale.zw, 0.5, 1.0);
#endif
}
#endif

#ifdef FRAGMENT
layout(location = 0, index = 1) out vec4 coverage;

vec4 fragment()
{
    float covered = texture(MASK, uv.xy).a * tint.a;
#ifdef SHADER_terrainstripblend
    // A pixel whose middle lies on the border of two chunks belongs to one of them, however it is rounded.
    vec2 nudge = vec2(dFdx(inChunk.x), dFdy(inChunk.y)) / 64.0;
    covered *= texelFetch(clipTexture, ivec2(clamp(inChunk + nudge + 2.0, 0.0, 3.0)), 0).a;
#endif
    coverage = vec4(covered);
#if defined(SPLAT_SPECULAR_ON) || defined(STRIP_SPECULAR_ON)
    // The target's x and y run with the world's x and z. Coordinates that fall along an axis are mirrored.
    vec2 mirrored = sign(vec2(dot(vec2(dFdx(uv.z), dFdy(uv.z)), axes.xy), dot(vec2(dFdx(uv.w), dFdy(uv.w)), axes.zw)));
    vec3 bump = texture(TEXTURE1, uv.zw).xyz;
    vec2 slope = (bump.xy * 2.0 - 1.0) * mirrored;
    return vec4((slope.x * axes.xy + slope.y * axes.zw) * 0.5 + 0.5, bump.z, texture(TEXTURE0, uv.zw).r);
#else
    return vec4(texture(TEXTURE0, uv.xy).rgb * tint.rgb, 1.0);
#endif
}
#endif
