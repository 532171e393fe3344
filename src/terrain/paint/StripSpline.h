#pragma once

#include "kits/calc/BSplineCurve.h"

class Chunky;

namespace Dirt::TT
{
/// The shape of a strip: its middle line on the ground, and values that change smoothly along it.
struct StripSpline
{
    /// What the files may hold: a strip's vertices must fit into one block of the pool.
    static constexpr float MaxLength = 8192, MaxWidth = 256;

    /// The same width and third value all along.
    StripSpline(std::span<const Math::Vector2f> points, float width, float third);

    /// A curve whose y is the value, with one control point for each of the middle line.
    static BSplineCurve MakeProfile(std::span<const float> values);

    float GetWidth(float t) const { return widths.EvaluatePoint(t).y; }

    /// Within a tenth of a unit, or BSplineCurve::NotFound.
    float ParameterAtLength(float length) const;

    void Save(Chunky& out) const;

    /// Throws Chunky::Exception for a damaged file.
    static StripSpline Load(Chunky& in);

    BSplineCurve curve;  // the world's x and z
    BSplineCurve widths; // a profile, like the next one
    BSplineCurve thirds; // kept for the files
};
}
