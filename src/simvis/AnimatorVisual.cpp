#include "simvis/AnimatorVisual.h"

#include <algorithm>

#include "dca/KeyText.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/world/Animator.h"
#include "physics/game/Animator.h"
#include "physics/game/ContactManager.h"
#include "renderanim/model/RenderModelInstance.h"
#include "scene/LocalAOManager.h"
#include "simvis/AnimatorDCAContext.h"
#include "simvis/MaterialManager.h"
#include "simvis/VisBehaviour.h"
#include "simvis/blueprint/AnimatorBlueprint.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "viz/Manager.h"

namespace
{
constexpr int LayerOverWater = 9;
}

// Life ------------------------------------------------------------------------------------------------------

AnimatorVisual::AnimatorVisual(int index, Inv::ResourceRef blueprint, int flag,
                               const Math::Matrix43f& transform)
    : Visual(index), mBlueprint(std::move(blueprint))
{
    mBlueprint.Data<AnimatorBlueprint>()->FinishModel();
    mInstance = std::make_unique<ra::RenderModelInstance>(GetBlueprint().GetModel(),
                                                          std::make_unique<AnimatorDCAContext>(*this),
                                                          &GetBlueprint().GetAttributes());
    Visual::SetTransform(transform);
    InitMaterial();
    if (!(flag & 1))
    {
        InitPhysics(nullptr);
    }
}

AnimatorVisual::AnimatorVisual(int index, const AnimatorVisual& source, CloneMode mode, int instanceMode)
    : Visual(index), mBlueprint(source.mBlueprint), mOrphanOnDeath(source.mOrphanOnDeath)
{
    using Instance = ra::RenderModelInstance;
    mInstance = std::make_unique<Instance>(
        *source.mInstance, instanceMode ? Instance::Frozen : Instance::Animated,
        std::make_unique<AnimatorDCAContext>(*this), &GetBlueprint().GetAttributes());
    std::ranges::copy(source.mLayers, mLayers);
    Visual::SetTransform(source.GetTransform());
    InitMaterial();
    if (mode == CloneMode::WithPhysics && source.mPhysics)
    {
        InitPhysics(source.mPhysics.get());
    }
    mAreBoundsDirty = IsPhysicsOrphan(); // its bone turns back to rest, and its body turns instead
}

AnimatorVisual::~AnimatorVisual()
{
    GetContext().KillAll(); // their bindings may still reach for the visual
    mOverride.reset();
    Hang(mOverrideTarget, nullptr);
    Hang(mSkeletonSource, nullptr);
}

void AnimatorVisual::InitMaterial()
{
    Dictionary::Key material;
    if (MaterialManager::Get() &&
        mInstance->GetModel().GetCustomAttributes().GetName(KeyOf("material"), material) && material)
    {
        mMaterialIndex =
            MaterialManager::Get()->AddMaterial(dca::GetKey(Dictionary::Instance().GetString(material)));
    }
}

void AnimatorVisual::Init()
{
    using Viz::Record;
    const KeyValueContainer& attributes = GetBlueprint().GetAttributes();
    const auto isOn = [&attributes](const char* name) { return attributes.Retrieve(name) == 1; };
    const auto unless = [&attributes](const char* name, uint32_t view) {
        return attributes.Check(name) ? 0 : view;
    };
    Record& record = GetRecord();

    mCullAreaScale = attributes.Check("cull_area_scale") ? attributes.Retrieve("cull_area_scale") : 1;
    if (mCullAreaScale > 0)
    {
        record.scale = mCullAreaScale;
    }
    std::ranges::fill(mLayers, attributes.Check("post_water") ? LayerOverWater : 0);
    mIsPickedPrecisely = !isOn("dont_use_precise_intersect_on_mouse_over");
    mSingleBoneSkinningDistance = attributes.Retrieve("SingleBoneSkinningDistance");

    record.renderMask = unless("skip_world", Record::InWorld) | unless("skip_shadow", Record::InShadows) |
                        unless("skip_reflection", Record::InReflections);
    record.ApplyMask();
    record.latent = !isOn("latent_update_disable");
    record.refresh = true;
    record.occludes = attributes.Retrieve("CanCastLocalAmbientOcclusion") != 0;
    RequestPhases();
    UpdateDepth();
    UpdateBounds(GetTransform());
}

