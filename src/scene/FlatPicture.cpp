#include "scene/FlatPicture.h"

#include "kits/draw/Device.h"

FlatView::FlatView(sp::Device& device) : mDevice(device)
{
    for (int kind = 0; kind < 3; ++kind)
    {
        device.PushTransform(kind);
        device.SetTransform(kind, Math::Identity4);
    }
    device.SetTransform(1, {{{2, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}});
    device.PushTechnique(Dictionary::Instance().GetKey("nodepth"));
}

FlatView::~FlatView()
{
    mDevice.PopTechnique();
    for (int kind = 2; kind >= 0; --kind)
    {
        mDevice.PopTransform(kind);
    }
}

void DrawFlatPicture(sp::Device& device, sp::Texture* texture, const MathPrim::Rect2f& place,
                     MathPrim::PackedColour colour)
{
    const MathPrim::Vertex corners[4] = {{place.xmin, place.ymin, 0, colour, 0, 0},
                                         {place.xmax, place.ymin, 0, colour, 1, 0},
                                         {place.xmin, place.ymax, 0, colour, 0, 1},
                                         {place.xmax, place.ymax, 0, colour, 1, 1}};
    const MathPrim::Vertex triangles[] = {corners[0], corners[1], corners[2],
                                          corners[2], corners[1], corners[3]};
    device.Draw(texture, sp::DrawTriangles, triangles, int(std::size(triangles)));
}
