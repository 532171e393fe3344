//@shader test_lit
//@vertex 0 3
//@use lights fogofwar
VARYING vec3 place;

#ifdef VERTEX
vec4 vertex()
{
    vec4 world = toWorld(position);
    place = world.xyz;
    return project(world);
}
#endif
#ifdef FRAGMENT
vec4 fragment() { return vec4(lightOn(place, vec3(0.0, 1.0, 0.0), 1.0) * (1.0 - hiddenAt(place)), 1.0); }
#endif