void AnimatorVisual::PostLoad()
{
    if (!IsPhysicsOrphan())
    {
        CreateVehiclePhysics();
    }
    mInstance->Reset();
    if (mVehicle)
    {
        mVehicleBase = GetTransform();
        mVehicle->Update(mVehicleBase, VehiclePhysics::StepSeconds);
        mVehicle->Publish(GetData(), &GetContext());
    }
    UpdateBounds(GetTransform());
    UpdateActionReasons();
}

void AnimatorVisual::CreateVehiclePhysics()
{
    const KeyValueContainer& attributes = GetBlueprint().GetAttributes();
    if (attributes.Check("vehicle_physics"))
    {
        mVehicle = std::make_unique<VehiclePhysics>(VehiclePhysics::Settings::Read(attributes));
        mEngineSound.emplace();
    }
}

void AnimatorVisual::Refresh()
{
    mInstance->InvalidateMeshInstance();
    mInstance->UpdateMeshInstance(true);
}

dca::Data& AnimatorVisual::GetData() const
{
    return mInstance->GetData();
}

dca::Context& AnimatorVisual::GetContext() const
{
    return mInstance->GetContext();
}

const AnimatorBlueprint& AnimatorVisual::GetBlueprint() const
{
    return *mBlueprint.Data<AnimatorBlueprint>();
}

const char* AnimatorVisual::GetName() const
{
    return GetBlueprint().GetName();
}

Viz::Record& AnimatorVisual::GetRecord() const
{
    return Viz::Manager::Get()->GetRecord(index);
}

int AnimatorVisual::GetLayer(int viewClass) const
{
    return size_t(viewClass) < std::size(mLayers) ? mLayers[viewClass] : 0;
}

void AnimatorVisual::SetLayer(int viewClass, int layer)
{
    if (size_t(viewClass) < std::size(mLayers))
    {
        mLayers[viewClass] = layer;
    }
}

// The simulation's side -------------------------------------------------------------------------------------

void AnimatorVisual::SetEntityAnimator(EntityAnimator* animator)
{
    mEntityAnimator = animator;
    if (animator)
    {
        animator->orphanOnDeath = mOrphanOnDeath;
    }
}

void AnimatorVisual::SetOrphanOnDeath()
{
    mOrphanOnDeath = true;
    SetEntityAnimator(mEntityAnimator);
}

void AnimatorVisual::SetPhysicsEnabled(bool isEnabled)
{
    mIsPhysicsEnabled = isEnabled;
    if (LocalAOManager* shades = LocalAOManager::Get())
    {
        shades->SetObjectVisible(this, isEnabled);
    }
    mInstance->BroadcastToBindings(isEnabled);
    SwitchBodies();
}

// The phases of a frame -------------------------------------------------------------------------------------

/// Tells the view manager which phases have something to do.
void AnimatorVisual::RequestPhases()
{
    using Viz::Record;
    const bool hasActions = GetContext().HasRunningActions();
    GetRecord().requests =
        uint8_t(Record::UpdateWhilePaused | Record::UpdatePose |
                (mHasPendingCommands || (mPhysics && mPhysics->NeedsUpdate()) ? Record::UpdatePhysics : 0) |
                (mBoundsTracking || mAreBoundsDirty || IsSimulating() ? Record::UpdateTransform : 0) |
                (hasActions ? Record::UpdateMarkers : 0));
}

void AnimatorVisual::UpdateActionReasons()
{
    mHasPendingCommands = GetContext().HasPendingCommands();
    if (mHasPendingCommands)
    {
        Viz::Manager::Get()->QueueUpdate(this, 0);
    }
    RequestPhases();
}

