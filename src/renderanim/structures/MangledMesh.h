#pragma once

#include "renderanim/ChannelNames.h"
#include "renderanim/mesh/Mesh.h"
#include "renderanim/structures/MangledName.h"

namespace ra
{
class MangledMeshInstance : public MeshInstance
{
public:
    MangledMeshInstance(Mesh& mesh, uint32_t partIndex, std::unique_ptr<MeshInstance> child)
        : MeshInstance(mesh, partIndex), child(std::move(child))
    {}

    void Accept(MeshInstanceVisitor& visitor) override { visitor.Visit(*child); }
    void AcceptForChange(MeshInstanceVisitor& visitor) override { visitor.Visit(*child); }
    void GetMemoryStats(MemoryStats& stats) const override;

    const std::unique_ptr<MeshInstance> child; // of the source mesh
};

/// A mesh of another model, which it keeps alive, with its bones under other names.
///
/// An instance reads the pose under the source's own names, so what is borrowed more than once is rigid, and
/// hangs on a mangled bone of the group that lists it.
class MangledMesh : public Mesh
{
public:
    MangledMesh(Inv::ResourceRef model, Mesh& source, std::string mangleText, std::string modelName,
                MangledName rule);

    Mesh& GetSource() const { return mSource; }
    const std::string& GetMangleText() const { return mMangleText; }
    const std::string& GetModelName() const { return mModelName; }
    const MangledName& GetRule() const { return mRule; }

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars) override;

    void PrepareShaders() override { mSource.PrepareShaders(); }
    bool Prepare() override { return mSource.Prepare(); }
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t, RunTimeStruct::Buffer& pose) override
    {
        return mSource.InitPoseBuffer(0, pose);
    }

    uint32_t GetBoneCount() const override { return uint32_t(mBones.size()); }
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;
    uint32_t GetMaterialCount() const override { return mSource.GetMaterialCount(); }
    Material* GetMaterial(uint32_t index) const override { return mSource.GetMaterial(index); }
    void SetMaterial(uint32_t index, Material* material) override { mSource.SetMaterial(index, material); }

    bool IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                         MeshInstance& instance, const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                         Dictionary::Key* bone) override;
    bool IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                      MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                      Dictionary::Key* bone, bool perTriangle) override;

    /// Without an instance the source's bones stand where the pose has the mangled ones.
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
    void CreateScarInstance(ScarReceiver& record, const ScarHit& hit, const ScarTarget& target) override;
    bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                        ScarReceiver& record) override;
    bool BuildSplashSeeds(float density) override { return mSource.BuildSplashSeeds(density); }
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;

    void Accept(MeshVisitor& visitor) override;
    void AcceptForChange(MeshVisitor& visitor) override;
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    const Inv::ResourceRef mModel;
    Mesh& mSource;
    const std::string mMangleText, mModelName;
    const MangledName mRule;
    std::vector<BoneKeys> mBones;
    RunTimeStruct::Layout mSourceLayout; // the source's bones
    RunTimeStruct::Copier mTranslation;  // from a pose into that
};
}
