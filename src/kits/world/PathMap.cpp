#include "kits/world/PathMap.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kits/world/Flat.h"
#include "kits/world/SimTerrain.h"

namespace
{
constexpr uint8_t DeepWater = 254; // closed, but not to swimmers
constexpr uint8_t Cliff = 255;
constexpr uint8_t MaxExtra = 40;   // most that rough ground adds to a step
constexpr uint8_t MaxStraight = 8; // rougher cells are not crossed in a straight line without a search
constexpr uint32_t StraightCost = 10;
constexpr uint32_t DiagonalCost = 14;

// What rough ground adds to a step. Up to a slope of 1 in 3, and through fords, units go straight on; steeper
// ground counts like twice the way and more. With 100 and 30 they would go round every hillock and ford.
constexpr float SlopeExtra = 24;
constexpr int FordExtra = 6;

constexpr int MaxCells = 512; // along one side; larger maps get larger cells
constexpr size_t MaxFields = 12;
constexpr uint32_t Unreached = 0xFFFFFFFF;
constexpr uint8_t Settled = 0x80;

constexpr int StepX[8] = {1, 0, -1, 0, 1, -1, -1, 1};
constexpr int StepZ[8] = {0, 1, 0, -1, 1, 1, -1, -1};
}

/// The cheapest ways of the whole map to one goal, searched outwards from there and only as far as somebody
/// has asked. Costs are at most 54 a step, so 64 buckets in a ring keep the cells in order.
struct PathMap::Field
{
    int goal;
    bool swims;
    std::vector<uint32_t> cost;
    std::vector<uint8_t> next; // step towards the goal, and Settled
    std::array<std::vector<int>, 64> ring;
    uint32_t now = 0;      // cost that the search has come to
    size_t waiting = 0;    // cells in the ring
    int firstRow, lastRow; // that the search has touched

    void Begin(int from, bool canSwim, int width, size_t cells)
    {
        if (cost.size() != cells)
        {
            cost.assign(cells, Unreached);
            next.assign(cells, 0);
        }
        else
        {
            const size_t first = size_t(firstRow * width), count = size_t((lastRow + 1) * width) - first;
            std::fill_n(cost.begin() + long(first), count, Unreached);
            std::fill_n(next.begin() + long(first), count, uint8_t(0));
        }
        for (auto& bucket : ring)
        {
            bucket.clear();
        }
        goal = from;
        swims = canSwim;
        now = 0;
        waiting = 1;
        firstRow = lastRow = from / width;
        cost[size_t(from)] = 0;
        ring[0].push_back(from);
    }
};

PathMap::PathMap() = default;
PathMap::~PathMap() = default;

void PathMap::Build(const SimTerrain* terrain, float sizeX, float sizeZ)
{
    mCell = std::max({2.0f, std::ceil(sizeX / MaxCells), std::ceil(sizeZ / MaxCells)});
    mWidth = std::max(1, int(sizeX / mCell));
    mHeight = std::max(1, int(sizeZ / mCell));
    mOriginX = -sizeX / 2;
    mOriginZ = -sizeZ / 2;
    const size_t count = size_t(mWidth) * size_t(mHeight);
    mGround.assign(count, 0);
    mBlocks.assign(count, 0);
    Changed();
    if (!terrain)
    {
        return;
    }

    std::vector<float> heights(count);
    for (int cell = 0; cell < int(count); ++cell)
    {
        const Flat::Vec centre = Centre(cell);
        heights[size_t(cell)] = terrain->GetSurfaceHeight(centre.x, centre.y);
    }
    for (int cell = 0; cell < int(count); ++cell)
    {
        const float height = heights[size_t(cell)];
        float rise = 0;
        for (int i = 0; i < 4; ++i)
        {
            const int x = cell % mWidth + StepX[i], z = cell / mWidth + StepZ[i];
            if (x >= 0 && z >= 0 && x < mWidth && z < mHeight)
            {
                rise = std::max(rise, std::fabs(heights[size_t(z * mWidth + x)] - height));
            }
        }
        const float slope = rise / mCell;
        const Flat::Vec centre = Centre(cell);
        const float depth = height - terrain->GetHeight(centre.x, centre.y);
        if (depth > FordDepth)
        {
            mGround[size_t(cell)] = DeepWater;
        }
        else if (!(slope < SteepSlope))
        {
            mGround[size_t(cell)] = Cliff;
        }
        else
        {
            mGround[size_t(cell)] =
                uint8_t(std::min(int(MaxExtra), int(slope * SlopeExtra) + (depth > 0 ? FordExtra : 0)));
        }
    }
}

