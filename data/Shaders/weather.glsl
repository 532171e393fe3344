// What the sky brings.

//@shader sky
//@use sky
//@vertex 0
//@state nodepth replace

//@shader rain
//@param vec3 space = 1 1 1
//@param vec3 fallen
//@param vec3 velocity = 0 -1 0
//@vertex 0 8
//@state nodepthwrite

//@shader rainsplashes
//@vertex 0 6 8
//@state nodepthwrite

#if defined(SHADER_rain)
VARYING vec2 corner;

#ifdef VERTEX
// Each drop falls through a space around the eye and comes in again above.
vec4 vertex()
{
    corner = texCoord0.xy;
    vec3 eye = -(transpose(mat3(worldToView)) * worldToView[3].xyz);
    vec3 place = eye + mod(position.xyz * space + fallen - eye, space) - space * 0.5;
    vec3 streak = velocity * 0.03;
    vec3 side = normalize(cross(velocity, place - eye)) * 0.008;
    return project(vec4(place + streak * corner.y + side * corner.x, 1.0));
}
#else
vec4 fragment() { return vec4(0.75, 0.80, 0.86, 0.35 * (1.0 - abs(corner.x)) * (1.0 - corner.y * 0.5)); }
#endif

#elif defined(SHADER_rainsplashes)
VARYING vec4 tint;
VARYING vec2 at;

#ifdef VERTEX
vec4 vertex()
{
    tint = colour;
    at = texCoord0.xy * 2.0 - 1.0;
    return project(toWorld(position));
}
#else
vec4 fragment() { return vec4(tint.rgb, tint.a * smoothstep(0.5, 0.8, length(at)) * smoothstep(1.0, 0.85, length(at))); }
#endif

#else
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
    float sun = smoothstep(0.9994, 0.9998, dot(direction, fog_light_direction));
    return vec4(mix(skyColour(direction), vec3(1.0, 0.98, 0.92), sun), 1.0);
}
#endif
#endif