void AnimatorVisual::FetchForUpdate(uint8_t phase, int updatesBefore) const
{
    using Viz::Record;
    if (phase == Record::UpdateMarkers)
    {
        if (updatesBefore == 5)
        {
            Prefetch(mInstance.get(), 1);
        }
        else
        {
            GetContext().FetchForUpdate(updatesBefore);
        }
    }
    else if (phase == Record::UpdatePose)
    {
        if (updatesBefore == 4)
        {
            Prefetch(GetBehaviour(), sizeof(VisBehaviour));
            Prefetch(mPhysics.get(), sizeof(GamePhy::Animator));
        }
        mInstance->FetchForUpdate(updatesBefore);
    }
    else if (mPhysics)
    {
        mPhysics->FetchForUpdate(updatesBefore);
    }
}

void AnimatorVisual::Update(float seconds)
{
    mLastSeconds = seconds;
    GetContext().SetDeferring(true);
    Visual::Update(seconds);
    mInstance->Update(seconds);
    if (mVehicle && mIsInView)
    {
        UpdateVehicle(seconds);
    }
    if (mSkeletonSource)
    {
        FollowSkeletonSource();
    }
    if (mOverride)
    {
        FollowOverride(seconds);
    }
    if (mEngineSound)
    {
        UpdateEngineSound();
    }
    if (mContacts)
    {
        mContacts->Update(seconds);
    }
    GetContext().SetDeferring(false);
    RequestPhases();
}

void AnimatorVisual::UpdateVehicle(float seconds)
{
    mVehicle->Update(mVehicleBase, seconds);
    Place(mVehicle->GetDisplayTransform());
    mVehicle->Publish(GetData(), &GetContext());
}

void AnimatorVisual::UpdateEngineSound()
{
    static const Dictionary::Key property = KeyOf("sfx_vehiclemaxvelocity");
    float maxVelocity = EngineSound::DefaultMaxVelocity;
    mInstance->GetModel().GetCustomAttributes().GetFloat(property, maxVelocity);
    mEngineSound->Update(mVehicle->GetSimulatedTransform(), maxVelocity, GetData(), &GetContext());
}

/// A source that is out of sight has not been moved on for a while.
void AnimatorVisual::FollowSkeletonSource()
{
    const auto* behaviour = mSkeletonSource->mIsInView
                                ? nullptr
                                : dynamic_cast<const VisBehaviour*>(mSkeletonSource->GetBehaviour());
    SetTransform(behaviour ? behaviour->GetInterpolatedTransform() : mSkeletonSource->GetTransform());
}

void AnimatorVisual::FollowOverride(float seconds)
{
    if (!mOverride->Update(seconds))
    {
        mOverride.reset(); // it goes on being updated after the override's target, which does no harm
        return;
    }
    Math::Matrix43f transform = Math::Identity43;
    mOverride->GetTransform(transform);
    SetTransform(transform);
}

void AnimatorVisual::UpdatePose()
{
    GetContext().SetDeferring(true); // behaviours may listen to the level of detail
    mInstance->SetLODValue(lodDistanceOverride >= 0 ? lodDistanceOverride : lodDistance);
    if (IsPhysicsOrphan() && mInstance->GetMeshSelectors().NeedsEvaluation())
    {
        mInstance->ApplyMeshSelectors(); // it is frozen, but has levels of detail
    }
    mPhysics ? mInstance->UpdatePose({}, mPhysics->GetMotionRecord(), IsSimulating(), IsSimulating())
             : mInstance->UpdatePose();
    GetContext().SetDeferring(false);
    RequestPhases();
}

void AnimatorVisual::UpdateTransform()
{
    constexpr float slack = 0.25f;
    if (IsSimulating())
    {
        FollowBodies();
    }
    if (Math::Vector3f place;
        ReadTrackedBone(place) && Math::LengthSquared(place - mBoundsTracking->place) > slack * slack)
    {
        mBoundsTracking->place = place;
        mAreBoundsDirty = true;
    }
    if (std::exchange(mAreBoundsDirty, false))
    {
        mInstance->RefreshBounds();
        UpdateBounds(GetTransform());
    }
    RequestPhases();
}

