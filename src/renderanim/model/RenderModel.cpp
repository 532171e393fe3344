#include "renderanim/model/RenderModel.h"

#include <algorithm>
#include <mutex>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/model/BitMasks.h"
#include "renderanim/model/DeviceEvent.h"

namespace ra
{
namespace
{
constexpr float LeastSplashNormalY = 0.1f;
constexpr uint32_t DisplayEventColour = 0xff00ffff;

/// Over the listeners and the sources of all models. Never destroyed: models may outlive static objects.
std::recursive_mutex& GetModelMutex()
{
    static std::recursive_mutex& mutex = *new std::recursive_mutex;
    return mutex;
}

LightRequirementsHandle TakeLightRequirements()
{
    LightManager* lights = LightManager::Instance();
    return lights ? lights->AllocateLightRequirements() : LightRequirementsHandle();
}

template<class T> const T& GetOrFail(const std::vector<T>& list, size_t index, const char* message)
{
    if (index >= list.size())
    {
        dbFatal(__FILE__, __LINE__, "%s", message);
    }
    return list[index];
}

template<class T> const T* FindPoseValue(const RunTimeStruct::Buffer& pose, const RunTimeStruct::Ref& member)
{
    return static_cast<const T*>(pose.GetVoidPtr(member));
}
}

RenderModel::RenderModel()
    : mMotionTree(std::make_shared<MotionTree>()), mBehaviours(mData), mMeshSelectors(mData),
      mConditions(mData), mLightRequirements(TakeLightRequirements())
{}

RenderModel::RenderModel(const Inv::ResourceRef& source) : RenderModel(*source.Data<RenderModel>(), nullptr)
{
    AddSource(source);
}

RenderModel::RenderModel(const RenderModel& source, std::nullptr_t)
    : CustomAttributeBaseObject(source), mBag(source.mBag), mRootMesh(source.mRootMesh),
      mSkeleton(source.mSkeleton ? std::make_unique<Skeleton>(*source.mSkeleton) : nullptr),
      mMotionTree(source.mMotionTree), mAnimEvents(source.mAnimEvents), mMarkers(source.mMarkers),
      mMarkerGroups(source.mMarkerGroups), mLights(source.mLights), mCameras(source.mCameras),
      mData(source.mData), mBehaviours(source.mBehaviours, mData), mActions(source.mActions),
      mStrings(source.mStrings), mMeshSelectors(source.mMeshSelectors, mData),
      mLodSelectors(source.mLodSelectors), mAutoLod(source.mAutoLod), mIsPoseValid(source.mIsPoseValid),
      mPoseLayout(source.mPoseLayout), mRefPose(source.mRefPose), mPoseBinding(source.mPoseBinding),
      mPartMasks(source.mPartMasks), mMarkerBones(source.mMarkerBones),
      mCameraBindings(source.mCameraBindings), mConditions(mData),
      mLightRequirements(TakeLightRequirements()), mBound(source.mBound), mKeyIndex(source.mKeyIndex),
      mSplashDensity(source.mSplashDensity), mHasSplashSeeds(source.mHasSplashSeeds)
{}

RenderModel::~RenderModel()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->ReleaseLightRequirements(mLightRequirements);
    }
}

void RenderModel::SetRootMesh(std::unique_ptr<MeshGroup> root)
{
    AssertMainThread();
    mRootMesh = root.get();
    if (root)
    {
        root->SetRoot(true);
        mBag.meshes.Add(std::move(root));
    }
}

void RenderModel::SetSkeleton(std::unique_ptr<Skeleton> skeleton)
{
    mSkeleton = std::move(skeleton);
    BuildMarkerBones();
}

void RenderModel::AddMarker(const Marker& marker)
{
    mMarkers.push_back(marker);
    mMarkerBones.push_back(FindBone(marker.parent));
}

void RenderModel::SetMarker(size_t index, const Marker& marker)
{
    GetMarker(index); // fatal out of range
    mMarkers[index] = marker;
    mMarkerBones[index] = FindBone(marker.parent);
}

void RenderModel::ResizeMarkers(size_t count)
{
    mMarkers.resize(count);
    BuildMarkerBones();
}

void RenderModel::AddSource(const Inv::ResourceRef& source)
{
    const std::lock_guard lock(GetModelMutex());
    if (std::ranges::find(mSources, source) == mSources.end())
    {
        mSources.push_back(source);
    }
}

const ModelCamera& RenderModel::GetCamera(size_t index) const
{
    return GetOrFail(mCameras, index, "Invalid camera index.");
}

const LightInfo& RenderModel::GetLight(size_t index) const
{
    return GetOrFail(mLights, index, "Invalid light index.");
}

