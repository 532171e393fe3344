/*
 * Runs one instance of a shared model: data values and actions drive the layers of a play list,
 * these are evaluated into a pose, and the pose fills the mesh that is drawn, lit, scarred and
 * hit. What depends on the model lives in Parts and is rebuilt as a whole when the model is
 * replaced, while context, overrides and level of detail stay. Work is put off through flags:
 * Update moves time on, UpdatePose settles the pose and UpdateMeshInstance the mesh. An attached
 * child copies bones from its parent's pose, so the parent has to be posed first.
 */
#include "renderanim/model/RenderModelInstance.h"

#include <algorithm>

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/ShaderDatabase.h"
#include "kits/fault/Assert.h"
#include "renderanim/Material.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/model/BitMasks.h"
#include "renderanim/scars/ScarManager.h"

namespace ra
{
namespace
{
// The handles of one context: triggers count up from 2, past those of the behaviours and up to those of the
// play states.
constexpr int FirstTriggerHandle = 2;
constexpr int BehaviourHandlesEnd = 2 * dca::BehaviourContainer::FirstHandle;

// Both limits are tested by equality, which works because the count moves by one and jumps clear
// of the behaviours' range. If that range began at 100, 99 would be followed by 200. At the first
// play state handle the count starts over at 2.
int GetNextTriggerHandle(int last)
{
    const int next = last + 1;
    if (next == dca::BehaviourContainer::FirstHandle)
    {
        return BehaviourHandlesEnd;
    }
    if (next == PlayStateHandle::FirstActionHandle)
    {
        return FirstTriggerHandle;
    }
    return next;
}

// The resource must already hold a model, as the pointer is followed right after the assertion.
RenderModel& GetModelOf(const Inv::ResourceRef& resource)
{
    Assert(resource.Data<RenderModel>());
    return *resource.Data<RenderModel>();
}

/// What the source does not know keeps its value.
void CopySharedValues(const dca::Data& source, dca::Data& target, dca::Context* context)
{
    // Walks the names of the source's definition, so the model behind the source must still be
    // held during the copy.
    for (const dca::DataBP::Machine& machine : source.GetDefinition().GetMachines())
    {
        target.SetState(machine.name, source.GetState(machine.name), context);
    }
    for (const dca::DataBP::Variable& variable : source.GetDefinition().GetVariables())
    {
        target.SetVariable(variable.name, source.GetVariable(variable.name), context);
    }
}
}

// Members are built in the order of their declaration, and many refer to earlier ones: data comes
// before the animation context, and that before the play list, which the motion tree uses. With a
// source, the selectors, pose, visible parts, bound, mesh and data values are taken over, while
// play list, motion tree and behaviours start afresh.
RenderModelInstance::Parts::Parts(const Inv::ResourceRef& resource, DCAContext& context, const Parts* source)
    : resource(resource), model(GetModelOf(resource)), data(model.GetData()), animContext(data),
      playList(model.GetPoseLayout(), &animContext),
      eventTrigger(model.GetAnimEvents(), model.GetActions(), context, data),
      motionTree(model.GetMotionTree(), model.GetConditions(), model.GetBag(), data, playList),
      behaviours(data, model.GetBehaviours(), model.GetActions()),
      selectors(source ? MeshSelectorInstance(source->selectors, data)
                       : MeshSelectorInstance(model.GetMeshSelectors(), model.GetLODSelectors(), data)),
      markers(model), pose(source ? source->pose : model.GetRefPose()),
      visibleParts(source ? source->visibleParts : model.GetAllParts()),
      bound(source ? source->bound : model.GetBoundVolume()), lights(model.GetLightCount())
{
    // The destructor has to undo this, since the play list holds a bare pointer to the trigger.
    playList.AddObserver(&eventTrigger);
    playList.SetModifierFactory(std::make_unique<VariableModifierFactory>(data));
    behaviours.Rebind();
    if (LightManager* lightManager = LightManager::Instance())
    {
        litObject = lightManager->AddLitObject(model.GetLightRequirements(), bound.GetSphere());
    }
    if (Mesh* root = model.GetRootMesh())
    {
        meshInstance = root->CreateInstance(0, source ? source->meshInstance.get() : nullptr);
    }
    if (source)
    {
        data.CopyValuesFrom(source->data);
    }
}

RenderModelInstance::Parts::~Parts()
{
    // The trigger is taken off first, so that ending the tree and clearing the list no longer
    // reach it.
    playList.RemoveObserver(&eventTrigger);
    motionTree.EndAll();
    playList.Clear();
    if (LightManager* lightManager = LightManager::Instance())
    {
        lightManager->RemoveLitObject(litObject);
    }
}

// The public constructors end up here. The context gets its owner before Parts hands it to the
// event trigger, the scar record needs the mesh made in Parts, and listening starts once there is
// something to replace. The attributes are read again when the model is replaced, so they must
// live as long as the instance.
RenderModelInstance::RenderModelInstance(const Inv::ResourceRef& model, const Parts* source, Mode mode,
                                         std::unique_ptr<DCAContext> context,
                                         const KeyValueContainer* attributes)
    : mContext(context ? std::move(context) : std::make_unique<DCAContext>()), mAttributes(attributes),
      mMode(mode)
{
    mContext->SetOwner(this);
    mParts.emplace(model, *mContext, source);
    CreateScarRecord();
    GetModel().AddListener(this);
}

RenderModelInstance::RenderModelInstance(const Inv::ResourceRef& model, std::unique_ptr<DCAContext> context,
                                         const KeyValueContainer* attributes)
    : RenderModelInstance(model, nullptr, Animated, std::move(context), attributes)
{}

// The copy starts from the source's pose, mesh and values, but takes over neither its overrides
// nor its attachment. In a mode other than Animated, Reset and UpdatePose leave the copied pose as
// it is.
RenderModelInstance::RenderModelInstance(const RenderModelInstance& source, Mode mode,
                                         std::unique_ptr<DCAContext> context,
                                         const KeyValueContainer* attributes)
    : RenderModelInstance(source.GetModelResource(), &*source.mParts, mode, std::move(context), attributes)
{}

RenderModelInstance::~RenderModelInstance()
{
    GetModel().RemoveListener(this);
    // First, while all is still there that their bindings may reach for.
    mContext->SetDeferring(false);
    mContext->KillAll();
    RemoveModelLights();
    Detach();
    // Detach takes the child out of mChildren, which is what ends the loop. Without it the
    // children would keep a pointer to a parent that is gone.
    while (!mChildren.empty())
    {
        mChildren.back()->Detach();
    }
}

// Saves what should survive, swaps Parts and puts the saved state back. The links are cut first
// and tied last, because an attachment refers to rigs and pose members of the models on both
// sides.
void RenderModelInstance::OnModelReplaced(const Inv::ResourceRef& replacement)
{
    struct Link
    {
        RenderModelInstance *child, *parent;
        Dictionary::Key rig;
    };
    std::vector<Link> links;
    // A copy, since each Detach of a child changes mChildren during the loop.
    std::vector<RenderModelInstance*> attached = mChildren;
    attached.insert(attached.begin(), this);
    for (RenderModelInstance* instance : attached)
    {
        if (instance->mAttachment)
        {
            // The rig is remembered by key, as its pointer leads into the parent's model, which
            // may be the one going away. If the new model has no such rig, AttachTo fails and the
            // child stays detached.
            links.push_back({instance, instance->mAttachment->parent, instance->mAttachment->rig->key});
            instance->Detach();
        }
    }

    // Actions and lights end while the old Parts still exist, and the listener is removed while
    // GetModel still gives the old model.
    mContext->KillAll();
    RemoveModelLights();
    GetModel().RemoveListener(this);
    const Inv::ResourceRef oldModel = GetModelResource(); // holds the definition of the old values
    const dca::Data oldValues = GetData();
    const bool wasScarActive = mParts->scars && mParts->scars->IsActive();
    // Moved out because emplace destroys the old Parts before it builds the new ones; the damage
    // is then carried over from here.
    const std::unique_ptr<MeshInstance> oldMesh = std::move(mParts->meshInstance);
    mParts.emplace(replacement, *mContext, nullptr);
    if (oldMesh && mParts->meshInstance)
    {
        mParts->meshInstance->TakeDamageOf(*oldMesh);
    }
    CreateScarRecord();
    if (wasScarActive)
    {
        MarkScarActive();
    }
    GetModel().AddListener(this);

    mDisplayOverrides.OnModelReplaced();
    FindVariantSupport();
    mParts->selectors.SetLODValue(mLodValue);
    // No level is -1, so the next SetLODValue writes the level into the new data even if it is the
    // same as before.
    mLodLevel = -1;
    mIsMeshDirty = true;

    // Before, so that what starts fits the values; after, since the first actions may have set some.
    CopySharedValues(oldValues, GetData(), nullptr);
    Reset();
    CopySharedValues(oldValues, GetData(), mContext.get());
    for (const Link& link : links)
    {
        link.child->AttachTo(link.parent, link.rig);
    }
}

// Mesh parts are chosen in each mode; actions, motion tree and pose evaluation follow only for an
// animated instance.
void RenderModelInstance::Reset()
{
    mParts->selectors.Evaluate(mParts->visibleParts);
    RefreshMeshInstance();
    if (mMode != Animated)
    {
        return;
    }
    mParts->behaviours.StartTrue(*mContext);
    for (const dca::Key action : GetModel().GetStrings())
    {
        TriggerEvent(nullptr, action, true, 0);
    }
    mParts->motionTree.Start();
    // The last argument leaves out the restriction to visible parts, so the first pose also covers
    // the bones of hidden ones. The next UpdatePose makes its own mask, as the animation is marked
    // changed below.
    GetModel().CombinePartMasks(mPoseMask, mParts->visibleParts, false);
    EvaluateAnimation();
    MarkAnimationChanged();
}

// Moves time on without posing. If the play list reports no change the flag is left alone, and an
// instance at rest costs no new evaluation in UpdatePose.
void RenderModelInstance::Update(float seconds)
{
    const bool hasChanged = mParts->playList.Update(seconds);
    mParts->motionTree.Update();
    if (mParts->scars)
    {
        mParts->scars->Touch();
    }
    if (hasChanged)
    {
        MarkAnimationChanged();
    }
}

bool RenderModelInstance::SetLODValue(float value)
{
    // Kept for OnModelReplaced, which hands it to the selectors of the new model.
    mLodValue = value;
    const bool hasChanged = mParts->selectors.SetLODValue(value);
    // Many values share a level. If 0.4 and 0.45 both select level 1, the second call leaves the
    // variable and the pose flag untouched and returns just what the selectors reported.
    if (int(mParts->selectors.GetLevel()) == mLodLevel)
    {
        return hasChanged;
    }
    static const dca::Key variable = dca::GetKey("LOD");
    mLodLevel = int(mParts->selectors.GetLevel());
    GetData().SetVariable(variable, float(mLodLevel), mContext.get());
    mIsPoseDirty = true;
    return true;
}

bool RenderModelInstance::IsPoseDirty() const
{
    // A child that copied at parent count 7 becomes dirty once the parent has posed again and
    // stands at 8.
    return mIsPoseDirty || mParts->selectors.NeedsEvaluation() ||
           (mAttachment && mAttachment->parentPoseCount != mAttachment->parent->mPoseCount);
}

// The order matters: selectors decide the parts, the parts the mask, the mask what is evaluated;
// then the parent's bones and at last the overrides are laid over the result. force passes the
// first test but does not itself cause an evaluation, so only and also count only if the animation
// was marked changed.
void RenderModelInstance::UpdatePose(const BitArray& only, const BitArray& also, bool force,
                                     bool ignoreAttachment)
{
    if (mMode != Animated || !(force || IsPoseDirty()))
    {
        return;
    }
    // Evaluate runs only when needed and tells whether the visible parts changed. An instance
    // whose parts were not shown yet is refreshed in either case.
    if ((mParts->selectors.NeedsEvaluation() && mParts->selectors.Evaluate(mParts->visibleParts)) ||
        !mParts->hasShownParts)
    {
        RefreshMeshInstance();
        MarkAnimationChanged();
    }
    if (mHasAnimationChanged)
    {
        BuildPoseMask(only, also, force, ignoreAttachment);
        EvaluateAnimation();
        mHasAnimationChanged = false;
    }
    // After the evaluation, which would otherwise overwrite the copied bones. The parent is taken
    // as it stands and is not posed from here.
    if (mAttachment && !ignoreAttachment)
    {
        mAttachment->copier.Copy(mAttachment->parent->GetPose(), mParts->pose);
        mAttachment->parentPoseCount = mAttachment->parent->mPoseCount;
    }
    for (const auto& [id, override] : mModelOverrides)
    {
        override->Apply(mParts->pose);
    }
    // The new count is how attached children notice that their copied bones are out of date.
    ++mPoseCount;
    mIsMeshDirty = true;
    mIsPoseDirty = false;
}

// Just one of three cases adjusts the mask: children come before an own attachment, and that
// before only. With 60 members of which 20 come from the parent, an attached instance without
// children evaluates at most 40, and only is ignored.
void RenderModelInstance::BuildPoseMask(const BitArray& only, const BitArray& also, bool force,
                                        bool ignoreAttachment)
{
    GetModel().CombinePartMasks(mPoseMask, mParts->visibleParts, mPosesOnlyVisibleBones && !force);
    if (!mChildren.empty())
    {
        for (const RenderModelInstance* child : mChildren)
        {
            // Children copy these bones, so they must be posed even when they move no visible part
            // of this instance.
            mPoseMask.UniteWith(child->mAttachment->rig->members);
        }
    }
    else if (mAttachment && !ignoreAttachment && mAttachment->ownMembers.GetSize() > 0)
    {
        mPoseMask.IntersectWith(mAttachment->ownMembers);
    }
    else if (only.GetSize() > 0)
    {
        mPoseMask.IntersectWith(only);
    }
    // United last, so that none of the narrowing above can drop these members.
    mPoseMask.UniteWith(also);
}

/// What is not in the mask is at rest afterwards.
void RenderModelInstance::EvaluateAnimation()
{
    const RenderModel& model = GetModel();
    // The evaluation writes through the mask, so members outside it would otherwise keep values of
    // an earlier pose. mPoseMask has to be set before the call.
    mParts->pose = model.GetRefPose();
    CollectActiveLayers(mParts->playList, mLayers);
    EvaluatePose(model.GetPoseBinding(), mLayers, model.GetRefPose(), mParts->pose, mPoseMask);
}

// Evaluates the members of one camera into the common pose. Neither the pose count nor the mesh
// flag changes, so children and mesh are not made to follow.
bool RenderModelInstance::EvaluateCamera(size_t index, MathPrim::Camera& out)
{
    const RenderModel& model = GetModel();
    // The layers of the last evaluation may have ended since.
    CollectActiveLayers(mParts->playList, mLayers);
    EvaluatePose(model.GetPoseBinding(), mLayers, model.GetRefPose(), mParts->pose,
                 model.GetCameraMask(index));
    return model.GetCameraFromPose(index, mParts->pose, out);
}

// Marks the change before the caller has written anything, so it should be called anew for each
// change. What is written lasts until the next evaluation, which starts from the reference pose.
RunTimeStruct::Buffer& RenderModelInstance::GetPoseForChange()
{
    ++mPoseCount;
    mIsMeshDirty = true;
    return mParts->pose;
}

void RenderModelInstance::SetPosesOnlyVisibleBones(bool isOn)
{
    // Takes effect when UpdatePose next builds a mask; a forced update poses the bones of hidden
    // parts regardless.
    mPosesOnlyVisibleBones = isOn;
    MarkAnimationChanged();
}

MeshPoseContext RenderModelInstance::GetPoseContext() const
{
    return {GetModel().GetPoseLayout(), mParts->pose, mParts->visibleParts};
}

void RenderModelInstance::UpdateMeshInstance(bool force)
{
    // force fills a mesh whose pose is unchanged, as is needed when only the display overrides
    // differ.
    if (mParts->meshInstance && (force || mIsMeshDirty))
    {
        GetModel().QueryRootMesh(mParts->pose, mParts->visibleParts, *mParts->meshInstance,
                                 mDisplayOverrides.BeginFilling());
        mIsMeshDirty = false;
    }
}

// Brings the visible parts up to date without posing. The animation counts as changed because the
// mask depends on those parts.
void RenderModelInstance::ApplyMeshSelectors()
{
    if (mParts->selectors.Evaluate(mParts->visibleParts))
    {
        RefreshMeshInstance();
        MarkAnimationChanged();
    }
}

void RenderModelInstance::RefreshMeshInstance()
{
    if (bool isVisible; mParts->meshInstance)
    {
        GetModel().RootMeshVisibility(mParts->pose, mParts->visibleParts, *mParts->meshInstance, isVisible);
    }
    // Scars are fitted to the meshes, so a new choice of parts calls for fitting them again.
    if (mParts->scars)
    {
        mParts->scars->RequestRebuild();
    }
    // Spares UpdatePose and Render the refresh they do for an instance that has not shown its
    // parts yet.
    mParts->hasShownParts = true;
    mIsMeshDirty = true;
    mDisplayOverrides.RequestCopy();
    RefreshBounds();
}

void RenderModelInstance::RefreshBounds()
{
    Mesh* root = GetModel().GetRootMesh();
    // If the mesh gives no bounds, the last ones stay in use.
    if (MathPrim::OBBf box; root && root->GetPosedBounds(GetPoseContext(), mParts->meshInstance.get(), box))
    {
        mParts->bound.SetOBB(box);
    }
}

void RenderModelInstance::InvalidateMeshInstance()
{
    mDisplayOverrides.RequestCopy();
    if (mParts->meshInstance)
    {
        mParts->meshInstance->Invalidate();
    }
}

void RenderModelInstance::UpdateLitObject(const Math::Matrix43f& world, bool fades)
{
    if (LightManager* lightManager = LightManager::Instance())
    {
        lightManager->UpdateLitObject(world, fades, mParts->litObject);
    }
}

void RenderModelInstance::UpdateModelLights(const Math::Matrix43f& world)
{
    LightManager* lightManager = LightManager::Instance();
    const RenderModel& model = GetModel();
    for (size_t i = 0; lightManager && i < mParts->lights.size(); ++i)
    {
        // A copy, so that the model keeps its light in local space for other instances and the
        // next call.
        LightInfo light = model.GetLight(i);
        const Math::Matrix43f* bone = model.GetBoneMatrix(model.FindBone(light.name), mParts->pose);
        // Row vectors: the light's own place comes first, then the bone, then the world. Without
        // rotations, a light at (0, 1, 0) on a bone at (0, 2, 0) in a world at (5, 0, 0) ends at
        // (5, 3, 0). A light whose name matches no bone is placed by the world alone.
        Math::Matrix43f place = Matrix43::FromQuaternionTranslation(light.orientation, light.position) *
                                (bone ? *bone * world : world);
        light.position = place.row[3];
        // Scale is taken out first, since a quaternion can only stand for a rotation.
        light.orientation = MathPrim::QuaternionFromMatrix(Matrix43::Orthonormalize(place));
        // The first call adds the light and keeps its handle; later calls move the same light.
        if (LightHandle& handle = mParts->lights[i]; handle)
        {
            lightManager->UpdateLight(handle, light);
        }
        else
        {
            handle = lightManager->AddLight(light);
        }
    }
}

void RenderModelInstance::RemoveModelLights()
{
    LightManager* lightManager = LightManager::Instance();
    for (LightHandle& handle : mParts->lights)
    {
        if (handle && lightManager)
        {
            lightManager->RemoveLight(handle);
        }
        // Emptied even without a manager, so that a later UpdateModelLights adds the light anew
        // and does not update a stale handle.
        handle = {};
    }
}

// Without a manager, mesh or attributes, or if these refuse scars, no record is made; the methods
// below test for that.
void RenderModelInstance::CreateScarRecord()
{
    ObjectScar::Manager* manager = ObjectScar::Manager::Instance();
    if (manager && mParts->meshInstance && mAttributes && !ObjectScar::AreScarsRefused(mAttributes))
    {
        mParts->scars = manager->CreateRecord(*this, mAttributes);
    }
}

void RenderModelInstance::MarkScarActive()
{
    if (mParts->scars)
    {
        mParts->scars->MarkActive();
    }
}

void RenderModelInstance::ClearScarActive()
{
    if (mParts->scars)
    {
        mParts->scars->ClearActive();
    }
}

void RenderModelInstance::UpdateForScars()
{
    UpdatePose();
    // Forced, because a mesh that counts as up to date may have been filled with display
    // overrides.
    UpdateMeshInstance(true);
    mDisplayOverrides.RequestCopy(); // scars are fitted to meshes that are filled without overrides
}

void RenderModelInstance::AddScar(const ObjectScar::Request& request)
{
    // Posing all vertices is expensive, and most hits happen out of sight.
    ObjectScar::Manager* manager = ObjectScar::Manager::Instance();
    if (!manager || !manager->IsEnabled() || !mParts->scars || !mParts->scars->IsActive())
    {
        return;
    }
    // The targets are collected from the mesh as it is posed now, so this has to come first.
    UpdateForScars();
    std::vector<ScarTarget> targets;
    manager->CollectTargets(targets, *this);
    manager->AddScar(targets, *mParts->scars, request);
}

void RenderModelInstance::UpdateScars()
{
    ObjectScar::Manager* manager = ObjectScar::Manager::Instance();
    if (!manager || !HasScars())
    {
        return;
    }
    // Scars are drawn under the same display overrides as the mesh; each Apply is paired with a
    // Restore.
    UpdateMeshInstance(mDisplayOverrides.Apply());
    manager->DrawScars(*mParts->scars);
    mDisplayOverrides.Restore();
}

// Overrides are applied before the mesh is filled. Lit object and shader override are global to
// manager and device, so they are set just around Display and taken back at once, or the next
// instance would be drawn with them.
void RenderModelInstance::Render()
{
    AssertMainThread();
    LightManager* lightManager = LightManager::Instance();
    // Null without a variant, so push and pop below depend on the same pointer and stay paired.
    sp::Device* variantDevice = mMeshVariant ? sp::Device::Instance() : nullptr;
    if (!mParts->hasShownParts)
    {
        RefreshMeshInstance();
    }
    UpdateMeshInstance(mDisplayOverrides.Apply());
    if (lightManager)
    {
        lightManager->SetCurrentLitObject(mParts->litObject);
    }
    if (variantDevice)
    {
        variantDevice->PushShaderOverride(mMeshVariant);
    }
    if (mParts->meshInstance)
    {
        GetModel().Display(*mParts->meshInstance);
    }
    if (variantDevice)
    {
        variantDevice->PopShaderOverride();
    }
    if (lightManager)
    {
        lightManager->ClearCurrentLitObject();
    }
    mDisplayOverrides.Restore();
}

// Called with the number of updates still ahead of this one. The object itself is fetched first,
// in two halves, since the later stages read pointers from it: with 800 bytes, 5 fetches the first
// 400 and 4 the rest. Then 3 adds the motion tree and 2 the pose.
void RenderModelInstance::FetchForUpdate(int updatesBefore) const
{
    constexpr size_t half = sizeof(RenderModelInstance) / 2;
    if (updatesBefore >= 4)
    {
        Prefetch(reinterpret_cast<const std::byte*>(this) + (updatesBefore == 4 ? half : 0), half);
        return;
    }
    mParts->playList.FetchForUpdate(updatesBefore);
    if (updatesBefore == 3)
    {
        mParts->motionTree.FetchForUpdate();
    }
    else if (updatesBefore == 2)
    {
        Prefetch(mParts->pose.GetMemberPtr(0), mParts->pose.GetSize());
    }
}

void RenderModelInstance::FetchForDraw(int drawsBefore) const
{
    if (drawsBefore == 5)
    {
        // Covers the object from the mesh pointer to its end, as this + 1 is the first address
        // past it.
        const auto* start = reinterpret_cast<const char*>(&mParts->meshInstance);
        return Prefetch(start, size_t(reinterpret_cast<const char*>(this + 1) - start));
    }
    if (const LightManager* lights = LightManager::Instance())
    {
        lights->FetchLitObject(mParts->litObject, drawsBefore);
    }
    const MeshInstance* mesh = mParts->meshInstance.get();
    // The mesh instance is fetched one stage before its own FetchForDraw has to read from it.
    if (drawsBefore == 4)
    {
        Prefetch(mesh, sizeof(MeshInstance));
    }
    else if (mesh)
    {
        mesh->FetchForDraw(drawsBefore);
    }
    mDisplayOverrides.FetchForDraw(drawsBefore);
}

int RenderModelInstance::TriggerEvent(const Math::Matrix43f* transform, dca::Key event, bool allowsLooping,
                                      float timeOffset)
{
    const int previous = mEventSerial;
    const int handle = mEventSerial = GetNextTriggerHandle(previous); // now: the action may trigger others
    const dca::Context::TriggerScope trigger(*mContext, handle, allowsLooping, transform);
    if (GetModel().GetActions().TriggerAction(event, *mContext, &GetData(), timeOffset))
    {
        return handle;
    }
    // Nothing was started, so the number is free again: after 7, a failed try with 8 goes back to
    // 7. The caller gets 0, which StopAction ignores.
    mEventSerial = previous;
    return 0;
}

void RenderModelInstance::StopAction(int handle)
{
    if (handle != 0)
    {
        mContext->StopAction(handle);
    }
}

void RenderModelInstance::GetMarkerTransform(int marker, Math::Matrix43f& out) const
{
    mParts->markers.GetMarkerTransform(marker, mParts->pose, out);
}

void RenderModelInstance::GetBoneTransforms(std::vector<Math::Matrix43f>& out) const
{
    const Skeleton* skeleton = GetModel().GetSkeleton();
    // Entries match bone indices. A model without a skeleton empties the list, and a bone without
    // a matrix gets the identity so that the others keep their places.
    out.resize(skeleton ? skeleton->GetBoneCount() : 0);
    for (size_t i = 0; i < out.size(); ++i)
    {
        const Math::Matrix43f* bone = GetModel().GetBoneMatrix(int(i), mParts->pose);
        out[i] = bone ? *bone : Math::Identity43;
    }
}

// Tests the pose as it stands without updating it. Without a mesh there is no hit.
bool RenderModelInstance::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key* bone,
                                       bool perTriangle)
{
    mDisplayOverrides.RequestCopy(); // the query fills the meshes without them
    return mParts->meshInstance &&
           GetModel().IntersectRay(mParts->pose, mParts->visibleParts, *mParts->meshInstance, ray, hit, bone,
                                   perTriangle);
}

