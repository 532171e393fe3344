#include "kits/physics/Body.h"

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/physics/Internal.h"

using PhysKit::FromBullet;
using PhysKit::ToBullet;

namespace PhysKit
{
namespace
{
constexpr float SleepQuestionSeconds[2] = {4, 0.5f};
constexpr float RestlessSpeed = 0.5f; // m/s: nothing this fast goes to sleep

/// Says so when one of them is not.
template<class... Values> bool AreFinite(const Values&... values)
{
    const bool areFinite = (std::isfinite(Math::Dot(values, values)) && ...);
    if (!areFinite)
    {
        Say(WarningMessage, NotFiniteId, "transform or impulse is not finite, ignored");
    }
    return areFinite;
}

/// Axis times angle, the short way round.
btVector3 GetTurn(const btTransform& from, const btTransform& to)
{
    btQuaternion turn = to.getRotation() * from.getRotation().inverse();
    turn = turn.w() < 0 ? -turn : turn;
    const btVector3 axis(turn.x(), turn.y(), turn.z());
    const float sine = axis.length();
    return sine > 1e-7f ? axis * (2 * std::atan2(sine, turn.w()) / sine) : btVector3(0, 0, 0);
}

btVector3 LimitLength(const btVector3& v, float most)
{
    return v.length2() > most * most ? v * (most / v.length()) : v;
}
}

BodyData::BodyData(hkRigidBody& owner, const BodySetup& setup, std::shared_ptr<const Solid> shared)
    : owner(owner), setup(setup), solid(std::move(shared)),
      body(setup.mass, nullptr, solid->shape, solid->inertia)
{
    body.setUserPointer(this);
    body.setDamping(setup.linearDamping, setup.angularDamping);
    ApplyMotionType();
}

btTransform BodyData::GetOrigin() const
{
    const btTransform& place = body.getWorldTransform();
    return btTransform(place.getBasis(), place * -solid->centre);
}

void BodyData::ApplyMotionType()
{
    const bool isDynamic = setup.motionType == MOTION_DYNAMIC;
    body.setMassProps(isDynamic ? setup.mass : 0, isDynamic ? solid->inertia : btVector3(0, 0, 0));
    body.updateInertiaTensor();
    body.setCollisionFlags(
        btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK |
        (setup.motionType == MOTION_KEYFRAMED ? btCollisionObject::CF_KINEMATIC_OBJECT : 0) |
        (setup.motionType == MOTION_FIXED ? btCollisionObject::CF_STATIC_OBJECT : 0));
    if (!isDynamic)
    {
        body.setLinearVelocity({0, 0, 0});
        body.setAngularVelocity({0, 0, 0});
    }
}

void BodyData::Wake()
{
    if (setup.motionType != MOTION_FIXED)
    {
        body.forceActivationState(ACTIVE_TAG);
        questions[0].answer = questions[1].answer = false;
    }
}

void BodyData::RestartSleepQuestions()
{
    for (SleepQuestion& question : questions)
    {
        question = {0, false, body.getWorldTransform()};
    }
}

/// After a step. Bullet puts an island to sleep once all of its bodies want that, and wakes it as a whole.
void BodyData::UpdateSleep(float seconds)
{
    if (std::exchange(wasAsleep, false))
    {
        RestartSleepQuestions();
    }
    const bool isRestless = setup.motionType == MOTION_DYNAMIC &&
                            body.getLinearVelocity().length2() >= RestlessSpeed * RestlessSpeed;
    bool isReady = false;
    for (const bool isHighFrequency : {false, true})
    {
        SleepQuestion& question = questions[isHighFrequency];
        question.answer &= !isRestless;
        question.waited += seconds;
        if (question.waited >= SleepQuestionSeconds[isHighFrequency])
        {
            question = {0, deactivator && deactivator->MaySleep(owner, isHighFrequency),
                        body.getWorldTransform()};
        }
        isReady |= question.answer;
    }
    const int whenReady = setup.motionType == MOTION_KEYFRAMED ? ISLAND_SLEEPING : WANTS_DEACTIVATION;
    body.forceActivationState(isReady ? whenReady : ACTIVE_TAG);
}

void BodyData::LimitSpeed()
{
    body.setLinearVelocity(LimitLength(body.getLinearVelocity(), setup.maxSpeed));
    body.setAngularVelocity(LimitLength(body.getAngularVelocity(), setup.maxSpin));
}

/// Before a step. The target was set for the length of the last frame, and this one may be longer: going on,
/// the body would overshoot, and swing wider with each correction.
void BodyData::StopAtTarget(float seconds)
{
    if (secondsToTarget)
    {
        const float share = std::clamp(*secondsToTarget / seconds, 0.0f, 1.0f);
        body.setLinearVelocity(body.getLinearVelocity() * share);
        body.setAngularVelocity(body.getAngularVelocity() * share);
        *secondsToTarget -= seconds;
    }
}
}

