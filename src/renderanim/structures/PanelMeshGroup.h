#pragma once

#include <deque>

#include "renderanim/structures/PieceGroup.h"

namespace ra
{
class PanelMeshGroup;

class PanelMeshGroupInstance : public PieceGroupInstance
{
public:
    /// With the states of the source, which may be null.
    PanelMeshGroupInstance(PanelMeshGroup& group, uint32_t partIndex, const PanelMeshGroupInstance* source);

    const std::deque<PanelMeshInstance>& GetPanels() const { return mPanels; }

    void Accept(MeshInstanceVisitor& visitor) override;
    void AcceptForChange(MeshInstanceVisitor& visitor) override { Accept(visitor); }
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    friend class PanelMeshGroup;

    void Rebuild() override;

    std::deque<PanelMeshInstance> mPanels;
};

/// All panels of a building that have one material, in one draw. Each is drawn once for each of its pieces.
class PanelMeshGroup : public PieceGroup
{
public:
    /// An unknown panel changes nothing.
    static void SetPanelState(uint32_t panel, PanelMeshGroupInstance& instance, uint32_t variation,
                              uint32_t state, uint32_t directions);

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;

    uint32_t GetPartCount() const override { return uint32_t(panels.size()); }
    const char* GetPartName(uint32_t part) const override;
    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;
    bool BuildGroupParameters(RunTimeStruct::Buffer& pose) override;

    bool IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                         MeshInstance& instance, const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                         Dictionary::Key* bone) override;

    /// Always by the triangles. It passes through all panels that are not intact.
    bool IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                      MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                      Dictionary::Key* bone, bool perTriangle) override;
    bool GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                        MathPrim::OBBf& box) override;
    void DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                   const Math::Matrix43f& world) override;

    bool BuildSplashSeeds(float density) override;

    /// Without those of panels that lie under others.
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;

    void Accept(MeshVisitor& visitor) override;
    void AcceptForChange(MeshVisitor& visitor) override { Accept(visitor); }
    void GetMemoryStats(MemoryStats& stats) const override;

    std::vector<PanelMesh*> panels; // the model's

private:
    BlendBindings& GetBindings(PieceGroupInstance&) override { return mBindings; }
    Math::Matrix43f GetPanelPose(size_t panel, const RunTimeStruct::Buffer& pose) const;

    BlendBindings mBindings;
};
}