void PathMap::Changed()
{
    mFields.clear();
    mRegions[0].clear();
    mRegions[1].clear();
}

void PathMap::Block(Math::Vector2f centre, float radius, int count)
{
    if (mGround.empty() || !(radius > 0) || !Flat::IsFinite(centre))
    {
        return;
    }
    auto change = [&](int cell) { mBlocks[size_t(cell)] = uint8_t(mBlocks[size_t(cell)] + count); };
    const int own = CellAt(centre);
    const int reach = int(std::min(radius / mCell, 63.0f)) + 1; // some blueprints claim any radius
    for (int z = std::max(0, own / mWidth - reach); z <= std::min(mHeight - 1, own / mWidth + reach); ++z)
    {
        for (int x = std::max(0, own % mWidth - reach); x <= std::min(mWidth - 1, own % mWidth + reach); ++x)
        {
            const int cell = z * mWidth + x;
            if (cell == own || Flat::LengthSq(Flat::Sub(Centre(cell), centre)) < radius * radius)
            {
                change(cell);
            }
        }
    }
    Changed();
}

int PathMap::CellAt(Math::Vector2f place) const
{
    const float x = (place.x - mOriginX) / mCell, z = (place.y - mOriginZ) / mCell;
    const int column = x > 0 ? std::min(int(std::min(x, float(MaxCells))), mWidth - 1) : 0;
    const int row = z > 0 ? std::min(int(std::min(z, float(MaxCells))), mHeight - 1) : 0;
    return row * mWidth + column;
}

Math::Vector2f PathMap::Centre(int cell) const
{
    return {mOriginX + (float(cell % mWidth) + 0.5f) * mCell,
            mOriginZ + (float(cell / mWidth) + 0.5f) * mCell};
}

bool PathMap::IsCellOpen(int cell, bool swims) const
{
    return mGround[size_t(cell)] < (swims ? Cliff : DeepWater) && !mBlocks[size_t(cell)];
}

bool PathMap::IsOpen(Math::Vector2f place, bool swims) const
{
    const float x = place.x - mOriginX, z = place.y - mOriginZ;
    const bool inside = x >= 0 && z >= 0 && x < float(mWidth) * mCell && z < float(mHeight) * mCell;
    return inside && IsCellOpen(CellAt(place), swims);
}

bool PathMap::IsLineOpen(Math::Vector2f from, Math::Vector2f to, bool swims, bool onRoughGround) const
{
    // From border to border through every cell that the line touches: walkers get stuck at a corner that it
    // cuts.
    const int first = CellAt(from), last = CellAt(to);
    int x = first % mWidth, z = first / mWidth;
    const int lastX = last % mWidth, lastZ = last / mWidth;
    const float wayX = std::fabs(to.x - from.x), wayZ = std::fabs(to.y - from.y);
    const int stepX = lastX < x ? -1 : 1, stepZ = lastZ < z ? -1 : 1;
    float toBorderX = std::fabs(mOriginX + float(x + (stepX > 0)) * mCell - from.x);
    float toBorderZ = std::fabs(mOriginZ + float(z + (stepZ > 0)) * mCell - from.y);
    while (x != lastX || z != lastZ)
    {
        if (z == lastZ || (x != lastX && toBorderX * wayZ < toBorderZ * wayX))
        {
            x += stepX;
            toBorderX += mCell;
        }
        else
        {
            z += stepZ;
            toBorderZ += mCell;
        }
        const int cell = z * mWidth + x;
        const uint8_t ground = mGround[size_t(cell)];
        if (!IsCellOpen(cell, swims) || (!onRoughGround && ground > MaxStraight && ground != DeepWater))
        {
            return false;
        }
    }
    return true;
}

