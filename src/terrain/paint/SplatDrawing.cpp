// The splats' textures, vertices and draws.

#include <algorithm>
#include <cmath>
#include <map>

#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Fault.h"
#include "renderanim/RenderParams.h"
#include "terrain/paint/LayerVertex.h"
#include "terrain/paint/RenderCompositeSplats.h"
#include "terrain/paint/pages/TextureMaterial.h"

namespace Dirt::TT
{
namespace
{
constexpr int SplatIndexCapacity = 20000;
constexpr int WidestSplatArea = 7; // chunks; larger areas are too far away to show splats
}

// Textures --------------------------------------------------------------------------------------------------

void RenderCompositeSplats::BuildPacks(const PageSizeList* sizesByChannel)
{
    mPacks.CreateChannels("Splat", SplatFolder, sizesByChannel, mSettings);
    ReloadTextures();
}

bool RenderCompositeSplats::ReloadTextures()
{
    const std::vector<SplatHandle> all = CollectAll();
    std::vector<std::string> names;
    for (const SplatHandle splat : all)
    {
        names.push_back(mSplats.Get(splat)->info.textureName);
    }
    mPacks.Clear();
    PreloadTextures(names);
    mSplats.ForEach([this](SplatRecord& splat) {
        mPacks.LookupOrAdd(MakeSplatPath(splat.info.textureName), splat.fragments);
    });
    RebuildAll();
    return true;
}

/// One name for each splat.
void RenderCompositeSplats::PreloadTextures(const std::vector<std::string>& names)
{
    std::map<std::string, uint32_t> uses;
    for (const std::string& name : names)
    {
        ++uses[name];
    }
    for (const auto& [name, count] : uses)
    {
        mPacks.AddTexture(MakeSplatPath(name), count); // higher priorities are placed first
    }
    mPacks.LookupOrAdd(TextureMaterial::DefaultSplat, mDefaultFragments);
    if (mPacks.HasChannel(MaterialPackSet::Diffuse) && mDefaultFragments[MaterialPackSet::Diffuse] < 0)
    {
        dbWarningfAux(ArtChannel, "Default Terrain Splat Texture '%s' could not be loaded!",
                      TextureMaterial::DefaultSplat);
    }
    mPacks.Flush();
}

bool RenderCompositeSplats::LookUpTexture(const std::string& name, MaterialPackSet::Fragments& out)
{
    const std::string path = MakeSplatPath(name);
    const uint32_t layout = mPacks.GetLayoutVersion();
    mPacks.LookupOrAdd(path, out);
    if (mPacks.GetLayoutVersion() != layout)
    {
        RebuildAll();
    }
    if (mPacks.HasChannel(MaterialPackSet::Diffuse) && out[MaterialPackSet::Diffuse] < 0)
    {
        dbWarningfAux(ArtChannel, "SPLAT : texture '%s' not loaded", path);
        return false;
    }
    return true;
}

bool RenderCompositeSplats::PrecacheTexture(const std::string& name)
{
    MaterialPackSet::Fragments fragments;
    return LookUpTexture(name, fragments);
}

void RenderCompositeSplats::GetPackPages(std::vector<sp::Texture*>& out) const
{
    out.clear();
    mPacks.GetPages(out);
}

/// The fragments lie elsewhere now. The order of the splats stays.
void RenderCompositeSplats::RebuildAll()
{
    std::vector<SplatRecord*> all;
    mSplats.ForEach([&](SplatRecord& splat) { all.push_back(&splat); });
    std::ranges::sort(all, {}, &SplatRecord::linkedAt);
    for (ChunkQuadtreeNode* node : mAreaGrid ? mAreaGrid->GetNodes() : std::vector<ChunkQuadtreeNode*>())
    {
        node->splatRecords.clear();
    }
    for (SplatRecord* splat : all)
    {
        BuildQuad(*splat);
        InsertRenderRecords(*splat);
    }
    if (mCellChanged)
    {
        ForEachCell(mCells.GetAll(), mCellChanged);
    }
}

// Geometry --------------------------------------------------------------------------------------------------

void RenderCompositeSplats::CreateDeviceObjects()
{
    mVertexPool.Init({LayerVertex::GetComponents(mSettings.specular)});
    if (sp::Device* device = sp::Device::Instance())
    {
        mIndexBuffer.reset(device->CreateIndexSet());
        mIndexBuffer->Create(sp::UsageDynamic, SplatIndexCapacity);
    }
}

void RenderCompositeSplats::BuildQuad(SplatRecord& splat)
{
    splat.vertexRange = splat.vertexRange < 0 ? mVertexPool.Allocate(4) : splat.vertexRange;
    const SplatInfo& info = splat.info;
    const MaterialPackSet::Placement placement = mPacks.GetPlacement(splat.fragments, mDefaultFragments);
    const float sine = std::sin(info.angle), cosine = std::cos(info.angle);
    const bool isThin = std::abs(info.size.x) < 1e-6f || std::abs(info.size.y) < 1e-6f;
    const float turn = isThin ? -sine : sine;
    constexpr Math::Vector2f corners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    LayerVertex vertices[4];
    std::ranges::transform(corners, vertices, [&](const Math::Vector2f& corner) {
        const float u = corner.x * info.size.x / 2, v = corner.y * placement.aspect * info.size.y / 2;
        return LayerVertex{
            .position = {info.position.x + u * cosine + v * sine, info.position.y - u * sine + v * cosine},
            .uv = {(corner.x > 0) != info.flipX ? 1.0f : 0.0f, (corner.y > 0) != info.flipY ? 1.0f : 0.0f},
            .colour = info.colour,
            .axisA = {-turn, cosine},
            .axisB = {cosine, turn}};
    });
    LayerVertex::Write(vertices, placement, mVertexPool, splat.vertexRange);
}

void RenderCompositeSplats::InsertRenderRecords(const SplatRecord& splat)
{
    const auto pages = mPacks.GetPlacement(splat.fragments, mDefaultFragments).pages;
    int first = 0, count = 0;
    if (!mAreaGrid || splat.info.flags & MarkUnseen || !pages[MaterialPackSet::Diffuse] ||
        !mVertexPool.GetRange(splat.vertexRange, first, count))
    {
        return;
    }
    const SplatRenderRecord record{&splat,   uint16_t(first), mVertexPool.GetVertexSet(splat.vertexRange, 0),
                                   pages[0], pages[1],        pages[2]};
    const auto getOrder = [](const SplatRenderRecord& other) { return other.splat->info.drawOrder; };
    ForEachCell(splat.cells, [&](int column, int row) {
        for (ChunkQuadtreeNode* node = mAreaGrid->FindLeaf(column, row);
             node && node->parent && node->chunks.xmax - node->chunks.xmin < WidestSplatArea;
             node = node->parent)
        {
            const auto place =
                std::ranges::lower_bound(node->splatRecords, splat.info.drawOrder, {}, getOrder);
            if (place != node->splatRecords.end() && place->splat == &splat)
            {
                break; // from another cell, like those above
            }
            node->splatRecords.insert(place, record);
        }
    });
}

void RenderCompositeSplats::RemoveRenderRecords(const SplatRecord& splat)
{
    const auto isOwn = [&](const SplatRenderRecord& record) { return record.splat == &splat; };
    ForEachCell(mAreaGrid ? splat.cells : NoCells, [&](int column, int row) {
        ChunkQuadtreeNode* node = mAreaGrid->FindLeaf(column, row);
        while (node && std::erase_if(node->splatRecords, isOwn) > 0)
        {
            node = node->parent;
        }
    });
}

// Drawing ---------------------------------------------------------------------------------------------------

void RenderCompositeSplats::DrawBatch(std::span<const CompositeJob> jobs, const Math::Vector2f& worldSize,
                                      int pass, PaintCounts::Layer& counts)
{
    if (pass == 1 && !mSettings.specular)
    {
        return;
    }
    const auto isSameState = [pass](const SplatRenderRecord& a, const SplatRenderRecord& b) {
        return a.vertices == b.vertices && a.diffuse == b.diffuse &&
               (pass == 0 || (a.specular == b.specular && a.bump == b.bump));
    };
    for (const CompositeJob& job : jobs)
    {
        const std::vector<SplatRenderRecord>& records = job.area->splatRecords;
        const Math::Vector4f window = GetWindowOffsetScale(GetWorldWindow(job, worldSize));
        sp::Device::Instance()->SetViewport(job.placed);
        for (size_t i = 0; i < records.size(); ++i)
        {
            mIndexScratch.push_back(records[i].firstVertex);
            if (i + 1 == records.size() || !isSameState(records[i], records[i + 1]) ||
                (mIndexScratch.size() + 1) * 6 >= SplatIndexCapacity)
            {
                Flush(records[i], window, pass, counts);
            }
        }
        counts.pieces[pass] += uint32_t(records.size());
    }
}

void RenderCompositeSplats::Flush(const SplatRenderRecord& state, const Math::Vector4f& window, int pass,
                                  PaintCounts::Layer& counts)
{
    static const Dictionary::Key options[] = {KeyOf("splat_diffuse"), KeyOf("splat_specular")},
                                 on = KeyOf("on"), texture0 = KeyOf("splatTexture0"),
                                 texture1 = KeyOf("splatTexture1"), mask = KeyOf("splatMask"),
                                 offsetScale = KeyOf("windowOffsetScale");
    ++counts.batches[pass];
    mIndexBuffer->SetCount(int(mIndexScratch.size()) * 6);
    uint16_t* index = mIndexBuffer->Lock(sp::LockWrite);
    for (const uint16_t first : mIndexScratch)
    {
        for (const int corner : {0, 1, 2, 0, 2, 3})
        {
            *index++ = uint16_t(first + corner);
        }
    }
    mIndexBuffer->Unlock();
    mIndexScratch.clear();

    RunTimeStruct::Buffer& values = mShader.GetDataBuffer();
    RenderParams::SetTexture(texture0, values, pass == 0 ? state.diffuse : state.specular);
    RenderParams::SetTexture(texture1, values, pass == 0 ? nullptr : state.bump);
    RenderParams::SetTexture(mask, values, state.diffuse);
    RunTimeStruct::Write({offsetScale, 1, RunTimeStruct::GetTypeInfo_Math_Vector4f()}, values, window);

    sp::Device& device = *sp::Device::Instance();
    const sp::OptionScope option(device, options[pass], on);
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(state.vertices, mIndexBuffer.get(), &mShader.GetShader(), values, 0, 0, sp::DrawTriangles);
    device.SubmitDrawItem(item);
}
}
