#include "physics/world/WorldImp.h"

#include <algorithm>
#include <atomic>

#include "kits/calc/Vector.h"
#include "kits/vault/FilePath.h"
#include "physics/blueprints/KitNodes.h"
#include "physics/world/CollisionFilter.h"
#include "physics/world/KitEntity.h"
#include "physics/world/KitSystem.h"
#include "physics/world/MultithreadedStepper.h"

namespace HavokPhy
{
namespace
{
/// For a warning that is given fifteen times in a run.
class WarningAllowance
{
public:
    /// What to say at its end; null when it is not to be given.
    const char* Take()
    {
        constexpr long most = 15;
        const long count = ++mCount;
        if (count < most)
        {
            return "";
        }
        if (count == most)
        {
            return "| WARNING COUNT EXCEEDED -- IGNORING FROM NOW ON";
        }
        return nullptr;
    }

private:
    std::atomic<long> mCount = 0;
};

WarningAllowance escapeWarnings, strayWarnings;

class CustomOstraBroadphaseBorder final : public hkBroadPhaseBorder
{
public:
    using hkBroadPhaseBorder::hkBroadPhaseBorder;

    void maxPositionExceededCallback(hkRigidBody* body) override
    {
        if (!body)
        {
            return;
        }
        if (const char* ending = escapeWarnings.Take())
        {
            const Entity* entity = Entity::Of(*body);
            dbWarningfAux(
                Phy::WarningChannel,
                "WARNING: Rigid body [%s] has fallen outside of the broadphase. [Physics BP: %s] %s",
                entity ? entity->GetName() : "<Unknown RB>",
                entity ? Phy::GetBlueprintName(*entity) : "<Unknown BP>", ending);
        }
        hkBroadPhaseBorder::maxPositionExceededCallback(body);
    }
};

struct KitMotion
{
    Phy::CollisionGroup group;
    int type, quality;
};

/// By Phy::MotionType.
constexpr KitMotion KitMotions[] = {{Phy::FixedGroup, PhysKit::MOTION_FIXED, 1},
                                    {Phy::KeyframedGroup, PhysKit::MOTION_KEYFRAMED, 2},
                                    {Phy::DynamicGroup, PhysKit::MOTION_DYNAMIC, 4}};

void ApplyMotion(hkRigidBody& body, Phy::MotionType motion)
{
    const KitMotion& kind = KitMotions[size_t(motion)];
    body.collisionFilterInfo = kind.group;
    body.objectQualityType = kind.quality;
    body.SetMotionType(kind.type, motion == Phy::MotionType::Dynamic);
}

/// The last one takes its place.
template<class T> bool TakeOutOfBatch(std::vector<T*>& batch, const T* item)
{
    const auto found = std::ranges::find(batch, item);
    if (found == batch.end())
    {
        return false;
    }
    *found = batch.back();
    batch.pop_back();
    return true;
}
}

std::unique_ptr<WorldImp> CreateWorld(std::unique_ptr<Phy::GlobalDataStore> globals, bool isMultithreaded)
{
    return std::make_unique<WorldImp>(std::move(globals), isMultithreaded);
}

WorldImp::WorldImp(std::unique_ptr<Phy::GlobalDataStore> globals, bool isMultithreaded)
    : World(std::move(globals))
{
    constexpr float halfHeight = 110;
    const float half = GetGlobals().maxWorldSize / 2;
    SetStepRate(GetStepRate());

    hkWorldCinfo info;
    info.gravity = GetGlobals().gravity;
    info.broadPhaseWorldAabb = {{-half, -halfHeight, -half}, {half, halfHeight, half}};
    info.simulationType = isMultithreaded ? hkWorldCinfo::SIMULATION_TYPE_MULTITHREADED
                                          : hkWorldCinfo::SIMULATION_TYPE_ASYNCHRONOUS;
    mKitWorld = PhysKit::Make<hkWorld>(info);
    mKitWorld->GetFixedBody()->collisionFilterInfo = Phy::FixedGroup;
    mKitWorld->SetBorder(
        PhysKit::Make<CustomOstraBroadphaseBorder>(hkWorldCinfo::BROADPHASE_BORDER_REMOVE_ENTITY).Get());
    mKitWorld->AddCollisionListener(&mListener);
    if (isMultithreaded)
    {
        mStepper = std::make_unique<MultithreadedStepper>(*mKitWorld, 1, StackAreaBytes);
    }
}

WorldImp::~WorldImp()
{
    mKitWorld->RemoveCollisionListener(&mListener);
    mKitWorld->SetBorder(nullptr);
    FlushRemovals();
}

void WorldImp::SetStepRate(float hertz)
{
    World::SetStepRate(hertz);
    mFixedStep = 1 / MathPrim::ClampMinMax(hertz, 120, 20);
}

void WorldImp::SetNumThreads(int count)
{
    if (mStepper)
    {
        mStepper->SetNumThreads(count);
    }
}

void WorldImp::SaveSnapshot(const char* fileName)
{
    if (std::string path = fileName ? fileName : "";
        !path.empty() && (!FilePath::ContainsAlias(path) || FilePath::ConvertFromAlias(path, StreamWrite)))
    {
        mKitWorld->SaveSnapshot(path.c_str());
    }
}

// Bodies ----------------------------------------------------------------------------------------------------

bool WorldImp::RemoveEntityNow(Phy::Entity& entity)
{
    return mKitWorld->RemoveBody(&Entity::GetBody(entity));
}

void WorldImp::SetEntityMotion(Phy::Entity& entity, Phy::MotionType motion)
{
    if (motion != entity.GetMotionType())
    {
        entity.SetMotionType(motion);
        ApplyMotion(Entity::GetBody(entity), motion);
        mKitWorld->RefilterBody(&Entity::GetBody(entity));
    }
}

void WorldImp::AddRigidBodies(std::span<const Phy::RigNode::Body> requests, const Math::Matrix43f& transform,
                              bool activate, Phy::Entities& out)
{
    if (requests.empty())
    {
        return;
    }
    mActivatesAdditions |= activate;
    for (const Phy::RigNode::Body& request : requests)
    {
        const hkRigidBody* pattern = RigidBodyNode::FindPattern(request.node);
        if (!pattern)
        {
            continue;
        }
        const auto body = PhysKit::Ref<hkRigidBody>::Adopt(pattern->Clone());
        Phy::Entity& entity =
            *out.emplace_back(std::make_unique<Entity>(*body, request.node, request.collisionTag));
        entity.SetTransform(transform);
        entity.SetMotionType(request.motion);
        ApplyMotion(*body, request.motion); // whatever the pattern was stored as
        mAdditions.push_back(body.Get());
    }
    if (mIsImmediate || mAdditions.size() > LargestBatch)
    {
        FlushBatches();
    }
}

void WorldImp::DisableRigidBodies(Phy::Entities& entities)
{
    for (const std::unique_ptr<Phy::Entity>& entity : entities)
    {
        if (!entity)
        {
            continue;
        }
        hkRigidBody& body = Entity::GetBody(*entity);
        if (body.GetWorld())
        {
            body.Retain();
            mRemovals.push_back(&body);
        }
        else if (const char* ending = TakeOutOfBatch(mAdditions, &body) ? nullptr : strayWarnings.Take())
        {
            dbWarningfAux(Phy::WarningChannel,
                          "WARNING -- Can't disable given rigid body (Name: %s | Blueprint: %s) since it's "
                          "not in the world and not in the 'to be added batch' %s",
                          body.name.empty() ? "<no name>" : body.name.c_str(), Phy::GetBlueprintName(*entity),
                          ending);
        }
    }
    entities.clear();
    if (mIsImmediate || mRemovals.size() > LargestBatch)
    {
        FlushRemovals();
    }
}

void WorldImp::WakeBodiesIn(const MathPrim::BoundingBox& box)
{
    mKitWorld->WakeBodiesIn(box);
}

// Constraints -----------------------------------------------------------------------------------------------

void WorldImp::AddConstraints(std::span<const ConstraintRequest> requests, Phy::Constraints& out)
{
    for (const auto& [node, a, b] : requests)
    {
        if (node && node->serializer->id == BluePrintIO::NodeSerializer::Id && a && b)
        {
            auto constraint = std::make_unique<Constraint>(a, b, static_cast<ConstraintNode&>(*node));
            mPendingConstraints.push_back(constraint.get());
            out.push_back(std::move(constraint));
        }
    }
}

bool WorldImp::ActivateConstraint(Constraint& constraint)
{
    const auto* data = constraint.data.Data<PatternData>();
    if (!data || !data->object)
    {
        return false;
    }
    if (!constraint.a || !constraint.b)
    {
        dbWarningfAux(Phy::WarningChannel,
                      "ERROR! -- Constraint is being activated without having two valid physics entities!");
        return false;
    }
    hkRigidBody &a = Entity::GetBody(*constraint.a), &b = Entity::GetBody(*constraint.b);
    constraint.instance = PhysKit::Ref<hkConstraintInstance>::Adopt(
        mKitWorld->AddConstraint(&a, &b, static_cast<hkConstraint*>(data->object)));
    if (constraint.instance)
    {
        mKitWorld->RefilterBody(&a);
        mKitWorld->RefilterBody(&b);
    }
    return bool(constraint.instance);
}

void WorldImp::RemoveConstraints(Phy::Constraints& constraints)
{
    for (const std::unique_ptr<Phy::Constraint>& held : constraints)
    {
        const auto* constraint = static_cast<Constraint*>(held.get());
        if (constraint && constraint->instance)
        {
            // wakes both bodies, which filters them anew
            mKitWorld->RemoveConstraint(constraint->instance.Get());
        }
        else if (constraint)
        {
            TakeOutOfBatch(mPendingConstraints, constraint);
        }
    }
    constraints.clear();
}

// Batches ---------------------------------------------------------------------------------------------------

void WorldImp::FlushBatches()
{
    FlushRemovals();
    FlushAdditions();
}

void WorldImp::FlushRemovals()
{
    mKitWorld->RemoveBodies(mRemovals.data(), int(mRemovals.size()));
    for (const hkRigidBody* body : mRemovals)
    {
        body->Release();
    }
    mRemovals.clear();
}

void WorldImp::FlushAdditions()
{
    mKitWorld->AddBodies(mAdditions.data(), int(mAdditions.size()),
                         std::exchange(mActivatesAdditions, false));
    mAdditions.clear();
    for (Constraint* constraint : mPendingConstraints)
    {
        ActivateConstraint(*constraint);
    }
    mPendingConstraints.clear();
}

bool WorldImp::IsBatchEmpty() const
{
    return mAdditions.empty() && mPendingConstraints.empty() && mRemovals.empty();
}

void WorldImp::BeginImmediate()
{
    if (!std::exchange(mIsImmediate, true))
    {
        FlushBatches();
    }
}

// The step --------------------------------------------------------------------------------------------------

void WorldImp::InitStepTime()
{
    mKitWorld->RebuildBroadPhase();
}

void WorldImp::Step(float seconds, float& time, float& stepStartTime)
{
    constexpr float longestFrame = 0.06666667f;
    FlushBatches();
    seconds = MathPrim::ClampMinMax(seconds, longestFrame, 0);
    if (mStepper)
    {
        mKitWorld->PrepareSharedStep();
        mStepper->Step(seconds, mFixedStep);
    }
    else
    {
        mKitWorld->Step(seconds, mFixedStep);
    }
    time = mKitWorld->GetTime();
    stepStartTime = mKitWorld->GetBodyTime();

    for (const Phy::Contact& contact : mListener.contacts)
    {
        Phy::Entity::DispatchCollision(contact);
    }
    mListener.contacts.clear();
}

void WorldImp::CollListener::contactPointAddedCallback(PhysKit::NewContact& contact)
{
    if (Entity* a = Entity::Of(contact.bodyA))
    {
        contacts.push_back({a, Entity::Of(contact.bodyB), contact.position,
                            contact.bodyA.GetWorld()->GetTime(), std::abs(contact.normalVelocity)});
    }
}

void WorldImp::InstallCollisionFilter(const Phy::CollisionGroupTable& groups)
{
    const auto filter = PhysKit::Make<CollisionFilter>(groups);
    mKitWorld->SetCollisionFilter(filter.Get(), filter.Get());
}

void WorldImp::CreatePhantom(Phy::Phantom& phantom)
{
    auto imp = std::make_unique<PhantomImp>(phantom);
    mKitWorld->AddPhantom(imp->volume.Get());
    phantom.imp = std::move(imp);
}

void WorldImp::DestroyPhantom(Phy::Phantom& phantom)
{
    if (const std::unique_ptr<Phy::Phantom::Imp> imp = std::move(phantom.imp))
    {
        mKitWorld->RemovePhantom(static_cast<PhantomImp&>(*imp).volume.Get());
    }
}
}
