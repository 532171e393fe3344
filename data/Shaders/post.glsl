// What happens to a frame when the world is drawn.

//@vertex 0 6 8
//@state nodepth replace
//@param texture source = black clamp

// The bright parts alone, four times as coarse.
//@shader post_bright

// One of two passes: along rows or along columns.
//@shader post_blur
//@param vec2 blurStep = 0 0

//@shader post
//@param texture glow = black clamp

VARYING vec2 at;

#ifdef VERTEX
vec4 vertex()
{
    at = texCoord0.xy;
    return project(toWorld(position));
}
#endif

#ifdef FRAGMENT
#if defined(SHADER_post_bright)
uniform float bp_threashold; // what is brighter glows

vec4 fragment()
{
    vec2 texel = 1.0 / vec2(textureSize(source, 0));
    vec3 colour = vec3(0.0);
    for (int i = 0; i < 4; ++i) // each sample lies between four pixels
        colour += 0.25 * texture(source, at + (vec2(i & 1, i >> 1) * 2.0 - 1.0) * texel).rgb;
    float brightness = max(colour.r, max(colour.g, colour.b));
    return vec4(colour * max(brightness - bp_threashold, 0.0) / max(1.0 - bp_threashold, 0.01), 1.0);
}

#elif defined(SHADER_post_blur)
// Nine pixels by five samples: those between two pixels weigh both.
vec4 fragment()
{
    vec3 colour = texture(source, at).rgb * 0.227;
    colour += (texture(source, at + blurStep * 1.385).rgb + texture(source, at - blurStep * 1.385).rgb) * 0.316;
    colour += (texture(source, at + blurStep * 3.231).rgb + texture(source, at - blurStep * 3.231).rgb) * 0.0703;
    return vec4(colour, 1.0);
}

#else
uniform vec4 exposure_control; // what becomes black and what white
uniform vec4 g_desaturation;
uniform float postprocess_sepia;

vec4 fragment()
{
    vec3 colour = texture(source, at).rgb;
    vec3 shine = texture(glow, at).rgb;
    colour += shine * (1.0 - colour);
    colour = (colour - exposure_control.x) / max(exposure_control.y - exposure_control.x, 0.01);
    float grey = dot(colour, vec3(0.299, 0.587, 0.114));
    colour = mix(colour, vec3(grey), g_desaturation.x);
    return vec4(mix(colour, grey * vec3(1.2, 0.98, 0.72), postprocess_sepia), 1.0);
}
#endif
#endif
