#include "scene/ScreenQuad.h"

#include <array>

#include "kits/draw/Device.h"

FlatView::FlatView(sp::Device& device)
    : mMatrices(device, sp::ViewFractions), mTechnique(device, Dictionary::Instance().GetKey("nodepth"))
{}

namespace
{
using Triangles = std::array<MathPrim::Vertex, 6>;

Triangles MakeTriangles(const MathPrim::Rect2f& place, MathPrim::PackedColour colour)
{
    const MathPrim::Vertex corners[4] = {{place.xmin, place.ymin, 0, colour, 0, 0},
                                         {place.xmax, place.ymin, 0, colour, 1, 0},
                                         {place.xmin, place.ymax, 0, colour, 0, 1},
                                         {place.xmax, place.ymax, 0, colour, 1, 1}};
    return {corners[0], corners[1], corners[2], corners[2], corners[1], corners[3]};
}
}

void DrawScreenQuad(sp::Device& device, sp::Texture* texture, const MathPrim::Rect2f& place,
                    MathPrim::PackedColour colour)
{
    const Triangles triangles = MakeTriangles(place, colour);
    device.Draw(texture, sp::DrawTriangles, triangles.data(), int(triangles.size()));
}

void DrawScreenQuad(sp::Device& device, sp::SimpleShader& shader, const MathPrim::Rect2f& place)
{
    const Triangles triangles = MakeTriangles(place, 0xFFFFFFFF);
    device.Draw(shader, sp::DrawTriangles, triangles.data(), int(triangles.size()));
}
