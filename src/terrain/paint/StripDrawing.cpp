// The strips' draws: the pieces of many chunks and jobs go into one.

#include <algorithm>
#include <cstring>

#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "renderanim/RenderParams.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/paint/RenderCompositeStrips.h"

namespace Dirt::TT
{
namespace
{
constexpr int StripIndexCapacity = 20000;
constexpr size_t MostSlots = 28; // the shader's arrays have 30
constexpr auto SlotComponent = sp::VertexComponent(sp::ComponentTexCoord0 + 2);

void WriteVectors(Dictionary::Key name, RunTimeStruct::Buffer& values,
                  const std::vector<Math::Vector4f>& list)
{
    if (void* place = values.GetVoidPtr({name, int(list.size()), RunTimeStruct::GetTypeInfo_Math_Vector4f()}))
    {
        std::memcpy(place, list.data(), list.size() * sizeof(Math::Vector4f));
    }
}
}

void RenderCompositeStrips::CreateDeviceObjects()
{
    sp::VertexSet::ComponentList slots;
    slots.Add(SlotComponent, sp::TypeFloat2);
    mVertexPool.Init({LayerVertex::GetComponents(mSettings.specular), slots});
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    mIndexBuffer.reset(device->CreateIndexSet());
    mIndexBuffer->Create(sp::UsageDynamic, StripIndexCapacity);
    ColourImage clip(4, 4);
    std::fill_n(clip.data, 16, 0x00FFFFFF);
    clip.data[5] = clip.data[6] = clip.data[9] = clip.data[10] = 0xFFFFFFFF;
    mClipTexture.reset(TextureBuilder::CreateFromImage(clip, sp::Texture::FormatColour, false, false));
}

void RenderCompositeStrips::DrawBatch(std::span<const CompositeJob> jobs, const Math::Vector2f& worldSize,
                                      const Math::Vector2f& targetSize, int pass, PaintCounts::Layer& counts)
{
    static const Dictionary::Key techniques[] = {KeyOf("strip_diffuse"), KeyOf("strip_specular")},
                                 size = KeyOf("renderTargetSize"), clipTexture = KeyOf("clipTexture");
    if (jobs.empty() || (pass == 1 && !mSettings.specular))
    {
        return;
    }
    RunTimeStruct::Write({size, 1, RunTimeStruct::GetTypeInfo_Math_Vector2f()}, mShader.GetDataBuffer(),
                         targetSize);
    RenderParams::SetTexture(clipTexture, mShader.GetDataBuffer(), mClipTexture.get());
    sp::Device& device = *sp::Device::Instance();
    device.SetViewport({0, 1, 0, 1});
    const sp::TechniqueScope technique(device, techniques[pass]);
    for (const CompositeJob& job : jobs)
    {
        const MathPrim::Rect2f world = GetWorldWindow(job, worldSize);
        const MathPrim::Rect2i& area = job.area->chunks;
        ForEachCell(area, [&](int column, int row) {
            if (const std::vector<CellNode>* nodes = mCells.Find(column, row); nodes && !nodes->empty())
            {
                const MathPrim::Rect2f part = GetChunkPart(job.placed, area, column, row);
                DrawCell(*nodes, {2 * part.xmin - 1, 2 * part.xmax - 1, 1 - 2 * part.ymax, 1 - 2 * part.ymin},
                         GetWindowOffsetScale(GetChunkPart(world, area, column, row)), pass, counts);
            }
        });
    }
    Flush(pass, counts);
}

void RenderCompositeStrips::DrawCell(const std::vector<CellNode>& nodes, const Math::Vector4f& viewport,
                                     const Math::Vector4f& window, int pass, PaintCounts::Layer& counts)
{
    bool hasSlot = false;
    for (const CellNode& node : nodes)
    {
        const StripRecord& strip = *mStrips.Get(node.strip);
        const auto& [diffuse, specular, bump] = strip.placement.pages;
        const int range = strip.references[node.reference].vertexRange;
        int first = 0, count = 0;
        if (strip.description.flags & MarkUnseen || !diffuse || !mVertexPool.GetRange(range, first, count))
        {
            continue;
        }
        const DrawState state{mVertexPool.GetVertexSet(range, 0), mVertexPool.GetVertexSet(range, 1),
                              pass == 0 ? diffuse : specular, pass == 0 ? nullptr : bump, diffuse};
        const int indices = count * 3 - 6;
        if (state != mBatch.state || mBatch.indexCount + indices >= StripIndexCapacity ||
            (!hasSlot && mBatch.windows.size() == MostSlots))
        {
            Flush(pass, counts);
            mBatch.state = state;
            hasSlot = false;
        }
        if (!std::exchange(hasSlot, true))
        {
            mBatch.viewports.push_back(viewport);
            mBatch.windows.push_back(window);
        }
        mBatch.runs.push_back({first, count, mBatch.windows.size() - 1});
        mBatch.indexCount += indices;
        ++counts.pieces[pass];
    }
}

/// Runs are drawn as they came: that is the order of the strips.
void RenderCompositeStrips::Flush(int pass, PaintCounts::Layer& counts)
{
    static const Dictionary::Key texture0 = KeyOf("stripTexture0"), texture1 = KeyOf("stripTexture1"),
                                 mask = KeyOf("stripMask"), viewports = KeyOf("chunkViewport"),
                                 windows = KeyOf("chunkWindowOffsetScale");
    if (mBatch.runs.empty())
    {
        return;
    }
    const DrawState& state = mBatch.state;
    mIndexBuffer->SetCount(mBatch.indexCount);
    uint16_t* index = mIndexBuffer->Lock(sp::LockWrite);
    for (const Batch::Run& run : mBatch.runs)
    {
        const Math::Vector2f slot{float(run.slot), 0};
        for (int vertex = run.firstVertex; vertex < run.firstVertex + run.vertexCount; ++vertex)
        {
            state.slots->WriteArray(SlotComponent, &slot, vertex, 1);
        }
        for (int left = run.firstVertex; left + 3 < run.firstVertex + run.vertexCount; left += 2)
        {
            for (const int corner : {0, 1, 2, 1, 3, 2})
            {
                *index++ = uint16_t(left + corner);
            }
        }
    }
    mIndexBuffer->Unlock();

    RunTimeStruct::Buffer& values = mShader.GetDataBuffer();
    WriteVectors(viewports, values, mBatch.viewports);
    WriteVectors(windows, values, mBatch.windows);
    RenderParams::SetTexture(texture0, values, state.texture0);
    RenderParams::SetTexture(texture1, values, state.texture1);
    RenderParams::SetTexture(mask, values, state.mask);
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(state.vertices, mIndexBuffer.get(), &mShader.GetShader(), values, 0, 0, sp::DrawTriangles);
    item.SetStream(state.slots);
    device.SubmitDrawItem(item);

    ++counts.batches[pass];
    mBatch.runs.clear();
    mBatch.viewports.clear();
    mBatch.windows.clear();
    mBatch.indexCount = 0;
}
}
