// Paints the ground, layer by layer, into textures.

//@vertex 0 6 8

//@shader terraintileblend
//@param texture diffuseMask0 = white clamp
//@param texture diffuseMask1 = white clamp
//@param mat4 diffuseMaskUVMatrix
//@param texture diffuseBase0
//@param texture diffuseBase1
//@param texture diffuseBase2
//@param texture diffuseBase3
//@param texture diffuseBase4
//@param texture diffuseBase5
//@param texture diffuseBase6
//@param texture diffuseBase7
//@param texture specularBase0 = black
//@param texture specularBase1 = black
//@param texture specularBase2 = black
//@param texture specularBase3 = black
//@param texture specularBase4 = black
//@param texture specularBase5 = black
//@param texture specularBase6 = black
//@param texture specularBase7 = black
//@param texture bumpBase0
//@param texture bumpBase1
//@param texture bumpBase2
//@param texture bumpBase3
//@param texture bumpBase4
//@param texture bumpBase5
//@param texture bumpBase6
//@param texture bumpBase7
//@param mat4 diffuseBaseUVMatrix0
//@param mat4 diffuseBaseUVMatrix1
//@param mat4 diffuseBaseUVMatrix2
//@param mat4 diffuseBaseUVMatrix3
//@param mat4 diffuseBaseUVMatrix4
//@param mat4 diffuseBaseUVMatrix5
//@param mat4 diffuseBaseUVMatrix6
//@param mat4 diffuseBaseUVMatrix7
//@option layers_1 layers_2 layers_3 layers_4 layers_5 layers_6 layers_7 layers_8
//@option spec_layers_1 spec_layers_2 spec_layers_3 spec_layers_4 spec_layers_5 spec_layers_6 spec_layers_7 spec_layers_8
//@option lowest_gloss
//@state nodepth replace

VARYING vec2 uv; // 0 to 1 on the chunk

#ifdef VERTEX
vec4 vertex()
{
    uv = texCoord0.xy;
    return project(toWorld(position));
}
#endif

#ifdef FRAGMENT
#if defined(SPEC_LAYERS_1_ON) || defined(SPEC_LAYERS_2_ON) || defined(SPEC_LAYERS_3_ON) || defined(SPEC_LAYERS_4_ON)
#define SECOND_PASS
#elif defined(SPEC_LAYERS_5_ON) || defined(SPEC_LAYERS_6_ON) || defined(SPEC_LAYERS_7_ON) || defined(SPEC_LAYERS_8_ON)
#define SECOND_PASS
#endif

#if defined(LAYERS_8_ON) || defined(SPEC_LAYERS_8_ON)
#define LAYERS 8
#elif defined(LAYERS_7_ON) || defined(SPEC_LAYERS_7_ON)
#define LAYERS 7
#elif defined(LAYERS_6_ON) || defined(SPEC_LAYERS_6_ON)
#define LAYERS 6
#elif defined(LAYERS_5_ON) || defined(SPEC_LAYERS_5_ON)
#define LAYERS 5
#elif defined(LAYERS_4_ON) || defined(SPEC_LAYERS_4_ON)
#define LAYERS 4
#elif defined(LAYERS_3_ON) || defined(SPEC_LAYERS_3_ON)
#define LAYERS 3
#elif defined(LAYERS_2_ON) || defined(SPEC_LAYERS_2_ON)
#define LAYERS 2
#else
#define LAYERS 1
#endif

// What has been painted so far, and how high the ground of it lies, 0 to 1.
vec4 surface = vec4(0.0);
float height = 0.0;

// Puts a layer on top. Where it covers half, its high spots show and the low ones are filled with what was there.
void cover(vec4 layer, float layerHeight, float share)
{
    float edge = share + (layerHeight - height) * 2.0 * share * (1.0 - share);
    float covered = smoothstep(0.2, 0.8, edge);
    surface = mix(surface, layer, covered);
    height = mix(height, layerHeight, covered);
}

vec4 sampleLayer(sampler2D layer, mat4 place)
{
    return texture(layer, (place * vec4(uv, 0.0, 1.0)).xy);
}

#ifdef SECOND_PASS
// A card need not take more than 16 textures at once, and eight layers have 18: the gloss of the two lowest is added by a
// draw of its own.
#define SAMPLE_GLOSS(n) sampleLayer(specularBase##n, diffuseBaseUVMatrix##n).r
#ifdef LOWEST_GLOSS_ON
#define GLOSS(n) 0.0
#define LOWEST_GLOSS(n) SAMPLE_GLOSS(n)
#elif LAYERS == 8
#define GLOSS(n) SAMPLE_GLOSS(n)
#define LOWEST_GLOSS(n) 0.0
#else
#define GLOSS(n) SAMPLE_GLOSS(n)
#define LOWEST_GLOSS(n) SAMPLE_GLOSS(n)
#endif

// x, y, z: bumps along the ground's own axes; w: gloss.
vec4 takeLayer(sampler2D bumps, float gloss, mat4 place, out float layerHeight)
{
    vec4 bump = sampleLayer(bumps, place);
    layerHeight = bump.a;
    vec2 turn = normalize(place[0].xy);
    vec2 slope = bump.xy * 2.0 - 1.0;
    slope = vec2(dot(slope, turn), dot(slope, vec2(-turn.y, turn.x)));
    return vec4(slope * 0.5 + 0.5, bump.z, gloss);
}
#define PAINT(n, share, gloss) { float h; vec4 layer = takeLayer(bumpBase##n, gloss, diffuseBaseUVMatrix##n, h); cover(layer, h, share); }
#define LAYER(n, share) PAINT(n, share, GLOSS(n))
#define LOWEST_LAYER(n, share) PAINT(n, share, LOWEST_GLOSS(n))
#else
#define LAYER(n, share) { vec4 layer = sampleLayer(diffuseBase##n, diffuseBaseUVMatrix##n); cover(layer, layer.a, share); }
#define LOWEST_LAYER(n, share) LAYER(n, share)
#endif

vec4 fragment()
{
    vec2 at = (diffuseMaskUVMatrix * vec4(uv, 0.0, 1.0)).xy;
    vec4 first = texture(diffuseMask0, at);
#if LAYERS > 4
    vec4 second = texture(diffuseMask1, at);
#endif
    // the last one lies at the bottom and covers everything
#if LAYERS == 8
    LOWEST_LAYER(7, 1.0)
#endif
#if LAYERS >= 7
    LOWEST_LAYER(6, LAYERS == 7 ? 1.0 : second.b)
#endif
#if LAYERS >= 6
    LAYER(5, LAYERS == 6 ? 1.0 : second.g)
#endif
#if LAYERS >= 5
    LAYER(4, LAYERS == 5 ? 1.0 : second.r)
#endif
#if LAYERS >= 4
    LAYER(3, LAYERS == 4 ? 1.0 : first.a)
#endif
#if LAYERS >= 3
    LAYER(2, LAYERS == 3 ? 1.0 : first.b)
#endif
#if LAYERS >= 2
    LAYER(1, LAYERS == 2 ? 1.0 : first.g)
#endif
    LAYER(0, LAYERS == 1 ? 1.0 : first.r)
#if defined(SECOND_PASS) && defined(LOWEST_GLOSS_ON)
    return vec4(0.0, 0.0, 0.0, surface.a);
#elif defined(SECOND_PASS)
    return surface;
#else
    return vec4(surface.rgb, 1.0);
#endif
}
#endif
