#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Appearance.h"
#include "kits/world/BuildingExt.h"
#include "kits/world/Crater.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/PathMap.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/World.h"

namespace
{
constexpr uint8_t ChasePeriod = 16;     // frames between two looks where the target went
constexpr float ComfortRange = 0.9f;    // goes this near before it stops, so that a step back changes nothing
constexpr float TurretTolerance = 0.1f; // radians beside the target at which it still fires
constexpr float CoverDistance = 4;      // from the edge of what hides somebody
constexpr float FarthestLanding = 1e5f; // from the middle: beyond any map
constexpr uint8_t AimingBit = 1, LandingBit = 2; // in saved games

/// Into -pi to pi, from at most a turn outside.
float WrapHalfTurn(float angle)
{
    if (angle > Math::Pi)
    {
        return angle - Math::TwoPi;
    }
    if (angle < -Math::Pi)
    {
        return angle + Math::TwoPi;
    }
    return angle;
}

uint16_t ToReloadFrames(float seconds)
{
    return uint16_t(std::clamp(seconds * float(World::FramesPerSecond), 1.0f, 60000.0f));
}

/// Whatever can't move hides those who are small enough.
float GetCover(const World& world, const Entity& target)
{
    const HealthBag* health = target.GetBlueprint()->FindBag<HealthBag>();
    if (!health || health->cover <= 0)
    {
        return 0;
    }
    const UnitGrid& grid = world.GetUnitGrid();
    const Flat::Vec place = Flat::Of(target.GetPosition());
    bool isHidden = false;
    grid.ForEachNear(place, CoverDistance + grid.GetLargestRadius(), [&](const UnitGrid::Unit& unit) {
        isHidden |= !unit.moves && unit.id != target.GetID() &&
                    Flat::Distance(place, unit.place) <= CoverDistance + unit.radius;
    });
    return isHidden ? health->cover : 0;
}

/// A hit lands on the side of the victim that faces the shooter, a miss beside or behind the victim.
Shot Scatter(World& world, const WeaponBag& weapon, const Entity& shooter, const Entity& target)
{
    SimRandom& random = world.GetSimManager().GetRandom();
    const bool hasHit = random.Unit() < weapon.accuracy * (1 - GetCover(world, target));
    const float aside = random.Unit() * 2 - 1;
    const float beyond = random.Unit();

    const Flat::Vec centre = Flat::Of(target.GetPosition());
    const Flat::Vec along = Flat::Normalised(Flat::Sub(centre, Flat::Of(shooter.GetPosition())), {0, 1});
    const Flat::Vec across{along.y, -along.x};
    const float radius = target.GetRadius();
    const auto at = [&](float ahead, float right) {
        return Flat::Add(centre, Flat::Add(Flat::Scale(along, ahead), Flat::Scale(across, right)));
    };
    if (hasHit)
    {
        const Flat::Vec place = at(-0.8f * radius, 0.35f * radius * aside);
        const float height =
            target.GetBlueprint()->QueryBag<EntityExtInfo>().height * (0.3f + 0.35f * beyond);
        return {&weapon, {place.x, target.GetPosition().y + height, place.y}, along, true};
    }
    const Flat::Vec place = at(5 * beyond - 2, std::copysign(radius, aside) + 2 * aside);
    return {&weapon, world.MakeTransform(place, along, true).row[3], along, false};
}

/// A building's own space, with heights counted from the ground, whose slope decides nothing.
Math::Vector3f IntoBuilding(const Entity& building, Flat::Vec place, float height)
{
    const Math::Matrix43f& own = building.GetTransform();
    const Flat::Vec offset = Flat::Sub(place, Flat::Of(own.row[3]));
    return {Flat::Dot(offset, Flat::Of(own.row[0])), height, Flat::Dot(offset, Flat::Of(own.row[2]))};
}

float GetHeight(const Entity& entity)
{
    return entity.GetBlueprint()->QueryBag<EntityExtInfo>().height;
}

/// A shot that a panel has stopped.
struct PanelHit
{
    Entity* building;
    BuildingExt::Hit hit;
    float distance; // squared, from the muzzle
};

std::optional<PanelHit> TraceBuilding(Entity& building, const Entity& shooter, Flat::Vec aim, float aimHeight,
                                      float reach)
{
    const Math::Vector3f muzzle =
        IntoBuilding(building, Flat::Of(shooter.GetPosition()), 0.75f * GetHeight(shooter));
    const auto hit =
        FindPanels(building)->Trace(muzzle, IntoBuilding(building, aim, aimHeight) - muzzle, reach);
    return hit ? std::optional(PanelHit{&building, *hit, Math::LengthSquared(hit->place - muzzle)})
               : std::nullopt;
}

/// Anywhere on the side that the shooter sees, and nearer to the middle when that goes through a hole or
/// past the roof.
std::optional<PanelHit> AimAtBuilding(World& world, const Shot& shot, const Entity& shooter, Entity& building)
{
    SimRandom& random = world.GetSimManager().GetRandom();
    const float aside = (random.Unit() * 2 - 1) * 0.7f * building.GetRadius();
    const float height = (0.15f + 0.7f * random.Unit()) * GetHeight(building);
    for (const float share : {1.0f, 0.5f, 0.0f})
    {
        const Flat::Vec aim = Flat::Add(Flat::Of(building.GetPosition()),
                                        Flat::Scale({shot.direction.y, -shot.direction.x}, aside * share));
        if (const std::optional<PanelHit> hit = TraceBuilding(building, shooter, aim, height, FLT_MAX))
        {
            return hit;
        }
    }
    return {};
}

/// The first house that stands in the way of a miss.
std::optional<PanelHit> CatchMiss(World& world, const Shot& shot, const Entity& shooter)
{
    constexpr float flightHeight = 1.5f;
    const Flat::Vec from = Flat::Of(shooter.GetPosition()), to = Flat::Of(shot.place);
    std::optional<PanelHit> first;
    const UnitGrid& grid = world.GetUnitGrid();
    grid.ForEachNear(Flat::Scale(Flat::Add(from, to), 0.5f),
                     Flat::Distance(from, to) / 2 + grid.GetLargestRadius(), [&](const UnitGrid::Unit& unit) {
                         if (unit.moves || !unit.canBeHurt || !unit.entity->IsAlive() ||
                             !FindPanels(*unit.entity))
                         {
                             return;
                         }
                         const auto hit = TraceBuilding(*unit.entity, shooter, to, flightHeight, 1);
                         if (hit && (!first || hit->distance < first->distance))
                         {
                             first = hit;
                         }
                     });
    return first;
}

/// Only what was aimed at loses health: stray shots scar a village, but don't level it.
void HitPanel(World& world, Entity& shooter, Entity& target, Shot shot, const PanelHit& stopped)
{
    Entity& building = *stopped.building;
    const WeaponBag& weapon = *shot.weapon;
    if (&building == &target)
    {
        target.Damage(weapon.damage, &shooter);
    }
    FindPanels(building)->Damage(stopped.hit, std::max(1.0f, weapon.damage - building.GetArmour()),
                                 weapon.craterRadius);
    shot.place = MathPrim::TransformPoint(stopped.hit.place, building.GetTransform());
    shot.hasHit = true;
    if (Appearance* appearance = shooter.GetAppearance())
    {
        appearance->ShowShot(world, shot, target);
    }
    if (Appearance* appearance = building.GetAppearance())
    {
        appearance->ShowPanelHit(shot, stopped.hit.panel);
    }
}
}

