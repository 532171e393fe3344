// What the sky brings.

//@shader sky
//@param engine texture env_map = black
//@vertex 0
//@state nodepth replace

VARYING vec3 way;

#ifdef VERTEX
vec4 vertex()
{
    way = position.xyz;
    vec3 eye = -(transpose(mat3(worldToView)) * worldToView[3].xyz);
    vec4 place = project(vec4(eye + position.xyz * 100.0, 1.0));
    return vec4(place.xy, place.w, place.w); // behind everything
}
#endif

#ifdef FRAGMENT
uniform vec3 fog_light_direction; // to the sun

vec4 fragment()
{
    vec3 direction = normalize(way);
    float height = asin(clamp(direction.y, 0.0, 1.0)) / 1.5707964;
    vec2 at = vec2(atan(direction.x, direction.z) / 6.2831853, clamp(1.0 - height, 0.02, 0.98));
    vec3 colour = texture(env_map, at).rgb;
    float sun = smoothstep(0.9994, 0.9998, dot(direction, fog_light_direction));
    return vec4(mix(colour, vec3(1.0, 0.98, 0.92), sun), 1.0);
}
#endif
