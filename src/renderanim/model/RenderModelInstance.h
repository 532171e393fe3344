#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "renderanim/anim/MotionTreeInstance.h"
#include "renderanim/anim/VariableModifier.h"
#include "renderanim/model/DCAContext.h"
#include "renderanim/model/InstanceMarkers.h"
#include "renderanim/model/OverrideStack.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/scars/ScarRecord.h"

class KeyValueContainer;

namespace ra
{
/// One object that shows a model: its animations, pose, visible parts, variables and running actions.
///
/// The owner calls Reset once, and then in each frame Update, SetLODValue, UpdatePose, the context's Update,
/// UpdateLitObject and Render. One thread at a time: the first three may run on a worker, all that touches
/// meshes or lights belongs to the main thread.
///
/// When its model is loaded anew it starts again on the new one. Its context, the values of its data, its
/// overrides and its attachments stay; marker numbers, play states and callbacks on its data do not.
class RenderModelInstance final : private RenderModel::Listener, private ObjectScar::Owner
{
public:
    enum Mode : int
    {
        Animated = 0,
        Frozen = 1 // keeps the pose that it was cloned with, or that its owner writes
    };

    /// Changes the pose after each evaluation.
    class ModelOverride
    {
    public:
        virtual ~ModelOverride() = default;
        virtual void Apply(RunTimeStruct::Buffer& pose) = 0;
    };

    using DisplayOverride = ra::DisplayOverride;

    /// The model must be finished. Without a context it gets a plain one. The attributes belong to the
    /// owner, which keeps them alive; they may be null.
    explicit RenderModelInstance(const Inv::ResourceRef& model, std::unique_ptr<DCAContext> context = nullptr,
                                 const KeyValueContainer* attributes = nullptr);

    /// With the source's pose, visible parts and values.
    RenderModelInstance(const RenderModelInstance& source, Mode mode,
                        std::unique_ptr<DCAContext> context = nullptr,
                        const KeyValueContainer* attributes = nullptr);

    ~RenderModelInstance();
    RenderModelInstance(const RenderModelInstance&) = delete;
    RenderModelInstance& operator=(const RenderModelInstance&) = delete;

    /// Chooses the parts, starts the behaviours that hold and the model's first actions, and starts the
    /// motion tree.
    void Reset();

    // Each frame --------------------------------------------------------------------------------------------

    /// Moves the animations on, and fires their events.
    void Update(float seconds);

    /// Mostly the distance from the eye. True when a level has changed. The variable "LOD" follows the level.
    bool SetLODValue(float value);

    /// Evaluates what the visible parts need, when something has changed. Forced, all members count.
    void UpdatePose(bool force = false) { UpdatePose({}, {}, force, false); }

    /// The members are narrowed to `only` and widened by `also`, unless those are empty.
    void UpdatePose(const BitArray& only, const BitArray& also, bool force, bool ignoreAttachment);

    /// Hands the pose to the meshes, when it has changed. Render does it too.
    void UpdateMeshInstance(bool force = false);

    /// Chooses the lights that shine on it. fades: they come and go gradually.
    void UpdateLitObject(const Math::Matrix43f& world, bool fades);

    /// Lets the model's own lights shine from where it stands, until they are removed.
    void UpdateModelLights(const Math::Matrix43f& world);
    void RemoveModelLights();

    /// At the device's world matrix, with its display overrides.
    void Render();

    /// Asks for the memory that Render reads, with 5, then 4 to 1: each time for what lies behind the last.
    void FetchForDraw(int drawsBefore) const;

    /// The same for Update and UpdatePose.
    void FetchForUpdate(int updatesBefore) const;

    // Scars -------------------------------------------------------------------------------------------------

    /// Null when it takes none: without geometry, without attributes, or with the attribute "NoScar".
    ObjectScar::Record* GetScarRecord() const { return mParts->scars.get(); }

    // It takes scars only between these two, which tell that it is seen.
    void MarkScarActive();
    void ClearScarActive();

