#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/vault/ByteStream.h"
#include "kits/world/Fwd.h"

/// Where one can go on the map, and the cheapest way. The ground is cut into cells of 2 by 2; steep slopes,
/// deep water and things that can't move close a cell. Costs are whole numbers.
///
/// Every answer depends only on the map as it is: searches for the same goal share their work, but what was
/// asked before never changes a result, so nothing of it needs saving.
class PathMap
{
public:
    static constexpr float FordDepth = 0.75f; // water up to here can be waded through
    static constexpr float SteepSlope = 1.0f; // rise over run that no unit climbs

    PathMap();
    ~PathMap();

    /// Null: flat ground of that size.
    void Build(const SimTerrain*, float sizeX, float sizeZ);

    /// Closes the cells below a thing (count 1), or opens them again (-1).
    void Block(Math::Vector2f centre, float radius, int count);

    bool IsOpen(Math::Vector2f, bool swims) const;

    /// Can one go straight from here to there, on ground that is as good as the way round? Or at all, for
    /// those who have chosen their way.
    bool IsLineOpen(Math::Vector2f from, Math::Vector2f to, bool swims, bool onRoughGround = false) const;

    /// The nearest place where one can stand.
    Math::Vector2f FindOpen(Math::Vector2f, bool swims);

    /// Does a way lead from one to the other? False when one can't stand on either.
    bool AreJoined(Math::Vector2f, Math::Vector2f, bool swims);

    /// The place itself, or the nearest one to it that can be reached from there.
    Math::Vector2f FindReachable(Math::Vector2f place, Math::Vector2f from, bool swims);

    /// The corners of the way, last the goal or the nearest place to it that can be reached.
    /// Empty only on a map without any open ground.
    void FindPath(Math::Vector2f from, Math::Vector2f to, bool swims, std::vector<Math::Vector2f>& path);

    /// The ground only: what stands on it registers itself.
    void Save(ByteStreamAdapter&) const;
    void Load(ByteStreamAdapter&);

private:
    struct Field;

    int CellAt(Math::Vector2f) const;
    Math::Vector2f Centre(int cell) const;
    bool IsCellOpen(int cell, bool swims) const;
    int NearestCell(Math::Vector2f place, Math::Vector2f from, bool swims, int region);
    const std::vector<int32_t>& GetRegions(bool swims);
    Field& GetField(int goal, bool swims);
    void Expand(Field&, int until) const;
    void Straighten(Math::Vector2f from, const std::vector<int>& cells, Math::Vector2f goal, bool swims,
                    std::vector<Math::Vector2f>& path) const;
    void Changed();

    int mWidth = 0, mHeight = 0; // cells
    float mCell = 2;
    float mOriginX = 0, mOriginZ = 0; // lowest corner of the map
    std::vector<uint8_t> mGround;     // extra cost of a cell, or one of the closed kinds
    std::vector<uint8_t> mBlocks;     // things that stand on it
    std::vector<int32_t> mRegions[2]; // connected cells have the same number; empty until asked for
    std::vector<std::unique_ptr<Field>> mFields; // latest goals, the last used first
};
