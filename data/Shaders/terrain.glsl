// The ground.

//@vertex 0 3 8
//@use lights flashes haze shadows fogofwar

//@shader terrainbasemesh
//@use grass
//@param texture diffuseTexture = white clamp
//@param texture specularTexture = normal clamp
//@param vec4 diffuseOffsetScale = 0 0 1 1
//@param engine texture wetTexture = black clamp
//@option nospecular plainground overlay shells anisotrophic
//@param float overlayLift

// With "shells" each instance is one layer above the ground. The channels of the material and height textures belong to
// the four shell textures.
//@vertex 0 3 8 14?
//@param texture shellMaterialTexture = black clamp
//@param texture shellTexture0 = black
//@param texture shellTexture1 = black
//@param texture shellTexture2 = black
//@param texture shellTexture3 = black
//@param texture shellHeightTexture = black
//@param vec4 shellScaleOffset
//@param float shellOffset
//@param float shellBlendFactor
//@param float shellCount = 5

// An image on a piece of ground that has been drawn already.
//@shader terraindecal
//@state decal
//@param texture diffuseTexture = clamp
//@param texture borderMaskTexture = clamp
//@param vec4 diffuseColour = 1 1 1 1
//@param vec2 centerPos
//@param vec4 xy2uv

#if defined(SHELLS_LERP) || defined(SHELLS_MODULATE)
#define SHELLS
VARYING float layer; // up to 1
VARYING vec3 shellLight;
VARYING vec3 hazeLight;
#endif

VARYING vec3 place;
VARYING vec3 direction;
VARYING vec2 uv;

#ifdef VERTEX
vec4 vertex()
{
    place = position.xyz;
    direction = normal.xyz * 2.0 - 1.0;
    vec4 bytes = round(texCoord0 * 255.0); // 16 bits for each coordinate, the high byte first
    uv = (bytes.xz * 256.0 + bytes.yw) / 65535.0;
#ifdef SHADER_terrainbasemesh
    uv = diffuseOffsetScale.xy + diffuseOffsetScale.zw * uv;
#if defined(OVERLAY_ON)
    // Only the depth is that of a place nearer to the eye: a triangle that really moved would bend its image.
    vec3 way = normalize(transpose(mat3(worldToView)) * (worldToView * vec4(place, 1.0)).xyz);
    vec4 lifted = project(vec4(place - way * min(overlayLift / max(abs(way.y), 0.3), 8.0), 1.0));
    vec4 seen = project(vec4(place, 1.0));
    return vec4(seen.xy, lifted.z / lifted.w * seen.w, seen.w);
#elif defined(SHELLS)
    layer = (texCoord6.x + 1.0) / shellCount;
    place.y += shellOffset * (texCoord6.x + 1.0);
    hazeLight = throughHaze(vec3(0.0), place);
    shellLight = throughHaze(vec3(1.0), place) - hazeLight;
#endif
#else
    uv = mat2(xy2uv) * (place.xz - centerPos) + 0.5;
#endif
    return project(vec4(place, 1.0));
}
#endif

#ifdef FRAGMENT
// From the eye, of unit length.
vec3 wayOfSight()
{
    vec3 seen = (worldToView * vec4(place, 1.0)).xyz;
    return normalize(transpose(mat3(worldToView)) * seen);
}

#ifdef SHADER_terrainbasemesh
uniform vec4 terrainWetness; // the same four times
uniform vec2 terrainSizeInv; // 0: the wet map's middle counts everywhere

// A pixel near the horizon covers a long stretch of ground: several places along it, so that it doesn't flicker.
// Never beyond the paint of this piece, since others lie beside it.
vec4 sampleGround(sampler2D paint)
{
    vec2 across = dFdx(uv), along = dFdy(uv);
    vec2 stretch = dot(across, across) > dot(along, along) ? across : along;
    float texels = length(stretch * vec2(textureSize(paint, 0)));
    stretch *= max(1.0 - 1.0 / max(texels, 1.0), 0.0);
    vec2 low = diffuseOffsetScale.xy, high = low + diffuseOffsetScale.zw;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; ++i)
        sum += textureLod(paint, clamp(uv + stretch * (float(i) * 0.25 - 0.375), low, high), 0.0);
    return sum * 0.25;
}

