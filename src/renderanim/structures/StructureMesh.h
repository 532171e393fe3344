#pragma once

#include <span>

#include "kits/core/BoundVolume.h"
#include "kits/draw/Types.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/mesh/Mesh.h"

namespace sp
{
class DrawItem;
class IndexSet;
}

namespace ra
{
// What the vertices of panels and ribbons carry besides the usual.
inline constexpr auto SecondTexCoordComponent = sp::VertexComponent(sp::ComponentTexCoord0 + 1);
inline constexpr auto DamageComponent = sp::VertexComponent(sp::ComponentTexCoord0 + 2);
inline constexpr auto CutComponent = sp::VertexComponent(sp::ComponentTexCoord0 + 3);

struct StructureKeys
{
    static const StructureKeys& Get();

    BoneKeys identity = BoneKeys::FromName("identity");
    Dictionary::Key blendMatrix = KeyOf("blendMatrix"), boneRemap = KeyOf("InstancedBoneRemap"),
                    ribbons = KeyOf("ribbons");
};

struct StructureBone
{
    Math::Matrix43f bind = Math::Identity43, offset = Math::Identity43; // the one is the inverse of the other
    BoneKeys keys = StructureKeys::Get().identity;
    BoundVolume bounds{};
};

/// The setting "ribbons"; 1 while there are no settings.
uint32_t GetRibbonSetting();

/// False when the buffer has no such matrix.
bool WriteIdentity(Dictionary::Key member, RunTimeStruct::Buffer& buffer);

/// The box along the axes around several; a single one stays as it is.
class BoxUnion
{
public:
    void Add(const MathPrim::OBBf& box);
    void Add(const BoundVolume& volume); // unless it is not valid
    bool Get(MathPrim::OBBf& box) const; // false without any

private:
    MathPrim::OBBf mBox{};
    bool mHasBox = false;
};

/// Keeps the point that lies nearest to an origin.
class NearestPoint
{
public:
    NearestPoint(const Math::Vector3f& origin, Math::Vector3f& result) : mOrigin(origin), mResult(result) {}

    bool Offer(const Math::Vector3f& point); // true when it is the nearest so far
    bool IsFound() const;

private:
    Math::Vector3f mOrigin;
    Math::Vector3f& mResult;
    float mBest = 3.4028235e38f; // squared
};

bool TouchVolume(const BoundVolume& volume, const MathPrim::Spheref& sphere, Math::Vector3f& contact);
void DrawDebugBox(const MathPrim::OBBf& box, const Math::Matrix43f& world, MathPrim::PackedColour colour);

/// What the meshes of structures have unless they know better: one material, a bound volume that answers the
/// queries, and neither bones, scars nor rain.
class StructureMesh : public Mesh
{
public:
    void UpdateInstance(const MeshPoseContext&, MeshInstance&) override {}
    void Render(MeshInstance&) override {}
    void RenderScar(const MeshPoseContext&, MeshInstance&, const ScarPass&) override {}

    uint32_t GetBoneCount() const override { return 0; }
    Dictionary::Key GetBoneName(uint32_t) const override { return Dictionary::Key::INVALID; }
    Dictionary::Key GetBoneChannel(uint32_t) const override { return Dictionary::Key::INVALID; }
    uint32_t GetMaterialCount() const override { return 1; }
    Material* GetMaterial(uint32_t index) const override { return index == 0 ? material : nullptr; }
    void SetMaterial(uint32_t index, Material* replacement) override;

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

    void CollectScarTargets(const MeshPoseContext&, MeshInstance&, std::vector<ScarTarget>&) override {}
    bool CreateScarData(const MeshPoseContext&, MeshInstance&, ScarReceiver&) override { return true; }
    bool BuildSplashSeeds(float) override { return false; }
    float GetSplashSeeds(const MeshPoseContext&, const MeshInstance*, const Math::Matrix43f&,
                         std::vector<SplashSeed>&) override
    {
        return 0;
    }

    void GetMemoryStats(MemoryStats& stats) const override;

    Material* material = nullptr; // the model's
    BoundVolume bounds;

protected:
    /// Null without a device or a material. The caller submits the item.
    sp::DrawItem* BeginDraw(sp::VertexSet& vertices, sp::IndexSet* indices,
                            const MeshInstance& instance) const;
    void Draw(sp::VertexSet& vertices, sp::IndexSet& indices, MeshInstance& instance) const;
    void DrawScars(sp::VertexSet& vertices, sp::IndexSet& indices, const MeshInstance& instance,
                   const ScarPass& scars) const;

    // The vertices as the parameters of the instance pose them.
    bool ReadBack(sp::VertexSet& vertices, const MeshInstance& instance,
                  std::vector<Math::Vector3f>& positions) const;
    bool ReadBack(sp::VertexSet& vertices, const MeshInstance& instance, sp::VertexSet& target) const;

    /// Lays the instance's buffer out, if need be, and writes the material's values.
    void FillParameters(const MeshPoseContext& context, MeshInstance& instance) const;
};

template<class... Lists> size_t CountBytes(const Lists&... lists)
{
    return (std::span(lists).size_bytes() + ...);
}
}
