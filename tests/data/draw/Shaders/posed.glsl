//@shader test_posed
//@vertex 0 1 2 6 14
//@state replace
//@param engine mat43 blendMatrix[1]
//@param instance vec4 tint = 1 1 1 1
//@param engine vec4 glow
//@option lit camouflage
VARYING vec4 shade;

#ifdef VERTEX
vec4 vertex()
{
    shade = colour * tint;
    return project(toWorld(pose(position, blendIndices, blendWeights) + vec4(texCoord6.xy, 0.0, 0.0)));
}
#endif
#ifdef FRAGMENT
vec4 fragment()
{
#ifdef CAMOUFLAGE_ON
    return vec4(0.0, 0.0, 1.0, 1.0);
#elif defined(LIT_ON)
    return vec4(1.0, 1.0, 0.0, 1.0);
#else
    return shade + glow;
#endif
}
#endif

//@shader test_bad
//@param texture