#if defined(OVERLAY_ON)
vec4 fragment()
{
    vec4 colour = textureLod(diffuseTexture, uv, 0.0);
    return vec4(throughHaze(colour.rgb * (1.0 - hiddenAt(place)), place), colour.a);
}
#elif defined(SHELLS)
vec4 fragment()
{
    const float repeats = 0.22; // of the shell textures in a unit
    vec4 shares = textureLod(shellMaterialTexture, place.xz * shellScaleOffset.xy + shellScaleOffset.zw, 0.0);
    vec2 at = place.xz * repeats;
#ifdef ANISOTROPHIC_ON
    const float sharpening = -1.0; // levels: stalks that are seen at a slant stay apart
#else
    const float sharpening = 0.0;
#endif
    float cover = smoothstep(0.0, 0.25, dot(texture(shellHeightTexture, at, sharpening), shares) - 0.3 - 0.5 * layer);
    cover *= 1.0 - smoothstep(40.0, 80.0, length((worldToView * vec4(place, 1.0)).xyz));
    vec3 fur = (texture(shellTexture0, at).rgb * shares.x + texture(shellTexture1, at).rgb * shares.y +
                texture(shellTexture2, at).rgb * shares.z + texture(shellTexture3, at).rgb * shares.w) /
               max(dot(shares, vec4(1.0)), 0.01);
    vec3 ground = textureLod(diffuseTexture, uv, 0.0).rgb;
#ifdef SHELLS_MODULATE
    fur *= 2.0 * ground;
#endif
    vec3 colour = mix(ground, fur, min(shellBlendFactor, 1.0)) * (0.9 + 0.3 * layer) * (1.0 - 0.35 * terrainWetness.x);
    colour *= lightWith(flashesAt(place), normalize(direction), sunlightFrom(place, 1)) * (1.0 - hiddenAt(place));
    return vec4(colour * shellLight + hazeLight, cover);
}
#else
vec4 fragment()
{
    vec3 up = normalize(direction);
    float shadow = sunlightAt(place);
#ifdef PLAINGROUND_ON
    vec3 colour = grassColour(place.xz) * lightWith(flashesAt(place), up, shadow);
#else
    vec3 colour = sampleGround(diffuseTexture).rgb;
    float soaked = min(terrainWetness.x * 2.0 * texture(wetTexture, place.xz * terrainSizeInv + 0.5).r, 1.0);
    colour *= 1.0 - 0.35 * soaked;
#ifdef NOSPECULAR_ON
    colour *= lightWith(flashesAt(place), up, shadow);
#else
    // the texture's x and y run with the world's x and z
    vec4 surface = sampleGround(specularTexture);
    vec3 bump = surface.xyz * 2.0 - 1.0;
    vec3 along = normalize(vec3(up.y, -up.x, 0.0));
    // From far away bumps melt into a shorter normal. As it is, it gives the light that they had in the mean.
    vec3 bent = along * bump.x + cross(along, up) * bump.y + up * bump.z;
    colour *= lightWith(flashesAt(place), bent, shadow);
    up = normalize(bent);
    float gloss = pow(max(dot(reflect(wayOfSight(), up), -DirLight0_Dir), 0.0), 24.0);
    colour += DirLight0_Diffuse.rgb * mix(surface.a, 0.6, soaked * 0.5) * gloss * shadow;
#endif
#endif
    colour *= 1.0 - hiddenAt(place);
    return vec4(throughHaze(colour, place), 1.0);
}
#endif

#else
uniform vec4 terrainWetness;

vec4 fragment()
{
    vec4 paint = texture(diffuseTexture, uv) * diffuseColour * texture(borderMaskTexture, uv);
    vec3 colour = paint.rgb * lightWith(flashesAt(place), normalize(direction), sunlightAt(place));
    colour *= (1.0 - 0.35 * terrainWetness.x) * (1.0 - hiddenAt(place));
    return vec4(throughHaze(colour, place), paint.a);
}
#endif
#endif
