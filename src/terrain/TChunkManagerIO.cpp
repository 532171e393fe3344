#include "terrain/TChunkManagerIO.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/TerrainParts.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/GrassChunk.h"
#include "terrain/ground/HeightGridChunk.h"
#include "terrain/ground/OldHeightTree.h"

namespace Dirt
{
namespace
{
constexpr uint32_t ManagerChunk = dbChannel("TCHM"), ListChunk = dbChannel("CHNK"),
                   ExistsChunk = dbChannel("EXST"), RecordChunk = dbChannel("TCHK"),
                   PartsChunk = dbChannel("COMP"), WaterChunk = dbChannel("WCNK"),
                   GrassFolder = dbChannel("GRAS"), HeightsChunk = dbChannel("HITE");

void SaveRecord(Chunky& out, const ChunkRenderRecord& chunk, bool hasWater)
{
    out.WriteFolderChunk(RecordChunk, 2001);
    out.WriteDataChunk(DataChunkId, 2000);
    out.WriteU32(uint32_t(chunk.column));
    out.WriteU32(uint32_t(chunk.row));
    out.PopChunk();

    out.WriteFolderChunk(PartsChunk, 2008);
    out.WriteFolderChunk(WaterChunk, 1001);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteBool(hasWater);
    out.PopChunk();
    out.PopChunk();

    if (chunk.unreadGrass.IsEmpty())
    {
        GrassChunk::Save(out, chunk.grass.get());
    }
    chunk.unreadGrass.Write(out);
    out.PopChunk();
    out.PopChunk();
}

/// Nothing happens when the heights don't belong there.
void Paste(const HeightGrid& from, HeightGrid& to, int x0, int y0)
{
    if (from.GetSpacing() != to.GetSpacing() || uint32_t(x0) + from.GetWidth() > to.GetWidth() ||
        uint32_t(y0) + from.GetHeight() > to.GetHeight())
    {
        return;
    }
    for (int y = 0; y < int(from.GetHeight()); ++y)
    {
        for (int x = 0; x < int(from.GetWidth()); ++x)
        {
            to.SetHeightAt(x0 + x, y0 + y, from.GetHeightAt(x, y));
            to.SetLevel(x0 + x, y0 + y, from.GetLevel(x, y));
        }
    }
}

/// Whatever lies in front of the grass is passed over.
void LoadGrass(Chunky& in, ChunkRenderRecord& chunk)
{
    Chunky::ChunkHeader next;
    while (in.PeekNextChunk(next) && next.GetID() != GrassFolder)
    {
    }
    if (!CoverSettings::HasGrass())
    {
        chunk.unreadGrass.Keep(in);
    }
    else if (in.ScanNextChunk(Chunky::FolderChunk, GrassFolder))
    {
        chunk.grass = GrassChunk::Load(in);
    }
}

void LoadParts(Chunky& in, TerrainParts& parts, ChunkRenderRecord& chunk)
{
    const int column = chunk.column, row = chunk.row;
    const MathPrim::Rect2i rect = parts.layout.GetChunkRect(column, row);
    const uint32_t version = in.ReadFolderChunk(PartsChunk, 2008).GetVersion();
    if (version < 2007 && in.ScanNextChunk(Chunky::FolderChunk, HeightsChunk))
    {
        Paste(HeightGridChunk::LoadAnySize(in), parts.heightManager->grid, rect.xmin, rect.ymin);
    }
    if (in.ScanNextChunk(Chunky::FolderChunk, WaterChunk))
    {
        const uint32_t waterVersion = in.ReadFolderChunk(WaterChunk, 1001).GetVersion();
        in.ReadDataChunk(DataChunkId, 1000);
        const bool hasWater = in.ReadBool();
        in.PopChunk();
        if (waterVersion < 1001 && hasWater)
        {
            const uint32_t verts = uint32_t(parts.layout.chunkVerts);
            parts.heightManager->water.Set(
                column, row, std::make_unique<HeightGrid>(HeightGridChunk::Load(in, verts, verts)));
        }
        in.PopChunk();
    }
    LoadGrass(in, chunk);
    in.PopChunk();
}

void LoadRecord(Chunky& in, TerrainParts& parts, int column, int row)
{
    const uint32_t version = in.ReadFolderChunk(RecordChunk, 2001).GetVersion();
    in.ReadDataChunk(DataChunkId, 2000);
    if (in.ReadU32() != uint32_t(column) || in.ReadU32() != uint32_t(row))
    {
        throw Chunky::Exception("a chunk of the ground lies elsewhere", Chunky::Exception::BadData);
    }
    in.PopChunk();
    parts.chunkManager->Add(column, row);
    if (version > 2000)
    {
        LoadParts(in, parts, *parts.chunkManager->Find(column, row));
    }
    else
    {
        const uint32_t partsVersion = in.ReadFolderChunk(PartsChunk, 2005).GetVersion();
        OldHeightTree::Load(in, partsVersion >= 2003, parts.layout, parts.layout.GetChunkRect(column, row),
                            parts.heightManager->grid);
        LoadGrass(in, *parts.chunkManager->Find(column, row));
        in.PopChunk();
    }
    in.PopChunk();
}
}

void TChunkManagerIO::Save(Chunky& out, const TerrainParts& parts)
{
    const TChunkManager& chunks = *parts.chunkManager;
    out.WriteFolderChunk(ManagerChunk, 2000);
    out.WriteDataChunk(DataChunkId, 2000);
    out.WriteU32(chunks.GetWidth());
    out.WriteU32(chunks.GetHeight());
    out.WriteU32(parts.layout.vertsX);
    out.WriteU32(parts.layout.vertsY);
    out.WriteF32(parts.layout.spacing);
    out.PopChunk();

    out.WriteFolderChunk(ListChunk, 2000);
    for (int row = 0; row < int(chunks.GetHeight()); ++row)
    {
        for (int column = 0; column < int(chunks.GetWidth()); ++column)
        {
            const ChunkRenderRecord* chunk = chunks.Find(column, row);
            out.WriteDataChunk(ExistsChunk, 2000);
            out.WriteBool(chunk != nullptr);
            out.PopChunk();
            if (chunk)
            {
                SaveRecord(out, *chunk, parts.heightManager->water.Find(column, row) != nullptr);
            }
        }
    }
    out.PopChunk();
    out.PopChunk();
}

void TChunkManagerIO::Load(Chunky& in, TerrainParts& parts)
{
    in.ReadFolderChunk(ManagerChunk, 2000);
    in.ReadDataChunk(DataChunkId, 2000);
    if (in.ReadU32() != parts.layout.chunksX || in.ReadU32() != parts.layout.chunksY)
    {
        throw Chunky::Exception("chunks of another ground", Chunky::Exception::BadData);
    }
    in.PopChunk();

    parts.chunkManager = std::make_unique<TChunkManager>(parts.layout);
    in.ReadFolderChunk(ListChunk, 2000);
    for (int row = 0; row < int(parts.layout.chunksY); ++row)
    {
        for (int column = 0; column < int(parts.layout.chunksX); ++column)
        {
            in.ReadDataChunk(ExistsChunk, 2000);
            const bool exists = in.ReadBool();
            in.PopChunk();
            if (exists)
            {
                LoadRecord(in, parts, column, row);
            }
        }
    }
    in.PopChunk();
    in.PopChunk();
}
}
