#pragma once

#include <memory>
#include <span>
#include <vector>

#include "physics/world/AnimatorData.h"
#include "physics/world/CollisionGroupTable.h"
#include "physics/world/GlobalDataStore.h"
#include "physics/world/Phantom.h"

namespace Phy
{
/// Rigid bodies that are only there to be seen, whatever engine moves them. Bodies and joints come and go in
/// batches, at the latest before the next step. Main thread, but for QueueImpulse.
class World
{
public:
    struct ConstraintRequest
    {
        ConstraintNode* node;
        Entity *a, *b;
    };

    /// Entities of an object.
    struct Counts
    {
        size_t before, after;

        bool operator==(const Counts&) const = default;
    };

    explicit World(std::unique_ptr<GlobalDataStore> globals);
    virtual ~World();

    // What the engine does ----------------------------------------------------------------------------------

    /// Past the batches. False: at the end of the running step.
    virtual bool RemoveEntityNow(Entity& entity) = 0;
    virtual void SetEntityMotion(Entity& entity, MotionType motion) = 0;
    virtual void SetStepRate(float hertz) { mStepRate = hertz; }
    virtual void SetNumThreads(int) {}

    /// Nothing happens without a name.
    virtual void SaveSnapshot(const char* fileName) = 0;

    /// Appends an entity for each request whose node has a body for this engine.
    virtual void AddRigidBodies(std::span<const RigNode::Body> requests, const Math::Matrix43f& transform,
                                bool activate, Entities& out) = 0;

    /// Deletes them, and empties the list.
    virtual void DisableRigidBodies(Entities& entities) = 0;

    // Likewise.
    virtual void AddConstraints(std::span<const ConstraintRequest> requests, Constraints& out) = 0;
    virtual void RemoveConstraints(Constraints& constraints) = 0;

    /// Removals first.
    virtual void FlushBatches() = 0;
    virtual bool IsBatchEmpty() const = 0;

    // Between these two nothing waits in a batch.
    virtual void BeginImmediate() = 0;
    virtual void EndImmediate() = 0;
    virtual bool IsImmediate() const = 0;

    /// Before the first step.
    virtual void InitStepTime() = 0;

    /// Gives the clock, and the time that the bodies stand at.
    virtual void Step(float seconds, float& time, float& stepStartTime) = 0;

    /// The table outlives the world's use of it.
    virtual void InstallCollisionFilter(const CollisionGroupTable& groups) = 0;
    virtual void CreatePhantom(Phantom& phantom) = 0;
    virtual void DestroyPhantom(Phantom& phantom) = 0;

    /// For when the ground has changed.
    virtual void WakeBodiesIn(const MathPrim::BoundingBox& box) = 0;

    // A frame -----------------------------------------------------------------------------------------------

    /// Flushes, applies the impulses and steps. Nothing happens in less than a microsecond.
    void Advance(float seconds);
    bool IsStepping() const { return mIsStepping; }

    /// Seconds by which the bodies are behind the clock.
    float GetLag() const { return mTime > mStepStartTime ? mTime - mStepStartTime : 0; }
    float GetStepRate() const { return mStepRate; }

    // Phantoms ----------------------------------------------------------------------------------------------

    /// It acts before the next step. Dropped when there are too many phantoms. Any thread, outside the step.
    void QueueImpulse(std::unique_ptr<ForceImpulseBase> impulse);

    /// Not owned. False when there are too many.
    bool AddPhantom(Phantom& phantom);

    /// Deletes the impulses that have left the world.
    void PurgeImpulses();
    void DestroyAllPhantoms();

    /// Those that are too many go at once.
    void SetMaxPhantoms(size_t count);
    size_t GetMaxPhantoms() const { return mMaxPhantoms; }
    const std::vector<Phantom*>& GetPhantoms() const { return mPhantoms; }

    // Rigs. One that the blueprint lacks is warned of, and changes nothing ----------------------------------

    static const RigNode* LookupBlueprintRig(const Inv::ResourceRef& blueprint, Dictionary::Key rig);

    /// Makes the bodies that are missing, all or none, and gives the others the rig's kind of motion. The new
    /// ones are the last of the object.
    Counts AddRig(const Inv::ResourceRef& blueprint, Dictionary::Key rig, const Math::Matrix43f& transform,
                  AnimatorData& object);
    void RemoveRig(const Inv::ResourceRef& blueprint, Dictionary::Key rig, AnimatorData& object);

    /// Those of the rig's bodies that the source has go on as they were, with the rig's tags and kinds of
    /// motion. Joints to what stays behind are broken.
    void TransferRig(const Inv::ResourceRef& blueprint, Dictionary::Key rig, AnimatorData& source,
                     AnimatorData& target);
    void CloneAnimatorData(const AnimatorData& source, const Math::Matrix43f& transform,
                           AnimatorData& target);
    void RemoveAnimatorData(AnimatorData& object);

    /// For a blueprint that was loaded anew. What it has no name for any more goes.
    void RebindAnimatorData(AnimatorData& object, const Inv::ResourceRef& blueprint);

    const GlobalDataStore& GetGlobals() const { return *mGlobals; }
    CollisionGroupTable& GetCollisionGroups() { return mGroups; }

    std::unique_ptr<Entity> ground; // may be null

private:
    void DropPhantom(size_t place);
    void AddPendingBodies(std::span<const RigNode::Body> pending, const Math::Matrix43f& transform,
                          AnimatorData& object);
    void AddPendingConstraints(std::span<const ConstraintRequest> pending, AnimatorData& object);
    void Discard(Entities& entities, Constraints& constraints);

    const std::unique_ptr<GlobalDataStore> mGlobals;
    CollisionGroupTable mGroups;
    std::vector<Phantom*> mPhantoms;
    size_t mMaxPhantoms;
    float mTime = 0, mStepStartTime = 0;
    bool mIsStepping = false;
    float mStepRate = 30;
    std::vector<std::unique_ptr<ForceImpulseBase>> mImpulses;
};
}