bool RenderModelInstance::IntersectSphere(const MathPrim::Spheref& sphere, Math::Vector3f& contact)
{
    mDisplayOverrides.RequestCopy();
    return mParts->meshInstance && GetModel().IntersectSphere(mParts->pose, mParts->visibleParts,
                                                              *mParts->meshInstance, sphere, contact);
}

void RenderModelInstance::AddModelOverride(int32_t id, std::unique_ptr<ModelOverride> override)
{
    AssertMainThread();
    // A null override is ignored and does not remove the one under that id. A new one replaces it,
    // and the pose is evaluated again to lose the traces of the old.
    if (override)
    {
        mModelOverrides[id] = std::move(override);
        MarkAnimationChanged();
    }
}

void RenderModelInstance::RemoveModelOverride(int32_t id)
{
    AssertMainThread();
    // The override is already written into the pose, so only a fresh evaluation brings the
    // animated values back.
    if (mModelOverrides.erase(id) > 0)
    {
        MarkAnimationChanged();
    }
}

void RenderModelInstance::AddDisplayOverride(int32_t id, std::unique_ptr<DisplayOverride> override)
{
    if (override)
    {
        mDisplayOverrides.Add(id, std::move(override));
    }
}

void RenderModelInstance::SetMeshVariant(const char* name)
{
    AssertMainThread();
    // A null or empty name turns the variant off.
    const Dictionary::Key variant = name && *name ? KeyOf(name) : Dictionary::Key::INVALID;
    if (std::exchange(mMeshVariant, variant) != variant)
    {
        FindVariantSupport();
    }
}

