#include "scene/camera/CameraMan.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/world/Entity.h"
#include "kits/world/SimTerrain.h"

using Math::Vector3f;

namespace
{
constexpr float Radians = Math::TwoPi / 360;

/// Moves a value on its way: fast from afar, with a soft landing, and the same at any frame rate.
float Approach(float from, float to, float seconds, float rate, float base, float threshold)
{
    const float way = std::fabs(to - from);
    const float share = 1 - std::exp(-std::max(rate, 0.0f) * seconds);
    const float softly = threshold > 0 ? std::min(way / threshold, 1.0f) : 1;
    const float step = std::max(way * share, base * softly * seconds);
    return step >= way ? to : from + std::copysign(step, to - from);
}

/// Where the entity is seen, which lies between two steps of the simulation.
Vector3f GetSeenPosition(const Entity& entity)
{
    Math::Matrix43f transform;
    const EntityAnimator* animator = entity.GetAnimator();
    return animator && animator->GetTransform(transform) ? transform.row[3] : entity.GetPosition();
}

float GetHeading(const Vector3f& direction)
{
    return std::atan2(direction.x, direction.z);
}
}

CameraMan::CameraMan()
{
    ResetToDefault();
    SnapToTarget();
    Place(0);
}

void CameraMan::FitWorld(const SimTerrain* terrain)
{
    mTerrain = terrain;
    KeepInside(target);
    SnapToTarget();
    Place(0);
}

// What is wanted --------------------------------------------------------------------------------------------

void CameraMan::SetDistance(float value)
{
    if (std::isfinite(value))
    {
        distance = std::clamp(value, values[DistMin], std::max(values[DistMin], values[DistMax]));
    }
}

void CameraMan::SetOrbit(float radians)
{
    if (std::isfinite(radians))
    {
        orbit = WrapAngle(radians);
    }
}

void CameraMan::SetDeclination(float radians)
{
    if (std::isfinite(radians))
    {
        const float low = values[DeclBelow] * Radians, high = values[DeclAbove] * Radians;
        declination = std::clamp(radians, low, std::max(low, high));
    }
}

void CameraMan::ResetToDefault(bool onlyDeclination)
{
    if (!onlyDeclination)
    {
        SetDistance(values[DefaultHeight]);
    }
    SetDeclination(values[DefaultDeclination] * Radians);
    if (!onlyDeclination)
    {
        SetOrbit(values[DefaultAngle] * Radians);
    }
}

Vector3f& CameraMan::GetMoved()
{
    return mode == 1 ? eye : target;
}

void CameraMan::GetFocus(const Vector3f& position)
{
    if (mode < 0 || mode > 4)
    {
        return;
    }
    target = mode == 1 ? position + GetForward(declination, orbit) * distance : position;
    KeepInside(target);
}

void CameraMan::PlaceFromTransform(const Math::Matrix43f& transform)
{
    const Vector3f forward = Math::Normalize(transform.row[2]);
    declination = std::acos(std::clamp(forward.y, -1.0f, 1.0f)) - Math::HalfPi;
    const bool isVertical = std::fabs(forward.y) > 0.9999f; // then only the top of the view has a heading
    orbit = WrapAngle(GetHeading(isVertical ? transform.row[1] * -std::copysign(1.0f, forward.y) : forward));
    // the target is where the view meets the ground, or as far away as it was
    const float height = transform.row[3].y -
                         (mTerrain ? mTerrain->GetSurfaceHeight(transform.row[3].x, transform.row[3].z) : 0);
    if (forward.y < -0.05f && height > 0)
    {
        SetDistance(height / -forward.y);
    }
    target = transform.row[3] + forward * distance;
    SnapToTarget();
    Place(0);
}

void CameraMan::PushState()
{
    if (mode < 0 || mode > 4)
    {
        dbFatal(__FILE__, __LINE__, "Unknown camera state");
    }
    mStates.push_back({GetMoved(), distance, orbit, declination});
}

void CameraMan::PopState()
{
    if (mode < 0 || mode > 4)
    {
        dbFatal(__FILE__, __LINE__, "Unknown camera state");
    }
    if (mStates.empty())
    {
        return;
    }
    const State state = mStates.back();
    mStates.pop_back();
    SetDistance(state.distance);
    SetOrbit(state.orbit);
    SetDeclination(state.declination);
    GetFocus(state.place);
}

// Limits ----------------------------------------------------------------------------------------------------

void CameraMan::Unclamp()
{
    mHasCircle = mHasArea = false;
}

void CameraMan::FocusOnEntity(const CameraCircle& circle)
{
    Unclamp();
    mHasCircle = true;
    mCircle = circle;
    KeepInside(target);
}

