#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/PathMap.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/World.h"

namespace
{
constexpr float CornerRadius = 1.0f; // so near one may turn round a corner
constexpr float GoalRadius = 0.25f;
constexpr float HullEnd = 1.35f;      // from the middle, in radii: a hull is longer than wide
constexpr float LookAhead = 1.5f;     // room between two units at which they begin to pass each other
constexpr float VehicleGap = 0.4f;    // between a vehicle and men before or behind it
constexpr float MaxPush = 0.5f;       // a frame
constexpr float RestOverlap = 0.02f;  // units may touch by so much without moving
constexpr float ObstacleShare = 0.5f; // of its overlap with what stands still that a unit gives up in a frame
constexpr uint8_t CheckPeriod = 8;    // frames between two checks for progress
constexpr uint8_t SearchAgain = 2;    // failed checks until it looks for another way, each time,
constexpr uint8_t GiveUp = 6;         // until it stays where it is near its goal,
constexpr uint8_t GiveUpAfar = 60;    // and on the way there: jams dissolve
constexpr float NearGoal = 15;
constexpr float NearEnough = 2; // of a goal that others occupy, for each failed check

// Of full speed. If four fifths were asked for, units in a crowd would give up before they are there.
constexpr float Progress = 0.2f;

// A unit gives way to those within 53 degrees of its heading (this is the cosine). If it did so to all
// around, the units of a group would arrive 16 seconds apart.
constexpr float InFront = 0.6f;

// Metres aside for each metre ahead. From 1 on, a tank doesn't get past its own idle men.
constexpr float Aside = 0.6f;

/// Somebody else stands there.
bool IsTaken(const World& world, const Entity& self, Flat::Vec place)
{
    const UnitGrid& grid = world.GetUnitGrid();
    bool isTaken = false;
    grid.ForEachNear(place, self.GetRadius() + grid.GetLargestRadius(), [&](const UnitGrid::Unit& other) {
        isTaken |= other.id != self.GetID() &&
                   Flat::Distance(place, other.place) < self.GetRadius() + other.radius - RestOverlap;
    });
    return isTaken;
}

/// Zero when the other unit isn't much larger, or stands.
Flat::Vec GetHeadingOfVehicle(const Entity& self, const UnitGrid::Unit& other)
{
    if (!other.moves || other.radius < 2 * self.GetRadius() || !other.entity->GetController())
    {
        return {0, 0};
    }
    const MoveExt* move = other.entity->GetController()->Get<MoveExt>();
    return move && move->IsMoving() ? Flat::Of(other.entity->GetTransform().row[2]) : Flat::Vec{0, 0};
}

/// Of the group that it belongs to.
float GetPace(const Entity& self)
{
    const OrderQueue* orders = FindOrders(self);
    return orders ? orders->GetPace() : 0;
}
}

/// What the neighbours do to a unit.
struct MoveExt::Crowd
{
    Flat::Vec push{0, 0}; // out of those that it overlaps
    Flat::Vec side{0, 0}; // round those in front
    float room = FLT_MAX; // ahead, up to a vehicle that goes the same way
};

MoveExt::MoveExt(const MoveBag& bag) : mBag(&bag), mTurnCos(-1), mTurnSin(0)
{
    const float angle = bag.turnRate * World::FrameSeconds;
    if (angle > 0 && angle < 3.14f)
    {
        mTurnCos = Calc::Cosf(angle);
        mTurnSin = Calc::Sinf(angle);
    }
}

void MoveExt::GoTo(World& world, Entity& self, Math::Vector2f place, Math::Vector2f slot,
                   std::span<const Math::Vector2f> way)
{
    PathMap& map = world.GetPathMap();
    const Flat::Vec from = Flat::Of(self.GetPosition());
    const bool moving = IsMoving();
    if (!way.empty() && map.IsLineOpen(from, way.front(), mBag->canSwim))
    {
        mPath.assign(way.begin(), way.end());
    }
    else
    {
        map.FindPath(from, place, mBag->canSwim, mPath);
    }
    if (!mPath.empty() && (slot.x != 0 || slot.y != 0))
    {
        TurnOff(map, from, Flat::Add(mPath.back(), slot));
    }
    KeepGoalClear(world, self);
    mFailures = 0;
    mFacing = false;
    if (!moving)
    {
        mFramesToCheck = CheckPeriod;
    }
    mLastDistance = 1e9f;
}

