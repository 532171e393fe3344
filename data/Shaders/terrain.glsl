// The ground.

//@vertex 0 3 8
//@use lights flashes haze shadows fogofwar

//@shader terrainbasemesh
//@use grass
//@param texture diffuseTexture = white clamp
//@param texture specularTexture = normal clamp
//@param vec4 diffuseOffsetScale = 0 0 1 1
//@param engine texture wetTexture = black clamp
//@option nospecular plainground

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

// A pixel near the horizon covers a long stretch of ground: several places along it, so that it doesn't flicker.
// Never beyond the picture of this piece, since others lie beside it.
vec4 sampleGround(sampler2D picture)
{
    vec2 across = dFdx(uv), along = dFdy(uv);
    vec2 stretch = dot(across, across) > dot(along, along) ? across : along;
    float texels = length(stretch * vec2(textureSize(picture, 0)));
    stretch *= max(1.0 - 1.0 / max(texels, 1.0), 0.0);
    vec2 low = diffuseOffsetScale.xy, high = low + diffuseOffsetScale.zw;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; ++i)
        sum += textureLod(picture, clamp(uv + stretch * (float(i) * 0.25 - 0.375), low, high), 0.0);
    return sum * 0.25;
}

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
    // the picture's x and y run with the world's x and z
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
#endif
