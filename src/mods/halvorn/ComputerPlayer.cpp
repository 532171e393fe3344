#include "mods/halvorn/ComputerPlayer.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Fault.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Simulation.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNA");
constexpr uint32_t DataVersion = 2, FirstVersionWithSent = 2;
constexpr float ThinkSeconds[] = {4, 2, 1, 1}; // by difficulty
constexpr uint32_t Hardest = 3;                // begins with a tank, and aims at the weakest enemy
constexpr uint32_t Standard = 1;               // for players without a difficulty, such as humans who left

constexpr size_t FirstSquads = 3;       // rifles, before it buys tanks
constexpr size_t ArmySquads = 4;        // it marches with so many,
constexpr size_t BeatenSquads = 2;      // and takes points again when fewer are left
constexpr uint8_t Rifles = 0, Tank = 1; // as the headquarters counts what it makes
constexpr float HomeRadius = 60;        // within it, squads come to help the headquarters
constexpr float OrderSeconds = 2;       // until an order shows its effect, also over the network

Flat::Vec PlaceOf(const Entity* entity)
{
    return Flat::Of(entity->GetPosition());
}

Flat::Vec PlaceOf(const Squad* squad)
{
    return PlaceOf(squad->GetEntities().front());
}

template<class T> T* GetExtension(const Entity& entity)
{
    return entity.GetController() ? entity.GetController()->Get<T>() : nullptr;
}

OrderQueue& GetOrders(const Squad* squad)
{
    return squad->GetController()->GetOrders();
}

Entity* FindNearest(const std::vector<Entity*>& entities, Flat::Vec place)
{
    const auto nearest =
        std::min_element(entities.begin(), entities.end(), [=](const Entity* a, const Entity* b) {
            return Flat::Distance(PlaceOf(a), place) < Flat::Distance(PlaceOf(b), place);
        });
    return nearest == entities.end() ? nullptr : *nearest;
}

/// Volleys of the squad until the target is dead.
float CountVolleys(const Squad& squad, const WeaponBag& weapon, const Entity& target)
{
    const HealthBag* health = target.GetBlueprint()->FindBag<HealthBag>();
    const float damage = std::max(1.0f, weapon.damage - (health ? health->armour : 0));
    return std::ceil(target.GetHealth() / (damage * weapon.accuracy * float(squad.GetEntities().size())));
}

/// The enemy whom the squad kills soonest, of those whom every member can hit from where he stands. It keeps
/// its current target unless another one dies sooner.
const Entity* FindWeakest(const std::vector<Entity*>& enemies, const Squad& squad)
{
    const Entity& shooter = *squad.GetEntities().front();
    const CombatBag* combat = shooter.GetBlueprint()->FindBag<CombatBag>();
    const PropertyBagGroup* group =
        combat ? PropertyBagGroupManager::Instance()->GetGroup(combat->weapon.c_str()) : nullptr;
    const WeaponBag* weapon = group ? group->FindBag<WeaponBag>() : nullptr;
    const Entity* weakest = nullptr;
    float volleys = 0;
    for (const Entity* enemy : enemies)
    {
        const auto isOutOfRange = [&](const Entity* member) {
            return Flat::Distance(PlaceOf(enemy), PlaceOf(member)) - enemy->GetRadius() >= weapon->range;
        };
        if (!weapon || !enemy->CanFight() || std::ranges::any_of(squad.GetEntities(), isOutOfRange))
            continue;
        const float needed = CountVolleys(squad, *weapon, *enemy);
        if (weakest &&
            (needed > volleys || (needed == volleys && enemy->GetID() != GetOrders(&squad).GetEnemy())))
            continue;
        weakest = enemy;
        volleys = needed;
    }
    return weakest;
}
}

/// What the computer player knows of the match, gathered for one round of decisions.
struct ComputerPlayer::View
{
    View(World& world, Player& player) : me(player)
    {
        for (Squad* squad : player.GetSquads())
        {
            if (squad->Empty() || !squad->GetController())
                continue;
            squads.push_back(squad);
            if (GetOrders(squad).IsIdle())
                idle.push_back(squad);
        }
        for (Entity* entity : world.GetEntities())
            Look(world, entity);
    }

    void Look(World& world, Entity* entity)
    {
        if (!entity->IsAlive())
            return;
        const Player* owner = entity->GetOwner();
        if (owner == &me && GetExtension<ProducerExt>(*entity) && !headquarters)
            headquarters = entity;
        if (GetExtension<CaptureExt>(*entity) && (!owner || owner->GetTeam() != me.GetTeam()))
            points.push_back(entity);
        if (entity->GetMaxHealth() <= 0 || !world.AreEnemies(owner, &me))
            return;
        enemies.push_back(entity);
        if (GetExtension<ProducerExt>(*entity))
            enemyBuildings.push_back(entity);
    }

    Player& me;
    Entity* headquarters = nullptr;
    Squads squads, idle;
    std::vector<Entity*> points; // that can be taken
    std::vector<Entity*> enemies, enemyBuildings;
};