const std::vector<int32_t>& PathMap::GetRegions(bool swims)
{
    std::vector<int32_t>& regions = mRegions[swims];
    if (!regions.empty())
    {
        return regions;
    }
    regions.assign(mGround.size(), 0);
    int32_t region = 0;
    std::vector<int> open;
    for (int first = 0; first < int(regions.size()); ++first)
    {
        if (regions[size_t(first)] || !IsCellOpen(first, swims))
        {
            continue;
        }
        regions[size_t(first)] = ++region;
        open.push_back(first);
        while (!open.empty())
        {
            const int cell = open.back();
            open.pop_back();
            for (int i = 0; i < 4; ++i)
            {
                const int x = cell % mWidth + StepX[i], z = cell / mWidth + StepZ[i];
                if (x < 0 || z < 0 || x >= mWidth || z >= mHeight)
                {
                    continue;
                }
                const int other = z * mWidth + x;
                if (!regions[size_t(other)] && IsCellOpen(other, swims))
                {
                    regions[size_t(other)] = region;
                    open.push_back(other);
                }
            }
        }
    }
    return regions;
}

/// The open cell whose centre is nearest to the place, of those at about the same distance one that is nearer
/// to `from`. region 0: any. -1 when there is none.
int PathMap::NearestCell(Math::Vector2f place, Math::Vector2f from, bool swims, int region)
{
    const std::vector<int32_t>& regions = GetRegions(swims);
    const int own = CellAt(place);
    int best = -1;
    float bestDistance = 0;
    auto look = [&](int x, int z) {
        if (x < 0 || z < 0 || x >= mWidth || z >= mHeight)
        {
            return;
        }
        const int cell = z * mWidth + x;
        const int32_t found = regions[size_t(cell)];
        if (!found || (region && found != region))
        {
            return;
        }
        const Flat::Vec centre = Centre(cell);
        const float distance = Flat::Distance(centre, place) + Flat::Distance(centre, from) * 0.2f;
        if (best < 0 || distance < bestDistance)
        {
            best = cell;
            bestDistance = distance;
        }
    };
    const int ownX = own % mWidth, ownZ = own / mWidth, last = std::max(mWidth, mHeight);
    for (int ring = 0; ring <= last && (best < 0 || float(ring - 1) * mCell < bestDistance); ++ring)
    {
        for (int i = -ring; i <= ring; ++i)
        {
            look(ownX + i, ownZ - ring);
            look(ownX + i, ownZ + ring);
            look(ownX - ring, ownZ + i);
            look(ownX + ring, ownZ + i);
        }
    }
    return best;
}

Math::Vector2f PathMap::FindOpen(Math::Vector2f place, bool swims)
{
    if (mGround.empty() || IsOpen(place, swims))
    {
        return place;
    }
    const int cell = NearestCell(place, place, swims, 0);
    return cell < 0 ? place : Centre(cell);
}

bool PathMap::AreJoined(Math::Vector2f a, Math::Vector2f b, bool swims)
{
    return IsOpen(a, swims) && IsOpen(b, swims) &&
           GetRegions(swims)[size_t(CellAt(a))] == GetRegions(swims)[size_t(CellAt(b))];
}

Math::Vector2f PathMap::FindReachable(Math::Vector2f place, Math::Vector2f from, bool swims)
{
    const int start = mGround.empty() ? -1 : NearestCell(from, from, swims, 0);
    if (start < 0)
    {
        return place;
    }
    const int32_t region = GetRegions(swims)[size_t(start)];
    if (IsOpen(place, swims) && GetRegions(swims)[size_t(CellAt(place))] == region)
    {
        return place;
    }
    return Centre(NearestCell(place, from, swims, region));
}

PathMap::Field& PathMap::GetField(int goal, bool swims)
{
    const auto same = [&](const std::unique_ptr<Field>& f) { return f->goal == goal && f->swims == swims; };
    auto found = std::find_if(mFields.begin(), mFields.end(), same);
    if (found == mFields.end())
    {
        if (mFields.size() < MaxFields)
        {
            mFields.push_back(std::make_unique<Field>());
        }
        found = mFields.end() - 1;
        (*found)->Begin(goal, swims, mWidth, mGround.size());
    }
    std::rotate(mFields.begin(), found, found + 1);
    return *mFields.front();
}