CombatExt::CombatExt(const CombatBag& bag) : mTurretStep(bag.turretTurnRate * World::FrameSeconds)
{
    const PropertyBagGroup* weapon = PropertyBagGroupManager::Instance()->GetGroup(bag.weapon.c_str());
    if (weapon)
    {
        mWeapon = weapon->FindBag<WeaponBag>();
    }
    if (!mWeapon)
    {
        dbWarningfAux(dbChannel("WdSt"), "There is no weapon '%s'", bag.weapon);
    }
}

void CombatExt::SetTarget(uint32_t entity)
{
    mTarget = entity;
    mFramesToChase = 0;
}

void CombatExt::UpdateFight(World& world, Entity& self)
{
    if (mReload > 0)
    {
        --mReload;
    }
    if (const auto place = std::exchange(mLanding, std::nullopt); place && mWeapon)
    {
        MakeCrater(world, *place, mWeapon->craterRadius);
    }
    Entity* target = mTarget && mWeapon ? world.FindEntity(mTarget) : nullptr;
    if (target && !target->IsAlive())
    {
        target = nullptr;
    }
    const bool wasAiming = std::exchange(mIsAiming, false);
    const bool isPointing = !HasTurret() || TurnTurret(self, target);
    if (!target)
    {
        mTarget = 0;
        return;
    }

    const Flat::Vec way = Flat::Sub(Flat::Of(target->GetPosition()), Flat::Of(self.GetPosition()));
    const float length = Flat::Length(way);
    const float distance = length - target->GetRadius();
    if (distance > mWeapon->range)
    {
        return Chase(world, self, *target);
    }
    if (MoveExt* move = self.CanMove() ? self.GetController()->Get<MoveExt>() : nullptr)
    {
        if (distance <= mWeapon->range * ComfortRange)
        {
            move->Stop();
        }
        if (!move->IsMoving() && !HasTurret() && length > 0.01f)
        {
            move->Face(Flat::Scale(way, 1 / length));
        }
    }
    mIsAiming = true;
    if (!wasAiming && mWeapon->aimSeconds > 0)
    {
        // Each takes his own time, so that a squad doesn't fire in volleys.
        const float share = 0.5f + world.GetSimManager().GetRandom().Unit();
        mReload = std::max(mReload, ToReloadFrames(mWeapon->aimSeconds * share));
    }
    if (mReload == 0 && isPointing)
    {
        Fire(world, self, *target);
    }
}

