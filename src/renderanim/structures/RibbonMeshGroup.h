#pragma once

#include "renderanim/structures/PanelNode.h"
#include "renderanim/structures/PieceGroup.h"

namespace ra
{
class RibbonMeshGroup;

/// What covers the seam between two panels.
struct Ribbon : PieceGeometry
{
    std::string name;
    Dictionary::Key substance;
    std::vector<Math::Vector2f> texCoords;
    Math::Matrix43f transform = Math::Identity43; // of its substance pieces
    BoundVolume bounds;

    /// A normal and a distance. The vertices carry how far they lie in front of the first two.
    std::vector<Math::Vector4f> cutPlanes;
    std::vector<Dictionary::Key> boneNames; // only kept
    std::vector<uint8_t> boneRemap;         // from the bones of a substance piece to the group's
};

class RibbonMeshGroupInstance : public PieceGroupInstance
{
public:
    struct State
    {
        DamagePieces pieces;
        uint32_t variation = 0, state = PanelIntact;

        // The building's; set once the ribbon has been given a state.
        const PanelNode* node = nullptr;
        std::span<const SubstanceRibbonSet> sets;
    };

    /// With the states of the source, which may be null.
    RibbonMeshGroupInstance(RibbonMeshGroup& group, uint32_t partIndex,
                            const RibbonMeshGroupInstance* source);

    void GetMemoryStats(MemoryStats& stats) const override;

private:
    friend class RibbonMeshGroup;

    void Rebuild() override;
    void BuildPalette();
    uint32_t FindPaletteSlot(uint32_t bone) const;

    std::vector<uint32_t> mPalette; // the group's bones, each name once
    std::vector<State> mStates;
    BlendBindings mBindings;
};

/// All ribbons of a building that have one material, in one draw. A damaged ribbon also shows the broken
/// edges of its substance.
class RibbonMeshGroup : public PieceGroup
{
public:
    /// An unknown ribbon or variation changes nothing. Sets and node must outlive the instance.
    static void SetRibbonState(uint32_t ribbon, RibbonMeshGroupInstance& instance, uint32_t variation,
                               uint32_t state, uint32_t directions, std::span<const SubstanceRibbonSet> sets,
                               const PanelNode& node);

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;

    uint32_t GetPartCount() const override { return uint32_t(ribbons.size()); }
    const char* GetPartName(uint32_t part) const override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    // All by the ribbons' bound volumes.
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
    void GetMemoryStats(MemoryStats& stats) const override;

    std::vector<Ribbon> ribbons;

    // Kept for the file.
    std::string setName;
    uint8_t flag = 0;

private:
    BlendBindings& GetBindings(PieceGroupInstance& instance) override;
};
}