void CameraMan::FocusOnPosition(const MathPrim::OBB2f& area)
{
    Unclamp();
    mHasArea = true;
    mArea = area;
    KeepInside(target);
}

void CameraMan::KeepInside(Vector3f& place) const
{
    if (!validatePosition)
    {
        return;
    }
    if (mHasCircle)
    {
        const Vector3f offset{place.x - mCircle.centre.x, 0, place.z - mCircle.centre.z};
        const float away = Math::Length(offset), radius = std::max(mCircle.radius, 0.0f);
        if (away > radius)
        {
            place.x = mCircle.centre.x + offset.x * radius / away;
            place.z = mCircle.centre.z + offset.z * radius / away;
        }
    }
    if (mHasArea)
    {
        const Math::Vector2f offset{place.x - mArea.centre.x, place.z - mArea.centre.y};
        const float u = std::clamp(Math::Dot(offset, mArea.axis0), -mArea.half.x, mArea.half.x);
        const float v = std::clamp(Math::Dot(offset, mArea.axis1), -mArea.half.y, mArea.half.y);
        const Math::Vector2f inside = mArea.centre + mArea.axis0 * u + mArea.axis1 * v;
        place.x = inside.x;
        place.z = inside.y;
    }
    if (mTerrain)
    {
        const float x = float(mTerrain->GetMapSizeX()) / 2, z = float(mTerrain->GetMapSizeZ()) / 2;
        place.x = std::clamp(place.x, -x, x);
        place.z = std::clamp(place.z, -z, z);
        place.y = GetMeanHeight(place) + values[DistGroundTargetHeight];
    }
}

/// Of the ground around a place, so that the camera doesn't shake over every furrow.
float CameraMan::GetMeanHeight(const Vector3f& place) const
{
    constexpr float spacing = 4;
    float sum = 0;
    for (int i = 0; i < 9; ++i)
    {
        sum += mTerrain->GetSurfaceHeight(place.x + float(i % 3 - 1) * spacing,
                                          place.z + float(i / 3 - 1) * spacing);
    }
    return sum / 9;
}

float CameraMan::GetHighestGround(const Vector3f& place) const
{
    constexpr float spacing = 2;
    float highest = -FLT_MAX;
    for (int i = 0; i < 9; ++i)
    {
        highest = std::max(highest, mTerrain->GetSurfaceHeight(place.x + float(i % 3 - 1) * spacing,
                                                               place.z + float(i / 3 - 1) * spacing));
    }
    return highest;
}

// Following -------------------------------------------------------------------------------------------------

void CameraMan::FollowEntities(const EntityGroupTemp& entities)
{
    mFollowed.assign(entities.begin(), entities.end());
}

void CameraMan::LockOnEntity(Entity* entity, float angle, float lockDistance)
{
    ReleaseLock();
    if (entity)
    {
        mLocked.emplace_back(entity);
        mLockAngle = angle;
        mLockDistance = lockDistance;
    }
}

void CameraMan::ReleaseLock()
{
    mLocked.clear();
    mLockAngle = mLockDistance = -1;
}

void CameraMan::Follow(float)
{
    const std::vector<EntityPointer>& group = mLocked.empty() ? mFollowed : mLocked;
    MathPrim::BoundingBox around{{FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX}};
    const Entity* last = nullptr;
    for (const EntityPointer& pointer : group)
    {
        const Entity* entity = pointer.Get();
        if (!entity || !entity->IsAlive())
        {
            continue;
        }
        last = entity;
        const Vector3f place = GetSeenPosition(*entity);
        around.min = {std::min(around.min.x, place.x), std::min(around.min.y, place.y),
                      std::min(around.min.z, place.z)};
        around.max = {std::max(around.max.x, place.x), std::max(around.max.y, place.y),
                      std::max(around.max.z, place.z)};
    }
    if (!last)
    {
        return;
    }
    target = (around.min + around.max) * 0.5f;
    if (!mLocked.empty())
    {
        if (mLockAngle >= 0)
        {
            SetOrbit(GetHeading(last->GetTransform().row[2]) + mLockAngle);
        }
        if (mLockDistance >= 0)
        {
            SetDistance(mLockDistance);
        }
    }
    else if (autozoom)
    {
        const float radius = Math::Length(around.max - around.min) / 2;
        SetDistance(
            std::max(values[DefaultHeight], radius * values[TrackBoundScale] / std::max(tanHalfFov, 0.1f)));
    }
}