    /// Onto what it shows now.
    void AddScar(const ObjectScar::Request& request);
    bool HasScars() const { return mParts->scars && !mParts->scars->GetHits().empty(); }

    /// Draws them over it: after Render, at the same matrix.
    void UpdateScars();

    // Actions -----------------------------------------------------------------------------------------------

    /// Starts the action of that name, the model's or a global one. Gives a handle for StopAction, 0 when
    /// there is no such action. The transform, which may be null, is where it happened.
    int TriggerEvent(const Math::Matrix43f* transform, dca::Key event, bool allowsLooping, float timeOffset);
    void StopAction(int handle);
    void BroadcastToBindings(uint8_t value) { mContext->BroadcastToBindings(value); }

    // Markers: see InstanceMarkers --------------------------------------------------------------------------

    int AddDynamicMarker(const Marker& marker) { return mParts->markers.AddDynamicMarker(marker); }
    void RememberMarker(int marker, const char* name) { mParts->markers.RememberMarker(marker, name); }
    int GetMarkerIndex(const char* name) const { return mParts->markers.GetMarkerIndex(name); }
    void GetMarkerTransform(int marker, Math::Matrix43f& out) const;

    // Queries in the model's space --------------------------------------------------------------------------

    /// Replaces the list by the posed bones, in the order of the skeleton.
    void GetBoneTransforms(std::vector<Math::Matrix43f>& out) const;

    /// One of the model's cameras, as the animations move it. False when there is no such camera.
    bool EvaluateCamera(size_t index, MathPrim::Camera& out);

    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key* bone = nullptr,
                      bool perTriangle = true);
    bool IntersectSphere(const MathPrim::Spheref& sphere, Math::Vector3f& contact);

    /// As of the last RefreshBounds, which every change of the visible parts calls.
    const BoundVolume& GetBoundVolume() const { return mParts->bound; }
    void RefreshBounds();

    // Overrides, applied in the order of their ids. Adding replaces; null is ignored ------------------------

    void AddModelOverride(int32_t id, std::unique_ptr<ModelOverride> override);
    void RemoveModelOverride(int32_t id);
    void AddDisplayOverride(int32_t id, std::unique_ptr<DisplayOverride> override);
    void RemoveDisplayOverride(int32_t id) { mDisplayOverrides.Remove(id); }
    DisplayOverride* GetDisplayOverride(int32_t id) const { return mDisplayOverrides.Find(id); }

    /// The technique that its shaders are drawn with; "" for their own.
    void SetMeshVariant(const char* name);
    bool IsMeshVariantSupported() const { return mIsVariantSupported; } // by any of its materials

    // Borrowing the bones of another instance, which is updated first ---------------------------------------

    /// False, and nothing changes, when the parent is null, hangs on this instance itself, or has no such
    /// rig. It ends with Detach, or with either of the two.
    bool AttachTo(RenderModelInstance* parent, Dictionary::Key metaRig);
    void Detach();
    RenderModelInstance* GetAttachmentParent() const { return mAttachment ? mAttachment->parent : nullptr; }

    // What it is made of ------------------------------------------------------------------------------------

    RenderModel& GetModel() const { return mParts->model; }
    const Inv::ResourceRef& GetModelResource() const { return mParts->resource; }
    const KeyValueContainer* GetAttributes() const { return mAttributes; }
    Mode GetMode() const { return mMode; }
    DCAContext& GetContext() const { return *mContext; }
    dca::Data& GetData() { return mParts->data; }
    const dca::Data& GetData() const { return mParts->data; }
    PlayList& GetPlayList() { return mParts->playList; }
    MotionTreeInstance& GetMotionTree() { return mParts->motionTree; }
    MeshSelectorInstance& GetMeshSelectors() { return mParts->selectors; }
    MeshInstance* GetMeshInstance() const override { return mParts->meshInstance.get(); } // may be null
    const BitArray& GetVisibleParts() const { return mParts->visibleParts; }
    const RunTimeStruct::Buffer& GetPose() const { return mParts->pose; }
    MeshPoseContext GetPoseContext() const override;
    HandleList<LitObject>::Handle GetLitObject() const override { return mParts->litObject; }
    float GetLODValue() const { return mLodValue; }
    int GetLODLevel() const { return mLodLevel; } // -1 before the first SetLODValue

