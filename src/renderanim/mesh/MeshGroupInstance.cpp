#include "renderanim/mesh/MeshGroupInstance.h"

#include <algorithm>

#include "kits/calc/Prefetch.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshGroup.h"

namespace ra
{
MeshGroupInstance::MeshGroupInstance(MeshGroup& group, uint32_t firstPart, const MeshInstance* source)
    : MeshInstance(group, firstPart)
{
    if (source && &source->GetMesh() != &group)
    {
        return;
    }
    const auto* original = static_cast<const MeshGroupInstance*>(source);
    uint32_t part = firstPart;
    mChildren.resize(group.GetSubMeshCount());
    for (uint32_t i = 0; i < mChildren.size(); ++i)
    {
        Mesh& mesh = *group.GetSubMesh(i).mesh;
        const bool hasOriginal = original && i < original->mChildren.size();
        mChildren[i].instance =
            mesh.CreateInstance(part, hasOriginal ? original->mChildren[i].instance.get() : nullptr);
        part += group.IsRoot() ? mesh.GetPartCount() : 0;
    }
}

void MeshGroupInstance::Invalidate()
{
    for (Child& child : mChildren)
    {
        child.instance->Invalidate();
    }
}

void MeshGroupInstance::TakeDamageOf(const MeshInstance& old)
{
    const auto* group = dynamic_cast<const MeshGroupInstance*>(&old);
    for (size_t i = 0; group && i < std::min(mChildren.size(), group->mChildren.size()); ++i)
    {
        mChildren[i].instance->TakeDamageOf(*group->mChildren[i].instance);
    }
}

void MeshGroupInstance::FetchForDraw(int drawsBefore) const
{
    if (drawsBefore == 3)
    {
        return Prefetch(mChildren.data(), mChildren.size() * sizeof(Child));
    }
    for (const Child& child : mChildren)
    {
        if (child.isVisible && drawsBefore == 2)
        {
            Prefetch(child.instance.get(), sizeof(MeshInstance));
        }
        else if (child.isVisible)
        {
            child.instance->FetchForDraw(drawsBefore);
        }
    }
}

void MeshGroupInstance::Accept(MeshInstanceVisitor& visitor)
{
    for (Child& child : mChildren)
    {
        child.instance->Accept(visitor);
    }
    visitor.Visit(*this);
}

void MeshGroupInstance::AcceptForChange(MeshInstanceVisitor& visitor)
{
    for (Child& child : mChildren)
    {
        child.instance->AcceptForChange(visitor);
    }
    visitor.Visit(*this);
}

void MeshGroupInstance::GetMemoryStats(MemoryStats& stats) const
{
    constexpr size_t ownBytes = 32, childBytes = 68; // as the reports have always counted them
    stats.bytes = ownBytes + GetBuffer().GetSize() + childBytes * mChildren.size();
    stats.owner = this;
}
}
