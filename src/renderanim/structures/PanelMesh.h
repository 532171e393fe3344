#pragma once

#include "renderanim/structures/DamagePieces.h"
#include "renderanim/structures/StructureMesh.h"

namespace ra
{
/// The triangles of a panel or a ribbon. All lists of vertices are as long as that of the positions; the two
/// of the blend data may be empty.
struct PieceGeometry
{
    size_t GetBytes() const;

    std::vector<uint16_t> indices;
    std::vector<Math::Vector3f> positions, normals, tangents, binormals;
    std::vector<Math::Vector2f> secondTexCoords;
    std::vector<Math::Vector3f> damageCoords; // u and v in the unit square; a cube's face, negative for none
    std::vector<uint32_t> blendIndices, blendWeights;
};

/// One piece of a building's wall that breaks as a whole. Its group draws it.
class PanelMesh : public StructureMesh, public PieceGeometry
{
public:
    PanelMesh();
    ~PanelMesh() override;

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    bool BuildSplashSeeds(float density) override;

    /// Only of an intact panel, and in the panel's own space.
    float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                         const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) override;
    void GetMemoryStats(MemoryStats& stats) const override;

    std::vector<Math::Vector3f> texCoords;

    // Kept for the file. Never null.
    std::unique_ptr<sp::VertexSet> vertexSet;
    std::unique_ptr<sp::IndexSet> indexSet;

private:
    std::vector<SplashSeed> mSplashSeeds;
    float mSplashArea = 0;
};

class PanelMeshInstance : public MeshInstance
{
public:
    /// With the state of the source, which may be null.
    PanelMeshInstance(PanelMesh& mesh, uint32_t partIndex, const PanelMeshInstance* source);

    uint32_t GetVariation() const { return mVariation; }
    uint32_t GetState() const { return mState; }
    uint32_t GetDirections() const { return mDirections; }
    const DamagePieces& GetPieces() const { return mPieces; }

    void GetMemoryStats(MemoryStats& stats) const override;

private:
    friend class PanelMeshGroup;

    void SetState(uint32_t variation, uint32_t state, uint32_t directions);

    uint32_t mVariation = 0, mState = PanelIntact, mDirections = 0;
    DamagePieces mPieces;
};
}