ComputerPlayer::ComputerPlayer(const Simulation& simulation, CommandInterface* commands,
                               std::shared_ptr<List> all)
    : mSimulation(simulation), mCommands(commands), mAll(std::move(all))
{
    mAll->push_back(this);
}

ComputerPlayer::~ComputerPlayer()
{
    std::erase(*mAll, this);
}

void ComputerPlayer::Start(CommandInterface* commands, uint32_t player, int mode, uint8_t parameter)
{
    mCommands = commands;
    mPlayerId = player;
    mParameter = parameter;
    mIsRunning = true;

    const uint32_t index = mRandom.GetIndex(); // 0 unless it was loaded
    mRandom.SetSeed(uint32_t(mSimulation.GetSetup().GetRandomSeed()) * 31 + player);
    mRandom.SetIndex(index);
    if (std::exchange(mIsRestored, false))
        return;
    const ModSetup::Player* setup = mSimulation.FindSetup(player);
    const bool isComputer = setup && !setup->isHuman && (mode == SetupAI || mode == TakenOverAI);
    mDifficulty = isComputer && setup->aiDifficulty <= Hardest ? setup->aiDifficulty : Standard;
}

void ComputerPlayer::Update(float simSeconds)
{
    World* world = World::Current();
    if (!mIsRunning || !mIsEnabled || !mCommands || !world || world->IsHalted() || simSeconds < mNextThought)
        return;
    Player* player = world->GetPlayerManager().GetPlayerFromID(mPlayerId);
    if (!player || player->IsPlayerDead() || mSimulation.GetDirection().restingComputers.contains(mPlayerId))
        return;
    mNextThought = simSeconds + ThinkSeconds[mDifficulty];
    try
    {
        Think(*world, *player);
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("AI -- Player %u gave up: %s", mPlayerId, error.what());
        mIsRunning = false;
        if (const std::function<void()> handler = mOnFatalError)
            handler();
    }
}

void ComputerPlayer::Think(World& world, Player& player)
{
    View view(world, player);
    PlayerOrders orders(*mCommands, player);
    std::erase_if(mSent, [this](const auto& sent) { return sent.second.until < mNextThought; });
    const bool hasBought = SpendSupplies(view, orders);
    DefendHeadquarters(view, orders);
    if (hasBought && SeesToOneThing())
        return;
    Attack(view, orders);
    TakeSupplyPoints(view, orders);
    if (mDifficulty == Hardest)
        ShootAtTheWeakest(view, orders);
}

/// One purchase or one squad for each thought: a slow thinker falls behind, and his army arrives in
/// pieces. The scripts of campaigns count on computers that do all at once.
bool ComputerPlayer::SeesToOneThing() const
{
    return !mSimulation.IsCampaign();
}

bool ComputerPlayer::SpendSupplies(const View& view, PlayerOrders& orders)
{
    const ProducerExt* producer = view.headquarters ? GetExtension<ProducerExt>(*view.headquarters) : nullptr;
    if (!producer || !producer->GetQueue().empty() || mNextThought < mNextPurchase)
        return false;
    const bool isEager = mDifficulty == Hardest && !mSimulation.IsCampaign();
    const bool isArmyBegun = view.squads.size() >= FirstSquads || isEager;
    const uint8_t choice = isArmyBegun && mPurchases % 2 == 0 ? Tank : Rifles;
    const PropertyBagGroup* group = producer->GetSquadGroup(choice);
    if (!group || view.me.GetResource(Supplies) < float(group->FindBag<SquadBag>()->cost))
        return false;
    orders.Produce(*view.headquarters, choice);
    mPurchases += isArmyBegun;
    mNextPurchase = mNextThought + OrderSeconds;
    return true;
}

void ComputerPlayer::DefendHeadquarters(View& view, PlayerOrders& orders)
{
    const float health = view.headquarters ? view.headquarters->GetHealth() : 0;
    const bool isHit = health < std::exchange(mHeadquartersHealth, health);
    if (!isHit || !view.headquarters || view.enemies.empty())
        return;
    const Flat::Vec home = PlaceOf(view.headquarters);
    Squads helpers;
    for (Squad* squad : view.squads)
    {
        if (!GetOrders(squad).GetEnemy() && Flat::Distance(PlaceOf(squad), home) < HomeRadius)
            helpers.push_back(squad);
    }
    orders.AttackMove(helpers, PlaceOf(FindNearest(view.enemies, home)));
    std::erase_if(view.idle, [&](Squad* squad) {
        return std::find(helpers.begin(), helpers.end(), squad) != helpers.end();
    });
}

void ComputerPlayer::Attack(View& view, PlayerOrders& orders)
{
    const bool sets = !mIsAttacking && view.squads.size() >= ArmySquads;
    if (sets)
        mIsAttacking = true;
    else if (view.squads.size() < BeatenSquads)
        mIsAttacking = false;
    const std::vector<Entity*>& targets = view.enemyBuildings.empty() ? view.enemies : view.enemyBuildings;
    if (!mIsAttacking || targets.empty() || view.squads.empty())
        return;

    // All squads set out; later ones follow.
    const Flat::Vec goal = PlaceOf(FindNearest(targets, PlaceOf(view.squads.front())));
    Squads army = sets || SeesToOneThing() ? view.squads : view.idle;
    std::erase_if(army, [&](Squad* squad) {
        return GetOrders(squad).GetEnemy() || (SeesToOneThing() && GetGoal(*squad) == goal);
    });
    Send(army, goal, orders);
    view.idle.clear();
}

