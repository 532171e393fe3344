#include "kits/world/Appearance.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/world/BuildingExt.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/ShotActions.h"
#include "kits/world/TerrainVis.h"
#include "kits/world/World.h"

namespace
{
constexpr uint8_t FiringFrames = 3;                      // long enough for a recoil
constexpr uint8_t DyingFrames = 16;                      // long enough for a fall
constexpr uint8_t SpinningFrames = 8;                    // in which a man who falls turns aside
constexpr uint32_t SinkingFrames = 24;                   // the last ones of a corpse
constexpr uint32_t BurntOutFrames = SinkingFrames + 56;  // its smoke, too, has drifted away before it sinks
constexpr float CollapseSeconds = 0.35f;                 // until its dust hides a building that falls
constexpr float CrushedReach = 0.75f, BurntReach = 1.9f; // radii of the circle around the whole hull
constexpr float DegreesPerRadian = 180 / Math::Pi;

struct AppearanceKeys
{
    static const AppearanceKeys& Get()
    {
        static const AppearanceKeys keys;
        return keys;
    }

    dca::Key health = dca::GetKey("Health"), speed = dca::GetKey("Speed"),
             variation = dca::GetKey("Variation"), turret = dca::GetKey("Turret_Angle"),
             barrel = dca::GetKey("Barrel_Angle"), capture = dca::GetKey("Capture");
    dca::Key posture = dca::GetKey("Posture"), idle = dca::GetKey("idle"), aim = dca::GetKey("aim"),
             dying = dca::GetKey("dying"), dead = dca::GetKey("dead");
    dca::Key fall = dca::GetKey("Fall"), forward = dca::GetKey("forward"), backward = dca::GetKey("backward");
    dca::Key owned = dca::GetKey("Owned"), firing = dca::GetKey("Firing"), yes = dca::GetKey("True"),
             no = dca::GetKey("False");
    dca::Key fire = dca::GetKey("Fire"), hit = dca::GetKey("Hit"), death = dca::GetKey("Death"),
             captured = dca::GetKey("Captured");
    dca::Key target = dca::GetKey("target"), impact = dca::GetKey("impact"), carrier = dca::GetKey("carrier");
    dca::Key teamColour = dca::GetKey("team_colour"), noTeamColour = dca::GetKey("no_team_colour"),
             player = dca::GetKey("player"), ride = dca::GetKey("ride"), sink = dca::GetKey("sink");
};

const AppearanceKeys& Keys()
{
    return AppearanceKeys::Get();
}

/// 0 to 1, far apart for neighbouring ids.
float GetVariation(uint32_t id)
{
    return float(id * 2654435761u >> 16) / 65535;
}

/// With its y axis along `up`.
Math::Matrix43f MakeFrame(const Math::Vector3f& place, const Math::Vector3f& up,
                          const Math::Vector3f& forward)
{
    const Math::Vector3f right = Math::Normalize(Math::Cross(up, forward));
    return {{right, up, Math::Cross(right, up), place}};
}

/// As something lies there.
Math::Matrix43f LayOnGround(const Math::Matrix43f& upright)
{
    const SimTerrain* terrain = World::Current() ? World::Current()->GetTerrain() : nullptr;
    if (!terrain)
    {
        return upright;
    }
    Math::Vector3f normal{0, 1, 0};
    terrain->GetHeightNormal(upright.row[3].x, upright.row[3].z, normal);
    return MakeFrame(upright.row[3], Math::Normalize(normal), upright.row[2]);
}

/// As a man lies there whose head is so far in front of his feet. In a crater the ground under his feet says
/// little about that under his head.
Math::Matrix43f LayManOnGround(const Math::Matrix43f& upright, float length)
{
    const SimTerrain* terrain = World::Current() ? World::Current()->GetTerrain() : nullptr;
    if (!terrain)
    {
        return upright;
    }
    const auto find = [&](float ahead, float aside) {
        const Math::Vector3f at = upright.row[3] + upright.row[2] * ahead + upright.row[0] * aside;
        return Math::Vector3f{at.x, terrain->GetHeight(at.x, at.z), at.z};
    };
    constexpr float shoulder = 0.4f;
    const Math::Vector3f feet = find(0, 0), head = find(length, 0), middle = find(length / 2, 0);
    const Math::Vector3f across = find(length / 2, shoulder) - find(length / 2, -shoulder);
    const Math::Vector3f along = (head - feet) / length;
    Math::Vector3f place = upright.row[3];
    place.y += std::max(middle.y - (feet.y + head.y) / 2, 0.0f);
    return MakeFrame(place, Math::Normalize(Math::Cross(along, across)), along);
}
}

