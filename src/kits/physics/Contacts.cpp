#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>

#include <algorithm>
#include <span>

#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
template<class Field> Field MixMaterials(float a, float b, float scale)
{
    return Field(
        std::min(std::sqrt(std::max(a * b, 0.0f)) * scale + 0.5f, float(std::numeric_limits<Field>::max())));
}

/// Bullet reports a point with every step, and each time forgets its material. So the material is packed into
/// the one word of the point that lasts, which also tells that the listeners have seen it.
void SetContactMaterial(btManifoldPoint& point, const btCollisionObject& objectA,
                        const btCollisionObject& objectB)
{
    constexpr uintptr_t seen = 1 << 24;
    if (!point.m_userPersistentData)
    {
        BodyData &a = BodyData::Of(objectA), &b = BodyData::Of(objectB);
        const btVector3& place = point.m_positionWorldOnB;
        const btVector3 closing = a.body.getVelocityInLocalPoint(place - a.body.getCenterOfMassPosition()) -
                                  b.body.getVelocityInLocalPoint(place - b.body.getCenterOfMassPosition());
        NewContact contact{
            a.owner,
            b.owner,
            FromBullet(place),
            closing.dot(point.m_normalWorldOnB),
            MixMaterials<uint8_t>(a.owner.restitution, b.owner.restitution, NewContact::RestitutionScale),
            MixMaterials<uint16_t>(a.owner.friction, b.owner.friction, NewContact::FrictionScale)};
        for (const auto* listeners :
             {&a.collisionListeners, &b.collisionListeners, &a.owner.GetWorld()->GetData().listeners})
        {
            TellListeners(*listeners, [&contact](hkCollisionListener& listener) {
                listener.contactPointAddedCallback(contact);
            });
        }
        point.m_userPersistentData =
            reinterpret_cast<void*>(seen | uintptr_t(contact.restitution) << 16 | contact.friction);
    }
    const auto packed = reinterpret_cast<uintptr_t>(point.m_userPersistentData);
    point.m_combinedRestitution = float(packed >> 16 & 0xFF) / NewContact::RestitutionScale;
    point.m_combinedFriction = float(packed & 0xFFFF) / NewContact::FrictionScale;
}

bool OnContactPoint(btManifoldPoint& point, const btCollisionObjectWrapper* a, int, int,
                    const btCollisionObjectWrapper* b, int, int)
{
    SetContactMaterial(point, *a->getCollisionObject(), *b->getCollisionObject());
    return true;
}

/// Stands a convex shape on a height field. Each foot has at most one point, which lasts while the foot is
/// down. Nothing of the ground is remembered, so it may change under a body.
class GroundAlgorithm final : public btActivatingCollisionAlgorithm
{
public:
    struct Factory final : btCollisionAlgorithmCreateFunc
    {
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                       const btCollisionObjectWrapper*,
                                                       const btCollisionObjectWrapper*) override
        {
            return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(GroundAlgorithm)))
                GroundAlgorithm(info);
        }
    };

    explicit GroundAlgorithm(const btCollisionAlgorithmConstructionInfo& info)
        : btActivatingCollisionAlgorithm(info)
    {}

    ~GroundAlgorithm() override
    {
        if (mManifold)
        {
            m_dispatcher->releaseManifold(mManifold);
        }
    }

    void processCollision(const btCollisionObjectWrapper* body, const btCollisionObjectWrapper* ground,
                          const btDispatcherInfo&, btManifoldResult*) override
    {
        if (body->getCollisionShape()->isConcave())
        {
            std::swap(body, ground);
        }
        Touch touches[HullShape::MaxPoints];
        const std::span<Touch> kept = KeepWidestStance({touches, FindTouches(*body, *ground, touches)});
        if (!mManifold && kept.empty())
        {
            return;
        }
        if (!mManifold)
        {
            mManifold =
                m_dispatcher->getNewManifold(body->getCollisionObject(), ground->getCollisionObject());
        }
        for (int i = mManifold->getNumContacts() - 1; i >= 0; --i)
        {
            if (std::ranges::count(kept, mManifold->getContactPoint(i).m_index0, &Touch::foot) == 0)
            {
                mManifold->removeContactPoint(i);
            }
        }
        for (const Touch& touch : kept)
        {
            StorePoint(touch);
        }
    }

    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                   btManifoldResult*) override
    {
        return 1;
    }

    void getAllContactManifolds(btManifoldArray& manifolds) override
    {
        if (mManifold)
        {
            manifolds.push_back(mManifold);
        }
    }

