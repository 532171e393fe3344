// Signs of the HUD on the ground.

//@shader ground_marks
//@vertex 0 6 8
//@state nodepthwrite

VARYING vec4 tint;

#ifdef VERTEX
vec4 vertex()
{
    tint = colour;
    // a little towards the eye: far ground is drawn coarser than the heights that the marks follow
    vec3 seen = (worldToView * position).xyz;
    vec3 towardsEye = -transpose(mat3(worldToView)) * seen;
    return project(vec4(position.xyz + towardsEye * 0.006, 1.0));
}
#endif

#ifdef FRAGMENT
vec4 fragment()
{
    return tint;
}
#endif
