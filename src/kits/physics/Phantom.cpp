#include "kits/physics/Phantom.h"

#include <BulletCollision/NarrowPhaseCollision/btGjkPairDetector.h>
#include <BulletCollision/NarrowPhaseCollision/btPointCollector.h>
#include <BulletCollision/NarrowPhaseCollision/btVoronoiSimplexSolver.h>

#include <optional>

#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
struct Gap
{
    float width;
    btVector3 onBody;
};

/// Empty when the probe and the body overlap.
std::optional<Gap> MeasureGap(const btConvexShape& probe, const btTransform& place, const BodyData& body)
{
    Gap nearest{BT_LARGE_FLOAT, {0, 0, 0}};
    for (const ShapeData::Piece& piece : body.solid->source->GetData().pieces)
    {
        btVoronoiSimplexSolver simplex;
        btGjkPairDetector detector(&probe, static_cast<const btConvexShape*>(piece.shape), &simplex, nullptr);
        btGjkPairDetector::ClosestPointInput input;
        input.m_transformA = place;
        input.m_transformB = body.GetOrigin() * piece.place;
        btPointCollector result;
        detector.getClosestPoints(input, result, nullptr);
        if (!result.m_hasResult || result.m_distance <= 0)
        {
            return std::nullopt;
        }
        if (result.m_distance < nearest.width)
        {
            nearest = {result.m_distance, result.m_pointInWorld};
        }
    }
    return nearest;
}
}
}

hkSimpleShapePhantom::hkSimpleShapePhantom(PhysKit::Shape* sphereOrBox, const PhysKit::Pose& pose,
                                           uint32_t filterInfo)
    : mShape(sphereOrBox), mPose(pose)
{
    collisionFilterInfo = filterInfo;
}

void hkSimpleShapePhantom::FindBodies(hkCdPointCollector& collector) const
{
    using namespace PhysKit;
    const ShapeData& volume = mShape->GetData();
    if (!GetWorld() || !volume.convex.shape)
    {
        return;
    }
    WorldData& world = GetWorld()->GetData();
    const btTransform place = ToBullet(mPose);
    const btSphereShape centre(0);
    btVector3 min, max;
    volume.convex.shape->getAabb(place, min, max);
    world.VisitBodiesIn(min, max, [&](BodyData& body) {
        if (!body.solid->source || body.solid->source->GetData().ground ||
            !world.MayCollide(*this, body.owner))
        {
            return;
        }
        const std::optional<Gap> gap = MeasureGap(centre, place, body);
        if (gap &&
            (volume.kind == ShapeData::Sphere ? gap->width > volume.radius
                                              : MeasureGap(*volume.convex.shape, place, body).has_value()))
        {
            return;
        }
        btVector3 point = gap ? gap->onBody : body.body.getCenterOfMassPosition();
        if (point.distance2(place.getOrigin()) < 1e-8f)
        {
            point += btVector3(0, 0.01f, 0);
        }
        collector.AddPoint(body.owner, FromBullet(point));
    });
}