void AnimatorVisual::UpdateMarkers()
{
    GetContext().Update(std::exchange(mLastSeconds, 0.0f));
    UpdateActionReasons();
}

// Place and shape -------------------------------------------------------------------------------------------

void AnimatorVisual::SetTransform(const Math::Matrix43f& transform)
{
    mVehicleBase = transform;
    Place(transform);
}

void AnimatorVisual::Place(const Math::Matrix43f& transform)
{
    Visual::SetTransform(transform);
    UpdateBounds(transform);
    if (mPhysics)
    {
        mPhysics->SetWorldTransform(transform);
    }
    for (AnimatorVisual* follower : mFollowers)
    {
        if (follower->mSkeletonSource == this)
        {
            follower->SetTransform(transform);
        }
    }
}

MathPrim::OBBf AnimatorVisual::GetShapeAt(const Math::Matrix43f& transform) const
{
    MathPrim::OBBf shape = mInstance->GetBoundVolume().GetOBB();
    OBB::Transform(shape, transform);
    return shape;
}

MathPrim::OBBf AnimatorVisual::GetShape() const
{
    return GetShapeAt(GetTransform());
}

void AnimatorVisual::UpdateBounds(const Math::Matrix43f& transform)
{
    const MathPrim::BoundingBox bounds = MathPrim::BoundingBox::FromObb(GetShapeAt(transform));
    if (bounds.min != box.min || bounds.max != box.max)
    {
        box = bounds;
        Viz::Manager::Get()->SetObjectBounds(this, box);
    }
}

void AnimatorVisual::ForceUpdate()
{
    mAreBoundsDirty = true;
    RequestPhases();
}

void AnimatorVisual::SetBoundsTracking(bool isOn)
{
    mBoundsTracking.reset();
    if (!isOn)
    {
        RequestPhases();
        return;
    }
    mBoundsTracking.emplace();
    if (const ra::Skeleton* skeleton = mInstance->GetModel().GetSkeleton();
        skeleton && skeleton->GetBoneCount() > 0)
    {
        mBoundsTracking->bone = {skeleton->GetBone(0).poseKey, 1,
                                 RunTimeStruct::GetTypeInfo_Math_Matrix43f()};
    }
    ReadTrackedBone(mBoundsTracking->place);
    ForceUpdate();
}

bool AnimatorVisual::ReadTrackedBone(Math::Vector3f& place) const
{
    const void* bone = mBoundsTracking ? mInstance->GetPose().GetVoidPtr(mBoundsTracking->bone) : nullptr;
    if (bone)
    {
        place = MathPrim::TransformPoint(static_cast<const Math::Matrix43f*>(bone)->row[3], GetTransform());
    }
    return bone != nullptr;
}

int AnimatorVisual::GetMarkerIndex(const char* name) const
{
    return mInstance->GetMarkerIndex(name);
}

bool AnimatorVisual::GetMarkerTransform(int marker, Math::Matrix43f& out) const
{
    mInstance->GetMarkerTransform(marker, out);
    out = out * (mSkeletonSource ? mSkeletonSource : this)->GetTransform();
    return true;
}

bool AnimatorVisual::IsInFrustum(const MathPrim::Frustum& frustum) const
{
    Math::Vector3f corners[8];
    MathPrim::ComputeBoxCorners(GetShape(), corners);
    return frustum.ContainsCube(corners);
}

bool AnimatorVisual::TestPoint(const MathPrim::Spheref& place) const
{
    Math::Vector3f contact;
    return QueryPoint(place, contact);
}

bool AnimatorVisual::QueryPoint(const MathPrim::Spheref& place, Math::Vector3f& out) const
{
    const Math::Vector3f centre =
        MathPrim::TransformPoint(place.centre, Matrix43::InvertAffine(GetTransform()));
    Math::Vector3f contact;
    if (!mInstance->IntersectSphere({centre, place.radius}, contact))
    {
        return false;
    }
    out = MathPrim::TransformPoint(contact, GetTransform());
    return true;
}