void PathMap::Expand(Field& field, int until) const
{
    std::vector<int> cells;
    while (!(field.next[size_t(until)] & Settled) && field.waiting)
    {
        cells.clear();
        cells.swap(field.ring[field.now % field.ring.size()]);
        field.waiting -= cells.size();
        for (const int cell : cells)
        {
            if (field.cost[size_t(cell)] != field.now || (field.next[size_t(cell)] & Settled))
            {
                continue; // a cheaper way was found since
            }
            field.next[size_t(cell)] |= Settled;
            const int x = cell % mWidth, z = cell / mWidth;
            field.firstRow = std::min(field.firstRow, std::max(z - 1, 0));
            field.lastRow = std::max(field.lastRow, std::min(z + 1, mHeight - 1));
            const uint8_t ground = mGround[size_t(cell)];
            const uint32_t extra = ground == DeepWater ? 0 : ground;
            for (int i = 0; i < 8; ++i)
            {
                const int otherX = x + StepX[i], otherZ = z + StepZ[i];
                if (otherX < 0 || otherZ < 0 || otherX >= mWidth || otherZ >= mHeight)
                {
                    continue;
                }
                const int other = otherZ * mWidth + otherX;
                const uint32_t cost = field.now + extra + (i < 4 ? StraightCost : DiagonalCost);
                if (cost >= field.cost[size_t(other)] || !IsCellOpen(other, field.swims))
                {
                    continue;
                }
                if (i >= 4 && !(IsCellOpen(z * mWidth + otherX, field.swims) &&
                                IsCellOpen(otherZ * mWidth + x, field.swims)))
                {
                    continue;
                }
                field.cost[size_t(other)] = cost;
                field.next[size_t(other)] = uint8_t(i);
                field.ring[cost % field.ring.size()].push_back(other);
                ++field.waiting;
            }
        }
        ++field.now;
    }
}

void PathMap::FindPath(Math::Vector2f from, Math::Vector2f to, bool swims, std::vector<Math::Vector2f>& path)
{
    path.clear();
    if (mGround.empty() || !Flat::IsFinite(from) || !Flat::IsFinite(to))
    {
        return;
    }
    const bool straight = IsOpen(from, swims) && IsOpen(to, swims) && IsLineOpen(from, to, swims);
    if (straight)
    {
        path.push_back(to);
        return;
    }

    const int start = NearestCell(from, from, swims, 0);
    if (start < 0)
    {
        return;
    }
    const Flat::Vec end = FindReachable(to, from, swims);
    const int goal = CellAt(end);

    Field& field = GetField(goal, swims);
    Expand(field, start);
    std::vector<int> cells = {start};
    while (cells.back() != goal)
    {
        const int cell = cells.back();
        const int step = field.next[size_t(cell)] & ~Settled;
        cells.push_back(cell - StepZ[step] * mWidth - StepX[step]);
    }
    Straighten(from, cells, end, swims, path);
}

/// Leaves out the cells between which one can go straight. How far that is, is found in steps that double and
/// then halve: armies ask for many long ways at once.
void PathMap::Straighten(Math::Vector2f from, const std::vector<int>& cells, Math::Vector2f goal, bool swims,
                         std::vector<Math::Vector2f>& path) const
{
    const int last = int(cells.size()) - 1;
    Flat::Vec corner = from;
    int at = -1; // the cell of the corner
    const auto isStraight = [&](int index) {
        return IsLineOpen(corner, index == last ? goal : Centre(cells[size_t(index)]), swims);
    };
    while (at < last && !isStraight(last))
    {
        int open = at + 1, closed = last, step = 1; // the next cell is always open
        while (open + step < closed && isStraight(open + step))
        {
            open += step;
            step *= 2;
        }
        closed = std::min(closed, open + step);
        while (closed - open > 1)
        {
            const int middle = (open + closed) / 2;
            (isStraight(middle) ? open : closed) = middle;
        }
        if (open == last)
        {
            break;
        }
        at = open;
        corner = Centre(cells[size_t(at)]);
        path.push_back(corner);
    }
    path.push_back(goal);
}

void PathMap::Save(ByteStreamAdapter& out) const
{
    out.WriteU32(uint32_t(mWidth));
    out.WriteU32(uint32_t(mHeight));
    out.WriteArray(mGround.data(), mGround.size());
}

void PathMap::Load(ByteStreamAdapter& in)
{
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    if (width != uint32_t(mWidth) || height != uint32_t(mHeight))
    {
        throw fs::StreamException("the saved ground has another size than the map");
    }
    in.ReadArray(mGround.data(), mGround.size());
    Changed();
}
