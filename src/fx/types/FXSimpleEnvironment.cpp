#include "fx/types/FXSimpleEnvironment.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "kits/calc/Vector.h"

using Math::Vector3f;

namespace
{
constexpr float FullGravity = 58.86f, FullAttraction = 100;
constexpr float DragSeconds = 0.1f;
constexpr float FarAway = 16384;     // on all axes: nothing comes back from there
constexpr float RunawaySpeed = 1024; // after a hit
constexpr float RestingSpeedSq = 0.001f;

Vector3f SnapTiny(const Vector3f& v)
{
    const auto snap = [](float value) { return std::abs(value) < 1e-6f ? 0 : value; };
    return {snap(v.x), snap(v.y), snap(v.z)};
}

FXCollisionSurface::Hit FindGround(const Vector3f& point, FXCollisionSurface::Kind flags)
{
    FXCollisionSurface::Hit hit;
    FXCollisionSurface::GetCurrent().GetHeight(point, hit, flags);
    return hit;
}

/// Turns the y axis into that direction. False, and nothing turns, when it is too short to tell.
bool PointUp(Math::Matrix43f& frame, const Vector3f& direction)
{
    const Vector3f snapped = SnapTiny(direction);
    if (!(Math::LengthSquared(snapped) >= 2.5000003e-7f))
    {
        return false;
    }
    Vector3f* row = frame.row;
    row[1] = MathPrim::NormalizeSnapped(snapped);
    if (std::abs(row[1].y) > 0.9f)
    {
        row[2] = MathPrim::NormalizeSnapped(Math::Cross(row[0], row[1]));
        row[0] = Math::Cross(row[1], row[2]);
    }
    else
    {
        row[0] = MathPrim::NormalizeSnapped(Math::Cross(row[1], Vector3f{0, 1, 0}));
        row[2] = Math::Cross(row[0], row[1]);
    }
    return true;
}

/// Lays the frame on a surface, with its z axis along the way.
void Conform(Math::Matrix43f& frame, const Vector3f& normal, const Vector3f& way)
{
    const Vector3f up = Math::Normalize(normal), ahead = Math::Normalize(way);
    if (Math::LengthSquared(way) <= 1e-6f || std::abs(Math::Dot(ahead, up)) >= 0.99f)
    {
        PointUp(frame, normal);
        return;
    }
    frame.row[0] = Math::Normalize(Math::Cross(up, ahead));
    frame.row[1] = up;
    frame.row[2] = Math::Cross(frame.row[0], up);
}
}

void FXSimpleEnvironment::Describe(Members& members)
{
    members.Add("Gravity", &FXSimpleEnvironment::gravity);
    members.Add("Wind", &FXSimpleEnvironment::wind);
    members.Add("Attraction", &FXSimpleEnvironment::attraction);
    members.Add("Drag", &FXSimpleEnvironment::drag);
    members.Add("Bounce", &FXSimpleEnvironment::bounce);
    members.Add("WaterCollide", &FXSimpleEnvironment::collidesWithWater);
    members.Add("Position", &FXSimpleEnvironment::position);
    members.Add("Orientation", &FXSimpleEnvironment::orientation);
    members.Add("CollisionResponse", &FXSimpleEnvironment::response);
}

void FXSimpleEnvironment::ListProperties()
{
    Map(FXFloatMetaProperty("Gravity", 0, 1, "Gravity factor."), gravity);
    Map(FXFloatMetaProperty("Wind", 0, 1, "Wind factor."), wind);
    Map(FXFloatMetaProperty("Attraction", 0, 1, "Attraction factor."), attraction);
    Map(FXFloatMetaProperty("Drag", 0, 1, "Drag factor."), drag);
    Map(FXFloatMetaProperty("Bounce", 0, 1, "Bounce factor."), bounce);
    Map(FXBoolMetaProperty("WaterCollide", "Water collision flag."), collidesWithWater);
    Map(FXEnumMetaProperty("Position",
                           {"FREE", "RELEMITTER", "RELPOSITION", "RELPOSITION_WS", "SURFACE", "TERRAIN"},
                           "Position mode."),
        position);
    Map(FXEnumMetaProperty(
            "Orientation",
            {"DIRECTED", "FIXED", "EMITTERSPAWN", "ALIGNED", "INTERPOLATED", "SURFACE", "TERRAIN"},
            "Orientation mode."),
        orientation);
    Map(FXEnumMetaProperty("CollisionResponse",
                           {"IGNORE", "BOUNCE", "STICK", "STICKCONFORM", "SLIDE", "SLIDECONFORM", "DIE"},
                           "Collision response."),
        response);
}

FXSimpleEnvironment::FXSimpleEnvironment(Dictionary::Key name, FXBase* parent) : FXClass(name, parent)
{
    mState.environment = this;
}

void FXSimpleEnvironment::ApplyPreset(int dynamics, float dragFactor)
{
    gravity = dynamics == 0 ? 0 : 1;
    response = dynamics == 0 ? Response::Ignore : Response::Bounce;
    drag = 1 - dragFactor; // which says what is kept
}

