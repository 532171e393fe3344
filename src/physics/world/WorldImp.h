#pragma once

#include "kits/physics/World.h"
#include "physics/world/World.h"

namespace HavokPhy
{
class Constraint;
class MultithreadedStepper;

/// The world over kits/physics. It steps at a fixed rate of 20 to 120 Hz, by at most a fifteenth of a second
/// a frame. Contacts are told on the calling thread, right after the step that found them.
class WorldImp final : public Phy::World
{
public:
    static constexpr size_t LargestBatch = 384;

    WorldImp(std::unique_ptr<Phy::GlobalDataStore> globals, bool isMultithreaded);
    ~WorldImp() override;

    bool RemoveEntityNow(Phy::Entity& entity) override;
    void SetEntityMotion(Phy::Entity& entity, Phy::MotionType motion) override;
    void SetStepRate(float hertz) override;
    void SetNumThreads(int count) override;
    void SaveSnapshot(const char* fileName) override;
    void AddRigidBodies(std::span<const Phy::RigNode::Body> requests, const Math::Matrix43f& transform,
                        bool activate, Phy::Entities& out) override;
    void DisableRigidBodies(Phy::Entities& entities) override;
    void AddConstraints(std::span<const ConstraintRequest> requests, Phy::Constraints& out) override;
    void RemoveConstraints(Phy::Constraints& constraints) override;
    void FlushBatches() override;
    bool IsBatchEmpty() const override;
    void BeginImmediate() override;
    void EndImmediate() override { mIsImmediate = false; }
    bool IsImmediate() const override { return mIsImmediate; }
    void InitStepTime() override;
    void Step(float seconds, float& time, float& stepStartTime) override;
    void InstallCollisionFilter(const Phy::CollisionGroupTable& groups) override;
    void CreatePhantom(Phy::Phantom& phantom) override;
    void DestroyPhantom(Phy::Phantom& phantom) override;
    void WakeBodiesIn(const MathPrim::BoundingBox& box) override;

    hkWorld& GetKitWorld() const { return *mKitWorld; }

private:
    /// Keeps the new contacts of a step, which may run on a worker.
    struct CollListener final : hkCollisionListener
    {
        void contactPointAddedCallback(PhysKit::NewContact& contact) override;

        std::vector<Phy::Contact> contacts;
    };

    void FlushRemovals();
    void FlushAdditions();
    bool ActivateConstraint(Constraint& constraint);

    PhysKit::Ref<hkWorld> mKitWorld;
    std::vector<hkRigidBody*> mAdditions; // their entities hold them
    std::vector<Constraint*> mPendingConstraints;
    std::vector<hkRigidBody*> mRemovals; // each with a reference
    bool mActivatesAdditions = false, mIsImmediate = false;
    float mFixedStep = 0; // seconds
    CollListener mListener;
    std::unique_ptr<MultithreadedStepper> mStepper; // null: the caller steps
};

std::unique_ptr<WorldImp> CreateWorld(std::unique_ptr<Phy::GlobalDataStore> globals, bool isMultithreaded);
}
