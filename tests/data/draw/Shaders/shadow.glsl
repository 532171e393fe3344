//@shader test_shadow
//@vertex 0
VARYING vec2 place;

#ifdef VERTEX
vec4 vertex()
{
    vec4 projected = project(toWorld(position));
    place = vec2(projected.x, -projected.y) * 0.5 + 0.5;
    return projected;
}
#endif
#ifdef FRAGMENT
uniform sampler2DShadow testShadowMap;
vec4 fragment() { return vec4(vec3(texture(testShadowMap, vec3(place, 0.5))), 1.0); }
#endif