const Marker& RenderModel::GetMarker(size_t index) const
{
    return GetOrFail(mMarkers, index, "Invalid Marker index.");
}

const RunTimeStruct::Layout& RenderModel::GetPoseLayout() const
{
    if (!mIsPoseValid)
    {
        dbFatal(__FILE__, __LINE__, "RenderModel::m_poseLayout is not valid.");
    }
    return mPoseLayout;
}

const RunTimeStruct::Buffer& RenderModel::GetRefPose() const
{
    if (!mIsPoseValid)
    {
        dbFatal(__FILE__, __LINE__, "RenderModel::m_refPose is not valid.");
    }
    return mRefPose;
}

void RenderModel::CombinePartMasks(BitArray& members, const BitArray& visibleParts, bool useParts) const
{
    const bool isAll = !useParts || mPartMasks.empty();
    FillMask(members, uint32_t(mPoseLayout.GetMemberCount()), isAll);
    for (uint32_t part = 0; !isAll && part < mPartMasks.size(); ++part)
    {
        if (visibleParts.Get(part))
        {
            members.UniteWith(mPartMasks[part]);
        }
    }
}

const BitArray& RenderModel::GetCameraMask(size_t index) const
{
    static const BitArray none;
    return index < mCameraBindings.size() ? mCameraBindings[index].members : none;
}

bool RenderModel::GetCameraFromPose(size_t index, const RunTimeStruct::Buffer& pose,
                                    MathPrim::Camera& out) const
{
    if (index >= mCameraBindings.size())
    {
        return false;
    }
    const CameraBinding& binding = mCameraBindings[index];
    out = mCameras[index].camera;
    if (const auto* transform = FindPoseValue<Math::Matrix43f>(pose, binding.transform))
    {
        out.SetWorldTransform(Matrix4::FromMatrix43(*transform));
    }
    if (const auto* fov = FindPoseValue<float>(pose, binding.fov))
    {
        out.SetFov(*fov);
    }
    if (const auto* distance = FindPoseValue<float>(pose, binding.nearPlane))
    {
        out.SetNearPlane(*distance);
    }
    if (const auto* distance = FindPoseValue<float>(pose, binding.farPlane))
    {
        out.SetFarPlane(*distance);
    }
    return true;
}

const MetaRig* RenderModel::FindMetaRig(Dictionary::Key key) const
{
    const auto found = std::ranges::find(mMetaRigs, key, &MetaRig::key);
    return found == mMetaRigs.end() ? nullptr : &*found;
}

uint32_t RenderModel::GetKeyIndex(Dictionary::Key key)
{
    return mKeyIndex.try_emplace(key, uint32_t(mKeyIndex.size())).first->second;
}

size_t RenderModel::GetAttachmentCount() const
{
    return mMarkers.size() + (mSkeleton ? mSkeleton->GetBoneCount() : 0);
}

int RenderModel::FindMarkerIndex(const char* name) const
{
    if (!name || !*name || StrEqualNoCase(name, "none"))
    {
        return -1;
    }
    if (StrEqualNoCase(name, "random"))
    {
        return GetAttachmentCount() > 0 ? Crt::Rand() % int(GetAttachmentCount()) : -1;
    }
    if (StrEqualNoCase(name, "root_bone"))
    {
        return mSkeleton ? int(mMarkers.size()) : -1;
    }
    const Dictionary::Key key = KeyOf(name);
    if (const auto marker = std::ranges::find(mMarkers, key, &Marker::name); marker != mMarkers.end())
    {
        return int(marker - mMarkers.begin());
    }
    if (const int bone = FindBone(key); bone >= 0)
    {
        return int(mMarkers.size()) + bone;
    }
    const auto group = mMarkerGroups.find(key);
    if (group == mMarkerGroups.end() || group->second.empty())
    {
        return -1;
    }
    const Dictionary::Key member = group->second[size_t(Crt::Rand()) % group->second.size()];
    return mMarkerGroups.contains(member) ? -1 : FindMarkerIndex(Dictionary::Instance().GetString(member));
}

const Math::Matrix43f* RenderModel::GetBoneMatrix(int bone, const RunTimeStruct::Buffer& pose) const
{
    const bool isBone = mSkeleton && bone >= 0 && size_t(bone) < mSkeleton->GetBoneCount();
    return isBone ? FindPosedMatrix(pose, mSkeleton->GetBone(size_t(bone)).poseKey) : nullptr;
}

void RenderModel::GetMarkerTransform(Math::Matrix43f& out, int attachment,
                                     const RunTimeStruct::Buffer& pose) const
{
    if (attachment >= 0 && size_t(attachment) < mMarkers.size())
    {
        const Math::Matrix43f& local = mMarkers[size_t(attachment)].transform;
        const Math::Matrix43f* bone = GetBoneMatrix(mMarkerBones[size_t(attachment)], pose);
        out = bone ? local * *bone : local;
        return;
    }
    const Math::Matrix43f* bone =
        attachment < 0 ? nullptr : GetBoneMatrix(attachment - int(mMarkers.size()), pose);
    out = bone ? *bone : Math::Identity43;
}