bool hkSpatialRigidBodyDeactivator::MaySleep(hkRigidBody& body, bool highFrequency)
{
    const PhysKit::BodyData& data = body.GetData();
    const btTransform &before = data.questions[highFrequency].place, &now = data.body.getWorldTransform();
    return data.body.getLinearVelocity().length() < PhysKit::RestlessSpeed &&
           now.getOrigin().distance(before.getOrigin()) <
               (highFrequency ? minHighFrequencyTranslation : minLowFrequencyTranslation) &&
           PhysKit::GetTurn(before, now).length() <
               (highFrequency ? minHighFrequencyRotation : minLowFrequencyRotation);
}

hkRigidBody::hkRigidBody(const PhysKit::BodySetup& setup) : hkRigidBody(setup, nullptr) {}

hkRigidBody::hkRigidBody(const PhysKit::BodySetup& setup, const hkRigidBody* sibling)
    : friction(setup.friction), restitution(setup.restitution), objectQualityType(setup.objectQualityType)
{
    PhysKit::RouteBulletMemory();
    mData = std::make_unique<PhysKit::BodyData>(
        *this, setup, sibling ? sibling->mData->solid : std::make_shared<const PhysKit::Solid>(setup));
    collisionFilterInfo = setup.collisionFilterInfo;
    if (setup.deactivatorType == PhysKit::DEACTIVATOR_SPATIAL)
    {
        btVector3 centre;
        float radius;
        mData->solid->shape->getBoundingSphere(centre, radius);
        mData->deactivator = PhysKit::Make<hkSpatialRigidBodyDeactivator>();
        mData->deactivator->radiusSqrd = radius * radius;
    }
    SetPose(setup.pose);
}

hkRigidBody::~hkRigidBody()
{
    PhysKit::TellListeners(mData->entityListeners,
                           [this](hkEntityListener& listener) { listener.OnBodyDeleted(*this); });
}

hkRigidBody* hkRigidBody::Clone() const
{
    return new hkRigidBody(GetSetup(), this);
}

PhysKit::BodySetup hkRigidBody::GetSetup() const
{
    const PhysKit::Motion motion = GetMotion();
    PhysKit::BodySetup setup = mData->setup;
    setup.pose = {motion.rotation1, motion.origin};
    setup.collisionFilterInfo = collisionFilterInfo;
    setup.objectQualityType = objectQualityType;
    setup.friction = friction;
    setup.restitution = restitution;
    return setup;
}

PhysKit::Motion hkRigidBody::GetMotion() const
{
    const btRigidBody& body = mData->body;
    const btQuaternion rotation = body.getWorldTransform().getRotation();
    return {body.getInvMass(),
            FromBullet(body.getLinearVelocity()),
            FromBullet(body.getAngularVelocity()),
            FromBullet(body.getCenterOfMassPosition()),
            FromBullet(mData->GetOrigin().getOrigin()),
            {rotation.x(), rotation.y(), rotation.z(), rotation.w()}};
}

void hkRigidBody::FetchMotion() const
{
    Prefetch(mData.get(), sizeof *mData);
}

void hkRigidBody::SetPose(const PhysKit::Pose& pose)
{
    if (!PhysKit::AreFinite(pose.position, pose.rotation))
    {
        return;
    }
    btTransform place = ToBullet(pose);
    place.setOrigin(place * mData->solid->centre);
    if (GetWorld() && !(place == mData->body.getWorldTransform()))
    {
        GetWorld()->GetData().WakeNeighbours(*mData);
    }
    mData->body.setCenterOfMassTransform(place);
    mData->body.setInterpolationWorldTransform(place);
    if (mData->body.isInWorld())
    {
        GetWorld()->GetData().dynamics.updateSingleAabb(&mData->body);
    }
}

