/*
 * Lets a model show a mesh that belongs to another one, with the bones under other names. An
 * instance wraps a child that the source mesh made, and the calls for an instance unwrap that
 * child and go on to the source. The constructor pairs each renamed bone channel with the source's
 * own. These pairs serve to translate a pose when bounds are asked for without an instance.
 */
#include "renderanim/structures/MangledMesh.h"

#include "kits/fault/Assert.h"
#include "renderanim/MemoryStats.h"

namespace ra
{
namespace
{
// The assertion backs the cast, so the type must match exactly. The child can be changed even
// through a const instance, as constness does not extend to what a pointer refers to.
// CreateInstance ensures that there is one.
MeshInstance& GetBorrowed(const MeshInstance& instance)
{
    Assert(typeid(instance) == typeid(MangledMeshInstance));
    return *static_cast<const MangledMeshInstance&>(instance).child;
}
}

void MangledMeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(MangledMeshInstance);
    stats.owner = this;
}

MangledMesh::MangledMesh(Inv::ResourceRef model, Mesh& source, std::string mangleText, std::string modelName,
                         MangledName rule)
    : mModel(std::move(model)), mSource(source), mMangleText(std::move(mangleText)),
      mModelName(std::move(modelName)), mRule(std::move(rule))
{
    const RunTimeStruct::TypeInfo* matrix = RunTimeStruct::GetTypeInfo_Math_Matrix43f();
    // Adds one entry for each bone of the source, so a bone number means the same bone in both
    // meshes.
    for (uint32_t i = 0; i < source.GetBoneCount(); ++i)
    {
        Dictionary::Key name = source.GetBoneName(i);
        // Changes the key in place, so the channel made from it below has the new name too.
        mRule.ApplyToKey(name);
        mBones.push_back({name, MakeKeyf(BoneChannelFormat, Dictionary::Instance().GetString(name))});
        mSourceLayout.AddMember(source.GetBoneChannel(i), matrix);
        // Maps one matrix from the renamed channel, where the pose of this model has it, to the
        // channel that the source reads. The layout gets the source's channel, since it describes
        // the translated pose.
        mTranslation.AddRef({mBones.back().channel, 1, matrix}, {source.GetBoneChannel(i), 1, matrix});
    }
}

std::unique_ptr<MeshInstance> MangledMesh::CreateInstance(uint32_t partIndex, const MeshInstance*)
{
    // The child starts afresh, as the instance to copy from is ignored. If the source makes no
    // child there is no wrapper either, which spares GetBorrowed a check for null.
    std::unique_ptr<MeshInstance> child = mSource.CreateInstance(partIndex, nullptr);
    return child ? std::make_unique<MangledMeshInstance>(*this, partIndex, std::move(child)) : nullptr;
}

void MangledMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    // The source sees only the child, so the placement has to be handed over before the update.
    GetBorrowed(instance).SetPlacement(instance.GetPlacement());
    mSource.UpdateInstance(context, GetBorrowed(instance));
}

void MangledMesh::UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible)
{
    mSource.UpdateVisibility(context, GetBorrowed(instance), visible);
}

void MangledMesh::Render(MeshInstance& instance)
{
    mSource.Render(GetBorrowed(instance));
}

void MangledMesh::RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars)
{
    mSource.RenderScar(context, GetBorrowed(instance), scars);
}

bool MangledMesh::BuildPoseLayout(uint32_t, RunTimeStruct::Layout& layout)
{
    return mSource.BuildPoseLayout(0, layout);
}

Dictionary::Key MangledMesh::GetBoneName(uint32_t bone) const
{
    return bone < mBones.size() ? mBones[bone].name : Dictionary::Key::INVALID;
}

Dictionary::Key MangledMesh::GetBoneChannel(uint32_t bone) const
{
    return bone < mBones.size() ? mBones[bone].channel : Dictionary::Key::INVALID;
}

bool MangledMesh::IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                  MeshInstance& instance, const MathPrim::Spheref& sphere,
                                  Math::Vector3f& contact, Dictionary::Key* bone)
{
    return mSource.IntersectSphere(context, transform, GetBorrowed(instance), sphere, contact, bone);
}

bool MangledMesh::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                               MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                               Dictionary::Key* bone, bool perTriangle)
{
    return mSource.IntersectRay(context, transform, GetBorrowed(instance), ray, hit, bone, perTriangle);
}

bool MangledMesh::GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                                 MathPrim::OBBf& box)
{
    // With an instance the context goes to the source as it is; only without one is the pose
    // translated first.
    if (instance)
    {
        return mSource.GetPosedBounds(context, &GetBorrowed(*instance), box);
    }
    RunTimeStruct::Buffer translated; // not a member: several threads may ask at once
    // The buffer needs its layout before the copy can find the members to fill.
    translated.Setup(mSourceLayout);
    mTranslation.Copy(context.pose, translated);
    // The source gets a context that describes the translated pose in its own channels, with the
    // visible parts taken over unchanged.
    return mSource.GetPosedBounds({mSourceLayout, translated, context.visibleParts}, nullptr, box);
}

void MangledMesh::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                            const Math::Matrix43f& world)
{
    mSource.DebugDraw(context, GetBorrowed(instance), world);
}

bool MangledMesh::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                    std::vector<Math::Vector3f>& positions, bool run)
{
    return mSource.GetPosedPositions(context, GetBorrowed(instance), positions, run);
}

bool MangledMesh::CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                    sp::VertexSet& target, bool unposed)
{
    return mSource.CopyPosedVertices(context, GetBorrowed(instance), target, unposed);
}

void MangledMesh::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                     std::vector<ScarTarget>& targets)
{
    mSource.CollectScarTargets(context, GetBorrowed(instance), targets);
}

void MangledMesh::CreateScarInstance(ScarReceiver& record, const ScarHit& hit, const ScarTarget& target)
{
    // There is no instance to unwrap here, so the arguments pass through as they are.
    mSource.CreateScarInstance(record, hit, target);
}

bool MangledMesh::CreateScarData(const MeshPoseContext& context, MeshInstance& instance, ScarReceiver& record)
{
    return mSource.CreateScarData(context, GetBorrowed(instance), record);
}

float MangledMesh::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                  const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    // The instance may be null, and the test must come first because GetBorrowed takes a
    // reference.
    return mSource.GetSplashSeeds(context, instance ? &GetBorrowed(*instance) : nullptr, world, seeds);
}

void MangledMesh::Accept(MeshVisitor& visitor)
{
    mSource.Accept(visitor);
    visitor.Visit(*this);
}

void MangledMesh::AcceptForChange(MeshVisitor& visitor)
{
    // The source is the lender's own mesh and not a copy, so whatever the visitor changes there
    // also shows wherever else that mesh is used.
    mSource.AcceptForChange(visitor);
    visitor.Visit(*this);
}

void MangledMesh::GetMemoryStats(MemoryStats& stats) const
{
    Mesh::GetMemoryStats(stats);
    stats.bytes =
        sizeof(MangledMesh) + mMangleText.size() + mModelName.size() + sizeof(BoneKeys) * mBones.size();
    // The source is listed as a child entry, which keeps its memory apart from the bytes of the
    // wrapper.
    mSource.GetMemoryStats(stats.children.emplace_back());
}
}