/// Leaves the way as soon as it can for a place near its end.
void MoveExt::TurnOff(PathMap& map, Math::Vector2f from, Math::Vector2f place)
{
    const bool swims = mBag->canSwim;
    if (!map.AreJoined(mPath.back(), place, swims))
    {
        return;
    }
    const auto findCorner = [&](Flat::Vec goal) {
        size_t corner = 0;
        while (corner <= mPath.size() && !map.IsLineOpen(corner ? mPath[corner - 1] : from, goal, swims))
        {
            ++corner;
        }
        return corner;
    };
    std::vector<Flat::Vec> last = {place};
    size_t corner = findCorner(place);
    if (corner > mPath.size())
    {
        map.FindPath(mPath.back(), place, swims, last);
        corner = std::min(findCorner(last.front()), mPath.size());
    }
    mPath.resize(corner);
    mPath.insert(mPath.end(), last.begin(), last.end());
}

/// The way is searched for a point. A unit has a size, and stops that much before what stands at its goal.
void MoveExt::KeepGoalClear(World& world, const Entity& self)
{
    if (mPath.empty())
    {
        return;
    }
    const UnitGrid& grid = world.GetUnitGrid();
    const Flat::Vec home = Flat::Of(self.GetPosition());
    Flat::Vec goal = mPath.back();
    const float reach = self.GetRadius() * HullEnd;
    grid.ForEachNear(goal, reach + grid.GetLargestRadius(), [&](const UnitGrid::Unit& other) {
        const float touch = reach + other.radius;
        if (other.moves || Flat::Distance(goal, other.place) >= touch)
        {
            return;
        }
        const Flat::Vec homeward = Flat::Normalised(Flat::Sub(home, other.place), {1, 0});
        goal = Flat::Add(other.place,
                         Flat::Scale(Flat::Normalised(Flat::Sub(goal, other.place), homeward), touch));
    });
    if (world.GetPathMap().IsOpen(goal, mBag->canSwim))
    {
        mPath.back() = goal;
    }
}

/// Its speed ends with the next frame: with a new order before that, it drives on.
void MoveExt::Stop()
{
    mPath.clear();
}

float MoveExt::GetDistance(const Entity& self) const
{
    Flat::Vec last = Flat::Of(self.GetPosition());
    float distance = 0;
    for (const Flat::Vec& corner : mPath)
    {
        distance += Flat::Distance(std::exchange(last, corner), corner);
    }
    return distance;
}

void MoveExt::Face(Math::Vector2f direction)
{
    mFacing = true;
    mFace = direction;
}

/// True when `heading` has come to `wanted`.
bool MoveExt::Turn(Math::Vector2f& heading, Math::Vector2f wanted) const
{
    if (mTurnCos <= -1 || Flat::Dot(heading, wanted) >= mTurnCos)
    {
        heading = wanted;
        return true;
    }
    const float sine = heading.x * wanted.y - heading.y * wanted.x < 0 ? -mTurnSin : mTurnSin;
    heading = Flat::Normalised(
        {heading.x * mTurnCos - heading.y * sine, heading.x * sine + heading.y * mTurnCos}, heading);
    return false;
}

/// A corner is passed when one near it sees the next: two tanks that want to stand on the same corner would
/// never get round it.
void MoveExt::PassCorners(const PathMap& map, const Entity& self)
{
    const Flat::Vec place = Flat::Of(self.GetPosition());
    const float near = CornerRadius + 2 * self.GetRadius();
    while (mPath.size() > 1)
    {
        const float distance = Flat::Distance(place, mPath[0]);
        if (distance >= GoalRadius &&
            (distance >= near || !map.IsLineOpen(place, mPath[1], mBag->canSwim, true)))
        {
            return;
        }
        mPath.erase(mPath.begin());
    }
}

