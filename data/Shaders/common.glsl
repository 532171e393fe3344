// Stands in front of every shader. A shader file has the functions
//     vec4 vertex()      gives the place in clip space (y up, depth 0 to 1)
//     vec4 fragment()    gives the colour
// under #ifdef VERTEX and FRAGMENT, and passes values from one to the other with VARYING.
// Vertex components that it names with //@vertex are there as position, normal, colour, texCoord0 ...
// Pictures and texture coordinates begin at the top left.

uniform mat4 objectToWorld;
uniform mat4 worldToView;
uniform mat4 worldToClip;

#ifdef VERTEX
#define VARYING out

vec4 vertex();

vec4 toWorld(vec4 object) { return objectToWorld * object; }
vec4 project(vec4 world) { return worldToClip * world; }

#ifdef POSED
layout(std140) uniform Bones
{
    vec4 boneColumns[3 * 256];
};
uniform bool singleBone;

// Object space to object space, by the bones that the vertex follows. w is 1 for places, 0 for directions.
vec4 pose(vec4 point, uvec4 indices, vec4 weights)
{
    vec3 posed = vec3(0.0);
    for (int i = 0; i < 4; ++i)
    {
        int column = int(indices[i]) * 3;
        float weight = singleBone ? (i == 0 ? 1.0 : 0.0) : weights[i];
        posed += weight * vec3(dot(point, boneColumns[column]), dot(point, boneColumns[column + 1]),
                               dot(point, boneColumns[column + 2]));
    }
    return vec4(posed, point.w);
}
#endif

void main()
{
    vec4 place = vertex();
    gl_Position = vec4(place.x, -place.y, 2.0 * place.z - place.w, place.w);
}
#endif

#ifdef FRAGMENT
#define VARYING in

uniform vec4 flatColour;
uniform float alphaScale;

layout(location = 0) out vec4 target0;

vec4 fragment();

void main()
{
    vec4 result = fragment();
    target0 = flatColour.a > 0.0 ? flatColour : vec4(result.rgb, result.a * alphaScale);
}
#endif
