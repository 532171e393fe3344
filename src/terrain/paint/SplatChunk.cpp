// Splats in the terrain's file, and what decals there have in common with them.

#include "terrain/paint/LayerChunks.h"
#include "terrain/paint/RenderCompositeSplats.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t SplatsChunk = dbChannel("RCSP"), SplatChunk = dbChannel("SPLT");
}

void SaveSplatInfo(Chunky& out, uint32_t chunk, uint32_t id, const SplatInfo& info)
{
    out.WriteDataChunk(chunk, 2003);
    out.WriteU32(id);
    out.WriteString(info.textureName);
    for (const float value : {info.position.x, info.position.y, info.size.x, info.size.y, info.angle})
    {
        out.WriteF32(value);
    }
    out.WriteU32(info.colour);
    out.WriteI32(info.drawOrder);
    out.WriteBool(info.flipX);
    out.WriteBool(info.flipY);
    out.WriteU32(info.flags);
    out.PopChunk();
}

SplatInfo LoadSplatInfo(Chunky& in, uint32_t chunk, uint32_t& id)
{
    SplatInfo info;
    const uint32_t version = in.ReadDataChunk(chunk, 2003).GetVersion();
    id = version > 2001 ? in.ReadU32() : 0;
    info.textureName = LayerChunks::ReadTextureName(in);
    info.position = LayerChunks::ReadMeasures(in, "place of a splat");
    info.size = LayerChunks::ReadMeasures(in, "size of a splat");
    info.angle = LayerChunks::ReadMeasure(in, "angle of a splat");
    info.colour = in.ReadU32();
    info.drawOrder = in.ReadI32();
    info.flipX = in.ReadBool();
    info.flipY = in.ReadBool();
    info.flags = version > 2000 ? in.ReadU32() : 0;
    info.flags |= version < 2003 ? MarkPersistent : 0u;
    in.PopChunk();
    return info;
}

void RenderCompositeSplats::Save(Chunky& out) const
{
    std::vector<SplatHandle> saved;
    Enumerate(saved, [this](SplatHandle splat) {
        return (mSplats.Get(splat)->info.flags & (MarkPersistent | MarkExcluded)) == MarkPersistent;
    });
    // splats of the same order lie as they lay when they are linked in the same sequence
    std::ranges::sort(saved, {}, [this](SplatHandle splat) { return mSplats.Get(splat)->linkedAt; });
    out.WriteFolderChunk(SplatsChunk, 2000);
    out.WriteDataChunk(LayerChunks::Head, 2001);
    out.WriteU32(uint32_t(saved.size()));
    out.WriteU32(uint32_t(mCells.GetColumnCount()));
    out.WriteU32(uint32_t(mCells.GetRowCount()));
    out.WriteU32(mNextId);
    out.PopChunk();
    mCells.SaveExistence(out);
    for (const SplatHandle splat : saved)
    {
        SaveSplatInfo(out, SplatChunk, mSplats.Get(splat)->id, mSplats.Get(splat)->info);
    }
    out.PopChunk();
}

void RenderCompositeSplats::Load(Chunky& in)
{
    in.ReadFolderChunk(SplatsChunk, 2000);
    const bool hasIds = in.ReadDataChunk(LayerChunks::Head, 2001).GetVersion() > 2000;
    const uint32_t count = in.ReadU32(), columns = in.ReadU32(), rows = in.ReadU32();
    mNextId = hasIds ? in.ReadU32() : mNextId;
    in.PopChunk();
    mCells.LoadExistence(in, columns, rows);

    std::vector<SplatRecord> splats;
    std::vector<std::string> names;
    for (uint32_t i = 0; i < count; ++i)
    {
        SplatRecord& splat = splats.emplace_back();
        splat.info = LoadSplatInfo(in, SplatChunk, splat.id);
        splat.id = hasIds ? splat.id : mNextId++;
        names.push_back(splat.info.textureName);
    }
    in.PopChunk();

    PreloadTextures(names);
    for (const SplatRecord& splat : splats)
    {
        if (!Create(splat.id, splat.info, false))
        {
            dbWarningfAux(ArtChannel, "RenderCompositeSplats::Load - splat '%s' could not be created.\n",
                          splat.info.textureName);
        }
    }
    RenumberDrawOrder();
}
}
