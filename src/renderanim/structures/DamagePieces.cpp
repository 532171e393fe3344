#include "renderanim/structures/DamagePieces.h"

#include "kits/fault/Assert.h"

namespace ra
{
namespace
{
constexpr uint32_t CornerShape = 2, CrackShape = 7;

/// What is left of a broken panel.
struct Remains
{
    uint32_t count;
    DamagePiece pieces[2];
    uint32_t corners; // those that stand unless the neighbour across them is broken
};

/// By the sides whose neighbours are broken.
constexpr Remains RemainsBySides[16] = {
    {1, {{4, 0}}, 0},                                      // none
    {1, {{1, 0}}, 0},                                      // north
    {1, {{1, 1}}, 0},                                      // south
    {2, {{6, 0}, {6, 2}}, 0},                              // north, south
    {1, {{0, 2}}, 0},                                      // east
    {1, {{3, 2}}, NorthEast},                              // north, east
    {1, {{3, 3}}, SouthEast},                              // south, east
    {1, {{6, 2}}, NorthEast | SouthEast},                  // all but west
    {1, {{0, 0}}, 0},                                      // west
    {1, {{3, 0}}, NorthWest},                              // north, west
    {1, {{3, 1}}, SouthWest},                              // south, west
    {1, {{6, 0}}, NorthWest | SouthWest},                  // all but east
    {2, {{5, 1}, {5, 0}}, 0},                              // east, west
    {1, {{5, 0}}, NorthWest | NorthEast},                  // all but south
    {1, {{5, 1}}, SouthWest | SouthEast},                  // all but north
    {0, {}, NorthWest | NorthEast | SouthWest | SouthEast} // all
};

constexpr uint32_t CornerMirrors[4] = {2, 0, 3, 1}; // in the order of their bits

constexpr uint32_t CellMirrors[VariationCount][HoleShapeCount] = {
    {0, 1, 2, 3, 0, 0, 2, 0}, {0, 1, 0, 1, 0, 0, 0, 0}, {0, 1, 2, 0, 0, 0, 0, 0}};

struct AtlasCell
{
    int column, row;
};

constexpr AtlasCell AtlasCells[HoleShapeCount][VariationCount] = {
    {{0, 2}, {0, 1}, {0, 0}}, {{1, 0}, {2, 0}, {3, 0}}, {{0, 4}, {1, 4}, {2, 4}}, {{0, 5}, {1, 5}, {3, 3}},
    {{1, 1}, {2, 1}, {3, 1}}, {{0, 3}, {1, 3}, {2, 3}}, {{2, 5}, {3, 5}, {3, 4}}, {{1, 2}, {2, 2}, {3, 2}}};
}

DamagePieces DerivePieces(uint32_t state, uint32_t directions, uint32_t variation)
{
    DamagePieces result;
    if (state == PanelIntact)
    {
        return result;
    }
    result.count = 0;
    const auto add = [&](uint32_t holeShape, uint32_t mirror) {
        result.pieces[result.count++] = {
            holeShape, mirror ^ GetCellMirror(variation < VariationCount ? variation : 0, holeShape)};
    };
    if (state == PanelCracked)
    {
        add(CrackShape, 0);
    }
    else if (state == PanelBroken)
    {
        const Remains& remains = RemainsBySides[directions & (North | South | East | West)];
        for (uint32_t i = 0; i < remains.count; ++i)
        {
            add(remains.pieces[i].holeShape, remains.pieces[i].mirror);
        }
        for (uint32_t corner = 0; corner < 4; ++corner)
        {
            if (remains.corners & ~directions & NorthWest << corner)
            {
                add(CornerShape, CornerMirrors[corner]);
            }
        }
    }
    return result;
}

uint32_t GetCellMirror(uint32_t variation, uint32_t holeShape)
{
    Assert(variation < VariationCount && holeShape < HoleShapeCount);
    return CellMirrors[variation][holeShape];
}

Math::Vector2f MapIntoAtlas(const Math::Vector2f& onPanel, uint32_t variation, const DamagePiece& piece)
{
    Assert(variation < VariationCount && piece.holeShape < HoleShapeCount);
    const AtlasCell cell = AtlasCells[piece.holeShape][variation];
    const float u = piece.mirror & MirrorU ? 1 - onPanel.x : onPanel.x;
    const float v = piece.mirror & MirrorV ? 1 - onPanel.y : onPanel.y;
    return {(float(cell.column) + u) / AtlasColumns, (float(cell.row) + v) / AtlasRows};
}

Math::Vector3f GetCubeDirection(const Math::Vector2f& place, int face)
{
    Assert(face >= 0 && face < 6);
    const float a = 2 * place.x - 1, b = 1 - 2 * place.y;
    const Math::Vector3f directions[6] = {{1, b, -a}, {-1, b, a}, {a, 1, -b},
                                          {a, -1, b}, {a, b, 1},  {-a, b, -1}};
    return directions[face];
}
}
