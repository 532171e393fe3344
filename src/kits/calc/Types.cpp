#include "kits/calc/Types.h"

#include "kits/fault/Fault.h"

#include <algorithm>
#include <cfloat>

namespace MathPrim
{
namespace
{
/// 1.0 gives 255 and each value below gets an equal share of the range.
uint32_t ToByte(float channel)
{
    const float scaled = channel * 255.99f;
    // written so that not-a-number gives 0
    return scaled > 0 ? uint32_t(std::min(scaled, 255.0f)) : 0;
}

PackedColour Pack(uint32_t r, uint32_t g, uint32_t b, uint32_t a)
{
    return a << 24 | r << 16 | g << 8 | b;
}

/// Channels from 0 to 255.
Colour Widen(PackedColour colour)
{
    const auto channel = [colour](int shift) { return float(colour >> shift & 255); };
    return {channel(16), channel(8), channel(0), channel(24)};
}
}

Rect2f::Rect2f(float xmin, float xmax, float ymin, float ymax)
    : xmin(xmin), xmax(xmax), ymin(ymin), ymax(ymax)
{
    if (xmin > xmax)
    {
        dbFatal(__FILE__, __LINE__, "xmin:%f, xmax:%f\n", xmin, xmax);
    }
    if (ymax < ymin)
    {
        dbFatal(__FILE__, __LINE__, "ymin:%f, ymax:%f\n", ymin, ymax);
    }
}

Rect2f Rect2f::Empty()
{
    Rect2f rect;
    rect.xmin = rect.ymin = FLT_MAX;
    rect.xmax = rect.ymax = -FLT_MAX;
    return rect;
}

PackedColour Colour::FromFloats(float r, float g, float b, float a)
{
    return Pack(ToByte(r), ToByte(g), ToByte(b), ToByte(a));
}

PackedColour Colour::ToPacked() const
{
    return FromFloats(r, g, b, a);
}

Colour Colour::FromPackedARGB(PackedColour colour)
{
    const Colour wide = Widen(colour);
    return {wide.r / 255, wide.g / 255, wide.b / 255, wide.a / 255};
}

Colour Colour::Lerp(const Colour& from, const Colour& to, float t)
{
    const float rest = 1 - t;
    return {from.r * rest + to.r * t, from.g * rest + to.g * t, from.b * rest + to.b * t,
            from.a * rest + to.a * t};
}

PackedColour Colour::LerpPacked(PackedColour from, PackedColour to, float t)
{
    const Colour mixed = Lerp(Widen(from), Widen(to), t);
    // one byte each, also for a t outside its range
    const auto byte = [](float channel) { return uint32_t(std::clamp(channel, 0.0f, 255.0f)); };
    return Pack(byte(mixed.r), byte(mixed.g), byte(mixed.b), byte(mixed.a));
}
}
