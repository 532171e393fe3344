#pragma once

#include <optional>

#include "tools/makedata/modeller/Noise.h"
#include "tools/makedata/modeller/Value.h"

namespace Modeller
{
/// The place that one texel shows.
struct Spot
{
    Vector3f place, normal; // in the model
    Vector3f own;           // in the shape's own space
    Vector2f surface;       // metres along the surface: level, and up the slope
    float size;             // of the texel, metres
    float ridge;            // distance from the nearest edge that sticks out
    float alongRidge;       // distance from that edge's middle, along it
    float hollow;           // 0 under the open sky, 1 where no light comes
    uint32_t shape;
};

/// What a spot looks like.
struct Finish
{
    Vector3f colour{0.5f, 0.5f, 0.5f};
    float height = 0; // metres
    float shine = 0;
    float glow = 0;
    float team = 0; // share of the player's colour
};

/// Layers of paint, dirt and relief, the lowest first.
class Coat
{
public:
    /// A list of layers and of such lists.
    explicit Coat(const Value& layers);

    void Apply(const Spot& spot, Finish& finish) const;

private:
    enum Pattern
    {
        Fill,
        Blotches,
        Grain,
        Bricks,
        Cells,
        Rivets,
        Decal
    };

    struct Layer
    {
        Pattern pattern;
        uint32_t seed;
        Vector3f size;
        int octaves;
        float cover, soft, joint, stagger, slope, arch, inset;
        bool isTurned, isThick;

        // where it lies; a ramp has the value for all of it first, then the value for none
        std::optional<Vector2f> low, up, hollow, ridge;
        std::optional<MathPrim::BoundingBox> inside;
        bool isMirrored;

        std::vector<std::vector<Vector2f>> outlines; // of a decal, in its own x and y
        Math::Matrix43f toDecal;
        float reach, line;

        // what it does
        std::optional<Vector3f> colour, other;
        std::optional<float> shine, glow, team;
        float opacity, shade, vary, raise;
    };

    /// What a pattern makes of a spot.
    struct Mark
    {
        float share = 0;     // that is covered
        float random = 0.5f; // 0 to 1: of the brick, the cell, the grain
        float relief = 0;
    };

    void Add(const Value& layer);
    static void ReadDecal(const Value& from, Layer& layer);
    static float GetPresence(const Layer& layer, const Spot& spot);
    static Mark GetMark(const Layer& layer, const Spot& spot, float presence);
    static Mark GetBrick(const Layer& layer, const Spot& spot);
    static Mark GetDecal(const Layer& layer, const Spot& spot);

    std::vector<Layer> mLayers;
};
}
