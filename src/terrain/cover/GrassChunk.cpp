#include "terrain/cover/GrassChunk.h"

#include <cmath>

#include "kits/core/Random.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/mesh/GrassGrid.h"

namespace Dirt
{
namespace
{
constexpr uint32_t CellsFolder = dbChannel("GRAS"), CellsExistChunk = dbChannel("EXST"),
                   CellsChunk = dbChannel("SEED"), OldTypesChunk = dbChannel("TYPE"),
                   OldMaskChunk = dbChannel("MASK");

[[noreturn]] void RefuseGrass(const char* reason)
{
    throw Chunky::Exception(reason, Chunky::Exception::BadData);
}

/// A width, a height and that many values. The answer is the side of a square, else 0.
template<class Value> uint32_t ReadGrassValues(Chunky& in, std::vector<Value>& values)
{
    const uint64_t width = in.ReadU32(), height = in.ReadU32();
    if (width * height > in.GetRemaining() / sizeof(Value))
    {
        RefuseGrass("more cells of grass than their chunk holds");
    }
    values.resize(width * height);
    if (!values.empty())
    {
        in.ReadGenericStruct(values.data(), values.size() * sizeof(Value));
    }
    return width == height ? uint32_t(width) : 0;
}

void ReadOldGrids(Chunky& in, GrassGrid& grid)
{
    in.ReadDataChunk(OldTypesChunk, 2000);
    grid.side = ReadGrassValues(in, grid.oldTypes);
    in.PopChunk();
    in.ReadDataChunk(OldMaskChunk, 2000);
    grid.side = ReadGrassValues(in, grid.oldMask) == grid.side ? grid.side : 0;
    in.PopChunk();
    grid.cells.resize(grid.oldTypes.size());
}

void ReadGrassCells(Chunky& in, GrassGrid& grid)
{
    constexpr uint8_t oldTypeCount = 32;
    const uint32_t version = in.ReadDataChunk(CellsChunk, 2002).GetVersion();
    grid.seed = in.ReadU32();
    grid.side = ReadGrassValues(in, grid.cells);
    in.PopChunk();
    Random random(grid.seed);
    for (GrassCell& cell : grid.cells)
    {
        if (version <= 2000)
        {
            const int variant = cell.look >> 4 & 3;
            cell.look = uint8_t(random.GetMax(32));
            cell.SetVariant(variant);
        }
        else if (version == 2001 && cell.type > oldTypeCount)
        {
            cell.type = 0;
        }
        if (cell.type != 0 && !std::isfinite(cell.height + cell.slopeX + cell.slopeZ))
        {
            RefuseGrass("grass that stands nowhere");
        }
    }
}
}

void GrassChunk::Save(Chunky& out, const GrassGrid* grid)
{
    out.WriteFolderChunk(CellsFolder, 2002);
    out.WriteDataChunk(CellsExistChunk, 1000);
    out.WriteBool(grid != nullptr);
    out.PopChunk();
    if (grid)
    {
        out.WriteDataChunk(CellsChunk, 2002);
        out.WriteU32(grid->seed);
        out.WriteU32(grid->side);
        out.WriteU32(grid->side);
        out.WriteGenericStruct(grid->cells.data(), size_t(grid->side) * grid->side * sizeof(GrassCell));
        out.PopChunk();
    }
    out.PopChunk();
}

std::unique_ptr<GrassGrid> GrassChunk::Load(Chunky& in)
{
    const uint32_t version = in.ReadFolderChunk(CellsFolder, 2002).GetVersion();
    bool exists = true;
    if (version >= 2002)
    {
        in.ReadDataChunk(CellsExistChunk, 1000);
        exists = in.ReadBool();
        in.PopChunk();
    }
    std::unique_ptr<GrassGrid> grid;
    if (exists)
    {
        grid = std::make_unique<GrassGrid>();
        if (version <= 2000)
        {
            ReadOldGrids(in, *grid);
        }
        else
        {
            ReadGrassCells(in, *grid);
        }
    }
    in.PopChunk();
    return grid;
}
}