Appearance::Appearance(const Entity& entity, EntityAnimator& animator, EntityAnimator* rider)
    : mEntity(entity), mLooks(entity.GetBlueprint()->QueryBag<EntityExtInfo>()), mAnimator(animator),
      mRider(rider), mPosture(Keys().idle), mPlace(entity.GetPosition()), mRestingPlace(entity.GetTransform())
{
    animator.SetMotionScale(float(World::FramesPerSecond));
    animator.SetVariable(Keys().variation, GetVariation(entity.GetID()), false);
    for (const dca::Key variable : {Keys().turret, Keys().barrel})
    {
        if (entity.CanFight())
        {
            animator.SetVariable(variable, 0, false); // the first value of a variable is never eased into
        }
    }
    if (rider)
    {
        rider->SetTargetVisual(Keys().carrier, &animator);
        rider->StartAction(Keys().ride, 0, 0, nullptr, true);
    }
    ShowOwner();
    ShowHealth();
    ShowPanels(false);
    if (entity.IsAlive())
    {
        return;
    }
    ShowFall();
    SetPosture(Keys().dead);
    if (const World* world = World::Current(); !world || GetFramesLeft(*world) > BurntOutFrames)
    {
        mFire = StartAction(mLooks.wreckAction, true);
    }
    LayDown(false);
}

void Appearance::Update(World& world)
{
    mViolentHit.reset();
    if (mFiringFrames > 0 && --mFiringFrames == 0)
    {
        mAnimator.SetState(Keys().firing, Keys().no, 0);
    }
    ShowOwner();
    if (!mEntity.IsAlive())
    {
        return ShowCorpse(world);
    }
    if (const BuildingExt* building = mEntity.CanMove() ? nullptr : FindPanels(mEntity))
    {
        // a frame late, when the shell that is seen has arrived
        if (mArePanelsDue)
        {
            ShowPanels(true);
        }
        mArePanelsDue = building->GetRevision() != mPanelRevision;
    }
    if (mEntity.CanMove())
    {
        ShowSpeed();
    }
    if (mSpeed > 0 && mEntity.GetArmour() > 0)
    {
        DamageGrass(CrushedReach, false);
    }
    if (mEntity.CanFight())
    {
        ShowAim(world);
    }
    else if (mEntity.GetMaxHealth() <= 0)
    {
        ShowCapture();
    }
}

void Appearance::Send(dca::Key variable, float& sent, float value)
{
    if (std::exchange(sent, value) != value)
    {
        mAnimator.SetVariable(variable, value, true);
    }
}

void Appearance::SetPosture(dca::Key posture, float delay)
{
    if (std::exchange(mPosture, posture) != posture)
    {
        mAnimator.SetState(Keys().posture, posture, delay);
    }
}

/// Not in the fog of war, where one may still know a house that others fight for.
bool Appearance::IsWatched() const
{
    return mIsInSight && mAnimator.IsVisible();
}

/// Also out of view: a shot may fly into it. What the fog of war hides makes no noise.
int Appearance::StartAction(const std::string& name, bool loops, const Math::Matrix43f* source)
{
    const bool isStarted = !name.empty() && (loops || IsWatched());
    return isStarted ? mAnimator.StartAction(dca::GetKey(name), loops, 0, source, true) : 0;
}

