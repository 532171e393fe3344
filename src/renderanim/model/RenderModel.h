#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "dca/Behaviour.h"
#include "kits/calc/Camera.h"
#include "kits/core/BoundVolume.h"
#include "renderanim/CustomAttributes.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/anim/AnimEvents.h"
#include "renderanim/anim/MotionTree.h"
#include "renderanim/anim/Pose.h"
#include "renderanim/anim/Skeleton.h"
#include "renderanim/light/LightInfo.h"
#include "renderanim/light/LitObject.h"
#include "renderanim/mesh/AutoLod.h"
#include "renderanim/mesh/MeshGroup.h"
#include "renderanim/model/LODSelector.h"
#include "renderanim/model/MeshSelector.h"

namespace ra
{
/// A named place on a model, for effects, sounds and whatever else hangs on it.
struct Marker
{
    Dictionary::Key name;
    Dictionary::Key parent{};                     // a bone's name; INVALID for none
    Math::Matrix43f transform = Math::Identity43; // relative to the parent
    CustomAttributes attributes{};
};

struct ModelCamera
{
    static constexpr size_t LongestName = 64;

    std::string name;
    MathPrim::Camera camera{};
};

/// Bones that another model can borrow: all that are named PREFIX + "MetaRig_...", where one of them is
/// PREFIX + "MetaRig_Pelvis". The borrower's bones have the same names without the prefix.
struct MetaRig
{
    struct Entry
    {
        Dictionary::Key rigName, rigPoseKey; // without the prefix
        Dictionary::Key boneName, bonePoseKey;
        int member; // of the pose
    };

    Dictionary::Key key; // the prefix
    BitArray members{};  // its bones and their ancestors
    std::vector<Entry> entries{};
};

/// What all objects of one look share: meshes, skeleton, animations, markers, and the data that decides what
/// they do. A resource of RenderModelTypeInfo.
///
/// It is filled by the loader, by a tool, or by copying one model and merging others into the copy. After
/// FinishLoad it is only read, from any thread.
class RenderModel : public Inv::NamedResource, public CustomAttributeBaseObject
{
public:
    /// Hears that a model was loaded anew. It is then a listener of the replacement, and must leave that one.
    class Listener
    {
    public:
        virtual void OnModelReplaced(const Inv::ResourceRef& replacement) = 0;

    protected:
        ~Listener() = default;
    };

    using MarkerGroups = std::map<Dictionary::Key, std::vector<Dictionary::Key>>;

    RenderModel();

    /// Shares meshes, materials, animations and motion tree with the source, which it keeps alive.
    explicit RenderModel(const Inv::ResourceRef& source);

    ~RenderModel() override;
    RenderModel(const RenderModel&) = delete;
    RenderModel& operator=(const RenderModel&) = delete;

    // Building ----------------------------------------------------------------------------------------------

    /// The group goes into the bag. Null leaves the model without geometry.
    void SetRootMesh(std::unique_ptr<MeshGroup> root);
    void SetSkeleton(std::unique_ptr<Skeleton> skeleton);
    void AddCamera(const ModelCamera& camera) { mCameras.push_back(camera); }

    /// It moves with the bone of its name, if there is one, and is then placed relative to that bone.
    void AddLight(const LightInfo& light) { mLights.push_back(light); }

    void AddMarker(const Marker& marker);
    void SetMarker(size_t index, const Marker& marker);
    void ResizeMarkers(size_t count);
    void ShareMotionTree(const RenderModel& other) { mMotionTree = other.mMotionTree; }

    /// Keeps a model alive whose objects this one uses.
    void AddSource(const Inv::ResourceRef& source);

    /// Takes in all of the other model but its cameras and lights, and adds it to the sources. What has the
    /// same name is replaced. False, with a warning and without a change, when skeletons or lights don't
    /// agree.
    bool Merge(const Inv::ResourceRef& added);

    /// Derives the pose layout, the reference pose, the bounds and all bindings. Main thread.
    void FinishLoad();

    // Contents ----------------------------------------------------------------------------------------------

