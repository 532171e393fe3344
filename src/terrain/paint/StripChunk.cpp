// The strips in the terrain's file.

#include "terrain/paint/LayerChunks.h"
#include "terrain/paint/RenderCompositeStrips.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t StripsChunk = dbChannel("RCST"), StripChunk = dbChannel("SDTA"),
                   ColoursChunk = dbChannel("COLS");

void SaveStrip(Chunky& out, const StripDescription& strip)
{
    out.WriteDataChunk(StripChunk, 2002);
    out.WriteI32(strip.id);
    out.WriteString(strip.texture);
    out.WriteF32(strip.tiling);
    out.WriteI32(strip.order);
    out.WriteU32(strip.flags);
    out.WriteBool(strip.flipAcross);
    out.WriteBool(strip.flipAlong);
    out.PopChunk();
    out.WriteFolderChunk(ColoursChunk, 2000);
    out.WriteDataChunk(DataChunkId, 2000);
    out.WriteU32(uint32_t(strip.colours.size()));
    for (const ColourKey& key : strip.colours)
    {
        out.WriteF32(key.position);
        out.WriteU32(key.colour);
    }
    out.PopChunk();
    out.PopChunk();
    strip.spline.Save(out);
}

ColourGradient LoadColours(Chunky& in)
{
    in.ReadFolderChunk(ColoursChunk, 2000);
    in.ReadDataChunk(DataChunkId, 2000);
    ColourGradient colours(in.ReadCount(sizeof(ColourKey)));
    for (ColourKey& key : colours)
    {
        key.position = LayerChunks::ReadMeasure(in, "place of a strip's colour");
        key.colour = in.ReadU32();
    }
    in.PopChunk();
    in.PopChunk();
    return colours;
}

StripDescription LoadStrip(Chunky& in, bool hasColours)
{
    static const ColourGradient fading{
        {0, 0x00FFFFFF}, {0.05f, 0xFFFFFFFF}, {0.95f, 0xFFFFFFFF}, {1, 0x00FFFFFF}};
    const uint32_t version = in.ReadDataChunk(StripChunk, 2002).GetVersion();
    const int32_t id = version > 2000 ? in.ReadI32() : 0;
    std::string texture = LayerChunks::ReadTextureName(in);
    const float tiling = LayerChunks::ReadMeasure(in, "tiling of a strip");
    const int32_t order = in.ReadI32();
    const uint32_t flags = in.ReadU32();
    const bool flipAcross = version > 2001 && in.ReadBool(), flipAlong = version > 2001 && in.ReadBool();
    in.PopChunk();
    ColourGradient colours = hasColours ? LoadColours(in) : fading;
    return {id,         std::move(texture), StripSpline::Load(in), tiling, order, flags, std::move(colours),
            flipAcross, flipAlong};
}
}

void RenderCompositeStrips::Save(Chunky& out) const
{
    std::vector<StripHandle> saved;
    ListStrips(saved);
    out.WriteFolderChunk(StripsChunk, 2001);
    out.WriteDataChunk(LayerChunks::Head, 2001);
    out.WriteU32(uint32_t(saved.size()));
    out.WriteU32(uint32_t(mCells.GetColumnCount()));
    out.WriteU32(uint32_t(mCells.GetRowCount()));
    out.WriteI32(mNextStripId);
    out.PopChunk();
    mCells.SaveExistence(out);
    for (const StripHandle strip : SortByLinking(saved))
    {
        SaveStrip(out, mStrips.Get(strip)->description);
    }
    out.PopChunk();
}

void RenderCompositeStrips::Load(Chunky& in)
{
    const bool hasColours = in.ReadFolderChunk(StripsChunk, 2001).GetVersion() > 2000;
    const bool hasIds = in.ReadDataChunk(LayerChunks::Head, 2001).GetVersion() > 2000;
    const uint32_t count = in.ReadU32(), columns = in.ReadU32(), rows = in.ReadU32();
    mNextStripId = hasIds ? in.ReadI32() : mNextStripId;
    in.PopChunk();
    mCells.LoadExistence(in, columns, rows);

    std::vector<StripDescription> strips;
    std::vector<std::string> names;
    for (uint32_t i = 0; i < count; ++i)
    {
        StripDescription& strip = strips.emplace_back(LoadStrip(in, hasColours));
        strip.id = hasIds ? strip.id : mNextStripId++;
        names.push_back(strip.texture);
    }
    in.PopChunk();

    PreloadTextures(names);
    for (const StripDescription& strip : strips)
    {
        if (!Create(strip))
        {
            dbTimeStampedTracefAux("RenderCompositeStrips::Load - strip '%s' could not be created.\n",
                                   strip.texture);
        }
    }
}
}