void Appearance::StartShotAction(World& world, const std::string& name, const Math::Matrix43f* source)
{
    if (!name.empty() && IsWatched())
    {
        world.GetShotActions().Start(&mEntity, dca::GetKey(name), source);
    }
}

void Appearance::ShowOwner()
{
    const uint32_t id = mPretendedOwner.value_or(mEntity.GetOwner() ? mEntity.GetOwner()->GetID() : 0);
    if (std::exchange(mOwnerID, id) == id)
    {
        return;
    }
    mAnimator.SetState(Keys().owned, id ? Keys().yes : Keys().no, 0);
    StartWithRider(id ? Keys().teamColour : Keys().noTeamColour, Keys().player,
                   dca::GetKey(std::to_string(id)));
}

void Appearance::PretendOwner(std::optional<uint32_t> id)
{
    mPretendedOwner = id;
    ShowOwner();
}

void Appearance::ShowOutline(Outline outline)
{
    constexpr const char* modes[] = {"off", "self", "ally", "enemy", "environment"};
    if (std::exchange(mOutline, outline) != outline)
    {
        StartWithRider(dca::GetKey(outline == NoOutline ? "no_outline" : "outline"), dca::GetKey("side"),
                       dca::GetKey(modes[outline]));
    }
}

void Appearance::ShowHighlight(bool isOn)
{
    StartWithRider(dca::GetKey(isOn ? "highlight" : "no_highlight"));
}

void Appearance::StartWithRider(dca::Key action, dca::Key parameter, dca::Key value)
{
    for (EntityAnimator* animator : {&mAnimator, mRider})
    {
        if (animator && parameter != dca::Key::INVALID)
        {
            animator->SetActionParameter(parameter, value);
        }
        if (animator)
        {
            animator->StartAction(action, 0, 0, nullptr, true);
        }
    }
}

void Appearance::ShowHealth()
{
    if (mEntity.GetMaxHealth() > 0)
    {
        mAnimator.SetVariable(Keys().health, mEntity.GetHealth() / mEntity.GetMaxHealth(), true);
    }
}

/// It holds for the whole way of this frame, so that strides begin and end with the movement.
void Appearance::ShowSpeed()
{
    constexpr float steps = 20; // to one unit a second: finer changes aren't worth a call
    const Math::Vector3f place = mEntity.GetPosition();
    const float way = Flat::Distance(Flat::Of(place), Flat::Of(std::exchange(mPlace, place)));
    const float fastest = 2 * mEntity.GetBlueprint()->QueryBag<MoveBag>().speed; // a jump is no run
    const float speed = std::round(std::min(way * float(World::FramesPerSecond), fastest) * steps) / steps;
    if (std::exchange(mSpeed, speed) != speed)
    {
        mAnimator.SetVariable(Keys().speed, speed, false);
    }
}

/// Not in the fog of war: it would give away what happens there.
void Appearance::DamageGrass(float reach, bool isBurnt) const
{
    const World* world = World::Current();
    auto* terrain = dynamic_cast<TerrainVis*>(world && IsWatched() ? world->GetTerrain() : nullptr);
    if (TerrainGrassInterface* grass = terrain ? terrain->GetGrassManager() : nullptr)
    {
        grass->DamageGrass(Flat::Of(mEntity.GetPosition()), mEntity.GetRadius() * reach,
                           isBurnt ? TerrainGrassInterface::Burnt : TerrainGrassInterface::Crushed);
    }
}