    // clang-format off
    ObjectBag& GetBag() { return mBag; }
    const ObjectBag& GetBag() const { return mBag; }
    MotionTree& GetMotionTree() { return *mMotionTree; }
    const MotionTree& GetMotionTree() const { return *mMotionTree; }
    AnimEventTable& GetAnimEvents() { return mAnimEvents; }
    const AnimEventTable& GetAnimEvents() const { return mAnimEvents; }
    dca::DataBP& GetData() { return mData; }
    const dca::DataBP& GetData() const { return mData; }
    dca::BehaviourBPContainer& GetBehaviours() { return mBehaviours; }
    const dca::BehaviourBPContainer& GetBehaviours() const { return mBehaviours; }
    dca::ActionContainer& GetActions() { return mActions; }
    const dca::ActionContainer& GetActions() const { return mActions; }
    MeshSelector& GetMeshSelectors() { return mMeshSelectors; }
    const MeshSelector& GetMeshSelectors() const { return mMeshSelectors; }
    LODSelectorSet& GetLODSelectors() { return mLodSelectors; }
    const LODSelectorSet& GetLODSelectors() const { return mLodSelectors; }
    AutoLodList& GetAutoLod() { return mAutoLod; }
    const AutoLodList& GetAutoLod() const { return mAutoLod; }

    /// The name of a group stands for any one of its markers.
    MarkerGroups& GetMarkerGroups() { return mMarkerGroups; }
    const MarkerGroups& GetMarkerGroups() const { return mMarkerGroups; }

    /// The actions that an instance starts, in this order, when it is reset.
    std::vector<dca::Key>& GetStrings() { return mStrings; }
    const std::vector<dca::Key>& GetStrings() const { return mStrings; }
    // clang-format on

    // Both may be null.
    MeshGroup* GetRootMesh() const { return mRootMesh; }
    const Skeleton* GetSkeleton() const { return mSkeleton.get(); }

    // An index out of range is fatal.
    size_t GetCameraCount() const { return mCameras.size(); }
    const ModelCamera& GetCamera(size_t index) const;
    size_t GetLightCount() const { return mLights.size(); }
    const LightInfo& GetLight(size_t index) const;
    size_t GetMarkerCount() const { return mMarkers.size(); }
    const Marker& GetMarker(size_t index) const;

    /// It stands in for a model that could not be loaded.
    bool IsPlaceholder() const { return mIsPlaceholder; }
    void MarkAsPlaceholder() { mIsPlaceholder = true; }

    // What FinishLoad derives -------------------------------------------------------------------------------

    // Fatal before.
    const RunTimeStruct::Layout& GetPoseLayout() const;
    const RunTimeStruct::Buffer& GetRefPose() const;

    const PoseBinding& GetPoseBinding() const { return mPoseBinding; }
    const dca::ConditionCollectionBP& GetConditions() const { return mConditions; } // of the motion tree
    const BitArray& GetAllParts() const { return mAllParts; }
    LightRequirementsHandle GetLightRequirements() const { return mLightRequirements; }

    /// Around the reference pose with all parts.
    const BoundVolume& GetBoundVolume() const { return mBound; }

    /// The members of the pose that the visible parts need; all of them without `useParts`.
    void CombinePartMasks(BitArray& members, const BitArray& visibleParts, bool useParts) const;

    /// The members of a camera; empty out of range.
    const BitArray& GetCameraMask(size_t index) const;
    bool GetCameraFromPose(size_t index, const RunTimeStruct::Buffer& pose, MathPrim::Camera& out) const;

    /// Null when there is none.
    const MetaRig* FindMetaRig(Dictionary::Key key) const;

    /// 0, 1, 2 and so on, in the order in which keys are first asked for. Main thread.
    uint32_t GetKeyIndex(Dictionary::Key key);

    // Attachments: the markers, and numbered on behind them, the bones --------------------------------------

    size_t GetAttachmentCount() const;

    /// A marker, a bone, any member of a group, "root_bone", or "random" for any attachment. -1 for "none"
    /// and for unknown names.
    int FindMarkerIndex(const char* name) const;

    /// In the model's space. The identity for an index that names nothing.
    void GetMarkerTransform(Math::Matrix43f& out, int attachment, const RunTimeStruct::Buffer& pose) const;

    /// Null for a bone that is not in the skeleton or not in the pose.
    const Math::Matrix43f* GetBoneMatrix(int bone, const RunTimeStruct::Buffer& pose) const;

    /// -1 without such a bone.
    int FindBone(Dictionary::Key name) const { return mSkeleton ? mSkeleton->FindBone(name) : -1; }

    // The root mesh in a pose. Without one nothing happens. Main thread -------------------------------------

