#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"

class Chunky;
namespace sp
{
class VertexSet;
}

namespace ra
{
/// Offsets of some vertices, weighed by the float of the same name in a pose.
struct MorphFrame
{
    struct Offset
    {
        Math::Vector3f offset;
        int32_t vertex;
    };

    /// Drops offsets of a thousandth or less.
    void AddOffset(const Math::Vector3f& offset, int32_t vertex);

    Dictionary::Key name;
    std::vector<Offset> offsets;
    float defaultWeight = 0;
};

/// The morph frames of a mesh, and its positions as they were without them.
class VertexCache
{
public:
    uint32_t AddFrame(MorphFrame frame);
    uint32_t GetFrameCount() const { return uint32_t(mEntries.size()); }
    const MorphFrame* GetFrame(uint32_t index) const; // null out of range
    void Clear() { mEntries.clear(); }

    /// The set that Apply writes to, or null. Its present positions count as unmorphed.
    void SetVertexSet(sp::VertexSet* vertices);
    std::span<const Math::Vector3f> GetBasePositions() const { return mBasePositions; }

    bool AddLayoutMembers(RunTimeStruct::Layout& layout) const;

    /// Writes the default weights. From now on Apply reads the weights from its pose.
    bool InitWeights(RunTimeStruct::Buffer& pose);

    /// Leaves the vertices alone while no weight has changed. Offsets of vertices outside the set are
    /// skipped.
    void Apply(const RunTimeStruct::Buffer& pose);

private:
    struct Entry
    {
        MorphFrame frame;
        float weight = 0;
        RunTimeStruct::Ref place = {}; // of the weight in a pose
    };

    sp::VertexSet* mVertices = nullptr;
    std::vector<Entry> mEntries;
    std::vector<Math::Vector3f> mBasePositions;
    bool mIsDirty = true;
};

/// The chunk MRFM. Null stands for no frames; default weights are not stored.
std::unique_ptr<VertexCache> ReadMorphFrames(Chunky& file);
void WriteMorphFrames(Chunky& file, const VertexCache* frames);
}
