#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "kits/core/Inv.h"
#include "kits/fault/Fault.h"
#include "physics/blueprints/Nodes.h"
#include "physics/blueprints/Rig.h"

namespace Phy
{
inline constexpr uint32_t WarningChannel = dbChannel("PHYW");

template<class T> using SortedPtrMap = std::map<Dictionary::Key, std::unique_ptr<T>>;

/// A rig with its names looked up in the blueprint that holds it.
struct RigNode
{
    struct Body
    {
        RigidBodyNode* node; // null: the blueprint lacks it
        Dictionary::Key collisionTag;
        MotionType motion;
    };

    struct Constraint
    {
        ConstraintNode* node; // null: the blueprint lacks it
        RigidBodyNode *bodyA, *bodyB;
    };

    Rig rig;
    std::vector<Body> bodies;
    std::vector<Constraint> constraints;
};

/// The physics of one kind of object: rigid bodies, constraints, and the rigs that choose among them. Shared
/// by all objects of the kind, and only read once it has been built.
class BluePrint : public Inv::NamedResource
{
public:
    /// One slot for each rigid body, in the order of their keys.
    class SlotLayout : public SlotIndexLayout
    {
    public:
        using SlotIndexLayout::SlotIndexLayout;
    };

    /// What moves with a body of a skeleton.
    struct Dependency
    {
        std::vector<int> followingBones; // those without a body of their own
        std::vector<SlotHandle> childBodies;
        int boneIndex = -1;
    };

    enum Flags : uint32_t
    {
        OrphansWithoutMeshes = 1,
        AlternateOrphans = 2
    };

    using ReloadCallback = void (*)(void* context, const Inv::ResourceRef& replacement);

    BluePrint();
    ~BluePrint() override;

    // These answer false when the name is taken.
    virtual bool AddRig(const char* name, const Rig& rig);

    /// Numbers all slots anew: what was laid out over the old ones must be laid out again.
    virtual bool AddRigidBody(const char* name, std::unique_ptr<RigidBodyNode> node);
    virtual bool AddConstraint(const char* name, std::unique_ptr<ConstraintNode> node);

    /// False when there is no such rig.
    virtual bool SetDefaultRig(const char* name);

    /// Without a name the key of the default rig. INVALID for a name that no blueprint has used.
    Dictionary::Key FindRigKey(const char* name = nullptr) const;

    // Null when the blueprint has none of that name.
    const char* GetRigName(Dictionary::Key key) const;
    RigidBodyNode* FindRigidBody(Dictionary::Key key) const;
    RigidBodyNode* FindRigidBody(const char* name) const;
    ConstraintNode* FindConstraint(Dictionary::Key key) const;
    ConstraintNode* FindConstraint(const char* name) const;
    const RigNode* FindRig(Dictionary::Key key) const;
    const RigNode* FindRig(const char* name) const;

    const SortedPtrMap<RigidBodyNode>& GetRigidBodies() const { return mBodies; }
    const SortedPtrMap<ConstraintNode>& GetConstraints() const { return mConstraints; }
    const SortedPtrMap<RigNode>& GetRigs() const { return mRigs; }
    const SlotLayout& GetSlotLayout() const { return *mLayout; }

    // No body is bound to bone -1.
    bool HasBodyOfBone(int bone) const;
    void CollectBodiesOfBone(int bone, std::vector<RigidBodyNode*>& out) const; // appends

    void AddReloadListener(void* context, ReloadCallback callback);
    void RemoveReloadListener(void* context, ReloadCallback callback);

    /// Calls the listeners, which then listen to the replacement.
    void NotifyReload(const Inv::ResourceRef& replacement);

    /// Adds copies of everything; rigs of one name become one. False when a name or a bone occurs in both:
    /// what was added until then stays.
    bool Merge(const BluePrint& source);

    /// For a new blueprint. It takes the source's name as well.
    bool CopyFrom(const BluePrint& source);

    // Filled when the blueprint is bound to a skeleton.
    SlotContainer<Dependency>::FixedVector dependencies;
    std::vector<RigidBodyNode*> rootBodies;
    uint32_t flags = 0;

private:
    struct ReloadListener
    {
        void* context;
        ReloadCallback callback;

        bool operator==(const ReloadListener&) const = default;
    };

    void RebuildSlotLayout();
    void CreateRigInstance(Dictionary::Key key);
    bool MergeRig(const char* name, const Rig& incoming);
    bool ShareBone(const Rig& a, const Rig& b) const;

    SortedPtrMap<RigidBodyNode> mBodies;
    SortedPtrMap<RigNode> mRigs;
    SortedPtrMap<ConstraintNode> mConstraints;
    Dictionary::Key mDefaultRig;
    std::unique_ptr<SlotLayout> mLayout;
    std::vector<ReloadListener> mListeners;
};
}
