// Models that effects show. The effect gives the colour, and says whether they are lit.

//@use lights haze shadows fogofwar
//@option shadowcaster default_lit default_lit_nodepth
//@shader fxmesh
//@vertex 0 1? 2? 3 8
//@state cull premultiplied
//@param engine mat43 blendMatrix[1]
//@param texture diffuseTex
//@param instance vec4 colour = 1 1 1 1

#ifndef SHADOWCASTER_ON
VARYING vec2 uv;
VARYING vec3 place;
VARYING vec3 outwards;
#endif

#ifdef VERTEX
vec4 vertex()
{
    mat3x4 bones = poseMatrix(blendIndices, blendWeights);
    vec4 world = toWorld(vec4(position * bones, 1.0));
#ifndef SHADOWCASTER_ON
    uv = texCoord0.xy;
    place = world.xyz;
    outwards = mat3(objectToWorld) * (vec4(normal.xyz, 0.0) * bones);
#endif
    return project(world);
}
#endif

#ifdef FRAGMENT
#ifdef SHADOWCASTER_ON
vec4 fragment()
{
    if (colour.a < 0.5)
        discard;
    return vec4(1.0);
}
#else
vec4 fragment()
{
    vec3 paint = texture(diffuseTex, uv).rgb * colour.rgb;
#if defined(DEFAULT_LIT_ON) || defined(DEFAULT_LIT_NODEPTH_ON)
    vec3 up = normalize(outwards);
    paint *= lightOn(place, up, sunlightAt(place + up * 0.1));
#endif
    float hidden = hiddenAt(place), cover = colour.a * knownShare(hidden);
    if (cover < 0.01)
        discard;
    return vec4(throughHaze(paint * (1.0 - hidden), place) * cover, cover);
}
#endif
#endif