    /// Brings the mesh instance up to date: its pose alone, or all that it takes from the materials too.
    void QueryRootMesh(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                       MeshInstance& instance, bool hasNewMaterials = true) const;
    bool IntersectSphere(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                         MeshInstance& instance, const MathPrim::Spheref& sphere,
                         Math::Vector3f& contact) const;

    /// Only what lies inside the bound volume is hit.
    bool IntersectRay(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts, MeshInstance& instance,
                      const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key* bone,
                      bool perTriangle) const;
    bool GetRootMeshBox(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                        MathPrim::OBBf& box) const;
    void RootMeshVisibility(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                            MeshInstance& instance, bool& visible) const;
    void Display(MeshInstance& instance) const;

    // Where rain splashes. Main thread ----------------------------------------------------------------------

    bool BuildSplashSeeds(float density);
    bool HasSplashSeedsFor(float density) const { return mSplashDensity < 0 || mSplashDensity == density; }

    /// Appends those that face up, in the world; posed when there is an instance. Gives the area that they
    /// stand for, 0 without any.
    float GetSplashSeeds(const RunTimeStruct::Buffer& pose, const BitArray& visibleParts,
                         const MeshInstance* instance, const Math::Matrix43f& world,
                         std::vector<SplashSeed>& seeds) const;

    // Listeners. Any thread, also from inside a notification ------------------------------------------------

    void AddListener(Listener* listener);
    void RemoveListener(Listener* listener);
    void NotifyReplaced(const Inv::ResourceRef& replacement);

private:
    struct CameraBinding
    {
        RunTimeStruct::Ref transform, fov, nearPlane, farPlane;
        BitArray members{};
    };

    explicit RenderModel(const RenderModel& source, std::nullptr_t);

    void BuildPoseLayout();
    void BuildPartMasks(const std::vector<RunTimeStruct::Layout>& partLayouts);
    void BuildReferencePose();
    void BuildMetaRigs();
    void BuildLightRequirements();
    void BuildMarkerBones();
    void ComputeBound();
    void AddBoneAndAncestors(int bone, BitArray& members) const;

    bool CanMergeSkeleton(const RenderModel& added) const;
    bool CanMergeLights(const RenderModel& added) const;
    void WarnOfSharedMeshNames(const RenderModel& added) const;
    void MergeSkeleton(const Skeleton& added);
    void MergeRootMesh(const MeshGroup& added);
    void MergeMotionTree(const RenderModel& added);
    void MergeMarkers(const RenderModel& added);
    void MergeBehavioursAndActions(const RenderModel& added);
    void MergeSelectors(const RenderModel& added);

    std::vector<Inv::ResourceRef> mSources; // first, so that they go last
    ObjectBag mBag;
    MeshGroup* mRootMesh = nullptr;
    std::unique_ptr<Skeleton> mSkeleton;
    std::shared_ptr<MotionTree> mMotionTree;
    AnimEventTable mAnimEvents;
    std::vector<Marker> mMarkers;
    MarkerGroups mMarkerGroups;
    std::vector<LightInfo> mLights;
    std::vector<ModelCamera> mCameras;
    dca::DataBP mData;
    dca::BehaviourBPContainer mBehaviours;
    dca::ActionContainer mActions;
    std::vector<dca::Key> mStrings;
    MeshSelector mMeshSelectors;
    LODSelectorSet mLodSelectors;
    AutoLodList mAutoLod;
    bool mIsPlaceholder = false;

    bool mIsPoseValid = false;
    RunTimeStruct::Layout mPoseLayout;
    RunTimeStruct::Buffer mRefPose;
    PoseBinding mPoseBinding;
    BitArray mAllParts;
    std::vector<BitArray> mPartMasks; // for each part the members that it needs
    std::vector<int> mMarkerBones;
    std::vector<CameraBinding> mCameraBindings;
    std::vector<MetaRig> mMetaRigs;
    dca::ConditionCollectionBP mConditions;
    LightRequirementsHandle mLightRequirements;
    BoundVolume mBound;
    std::map<Dictionary::Key, uint32_t> mKeyIndex;
    float mSplashDensity = 0; // that the seeds were built for; negative: for any
    bool mHasSplashSeeds = false;

    std::vector<Listener*> mListeners;
    std::vector<std::vector<Listener*>*>
        mNotifications; // those still to be told, of each one that is going on
};
}