void Appearance::ShowAim(World& world)
{
    constexpr float barrelStep = 3; // degrees a frame
    const CombatExt* combat = mEntity.GetController() ? mEntity.GetController()->Get<CombatExt>() : nullptr;
    if (!combat)
    {
        return;
    }
    const Entity* target =
        combat->IsAiming() && !world.IsHalted() ? world.FindEntity(combat->GetTarget()) : nullptr;
    SetPosture(target ? Keys().aim : Keys().idle);
    Send(Keys().turret, mTurretAngle, combat->GetTurretAngle() * DegreesPerRadian);

    float elevation = 0;
    if (target)
    {
        // A hull lies on the slope, a man stands upright on it.
        const Math::Vector3f way = Math::Normalize(target->GetPosition() - mEntity.GetPosition());
        const Math::Vector3f up =
            combat->HasTurret() ? LayOnGround(mEntity.GetTransform()).row[1] : Math::Vector3f{0, 1, 0};
        elevation = std::round(std::asin(std::clamp(Math::Dot(way, up), -1.0f, 1.0f)) * DegreesPerRadian);
    }
    Send(Keys().barrel, mBarrelAngle,
         std::clamp(elevation, mBarrelAngle - barrelStep, mBarrelAngle + barrelStep));
}

/// The owner's flag comes down while another takes the place, and goes up again in his colour.
void Appearance::ShowCapture()
{
    constexpr float step = 0.06f; // a frame
    const CaptureExt* capture = CaptureExt::Find(mEntity);
    if (!capture)
    {
        return;
    }
    const float height = !mOwnerID ? 0 : mPretendedOwner ? 1 : 1 - capture->GetProgress();
    const bool isFirst = mCapture < 0; // a loaded game has its flags up already
    Send(Keys().capture, mCapture, isFirst ? height : std::clamp(height, mCapture - step, mCapture + step));

    const uint32_t owner = mEntity.GetOwner() ? mEntity.GetOwner()->GetID() : 0;
    if (isFirst || mPretendedOwner) // it was taken before, or where nobody sees it
    {
        mFlagOwner = owner;
    }
    else if (mCapture >= 1 && std::exchange(mFlagOwner, owner) != owner)
    {
        mAnimator.SetEvent(Keys().captured);
    }
}

// Panels ----------------------------------------------------------------------------------------------------

/// Fresh ones fall; the others have lain there all along.
void Appearance::ShowPanels(bool areFresh)
{
    const BuildingExt* building = FindPanels(mEntity);
    if (!building)
    {
        return;
    }
    mPanelRevision = building->GetRevision();
    mPanels.resize(building->GetPanelCount());
    for (uint32_t i = 0; i < mPanels.size(); ++i)
    {
        const BuildingExt::State state = building->GetState(i);
        const auto look =
            uint16_t(state | (state == BuildingExt::Broken ? building->GetBrokenNeighbours(i) << 8 : 0));
        const uint16_t before = std::exchange(mPanels[i], look);
        const bool breaks = state == BuildingExt::Broken && uint8_t(before) != state;
        if (before != look)
        {
            ShowPanel(i, areFresh && breaks);
        }
        if (breaks)
        {
            ShowBreak(i, areFresh);
        }
    }
}

void Appearance::ShowPanel(uint32_t panel, bool isFresh)
{
    constexpr const char* directions[] = {"north",     "south",     "east",      "west",
                                          "northWest", "northEast", "southWest", "southEast"};
    constexpr uint32_t hasFallen = 3; // after the states of a panel
    const auto set = [&](const char* parameter, uint32_t value) {
        mAnimator.SetActionParameter(dca::GetKey(parameter), dca::GetKey(std::to_string(value)));
    };
    const uint32_t state = mPanels[panel] & 0xFF;
    const bool isBroken = state == BuildingExt::Broken;
    set("panel", panel);
    set("state", state);
    set("accessories", isBroken && !isFresh ? hasFallen : state);
    set("variation", uint32_t(GetVariation(mEntity.GetID() * 97 + panel) * 2.999f));
    for (int bit = 0; bit < 8; ++bit)
    {
        set(directions[bit], mPanels[panel] >> (8 + bit) & 1);
    }
    mAnimator.StartAction(dca::GetKey("panel"), 0, 0, nullptr, true);
}