/// Towards the target, or back to the front. True when it was pointing there already.
bool CombatExt::TurnTurret(const Entity& self, const Entity* target)
{
    float wanted = 0;
    if (target)
    {
        const Math::Matrix43f& hull = self.GetTransform();
        const Flat::Vec way = Flat::Sub(Flat::Of(target->GetPosition()), Flat::Of(hull.row[3]));
        wanted = Calc::Atan2f(Flat::Dot(way, Flat::Of(hull.row[0])), Flat::Dot(way, Flat::Of(hull.row[2])));
    }
    const float missing = WrapHalfTurn(wanted - mTurretAngle);
    mTurretAngle = std::fabs(missing) <= mTurretStep
                       ? wanted
                       : WrapHalfTurn(mTurretAngle + std::copysign(mTurretStep, missing));
    return std::fabs(missing) <= TurretTolerance;
}

void CombatExt::Chase(World& world, Entity& self, const Entity& target)
{
    MoveExt* move = self.CanMove() ? self.GetController()->Get<MoveExt>() : nullptr;
    if (!move)
    {
        return;
    }
    if (mFramesToChase > 0)
    {
        --mFramesToChase;
        return;
    }
    mFramesToChase = ChasePeriod;

    // Straight to where it can shoot, over a river, say; else all the way.
    const Flat::Vec place = Flat::Of(self.GetPosition()), goal = Flat::Of(target.GetPosition());
    const float reach = mWeapon->range * ComfortRange + target.GetRadius();
    const Flat::Vec post =
        Flat::Add(goal, Flat::Scale(Flat::Normalised(Flat::Sub(place, goal), {0, 1}), reach));
    const bool isStraight = world.GetPathMap().IsLineOpen(place, post, move->CanSwim());
    move->GoTo(world, self, isStraight ? post : goal);
}

void CombatExt::Fire(World& world, Entity& self, Entity& target)
{
    mReload = ToReloadFrames(mWeapon->reload);
    const Shot shot = Scatter(world, *mWeapon, self, target);
    const std::optional<PanelHit> stopped = !shot.hasHit         ? CatchMiss(world, shot, self)
                                            : FindPanels(target) ? AimAtBuilding(world, shot, self, target)
                                                                 : std::nullopt;
    if (stopped)
    {
        return HitPanel(world, self, target, shot, *stopped);
    }
    if (shot.hasHit)
    {
        target.Damage(mWeapon->damage, &self);
    }
    if (Appearance* shooter = self.GetAppearance())
    {
        shooter->ShowShot(world, shot, target);
    }
    if (Appearance* victim = shot.hasHit ? target.GetAppearance() : nullptr)
    {
        victim->ShowHit(world, shot);
    }
    const bool isStopped = shot.hasHit && (!target.CanMove() || target.GetArmour() > 0); // by walls or armour
    if (!isStopped && mWeapon->craterRadius > 0)
    {
        mLanding = Flat::Of(shot.hasHit ? target.GetPosition() : shot.place);
    }
}

void CombatExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(mTarget);
    out.WriteU16(mReload);
    out.WriteU8(mFramesToChase);
    out.WriteU8((mIsAiming ? AimingBit : 0) | (mLanding ? LandingBit : 0));
    out.WriteF32(mTurretAngle);
    if (mLanding)
    {
        out.WriteF32(mLanding->x);
        out.WriteF32(mLanding->y);
    }
}

void CombatExt::LoadState(ByteStreamAdapter& in)
{
    mTarget = in.ReadU32();
    mReload = in.ReadU16();
    mFramesToChase = in.ReadU8();
    const uint8_t flags = in.ReadU8();
    mIsAiming = flags & AimingBit;
    mTurretAngle = in.ReadF32();
    if (!(std::fabs(mTurretAngle) <= Math::TwoPi))
    {
        throw Chunky::Exception("a turret that points nowhere", Chunky::Exception::BadData);
    }
    mLanding.reset();
    if (flags & LandingBit)
    {
        mLanding = Math::Vector2f{in.ReadF32(), in.ReadF32()};
        if (!(Flat::Length(*mLanding) < FarthestLanding))
        {
            throw Chunky::Exception("a shell that lands nowhere", Chunky::Exception::BadData);
        }
    }
}
