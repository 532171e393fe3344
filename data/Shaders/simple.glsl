// What is flat: interface, text, lines, movies, maps.

//@vertex 0 6 8

//@shader rendersimple
//@param texture tex0 = white clamp

//@shader rendersimple_notex

//@shader ui
//@param texture tex0 = white clamp
//@param float desaturation = 0
//@state nodepth

//@shader font
//@param texture tex0 = white clamp
//@param vec4 channelSelect = 0 0 0 1
//@state nodepth

//@shader minimap_hud
//@param texture tex0 = white clamp
//@state nodepth

//@shader minimap_hud_multiplicative
//@param texture tex0 = white clamp
//@state nodepth filter_multiply

//@shader territory
//@param texture borderCodeTexture = white
//@state nodepth

//@shader pointlightmap
//@param texture tex0 = white clamp
//@state nodepth

//@shader simple_blend_tex
//@param texture tex0 = white clamp
//@param texture tex1 = white clamp
//@param cube texCube0
//@param cube texCube1
//@param float blendAmount = 0
//@param vec3 faceRotation1 = 1 0 0
//@param vec3 faceRotation2 = 0 1 0
//@param vec3 faceRotation3 = 0 0 1
//@option blendCubeTextureMode
//@state nodepth replace

VARYING vec4 tint;
VARYING vec2 uv;

#ifdef VERTEX
vec4 vertex()
{
    tint = colour;
    uv = texCoord0.xy;
    return project(toWorld(position));
}
#endif

#ifdef FRAGMENT
vec4 fragment()
{
#if defined(SHADER_rendersimple_notex)
    return tint;
#elif defined(SHADER_ui)
    vec4 texel = texture(tex0, uv);
    if (uv.x < -50.0) // plain colours are drawn together with textures
        texel = vec4(1.0);
    vec4 shown = tint * texel;
    float grey = dot(shown.rgb, vec3(0.299, 0.587, 0.114));
    return vec4(mix(shown.rgb, vec3(grey), desaturation), shown.a);
#elif defined(SHADER_font)
    return vec4(tint.rgb, tint.a * dot(texture(tex0, uv), channelSelect));
#elif defined(SHADER_minimap_hud_multiplicative)
    // what is transparent leaves the layers below as they are
    vec4 layer = tint * texture(tex0, uv);
    return vec4(mix(vec3(1.0), layer.rgb, layer.a), 1.0);
#elif defined(SHADER_territory)
    return tint * texture(borderCodeTexture, uv);
#elif defined(SHADER_simple_blend_tex)
#ifdef BLENDCUBETEXTUREMODE_ON
    vec2 face = uv * 2.0 - 1.0;
    vec3 direction = face.x * faceRotation1 + face.y * faceRotation2 + faceRotation3;
    return mix(texture(texCube0, direction), texture(texCube1, direction), blendAmount);
#else
    return mix(texture(tex0, uv), texture(tex1, uv), blendAmount);
#endif
#else
    return tint * texture(tex0, uv);
#endif
}
#endif
