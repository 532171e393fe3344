#include "scene/camera/CameraHitTesting.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/world/World.h"
#include "viz/Manager.h"

using Math::Vector3f;

CameraHitTestingImpl::CameraHitTestingImpl(const MathPrim::Camera& camera, World& world)
    : mCamera(camera), mWorld(world)
{}

/// What the player sees at a point, from the eye to the farthest that is drawn.
MathPrim::Segmentf CameraHitTestingImpl::GetSegment(const Math::Vector2f& point) const
{
    constexpr float farthest = 3000;
    const Math::Vector4f& eye = mCamera.transform.row[3];
    Vector3f direction;
    mCamera.ScreenDirection(point, direction);
    return {{eye.x, eye.y, eye.z}, direction * std::min(mCamera.farDistance, farthest)};
}

template<class Filter>
Viz::Object* CameraHitTestingImpl::PickAmong(const Math::Vector2f& point, float& distance,
                                             const Filter& filter) const
{
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager)
    {
        return nullptr;
    }
    const MathPrim::Segmentf segment = GetSegment(point);
    std::vector<Viz::Object*> candidates;
    manager->Intersect(segment, candidates);

    float nearest = FLT_MAX;
    CollisionSystem::Segment ground{};
    if (const CollisionSystem* collision = mWorld.GetCollisionSystem();
        collision &&
        collision->QueryTerrainSegment(segment.origin, segment.direction, CollisionSystem::Ground, ground))
    {
        constexpr float sunk = 2; // units may stand a little in the ground
        nearest = Math::Length(ground.point - segment.origin) + sunk;
    }
    Viz::Object* hit = nullptr;
    for (Viz::Object* object : candidates)
    {
        float away = 0;
        if (filter(object) && object->IntersectRayDistance(segment, away, false) && away < nearest)
        {
            nearest = away;
            hit = object;
        }
    }
    distance = hit ? nearest : distance;
    return hit;
}

Viz::Object* CameraHitTestingImpl::Pick(const Math::Vector2f& point, float& distance) const
{
    return PickAmong(point, distance, [](Viz::Object*) { return true; });
}

void CameraHitTestingImpl::PickVisuals(const MathPrim::Rect2f& rect, std::vector<Viz::Object*>& out) const
{
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager)
    {
        return;
    }
    MathPrim::Frustum inside;
    mCamera.SelectionFrustum(rect, inside);
    std::vector<Viz::Object*> candidates;
    manager->Intersect(inside, candidates);
    std::copy_if(candidates.begin(), candidates.end(), std::back_inserter(out),
                 [&inside](const Viz::Object* object) {
                     return inside.ContainsPoint((object->box.min + object->box.max) * 0.5f);
                 });
}

Entity* CameraHitTestingImpl::FindEntity(Viz::Object* object) const
{
    const EntityAnimator* animator = object->GetAnimator();
    const std::vector<Entity*>& entities = mWorld.GetEntities();
    const auto place = std::find_if(entities.begin(), entities.end(), [animator](const Entity* entity) {
        return animator && entity->GetAnimator() == animator;
    });
    return place != entities.end() && (*place)->IsAlive() ? *place : nullptr;
}

Entity* CameraHitTestingImpl::PickEntity(float x, float y)
{
    float distance = 0;
    Viz::Object* hit = PickAmong({x, y}, distance, [this](Viz::Object* object) {
        const Entity* entity = FindEntity(object);
        return entity && entity->GetMaxHealth() > 0;
    });
    hit = hit ? hit : Pick({x, y}, distance);
    Entity* entity = hit ? FindEntity(hit) : nullptr;
    return entity ? entity : PickNearby({x, y});
}

/// What a small square around the point touches; of several the one whose middle is nearest.
Entity* CameraHitTestingImpl::PickNearby(const Math::Vector2f& point) const
{
    constexpr float reach = 0.005f; // some ten pixels
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager)
    {
        return nullptr;
    }
    MathPrim::Frustum around;
    mCamera.SelectionFrustum({point.x - reach, point.x + reach, point.y - reach, point.y + reach}, around);
    std::vector<Viz::Object*> candidates;
    manager->Intersect(around, candidates);
    Entity* nearest = nullptr;
    float least = FLT_MAX;
    for (Viz::Object* object : candidates)
    {
        Vector3f place;
        mCamera.WorldToNdc((object->box.min + object->box.max) * 0.5f, place);
        const float away = std::hypot((place.x + 1) / 2 - point.x, (1 - place.y) / 2 - point.y);
        Entity* entity = away < least && object->IsInFrustum(around) ? FindEntity(object) : nullptr;
        if (entity)
        {
            least = away;
            nearest = entity;
        }
    }
    return nearest;
}

void CameraHitTestingImpl::PickRect(const MathPrim::Rect2f& rect, EntityGroupTemp& out)
{
    std::vector<Viz::Object*> objects;
    PickVisuals(rect, objects);
    for (Viz::Object* object : objects)
    {
        if (Entity* entity = FindEntity(object))
        {
            out.push_back(entity);
        }
    }
    std::sort(out.begin(), out.end(),
              [](const Entity* a, const Entity* b) { return a->GetID() < b->GetID(); });
}

bool CameraHitTestingImpl::PickGround(float x, float y, Vector3f& out)
{
    const MathPrim::Segmentf segment = GetSegment({x, y});
    CollisionSystem::Segment ground{};
    const CollisionSystem* collision = mWorld.GetCollisionSystem();
    if (!collision || !collision->QueryTerrainSegment(segment.origin, segment.direction,
                                                      CollisionSystem::GroundAndWater, ground))
    {
        return false;
    }
    out = ground.point;
    return true;
}
