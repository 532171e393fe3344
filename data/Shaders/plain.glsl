// What stands in for terrain that does not draw itself.

//@shader plain_ground
//@vertex 0 3
//@use lights haze shadows fogofwar grass

VARYING vec3 place;
VARYING vec3 direction;

#ifdef VERTEX
vec4 vertex()
{
    place = position.xyz;
    direction = normal.xyz;
    return project(vec4(place, 1.0));
}
#endif

#ifdef FRAGMENT
vec4 fragment()
{
    vec3 colour = grassColour(place.xz);
    vec3 outwards = normalize(direction);
    colour *= lightOn(place, outwards, sunlightAt(place + outwards * 0.15));
    colour *= 1.0 - hiddenAt(place);
    return vec4(throughHaze(colour, place), 1.0);
}
#endif