/// After ShowPanel, whose parameters it uses.
void Appearance::ShowBreak(uint32_t panel, bool isFresh)
{
    if (mEntity.IsAlive())
    {
        mAnimator.StartAction(dca::GetKey("panel_gone"), 0, 0, nullptr, true);
    }
    if (!isFresh)
    {
        return;
    }
    const BuildingExt& building = *FindPanels(mEntity);
    const BuildingBag& bag = mEntity.GetBlueprint()->QueryBag<BuildingBag>();
    const Math::Vector3f outwards = building.GetNormal(panel);
    const bool isRoof = outwards.y > 0.3f;
    const Math::Matrix43f place =
        MakeFrame(building.GetMiddle(panel), outwards,
                  outwards.y > 0.9f ? Math::Vector3f{0, 0, 1} : Math::Vector3f{0, 1, 0});
    StartAction(isRoof ? bag.roofAction : bag.wallAction, false, &place);
}

/// As for any hit, the action gets the place in the space of the model.
void Appearance::ShowPanelHit(const Shot& shot, uint32_t panel)
{
    const Math::Vector3f direction{shot.direction.x, 0, shot.direction.y};
    const Math::Matrix43f place =
        MakeFrame(shot.place, -direction, {0, 1, 0}) * Matrix43::InvertAffine(mEntity.GetTransform());
    mAnimator.SetEvent(Keys().hit);
    mAnimator.SetActionParameter(dca::GetKey("panel"), dca::GetKey(std::to_string(panel)));
    StartAction(shot.weapon->panelAction, false, &place);
}

// Shots -----------------------------------------------------------------------------------------------------

void Appearance::ShowShot(World& world, const Shot& shot, const Entity& target)
{
    const Math::Vector3f direction{shot.direction.x, 0, shot.direction.y};
    const Math::Matrix43f impact = MakeFrame(shot.place, {0, 1, 0}, direction);
    mAnimator.SetTargetVisual(Keys().target, target.GetAnimator());
    mAnimator.SetTargetTransform(Keys().impact, &impact);
    mAnimator.SetState(Keys().firing, Keys().yes, 0);
    mFiringFrames = FiringFrames + 1; // this frame's Update is still to come
    mAnimator.SetEvent(Keys().fire);
    StartShotAction(world, shot.weapon->fireAction);

    if (shot.hasHit || !target.GetAppearance() || !target.GetAppearance()->IsWatched())
    {
        return;
    }
    const bool isWater =
        world.GetTerrain() && shot.place.y > world.GetTerrainHeight(shot.place.x, shot.place.z);
    if (const std::string& action = isWater ? shot.weapon->waterAction : shot.weapon->groundAction;
        !action.empty())
    {
        world.GetShotActions().Start(nullptr, dca::GetKey(action), &impact);
    }
}

/// The action gets the place of the hit in the space of the model, with its y axis towards the shooter.
void Appearance::ShowHit(World& world, const Shot& shot)
{
    const Math::Vector3f direction{shot.direction.x, 0, shot.direction.y};
    const Math::Matrix43f& own = mEntity.GetTransform();
    mWasHitFromBehind = Math::Dot(direction, own.row[2]) > 0;
    mAnimator.SetEvent(Keys().hit);
    const Math::Matrix43f place = MakeFrame(shot.place, -direction, {0, 1, 0}) * Matrix43::InvertAffine(own);
    StartShotAction(world, mEntity.GetArmour() > 0 ? shot.weapon->armourAction : shot.weapon->hitAction,
                    &place);
    if (mEntity.GetArmour() <= 0 && !shot.weapon->killAction.empty())
    {
        mViolentHit = shot;
    }
}

// The dead --------------------------------------------------------------------------------------------------

