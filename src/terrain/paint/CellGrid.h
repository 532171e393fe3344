#pragma once

#include <optional>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace Dirt::TT
{
/// Of splats and decals; strips know the first two.
enum MarkFlags : uint32_t
{
    MarkExcluded = 0x02,       // not drawn, listed, found or saved
    MarkHidden = 0x04,         // not drawn or found
    MarkPendingVisible = 0x08, // hidden until the player sees its place
    MarkPersistent = 0x10,     // saved with the ground
    MarkUnseen = MarkExcluded | MarkHidden
};

inline constexpr MathPrim::Rect2i NoCells{INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};

/// The rectangle that a turned quad is taken to cover. Size: whole extents.
MathPrim::Rect2f ComputeRotatedExtent(const Math::Vector2f& position, const Math::Vector2f& size,
                                      float angle);

/// The cells within half a cell of a rectangle, clamped into the grid. NoCells without a grid.
MathPrim::Rect2i WorldToCell(const MathPrim::Rect2f& rect, const MathPrim::Rect2f& bounds, int columns,
                             int rows);

/// Row by row.
template<class Work> void ForEachCell(const MathPrim::Rect2i& cells, const Work& work)
{
    for (int row = cells.ymin; row <= cells.ymax; ++row)
    {
        for (int column = cells.xmin; column <= cells.xmax; ++column)
        {
            work(column, row);
        }
    }
}

/// For each chunk of the ground a list of what lies on it. A cell without a list takes nothing.
template<class Entry> class CellGrid
{
public:
    using List = std::vector<Entry>;

    int GetColumnCount() const { return mColumns; }
    int GetRowCount() const { return mRows; }
    MathPrim::Rect2i GetAll() const { return {0, mColumns - 1, 0, mRows - 1}; }
    MathPrim::Rect2i GetSpan(const MathPrim::Rect2f& rect) const
    {
        return WorldToCell(rect, worldBounds, mColumns, mRows);
    }

    /// With another size than before no cell has a list.
    void Resize(int columns, int rows)
    {
        if (columns != mColumns || rows != mRows)
        {
            mColumns = columns;
            mRows = rows;
            mCells.assign(size_t(columns) * size_t(rows), std::nullopt);
        }
    }

    /// Gives the cell an empty list. Nothing happens outside the grid.
    void Fill(int column, int row)
    {
        if (GetAll().Contains(column, row))
        {
            mCells[GetIndex(column, row)].emplace();
        }
    }

    /// Null for a cell without a list, and outside the grid.
    List* Find(int column, int row)
    {
        std::optional<List>* cell = GetAll().Contains(column, row) ? &mCells[GetIndex(column, row)] : nullptr;
        return cell && *cell ? &**cell : nullptr;
    }
    const List* Find(int column, int row) const { return const_cast<CellGrid*>(this)->Find(column, row); }

    /// The entries of these cells, row by row and each list in its order.
    template<class Work> void ForEachEntry(const MathPrim::Rect2i& cells, const Work& work) const
    {
        ForEachCell(cells, [&](int column, int row) {
            if (const List* list = Find(column, row))
            {
                for (const Entry& entry : *list)
                {
                    work(entry);
                }
            }
        });
    }

    /// The chunk that says which cells have a list.
    void SaveExistence(Chunky& out) const
    {
        out.WriteDataChunk(ExistenceChunk, 2000);
        for (const std::optional<List>& cell : mCells)
        {
            out.WriteBool(cell.has_value());
        }
        out.PopChunk();
    }

    /// Of a grid with the size that the file states; what lies outside this one is passed over.
    void LoadExistence(Chunky& in, uint32_t columns, uint32_t rows)
    {
        in.ReadDataChunk(ExistenceChunk, 2000);
        const uint64_t count = uint64_t(columns) * rows;
        if (count > in.GetRemaining())
        {
            throw Chunky::Exception("more cells than the file holds", Chunky::Exception::BadData);
        }
        for (uint64_t i = 0; i < count; ++i)
        {
            if (in.ReadBool())
            {
                Fill(int(i % columns), int(i / columns));
            }
        }
        in.PopChunk();
    }

    MathPrim::Rect2f worldBounds = MathPrim::Rect2f::Empty();

private:
    static constexpr uint32_t ExistenceChunk = dbChannel("EXST");

    size_t GetIndex(int column, int row) const { return size_t(row) * size_t(mColumns) + size_t(column); }

    int mColumns = 0, mRows = 0;
    std::vector<std::optional<List>> mCells;
};
}