Math::Vector2f MoveExt::Walk(const Entity& self, Math::Vector2f& heading, const Crowd& crowd)
{
    const Flat::Vec place = Flat::Of(self.GetPosition());
    const Flat::Vec way = Flat::Sub(mPath.front(), place);
    const float distance = Flat::Length(way);
    const bool isPast = Flat::Dot(way, heading) <= 0; // nobody turns round for a step
    if (mPath.size() == 1 && distance < (isPast ? std::max(GoalRadius, self.GetRadius() / 2) : GoalRadius))
    {
        Stop();
        return {0, 0};
    }

    const Flat::Vec straight = Flat::Normalised(way, heading);
    const Flat::Vec wanted = Flat::Normalised(Flat::Add(straight, crowd.side), straight);
    const float pace = GetPace(self);
    float speed = pace > 0 ? std::min(pace, mBag->speed) : mBag->speed;
    if (!Turn(heading, wanted))
    {
        // Turns on the spot when the goal lies behind.
        const float ahead = Flat::Dot(heading, wanted);
        speed = ahead < 0.5f ? 0 : speed * ahead;
    }
    if (mBag->accel > 0 && speed > mSpeed)
    {
        speed = std::min(speed, mSpeed + mBag->accel * World::FrameSeconds);
    }
    speed = std::min(speed, crowd.room / World::FrameSeconds);
    mSpeed = speed;
    return Flat::Scale(heading, std::min(speed * World::FrameSeconds, distance));
}

/// A unit that gets no further looks for another way, and in the end is content with where it is.
void MoveExt::CheckProgress(World& world, Entity& self)
{
    if (mFramesToCheck > 0)
    {
        --mFramesToCheck;
        return;
    }
    mFramesToCheck = CheckPeriod;
    const float distance = GetDistance(self);
    const bool progress =
        mLastDistance - distance > mBag->speed * World::FrameSeconds * CheckPeriod * Progress;
    mLastDistance = distance;
    if (progress)
    {
        mFailures = 0;
        return;
    }
    ++mFailures;
    const bool isThere =
        distance < std::min(NearGoal, NearEnough * float(mFailures)) && IsTaken(world, self, mPath.back());
    if (mFailures >= (distance < NearGoal ? GiveUp : GiveUpAfar) || isThere)
    {
        Stop();
    }
    else if (mFailures % SearchAgain == 0)
    {
        const uint8_t failures = mFailures;
        GoTo(world, self, mPath.back());
        mFailures = failures;
        mLastDistance = GetDistance(self);
    }
}

MoveExt::Crowd MoveExt::LookAround(const World& world, const Entity& self) const
{
    const Flat::Vec place = Flat::Of(self.GetPosition()), heading = Flat::Of(self.GetTransform().row[2]);
    const Flat::Vec right{heading.y, -heading.x};
    const bool moving = IsMoving();
    const float radius = self.GetRadius(), lookAhead = moving ? LookAhead : 0;
    const uint32_t id = self.GetID();
    // All keep right, however many are in front. Where that leads into water, say, they try the left.
    const float aside = mFailures / SearchAgain % 2 == 0 ? Aside : -Aside;
    Crowd crowd;
    const auto meet = [&](const UnitGrid::Unit& other) {
        const Flat::Vec away = Flat::Sub(place, other.place);
        const float touch = radius + other.radius, reach = touch + lookAhead;
        const float distanceSq = Flat::LengthSq(away);
        if (distanceSq >= reach * reach || other.id == id)
        {
            return;
        }
        const float distance = std::sqrt(distanceSq);
        const Flat::Vec vehicle = GetHeadingOfVehicle(self, other);
        if (moving && other.moves && -Flat::Dot(away, heading) > distance * InFront)
        {
            crowd.side = Flat::Scale(right, aside);
            if (Flat::Dot(vehicle, heading) > 0)
            {
                crowd.room = std::min(crowd.room, std::max(0.0f, distance - touch - VehicleGap));
            }
        }
        // Men step out of a vehicle's way. If it only pushed them along, they would march inside it.
        if (Flat::Dot(away, vehicle) > distance * InFront && distance < touch + VehicleGap)
        {
            const Flat::Vec across{vehicle.y, -vehicle.x};
            const float offset = Flat::Dot(away, across);
            crowd.push =
                Flat::Add(crowd.push, Flat::Scale(across, std::copysign(touch - std::fabs(offset), offset)));
            return;
        }
        if (touch - distance <= RestOverlap)
        {
            return;
        }
        // On the very same spot the ids say who goes where.
        Flat::Vec apart = distance > 1e-3f ? Flat::Scale(away, 1 / distance)
                          : id < other.id  ? Flat::Vec{1, 0}
                                           : Flat::Vec{-1, 0};
        // What can't give way only turns a walker aside: held back, he would stick in gaps that his way leads
        // through.
        if (moving && !other.moves)
        {
            apart = Flat::Scale(right, Flat::Dot(apart, right));
        }
        // the heavier one stays
        const float share = other.moves ? other.radius / std::max(touch, 1e-3f) : ObstacleShare;
        crowd.push = Flat::Add(crowd.push, Flat::Scale(apart, (touch - distance) * share));
    };
    const UnitGrid& grid = world.GetUnitGrid();
    grid.ForEachNear(place, radius + grid.GetLargestRadius() + lookAhead, meet);
    const float pushed = Flat::Length(crowd.push);
    if (pushed > MaxPush)
    {
        crowd.push = Flat::Scale(crowd.push, MaxPush / pushed);
    }
    return crowd;
}