    /// For an owner that moves bones itself, after UpdatePose. The meshes get what it writes.
    RunTimeStruct::Buffer& GetPoseForChange();

    /// Whether UpdatePose has something to do.
    bool IsPoseDirty() const;

    /// On at first. Off, bones that no visible part uses are posed too, and with them their markers.
    void SetPosesOnlyVisibleBones(bool isOn);

    /// Chooses the parts now rather than with the next pose, which a frozen instance never has.
    void ApplyMeshSelectors();

    /// Shows and hides the parts of the mesh instance, and refreshes the bounds.
    void RefreshMeshInstance();
    void InvalidateMeshInstance();

private:
    /// All that belongs to one model, and is made anew for another.
    struct Parts
    {
        Parts(const Inv::ResourceRef& resource, DCAContext& context, const Parts* source);
        ~Parts();

        const Inv::ResourceRef resource;
        RenderModel& model;
        dca::Data data;
        MatrixAnimContext animContext;
        PlayList playList;
        TriggerAnimEvent eventTrigger;
        MotionTreeInstance motionTree;
        dca::BehaviourContainer behaviours;
        MeshSelectorInstance selectors;
        InstanceMarkers markers;
        RunTimeStruct::Buffer pose;
        BitArray visibleParts;
        BoundVolume bound;
        std::unique_ptr<MeshInstance> meshInstance;
        std::unique_ptr<ObjectScar::Record> scars;
        HandleList<LitObject>::Handle litObject;
        std::vector<LightHandle> lights; // one for each of the model's
        bool hasShownParts = false;      // the mesh instance has been told which
    };

    struct Attachment
    {
        RenderModelInstance* parent;
        const MetaRig* rig;
        RunTimeStruct::Copier copier{}; // from the parent's pose
        BitArray ownMembers{};          // those that the parent does not drive
        uint32_t parentPoseCount = 0;   // when it was last copied
    };

    RenderModelInstance(const Inv::ResourceRef& model, const Parts* source, Mode mode,
                        std::unique_ptr<DCAContext> context, const KeyValueContainer* attributes);

    void OnModelReplaced(const Inv::ResourceRef& replacement) override;
    void CreateScarRecord();
    void UpdateForScars() override;
    Mesh& GetScarredMesh() const override { return *GetModel().GetRootMesh(); }
    void MarkAnimationChanged() { mHasAnimationChanged = mIsPoseDirty = true; }
    void BuildPoseMask(const BitArray& only, const BitArray& also, bool force, bool ignoreAttachment);
    void EvaluateAnimation();
    void FindVariantSupport();

    const std::unique_ptr<DCAContext> mContext;
    const KeyValueContainer* const mAttributes;
    const Mode mMode;
    std::optional<Parts> mParts; // never empty; in place, so that references to the data outlast a reload

    std::map<int32_t, std::unique_ptr<ModelOverride>> mModelOverrides;
    OverrideStack mDisplayOverrides;
    std::unique_ptr<Attachment> mAttachment;
    std::vector<RenderModelInstance*> mChildren; // attached to this one
    Dictionary::Key mMeshVariant;
    int mEventSerial = 1;
    float mLodValue = 1;
    int mLodLevel = -1;
    uint32_t mPoseCount = 0; // of its changes

    // Work passes down this row: Update sets the first two, UpdatePose the third.
    bool mHasAnimationChanged = true, mIsPoseDirty = true, mIsMeshDirty = true;
    bool mPosesOnlyVisibleBones = true, mIsVariantSupported = false;

    // Kept for their memory.
    std::vector<const PlayState*> mLayers;
    BitArray mPoseMask;
};
}
