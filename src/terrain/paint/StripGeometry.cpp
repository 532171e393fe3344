#include "terrain/paint/StripGeometry.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"

namespace Dirt::TT
{
namespace
{
constexpr float WidestSampleSpacing = 2;     // world units
constexpr float MostRepeats = 2048;          // whatever the tiling: they cost samples
constexpr float StraightCosine = 0.9988889f; // 2.7 degrees

struct StripSample
{
    LayerVertex left, right;
};

/// insetU: half a texel, so that filtering stays inside the texture.
StripSample MakeSample(const StripDescription& strip, float distance, float insetU, float along)
{
    float t = strip.spline.ParameterAtLength(distance);
    if (t == BSplineCurve::NotFound)
    {
        dbTimeStampedTracefAux("Warning: RenderCompositeStrips AddStripSegment : time == FLT_MAX");
        t = 1;
    }
    Math::Vector2f middle, way;
    strip.spline.curve.Evaluate(t, &middle, &way);
    const float speed = Math::Length(way);
    way = speed > 0 ? way * (1 / speed) : way;
    const Math::Vector2f side = Math::Vector2f{way.y, -way.x} * (strip.spline.GetWidth(t) / 2);
    const float u = strip.flipAcross ? 1 - insetU : insetU;
    const MathPrim::PackedColour colour = ColourAt(strip.colours, t);
    const Math::Vector2f direction{way.y, way.x}, sideDirection{-way.x, way.y};
    return {{middle - side, {u, along}, colour, direction, sideDirection},
            {middle + side, {1 - u, along}, colour, direction, sideDirection}};
}

std::vector<StripSample> TakeSamples(const StripDescription& strip, uint32_t width, uint32_t height)
{
    const bool hasTexture = width > 0 && height > 0;
    const float insetU = hasTexture ? 0.5f / float(width) : 1, insetV = hasTexture ? 0.5f / float(height) : 1;
    const float measured = strip.spline.curve.Length();
    const float length = measured > 0 ? std::min(measured, StripSpline::MaxLength) : 0;
    const float wanted = hasTexture ? float(height) / strip.tiling : 10;
    const float repeat =
        std::clamp(wanted > 0 ? wanted : FLT_MAX, std::max(length / MostRepeats, 0.01f), 1e6f);
    const float spacing = std::min(repeat, WidestSampleSpacing);
    const int repeats = int(length / repeat), steps = int(repeat / spacing);

    std::vector<StripSample> samples;
    float distance = 0, fraction = 0;
    const auto add = [&](int begun, float offset) {
        distance = float(begun) * repeat + offset;
        fraction = std::clamp(offset / repeat, 0.0f, 1.0f);
        fraction = strip.flipAlong ? 1 - fraction : fraction;
        samples.push_back(MakeSample(strip, distance, insetU, fraction * (1 - 2 * insetV) + insetV));
    };
    for (int i = 0; i < repeats; ++i)
    {
        for (int step = 0; step <= steps; ++step)
        {
            add(i, repeat * float(step) / float(steps));
        }
    }
    const float rest = length - repeat * float(repeats);
    for (int step = 0; step <= int(rest / spacing); ++step)
    {
        add(repeats, spacing * float(step));
    }
    const float increment = std::clamp((length - distance) / repeat, 0.0f, 1.0f);
    samples.push_back(
        MakeSample(strip, length, insetU, fraction + (strip.flipAlong ? -increment : increment)));
    return samples;
}

bool IsNeedless(const LayerVertex& before, const LayerVertex& vertex, const LayerVertex& after)
{
    const Math::Vector2f in = vertex.position - before.position, out = after.position - vertex.position;
    const float lengths = Math::Length(in) * Math::Length(out);
    const auto alpha = [](const LayerVertex& of) { return int(of.colour >> 24); };
    return lengths > 0 && before.uv.y < vertex.uv.y && vertex.uv.y < after.uv.y &&
           Math::Dot(in, out) / lengths > StraightCosine &&
           std::abs(alpha(vertex) - (alpha(before) + alpha(after)) / 2) < 5;
}

void Simplify(std::vector<StripSample>& samples)
{
    for (size_t before = 0; before != samples.size();)
    {
        before = samples.size();
        size_t kept = 1;
        for (size_t i = 1; i < before; ++i)
        {
            if (i + 1 == before || !IsNeedless(samples[kept - 1].left, samples[i].left, samples[i + 1].left))
            {
                samples[kept++] = samples[i];
            }
        }
        samples.resize(kept);
    }
}
}

MathPrim::PackedColour ColourAt(const ColourGradient& gradient, float position)
{
    if (gradient.empty())
    {
        return 0xFFFF00FF;
    }
    for (size_t i = 1; i < gradient.size(); ++i)
    {
        const ColourKey &from = gradient[i - 1], &to = gradient[i];
        if (to.position >= position)
        {
            const float span = to.position - from.position;
            const float share = span > 0 ? std::max((position - from.position) / span, 0.0f) : 1;
            return from.colour == to.colour ? to.colour
                                            : MathPrim::Colour::LerpPacked(from.colour, to.colour, share);
        }
    }
    return gradient.back().colour;
}

std::vector<LayerVertex> BuildStripVertices(const StripDescription& strip, uint32_t textureWidth,
                                            uint32_t textureHeight)
{
    std::vector<StripSample> samples = TakeSamples(strip, textureWidth, textureHeight);
    Simplify(samples);
    std::vector<LayerVertex> vertices;
    for (const StripSample& sample : samples)
    {
        vertices.insert(vertices.end(), {sample.left, sample.right});
    }
    return vertices;
}
}