bool AnimatorVisual::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& hit, bool precise) const
{
    const Math::Matrix43f toModel = Matrix43::InvertAffine(GetTransform());
    const MathPrim::Rayf inModel{MathPrim::TransformPoint(ray.origin, toModel),
                                 MathPrim::RotateVector(ray.direction, toModel)};
    Math::Vector3f place;
    if (!mInstance->IntersectRay(inModel, place, nullptr, precise))
    {
        return false;
    }
    hit = MathPrim::TransformPoint(place, GetTransform());
    return true;
}

bool AnimatorVisual::IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance,
                                          bool precise) const
{
    Math::Vector3f hit;
    if (!IntersectRay({segment.origin, segment.direction}, hit, precise || mIsPickedPrecisely))
    {
        return false;
    }
    distance = Math::Length(hit - segment.origin);
    return true;
}

// Hanging on other visuals ----------------------------------------------------------------------------------

bool AnimatorVisual::StealSkeleton(dca::Key target, dca::Key, dca::Key entry)
{
    auto* behaviour = dynamic_cast<VisBehaviour*>(GetBehaviour());
    if (!behaviour)
    {
        return false;
    }
    if (mSkeletonSource)
    {
        dbTracef("Was already stealing a skeleton when told to steal another [%s].",
                 target == dca::Key::INVALID ? "dca::Key::INVALID" : dca::GetText(target));
        ReleaseSkeleton();
    }
    AnimatorVisual* source = behaviour->GetTargets().FindTargetVisual(target);
    if (!source || source->HangsOn(*this) ||
        !mInstance->AttachTo(source->mInstance.get(), KeyOf(dca::GetText(entry))))
    {
        return false;
    }
    Hang(mSkeletonSource, source);
    SetTransform(source->GetTransform());
    UpdateDepth();
    return true;
}

void AnimatorVisual::ReleaseSkeleton()
{
    if (mSkeletonSource)
    {
        mInstance->Detach();
        Hang(mSkeletonSource, nullptr);
        UpdateDepth();
    }
}

void AnimatorVisual::SetTransformOverride(std::unique_ptr<TransformOverride> override, AnimatorVisual* reads)
{
    if (reads && reads != this && reads->HangsOn(*this))
    {
        dbWarningfAux(ArtChannel, "'%s' can't follow '%s', which follows it.", GetName(), reads->GetName());
        return;
    }
    mOverride = std::move(override);
    Hang(mOverrideTarget, mOverride && reads != this ? reads : nullptr);
    UpdateDepth();
}

/// Whether it is that visual or, through any number of others, is updated after it.
bool AnimatorVisual::HangsOn(const AnimatorVisual& other) const
{
    return this == &other || (mSkeletonSource && mSkeletonSource->HangsOn(other)) ||
           (mOverrideTarget && mOverrideTarget->HangsOn(other));
}

/// Changes one of the two links. A carrier lists and notifies a follower once, whichever of them lead to it.
void AnimatorVisual::Hang(AnimatorVisual*& link, AnimatorVisual* carrier)
{
    AnimatorVisual* before = std::exchange(link, carrier);
    if (before && before != mSkeletonSource && before != mOverrideTarget)
    {
        std::erase(before->mFollowers, this);
        before->Detach(this);
    }
    if (carrier && std::ranges::count(carrier->mFollowers, this) == 0)
    {
        carrier->mFollowers.push_back(this);
        carrier->Attach(this);
    }
}

void AnimatorVisual::OnVisualDeleted(const Visual* visual)
{
    if (visual == mOverrideTarget)
    {
        Hang(mOverrideTarget, nullptr);
    }
    if (visual == mSkeletonSource)
    {
        ReleaseSkeleton();
    }
}

void AnimatorVisual::UpdateDepth()
{
    const auto after = [](const AnimatorVisual* carrier) {
        return carrier ? carrier->GetRecord().depth + 1 : 0;
    };
    const int depth = std::max(after(mSkeletonSource) + (mOverride ? 1 : 0), after(mOverrideTarget));
    GetRecord().depth = uint8_t(std::min(depth, 255));
    for (AnimatorVisual* follower : mFollowers)
    {
        follower->UpdateDepth();
    }
}