void hkRigidBody::SetLinearVelocity(const Math::Vector3f& velocity)
{
    if (PhysKit::AreFinite(velocity) && GetMotionType() != PhysKit::MOTION_FIXED)
    {
        mData->body.setLinearVelocity(ToBullet(velocity));
        mData->secondsToTarget.reset();
    }
}

void hkRigidBody::SetAngularVelocity(const Math::Vector3f& velocity)
{
    if (PhysKit::AreFinite(velocity) && GetMotionType() != PhysKit::MOTION_FIXED)
    {
        mData->body.setAngularVelocity(ToBullet(velocity));
        mData->secondsToTarget.reset();
    }
}

void hkRigidBody::DriveTo(const PhysKit::Pose& target, float seconds)
{
    if (!PhysKit::AreFinite(target.position, target.rotation) || !(seconds > 0))
    {
        return;
    }
    const btTransform to = ToBullet(target), &from = mData->body.getWorldTransform();
    SetLinearVelocity(FromBullet((to * mData->solid->centre - from.getOrigin()) / seconds));
    SetAngularVelocity(FromBullet(PhysKit::GetTurn(from, to) / seconds));
    mData->secondsToTarget = seconds;
    Activate();
}

void hkRigidBody::Activate()
{
    mData->Wake();
}

bool hkRigidBody::IsActive() const
{
    return mData->body.isInWorld() && mData->body.isActive();
}

void hkRigidBody::ApplyImpulseAt(const Math::Vector3f& impulse, const Math::Vector3f& worldPoint)
{
    if (PhysKit::AreFinite(impulse, worldPoint))
    {
        mData->body.applyImpulse(ToBullet(impulse),
                                 ToBullet(worldPoint) - mData->body.getCenterOfMassPosition());
    }
}

void hkRigidBody::ApplyLinearImpulse(const Math::Vector3f& impulse)
{
    if (PhysKit::AreFinite(impulse))
    {
        mData->body.applyCentralImpulse(ToBullet(impulse));
    }
}

void hkRigidBody::ApplyAngularImpulse(const Math::Vector3f& impulse)
{
    if (PhysKit::AreFinite(impulse))
    {
        mData->body.applyTorqueImpulse(ToBullet(impulse));
    }
}

void hkRigidBody::SetMotionType(int type, bool activate)
{
    const bool isKnown =
        type == PhysKit::MOTION_DYNAMIC || type == PhysKit::MOTION_KEYFRAMED || type == PhysKit::MOTION_FIXED;
    if (!isKnown || type == GetMotionType())
    {
        return;
    }
    // Bullet keeps each kind in a list of its own.
    PhysKit::WorldData* world = mData->body.isInWorld() ? &GetWorld()->GetData() : nullptr;
    const bool wasActive = IsActive();
    if (world)
    {
        world->WakeNeighbours(*mData);
        world->dynamics.removeRigidBody(&mData->body);
    }
    mData->setup.motionType = type;
    mData->ApplyMotionType();
    if (world)
    {
        world->Insert(*mData, activate || wasActive);
    }
}

int hkRigidBody::GetMotionType() const
{
    return mData->setup.motionType;
}

hkSpatialRigidBodyDeactivator* hkRigidBody::GetDeactivator() const
{
    return mData->deactivator.Get();
}

void hkRigidBody::SetDeactivator(hkSpatialRigidBodyDeactivator* deactivator)
{
    mData->deactivator = deactivator;
}

const std::vector<hkConstraintInstance*>& hkRigidBody::GetConstraints() const
{
    return mData->constraints;
}

void hkRigidBody::AddCollisionListener(hkCollisionListener* listener)
{
    mData->collisionListeners.push_back(listener);
}

void hkRigidBody::RemoveCollisionListener(hkCollisionListener* listener)
{
    std::erase(mData->collisionListeners, listener);
}

void hkRigidBody::AddEntityListener(hkEntityListener* listener)
{
    mData->entityListeners.push_back(listener);
}

void hkRigidBody::RemoveEntityListener(hkEntityListener* listener)
{
    std::erase(mData->entityListeners, listener);
}