void ComputerPlayer::Send(Squads squads, Math::Vector2f goal, PlayerOrders& orders)
{
    if (squads.size() > 1 && SeesToOneThing())
        squads.resize(1);
    orders.AttackMove(squads, goal);
    for (const Squad* squad : squads)
        mSent[squad->GetID()] = {mNextThought + OrderSeconds, goal};
}

/// Where it goes or stands. An order that is still on its way counts, or a quick thinker contradicts himself.
Math::Vector2f ComputerPlayer::GetGoal(const Squad& squad) const
{
    const auto sent = mSent.find(squad.GetID());
    const Order* order = GetOrders(&squad).GetCurrent();
    return sent != mSent.end() ? sent->second.goal : order ? order->place : PlaceOf(&squad);
}

/// Each idle squad goes to the nearest point to which no other is on its way.
void ComputerPlayer::TakeSupplyPoints(const View& view, PlayerOrders& orders)
{
    std::vector<Entity*> free = view.points;
    const auto isGoal = [this](const Squad* squad, const Entity* point) {
        return Flat::Distance(GetGoal(*squad), PlaceOf(point)) <
               point->GetBlueprint()->FindBag<CaptureBag>()->radius / 2;
    };
    Squads waiting;
    for (Squad* squad : view.squads)
    {
        const auto goal =
            std::find_if(free.begin(), free.end(), [&](const Entity* point) { return isGoal(squad, point); });
        if (goal != free.end())
            free.erase(goal);
        else if (!mSent.contains(squad->GetID()) &&
                 std::find(view.idle.begin(), view.idle.end(), squad) != view.idle.end())
            waiting.push_back(squad);
    }
    for (Squad* squad : waiting)
    {
        Entity* point = FindNearest(free, PlaceOf(squad));
        if (!point)
            return;
        if (free.size() > 1 &&
            mRandom.GetMax(4) == 0) // now and then the second nearest, to be less foreseeable
        {
            std::vector<Entity*> others = free;
            std::erase(others, point);
            point = FindNearest(others, PlaceOf(squad));
        }
        Send({squad}, PlaceOf(point), orders);
        if (SeesToOneThing())
            return;
        std::erase(free, point);
    }
}

/// Squads in a fight aim at the enemy in their range whom they kill with the fewest shots, and go on
/// afterwards.
void ComputerPlayer::ShootAtTheWeakest(const View& view, PlayerOrders& orders)
{
    for (Squad* squad : view.squads)
    {
        const OrderQueue& queue = GetOrders(squad);
        const Entity* enemy = queue.GetEnemy() ? FindWeakest(view.enemies, *squad) : nullptr;
        if (!enemy || enemy->GetID() == queue.GetEnemy())
            continue;
        const Order* order = queue.GetCurrent();
        const bool goesOn = order && order->kind == Order::AttackMove;
        const Flat::Vec goal = goesOn ? order->place : Flat::Vec{0, 0};
        orders.Attack({squad}, *enemy);
        if (goesOn)
            orders.AttackMove({squad}, goal, true);
    }
}

void ComputerPlayer::Save(Chunky& out)
{
    out.WriteDataChunk(DataChunk, DataVersion);
    out.WriteU32(mRandom.GetIndex());
    out.WriteU32(mDifficulty);
    out.WriteF32(mNextThought);
    out.WriteF32(mNextPurchase);
    out.WriteU32(mPurchases);
    out.WriteF32(mHeadquartersHealth);
    out.WriteBool(mIsAttacking);
    out.WriteU32(uint32_t(mSent.size()));
    for (const auto& [squad, sent] : mSent)
    {
        out.WriteU32(squad);
        out.WriteF32(sent.until);
        out.WriteF32(sent.goal.x);
        out.WriteF32(sent.goal.y);
    }
    out.PopChunk();
}

void ComputerPlayer::Load(Chunky& in)
{
    const uint32_t version = in.ReadDataChunk(DataChunk, DataVersion).GetVersion();
    mRandom.SetIndex(in.ReadU32());
    mDifficulty = std::min(in.ReadU32(), Hardest);
    mNextThought = in.ReadF32();
    mNextPurchase = in.ReadF32();
    mPurchases = in.ReadU32();
    mHeadquartersHealth = in.ReadF32();
    mIsAttacking = in.ReadBool();
    mSent.clear();
    for (uint32_t left = version >= FirstVersionWithSent ? in.ReadCount(16) : 0; left > 0; --left)
    {
        const uint32_t squad = in.ReadU32();
        Sent& sent = mSent[squad];
        sent.until = in.ReadF32();
        sent.goal.x = in.ReadF32();
        sent.goal.y = in.ReadF32();
    }
    in.PopChunk();
    mIsRestored = !mIsRunning;
}
}
