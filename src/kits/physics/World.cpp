#include "kits/physics/World.h"

#include <cstdio>

#include "kits/physics/Internal.h"

using PhysKit::BodyData;
using PhysKit::Ref;

namespace PhysKit
{
btScalar Solver::solveGroup(btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
                            int manifoldCount, btTypedConstraint** joints, int jointCount,
                            const btContactSolverInfo& info, btIDebugDraw* drawer, btDispatcher* dispatcher)
{
    btContactSolverInfo own = info;
    own.m_numIterations *= jointCount > 0 ? 4 : 1;
    return btSequentialImpulseConstraintSolver::solveGroup(bodies, bodyCount, manifolds, manifoldCount,
                                                           joints, jointCount, own, drawer, dispatcher);
}

void Dynamics::StepOnce(float seconds)
{
    applyGravity();
    internalSingleStepSimulation(seconds);
    clearForces();
}

WorldData::WorldData(const hkWorldCinfo& info) : info(info)
{
    InstallContactHandling(dispatcher);
    dynamics.setGravity(ToBullet(info.gravity));
    dynamics.setForceUpdateAllAabbs(false);
    btContactSolverInfo& solverInfo = dynamics.getSolverInfo();
    solverInfo.m_numIterations = 4;
    solverInfo.m_restitutionVelocityThreshold = 1; // m/s; smaller bounces would never end

    // With a single direction, that of the sliding, bodies creep down slopes.
    solverInfo.m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS;
}

void WorldData::WakeNeighbours(BodyData& body)
{
    if (!body.body.isInWorld())
    {
        return;
    }
    const btBroadphaseProxy& proxy = *body.body.getBroadphaseHandle();
    VisitBodiesIn(proxy.m_aabbMin, proxy.m_aabbMax, [&body](BodyData& other) {
        if (&other != &body && other.setup.motionType == MOTION_DYNAMIC)
        {
            other.Wake();
        }
    });
    for (const hkConstraintInstance* joint : body.constraints)
    {
        joint->GetBodyA()->Activate();
        joint->GetBodyB()->Activate();
    }
}

void WorldData::Insert(BodyData& body, bool activate)
{
    dynamics.addRigidBody(&body.body);
    body.body.forceActivationState(ISLAND_SLEEPING);
    body.wasAsleep = true;
    if (activate)
    {
        body.Wake();
    }
}

namespace
{
void MoveKeyframed(BodyData& data, float seconds)
{
    data.StopAtTarget(seconds);

    // Bullet's own integration cuts turns off at an eighth of a circle.
    btRigidBody& body = data.body;
    btTransform place = body.getWorldTransform();
    place.getOrigin() += body.getLinearVelocity() * seconds;
    if (const float spin = body.getAngularVelocity().length(); spin > 1e-6f)
    {
        place.setRotation(
            (btQuaternion(body.getAngularVelocity(), spin * seconds) * place.getRotation()).normalized());
    }
    body.setWorldTransform(place);
    body.setInterpolationWorldTransform(place);
}

/// False for a point that is not finite.
bool IsInside(const btVector3& p, const MathPrim::BoundingBox& box)
{
    return p.x() >= box.min.x && p.x() <= box.max.x && p.y() >= box.min.y && p.y() <= box.max.y &&
           p.z() >= box.min.z && p.z() <= box.max.z;
}
}
}

void hkBroadPhaseBorder::maxPositionExceededCallback(hkRigidBody* body)
{
    if (mBehaviour == hkWorldCinfo::BROADPHASE_BORDER_REMOVE_ENTITY && body && body->GetWorld())
    {
        body->GetWorld()->RemoveBody(body);
    }
}

hkWorld::hkWorld(const hkWorldCinfo& info)
{
    PhysKit::RouteBulletMemory();
    mData = std::make_unique<PhysKit::WorldData>(info);
    PhysKit::BodySetup fixed;
    fixed.motionType = PhysKit::MOTION_FIXED;
    mData->fixedBody = PhysKit::Make<hkRigidBody>(fixed);
    mData->fixedBody->mWorld = this;
    mData->border = PhysKit::Make<hkBroadPhaseBorder>(info.broadPhaseBorderBehaviour);
}

hkWorld::~hkWorld()
{
    if (CountBodies() > 0)
    {
        PhysKit::Say(PhysKit::ReportMessage, PhysKit::BodiesLeftId,
                     "world quit with " + std::to_string(CountBodies()) + " bodies");
    }
    while (!mData->bodies.empty())
    {
        RemoveBody(mData->bodies.back().Get());
    }
    while (!mData->phantoms.empty())
    {
        RemovePhantom(mData->phantoms.back().Get());
    }
    mData->fixedBody->mWorld = nullptr;
}

int hkWorld::GetSimulationType() const
{
    return mData->info.simulationType;
}

// Bodies ----------------------------------------------------------------------------------------------------

