#pragma once

#include <span>

#include "kits/core/BoundVolume.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/mesh/BlendBindings.h"
#include "renderanim/mesh/Mesh.h"

namespace sp
{
class DrawItem;
class IndexSet;
}

namespace ra
{
class VertexCache;

/// Triangles of one material that the device skins. Morphing rewrites the vertices that all instances share.
class TriangleMesh : public Mesh
{
public:
    static constexpr uint32_t MaxBones = 255; // a vertex names them by bytes, and 255 is none

    struct Bone
    {
        Math::Matrix43f bind, offset; // the one is the inverse of the other
        BoundVolume bounds;           // of the vertices that follow it, unposed
        BoneKeys keys;
    };

    TriangleMesh();
    ~TriangleMesh() override;

    // For loaders and tools: geometry, bones and morph frames in any order, then BuildBoneTriangleLists.

    /// The vertices have float positions, and the indices lie inside them.
    void SetGeometry(std::unique_ptr<sp::VertexSet> vertices, std::unique_ptr<sp::IndexSet> indices);
    void SetBones(std::vector<Bone> bones) { mBones = std::move(bones); }
    void SetMorphFrames(std::unique_ptr<VertexCache> frames); // may be null
    void SetBounds(const BoundVolume& bounds) { mBounds = bounds; }

    /// Gives each triangle to the bone that moves it most, for picking.
    void BuildBoneTriangleLists();

    sp::VertexSet* GetVertexSet() const { return mVertices.get(); }
    sp::IndexSet* GetIndexSet() const { return mIndices.get(); }
    uint32_t GetTriangleCount() const;
    std::span<const Bone> GetBones() const { return mBones; }
    const VertexCache* GetMorphFrames() const { return mMorphFrames.get(); }
    const BoundVolume& GetBounds() const { return mBounds; }

    /// Three indices for each triangle. Empty when the vertices have no blend data.
    std::span<const uint16_t> GetBoneTriangles(uint32_t bone) const;

    /// Those of the bones; without bones the mesh's own. An empty one out of range.
    uint32_t GetBoundVolumeCount() const;
    const BoundVolume& GetBoundVolume(uint32_t index) const;

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars) override;

    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    uint32_t GetBoneCount() const override { return uint32_t(mBones.size()); }
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;
    uint32_t GetMaterialCount() const override { return 1; }
    Material* GetMaterial(uint32_t index) const override { return index == 0 ? mMaterial : nullptr; }
    void SetMaterial(uint32_t index, Material* material) override;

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

private:
    // Null without a device, vertices or a material. The caller submits the item.
    sp::DrawItem* AcquireDrawItem() const;
    sp::DrawItem* BeginDraw(const MeshInstance& instance, sp::IndexSet* indices);
    sp::DrawItem* BeginReadBack(const MeshPoseContext& context, MeshInstance& instance);

    /// False when the pose lacks the bone, or no vertex follows it.
    static bool GetPosedBox(const Bone& bone, const RunTimeStruct::Buffer& pose, MathPrim::OBBf& box);

    std::unique_ptr<sp::VertexSet> mVertices;
    std::unique_ptr<sp::IndexSet> mIndices;
    std::vector<std::vector<uint16_t>> mBoneTriangles; // by bone, or none at all
    Material* mMaterial = nullptr;
    std::vector<Bone> mBones;
    std::unique_ptr<VertexCache> mMorphFrames;
    BoundVolume mBounds;
    BlendBindings mBlendBindings;

    float mSplashArea = 0;
    std::vector<SplashSeed> mSplashSeeds;             // unposed
    std::vector<std::vector<uint16_t>> mBoneSplashes; // by bone, or none at all: indices of seeds
};
}
