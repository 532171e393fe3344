// What grows and lies on the ground.

//@use lights flashes haze shadows fogofwar

// Tufts, already in the world. grassReach: where they end, along x plus along z and along the view.
//@shader terraingrass
//@vertex 0 8
//@state replace
//@param texture diffuseTexture = clamp
//@param vec2 grassReach = 110 72

// Many copies of a small model, tinted with the painted ground. Each copy brings the columns of its transform, the way
// from the world to the ground's paint, and which of its two textures that is.
//@shader model_litter
//@vertex 0 3 8 14? 15? 16? 20? 21?
//@state replace cull
//@param texture diffuseTex
//@param texture terrainDiffuseTexture0 = clamp
//@param texture terrainDiffuseTexture1 = clamp

VARYING vec2 uv;
VARYING vec3 light; // These fill the frame with tiny triangles: all but the texture is settled at their corners.
VARYING vec3 hazeLight;
VARYING float thinning;

#ifdef VERTEX
vec4 lit(vec3 place, vec3 outwards, vec3 tint)
{
    hazeLight = throughHaze(vec3(0.0), place);
    light = (throughHaze(vec3(1.0), place) - hazeLight) * tint * (1.0 - hiddenAt(place)) *
            lightWith(flashesAt(place), outwards, sunlightFrom(place + vec3(0.0, 0.1, 0.0), 1));
    uv = texCoord0.xy;
    return project(vec4(place, 1.0));
}

#ifdef SHADER_terraingrass
uniform vec4 g_wind; // its way in a second; w runs round from 0 to 2 pi
uniform vec4 terrainWetness;

vec4 vertex()
{
    vec3 place = position.xyz;
    vec3 seen = (worldToView * vec4(place, 1.0)).xyz, way = transpose(mat3(worldToView)) * seen;
    float far = max((abs(way.x) + abs(way.z)) / grassReach.x, seen.z / grassReach.y);
    thinning = smoothstep(0.7, 1.0, far);

    float isTip = float(gl_VertexID >> 1 & 1); // the last two corners of each quad
    float gust = 0.5 + 0.5 * sin(2.0 * g_wind.w + dot(place.xz, vec2(0.45, 0.3)));
    place.xz += (g_wind.xz + vec2(0.3, 0.2)) / (2.0 + length(g_wind.xz)) * gust * 0.1 * isTip;
    return lit(place, vec3(0.0, 1.0, 0.0), vec3(1.0 - 0.3 * terrainWetness.x));
}
#else
vec4 vertex()
{
    mat3x4 transform = mat3x4(texCoord6, texCoord7, texCoord8);
    vec2 at = texCoord12.xy + texCoord12.zw * vec2(texCoord6.w, texCoord8.w);
    vec3 ground = texCoord13.x < 0.5 ? textureLod(terrainDiffuseTexture0, at, 0.0).rgb
                                     : textureLod(terrainDiffuseTexture1, at, 0.0).rgb;
    thinning = 0.0;
    // Lit much as the ground around them: with sides in full shade, such small things read as black specks.
    vec3 outwards = normalize(normalize(vec4(normal.xyz, 0.0) * transform) + vec3(0.0, 1.2, 0.0));
    return lit(vec4(position.xyz, 1.0) * transform, outwards, 0.5 + 1.3 * ground);
}
#endif
#endif

#ifdef FRAGMENT
vec4 fragment()
{
#ifdef SHADER_terraingrass
    // Small levels blur the alpha towards its mean, and the smallest mix the blades of the page.
    vec2 size = vec2(textureSize(diffuseTexture, 0));
    vec2 across = dFdx(uv) * size, down = dFdy(uv) * size;
    float level = clamp(round(0.25 * log2(dot(across, across) * dot(down, down)) - 0.5), 0.0, 3.0);
    vec4 paint = textureLod(diffuseTexture, uv, level);
    if (paint.a < mix(0.5 - 0.04 * level, 1.01, thinning))
        discard;
#else
    vec4 paint = texture(diffuseTex, uv);
#endif
    return vec4(paint.rgb * light + hazeLight, 1.0);
}
#endif
