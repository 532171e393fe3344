#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/Path.h"
#include "terrain/paint/RenderCompositeTiles.h"
#include "terrain/paint/pages/TextureMaterial.h"

#include <cmath>

namespace Dirt::TT
{
namespace
{
constexpr uint32_t TilesChunk = dbChannel("RCTI"), HeadChunk = dbChannel("HEAD"),
                   CellsChunk = dbChannel("CHNK"), ExistsChunk = dbChannel("EXST"),
                   InfoChunk = dbChannel("INFO"), MasksChunk = dbChannel("MASK");

void WriteExists(Chunky& out, uint32_t version, bool exists)
{
    out.WriteDataChunk(ExistsChunk, version);
    out.WriteBool(exists);
    out.PopChunk();
}

bool ReadExists(Chunky& in, uint32_t version)
{
    in.ReadDataChunk(ExistsChunk, version);
    const bool exists = in.ReadBool();
    in.PopChunk();
    return exists;
}

/// Old files have whole paths.
std::string ReadTileName(Chunky& in)
{
    std::string name;
    in.ReadString(name);
    if (fs::PathParts parts; fs::HasAlias(name) && !RenderCompositeTiles::MakeRelativeName(name))
    {
        name = fs::SplitPath(name, parts) ? parts.name : "";
    }
    return name;
}

float ReadNumber(Chunky& in, float ifBad)
{
    const float number = in.ReadF32();
    return std::isfinite(number) && std::abs(number) < 1000 ? number : ifBad;
}
}

void RenderCompositeTiles::SaveCell(Chunky& out, const Cell& cell)
{
    size_t masks = 0;
    while (masks < MaxMasks && cell.masks[masks])
    {
        ++masks;
    }
    out.WriteDataChunk(InfoChunk, 2002);
    out.WriteU32(uint32_t(cell.tiles.size()));
    for (const Tile& tile : cell.tiles)
    {
        out.WriteString(tile.name);
        out.WriteF32(tile.scaleU);
        out.WriteF32(tile.scaleV);
        out.WriteF32(tile.angle);
    }
    out.WriteU32(uint32_t(masks));
    out.PopChunk();
    out.WriteFolderChunk(MasksChunk, 2001);
    for (size_t i = 0; i < masks; ++i)
    {
        WriteExists(out, 1, true);
        Image::SaveChunky(out, *cell.masks[i]);
    }
    out.PopChunk();
}

void RenderCompositeTiles::Save(Chunky& out) const
{
    out.WriteFolderChunk(TilesChunk, 2000);
    out.WriteDataChunk(HeadChunk, 2000);
    out.WriteU32(uint32_t(mColumns));
    out.WriteU32(uint32_t(mRows));
    out.PopChunk();
    out.WriteFolderChunk(CellsChunk, 2000);
    for (const Cell& cell : mCells)
    {
        WriteExists(out, 2000, !cell.tiles.empty());
        if (!cell.tiles.empty())
        {
            SaveCell(out, cell);
        }
    }
    out.PopChunk();
    out.PopChunk();
}

void RenderCompositeTiles::LoadCell(Chunky& in, Cell& cell)
{
    const uint32_t version = in.ReadDataChunk(InfoChunk, 2002).GetVersion();
    cell.tiles.resize(in.ReadCount(sizeof(uint32_t)));
    for (Tile& tile : cell.tiles)
    {
        tile.name = ReadTileName(in);
        tile.scaleU = version > 2000 ? ReadNumber(in, 1) : 1;
        tile.scaleV = version > 2000 ? ReadNumber(in, 1) : 1;
        tile.angle = version > 2001 ? ReadNumber(in, 0) : 0;
    }
    const uint32_t masks = in.ReadU32();
    in.PopChunk();

    const uint32_t masksVersion = in.ReadFolderChunk(MasksChunk, 2001).GetVersion();
    for (uint32_t i = 0; i < std::min<uint32_t>(masks, MaxMasks); ++i)
    {
        if (masksVersion > 2000 && !ReadExists(in, 1))
        {
            continue;
        }
        std::unique_ptr<Image> image = Image::LoadChunky(in);
        if (image->GetType() != IT_Colour32)
        {
            image = Image::Convert(*image, IT_Colour32);
        }
        cell.masks[i].reset(static_cast<ColourImage*>(image.release()));
    }
    in.PopChunk();
}

void RenderCompositeTiles::Load(Chunky& in)
{
    in.ReadFolderChunk(TilesChunk, 2000);
    in.ReadDataChunk(HeadChunk, 2000);
    const uint32_t columns = in.ReadU32(), rows = in.ReadU32();
    in.PopChunk();
    if (columns != uint32_t(mColumns) || rows != uint32_t(mRows))
    {
        throw Chunky::Exception("tiles of another ground", Chunky::Exception::BadData);
    }
    in.ReadFolderChunk(CellsChunk, 2000);
    std::vector<Cell> cells(mCells.size());
    for (Cell& cell : cells)
    {
        if (ReadExists(in, 2000))
        {
            LoadCell(in, cell);
        }
    }
    in.PopChunk();
    in.PopChunk();
    mCells = std::move(cells);
}
}
