#pragma once

#include "kits/calc/Types.h"

namespace sp
{
class Device;
class Texture;
}

/// While it lives, one draws in fractions of the target, from the top left, over all that is there.
class FlatView
{
public:
    explicit FlatView(sp::Device& device);
    ~FlatView();
    FlatView(const FlatView&) = delete;
    FlatView& operator=(const FlatView&) = delete;

private:
    sp::Device& mDevice;
};

/// Within a FlatView. Without a texture it is a plain colour.
void DrawFlatPicture(sp::Device& device, sp::Texture* texture, const MathPrim::Rect2f& place,
                     MathPrim::PackedColour colour);
