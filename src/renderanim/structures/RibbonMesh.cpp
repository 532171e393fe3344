/*
 * Keeps a ribbon's vertices and indices and draws them through instances that each own a full copy
 * of both buffers. SetGeometry has to come before CreateInstance, because an instance copies the
 * buffers once, in its constructor, and does not follow later changes of the mesh. The copy gets
 * an extra cut component and fixed damage coordinates, while the ribbon's own damage coordinates
 * stay readable from the mesh. UpdateInstance and Render pass over an instance of another type or
 * one whose hasGeometry is false.
 */
#include "renderanim/structures/RibbonMesh.h"

#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
std::string NameRibbonCopy(const sp::Object& original)
{
    return std::string("RibbonMeshInstance:") + original.GetName();
}
}

// Starts with one placeholder vertex and an index set created without a count, so that the
// getters, which dereference both pointers, work before SetGeometry. The texture coordinates are
// declared but not written.
RibbonMesh::RibbonMesh()
    : mIndices(std::make_unique<sp::IndexSet>()), mVertices(std::make_unique<sp::VertexSet>())
{
    const std::pair<sp::VertexComponent, Math::Vector3f> vectors[] = {{sp::ComponentPosition, {0, 0, 0}},
                                                                      {sp::ComponentNormal, {1, 0, 0}},
                                                                      {sp::ComponentTangent, {0, 1, 0}},
                                                                      {sp::ComponentBinormal, {0, 0, 1}},
                                                                      {DamageComponent, {0, 0, 0}}};
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
    list.Add(SecondTexCoordComponent, sp::TypeFloat2);
    for (const auto& [component, value] : vectors)
    {
        list.Add(component, sp::TypeFloat3);
    }
    mIndices->Create(sp::UsageStatic);
    mVertices->Create(list, sp::UsageStatic, 1);
    for (const auto& [component, value] : vectors)
    {
        mVertices->WriteArray(component, &value, 0, 1);
    }
}

void RibbonMesh::SetGeometry(std::unique_ptr<sp::VertexSet> vertices, std::unique_ptr<sp::IndexSet> indices)
{
    mVertices = std::move(vertices);
    mIndices = std::move(indices);
    // Sized by the new vertex set, so the buffers must be moved in first. Entries that the view
    // does not reach keep their initial value.
    mDamageCoords.assign(size_t(mVertices->GetVertexCount()), {});
    const VertexView<const Math::Vector3f> damage(*mVertices, DamageComponent);
    for (uint32_t i = 0; i < damage.size(); ++i)
    {
        mDamageCoords[i] = damage[i];
    }
}

std::unique_ptr<MeshInstance> RibbonMesh::CreateInstance(uint32_t partIndex, const MeshInstance*)
{
    return std::make_unique<RibbonMeshInstance>(*this, partIndex);
}

void RibbonMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    if (const auto* own = dynamic_cast<RibbonMeshInstance*>(&instance); own && own->hasGeometry)
    {
        FillParameters(context, instance);
    }
}

void RibbonMesh::Render(MeshInstance& instance)
{
    if (auto* own = dynamic_cast<RibbonMeshInstance*>(&instance); own && own->hasGeometry)
    {
        Draw(own->vertices, own->indices, instance);
    }
}

void RibbonMesh::GetMemoryStats(MemoryStats& stats) const
{
    StructureMesh::GetMemoryStats(stats);
    stats.vertexSets.insert(mVertices.get());
    stats.indexSets.insert(mIndices.get());
    // Assigned, not added: this replaces whatever the base put into bytes, and sizeof already
    // covers the base part.
    stats.bytes = sizeof(RibbonMesh) + mSubstanceName.size() + 1 + CountBytes(mDamageCoords);
}

RibbonMeshInstance::RibbonMeshInstance(RibbonMesh& ribbon, uint32_t partIndex)
    : MeshInstance(ribbon, partIndex)
{
    const sp::VertexSet& source = ribbon.GetVertexSet();
    const int indexCount = ribbon.GetIndexSet().GetCount(), vertexCount = source.GetVertexCount();
    sp::VertexSet::ComponentList list = source.GetComponentList();
    list.Add(CutComponent, sp::TypeFloat2);
    // If either buffer can't be created, hasGeometry stays false and the instance is neither
    // updated nor drawn.
    if (!indices.Create(sp::UsageStatic, indexCount) || !vertices.Create(list, sp::UsageStatic, vertexCount))
    {
        return;
    }
    hasGeometry = indexCount > 0;
    indices.SetName(NameRibbonCopy(ribbon.GetIndexSet()).c_str());
    vertices.SetName(NameRibbonCopy(source).c_str());

    std::vector<uint16_t> all(size_t(indexCount), 0);
    ribbon.GetIndexSet().GetIndecies(0, indexCount, all.data());
    indices.SetIndecies(0, indexCount, all.data());

    // One scratch array serves all components in turn. A component that the source can't deliver
    // is skipped, and the cut component is left unwritten.
    std::vector<Math::Vector4f> elements(size_t(vertexCount), Math::Vector4f{}); // no type is larger
    for (int i = 0; i < sp::ComponentCount; ++i)
    {
        const auto component = sp::VertexComponent(i);
        if (component != CutComponent && source.ReadArray(component, 0, vertexCount, elements.data()))
        {
            vertices.WriteArray(component, elements.data(), 0, vertexCount);
        }
    }
    const VertexView<Math::Vector3f> damage(vertices, DamageComponent);
    // Overwrites the damage coordinates just copied from the source, so this has to follow the
    // copy loop. A ribbon without indices is left alone.
    for (uint32_t i = 0; hasGeometry && i < damage.size(); ++i)
    {
        damage[i] = {-1, -1, 1};
    }
}

void RibbonMeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(RibbonMeshInstance);
    stats.owner = this;
    stats.vertexSets.insert(&vertices);
    stats.indexSets.insert(&indices);
}
}