private:
    struct Touch
    {
        btVector3 onBody, normal; // in the world
        float distance;
        int foot;
    };

    static size_t FindTouches(const btCollisionObjectWrapper& body, const btCollisionObjectWrapper& ground,
                              Touch* out)
    {
        constexpr float reach = 0.02f;
        const auto& feet = static_cast<const Convex*>(body.getCollisionShape()->getUserPointer())->feet;
        const int count = std::clamp(int(feet.size()), 1, HullShape::MaxPoints);
        const btTransform toGround = ground.getWorldTransform().inverseTimes(body.getWorldTransform());
        MathPrim::Spheref spheres[HullShape::MaxPoints];
        SphereContact contacts[HullShape::MaxPoints];
        for (int i = 0; i < count; ++i)
        {
            const btVector3 centre = toGround * ToBullet(feet[size_t(i)].centre);
            spheres[i] = {{std::max(0.0f, centre.x()), centre.y(), std::max(0.0f, centre.z())},
                          feet[size_t(i)].radius};
        }
        static_cast<const hkSampledHeightFieldShape*>(ground.getCollisionShape()->getUserPointer())
            ->TouchSpheres(spheres, count, contacts);

        size_t found = 0;
        for (int i = 0; i < count; ++i)
        {
            if (contacts[i].distance < reach)
            {
                const btVector3 normal = ground.getWorldTransform().getBasis() * ToBullet(contacts[i].normal);
                const btVector3 centre = body.getWorldTransform() * ToBullet(feet[size_t(i)].centre);
                out[found++] = {centre - normal * spheres[i].radius, normal, contacts[i].distance, i};
            }
        }
        return found;
    }

    /// The deepest, and those furthest from the ones before. The deepest four of a barrel's rim may all lie
    /// on one side, and it would rock for ever.
    static std::span<Touch> KeepWidestStance(std::span<Touch> touches)
    {
        if (touches.size() <= MANIFOLD_CACHE_SIZE)
        {
            return touches;
        }
        std::swap(touches.front(), *std::ranges::min_element(touches, {}, &Touch::distance));
        for (size_t chosen = 1; chosen < MANIFOLD_CACHE_SIZE; ++chosen)
        {
            const auto getGap = [&](const Touch& touch) {
                float gap = BT_LARGE_FLOAT;
                for (const Touch& other : touches.first(chosen))
                {
                    gap = std::min(gap, touch.onBody.distance2(other.onBody));
                }
                return gap;
            };
            const std::span<Touch> rest = touches.subspan(chosen);
            std::swap(rest.front(), *std::ranges::max_element(rest, {}, getGap));
        }
        return touches.first(MANIFOLD_CACHE_SIZE);
    }

    void StorePoint(const Touch& touch)
    {
        const btCollisionObject &body = *mManifold->getBody0(), &ground = *mManifold->getBody1();
        const btVector3 onGround = touch.onBody - touch.normal * touch.distance;
        int index = 0;
        while (index < mManifold->getNumContacts() &&
               mManifold->getContactPoint(index).m_index0 != touch.foot)
        {
            ++index;
        }
        if (index == mManifold->getNumContacts())
        {
            index = mManifold->addManifoldPoint(btManifoldPoint());
        }
        btManifoldPoint& point = mManifold->getContactPoint(index);
        point.m_index0 = touch.foot;
        point.m_localPointA = body.getWorldTransform().invXform(touch.onBody);
        point.m_localPointB = ground.getWorldTransform().invXform(onGround);
        point.m_positionWorldOnA = touch.onBody;
        point.m_positionWorldOnB = onGround;
        point.m_normalWorldOnB = touch.normal;
        point.m_distance1 = touch.distance;
        point.m_combinedRollingFriction = point.m_combinedSpinningFriction = 0;
        btPlaneSpace1(touch.normal, point.m_lateralFrictionDir1, point.m_lateralFrictionDir2);
        SetContactMaterial(point, body, ground);
    }

    btPersistentManifold* mManifold = nullptr;
};

void CollidePair(btBroadphasePair& pair, btCollisionDispatcher& dispatcher, const btDispatcherInfo& info)
{
    const auto& objectA = *static_cast<btCollisionObject*>(pair.m_pProxy0->m_clientObject);
    const auto& objectB = *static_cast<btCollisionObject*>(pair.m_pProxy1->m_clientObject);
    if (!objectA.isActive() && !objectB.isActive())
    {
        return;
    }
    const hkRigidBody& a = BodyData::Of(objectA).owner;
    WorldData& world = a.GetWorld()->GetData();
    if (world.MayCollide(a, BodyData::Of(objectB).owner))
    {
        btCollisionDispatcher::defaultNearCallback(pair, dispatcher, info);
    }
    else if (pair.m_algorithm) // its old points would go on pushing
    {
        world.broadphase.getOverlappingPairCache()->cleanOverlappingPair(pair, &dispatcher);
    }
}
}

void InstallContactHandling(btCollisionDispatcher& dispatcher)
{
    static GroundAlgorithm::Factory factory;
    gContactAddedCallback = &OnContactPoint;
    dispatcher.setNearCallback(&CollidePair);

    // Compounds come here piece by piece.
    for (int type = 0; btBroadphaseProxy::isConvex(type); ++type)
    {
        dispatcher.registerCollisionCreateFunc(type, CUSTOM_CONCAVE_SHAPE_TYPE, &factory);
        dispatcher.registerCollisionCreateFunc(CUSTOM_CONCAVE_SHAPE_TYPE, type, &factory);
    }
}
}