void MoveExt::Update(World& world, Entity& self)
{
    const Math::Matrix43f& transform = self.GetTransform();
    const Flat::Vec place = Flat::Of(transform.row[3]);
    const Flat::Vec oldHeading = Flat::Of(transform.row[2]);
    if (IsMoving())
    {
        CheckProgress(world, self);
    }

    const bool moving = IsMoving();
    const Crowd crowd = LookAround(world, self);
    Flat::Vec heading = oldHeading;
    Flat::Vec step{0, 0};
    if (moving)
    {
        PassCorners(world.GetPathMap(), self);
        step = Walk(self, heading, crowd);
    }
    else if (mFacing)
    {
        mFacing = !Turn(heading, mFace);
    }
    if (!IsMoving())
    {
        mSpeed = 0;
    }
    step = Flat::Add(step, crowd.push);
    if (step.x == 0 && step.y == 0 && heading.x == oldHeading.x && heading.y == oldHeading.y)
    {
        return;
    }

    // Slides along what is closed. Units on closed ground (a house was built there) may leave it.
    const PathMap& map = world.GetPathMap();
    const bool swims = mBag->canSwim;
    Flat::Vec next = Flat::Add(place, step);
    if (!map.IsOpen(next, swims) && map.IsOpen(place, swims))
    {
        if (map.IsOpen({next.x, place.y}, swims))
        {
            next.y = place.y;
        }
        else if (map.IsOpen({place.x, next.y}, swims))
        {
            next.x = place.x;
        }
        else
        {
            next = place;
        }
    }
    self.SetTransform(world.MakeTransform(next, heading, swims), true, 1);
}

void MoveExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(uint32_t(mPath.size()));
    for (const Flat::Vec& corner : mPath)
    {
        out.WriteF32(corner.x);
        out.WriteF32(corner.y);
    }
    out.WriteF32(mSpeed);
    out.WriteF32(mLastDistance);
    out.WriteU8(mFramesToCheck);
    out.WriteU8(mFailures);
    out.WriteBool(mFacing);
    out.WriteF32(mFace.x);
    out.WriteF32(mFace.y);
}

void MoveExt::LoadState(ByteStreamAdapter& in)
{
    mPath.resize(in.ReadCount(8));
    for (Flat::Vec& corner : mPath)
    {
        corner.x = in.ReadF32();
        corner.y = in.ReadF32();
        if (!Flat::IsFinite(corner))
        {
            throw Chunky::Exception("a way that leads nowhere", Chunky::Exception::BadData);
        }
    }
    mSpeed = in.ReadF32();
    mLastDistance = in.ReadF32();
    mFramesToCheck = in.ReadU8();
    mFailures = in.ReadU8();
    mFacing = in.ReadBool();
    mFace.x = in.ReadF32();
    mFace.y = in.ReadF32();
}
