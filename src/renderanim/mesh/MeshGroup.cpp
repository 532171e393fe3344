#include "renderanim/mesh/MeshGroup.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshGroupInstance.h"
#include "renderanim/mesh/ScarTarget.h"

namespace ra
{
namespace
{

using GroupChild = MeshGroupInstance::Child;

const std::vector<GroupChild>& GetGroupChildren(const MeshInstance& instance)
{
    Assert(typeid(instance) == typeid(MeshGroupInstance));
    return static_cast<const MeshGroupInstance&>(instance).GetChildren();
}

std::vector<GroupChild>& GetGroupChildren(MeshInstance& instance)
{
    Assert(typeid(instance) == typeid(MeshGroupInstance));
    return static_cast<MeshGroupInstance&>(instance).GetChildren();
}

/// Calls back with each sub-mesh that the instance shows, and its child.
template<class Instance, class F> void ForEachShown(const MeshGroup& group, Instance& instance, F callback)
{
    auto& children = GetGroupChildren(instance);
    for (uint32_t i = 0; i < children.size(); ++i)
    {
        if (children[i].isVisible)
        {
            callback(group.GetSubMesh(i), children[i]);
        }
    }
}

/// Keeps the nearest of the points that the sub-meshes report.
class NearestContact
{
public:
    NearestContact(const Math::Vector3f& origin, Math::Vector3f& point, Dictionary::Key* bone)
        : mOrigin(origin), mPoint(point), mBone(bone)
    {}

    void Offer(const Math::Vector3f& point, Dictionary::Key bone)
    {
        const float distance = Math::LengthSquared(point - mOrigin);
        if (distance < mBest)
        {
            mBest = distance;
            mPoint = point;
            if (mBone)
            {
                *mBone = bone;
            }
        }
    }

