/*
 * Implements a panel's defaults, splash seeds and memory count, and the state of its instances.
 * The seeds are built once for the mesh from its triangles and handed out only for instances that
 * are intact. An instance keeps variation, state and directions, from which SetState derives the
 * pieces to show.
 */
#include "renderanim/structures/PanelMesh.h"

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/BuildSplashSeedsUtil.h"
#include "renderanim/mesh/MeshHelpers.h"

namespace ra
{
size_t PieceGeometry::GetBytes() const
{
    return CountBytes(indices, positions, normals, tangents, binormals, secondTexCoords, damageCoords,
                      blendIndices, blendWeights);
}

// Creates valid but empty sets, with positions as the only component, so that both pointers can be
// used before anything is loaded.
PanelMesh::PanelMesh()
    : vertexSet(std::make_unique<sp::VertexSet>()), indexSet(std::make_unique<sp::IndexSet>())
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    vertexSet->Create(list, sp::UsageMemory, 0);
    indexSet->Create(sp::UsageMemory);
}

PanelMesh::~PanelMesh() = default;

std::unique_ptr<MeshInstance> PanelMesh::CreateInstance(uint32_t partIndex, const MeshInstance* source)
{
    // The cast gives null for a null source or another kind of instance, and the new one then
    // starts without a copied state.
    return std::make_unique<PanelMeshInstance>(*this, partIndex,
                                               dynamic_cast<const PanelMeshInstance*>(source));
}

bool PanelMesh::BuildSplashSeeds(float density)
{
    mSplashSeeds.clear();
    mSplashArea = 0;
    // Written as a negation so that a NaN density is refused too. The old seeds are already gone
    // by then.
    if (!(density > 0) || indices.empty() || positions.empty())
    {
        return false;
    }
    // Candidates collect outside this mesh, so the order is reset, add each triangle, then
    // generate.
    BuildSplashSeedsUtil::ResetCandidates();
    float area = 0;
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
    {
        area += AddSplashCandidate(positions[indices[i]], positions[indices[i + 1]],
                                   positions[indices[i + 2]], density);
    }
    BuildSplashSeedsUtil::BoneSplashIdxRemap noBones;
    mSplashArea = BuildSplashSeedsUtil::Generate(density, area, mSplashSeeds, noBones);
    return !mSplashSeeds.empty() && mSplashArea > 0;
}

float PanelMesh::GetSplashSeeds(const MeshPoseContext&, const MeshInstance* instance, const Math::Matrix43f&,
                                std::vector<SplashSeed>& seeds)
{
    const auto* panel = dynamic_cast<const PanelMeshInstance*>(instance);
    if (!panel || panel->GetState() != PanelIntact || mSplashSeeds.empty() || !(mSplashArea > 0))
    {
        return 0;
    }
    // Appends to what the caller has, in the mesh's own space; the world matrix is not applied.
    seeds.insert(seeds.end(), mSplashSeeds.begin(), mSplashSeeds.end());
    return mSplashArea;
}

void PanelMesh::GetMemoryStats(MemoryStats& stats) const
{
    StructureMesh::GetMemoryStats(stats);
    stats.vertexSets.insert(vertexSet.get());
    stats.indexSets.insert(indexSet.get());
    stats.bytes = sizeof(PanelMesh) + GetBytes() + CountBytes(texCoords, mSplashSeeds);
}

PanelMeshInstance::PanelMeshInstance(PanelMesh& mesh, uint32_t partIndex, const PanelMeshInstance* source)
    : MeshInstance(mesh, partIndex)
{
    if (source)
    {
        // Goes through SetState so that the pieces are derived for this instance as well.
        SetState(source->mVariation, source->mState, source->mDirections);
    }
}

void PanelMeshInstance::SetState(uint32_t variation, uint32_t state, uint32_t directions)
{
    // A variation out of range becomes 0. The pieces are derived from the corrected value, so this
    // must come first.
    mVariation = variation < VariationCount ? variation : 0;
    mState = state;
    mDirections = directions;
    mPieces = DerivePieces(state, directions, mVariation);
}

void PanelMeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(PanelMeshInstance);
    stats.owner = this;
}
}