void Appearance::ShowDeath()
{
    ShowHealth();
    mAnimator.SetVariable(Keys().speed, 0, false);
    ShowFall();
    const bool isHouse = !mEntity.CanMove() && !mLooks.wreckAction.empty(); // and no fence
    SetPosture(Keys().dying, isHouse ? CollapseSeconds : 0);
    mDyingFrames = DyingFrames;
    mAnimator.SetEvent(Keys().death);
    StartAction(mLooks.deathAction, false);
    if (mViolentHit)
    {
        // On the ground before him: a push from there throws him the way of the shot.
        const Math::Vector3f direction{mViolentHit->direction.x, 0, mViolentHit->direction.y};
        const Math::Matrix43f before = MakeFrame(mEntity.GetPosition() - direction, {0, 1, 0}, direction) *
                                       Matrix43::InvertAffine(mEntity.GetTransform());
        StartAction(mViolentHit->weapon->killAction, false, &before);
    }
    mFire = StartAction(mLooks.wreckAction, true);
    if (mFire)
    {
        DamageGrass(BurntReach, true);
    }
    LayDown(true);
}

void Appearance::ShowFall()
{
    constexpr float tripping = 0.3f; // share of those who fall forward even when hit from the front
    constexpr float mostSpin = 1.2f; // radians to either side, so that those of one squad don't lie in rows
    mFallsForward = mWasHitFromBehind || GetVariation(mEntity.GetID()) < tripping;
    // who is thrown keeps his heading, from which the way of the shot is known
    mSpin = mViolentHit ? 0 : (2 * GetVariation(mEntity.GetID() * 4) - 1) * mostSpin;
    mAnimator.SetState(Keys().fall, mFallsForward ? Keys().forward : Keys().backward, 0);
}

void Appearance::LayDown(bool isSmooth)
{
    mRestingPlace = mEntity.GetTransform();
    if (mEntity.CanMove() && mEntity.IsSolid())
    {
        mRestingPlace = LayOnGround(mRestingPlace);
    }
    else if (mEntity.CanMove())
    {
        const float share = std::min(float(DyingFrames - mDyingFrames) / SpinningFrames, 1.0f);
        mRestingPlace = LayManOnGround(Matrix43::RotationY(mSpin * share) * mRestingPlace,
                                       mFallsForward ? mLooks.height : -mLooks.height);
    }
    mAnimator.SetTransform(&mRestingPlace, isSmooth, 1);
}

void Appearance::ShowNewGround()
{
    if (!mEntity.IsAlive())
    {
        LayDown(true);
    }
}

void Appearance::ShowCorpse(const World& world)
{
    if (mDyingFrames > 0)
    {
        if (--mDyingFrames == 0)
        {
            SetPosture(Keys().dead);
        }
        if (mSpin != 0 && mDyingFrames >= DyingFrames - SpinningFrames)
        {
            LayDown(true);
        }
        return;
    }
    if (world.IsHalted() || mAnimator.orphanOnDeath)
    {
        return;
    }
    const uint32_t left = GetFramesLeft(world);
    if (mFire && left <= BurntOutFrames)
    {
        mAnimator.StopAction(std::exchange(mFire, 0));
    }
    if (left < SinkingFrames)
    {
        Sink(left);
    }
}

/// Until the corpse goes.
uint32_t Appearance::GetFramesLeft(const World& world) const
{
    return std::max(mEntity.GetRemoveFrame(), world.GetCurrentFrame()) - world.GetCurrentFrame();
}

void Appearance::Sink(uint32_t framesLeft)
{
    if (!std::exchange(mIsSinking, true))
    {
        mAnimator.StartAction(Keys().sink, 0, 0, nullptr, true);
    }
    constexpr float lying = 0.35f; // share of his height that a fallen man has
    const float depth = mEntity.IsSolid() ? mLooks.height : mLooks.height * lying;
    Math::Matrix43f sunk = mRestingPlace;
    sunk.row[3].y -= depth * (1 - float(framesLeft) / float(SinkingFrames));
    mAnimator.SetTransform(&sunk, true, 1);
}
