#pragma once

#include "fx/data/FXCollisionSurface.h"
#include "fx/data/FXMetaProperty.h"
#include "fx/data/FXSampling.h"
#include "fx/data/TimeVarying.h"
#include "fx/render/FXRender.h"
#include "kits/calc/Vector.h"

/// What several types of effects do alike.
namespace fx
{
inline constexpr MathPrim::PackedColour White = 0xFFFFFFFF, ClearWhite = 0x00FFFFFF;
inline constexpr Math::Vector3f Zero{0, 0, 0};
inline constexpr float Degree = Math::TwoPi / 360;

/// Which surface an effect lies on. With Water and Land it shows only over that.
enum class FollowTerrain : int8_t
{
    None,
    Water,
    Land,
    Terrain
};

/// The surface at the point, water included. False: of the wrong kind.
inline bool FindSurface(FollowTerrain follow, const Math::Vector3f& point, FXCollisionSurface::Hit& out)
{
    FXCollisionSurface::GetCurrent().GetHeight(point, out, FXCollisionSurface::LandAndWater);
    return follow != (out.kind == FXCollisionSurface::Water ? FollowTerrain::Land : FollowTerrain::Water);
}

/// Channel by channel.
inline MathPrim::PackedColour MultiplyColours(MathPrim::PackedColour a, MathPrim::PackedColour b)
{
    MathPrim::PackedColour product = 0;
    for (int shift = 0; shift < 32; shift += 8)
    {
        product |= (a >> shift & 255) * (b >> shift & 255) / 255 << shift;
    }
    return product;
}

/// share: 0 to 1.
inline MathPrim::PackedColour ScaleAlpha(MathPrim::PackedColour colour, float share)
{
    const float alpha = share > 0 ? float(colour >> 24) * std::min(share, 1.0f) : 0;
    return (colour & ClearWhite) | uint32_t(alpha) << 24;
}

/// Turned about x, then y, then z.
Math::Matrix3f Rotate(Math::Matrix3f m, const Math::Vector3f& angles);

/// How the tiles of a texture follow one another.
struct TilePhase
{
    /// A random tile stays for good.
    void Start(bool isRandom) { value = isRandom ? FXRandomUnit() : 0; }

    /// The rate says how often all tiles are shown in a lifetime.
    void Advance(bool isRandom, const TimeVaryingFloat& rate, float t, float seconds, float lifetime)
    {
        if (!isRandom)
        {
            value = FXWrapPhase(value + FXClampedRatio(seconds, lifetime) * rate.Evaluate(t));
        }
    }

    float value = 0;
};

/// Turning about three axes, by curves in units of ten degrees a second.
struct Spin
{
    /// Each axis gets a speed of its own, and a random start if it turns from the beginning.
    template<class Type> void Start(const Type& type)
    {
        factors = {FXRandomGain(type.spinEpsilonX), FXRandomGain(type.spinEpsilonY),
                   FXRandomGain(type.spinEpsilonZ)};
        for (float* factor : {&factors.x, &factors.y, &factors.z})
        {
            if (type.isSpinRandom && FXRandomUnit() > 0.5f)
            {
                *factor = -*factor;
            }
        }
        const auto first = [](const TimeVaryingFloat& rate) {
            return rate.Evaluate(0) != 0 ? FXRandomUnit() * Math::TwoPi : 0;
        };
        angles = {first(type.spinX), first(type.spinY), first(type.spinZ)};
    }

    template<class Type> void Advance(const Type& type, float t, float seconds)
    {
        const float step = 10 * Degree * seconds;
        angles.x += type.spinX.Evaluate(t) * step * factors.x;
        angles.y += type.spinY.Evaluate(t) * step * factors.y;
        angles.z += type.spinZ.Evaluate(t) * step * factors.z;
    }

    Math::Vector3f angles{0, 0, 0}, factors{1, 1, 1};
};

/// A square by its centre and the ways from there to the middles of two sides.
struct Square
{
    /// Facing the viewer, turned by an angle, and pushed away from the eye.
    static Square Billboard(const FXRender::CameraRecord& camera, const Math::Vector3f& centre, float size,
                            float angle, float push)
    {
        const float c = std::cos(angle) * size, s = std::sin(angle) * size;
        const Math::Vector3f &right = camera.billboard.row[0], &up = camera.billboard.row[2];
        return {push != 0 ? centre + Math::Normalize(centre - camera.position) * push : centre,
                right * c - up * s, right * s + up * c};
    }

    /// Across the y axis of a frame.
    static Square Turned(const Math::Matrix43f& frame, const Math::Vector3f& centre, float size,
                         const Math::Vector3f& angles);

    /// Each gets its position and texture coordinates, and all else from the model.
    void GetCorners(const FXBatchVertex& model, FXBatchVertex* corners) const
    {
        const Math::Vector3f reach[4] = {-a - b, b - a, a - b, a + b};
        for (int i = 0; i < 4; ++i)
        {
            corners[i] = model;
            corners[i].position = centre + reach[i];
            corners[i].uv = {float(i / 2), float(i % 2)};
        }
    }

    Math::Vector3f centre, a, b;
};

/// Adds a cross-section of a ribbon: the middle vertex, and two edges that lie `reach` to either side of it.
void AddSection(FXRender& renderer, const FXBatchVertex& middle, const Math::Vector3f& reach,
                const Math::Vector3f& firstNormal, const Math::Vector3f& lastNormal);

/// A count that came of numbers from a file; beyond any batch when it is too large or no number.
inline int ToCount(float count)
{
    return count < FXRender::IndexCapacity ? int(std::ceil(std::max(count, 0.0f))) : FXRender::IndexCapacity;
}

// Properties that several types have.
FXMetaProperty DescribeDuration(float most);
FXMetaProperty DescribeLoop();
FXMetaProperty DescribeRandomTile();
FXMetaProperty DescribeAnimationRate();
FXMetaProperty DescribeFollowTerrain();
FXMetaProperty DescribeDepthOffset();
FXMetaProperty DescribeInheritScale();
FXMetaProperty DescribeSpawnFx();
FXMetaProperty DescribeLineDistance();
FXMetaProperty DescribeSlot(int slot); // one of eight
}
