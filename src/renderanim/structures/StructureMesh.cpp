#include "renderanim/structures/StructureMesh.h"

#include <cfloat>

#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "renderanim/Material.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/ScarTarget.h"

namespace ra
{
namespace
{
}

const StructureKeys& StructureKeys::Get()
{
    static const StructureKeys keys;
    return keys;
}

uint32_t GetRibbonSetting()
{
    return SystemConfig::IsInitialized() ? SystemConfig::GetSetting(StructureKeys::Get().ribbons) : 1;
}

bool WriteIdentity(Dictionary::Key member, RunTimeStruct::Buffer& buffer)
{
    return RunTimeStruct::Write({member, 1, RunTimeStruct::GetTypeInfo_Math_Matrix43f()}, buffer,
                                Math::Identity43);
}

void BoxUnion::Add(const MathPrim::OBBf& box)
{
    mBox = std::exchange(mHasBox, true) ? MergeBoxes(mBox, box) : box;
}

void BoxUnion::Add(const BoundVolume& volume)
{
    if (volume.IsValid())
    {
        Add(volume.GetOBB());
    }
}

bool BoxUnion::Get(MathPrim::OBBf& box) const
{
    if (mHasBox)
    {
        box = mBox;
    }
    return mHasBox;
}

bool NearestPoint::Offer(const Math::Vector3f& point)
{
    const float distance = Math::LengthSquared(point - mOrigin);
    if (!(distance < mBest))
    {
        return false;
    }
    mBest = distance;
    mResult = point;
    return true;
}

bool NearestPoint::IsFound() const
{
    return mBest < FLT_MAX;
}

bool TouchVolume(const BoundVolume& volume, const MathPrim::Spheref& sphere, Math::Vector3f& contact)
{
    if (!volume.Intersect(sphere))
    {
        return false;
    }
    contact = FindNearestPointOfBox(volume.GetOBB(), sphere.centre);
    return true;
}

void DrawDebugBox(const MathPrim::OBBf& box, const Math::Matrix43f& world, MathPrim::PackedColour colour)
{
    DebugRender::Draw(DebugRender::MakeCube(box, world, colour), DebugRender::GlobalFrame);
}

void StructureMesh::SetMaterial(uint32_t index, Material* replacement)
{
    if (index == 0)
    {
        material = replacement;
    }
}

bool StructureMesh::IntersectSphere(const MeshPoseContext&, const Math::Matrix43f&, MeshInstance&,
                                    const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                                    Dictionary::Key*)
{
    return TouchVolume(bounds, sphere, contact);
}

bool StructureMesh::IntersectRay(const MeshPoseContext&, const Math::Matrix43f&, MeshInstance&,
                                 const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key*, bool)
{
    return bounds.Intersect(ray, hit);
}

bool StructureMesh::GetPosedBounds(const MeshPoseContext&, const MeshInstance*, MathPrim::OBBf& box)
{
    BoxUnion own;
    own.Add(bounds);
    return own.Get(box);
}

void StructureMesh::DebugDraw(const MeshPoseContext&, MeshInstance&, const Math::Matrix43f& world)
{
    DrawDebugBox(bounds.GetOBB(), world, 0xFFFF0000);
}

void StructureMesh::GetMemoryStats(MemoryStats& stats) const
{
    Mesh::GetMemoryStats(stats);
    if (material)
    {
        material->CollectTextures(stats.sharedTextures, stats.hiddenTextures);
    }
}

sp::DrawItem* StructureMesh::BeginDraw(sp::VertexSet& vertices, sp::IndexSet* indices,
                                       const MeshInstance& instance) const
{
    sp::Device* device = sp::Device::Instance();
    if (!device || !material)
    {
        return nullptr;
    }
    sp::DrawItem& item = device->AcquireDrawItem();
    item.Setup(&vertices, indices, &material->GetShader(), instance.GetBuffer(), int(GetBoneCount()), 0,
               sp::DrawTriangles);
    return &item;
}

void StructureMesh::Draw(sp::VertexSet& vertices, sp::IndexSet& indices, MeshInstance& instance) const
{
    sp::Device* device = sp::Device::Instance();
    if (device && material)
    {
        sp::DrawItem& item = device->AcquireDrawItem();
        instance.SetUpDraw(item, &vertices, &indices, &material->GetShader());
        SubmitWithLights(item);
    }
}

void StructureMesh::DrawScars(sp::VertexSet& vertices, sp::IndexSet& indices, const MeshInstance& instance,
                              const ScarPass& scars) const
{
    if (sp::DrawItem* item = BeginDraw(vertices, &indices, instance))
    {
        item->SetStream(&scars.stream);
        scars.copier.Copy(scars.parameters, item->GetParameterBuffer());
        SubmitWithLights(*item);
    }
}

bool StructureMesh::ReadBack(sp::VertexSet& vertices, const MeshInstance& instance,
                             std::vector<Math::Vector3f>& positions) const
{
    const int count = vertices.GetVertexCount();
    positions.resize(std::max(positions.size(), size_t(count)));
    sp::DrawItem* item = BeginDraw(vertices, nullptr, instance);
    return item && sp::Device::Instance()->SubmitDrawItemRanges(*item, positions.data(), count);
}

bool StructureMesh::ReadBack(sp::VertexSet& vertices, const MeshInstance& instance,
                             sp::VertexSet& target) const
{
    sp::DrawItem* item = BeginDraw(vertices, nullptr, instance);
    return item && sp::Device::Instance()->SubmitDrawItemTo(*item, target);
}

void StructureMesh::FillParameters(const MeshPoseContext& context, MeshInstance& instance) const
{
    if (material)
    {
        const bool isNew = !instance.HasBuffer();
        material->PrepareShaderBuffer(int(GetBoneCount()), instance.GetBuffer());
        material->FillParameterBuffer(context.pose, instance.GetBuffer(), isNew || context.hasNewMaterials);
    }
}
}
