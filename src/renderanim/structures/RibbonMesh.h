#pragma once

#include <string>

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "renderanim/structures/StructureMesh.h"

namespace ra
{
/// A ribbon outside any building. It is never damaged.
class RibbonMesh : public StructureMesh
{
public:
    RibbonMesh();

    /// Both not null; the indices lie inside the vertices.
    void SetGeometry(std::unique_ptr<sp::VertexSet> vertices, std::unique_ptr<sp::IndexSet> indices);
    const sp::VertexSet& GetVertexSet() const { return *mVertices; }
    const sp::IndexSet& GetIndexSet() const { return *mIndices; }
    std::span<const Math::Vector3f> GetDamageCoords() const { return mDamageCoords; }

    const std::string& GetSubstanceName() const { return mSubstanceName; }
    void SetSubstanceName(std::string name) { mSubstanceName = std::move(name); }

    std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) override;
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void Render(MeshInstance& instance) override;
    void GetMemoryStats(MemoryStats& stats) const override;

private:
    std::string mSubstanceName;
    std::vector<Math::Vector3f> mDamageCoords;
    std::unique_ptr<sp::IndexSet> mIndices;
    std::unique_ptr<sp::VertexSet> mVertices;
};

/// A copy of the ribbon's buffers with the damage coordinates of what is intact.
class RibbonMeshInstance : public MeshInstance
{
public:
    RibbonMeshInstance(RibbonMesh& ribbon, uint32_t partIndex);

    void GetMemoryStats(MemoryStats& stats) const override;

    bool hasGeometry = false;
    sp::IndexSet indices;
    sp::VertexSet vertices;
};
}