void FXSimpleEnvironment::GetMemoryStats(FXMemoryStats& stats) const
{
    FXEnvironment::GetMemoryStats(stats);
    stats.bytes += sizeof(FXSimpleEnvironment) - sizeof(FXEnvironment);
}

void FXSimpleEnvironment::AttachState(FXObject& object)
{
    object.environmentState = &mState;
}

void FXSimpleEnvironment::DetachState(FXObject& object)
{
    object.environmentState = nullptr;
}

bool FXSimpleEnvironment::IsSliding(const FXObject& object) const
{
    return object.hasCollided && (response == Response::Slide || response == Response::SlideConform);
}

bool FXSimpleEnvironment::IsStuck(const FXObject& object) const
{
    return object.hasCollided && (response == Response::Stick || response == Response::StickConform);
}

FXCollisionSurface::Kind FXSimpleEnvironment::GetCollisionFlags() const
{
    return collidesWithWater ? FXCollisionSurface::LandAndWater : FXCollisionSurface::Land;
}

void FXSimpleEnvironment::PlaceObject(FXObject& object, const Math::Matrix43f& emitter,
                                      const Math::Matrix43f& spawn, const Vector3f& velocity)
{
    Motion motion{object, spawn, velocity};
    if (position == Position::RelativeToEmitter || position == Position::RelativePosition)
    {
        const Math::Matrix43f intoEmitter = Matrix43::InvertAffine(emitter);
        const Math::Matrix43f relative = spawn * intoEmitter;
        motion.frame.row[3] = relative.row[3];
        if (position == Position::RelativeToEmitter)
        {
            motion.frame = relative;
        }
        motion.velocity = MathPrim::RotateVector(velocity, intoEmitter);
    }
    else if (position == Position::RelativeWorldSpace)
    {
        motion.frame.row[3] -= emitter.row[3];
    }
    Glue(motion);
    if (orientation == Orientation::EmitterSpawn && position != Position::RelativeToEmitter)
    {
        std::copy_n(emitter.row, 3, motion.frame.row);
    }

    object.SetParentTransform(motion.frame);
    object.SetTransform(spawn);
    object.SetVelocity(motion.velocity);
}

bool FXSimpleEnvironment::Step(FXObject& object, float seconds, const Math::Matrix43f& parent)
{
    if (!(seconds > 0))
    {
        return false;
    }
    if (!object.GetParent() && position >= Position::RelativeToEmitter &&
        position <= Position::RelativeWorldSpace)
    {
        return true;
    }

    Motion motion{object, object.GetParentTransform(), object.GetVelocity()};
    const Vector3f before = motion.frame.row[3];
    Accelerate(motion, seconds, parent);
    const bool isDone = Move(motion, seconds);
    Glue(motion);
    Orient(motion, motion.frame.row[3] - before, parent);

    object.SetParentTransform(motion.frame);
    object.SetTransform(ToWorld(motion.frame, parent));
    object.SetVelocity(SnapTiny(motion.velocity));
    return isDone;
}

void FXSimpleEnvironment::Accelerate(Motion& motion, float seconds, const Math::Matrix43f& parent) const
{
    Vector3f pull = FXGetWind() * std::min(wind, 1.0f);
    pull.y -= FullGravity * std::min(gravity, 1.0f);
    if (motion.object.GetParent())
    {
        pull += (parent.row[3] - motion.object.GetPosition()) * (FullAttraction * std::min(attraction, 1.0f));
        if (position == Position::RelativeToEmitter || position == Position::RelativePosition)
        {
            pull = {Math::Dot(pull, parent.row[0]), Math::Dot(pull, parent.row[1]),
                    Math::Dot(pull, parent.row[2])};
        }
    }
    const Vector3f velocity = motion.velocity + pull * seconds;
    const float kept = std::max(0.0f, 1 - drag * std::min(seconds / DragSeconds, 1.0f));
    motion.velocity = Math::LengthSquared(velocity) > RestingSpeedSq ? velocity * kept : Vector3f{0, 0, 0};
}

bool FXSimpleEnvironment::Move(Motion& motion, float seconds) const
{
    FXObject& object = motion.object;
    const Vector3f step = motion.velocity * seconds, next = motion.frame.row[3] + step;
    const bool isLost = std::min({std::abs(next.x), std::abs(next.y), std::abs(next.z)}) >= FarAway ||
                        !std::isfinite(Math::LengthSquared(next));
    const bool collides = position == Position::Free && !IsSliding(object);
    const MathPrim::BoundingBox& bounds = object.GetBounds();
    if (isLost ||
        (collides && !FXCollisionSurface::GetCurrent().IsAboveFloor({bounds.min + step, bounds.max + step})))
    {
        object.MarkFinished(false);
        return true;
    }
    if (!collides || response == Response::Ignore)
    {
        motion.frame.row[3] = next;
        return false;
    }
    return next != motion.frame.row[3] && !IsStuck(object) && Collide(motion, seconds);
}

