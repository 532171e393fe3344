#pragma once

#include <array>
#include <string>

#include "kits/core/BoundVolume.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/mesh/Influence.h"
#include "renderanim/mesh/Mesh.h"

namespace ra
{
class TriangleMesh;

/// Triangles as tools deliver them: each corner names an element of every array that is not empty. Only
/// positions are needed; normals and tangents are computed when the material's shader wants them.
struct RawGeometry
{
    static constexpr int TexCoordSetCount = 6;

    struct Bone
    {
        Math::Matrix43f bind; // in the model's space, in the pose in which the mesh was modelled
        BoneKeys keys;
    };

    /// Its name is that of the float in the pose that weighs it.
    struct MorphTarget
    {
        std::string name;
        float defaultWeight = 0;
    };

    struct MorphDelta
    {
        uint32_t target;
        Math::Vector3f offset;
    };

    using Corners = std::array<uint32_t, 3>;

    /// Its front is where (p1 - p0) x (p2 - p0) points. Stored in files as it stands.
    struct Triangle
    {
        Corners position{}, morphDeltas{}, influence{}, normal{}, binormal{}, tangent{}, colour0{}, colour1{};
        Corners texCoord[TexCoordSetCount]{};

        /// Bits. Triangles that share one are shaded smoothly across the positions that they share.
        uint32_t smoothingGroups = 0;

        bool operator==(const Triangle&) const = default;
    };

    /// For geometry whose arrays run side by side: each corner has one index for all of them.
    void AddTriangle(uint32_t a, uint32_t b, uint32_t c, uint32_t smoothingGroups = 1);

    /// Every index lies inside its array, and every position and weight is a number.
    bool IsValid() const;

    std::vector<Bone> bones; // those that triangles use: at most TriangleMesh::MaxBones
    std::vector<MorphTarget> morphTargets;
    Material* material = nullptr;
    BoundVolume bounds;
    std::vector<Triangle> triangles;
    std::vector<Math::Vector3f> positions;
    std::vector<Influence> influences;
    std::vector<std::vector<MorphDelta>> morphDeltas;
    std::vector<Math::Vector3f> normals, binormals, tangents;
    std::vector<MathPrim::PackedColour> colours0, colours1;
    std::vector<Math::Vector2f> texCoords[TexCoordSetCount];
};

/// Raw geometry as a mesh. On first use it builds a TriangleMesh and lets that do the work, so the arrays
/// must be complete by then. When none can be built it shows nothing and is never hit.
class RawTriangleMesh : public Mesh, public RawGeometry
{
public:
    RawTriangleMesh();

    /// The copy builds a mesh of its own.
    RawTriangleMesh(const RawTriangleMesh& other);
    ~RawTriangleMesh() override;

    /// Builds it when that has not been tried yet. Null when it can't be built.
    TriangleMesh* GetBuiltMesh();
    bool IsBuilt() const { return mBuilt != nullptr; }

    Math::Matrix43f GetBoneMatrix(uint32_t bone) const; // the identity out of range

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars) override;

    bool Prepare() override;
    bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout) override;
    bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose) override;

    uint32_t GetBoneCount() const override { return uint32_t(bones.size()); }
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;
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
    bool GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                           std::vector<Math::Vector3f>& posed, bool run) override;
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
    std::unique_ptr<TriangleMesh> mBuilt;
    bool mNeedsBuild = true;
};
}
