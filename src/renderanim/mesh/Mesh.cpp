#include "renderanim/mesh/Mesh.h"

#include <algorithm>
#include <cstring>

#include "kits/calc/BitArray.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Prefetch.h"
#include "kits/draw/Device.h"
#include "renderanim/Material.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/ScarTarget.h"

namespace ra
{
MeshInstance::~MeshInstance() = default;

bool MeshInstance::IsVisible(const MeshPoseContext& context) const
{
    return context.visibleParts.Get(mPartIndex);
}

void MeshInstance::FetchForDraw(int drawsBefore) const
{
    constexpr size_t mostBytes = 1024; // bones lie behind
    if (drawsBefore == 1)
    {
        Prefetch(mBuffer.GetMemberPtr(0), std::min(size_t(mBuffer.GetSize()), mostBytes));
    }
}

void MeshInstance::SetUpDraw(sp::DrawItem& item, sp::VertexSet* vertices, sp::IndexSet* indices,
                             sp::Shader* shader)
{
    item.SetupInPlace(vertices, indices, shader, mBuffer, mDrawMemory, sp::DrawTriangles);
}

void MeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(MeshInstance) + mBuffer.GetSize();
    stats.owner = this;
}

void Mesh::PrepareShaders()
{
    if (Material* material = GetMaterial(0))
    {
        material->GetShader().PrepareForBones(int(GetBoneCount()));
    }
}

void Mesh::UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible)
{
    visible = instance.IsVisible(context);
    if (!visible)
    {
        instance.GetBuffer().Reset(); // no draw still reads it
    }
    else if (const Material* material = GetMaterial(0))
    {
        material->PrepareShaderBuffer(int(GetBoneCount()), instance.GetBuffer());
    }
}

bool Mesh::BuildPoseLayout(uint32_t, RunTimeStruct::Layout& layout)
{
    bool isComplete = true;
    for (uint32_t bone = 0; bone < GetBoneCount(); ++bone)
    {
        isComplete &=
            AddPoseMember(layout, GetBoneChannel(bone), RunTimeStruct::GetTypeInfo_Math_Matrix43f());
    }
    for (uint32_t i = 0; i < GetMaterialCount(); ++i)
    {
        if (const Material* material = GetMaterial(i))
        {
            material->AddChannelMembers(layout);
        }
    }
    return isComplete;
}

bool Mesh::InitPoseBuffer(uint32_t, RunTimeStruct::Buffer& pose)
{
    for (uint32_t i = 0; i < GetMaterialCount(); ++i)
    {
        if (const Material* material = GetMaterial(i))
        {
            material->WriteChannelDefaults(pose);
        }
    }
    return true;
}

void Mesh::CreateScarInstance(ScarReceiver& record, const ScarHit& hit, const ScarTarget& target)
{
    record.AddScarInstance(hit, target);
}

void Mesh::GetMemoryStats(MemoryStats& stats) const
{
    stats.name = GetName() ? GetName() : "";
    stats.bytes = sizeof(Mesh) + stats.name.size() + 1 +
                  sizeof(CustomAttributes::Entry) * GetCustomAttributes().GetEntries().size();
}

bool Mesh::RefusesScars() const
{
    static const Dictionary::Key noScarring = KeyOf("noscarring");
    bool refuses = false;
    GetCustomAttributes().GetBool(noScarring, refuses);
    return refuses;
}

bool AddPoseMember(RunTimeStruct::Layout& layout, Dictionary::Key key, const RunTimeStruct::TypeInfo* type)
{
    if (const RunTimeStruct::Layout::Member* member = layout.FindMember(key))
    {
        return member->type == type;
    }
    return key && layout.AddMember(key, type);
}

const Math::Matrix43f* FindPosedMatrix(const RunTimeStruct::Buffer& pose, Dictionary::Key channel)
{
    return static_cast<const Math::Matrix43f*>(
        pose.GetVoidPtr({channel, 1, RunTimeStruct::GetTypeInfo_Math_Matrix43f()}));
}

MathPrim::OBBf MergeBoxes(const MathPrim::OBBf& a, const MathPrim::OBBf& b)
{
    MathPrim::BoundingBox both = MathPrim::BoundingBox::FromObb(a);
    both.Merge(MathPrim::BoundingBox::FromObb(b));
    return OBB::FromMinMax(both.min, both.max);
}
}