/// Moves a ball of the particle's radius as far as it gets.
bool FXSimpleEnvironment::Collide(Motion& motion, float seconds) const
{
    Vector3f& place = motion.frame.row[3];
    const float radius = motion.object.GetRadius(), speed = Math::Length(motion.velocity);
    const Vector3f direction = Math::Normalize(motion.velocity);
    FXCollisionSurface::Hit hit;
    const bool isHit = FXCollisionSurface::GetCurrent().RayHit(
        {place, direction * (speed * seconds + radius)}, hit, GetCollisionFlags());
    const float closing = isHit ? Math::Dot(hit.normal, direction) : 0; // 0 also when it only grazes
    motion.object.hasCollided = motion.object.hasCollided || closing != 0;
    const bool isTouching = Math::LengthSquared(hit.point - place) < std::max(radius * radius, 1.1920929e-7f);
    if (closing == 0 || (isTouching && closing > 0))
    {
        place += motion.velocity * seconds;
        return false;
    }
    hit.point = isTouching ? place : hit.point + direction * (radius / closing);

    const bool isDone = Respond(motion, hit, (1 - hit.fraction) * seconds);
    motion.object.OnCollide();
    return isDone;
}

bool FXSimpleEnvironment::Respond(Motion& motion, const FXCollisionSurface::Hit& hit, float secondsLeft) const
{
    Vector3f& velocity = motion.velocity;
    const bool sinksIn = response == Response::Bounce && hit.kind == FXCollisionSurface::Water;
    switch (sinksIn ? Response::StickConform : response)
    {
    case Response::Bounce:
        velocity = (velocity - hit.normal * (2 * Math::Dot(hit.normal, velocity))) * std::min(bounce, 1.0f);
        if (Math::LengthSquared(velocity) < 0.1f)
        {
            velocity = {0, 0, 0};
        }
        motion.frame.row[3] = hit.point + velocity * secondsLeft;
        break;
    case Response::StickConform:
        Conform(motion.frame, hit.normal, velocity);
        [[fallthrough]];
    case Response::Stick:
        velocity = {0, 0, 0};
        motion.frame.row[3] = hit.point;
        break;
    case Response::Die:
        motion.object.MarkFinished(true);
        return true;
    default:
        break;
    }
    const bool runsAway = Math::LengthSquared(velocity) > RunawaySpeed * RunawaySpeed;
    if (runsAway)
    {
        motion.object.MarkFinished(false);
    }
    return runsAway;
}

void FXSimpleEnvironment::Glue(Motion& motion) const
{
    const bool slides = IsSliding(motion.object);
    if (!slides && position != Position::Surface && position != Position::Terrain)
    {
        return;
    }
    const FXCollisionSurface::Kind flags = slides                          ? GetCollisionFlags()
                                           : position == Position::Surface ? FXCollisionSurface::LandAndWater
                                                                           : FXCollisionSurface::Land;
    Vector3f& place = motion.frame.row[3];
    place.y = FindGround(place, flags).point.y + motion.object.GetRadius();
}

void FXSimpleEnvironment::Orient(Motion& motion, const Vector3f& way, const Math::Matrix43f& parent) const
{
    Math::Matrix43f& frame = motion.frame;
    if (IsStuck(motion.object))
    {
        return;
    }
    if (motion.object.hasCollided && response == Response::SlideConform)
    {
        Conform(frame, FindGround(frame.row[3], FXCollisionSurface::LandAndWater).normal,
                Math::LengthSquared(way) > 1e-6f ? way : frame.row[2]);
        return;
    }
    switch (orientation)
    {
    case Orientation::Directed:
        PointUp(frame, position == Position::RelativePosition ? MathPrim::RotateVector(way, parent) : way);
        break;
    case Orientation::Interpolated:
        if (Math::Matrix43f wanted = frame; PointUp(wanted, way))
        {
            Math::Quaternionf turn = Quaternion::Slerp(MathPrim::QuaternionFromMatrix(frame),
                                                       MathPrim::QuaternionFromMatrix(wanted),
                                                       std::min(0.01f * Math::Length(motion.velocity), 1.0f));
            Quaternion::Normalize(turn);
            frame = Matrix43::FromQuaternionTranslation(turn, frame.row[3]);
        }
        break;
    case Orientation::Surface:
        Conform(frame, FindGround(frame.row[3], FXCollisionSurface::LandAndWater).normal, way);
        break;
    case Orientation::Terrain:
        Conform(frame, FindGround(frame.row[3], FXCollisionSurface::Land).normal, way);
        break;
    default:
        break;
    }
}

Math::Matrix43f FXSimpleEnvironment::ToWorld(const Math::Matrix43f& frame,
                                             const Math::Matrix43f& parent) const
{
    Math::Matrix43f world = position == Position::RelativeToEmitter ? frame * parent : frame;
    if (position == Position::RelativePosition)
    {
        world.row[3] = MathPrim::TransformPoint(frame.row[3], parent);
    }
    else if (position == Position::RelativeWorldSpace)
    {
        world.row[3] += parent.row[3];
    }
    return world;
}