void CameraMan::Rotate(float seconds)
{
    if (!autoRotate.on)
    {
        return;
    }
    target = autoRotate.centre;
    if (autoRotate.a > 0)
    {
        SetDistance(autoRotate.a);
    }
    SetOrbit(orbit + autoRotate.b * seconds);
    autoRotate.c -= autoRotate.c > 0 ? std::fabs(autoRotate.b) * seconds : 0;
    if (autoRotate.c < 0)
    {
        autoRotate.on = false; // has turned as far as it was asked to
    }
}

// The frame -------------------------------------------------------------------------------------------------

void CameraMan::Update(float seconds)
{
    Follow(seconds);
    Rotate(seconds);
    Scroll(seconds);
    KeepInside(target);
    Slide(seconds);
    Place(seconds);
}

void CameraMan::Slide(float seconds)
{
    const float hurry = slideOverride.on ? slideOverride.factor : 1;
    const Vector3f way{target.x - mShown.target.x, 0, target.z - mShown.target.z};
    const float length = Math::Length(way);
    if (length > 0)
    {
        const float done = Approach(0, length, seconds, values[SlideTargetRate] * hurry,
                                    values[SlideTargetBase] * hurry, values[SlideTargetThreshold]);
        mShown.target += way * (done / length);
    }
    constexpr float heightRate = 6; // hills pass below gently
    mShown.target.y = Approach(mShown.target.y, target.y, seconds, heightRate * hurry, 1, 1);
    mShown.distance = Approach(mShown.distance, distance, seconds, values[SlideDistRate],
                               values[SlideDistBase], values[SlideDistThreshold]);
    mShown.declination = Approach(mShown.declination, declination, seconds, values[SlideDeclRate],
                                  values[SlideDeclBase] * Radians, values[SlideDeclThreshold] * Radians);
    // the short way round
    const float turn = std::remainder(orbit - mShown.orbit, Math::TwoPi);
    mShown.orbit =
        WrapAngle(Approach(mShown.orbit, mShown.orbit + turn, seconds, values[SlideOrbitRate],
                           values[SlideOrbitBase] * Radians, values[SlideOrbitThreshold] * Radians));
}

/// Puts the camera where the orbit shows it, but above the ground.
void CameraMan::Place(float seconds)
{
    Vector3f forward = GetForward(mShown.declination, mShown.orbit);
    eye = mShown.target - forward * mShown.distance;
    constexpr float nearest = 0.01f, farthest = 1000; // that the near plane may be
    const float nearPlane =
        std::clamp(std::max(values[ClipNear], mShown.distance * values[NearPlaneShifter]), nearest, farthest);
    if (mTerrain && validatePosition)
    {
        constexpr float sinkRate = 3; // once over the hill it comes down gently
        // all of the near plane stays above the ground, or one would see through it
        const float clearance = std::max({values[DistMinGround], 1.0f, nearPlane * 1.2f});
        const float needed = GetHighestGround(eye) + clearance - eye.y;
        mLift = std::max({needed, mLift * std::exp(-sinkRate * seconds), 0.0f});
        mLift = mLift < 0.001f ? 0 : mLift;
        eye.y += mLift;
        forward = mLift > 0 ? Math::Normalize(mShown.target - eye) : forward;
    }

    // looking straight down, the heading still says where the top of the view is
    const Vector3f right{std::cos(mShown.orbit), 0, -std::sin(mShown.orbit)};
    const Vector3f up = Math::Cross(forward, right);
    Vector3f place = eye;
    if (mShakeLeft > 0)
    {
        mShakeLeft = std::max(mShakeLeft - seconds, 0.0f);
        const float amount = mShakeStrength * mShakeLeft / mShakeSeconds, time = mShakeLeft * 40;
        place += right * (std::sin(time) * amount) + up * (std::sin(time * 1.37f + 1) * amount);
    }
    SetWorldTransform({{{right.x, right.y, right.z, 0},
                        {up.x, up.y, up.z, 0},
                        {forward.x, forward.y, forward.z, 0},
                        {place.x, place.y, place.z, 1}}});

    const float wantedFov = std::clamp(values[FieldOfView], 1.0f, 170.0f) * Radians;
    const float farPlane = std::max(values[ClipFar], nearPlane * 2);
    if (fov != wantedFov)
    {
        SetFov(wantedFov);
    }
    if (nearDistance != nearPlane || farDistance != farPlane)
    {
        SetClipPlanes(nearPlane, farPlane);
    }
}

void CameraMan::Shake(float strength, float seconds)
{
    if (strength > 0 && seconds > 0)
    {
        mShakeStrength = strength;
        mShakeSeconds = mShakeLeft = seconds;
    }
}
