#include "terrain/TerrainPainting.h"

#include "kits/fault/Assert.h"
#include "kits/vault/Chunky.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
namespace
{
constexpr uint32_t PaintChunk = dbChannel("TTEX");

std::unique_ptr<TT::TerrainTexture> MakeEmptyTexture(TerrainParts& parts)
{
    const TerrainLayout& layout = parts.layout;
    auto texture = std::make_unique<TT::TerrainTexture>(TT::SplatContext{layout, parts.terrainMaterial});
    texture->SetTerrainSize(layout.vertsX, layout.vertsY, layout.spacing);
    texture->SetChunkCount(layout.chunksX, layout.chunksY);
    texture->GetComposite().Resize(int(layout.chunksX), int(layout.chunksY));
    texture->GetComposite().SetAreaGrid(parts.chunkManager->quadtree);
    return texture;
}
}

TT::TerrainTexture& TerrainPainting::Create(TerrainParts& parts, const char* tile)
{
    Assert(parts.chunkManager);
    parts.terrainTexture = MakeEmptyTexture(parts);
    TT::RenderComposite& composite = parts.terrainTexture->GetComposite();
    composite.Reset(tile);
    TT::ForEachCell(parts.chunkManager->GetGridRect(),
                    [&](int column, int row) { composite.FillCell(column, row); });
    return *parts.terrainTexture;
}

void TerrainPainting::Load(Chunky& in, TerrainParts& parts)
{
    const TerrainLayout& layout = parts.layout;
    in.ReadFolderChunk(PaintChunk, 2002);
    const uint32_t version = in.ReadDataChunk(DataChunkId, 2001).GetVersion();
    const uint32_t vertsX = in.ReadU32(), vertsY = in.ReadU32();
    in.ReadF32(); // the spacing is known
    const uint32_t chunksX = in.ReadU32(), chunksY = in.ReadU32();
    if (!parts.chunkManager || parts.terrainTexture || vertsX != layout.vertsX || vertsY != layout.vertsY ||
        chunksX != layout.chunksX || chunksY != layout.chunksY)
    {
        throw Chunky::Exception("picture of another ground", Chunky::Exception::BadData);
    }
    auto texture = MakeEmptyTexture(parts);
    if (version > 2000)
    {
        texture->SetTexelDensity(in.ReadF32());
    }
    in.PopChunk();
    texture->GetComposite().Load(in);
    in.PopChunk();
    parts.terrainTexture = std::move(texture);
}

void TerrainPainting::Save(Chunky& out, const TerrainParts& parts)
{
    if (!parts.terrainTexture)
    {
        return;
    }
    out.WriteFolderChunk(PaintChunk, 2002);
    out.WriteDataChunk(DataChunkId, 2001);
    out.WriteU32(parts.layout.vertsX);
    out.WriteU32(parts.layout.vertsY);
    out.WriteF32(parts.layout.spacing);
    out.WriteU32(parts.layout.chunksX);
    out.WriteU32(parts.layout.chunksY);
    out.WriteF32(parts.terrainTexture->GetTexelDensity());
    out.PopChunk();
    parts.terrainTexture->GetComposite().Save(out);
    out.PopChunk();
}

void TerrainPainting::Update(TerrainParts& parts, const MathPrim::Camera& camera,
                             const MathPrim::Frustum& frustum, float viewportHeight,
                             std::span<const VisibleArea> areas)
{
    TT::TerrainTexture* texture = parts.terrainTexture.get();
    if (!texture)
    {
        return;
    }
    texture->Update(camera, frustum, viewportHeight, *parts.chunkManager, areas, true);

    using enum TerrainStatistics::Counter;
    const auto& [tileCalls, strips, splats] = texture->GetCounts();
    const std::pair<TerrainStatistics::Counter, uint32_t> values[] = {
        {TextureRenderCalls, texture->GetRenderCalls()},
        {TextureRenderCallsLast, texture->GetLastRenderCalls()},
        {TileRenderCalls, tileCalls},
        {SplatRenderCalls, splats.calls},
        {SplatTriangles, splats.triangles},
        {SplatsRenderedDiffuse, splats.pieces[0]},
        {SplatsRenderedSpecular, splats.pieces[1]},
        {SplatBatchesDiffuse, splats.batches[0]},
        {SplatBatchesSpecular, splats.batches[1]},
        {StripRenderCalls, strips.calls},
        {StripTriangles, strips.triangles},
        {StripsRenderedDiffuse, strips.pieces[0]},
        {StripsRenderedSpecular, strips.pieces[1]},
        {StripBatchesDiffuse, strips.batches[0]},
        {StripBatchesSpecular, strips.batches[1]}};
    for (const auto& [counter, value] : values)
    {
        parts.statistics[counter] = float(value);
    }
}
}