    bool IsFound() const { return mBest != FLT_MAX; }

private:
    Math::Vector3f mOrigin;
    Math::Vector3f& mPoint;
    Dictionary::Key* mBone;
    float mBest = FLT_MAX;
};
}

Math::Matrix43f MeshGroup::SubMesh::GetPosedAttachment(const RunTimeStruct::Buffer& pose) const
{
    const Math::Matrix43f* posed = FindPosedMatrix(pose, bone.channel);
    return posed ? offset * *posed : offset;
}

bool MeshGroup::AddSubMesh(const SubMeshDescription& description)
{
    if (!description.mesh || FindSubMesh(description.name))
    {
        return false;
    }
    mSubMeshes.push_back({description, Matrix43::InvertAffine(description.transform)});
    mIsDirty = true;
    return true;
}

const MeshGroup::SubMesh& MeshGroup::GetSubMesh(uint32_t index) const
{
    static const SubMesh none;
    return index < mSubMeshes.size() ? mSubMeshes[index] : none;
}

const MeshGroup::SubMesh* MeshGroup::FindSubMesh(std::string_view name) const
{
    const auto found = std::ranges::find(mSubMeshes, name, &SubMesh::name);
    return found == mSubMeshes.end() ? nullptr : &*found;
}

// Bones and materials ---------------------------------------------------------------------------------------

void MeshGroup::Rebuild() const
{
    if (!std::exchange(mIsDirty, false))
    {
        return;
    }
    mBones.clear();
    mMaterials.clear();
    std::vector<Dictionary::Key> names; // beside mBones
    for (uint32_t i = 0; i < mSubMeshes.size(); ++i)
    {
        const Mesh& mesh = *mSubMeshes[i].mesh;
        for (uint32_t bone = 0; bone < mesh.GetBoneCount(); ++bone)
        {
            const auto entry = size_t(std::ranges::find(names, mesh.GetBoneName(bone)) - names.begin());
            if (entry == names.size())
            {
                names.push_back(mesh.GetBoneName(bone));
                mBones.emplace_back();
            }
            mBones[entry].push_back({i, bone});
        }
        for (uint32_t index = 0; index < mesh.GetMaterialCount(); ++index)
        {
            Material* material = mesh.GetMaterial(index);
            if (material && std::ranges::find(mMaterials, material) == mMaterials.end())
            {
                mMaterials.push_back(material);
            }
        }
    }
}

uint32_t MeshGroup::GetBoneCount() const
{
    Rebuild();
    return uint32_t(mBones.size());
}

Dictionary::Key MeshGroup::GetBoneName(uint32_t bone) const
{
    if (bone >= GetBoneCount())
    {
        return Dictionary::Key::INVALID;
    }
    const BoneUse& first = mBones[bone].front();
    return mSubMeshes[first.subMesh].mesh->GetBoneName(first.bone);
}

Dictionary::Key MeshGroup::GetBoneChannel(uint32_t bone) const
{
    if (bone >= GetBoneCount())
    {
        return Dictionary::Key::INVALID;
    }
    const BoneUse& first = mBones[bone].front();
    return mSubMeshes[first.subMesh].mesh->GetBoneChannel(first.bone);
}

uint32_t MeshGroup::GetMaterialCount() const
{
    Rebuild();
    return uint32_t(mMaterials.size());
}

Material* MeshGroup::GetMaterial(uint32_t index) const
{
    return index < GetMaterialCount() ? mMaterials[index] : nullptr;
}

// Parts and the pose ----------------------------------------------------------------------------------------

const MeshGroup::SubMesh& MeshGroup::RoutePart(uint32_t& part) const
{
    for (const SubMesh& subMesh : mSubMeshes)
    {
        const uint32_t count = subMesh.mesh->GetPartCount();
        if (part < count)
        {
            return subMesh;
        }
        part -= count;
    }
    dbFatal(__FILE__, __LINE__, "Invalid sub-mesh index");
}

uint32_t MeshGroup::GetPartCount() const
{
    if (!mIsRoot)
    {
        return 1;
    }
    uint32_t count = 0;
    for (const SubMesh& subMesh : mSubMeshes)
    {
        count += subMesh.mesh->GetPartCount();
    }
    return count;
}

const char* MeshGroup::GetPartName(uint32_t part) const
{
    if (!mIsRoot)
    {
        return GetName();
    }
    const SubMesh& subMesh = RoutePart(part);
    return subMesh.mesh->GetPartName(part);
}

bool MeshGroup::Prepare()
{
    bool isPrepared = true;
    for (const SubMesh& subMesh : mSubMeshes)
    {
        isPrepared &= subMesh.mesh->Prepare();
    }
    return isPrepared;
}

void MeshGroup::PrepareShaders()
{
    for (const SubMesh& subMesh : mSubMeshes)
    {
        subMesh.mesh->PrepareShaders();
    }
}

bool MeshGroup::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    const auto addBone = [&](const SubMesh& subMesh) {
        if (subMesh.IsAttached())
        {
            AddPoseMember(layout, subMesh.bone.channel, RunTimeStruct::GetTypeInfo_Math_Matrix43f());
        }
    };
    if (mIsRoot)
    {
        const SubMesh& subMesh = RoutePart(part);
        addBone(subMesh);
        return subMesh.mesh->BuildPoseLayout(part, layout);
    }

    bool isComplete = true;
    for (const SubMesh& subMesh : mSubMeshes)
    {
        addBone(subMesh);
        for (uint32_t i = 0; i < subMesh.mesh->GetPartCount(); ++i)
        {
            isComplete &= subMesh.mesh->BuildPoseLayout(i, layout);
        }
    }
    return isComplete;
}

bool MeshGroup::InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose)
{
    if (mIsRoot)
    {
        const SubMesh& subMesh = RoutePart(part);
        return subMesh.mesh->InitPoseBuffer(part, pose);
    }

    bool isComplete = true;
    for (const SubMesh& subMesh : mSubMeshes)
    {
        for (uint32_t i = 0; i < subMesh.mesh->GetPartCount(); ++i)
        {
            isComplete &= subMesh.mesh->InitPoseBuffer(i, pose);
        }
    }
    return isComplete;
}

