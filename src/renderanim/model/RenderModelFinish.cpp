// What a model derives from its contents.

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/Material.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/model/BitMasks.h"
#include "renderanim/model/RenderModel.h"

namespace ra
{
namespace
{
constexpr float LeastHalfExtent = 0.01f; // a thinner box could hardly be picked or lit
constexpr std::string_view RigPelvis = "MetaRig_Pelvis", RigBonePrefix = "MetaRig_";

// substr clamps its length, so a text shorter than start yields a shorter piece that does not
// match, and no length test is needed.
bool StartsWithNoCase(std::string_view text, std::string_view start)
{
    return StrEqualNoCase(text.substr(0, start.size()), start);
}

/// Empty when the bone is no pelvis of a rig.
std::string_view GetRigPrefix(std::string_view boneName)
{
    // The sum stands on the left because sizes are unsigned: a subtraction would wrap for names
    // shorter than the pelvis name. Rider_MetaRig_Pelvis matches at 6 and gives Rider_, while a
    // plain MetaRig_Pelvis matches at 0 and gives an empty prefix, which counts as no rig.
    for (size_t at = 0; at + RigPelvis.size() <= boneName.size(); ++at)
    {
        if (StartsWithNoCase(boneName.substr(at), RigPelvis))
        {
            return boneName.substr(0, at);
        }
    }
    return {};
}

void MergeLayout(RunTimeStruct::Layout& layout, const RunTimeStruct::Layout& added)
{
    for (int i = 0; i < added.GetMemberCount(); ++i)
    {
        const RunTimeStruct::Layout::Member& member = added.GetMember(i);
        layout.AddMember(member.key, member.type, member.count);
    }
}

RunTimeStruct::Ref MakeMatrixRef(Dictionary::Key key)
{
    return {key, 1, RunTimeStruct::GetTypeInfo_Math_Matrix43f()};
}

RunTimeStruct::Ref MakeFloatRef(Dictionary::Key key)
{
    return {key, 1, RunTimeStruct::GetTypeInfo_float()};
}
}

// Expects skeleton, mesh, cameras and markers to be in place. The pose layout comes first, since
// that step also yields the part list and the reference pose that ComputeBound measures at the
// end.
void RenderModel::FinishLoad()
{
    BuildPoseLayout();

    // Cleared so that the motion tree adds to an empty set; the dependencies follow once its
    // conditions are in.
    mConditions.ClearConditions();
    mMotionTree->Prepare();
    mMotionTree->AddConditions(mConditions, mData);
    mConditions.BuildDependencies();
    mMeshSelectors.BindSelectorsToMesh(mRootMesh);
    mLodSelectors.BindLODSelectorsToMesh(mRootMesh);
    mBehaviours.BuildDependencies();

    if (mRootMesh)
    {
        if (!mRootMesh->Prepare())
        {
            dbWarningfAux(ArtChannel, "Unable to build internal data for meshes.");
        }
        BuildLightRequirements();
    }
    BuildMarkerBones();
    ComputeBound();
}

// Members come from bones, then mesh parts, then cameras. Part masks, reference pose and rigs rely
// on the size and indices of the finished layout, so they are built after the last addition.
void RenderModel::BuildPoseLayout()
{
    mPoseLayout.ClearAllMembers();
    for (size_t i = 0; mSkeleton && i < mSkeleton->GetBoneCount(); ++i)
    {
        RunTimeStructAddMatrix43f(mPoseLayout, mSkeleton->GetBone(i).poseKey, 1);
    }

    // Without a mesh there are no parts, so the loops over parts here and in BuildReferencePose do
    // not touch the null mesh.
    std::vector<RunTimeStruct::Layout> partLayouts(mRootMesh ? mRootMesh->GetPartCount() : 0);
    FillMask(mAllParts, uint32_t(partLayouts.size()), true);
    for (uint32_t part = 0; part < partLayouts.size(); ++part)
    {
        mRootMesh->BuildPoseLayout(part, partLayouts[part]);
        MergeLayout(mPoseLayout, partLayouts[part]);
    }

    mCameraBindings.clear();
    for (const ModelCamera& camera : mCameras)
    {
        CameraBinding binding{MakeMatrixRef(MakeKeyf(CameraTransformFormat, camera.name)),
                              MakeFloatRef(MakeKeyf(CameraFovFormat, camera.name)),
                              MakeFloatRef(MakeKeyf(CameraNearPlaneFormat, camera.name)),
                              MakeFloatRef(MakeKeyf(CameraFarPlaneFormat, camera.name))};
        for (const RunTimeStruct::Ref& member :
             {binding.transform, binding.fov, binding.nearPlane, binding.farPlane})
        {
            mPoseLayout.AddMember(member.key, member.type);
            // Grown after each addition, as the new member may have an index past the bits so far.
            // When a layout of 40 members becomes one of 41, the mask follows to 41 bits.
            binding.members.Resize(uint32_t(mPoseLayout.GetMemberCount()));
            binding.members.Set(uint32_t(mPoseLayout.GetMemberIndex(member.key)), true);
        }
        mCameraBindings.push_back(std::move(binding));
    }

    BuildPartMasks(partLayouts);
    // The pose binding is made from the reference pose, which in turn needs the camera bindings
    // from above.
    BuildReferencePose();
    mPoseBinding = BuildPoseBinding(mRefPose, mSkeleton.get());
    BuildMetaRigs();
    if (mRootMesh)
    {
        mRootMesh->PrepareShaders();
    }
}

// The walk ends at a negative parent. For bone 5 under 2 under 0 it sets three bits; members must
// already span the whole pose layout.
void RenderModel::AddBoneAndAncestors(int bone, BitArray& members) const
{
    for (; bone >= 0; bone = mSkeleton->GetBone(size_t(bone)).parent)
    {
        members.Set(uint32_t(mPoseLayout.GetMemberIndex(mSkeleton->GetBone(size_t(bone)).poseKey)), true);
    }
}

void RenderModel::BuildPartMasks(const std::vector<RunTimeStruct::Layout>& partLayouts)
{
    mPartMasks.clear();
    for (const RunTimeStruct::Layout& part : partLayouts)
    {
        // A part numbers its members in its own way, so each is looked up by key to find its bit
        // in the common layout.
        BitArray& members = mPartMasks.emplace_back(uint32_t(mPoseLayout.GetMemberCount()));
        for (int i = 0; i < part.GetMemberCount(); ++i)
        {
            members.Set(uint32_t(mPoseLayout.GetMemberIndex(part.GetMember(i).key)), true);
        }
        for (size_t bone = 0; mSkeleton && bone < mSkeleton->GetBoneCount(); ++bone)
        {
            if (part.FindMember(mSkeleton->GetBone(bone).poseKey))
            {
                AddBoneAndAncestors(int(bone), members);
            }
        }
    }
}

void RenderModel::BuildReferencePose()
{
    mIsPoseValid = true;
    mRefPose.Setup(mPoseLayout);
    for (uint32_t part = 0; part < mAllParts.GetSize(); ++part)
    {
        mRootMesh->InitPoseBuffer(part, mRefPose);
    }
    // Bones are written after the mesh has set up its parts, so where both set a member the bone's
    // model matrix stays.
    for (size_t i = 0; mSkeleton && i < mSkeleton->GetBoneCount(); ++i)
    {
        const Bone& bone = mSkeleton->GetBone(i);
        RunTimeStruct::Write(MakeMatrixRef(bone.poseKey), mRefPose, bone.model);
    }
    for (size_t i = 0; i < mCameras.size(); ++i)
    {
        const MathPrim::Camera& camera = mCameras[i].camera;
        const CameraBinding& binding = mCameraBindings[i];
        RunTimeStruct::Write(binding.transform, mRefPose, Matrix43::FromMatrix4(camera.transform));
        RunTimeStruct::Write(binding.fov, mRefPose, camera.fov);
        RunTimeStruct::Write(binding.nearPlane, mRefPose, camera.nearDistance);
        RunTimeStruct::Write(binding.farPlane, mRefPose, camera.farDistance);
    }
}

void RenderModel::BuildMetaRigs()
{
    mMetaRigs.clear();
    if (!mSkeleton)
    {
        return;
    }
    const Dictionary& names = Dictionary::Instance();
    // One rig for each pelvis with a prefix: Rider_MetaRig_Pelvis gathers the bones whose names
    // start with Rider_MetaRig_, in upper or lower case.
    for (const Bone& pelvis : *mSkeleton)
    {
        const std::string_view prefix = GetRigPrefix(names.GetString(pelvis.name));
        if (prefix.empty())
        {
            continue;
        }
        MetaRig rig{KeyOf(prefix), BitArray(uint32_t(mPoseLayout.GetMemberCount()))};
        for (size_t i = 0; i < mSkeleton->GetBoneCount(); ++i)
        {
            const Bone& bone = mSkeleton->GetBone(i);
            const std::string_view name = names.GetString(bone.name);
            if (StartsWithNoCase(name, prefix) && StartsWithNoCase(name.substr(prefix.size()), RigBonePrefix))
            {
                const BoneKeys inRig = BoneKeys::FromName(name.substr(prefix.size()));
                // Pairs the keys of the name without its prefix, as an attached child has the
                // bone, with those of the bone here. AttachTo copies from the latter to the
                // former.
                rig.entries.push_back({inRig.name, inRig.channel, bone.name, bone.poseKey,
                                       mPoseLayout.GetMemberIndex(bone.poseKey)});
                AddBoneAndAncestors(int(i), rig.members);
            }
        }
        mMetaRigs.push_back(std::move(rig));
    }
}

void RenderModel::BuildLightRequirements()
{
    LightManager* lights = LightManager::Instance();
    // The materials are visited only between a successful begin and its end; a refused begin gets
    // no end.
    if (!lights || !lights->BeginLightRequirements(mLightRequirements))
    {
        return;
    }
    for (uint32_t i = 0; i < mRootMesh->GetMaterialCount(); ++i)
    {
        if (const Material* material = mRootMesh->GetMaterial(i))
        {
            lights->PrepareShaderLights(material->GetShader());
        }
    }
    lights->EndLightRequirements();
}

// Keeps the order of mMarkers, so a marker's index also finds its bone.
void RenderModel::BuildMarkerBones()
{
    mMarkerBones.clear();
    for (const Marker& marker : mMarkers)
    {
        mMarkerBones.push_back(FindBone(marker.parent));
    }
}

void RenderModel::ComputeBound()
{
    MathPrim::OBBf box;
    // One thin side rejects the whole box: half extents of 2, 2 and 0 fail on the last, and the
    // model gets a box with half extents of 1 around its origin. So does a model for which no mesh
    // box can be had.
    const bool isUsable = GetRootMeshBox(mRefPose, mAllParts, box) && box.half.x >= LeastHalfExtent &&
                          box.half.y >= LeastHalfExtent && box.half.z >= LeastHalfExtent;
    mBound.SetOBB(isUsable ? box : MathPrim::OBBf{{0, 0, 0}, {1, 1, 1}, Math::Identity3});
}
}
