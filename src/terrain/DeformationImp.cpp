#include "terrain/DeformationImp.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/TerrainParts.h"
#include "terrain/mesh/TerrainLod.h"

namespace Dirt
{
namespace
{
constexpr uint32_t OffsetsChunk = dbChannel("OFFS");
constexpr float OffsetSteps = 127;

using ChunkPlace = std::array<int, 2>; // column, row

void AddOnce(std::vector<ChunkPlace>& places, const ChunkPlace& place)
{
    if (std::ranges::find(places, place) == places.end())
    {
        places.push_back(place);
    }
}

/// Gives a chunk new levels, and queues the neighbours whose border has changed with that.
void ActivateChunk(TerrainParts& parts, const ChunkPlace& chunk, std::vector<ChunkPlace>& queue)
{
    const auto [column, row] = chunk;
    const uint8_t borders =
        TerrainLod::ActivateRect(parts.heightManager->grid, parts.layout.GetChunkRect(column, row));
    const std::pair<uint8_t, ChunkPlace> neighbours[] = {{TerrainLod::Left, {column - 1, row}},
                                                         {TerrainLod::Right, {column + 1, row}},
                                                         {TerrainLod::Top, {column, row - 1}},
                                                         {TerrainLod::Bottom, {column, row + 1}}};
    for (const auto& [border, neighbour] : neighbours)
    {
        if (borders & border && parts.layout.HasChunk(neighbour[0], neighbour[1]))
        {
            AddOnce(queue, neighbour);
        }
    }
}
}

/// One use of a brush.
struct DeformationImp::Stroke
{
    const SimDeformationBrush& brush;
    Math::Vector2f centre, half;
    float cos, sin;
    MathPrim::Rect2i vertices{};
    float centreHeight = 0, averageHeight = 0, lowestHeight = 0; // before the first pass
};

struct DeformationImp::UndoDescImp : UndoDesc
{
    MathPrim::Rect2i vertices{};
    std::vector<float> heights; // of those, row by row
    std::vector<int8_t> offsets;
    std::vector<std::array<int, 2>> locked;
};

void DeformationImp::ClearOffsets()
{
    mOffsets.assign(size_t(mParts.layout.vertsX) * mParts.layout.vertsY, 0);
}

int8_t& DeformationImp::GetOffset(int x, int y)
{
    return mOffsets[size_t(y) * mParts.layout.vertsX + size_t(x)];
}

void DeformationImp::RemoveObserver(DeformationObserver* observer)
{
    if (const auto found = std::ranges::find(mObservers, observer); found != mObservers.end())
    {
        *found = mObservers.back();
        mObservers.pop_back();
    }
}

/// With one more on every side, whose normals change.
bool DeformationImp::FindVertices(const float (&bounds)[4], MathPrim::Rect2i& out) const
{
    const TerrainLayout& layout = mParts.layout;
    const auto find = [&](float from, float to, float size, uint32_t count, int32_t& first, int32_t& last) {
        const float low = (from + size / 2) / layout.spacing, high = (to + size / 2) / layout.spacing;
        const float end = float(count - 1);
        if (!(low <= end && high >= 0))
        {
            return false;
        }
        first = int(std::max(std::floor(low) - 1, 0.0f));
        last = int(std::min(std::ceil(high) + 1, end));
        return true;
    };
    return find(bounds[0], bounds[1], layout.GetWorldSizeX(), layout.vertsX, out.xmin, out.xmax) &&
           find(bounds[2], bounds[3], layout.GetWorldSizeZ(), layout.vertsY, out.ymin, out.ymax);
}

void DeformationImp::MeasureGround(Stroke& stroke) const
{
    const HeightManager& heights = *mParts.heightManager;
    const auto [x0, x1, y0, y1] = stroke.vertices;
    const int left = std::min(x0 + 1, x1), right = std::max(x1 - 1, x0);
    const int top = std::min(y0 + 1, y1), bottom = std::max(y1 - 1, y0);
    const float corners[] = {heights.grid.GetHeightAt(left, top), heights.grid.GetHeightAt(right, top),
                             heights.grid.GetHeightAt(right, bottom), heights.grid.GetHeightAt(left, bottom)};
    stroke.centreHeight = heights.GetHeight(stroke.centre.x, stroke.centre.y);
    stroke.averageHeight = (corners[0] + corners[1] + corners[2] + corners[3] + stroke.centreHeight) / 5;
    stroke.lowestHeight = std::min(std::ranges::min(corners), stroke.centreHeight);
}

void DeformationImp::ApplyBrush(const Stroke& stroke, uint32_t pass, int x, int y, UndoDescImp* undo)
{
    const SimDeformationBrush& brush = stroke.brush;
    const Math::Vector2f place = mParts.layout.VertexToWorld(x, y);
    const float dx = place.x - stroke.centre.x, dz = place.y - stroke.centre.y;
    const float width = float(brush.GetWidth()), height = float(brush.GetHeight());
    const float column = std::trunc(((stroke.cos * dx + stroke.sin * dz) / stroke.half.x + 1) / 2 * width);
    const float row = std::trunc(((stroke.cos * dz - stroke.sin * dx) / stroke.half.y + 1) / 2 * height);
    if (!(column >= 0 && column < width && row >= 0 && row < height))
    {
        return;
    }
    const uint32_t u = uint32_t(column), v = uint32_t(row);

    HeightGrid& grid = mParts.heightManager->grid;
    const float current = grid.GetHeightAt(x, y);
    float wanted =
        brush.NewHeight(pass, u, v, current, stroke.centreHeight, stroke.averageHeight, stroke.lowestHeight);
    if (wanted != current && std::isfinite(wanted) && (!brush.IsClamped() || mMaxOffset > 0))
    {
        if (brush.IsClamped())
        {
            int8_t& code = GetOffset(x, y);
            const float offset = float(code) * mMaxOffset / OffsetSteps;
            const float delta = std::clamp(wanted - current, -mMaxOffset - offset, mMaxOffset - offset);
            code = int8_t(std::clamp((offset + delta) * OffsetSteps / mMaxOffset, -OffsetSteps, OffsetSteps));
            wanted = current + delta;
        }
        grid.SetHeightAt(x, y, wanted);
    }
    if (brush.Marks(u, v))
    {
        mParts.deformationMask->Lock(x, y);
        if (undo)
        {
            undo->locked.push_back({x, y});
        }
    }
}

DeformationImp::UndoDesc* DeformationImp::Deform(const Math::Vector2f& centre, const Math::Vector2f& size,
                                                 float angle, const SimDeformationBrush& brush, bool makeUndo)
{
    if (!enabled || !(size.x > 0 && size.y > 0))
    {
        return nullptr;
    }
    Stroke stroke{brush, centre, {size.x / 2, size.y / 2}, Calc::Cosf(angle), Calc::Sinf(angle)};
    const float reachX = stroke.half.x * std::abs(stroke.cos) + stroke.half.y * std::abs(stroke.sin);
    const float reachZ = stroke.half.x * std::abs(stroke.sin) + stroke.half.y * std::abs(stroke.cos);
    const float bounds[4] = {centre.x - reachX, centre.x + reachX, centre.y - reachZ, centre.y + reachZ};
    if (!FindVertices(bounds, stroke.vertices))
    {
        return nullptr;
    }
    const auto forEachVertex = [&](const auto& work) {
        for (int y = stroke.vertices.ymin; y <= stroke.vertices.ymax; ++y)
        {
            for (int x = stroke.vertices.xmin; x <= stroke.vertices.xmax; ++x)
            {
                work(x, y);
            }
        }
    };

    std::unique_ptr<UndoDescImp> undo;
    if (makeUndo)
    {
        undo = std::make_unique<UndoDescImp>();
        undo->vertices = stroke.vertices;
        forEachVertex([&](int x, int y) {
            undo->heights.push_back(mParts.heightManager->grid.GetHeightAt(x, y));
            undo->offsets.push_back(GetOffset(x, y));
        });
    }
    MeasureGround(stroke);
    for (uint32_t pass = 0; pass < brush.GetPassCount(); ++pass)
    {
        forEachVertex([&](int x, int y) {
            if (!mParts.deformationMask->IsLocked(x, y))
            {
                ApplyBrush(stroke, pass, x, y, undo.get());
            }
        });
    }
    RebuildChunks(stroke.vertices);
    for (size_t i = 0; i < mObservers.size(); ++i)
    {
        mObservers[i]->OnDeform(centre, size, angle, bounds);
    }
    return undo.release();
}

bool DeformationImp::Undo(UndoDesc* description)
{
    auto* undo = dynamic_cast<UndoDescImp*>(description);
    if (!enabled || !undo || undo->heights.empty())
    {
        return false;
    }
    HeightGrid& grid = mParts.heightManager->grid;
    size_t i = 0;
    for (int y = undo->vertices.ymin; y <= undo->vertices.ymax; ++y)
    {
        for (int x = undo->vertices.xmin; x <= undo->vertices.xmax; ++x, ++i)
        {
            grid.SetHeightAt(x, y, undo->heights[i]);
            grid.ClearLevel(x, y);
            GetOffset(x, y) = undo->offsets[i];
        }
    }
    for (const auto [x, y] : std::exchange(undo->locked, {})) // a second undo has no locks to give back
    {
        mParts.deformationMask->Unlock(x, y);
    }
    RebuildChunks(undo->vertices);

    const MathPrim::Rect2f world = mParts.layout.RectToWorld(undo->vertices);
    const float rect[4] = {world.xmin, world.xmax, world.ymin, world.ymax};
    for (i = 0; i < mObservers.size(); ++i)
    {
        mObservers[i]->OnUndo(rect);
    }
    return true;
}

void DeformationImp::RebuildChunks(const MathPrim::Rect2i& vertices)
{
    const TerrainLayout& layout = mParts.layout;
    const MathPrim::Rect2i range = layout.GetChunkRange(vertices);
    std::vector<ChunkPlace> touched;
    for (int row = range.ymin; row <= range.ymax; ++row)
    {
        for (int column = range.xmin; column <= range.xmax; ++column)
        {
            touched.push_back({column, row});
            mParts.chunkHeightBounds.Find(column, row)->ground =
                mParts.heightManager->grid.GetRange(layout.GetChunkRect(column, row));
        }
    }
    if (mParts.chunkBoundsReady && layout.CanSimplify())
    {
        // A chunk comes again whenever a neighbour lifts their border. Levels only rise, so that ends.
        for (std::vector<ChunkPlace> queue = touched; !queue.empty();)
        {
            const ChunkPlace chunk = queue.back();
            queue.pop_back();
            AddOnce(touched, chunk);
            ActivateChunk(mParts, chunk, queue);
        }
    }
    if (!mParts.chunkMeshesReady)
    {
        return;
    }
    for (const auto [column, row] : touched)
    {
        mParts.chunkManager->MarkOutdated(column, row);
    }
}

void DeformationImp::SaveOffsets(Chunky& out) const
{
    const auto moved = uint32_t(mOffsets.size() - size_t(std::ranges::count(mOffsets, 0)));
    if (moved == 0 && mMaxOffset == DefaultMaxOffset)
    {
        return;
    }
    out.WriteDataChunk(OffsetsChunk, 1000);
    out.WriteF32(mMaxOffset);
    out.WriteU32(moved);
    for (uint32_t vertex = 0; vertex < mOffsets.size(); ++vertex)
    {
        if (mOffsets[vertex] != 0)
        {
            out.WriteU32(vertex);
            out.WriteU8(uint8_t(mOffsets[vertex]));
        }
    }
    out.PopChunk();
}

void DeformationImp::LoadOffsets(Chunky& in)
{
    if (!in.ScanNextChunk(Chunky::DataChunk, OffsetsChunk))
    {
        return;
    }
    in.ReadDataChunk(OffsetsChunk, 1000);
    mMaxOffset = in.ReadF32();
    for (uint32_t left = in.ReadCount(5); left > 0; --left)
    {
        const uint32_t vertex = in.ReadU32();
        if (vertex >= mOffsets.size())
        {
            throw Chunky::Exception("a crater beyond the ground", Chunky::Exception::BadData);
        }
        mOffsets[vertex] = int8_t(in.ReadU8());
    }
    if (!(std::abs(mMaxOffset) < 1e6f))
    {
        throw Chunky::Exception("craters of impossible depth", Chunky::Exception::BadData);
    }
    in.PopChunk();
}
}