void RenderModel::QueryRootMesh(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                                MeshInstance& instance, bool hasNewMaterials) const
{
    if (mRootMesh)
    {
        mRootMesh->UpdateInstance({mPoseLayout, pose, visibleParts, hasNewMaterials}, instance);
    }
}

bool RenderModel::IntersectSphere(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                                  MeshInstance& instance, const MathPrim::Spheref& sphere,
                                  Math::Vector3f& contact) const
{
    QueryRootMesh(pose, visibleParts, instance);
    return mRootMesh && mRootMesh->IntersectSphere({mPoseLayout, pose, visibleParts}, Math::Identity43,
                                                   instance, sphere, contact, nullptr);
}

bool RenderModel::IntersectRay(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                               MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                               Dictionary::Key* bone, bool perTriangle) const
{
    Math::Vector3f onBound;
    if (!mRootMesh || !mBound.Intersect(ray, onBound))
    {
        return false;
    }
    if (mRootMesh->GetPartCount() == 0)
    {
        hit = onBound;
        return true;
    }
    QueryRootMesh(pose, visibleParts, instance);
    return mRootMesh->IntersectRay({mPoseLayout, pose, visibleParts}, Math::Identity43, instance, ray, hit,
                                   bone, perTriangle);
}

bool RenderModel::GetRootMeshBox(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                                 MathPrim::OBBf& box) const
{
    return mRootMesh && mRootMesh->GetPosedBounds({mPoseLayout, pose, visibleParts}, nullptr, box);
}

void RenderModel::RootMeshVisibility(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                                     MeshInstance& instance, bool& visible) const
{
    visible = false;
    if (mRootMesh)
    {
        mRootMesh->UpdateVisibility({mPoseLayout, pose, visibleParts}, instance, visible);
    }
}

void RenderModel::Display(MeshInstance& instance) const
{
    if (mRootMesh)
    {
        const DeviceEvent event("RM::Display(%s)", GetName(), DisplayEventColour);
        mRootMesh->Render(instance);
    }
}

bool RenderModel::BuildSplashSeeds(float density)
{
    if (mSplashDensity >= 0)
    {
        mHasSplashSeeds = mRootMesh && mRootMesh->GetPartCount() > 0 && mRootMesh->BuildSplashSeeds(density);
        mSplashDensity = mHasSplashSeeds ? density : 0;
    }
    return mHasSplashSeeds;
}

float RenderModel::GetSplashSeeds(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                                  const MeshInstance* instance, const Math::Matrix43f& world,
                                  std::vector<SplashSeed>& seeds) const
{
    if (!mHasSplashSeeds || mSplashDensity == 0 || !mRootMesh)
    {
        return 0;
    }
    const auto earlier = ptrdiff_t(seeds.size());
    const float area = mRootMesh->GetSplashSeeds({mPoseLayout, pose, visibleParts}, instance, world, seeds);
    const auto isUseless = [=](const SplashSeed& seed) {
        return !(area > 0 && seed.normal.y >= LeastSplashNormalY);
    };
    seeds.erase(std::remove_if(seeds.begin() + earlier, seeds.end(), isUseless), seeds.end());
    return area > 0 && !seeds.empty() ? area : 0;
}

void RenderModel::AddListener(Listener* listener)
{
    Assert(listener);
    const std::lock_guard lock(GetModelMutex());
    if (std::ranges::find(mListeners, listener) == mListeners.end())
    {
        mListeners.push_back(listener);
    }
}

void RenderModel::RemoveListener(Listener* listener)
{
    const std::lock_guard lock(GetModelMutex());
    for (std::vector<Listener*>* waiting : mNotifications)
    {
        std::ranges::replace(*waiting, listener, nullptr);
    }
    std::erase(mListeners, listener);
}

void RenderModel::NotifyReplaced(const Inv::ResourceRef& replacement)
{
    AssertMainThread();
    const Inv::ResourceRef self(GetResource()); // the listeners let go of this model
    const std::lock_guard lock(GetModelMutex());
    std::vector<Listener*> waiting = mListeners;
    mNotifications.push_back(&waiting);
    for (Listener* const& listener : waiting)
    {
        if (listener)
        {
            listener->OnModelReplaced(replacement);
        }
    }
    mNotifications.pop_back();
    for (Listener* listener : std::exchange(mListeners, {}))
    {
        replacement.Data<RenderModel>()->AddListener(listener);
    }
}
}