void hkWorld::AddBody(hkRigidBody* body, bool activate)
{
    if (mData->isStepping)
    {
        mData->postponed.push_back([this, held = Ref(body), activate] { AddBody(held.Get(), activate); });
        return;
    }
    if (!body || body->mWorld)
    {
        return;
    }
    BodyData& data = body->GetData();
    body->mWorld = this;
    data.place = mData->bodies.size();
    data.hasLeftWorldBox = false;
    mData->bodies.emplace_back(body);
    mData->Insert(data, activate);
}

void hkWorld::AddBodies(hkRigidBody* const* bodies, int count, bool activate)
{
    std::for_each(bodies, bodies + count, [&](hkRigidBody* body) { AddBody(body, activate); });
}

bool hkWorld::RemoveBody(hkRigidBody* body)
{
    if (mData->isStepping)
    {
        mData->postponed.push_back([this, held = Ref(body)] { RemoveBody(held.Get()); });
        return false;
    }
    if (!body || !body->mWorld || body == GetFixedBody())
    {
        return true;
    }
    if (body->mWorld != this)
    {
        PhysKit::Say(PhysKit::WarningMessage, PhysKit::ForeignBodyId, "body removed while not in this world");
        return true;
    }
    BodyData& data = body->GetData();
    mData->WakeNeighbours(data);
    while (!data.constraints.empty())
    {
        RemoveConstraint(data.constraints.back());
    }
    mData->dynamics.removeRigidBody(&data.body);
    body->mWorld = nullptr;

    mData->bodies.back()->GetData().place = data.place;
    std::swap(mData->bodies[data.place], mData->bodies.back());
    mData->bodies.pop_back();
    return true;
}

void hkWorld::RemoveBodies(hkRigidBody* const* bodies, int count)
{
    std::for_each(bodies, bodies + count, [this](hkRigidBody* body) { RemoveBody(body); });
}

int hkWorld::CountBodies() const
{
    return int(mData->bodies.size());
}

hkRigidBody* hkWorld::GetFixedBody() const
{
    return mData->fixedBody.Get();
}

void hkWorld::WakeBodiesIn(const MathPrim::BoundingBox& box)
{
    mData->VisitBodiesIn(PhysKit::ToBullet(box.min), PhysKit::ToBullet(box.max),
                         [](BodyData& body) { body.Wake(); });
}

// Phantoms and joints ---------------------------------------------------------------------------------------

void hkWorld::AddPhantom(hkSimpleShapePhantom* phantom)
{
    const std::lock_guard lock(mData->phantomLock);
    if (phantom && !phantom->mWorld)
    {
        phantom->mWorld = this;
        mData->phantoms.emplace_back(phantom);
    }
}

void hkWorld::RemovePhantom(hkSimpleShapePhantom* phantom)
{
    const std::lock_guard lock(mData->phantomLock);
    if (phantom && phantom->mWorld == this)
    {
        phantom->mWorld = nullptr;
        std::erase(mData->phantoms, Ref(phantom));
    }
}

hkConstraintInstance* hkWorld::AddConstraint(hkRigidBody* a, hkRigidBody* b, hkConstraint* pattern)
{
    if (!a || !b || !pattern || a->mWorld != this || b->mWorld != this)
    {
        return nullptr;
    }
    if (a == b)
    {
        PhysKit::Say(PhysKit::WarningMessage, PhysKit::SelfJointId,
                     "constraint joins a body to itself, ignored");
        return nullptr;
    }
    auto* joint = new hkConstraintInstance(*a, *b, *pattern);
    const auto insert = [this, held = Ref(joint)] {
        if (held->mBodyA->mWorld != this || held->mBodyB->mWorld != this)
        {
            return;
        }
        mData->constraints.push_back(held);
        mData->dynamics.addConstraint(held->mJoint.get(), false);
        held->SetStepLength(mData->stepLength);
        for (hkRigidBody* body : {held->GetBodyA(), held->GetBodyB()})
        {
            body->GetData().constraints.push_back(held.Get());
        }
    };
    if (mData->isStepping)
    {
        mData->postponed.push_back(insert);
    }
    else
    {
        insert();
    }
    return joint;
}

void hkWorld::RemoveConstraint(hkConstraintInstance* joint)
{
    const Ref held(joint);
    if (mData->isStepping)
    {
        mData->postponed.push_back([this, held] { RemoveConstraint(held.Get()); });
        return;
    }
    if (std::erase(mData->constraints, held) == 0)
    {
        return;
    }
    mData->dynamics.removeConstraint(joint->mJoint.get());
    for (hkRigidBody* body : {joint->GetBodyA(), joint->GetBodyB()})
    {
        std::erase(body->GetData().constraints, joint);
        body->Activate();
    }
}

// Listeners and the filter ----------------------------------------------------------------------------------

void hkWorld::AddCollisionListener(hkCollisionListener* listener)
{
    mData->listeners.push_back(listener);
}

void hkWorld::RemoveCollisionListener(hkCollisionListener* listener)
{
    std::erase(mData->listeners, listener);
}

