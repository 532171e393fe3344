// The shade of objects on the ground close to them.

//@shader local_occlusion
//@param texture mask = black clamp
//@vertex 0 6 8
//@state decal
//@use haze

VARYING vec3 place;
VARYING vec2 at;
VARYING float darkness;

#ifdef VERTEX
vec4 vertex()
{
    place = position.xyz;
    at = texCoord0.xy;
    darkness = colour.a * (1.0 - smoothstep(80.0, 140.0, length((worldToView * position).xyz)));
    return project(position);
}
#endif

#ifdef FRAGMENT
vec4 fragment()
{
    // the haze in front of it is as bright as it was
    float clear = throughHaze(vec3(1.0), place).r - throughHaze(vec3(0.0), place).r;
    return vec4(0.0, 0.0, 0.0, darkness * clear * texture(mask, at).r);
}
#endif
