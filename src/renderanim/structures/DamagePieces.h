#pragma once

#include <cstdint>

#include "kits/calc/Types.h"

// How the state of a panel chooses cells of the damage atlas, which has a cell for each of eight hole shapes
// in each of three variations. North is where v is 0, west where u is 0.
namespace ra
{
inline constexpr uint32_t VariationCount = 3, HoleShapeCount = 8;
inline constexpr uint32_t NoHole = 8; // the hole shape of an intact panel
inline constexpr int AtlasColumns = 4, AtlasRows = 6;

/// Higher numbers draw nothing.
enum PanelState : uint32_t
{
    PanelIntact = 0,
    PanelCracked = 1,
    PanelBroken = 2
};

/// Where the neighbours of a panel are broken too.
enum PanelDirection : uint32_t
{
    North = 1,
    South = 2,
    East = 4,
    West = 8,
    NorthWest = 16,
    NorthEast = 32,
    SouthWest = 64,
    SouthEast = 128
};

enum PieceMirror : uint32_t
{
    MirrorV = 1,
    MirrorU = 2
};

/// One more draw of a panel's geometry, through one cell of the atlas.
struct DamagePiece
{
    uint32_t holeShape = NoHole, mirror = 0;

    bool operator==(const DamagePiece&) const = default;
};

struct DamagePieces
{
    const DamagePiece* begin() const { return pieces; }
    const DamagePiece* end() const { return pieces + count; }

    uint32_t count = 1;
    DamagePiece pieces[4];
};

/// A variation beyond the last counts as 0.
DamagePieces DerivePieces(uint32_t state, uint32_t directions, uint32_t variation);

/// How the cell of a hole shape lies mirrored in the atlas.
uint32_t GetCellMirror(uint32_t variation, uint32_t holeShape);

/// From a panel's unit square into the atlas. The piece has a hole.
Math::Vector2f MapIntoAtlas(const Math::Vector2f& onPanel, uint32_t variation, const DamagePiece& piece);

/// The direction in which a cube texture has that place of a face, 0 to 5.
Math::Vector3f GetCubeDirection(const Math::Vector2f& place, int face);
}
