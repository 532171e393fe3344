// Effects. All but fxshader_multiply and fxshader_displacement give colours that are multiplied by their alpha
// already, so that one blending serves smoke and fire, and both can be drawn at once.
//
// texCoord0  within a tile                     texCoord3  the texture on its page: left, top, right, bottom
// texCoord1  blending: (1, -1) alpha,          texCoord4  size, phase through the tiles, page
//            (0, 1) additive, (0, 0) none      texCoord5  u wraps (-1), is lit, is filtered
// texCoord2  columns and rows of tiles

//@use flashes haze fogofwar
//@param texture tex0 = black clamp
//@param texture tex1 = black clamp
//@vertex 0 3 6 8 9 10 11 12 13

//@shader fxshader_batched
//@state nodepthwrite premultiplied
//@shader fxshader_none
//@state nodepthwrite premultiplied
//@shader fxshader_additive
//@state nodepthwrite premultiplied
//@shader fxshader_additive_nofilter
//@state nodepthwrite premultiplied
//@shader fxshader_depthadditive
//@state nodepthwrite premultiplied
//@shader fxshader_alpha
//@state nodepthwrite premultiplied
//@shader fxshader_alpha_nofilter
//@state nodepthwrite premultiplied
//@shader fxshader_alphaui
//@state nodepth premultiplied
//@shader fxshader_debug
//@state nodepthwrite premultiplied
//@shader fxshader_multiply
//@state nodepthwrite multiply

//@shader fxshader_displacement
//@param texture srcTex = black clamp
//@param texture noiseTex = normal
//@param int frameNum
//@state nodepthwrite

VARYING vec4 tint;
VARYING vec3 veil;    // what the haze adds to a colour that covers
VARYING vec3 inTile;  // and how much of it the fog of war leaves
flat VARYING vec4 tile;  // on the page: corner and size
flat VARYING vec4 modes; // wraps, second page, alpha weighs the colour, alpha covers
flat VARYING float isFiltered;

#ifdef VERTEX
uniform vec3 fxlight_sunDirection, fxlight_sunColour, fxlight_ambColour;
uniform float fxlight_multiplier, fxlight_addition, halfTexelSize;

// Smoke lets light through: its far side is dimmer, not dark.
vec3 lightOnEffect(vec3 place, vec3 way)
{
    float sunny = 0.55 - 0.45 * dot(way, fxlight_sunDirection) * inversesqrt(max(dot(way, way), 0.0001));
    vec3 light = (fxlight_ambColour + fxlight_sunColour * sunny) * fxlight_multiplier + fxlight_addition;
    return light + 0.8 * flashesAt(place) * max(1.0 - light.g, 0.1);
}

vec4 findTile()
{
    vec2 counts = max(floor(texCoord2.xy), 1.0);
    float number = min(floor(texCoord4.y * counts.x * counts.y), counts.x * counts.y - 1.0);
    float row = floor((number + 0.5) / counts.x);
    vec2 size = (texCoord3.zw - texCoord3.xy) / counts;
    return vec4(texCoord3.xy + vec2(number - row * counts.x, row) * size + halfTexelSize, size - 2.0 * halfTexelSize);
}

vec4 vertex()
{
    vec4 place = toWorld(position);
    veil = throughHaze(vec3(0.0), place.xyz);
    vec3 left = throughHaze(vec3(1.0), place.xyz) - veil;
    tint = vec4(colour.rgb * left * (texCoord5.y > 0.5 ? lightOnEffect(place.xyz, normal.xyz) : vec3(1.0)), colour.a);
#ifdef FOW_BYNORMAL
    vec3 ground = normal.xyz;
#else
    vec3 ground = place.xyz;
#endif
    float hidden = hiddenAt(ground);
    inTile = vec3(texCoord0.xy, knownShare(hidden));
#ifndef SHADER_fxshader_multiply
    tint.rgb *= 1.0 - hidden;
#endif
    tile = findTile();
#ifdef SHADER_fxshader_alphaui
    vec2 blending = vec2(1.0, -1.0);
#else
    vec2 blending = texCoord1.xy;
#endif
    modes = vec4(abs(texCoord5.x), texCoord4.z, min(abs(blending.y), 1.0), blending.x);
    isFiltered = texCoord5.z;
    return project(place);
}
#endif

#ifdef FRAGMENT
vec4 sampleTile()
{
    vec2 at = clamp(vec2(inTile.x - floor(inTile.x) * modes.x, inTile.y), 0.0, 1.0) * tile.zw + tile.xy;
    if (isFiltered < 0.5)
    {
        vec2 size = vec2(textureSize(tex0, 0));
        at = (floor(at * size) + 0.5) / size;
    }
    if (modes.y > 0.5)
        return texture(tex1, at);
    return texture(tex0, at);
}

#if defined(SHADER_fxshader_displacement)
vec4 fragment()
{
    float drift = float(frameNum) / 301.0;
    vec2 bend = texture(noiseTex, inTile.xy + vec2(1.0, -3.0) * drift).rg
              + texture(noiseTex, inTile.yx * 1.7 + vec2(-5.0, 2.0) * drift).gr - 1.0;
    float strength = sampleTile().a * tint.a * inTile.z;
    vec2 size = vec2(textureSize(srcTex, 0));
    float pixelsAcross = 1.0 / max(length(dFdx(inTile.xy)), 0.0005);
    vec3 behind = texture(srcTex, (gl_FragCoord.xy + bend * strength * 0.07 * pixelsAcross) / size).rgb;
    return vec4(behind, min(strength * 4.0, 1.0));
}
#elif defined(SHADER_fxshader_multiply)
vec4 fragment()
{
    vec4 c = sampleTile() * tint;
    return vec4(mix(vec3(1.0), c.rgb, c.a * inTile.z), 1.0);
}
#elif defined(SHADER_fxshader_debug)
// Every layer alike, so that one sees how many there are.
vec4 fragment() { return vec4(0.10, 0.02, 0.10, 0.06); }
#else
vec4 fragment()
{
    vec4 c = sampleTile() * tint;
    float weight = mix(1.0, c.a, modes.z), cover = mix(1.0, c.a * modes.w, modes.z);
    return vec4(c.rgb * weight + veil * cover, cover) * inTile.z;
}
#endif
#endif
