// What developers want to see.

// Distances from the sun: near is dark.
//@shader shadow_display
//@vertex 0 6 8
//@use shadows
//@state nodepth replace

VARYING vec2 at;

#ifdef VERTEX
vec4 vertex()
{
    at = texCoord0.xy;
    return project(toWorld(position));
}
#endif

#ifdef FRAGMENT
vec4 fragment()
{
    // the texture only answers whether something is nearer
    const int steps = 64;
    float distance = 0.0;
    for (int i = 0; i < steps; ++i)
        distance += texture(ShadowTexture, vec3(at, (float(i) + 0.5) / float(steps))) / float(steps);
    return vec4(vec3(distance), 1.0);
}
#endif
