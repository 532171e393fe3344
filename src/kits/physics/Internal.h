#pragma once

// What the files of this layer share. Nothing outside the folder includes it.

#include <btBulletDynamicsCommon.h>

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "kits/physics/Error.h"
#include "kits/physics/World.h"

namespace PhysKit
{
inline btVector3 ToBullet(const Math::Vector3f& v)
{
    return {v.x, v.y, v.z};
}

inline Math::Vector3f FromBullet(const btVector3& v)
{
    return {v.x(), v.y(), v.z()};
}

btTransform ToBullet(const Pose& pose);

/// Before Bullet allocates anything.
void RouteBulletMemory();
void Say(MessageKind kind, MessageId id, const std::string& text);

/// Drops the objects that were loaded from a buffer, if any.
void ForgetPackfile(void* buffer);

/// A convex part of a shape. Its user pointer leads back here.
struct Convex
{
    std::unique_ptr<btConvexShape> shape;
    std::vector<MathPrim::Spheref> feet; // the spheres with which it stands on the ground
};

struct ShapeData
{
    /// The numbers are those of the files.
    enum Kind : uint8_t
    {
        Ground,
        Sphere,
        Box,
        Capsule,
        Cylinder,
        Hull,
        Compound
    };

    struct Child
    {
        Ref<Shape> shape;
        Pose pose;
        uint32_t filterInfo;
    };

    struct Piece
    {
        btCollisionShape* shape;
        btTransform place;
    };

    // As it was made.
    Kind kind = Ground;
    std::vector<Math::Vector3f> points;
    float radius = 0;
    std::vector<Child> children;

    Convex convex;
    std::unique_ptr<btCollisionShape> ground;
    std::vector<Piece> pieces; // with nested compounds laid flat
};

/// A shape as Bullet wants it: around the centre of mass. Clones share it.
struct Solid
{
    explicit Solid(const BodySetup& setup);

    Ref<Shape> source;
    std::unique_ptr<btCollisionShape> own;
    btCollisionShape* shape = nullptr;
    btVector3 centre{0, 0, 0}, inertia{1, 1, 1};
};

struct BodyData
{
    /// One of the two questions that a deactivator is asked.
    struct SleepQuestion
    {
        float waited = 0;
        bool answer = false;
        btTransform place; // when it was last asked
    };

    BodyData(hkRigidBody& owner, const BodySetup& setup, std::shared_ptr<const Solid> solid);

    static BodyData& Of(const btCollisionObject& object)
    {
        return *static_cast<BodyData*>(object.getUserPointer());
    }

    btTransform GetOrigin() const;
    void ApplyMotionType();
    void Wake();
    void RestartSleepQuestions();
    void UpdateSleep(float seconds);
    void LimitSpeed();
    void StopAtTarget(float seconds);

    hkRigidBody& owner;
    BodySetup setup;
    const std::shared_ptr<const Solid> solid;
    btRigidBody body;
    Ref<hkSpatialRigidBodyDeactivator> deactivator;
    SleepQuestion questions[2];           // low frequency, high frequency
    std::optional<float> secondsToTarget; // while its velocities are those of DriveTo
    bool wasAsleep = true, hasLeftWorldBox = false;
    size_t place = 0; // in its world's list
    std::vector<hkConstraintInstance*> constraints;
    std::vector<hkCollisionListener*> collisionListeners;
    std::vector<hkEntityListener*> entityListeners;
};

/// Takes more rounds where there are joints. With the four that loose bodies need, a doll twitches for
/// seconds.
class Solver final : public btSequentialImpulseConstraintSolver
{
    btScalar solveGroup(btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
                        int manifoldCount, btTypedConstraint** joints, int jointCount,
                        const btContactSolverInfo& info, btIDebugDraw* drawer,
                        btDispatcher* dispatcher) override;
};

/// Steps once, and leaves keyframed bodies and sleep to us.
class Dynamics final : public btDiscreteDynamicsWorld
{
public:
    using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;

    void StepOnce(float seconds);

private:
    void updateActivationState(btScalar) override {}
};

struct WorldData
{
    explicit WorldData(const hkWorldCinfo& info);

    bool MayCollide(const Collidable& a, const Collidable& b) const
    {
        return !filter || filter->MayCollide(a, b);
    }

    /// Wakes what touches the body or is joined to it.
    void WakeNeighbours(BodyData& body);
    void Insert(BodyData& body, bool activate);

    template<class Visit> void VisitBodiesIn(const btVector3& min, const btVector3& max, Visit visit)
    {
        struct Callback final : btBroadphaseAabbCallback
        {
            explicit Callback(Visit& visit) : visit(visit) {}
            bool process(const btBroadphaseProxy* proxy) override
            {
                visit(BodyData::Of(*static_cast<btCollisionObject*>(proxy->m_clientObject)));
                return true;
            }
            Visit& visit;
        } callback(visit);
        broadphase.aabbTest(min, max, callback);
    }

    const hkWorldCinfo info;
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    Solver solver;
    Dynamics dynamics{&dispatcher, &broadphase, &solver, &configuration};

    Ref<hkRigidBody> fixedBody;
    std::vector<Ref<hkRigidBody>> bodies;
    std::vector<Ref<hkConstraintInstance>> constraints;
    std::mutex phantomLock;
    std::vector<Ref<hkSimpleShapePhantom>> phantoms;
    std::vector<hkCollisionListener*> listeners;
    Ref<hkBroadPhaseBorder> border;
    Ref<hkReferencedObject> filterOwner;
    const hkCollidableCollidableFilter* filter = nullptr;

    double time = 0, bodyTime = 0;
    float stepLength = 0; // that the joints were told
    bool isStepping = false;
    std::vector<std::function<void()>> postponed;
    std::atomic<bool> isSharedStepOpen = false;
};

/// Teaches the dispatcher the filter, the listeners and the ground.
void InstallContactHandling(btCollisionDispatcher& dispatcher);

/// Calls each listener that is still in the list when its turn comes.
template<class Listener, class Call>
void TellListeners(const std::vector<Listener*>& listeners, const Call& call)
{
    if (listeners.size() == 1)
    {
        call(*listeners.front());
        return;
    }
    for (Listener* listener : std::vector(listeners))
    {
        if (std::ranges::count(listeners, listener) > 0)
        {
            call(*listener);
        }
    }
}
}
