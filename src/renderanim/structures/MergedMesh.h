#pragma once

#include <map>
#include <string>

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "renderanim/mesh/BlendBindings.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/structures/StructureMesh.h"

namespace ra
{
class MergedMesh;

struct MergedMeshPart
{
    std::vector<uint16_t> indices; // into the mesh's vertices
    std::string name;
    uint16_t firstVertex = 0, lastVertex = 0;
    std::vector<uint32_t> bones{}; // that move it, ascending
    BoundVolume bounds{};

    float splashArea = 0;
    uint32_t firstSeed = 0, seedCount = 0;
};

struct MergedMeshBone : StructureBone
{
    /// What the bone moves of one part.
    struct Influence
    {
        uint32_t part;
        BoundVolume bounds;
    };

    std::vector<Influence> influences{};
};

/// The triangles of one sequence of parts, shared by all instances that show it.
struct MergedIndexSet
{
    struct Range
    {
        int firstIndex, indexCount, firstVertex, vertexCount;
    };

    sp::IndexSet indices;
    std::vector<Range> ranges; // one for each part
    Math::Vector4f boneRemap;  // the bones of the parts, the last repeated; ends in -1 for more than four
};

class MergedMeshInstance : public MeshInstance
{
public:
    MergedMeshInstance(MergedMesh& mesh, uint32_t firstPart);

    /// In the order of drawing.
    std::span<const uint32_t> GetVisibleParts() const { return mVisibleParts; }

    /// Null before the first update, and when none could be made.
    const MergedIndexSet* GetIndexSet() const { return mIndexSet; }

    void GetMemoryStats(MemoryStats& stats) const override;

private:
    friend class MergedMesh;

    bool mSortsParts, mHasListChanged = true;
    std::vector<uint32_t> mVisibleParts;
    std::vector<bool> mIsPartVisible;
    uint16_t mFirstVertex = 0, mLastVertex = 0;
    MergedIndexSet* mIndexSet = nullptr;
};

/// Many small parts of one material in one draw. Each instance shows those that its model's selectors choose.
class MergedMesh : public StructureMesh
{
public:
    MergedMesh();
    ~MergedMesh() override;

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars) override;

    uint32_t GetPartCount() const override { return uint32_t(parts.size()); }
    const char* GetPartName(uint32_t part) const override;
    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    uint32_t GetBoneCount() const override { return uint32_t(bones.size()); }
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;

    bool IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                         MeshInstance& instance, const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                         Dictionary::Key* bone) override;
    bool IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                      MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                      Dictionary::Key* bone, bool perTriangle) override;
    bool GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                        MathPrim::OBBf& box) override;
    void DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                   const Math::Matrix43f& world) override;
    bool GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                           std::vector<Math::Vector3f>& positions, bool run) override;
    bool CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance, sp::VertexSet& target,
                           bool unposed) override;

    void CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                            std::vector<ScarTarget>& targets) override;
    bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                        ScarReceiver& record) override;
    bool BuildSplashSeeds(float density) override;
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;
    void GetMemoryStats(MemoryStats& stats) const override;

    // For loaders and tools; MergedMeshBuilder derives what follows from vertices and indices.
    std::vector<MergedMeshPart> parts;
    bool sortsParts = false;                 // the farthest first, as of the last change of the visible parts
    bool usesSingleBone = false;             // each vertex follows its first bone alone
    std::unique_ptr<sp::VertexSet> vertices; // never null
    std::vector<std::vector<uint16_t>> boneTriangles; // by bone
    uint32_t indexSetKind = sp::DrawDefault;
    std::vector<MergedMeshBone> bones{1};     // the first one never moves
    std::unique_ptr<VertexCache> morphFrames; // may be null

private:
    /// Null for an instance of another mesh.
    MergedMeshInstance* FindOwn(MeshInstance& instance) const;

    /// With its index set up to date; null also when it shows nothing.
    MergedMeshInstance* FindShown(MeshInstance& instance);

    void BuildVisibleParts(MergedMeshInstance& instance, const BitArray& visibleParts) const;
    void SortByDepth(std::vector<uint32_t>& list) const;
    MergedIndexSet* GetIndexSet(const std::vector<uint32_t>& list);
    bool ShouldSplit(const MergedIndexSet& set) const;
    void DrawAtOnce(MergedMeshInstance& instance, const ScarPass* scars);
    bool PickBones(const MeshPoseContext& context, MergedMeshInstance& instance, const MathPrim::Rayf& ray,
                   Math::Vector3f& hit, Dictionary::Key* bone, bool perTriangle);

    /// False when the pose lacks the bone.
    bool GetBlendTransform(size_t bone, const RunTimeStruct::Buffer& pose, Math::Matrix43f& out) const;

    /// Calls back with part, bound volume, blend transform and bone (null without bones) of all that the
    /// instance shows; of all parts without one.
    template<class F>
    void ForEachPiece(const RunTimeStruct::Buffer& pose, const MeshInstance* instance, F callback) const;

    std::map<std::vector<uint32_t>, MergedIndexSet> mIndexSets; // by the sequence of parts
    BlendBindings mBindings;
    std::vector<SplashSeed> mSplashSeeds;
    float mSplashArea = 0;
};
}