// One material whose shader has the option is enough. The answer depends on the model's materials,
// so it is found again when the variant or the model changes.
void RenderModelInstance::FindVariantSupport()
{
    const Mesh* root = mMeshVariant ? GetModel().GetRootMesh() : nullptr;
    mIsVariantSupported = false;
    for (uint32_t i = 0; root && i < root->GetMaterialCount() && !mIsVariantSupported; ++i)
    {
        const Material* material = root->GetMaterial(i);
        const sp::ShaderSource* shader = material ? material->GetShader().GetSource() : nullptr;
        mIsVariantSupported =
            shader && std::ranges::count(shader->options, mMeshVariant, &sp::ShaderSource::Option::name) > 0;
    }
}

bool RenderModelInstance::AttachTo(RenderModelInstance* parent, Dictionary::Key metaRig)
{
    const MetaRig* rig = parent ? parent->GetModel().FindMetaRig(metaRig) : nullptr;
    // Climbs from the new parent and gives up the rig if it meets this instance, which would close
    // a circle. With A attached to B, attaching B to A passes A, reaches B and fails. A failed
    // call leaves the present attachment as it was.
    for (const RenderModelInstance* above = parent; above && rig; above = above->GetAttachmentParent())
    {
        rig = above == this ? nullptr : rig;
    }
    if (!rig)
    {
        return false;
    }
    Detach();
    // The rig pointer leads into the parent's model, which is why OnModelReplaced detaches the
    // children before the swap.
    mAttachment = std::make_unique<Attachment>(Attachment{parent, rig});
    parent->mChildren.push_back(this);

    const RunTimeStruct::Layout& layout = GetModel().GetPoseLayout();
    const RunTimeStruct::TypeInfo* matrix = RunTimeStruct::GetTypeInfo_Math_Matrix43f();
    // Starts with all members as the child's own; those copied from the parent are cleared below
    // and then left out of its evaluation.
    FillMask(mAttachment->ownMembers, uint32_t(layout.GetMemberCount()), true);
    for (const MetaRig::Entry& entry : rig->entries)
    {
        // Bones the child lacks are passed over. For the others the parent's Rider_MetaRig_Spine
        // goes to the child's MetaRig_Spine.
        if (const int member = layout.GetMemberIndex(entry.rigPoseKey); member >= 0)
        {
            mAttachment->ownMembers.Set(uint32_t(member), false);
            mAttachment->copier.AddRef({entry.bonePoseKey, 1, matrix}, {entry.rigPoseKey, 1, matrix});
        }
    }

    // Needed for the forced update to evaluate at all. The rig's members are then posed in the
    // parent before the child copies them, and the bounds are taken last, from the finished pose.
    parent->MarkAnimationChanged();
    parent->UpdatePose({}, rig->members, true, false);
    parent->UpdateMeshInstance();
    UpdatePose(true);
    UpdateMeshInstance();
    RefreshBounds();
    return true;
}

// Harmless when nothing is attached. The parent is reached through the attachment, so the list is
// cleaned before the reset; the mark makes the child evaluate the bones it had left to the parent.
void RenderModelInstance::Detach()
{
    if (mAttachment)
    {
        std::erase(mAttachment->parent->mChildren, this);
        mAttachment.reset();
        MarkAnimationChanged();
    }
}
}
