// What stands in for terrain and models that are not there.

//@shader plain_ground
//@vertex 0 3
//@use lights haze shadows fogofwar

//@shader unit_box
//@vertex 0 3 14 15 16 17 18
//@use lights haze shadows fogofwar

VARYING vec3 place;
VARYING vec3 direction;
VARYING vec4 tint;

#ifdef VERTEX
vec4 vertex()
{
#ifdef SHADER_unit_box
    // three axes and the place of the box, with the sizes inside; its colour
    place = position.x * texCoord6.xyz + position.y * texCoord7.xyz + position.z * texCoord8.xyz + texCoord9.xyz;
    direction = normalize(normal.x * texCoord6.xyz / dot(texCoord6.xyz, texCoord6.xyz) +
                          normal.y * texCoord7.xyz / dot(texCoord7.xyz, texCoord7.xyz) +
                          normal.z * texCoord8.xyz / dot(texCoord8.xyz, texCoord8.xyz));
    tint = texCoord10;
    tint.rgb *= normal.z > 0.5 ? 1.35 : 1.0; // one sees where it looks
#else
    place = position.xyz;
    direction = normal.xyz;
    tint = vec4(1.0);
#endif
    return project(vec4(place, 1.0));
}
#endif

#ifdef FRAGMENT
#ifdef SHADER_plain_ground
float noise(vec2 p)
{
    vec2 cell = floor(p), f = smoothstep(0.0, 1.0, p - cell);
    vec4 corners = fract(sin(vec4(dot(cell, vec2(127.1, 311.7)), dot(cell + vec2(1, 0), vec2(127.1, 311.7)),
                                  dot(cell + vec2(0, 1), vec2(127.1, 311.7)), dot(cell + vec2(1, 1), vec2(127.1, 311.7)))) *
                         43758.5453);
    return mix(mix(corners.x, corners.y, f.x), mix(corners.z, corners.w, f.x), f.y);
}

// Grass and earth in patches, so that one sees how fast the camera moves.
vec3 groundColour(vec2 p)
{
    float patches = noise(p * 0.06) * 0.6 + noise(p * 0.23) * 0.3 + noise(p * 1.1) * 0.1;
    vec3 colour = mix(vec3(0.30, 0.36, 0.17), vec3(0.47, 0.41, 0.28), smoothstep(0.45, 0.62, patches));
    return colour * (0.85 + 0.3 * noise(p * 2.7));
}
#endif

vec4 fragment()
{
#ifdef SHADER_plain_ground
    vec3 colour = groundColour(place.xz);
#else
    vec3 colour = tint.rgb;
#endif
    vec3 outwards = normalize(direction);
    colour *= lightOn(place, outwards, sunlightAt(place + outwards * 0.15));
    colour *= 1.0 - hiddenAt(place);
    return vec4(throughHaze(colour, place), 1.0);
}
#endif