// Instances -------------------------------------------------------------------------------------------------

std::unique_ptr<MeshInstance> MeshGroup::CreateInstance(uint32_t partIndex, const MeshInstance* source)
{
    return std::make_unique<MeshGroupInstance>(*this, partIndex, source);
}

void MeshGroup::UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible)
{
    visible = !mIsRoot && instance.IsVisible(context);
    std::vector<GroupChild>& children = GetGroupChildren(instance);
    for (size_t i = 0; i < children.size(); ++i)
    {
        mSubMeshes[i].mesh->UpdateVisibility(context, *children[i].instance, children[i].isVisible);
        visible |= mIsRoot && children[i].isVisible;
    }
}

void MeshGroup::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        if (subMesh.IsAttached())
        {
            child.transform = subMesh.GetPosedAttachment(context.pose);
            child.instance->SetPlacement(child.transform * instance.GetPlacement());
        }
        else
        {
            child.instance->SetPlacement(instance.GetPlacement());
        }
        subMesh.mesh->UpdateInstance(context, *child.instance);
    });
}

void MeshGroup::Render(MeshInstance& instance)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        if (!subMesh.IsAttached())
        {
            subMesh.mesh->Render(*child.instance);
            return;
        }
        const sp::TransformScope place(*device, sp::WorldTransform);
        device->MulTransform(sp::WorldTransform, Matrix4::FromMatrix43(child.transform));
        subMesh.mesh->Render(*child.instance);
    });
}

// Queries ---------------------------------------------------------------------------------------------------

bool MeshGroup::IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                MeshInstance& instance, const MathPrim::Spheref& sphere,
                                Math::Vector3f& contact, Dictionary::Key* bone)
{
    NearestContact nearest(sphere.centre, contact, bone);
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        const Math::Matrix43f place = child.transform * transform;
        const MathPrim::Spheref carried{
            MathPrim::TransformPoint(sphere.centre, Matrix43::InvertAffine(place)), sphere.radius};
        Math::Vector3f point;
        Dictionary::Key name = subMesh.bone.name; // unless the mesh has bones of its own
        if (subMesh.mesh->IntersectSphere(context, Math::Identity43, *child.instance, carried, point, &name))
        {
            nearest.Offer(MathPrim::TransformPoint(point, place), name);
        }
    });
    return nearest.IsFound();
}

bool MeshGroup::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                             MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                             Dictionary::Key* bone, bool perTriangle)
{
    NearestContact nearest(ray.origin, hit, bone);
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        const Math::Matrix43f place = child.transform * transform;
        const Math::Matrix43f inverse = Matrix43::InvertAffine(place);
        const MathPrim::Rayf carried{MathPrim::TransformPoint(ray.origin, inverse),
                                     MathPrim::RotateVector(ray.direction, inverse)};
        Math::Vector3f point;
        Dictionary::Key name = subMesh.bone.name; // unless the mesh has bones of its own
        if (subMesh.mesh->IntersectRay(context, Math::Identity43, *child.instance, carried, point, &name,
                                       perTriangle))
        {
            nearest.Offer(MathPrim::TransformPoint(point, place), name);
        }
    });
    return nearest.IsFound();
}

bool MeshGroup::GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                               MathPrim::OBBf& box)
{
    bool hasBox = false;
    const auto add = [&](const SubMesh& subMesh, const MeshInstance* child) {
        MathPrim::OBBf own;
        if (!subMesh.mesh->GetPosedBounds(context, child, own))
        {
            return;
        }
        if (subMesh.IsAttached())
        {
            OBB::Transform(own, subMesh.GetPosedAttachment(context.pose));
        }
        box = hasBox ? MergeBoxes(box, own) : own;
        hasBox = true;
    };

    if (instance)
    {
        ForEachShown(*this, *instance, [&](const SubMesh& subMesh, const GroupChild& child) {
            add(subMesh, child.instance.get());
        });
        return hasBox;
    }
    for (const SubMesh& subMesh : mSubMeshes)
    {
        add(subMesh, nullptr);
    }
    return hasBox;
}

