// What stands in for terrain and models that are not there.

//@shader plain_ground
//@vertex 0 3
//@use lights haze shadows fogofwar grass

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
vec4 fragment()
{
#ifdef SHADER_plain_ground
    vec3 colour = grassColour(place.xz);
#else
    vec3 colour = tint.rgb;
#endif
    vec3 outwards = normalize(direction);
    colour *= lightOn(place, outwards, sunlightAt(place + outwards * 0.15));
    colour *= 1.0 - hiddenAt(place);
    return vec4(throughHaze(colour, place), 1.0);
}
#endif
