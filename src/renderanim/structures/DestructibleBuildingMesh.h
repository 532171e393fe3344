#pragma once

#include <map>

#include "renderanim/structures/PanelMeshGroup.h"
#include "renderanim/structures/RibbonMeshGroup.h"

namespace ra
{
class DestructibleBuildingMesh;

class DestructibleBuildingMeshInstance : public MeshInstance
{
public:
    /// With a source that shows another mesh it has no children.
    DestructibleBuildingMeshInstance(DestructibleBuildingMesh& building, uint32_t firstPart,
                                     const MeshInstance* source);

    void Invalidate() override;
    void TakeDamageOf(const MeshInstance& old) override;
    void Accept(MeshInstanceVisitor& visitor) override;
    void AcceptForChange(MeshInstanceVisitor& visitor) override { Accept(visitor); }
    void GetMemoryStats(MemoryStats& stats) const override;

    std::vector<std::unique_ptr<PanelMeshGroupInstance>> panelGroups;
    std::vector<std::unique_ptr<RibbonMeshGroupInstance>> ribbonGroups;

    /// As it was set last.
    struct NodeState
    {
        uint32_t variation, state, directions;
    };
    std::map<uint32_t, NodeState> nodeStates; // by panel id
};

/// A building that breaks node by node. It ties groups of panels and ribbons together, which belong to its
/// model, and has a part for each of them.
class DestructibleBuildingMesh : public StructureMesh
{
public:
    /// An unknown panel or variation, or an instance of another kind of mesh, changes nothing.
    static void SetNodeState(uint32_t panelId, MeshInstance& instance, uint32_t variation, uint32_t state,
                             uint32_t directions);

    /// An empty one out of range.
    const PanelNode& GetNode(uint32_t panelId) const;

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void PrepareShaders() override;
    void UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible) override;
    void Render(MeshInstance& instance) override;

    uint32_t GetPartCount() const override { return uint32_t(panelGroups.size() + ribbonGroups.size()); }
    const char* GetPartName(uint32_t part) const override { return part < GetPartCount() ? GetName() : ""; }
    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    // Those of all groups and substances, each once.
    uint32_t GetMaterialCount() const override { return uint32_t(GetMaterials().size()); }
    Material* GetMaterial(uint32_t index) const override;
    void SetMaterial(uint32_t, Material*) override {}

    bool IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                         MeshInstance& instance, const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                         Dictionary::Key* bone) override;

    /// Passes through ribbons, and through panels that are not intact.
    bool IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                      MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                      Dictionary::Key* bone, bool perTriangle) override;
    bool GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                        MathPrim::OBBf& box) override;
    void DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                   const Math::Matrix43f& world) override;

    void CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                            std::vector<ScarTarget>& targets) override;
    bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                        ScarReceiver& record) override;
    bool BuildSplashSeeds(float density) override;
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;

    void Accept(MeshVisitor& visitor) override;
    void AcceptForChange(MeshVisitor& visitor) override;
    void GetMemoryStats(MemoryStats& stats) const override;

    // For loaders and tools; they stay as they are once there is an instance.
    std::string folderName;       // in the art tree, where its substance ribbons lie
    std::vector<PanelNode> nodes; // by panel id
    std::vector<SubstanceRibbonSet> substances;
    std::vector<Inv::ResourceRef> substanceModels; // that own the meshes of those
    std::vector<PanelMeshGroup*> panelGroups;
    std::vector<RibbonMeshGroup*> ribbonGroups; // none while the setting "ribbons" is 0

private:
    /// Null for one that has no child for each panel group.
    const DestructibleBuildingMeshInstance* FindOwn(const MeshInstance* instance) const;

    template<class F> void ForEachGroup(F callback) const;
    template<class F> void ForEachChild(MeshInstance& instance, F callback) const;
    const std::vector<Material*>& GetMaterials() const;

    mutable std::vector<Material*> mMaterials;
    mutable bool mAreMaterialsStale = true;
};
}
