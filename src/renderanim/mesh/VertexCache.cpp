#include "renderanim/mesh/VertexCache.h"

#include <algorithm>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/mesh/Mesh.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
constexpr uint32_t MorphChunkId = dbChannel("MRFM");
constexpr uint32_t MorphChunkVersion = 1;
constexpr float SmallestMorphOffsetSq = 1.0000001e-6f;

const float* FindMorphWeight(const RunTimeStruct::Buffer& pose, const RunTimeStruct::Ref& place)
{
    return static_cast<const float*>(pose.GetVoidPtr(place));
}
}

void MorphFrame::AddOffset(const Math::Vector3f& offset, int32_t vertex)
{
    if (Math::LengthSquared(offset) >= SmallestMorphOffsetSq)
    {
        offsets.push_back({offset, vertex});
    }
}

uint32_t VertexCache::AddFrame(MorphFrame frame)
{
    mEntries.push_back({std::move(frame)});
    return uint32_t(mEntries.size() - 1);
}

const MorphFrame* VertexCache::GetFrame(uint32_t index) const
{
    return index < mEntries.size() ? &mEntries[index].frame : nullptr;
}

void VertexCache::SetVertexSet(sp::VertexSet* vertices)
{
    if (vertices && vertices == mVertices && mBasePositions.size() == size_t(vertices->GetVertexCount()))
    {
        return;
    }
    mBasePositions.clear();
    if (vertices)
    {
        const VertexView<const Math::Vector3f> positions(*vertices, sp::ComponentPosition);
        for (uint32_t i = 0; i < positions.size(); ++i)
        {
            mBasePositions.push_back(positions[i]);
        }
    }
    mVertices = vertices;
    mIsDirty = true;
}

bool VertexCache::AddLayoutMembers(RunTimeStruct::Layout& layout) const
{
    bool isComplete = true;
    for (const Entry& entry : mEntries)
    {
        isComplete &= AddPoseMember(layout, entry.frame.name, RunTimeStruct::GetTypeInfo_float());
    }
    return isComplete;
}

bool VertexCache::InitWeights(RunTimeStruct::Buffer& pose)
{
    for (Entry& entry : mEntries)
    {
        RunTimeStructRef::InitFloat(entry.place, entry.frame.name, 1);
        RunTimeStructWriteFloat(entry.place, pose, entry.frame.defaultWeight);
    }
    return true;
}

void VertexCache::Apply(const RunTimeStruct::Buffer& pose)
{
    if (!mVertices)
    {
        return;
    }
    for (Entry& entry : mEntries)
    {
        const float* weight = FindMorphWeight(pose, entry.place);
        if (weight && *weight != entry.weight)
        {
            entry.weight = *weight;
            mIsDirty = true;
        }
    }
    if (!mIsDirty)
    {
        return;
    }
    mIsDirty = false;

    const VertexView<Math::Vector3f> positions(*mVertices, sp::ComponentPosition);
    const uint32_t count = std::min(positions.size(), uint32_t(mBasePositions.size()));
    for (uint32_t i = 0; i < count; ++i)
    {
        positions[i] = mBasePositions[i];
    }
    for (const Entry& entry : mEntries)
    {
        if (entry.weight == 0)
        {
            continue;
        }
        for (const MorphFrame::Offset& offset : entry.frame.offsets)
        {
            if (uint32_t(offset.vertex) < count)
            {
                positions[uint32_t(offset.vertex)] += entry.weight * offset.offset;
            }
        }
    }
}

std::unique_ptr<VertexCache> ReadMorphFrames(Chunky& file)
{
    constexpr size_t smallestFrame = 8; // bytes: an empty name and a count
    file.ReadDataChunk(MorphChunkId, MorphChunkVersion);
    const uint32_t frameCount = file.ReadCount(smallestFrame);
    auto frames = frameCount > 0 ? std::make_unique<VertexCache>() : nullptr;
    for (uint32_t i = 0; i < frameCount; ++i)
    {
        char name[1024];
        file.ReadString(name, sizeof name);
        MorphFrame frame;
        frame.name = KeyOf(name);
        for (uint32_t left = file.ReadCount(sizeof(MorphFrame::Offset)); left > 0; --left)
        {
            float offset[3];
            file.ReadArray(offset, 3);
            if (!IsValidFloatArray(offset, 3, FloatCheckFinite))
            {
                throw std::runtime_error("A morph frame has an offset that is no number.");
            }
            frame.AddOffset({offset[0], offset[1], offset[2]}, file.ReadI32());
        }
        frames->AddFrame(std::move(frame));
    }
    file.PopChunk();
    return frames;
}

void WriteMorphFrames(Chunky& file, const VertexCache* frames)
{
    const uint32_t frameCount = frames ? frames->GetFrameCount() : 0;
    file.WriteDataChunk(MorphChunkId, MorphChunkVersion);
    file.WriteU32(frameCount);
    for (uint32_t i = 0; i < frameCount; ++i)
    {
        const MorphFrame& frame = *frames->GetFrame(i);
        file.WriteString(Dictionary::Instance().GetString(frame.name));
        file.WriteU32(uint32_t(frame.offsets.size()));
        file.WriteGenericStruct(frame.offsets.data(), frame.offsets.size() * sizeof(MorphFrame::Offset));
    }
    file.PopChunk();
}
}
