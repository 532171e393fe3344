#include "terrain/paint/StripSpline.h"

#include <algorithm>

#include "terrain/paint/LayerChunks.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t SplineChunk = dbChannel("STSP");

void SaveProfile(Chunky& out, const BSplineCurve& profile, uint32_t count)
{
    out.WriteU32(count);
    for (uint32_t i = 0; i < count; ++i)
    {
        Math::Vector2f point{0, 0};
        profile.GetControlPoint(i, point);
        out.WriteF32(point.y);
    }
}

std::vector<float> LoadValues(Chunky& in)
{
    std::vector<float> values(in.ReadCount(sizeof(float)));
    std::ranges::generate(values, [&] { return LayerChunks::ReadMeasure(in, "value along a strip"); });
    return values;
}

std::vector<Math::Vector2f> LoadPoints(Chunky& in)
{
    std::vector<Math::Vector2f> points(in.ReadCount(sizeof(Math::Vector2f)));
    std::ranges::generate(points, [&] { return LayerChunks::ReadMeasures(in, "point of a strip"); });
    return points;
}
}

StripSpline::StripSpline(std::span<const Math::Vector2f> points, float width, float third)
    : curve(BSplineCurve::FromPoints(points)), widths(MakeProfile(std::vector(points.size(), width))),
      thirds(MakeProfile(std::vector(points.size(), third)))
{}

BSplineCurve StripSpline::MakeProfile(std::span<const float> values)
{
    std::vector<Math::Vector2f> points;
    for (const float value : values)
    {
        points.push_back({float(points.size()) / float(std::max<size_t>(values.size() - 1, 1)), value});
    }
    return BSplineCurve::FromPoints(points);
}

float StripSpline::ParameterAtLength(float length) const
{
    constexpr float tolerance = 0.1f;
    const float t = curve.ParameterAtLengthNewton(length, tolerance);
    return t != BSplineCurve::NotFound ? t : curve.ParameterAtLength(length, tolerance);
}

void StripSpline::Save(Chunky& out) const
{
    const uint32_t count = uint32_t(curve.GetControlPoints().size());
    out.WriteFolderChunk(SplineChunk, 2000);
    out.WriteDataChunk(DataChunkId, 2002);
    out.WriteU32(count);
    for (const Math::Vector2f& point : curve.GetControlPoints())
    {
        out.WriteF32(point.x);
        out.WriteF32(point.y);
    }
    SaveProfile(out, widths, count);
    SaveProfile(out, thirds, count);
    out.PopChunk();
    out.PopChunk();
}

StripSpline StripSpline::Load(Chunky& in)
{
    in.ReadFolderChunk(SplineChunk, 2000);
    const uint32_t version = in.ReadDataChunk(DataChunkId, 2002).GetVersion();
    const std::vector<Math::Vector2f> points = LoadPoints(in);
    const std::vector<float> widths = LoadValues(in);
    if (version <= 2000)
    {
        LoadPoints(in); // a list that nothing uses any more
    }
    const std::vector<float> thirds = version >= 2002 ? LoadValues(in) : std::vector<float>(points.size());
    in.PopChunk();
    in.PopChunk();

    StripSpline spline(points, 0, 0);
    spline.widths = MakeProfile(widths);
    spline.thirds = MakeProfile(thirds);
    if (points.size() <= BSpline::Degree || widths.size() != points.size() ||
        thirds.size() != points.size() || spline.curve.Length() > MaxLength ||
        std::ranges::any_of(widths, [](float width) { return std::abs(width) > MaxWidth; }))
    {
        throw Chunky::Exception("strip of impossible shape", Chunky::Exception::BadData);
    }
    return spline;
}
}
