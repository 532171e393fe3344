#include "terrain/ground/HeightGridChunk.h"

#include <cmath>
#include <span>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/Services.h"
#include "terrain/ground/TerrainLayout.h"

namespace Dirt
{
namespace
{
constexpr uint32_t GridChunk = dbChannel("HITE"), HeightsChunk = dbChannel("HVAL"),
                   LevelsChunk = dbChannel("LVAL"), HeadChunk = dbChannel("HEAD"),
                   ValuesChunk = dbChannel("VALS");
constexpr uint32_t GridVersion = 1000, ValuesVersion = 2000;
constexpr float HighestPlace = 1e6f;

void SaveValues(Chunky& out, uint32_t id, const HeightGrid& grid, std::span<const std::byte> values)
{
    out.WriteFolderChunk(id, ValuesVersion);
    out.WriteDataChunk(HeadChunk, ValuesVersion);
    out.WriteU32(grid.GetWidth());
    out.WriteU32(grid.GetHeight());
    out.WriteU32(uint32_t(values.size()));
    out.PopChunk();

    out.WriteDataChunk(ValuesChunk, ValuesVersion);
    Compressor compressor(values.data(), values.size());
    uint8_t block[4096];
    Compressor::Status status = Compressor::More;
    while (status == Compressor::More)
    {
        size_t count = 0;
        status = compressor.Read(block, sizeof(block), count);
        out.WriteArray(block, count);
    }
    if (status == Compressor::Error)
    {
        throw Chunky::Exception("Unknown Error encountered during Map save while compressing values");
    }
    out.PopChunk();
    out.PopChunk();
}

/// Fills what already has the right size.
void LoadValues(Chunky& in, uint32_t id, const HeightGrid& grid, std::span<std::byte> values)
{
    in.ReadFolderChunk(id, ValuesVersion);
    in.ReadDataChunk(HeadChunk, ValuesVersion);
    const uint32_t width = in.ReadU32(), height = in.ReadU32(), size = in.ReadU32();
    in.PopChunk();
    in.ReadDataChunk(ValuesChunk, ValuesVersion);
    const std::vector<uint8_t> packed = in.ReadRest();
    if (width != grid.GetWidth() || height != grid.GetHeight() || size != values.size() ||
        !Expander::Expand(packed.data(), packed.size(), values.data(), values.size()))
    {
        throw Chunky::Exception("damaged heights", Chunky::Exception::BadData);
    }
    in.PopChunk();
    in.PopChunk();
}
}

void HeightGridChunk::Save(Chunky& out, const HeightGrid& grid)
{
    out.WriteFolderChunk(GridChunk, GridVersion);
    out.WriteDataChunk(DataChunkId, GridVersion);
    out.WriteU32(grid.GetWidth());
    out.WriteU32(grid.GetHeight());
    out.WriteF32(grid.GetSpacing());
    out.PopChunk();
    SaveValues(out, HeightsChunk, grid, std::as_bytes(std::span(grid.GetHeights())));
    SaveValues(out, LevelsChunk, grid, std::as_bytes(std::span(grid.GetLevels())));
    out.PopChunk();
}

HeightGrid HeightGridChunk::LoadAnySize(Chunky& in)
{
    in.ReadFolderChunk(GridChunk, GridVersion);
    in.ReadDataChunk(DataChunkId, GridVersion);
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    const float spacing = in.ReadF32();
    in.PopChunk();
    if (width < 2 || height < 2 || width > TerrainLayout::MaxVerts || height > TerrainLayout::MaxVerts ||
        !(spacing > 0 && spacing < HighestPlace))
    {
        throw Chunky::Exception("heights of an impossible size", Chunky::Exception::BadData);
    }
    HeightGrid grid(width, height, spacing);
    LoadValues(in, HeightsChunk, grid, std::as_writable_bytes(std::span(grid.GetHeights())));
    LoadValues(in, LevelsChunk, grid, std::as_writable_bytes(std::span(grid.GetLevels())));
    in.PopChunk();
    for (const float value : grid.GetHeights())
    {
        if (!(std::abs(value) <= HighestPlace))
        {
            throw Chunky::Exception("heights beyond all measure", Chunky::Exception::BadData);
        }
    }
    return grid;
}

HeightGrid HeightGridChunk::Load(Chunky& in, uint32_t width, uint32_t height)
{
    HeightGrid grid = LoadAnySize(in);
    if (grid.GetWidth() != width || grid.GetHeight() != height)
    {
        throw Chunky::Exception("heights of another ground", Chunky::Exception::BadData);
    }
    return grid;
}
}