void MeshGroup::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                          const Math::Matrix43f& world)
{
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        subMesh.mesh->DebugDraw(context, *child.instance,
                                subMesh.IsAttached() ? subMesh.GetPosedAttachment(context.pose) * world
                                                     : world);
    });
}

// Scars and rain --------------------------------------------------------------------------------------------

void MeshGroup::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                   std::vector<ScarTarget>& targets)
{
    if (RefusesScars())
    {
        return;
    }
    ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
        const size_t first = targets.size();
        subMesh.mesh->CollectScarTargets(context, *child.instance, targets);
        if (!subMesh.IsAttached())
        {
            return;
        }
        const Math::Matrix43f attachment = subMesh.GetPosedAttachment(context.pose);
        for (size_t i = first; i < targets.size(); ++i)
        {
            for (Math::Vector3f& position : targets[i].positions)
            {
                position = MathPrim::TransformPoint(position, attachment);
            }
        }
    });
}

bool MeshGroup::CreateScarData(const MeshPoseContext& context, MeshInstance& instance, ScarReceiver& record)
{
    bool isComplete = true;
    if (!RefusesScars())
    {
        ForEachShown(*this, instance, [&](const SubMesh& subMesh, GroupChild& child) {
            isComplete &= subMesh.mesh->CreateScarData(context, *child.instance, record);
        });
    }
    return isComplete;
}

bool MeshGroup::BuildSplashSeeds(float density)
{
    bool hasSeeds = false;
    for (const SubMesh& subMesh : mSubMeshes)
    {
        hasSeeds |= subMesh.mesh->BuildSplashSeeds(density);
    }
    return hasSeeds;
}

float MeshGroup::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    float area = 0;
    if (!instance)
    {
        // unposed, every sub-mesh lies where it was modelled
        for (const SubMesh& subMesh : mSubMeshes)
        {
            area += subMesh.mesh->GetSplashSeeds(context, nullptr, world, seeds);
        }
        return area;
    }
    ForEachShown(*this, *instance, [&](const SubMesh& subMesh, const GroupChild& child) {
        if (child.instance->IsVisible(context))
        {
            area += subMesh.mesh->GetSplashSeeds(
                context, child.instance.get(),
                subMesh.IsAttached() ? subMesh.GetPosedAttachment(context.pose) * world : world, seeds);
        }
    });
    return area;
}

// -----------------------------------------------------------------------------------------------------------

void MeshGroup::Accept(MeshVisitor& visitor)
{
    for (const SubMesh& subMesh : mSubMeshes)
    {
        subMesh.mesh->Accept(visitor);
    }
    visitor.Visit(*this);
}

void MeshGroup::AcceptForChange(MeshVisitor& visitor)
{
    for (const SubMesh& subMesh : mSubMeshes)
    {
        subMesh.mesh->AcceptForChange(visitor);
    }
    mIsDirty = true;
    visitor.Visit(*this);
}

void MeshGroup::GetMemoryStats(MemoryStats& stats) const
{
    constexpr size_t subMeshBytes = 152, listBytes = 12,
                     materialBytes = 4; // as the reports have always counted

    Mesh::GetMemoryStats(stats);
    stats.sharedTextures.clear();
    stats.hiddenTextures.clear();
    stats.bytes = sizeof(MeshGroup) + subMeshBytes * mSubMeshes.size() + materialBytes * GetMaterialCount();
    for (const std::vector<BoneUse>& uses : mBones)
    {
        stats.bytes += listBytes + sizeof(BoneUse) * uses.size();
    }
}
}