hkBroadPhaseBorder* hkWorld::GetBorder() const
{
    return mData->border.Get();
}

void hkWorld::SetBorder(hkBroadPhaseBorder* border)
{
    mData->border = border;
}

void hkWorld::SetCollisionFilter(hkReferencedObject* owner, const hkCollidableCollidableFilter* filter)
{
    mData->filterOwner = owner;
    mData->filter = filter;
    for (const Ref<hkRigidBody>& body : mData->bodies)
    {
        body->Activate();
    }
}

void hkWorld::RefilterBody(hkRigidBody* body)
{
    if (body && body->mWorld == this)
    {
        mData->WakeNeighbours(body->GetData());
        if (body->GetMotionType() == PhysKit::MOTION_DYNAMIC)
        {
            body->Activate();
        }
    }
}

void hkWorld::RebuildBroadPhase()
{
    for (const Ref<hkRigidBody>& body : mData->bodies)
    {
        mData->dynamics.updateSingleAabb(&body->GetData().body);
    }
    mData->broadphase.optimize();
}

// Time ------------------------------------------------------------------------------------------------------

void hkWorld::Step(float frameTime, float physicsStep)
{
    constexpr double slack = 0.9999; // a frame as long as a step takes exactly one, whatever the rounding
    if (!(frameTime > 0 && physicsStep > 0) || !std::isfinite(frameTime))
    {
        return;
    }
    if (std::exchange(mData->stepLength, physicsStep) != physicsStep)
    {
        for (const Ref<hkConstraintInstance>& joint : mData->constraints)
        {
            joint->SetStepLength(physicsStep);
        }
    }
    mData->time += frameTime;
    for (int taken = 0; mData->time - mData->bodyTime >= physicsStep * slack; ++taken)
    {
        if (taken == MaxStepsAtOnce)
        {
            mData->bodyTime = mData->time;
            return;
        }
        TakeStep(physicsStep);
        mData->bodyTime += physicsStep;
    }
}

void hkWorld::TakeStep(float seconds)
{
    bool isAnyAwake = false;
    for (const Ref<hkRigidBody>& held : mData->bodies)
    {
        if (BodyData& data = held->GetData(); data.body.isActive())
        {
            isAnyAwake = true;
            if (data.body.isKinematicObject())
            {
                PhysKit::MoveKeyframed(data, seconds);
            }
            else
            {
                data.LimitSpeed();
            }
        }
    }
    if (!isAnyAwake)
    {
        return;
    }

    mData->isStepping = true;
    mData->dynamics.StepOnce(seconds);
    for (const Ref<hkRigidBody>& held : mData->bodies)
    {
        BodyData& data = held->GetData();
        if (data.body.getActivationState() != ISLAND_SLEEPING)
        {
            data.UpdateSleep(seconds);
            const bool isOutside =
                !PhysKit::IsInside(data.body.getCenterOfMassPosition(), mData->info.broadPhaseWorldAabb);
            if (std::exchange(data.hasLeftWorldBox, isOutside) != isOutside && isOutside && mData->border)
            {
                mData->border->maxPositionExceededCallback(held.Get());
            }
        }
        if (!data.body.isActive() && !std::exchange(data.wasAsleep, true))
        {
            data.body.setLinearVelocity({0, 0, 0});
            data.body.setAngularVelocity({0, 0, 0});
        }
    }
    mData->isStepping = false;

    for (const std::function<void()>& change : std::exchange(mData->postponed, {}))
    {
        change();
    }
}

void hkWorld::PrepareSharedStep()
{
    mData->isSharedStepOpen = true;
}

void hkWorld::ShareStep(float frameTime, float physicsStep)
{
    if (mData->isSharedStepOpen.exchange(false))
    {
        Step(frameTime, physicsStep);
    }
}

float hkWorld::GetTime() const
{
    return float(mData->time);
}

float hkWorld::GetBodyTime() const
{
    return float(mData->bodyTime);
}

bool hkWorld::SaveSnapshot(const char* realPath) const
{
    const std::string beside = std::string(realPath) + ".new";
    std::FILE* file = std::fopen(beside.c_str(), "w");
    if (!file)
    {
        return false;
    }
    for (const Ref<hkRigidBody>& body : mData->bodies)
    {
        const auto [massInv, v, w, centre, p, q] = body->GetMotion();
        std::fprintf(file, "{\"%s\", %d, {%g, %g, %g}, {%g, %g, %g, %g}, {%g, %g, %g}, {%g, %g, %g}}\n",
                     body->name.c_str(), body->GetMotionType(), p.x, p.y, p.z, q.x, q.y, q.z, q.w, v.x, v.y,
                     v.z, w.x, w.y, w.z);
    }
    const bool isWritten = !std::ferror(file);
    if (std::fclose(file) == 0 && isWritten && std::rename(beside.c_str(), realPath) == 0)
    {
        return true;
    }
    std::remove(beside.c_str());
    return false;
}
