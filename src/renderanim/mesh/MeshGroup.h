#pragma once

#include <string>
#include <string_view>

#include "renderanim/ChannelNames.h"
#include "renderanim/mesh/Mesh.h"

namespace ra
{
/// Named sub-meshes as one mesh. It lists them and owns none; its instances are MeshGroupInstances.
class MeshGroup : public Mesh
{
public:
    struct SubMeshDescription
    {
        std::string name;
        Mesh* mesh = nullptr;

        /// Counts only with a bone: the bone's matrix in the pose in which the mesh was modelled.
        Math::Matrix43f transform = Math::Identity43;
        BoneKeys bone = {}; // none: the mesh stays where it was modelled
    };

    struct SubMesh : SubMeshDescription
    {
        bool IsAttached() const { return bool(bone.channel); }

        /// Where the bone has taken an attached mesh.
        Math::Matrix43f GetPosedAttachment(const RunTimeStruct::Buffer& pose) const;

        Math::Matrix43f offset = Math::Identity43; // the inverse of the transform
    };

    /// False without a mesh, or when the name is taken.
    bool AddSubMesh(const SubMeshDescription& description);

    uint32_t GetSubMeshCount() const { return uint32_t(mSubMeshes.size()); }
    const SubMesh& GetSubMesh(uint32_t index) const;         // an empty one out of range
    const SubMesh* FindSubMesh(std::string_view name) const; // null when there is none

    /// The root group of a model shows its sub-meshes' parts as its own; any other group is one part.
    void SetRoot(bool isRoot) { mIsRoot = isRoot; }
    bool IsRoot() const { return mIsRoot; }

    /// Brings the tables of bones and materials up to date. Every query of them does that first.
    void Rebuild() const;

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void PrepareShaders() override;
    void UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext&, MeshInstance&, const ScarPass&) override {}

    uint32_t GetPartCount() const override;
    const char* GetPartName(uint32_t part) const override;
    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    // Those of all sub-meshes, each once, in the order of their first use.
    uint32_t GetBoneCount() const override;
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;
    uint32_t GetMaterialCount() const override;
    Material* GetMaterial(uint32_t index) const override;
    void SetMaterial(uint32_t, Material*) override {}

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
    bool GetPosedPositions(const MeshPoseContext&, MeshInstance&, std::vector<Math::Vector3f>&, bool) override
    {
        return false;
    }
    bool CopyPosedVertices(const MeshPoseContext&, MeshInstance&, sp::VertexSet&, bool) override
    {
        return false;
    }

    void CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                            std::vector<ScarTarget>& targets) override;
    void CreateScarInstance(ScarReceiver&, const ScarHit&, const ScarTarget&) override {}
    bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                        ScarReceiver& record) override;
    bool BuildSplashSeeds(float density) override;
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;

    void Accept(MeshVisitor& visitor) override;
    void AcceptForChange(MeshVisitor& visitor) override;
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    struct BoneUse
    {
        uint32_t subMesh, bone;
    };

    /// The sub-mesh that a part of a root group belongs to; `part` becomes its number there.
    const SubMesh& RoutePart(uint32_t& part) const;

    std::vector<SubMesh> mSubMeshes;
    bool mIsRoot = false;

    mutable std::vector<std::vector<BoneUse>> mBones; // for each distinct name, all its uses
    mutable std::vector<Material*> mMaterials;
    mutable bool mIsDirty = true;
};
}
