#include "mods/halvorn/ComputerPlayer.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Outlook.h"
#include "mods/halvorn/Simulation.h"
#include "mods/halvorn/StartingForces.h"

namespace Halvorn
{
/// How a computer player plays.
struct Character
{
    float thinkSeconds;    // between two looks at the battle
    float startSeconds;    // from the beginning of the match until it does anything
    float peaceSeconds;    // until its first attack
    float purchaseSeconds; // between two squads that it buys, at least
    size_t mostSquads;     // that it leads
    float tankShare;       // of what its army costs
    float pointShare;      // of the map's supply points: its side is content with so many
    size_t pioneers;       // squads that take points while there is an army
    size_t armySquads;     // go together to the enemy's camp: so many at first, later all who are ready
    float pauseSeconds;    // between two attacks
    float cautionSeconds;  // after it has seen enemies at a supply point, until it sends somebody there alone
    float frontShare;      // of the way to its foremost supply point: there its army waits
    bool callsHelp;        // from everywhere, when enemies stand before the headquarters
    bool choosesFights;
};

namespace
{
constexpr Character Characters[] = {
    // Easy lets one look round for eight minutes, leaves two thirds of the map alone, and comes squad by
    // squad.
    {4, 150, 480, 60, 3, 0, 0.34f, 1, 1, 0, 0, 1, false, false},
    // Normal holds what lies near its camp, and attacks with a small army that waits half-way to the front.
    {3, 0, 240, 0, 10, 0.3f, 0.4f, 1, 3, 120, 0, 0.5f, true, false},
    // Hard holds its half of the map and the middle. Its first attack can be held, and each later one is
    // stronger.
    {2, 0, 150, 15, 20, 0.4f, 0.8f, 2, 3, 120, 60, 1, true, false},
    // Expert wants all of it, attacks as soon as it can, and knows which fights to look for and which to
    // leave.
    {1, 0, 0, 0, 100, 0.3f, 1, 8, 3, 0, 20, 1, true, true},
};
constexpr uint32_t Standard = 1; // for players without a difficulty: in missions, and for humans who left

constexpr uint32_t LogChannel = dbChannel("AI");
constexpr uint32_t DataChunk = dbChannel("HVNA");
constexpr uint32_t DataVersion = 4, FirstVersionWithCamps = 3, FirstVersionWithDangers = 4;
constexpr uint8_t Rifles = 0, Tank = 1; // as the headquarters counts what it makes
constexpr float OrderSeconds = 2;       // until an order shows its effect, also over the network
constexpr float Patience = 120;         // seconds after which one squad less is enough for an attack
constexpr float LongMatch = 1800;       // seconds, after which easy plays like normal
constexpr float HomeRadius = 60;        // within it, squads come to help the headquarters
constexpr float CampRadius = 20;        // a headquarters stands this near to the place that is known for it
constexpr float FightRadius = 40;       // who stands in it takes part in a fight
constexpr float GatheringDistance = 25; // in front of the headquarters
constexpr float MiddleWidth = 10;       // of the land that is as near to one camp as to the other
constexpr float HelpRadius = 60;        // within it, squads join a fight
constexpr float SafeDistance = 32;      // just beyond the range of rifles
constexpr float FightTolerance = 15;    // enemies move
constexpr float SafeOdds = 1.5f;        // with which defenders win

/// In developer mode only: they are many.
template<class... A> void LogDecision(std::string_view format, const A&... arguments)
{
    if (Plat::Options::Exist("dev"))
    {
        dbWarningfAux(LogChannel, format, arguments...);
    }
}

OrderQueue& GetOrders(const Squad* squad)
{
    return squad->GetController()->GetOrders();
}

float GetCost(const PropertyBagGroup* squad)
{
    const SquadBag* bag = squad ? squad->FindBag<SquadBag>() : nullptr;
    return bag ? float(bag->cost) : 0;
}

void Write(Chunky& out, Flat::Vec place)
{
    out.WriteF32(place.x);
    out.WriteF32(place.y);
}

Flat::Vec ReadPlace(Chunky& in)
{
    const float x = in.ReadF32();
    return {x, in.ReadF32()};
}

Flat::Vec GetHome(const Outlook& outlook)
{
    const Entity* home = outlook.FindHome();
    return home ? PlaceOf(home) : PlaceOf(outlook.squads.front());
}

/// Moves those out of the list who fulfil the condition.
template<class F> std::vector<Squad*> TakeIf(std::vector<Squad*>& squads, F&& condition)
{
    const auto rest = std::ranges::stable_partition(squads, std::not_fn(condition));
    std::vector<Squad*> taken(rest.begin(), rest.end());
    squads.erase(rest.begin(), rest.end());
    return taken;
}

/// The nearest squad that isn't fighting; null: none.
Squad* TakeNearest(std::vector<Squad*>& squads, Flat::Vec place)
{
    const auto getDistance = [=](const Squad* squad) {
        return GetOrders(squad).GetEnemy() ? FLT_MAX : Flat::Distance(PlaceOf(squad), place);
    };
    std::ranges::stable_sort(squads, {}, getDistance);
    if (squads.empty() || getDistance(squads.front()) == FLT_MAX)
    {
        return nullptr;
    }
    Squad* nearest = squads.front();
    squads.erase(squads.begin());
    return nearest;
}

Entity* FindNearest(const std::vector<Entity*>& entities, Flat::Vec place)
{
    const auto nearest = std::ranges::min_element(
        entities, {}, [=](const Entity* entity) { return Flat::Distance(PlaceOf(entity), place); });
    return nearest == entities.end() ? nullptr : *nearest;
}

}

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
    {
        return;
    }
    const ModSetup::Player* setup = mSimulation.FindSetup(player);
    const bool isComputer =
        setup && !setup->isHuman && !mSimulation.IsCampaign() && (mode == SetupAI || mode == TakenOverAI);
    mDifficulty = isComputer && setup->aiDifficulty < std::size(Characters) ? setup->aiDifficulty : Standard;

    if (mode == SetupAI || mode == LocalPlayerAI)
    {
        // Not all in one frame: who always thinks right after another one has an edge over him.
        const Character& character = GetCharacter();
        mNextThought = character.startSeconds + mRandom.GetUnitInclusive() * character.thinkSeconds;
    }
}

/// Two easy ones would never come to an end.
const Character& ComputerPlayer::GetCharacter() const
{
    return Characters[mNow > LongMatch ? std::max(mDifficulty, Standard) : mDifficulty];
}

void ComputerPlayer::Update(float simSeconds)
{
    // Also while it rests, or a saved game would forget it.
    const std::map<uint32_t, uint32_t>& levels = mSimulation.GetDirection().levels;
    if (const auto level = levels.find(mPlayerId); level != levels.end())
    {
        mDifficulty = level->second;
    }

    World* world = World::Current();
    if (!mIsRunning || !mIsEnabled || !mCommands || !world || world->IsHalted() ||
        simSeconds < std::max(mNextThought, GetCharacter().startSeconds))
    {
        return;
    }
    Player* player = world->GetPlayerManager().GetPlayerFromID(mPlayerId);
    if (!player || player->IsPlayerDead() || mSimulation.GetDirection().restingComputers.contains(mPlayerId))
    {
        return;
    }
    mNow = simSeconds;
    mNextThought = mNow + GetCharacter().thinkSeconds;
    try
    {
        Think(*world, *player);
    }
    catch (const std::exception& error)
    {
        dbWarningfAux(LogChannel, "Player %u gave up: %s", mPlayerId, error.what());
        mIsRunning = false;
        if (const std::function<void()> handler = mOnFatalError)
        {
            handler();
        }
    }
}

void ComputerPlayer::Think(World& world, Player& player)
{
    const Outlook outlook(world, player);
    PlayerOrders orders(*mCommands, player);
    std::erase_if(mSent, [this](const auto& sent) { return sent.second.until < mNow; });

    Scout(world, outlook);
    NoteDangers(outlook);
    Buy(outlook, orders);

    if (outlook.squads.empty())
    {
        return;
    }
    Squads free = outlook.squads;
    ChooseFights(outlook, free, orders);
    Defend(outlook, free, orders);
    Expand(outlook, free, orders);
    Attack(world, outlook, free, orders);
    Gather(outlook, free, orders);
}

/// At first, an enemy may have his camp at any start of the map. Whoever has been there knows better.
void ComputerPlayer::Scout(World& world, const Outlook& outlook)
{
    if (!std::exchange(mKnowsTheMap, true))
    {
        mCamps = FindStartPlaces(world);
    }
    std::vector<Place> seen;
    for (const Entity* enemy : outlook.enemies)
    {
        if (outlook.IsHeadquarters(*enemy))
        {
            seen.push_back(PlaceOf(enemy));
        }
    }
    std::erase_if(mCamps, [&](Place camp) {
        return outlook.Sees(camp) || std::ranges::any_of(seen, [=](Place place) {
                   return Flat::Distance(place, camp) < CampRadius;
               });
    });
    mCamps.insert(mCamps.end(), seen.begin(), seen.end());
}

/// Whoever is sent alone to where enemies wait falls, and the next one after him.
void ComputerPlayer::NoteDangers(const Outlook& outlook)
{
    std::erase_if(mDangers, [this](const auto& danger) { return danger.second < mNow; });
    for (const Entity* point : outlook.targets)
    {
        if (GetCharacter().cautionSeconds > 0 && outlook.GetEnemyWorth(PlaceOf(point), FightRadius) > 0)
        {
            mDangers[point->GetID()] = mNow + GetCharacter().cautionSeconds;
        }
    }
}

void ComputerPlayer::Buy(const Outlook& outlook, PlayerOrders& orders)
{
    if (mNow < mNextPurchase || outlook.squads.size() >= GetCharacter().mostSquads)
    {
        return;
    }
    for (Entity* building : outlook.headquarters)
    {
        const ProducerExt& producer = *building->GetController()->Get<ProducerExt>();
        const PropertyBagGroup *rifles = producer.GetSquadGroup(Rifles), *tank = producer.GetSquadGroup(Tank);
        float tanks = GetCost(tank), all = tanks; // with one more
        for (const Squad* squad : outlook.squads)
        {
            const float cost = GetCost(squad->GetBlueprint());
            all += cost;
            tanks += squad->GetBlueprint() == tank ? cost : 0;
        }
        const bool wantsTank = tank && tanks <= GetCharacter().tankShare * all;
        const PropertyBagGroup* choice = wantsTank ? tank : rifles;
        if (!choice || !producer.GetQueue().empty() || outlook.me.GetResource(Supplies) < GetCost(choice))
        {
            continue;
        }
        LogDecision("Player %u at %.0f s: buys %s", mPlayerId, mNow, wantsTank ? "a tank" : "rifles");
        orders.Produce(*building, wantsTank ? Tank : Rifles);
        mNextPurchase = mNow + std::max(GetCharacter().purchaseSeconds, OrderSeconds);
        return;
    }
}

/// All who are near fight together where they are strong enough, or where the headquarters is shot at. Else
/// they go home before the first shot, and meet there.
void ComputerPlayer::ChooseFights(const Outlook& outlook, Squads& free, PlayerOrders& orders)
{
    const Entity* home = outlook.FindHome();
    if (!GetCharacter().choosesFights || !home)
    {
        return;
    }
    const auto isFighting = [](const Squad* squad) { return GetOrders(squad).GetEnemy() != 0; };
    for (const Entity* enemy : outlook.FindEnemyLeaders(PlaceOf(home)))
    {
        const Place place = PlaceOf(enemy);
        const auto getDistance = [=](const Squad* squad) { return Flat::Distance(PlaceOf(squad), place); };
        Squads near = TakeIf(free, [&](const Squad* squad) { return getDistance(squad) < HelpRadius; });
        const float ours = outlook.GetWorth(near) + outlook.GetAlliedWorth(place, FightRadius);
        if (ours >= outlook.GetEnemyWorth(place, FightRadius) ||
            Flat::Distance(place, PlaceOf(home)) < FightRadius)
        {
            std::erase_if(near, isFighting);
            Send("fight", near, place, FightTolerance, orders);
            continue;
        }
        Withdraw(TakeIf(near,
                        [&](const Squad* squad) {
                            return !isFighting(squad) && getDistance(squad) > SafeDistance;
                        }),
                 PlaceOf(home), orders);
        free.insert(free.end(), near.begin(), near.end());
    }
}

void ComputerPlayer::Withdraw(Squads squads, Place home, PlayerOrders& orders)
{
    std::erase_if(squads, [&](const Squad* squad) { return IsGoing(*squad, home, GatheringDistance); });
    LogOrder("withdraw", squads, home);
    orders.Move(squads, home);
    for (const Squad* squad : squads)
    {
        mSent[squad->GetID()] = {mNow + OrderSeconds, home};
    }
}

/// Who is near helps the headquarters. Except on easy others come, too, the nearest first, until they are
/// enough.
void ComputerPlayer::Defend(const Outlook& outlook, Squads& free, PlayerOrders& orders)
{
    for (const Entity* building : outlook.headquarters)
    {
        const Place home = PlaceOf(building);
        const auto getDistance = [=](const Squad* squad) { return Flat::Distance(PlaceOf(squad), home); };
        const Entity* enemy = FindNearest(outlook.enemies, home);
        if (!enemy || Flat::Distance(PlaceOf(enemy), home) > HomeRadius)
        {
            continue;
        }
        const float needed =
            GetCharacter().callsHelp ? SafeOdds * outlook.GetEnemyWorth(home, HomeRadius + FightRadius) : 0;
        std::ranges::stable_sort(free, {}, getDistance);
        float called = 0;
        Squads helpers = TakeIf(free, [&](Squad* squad) {
            const bool comes = getDistance(squad) < HomeRadius || called < needed;
            called += comes ? outlook.GetWorth({squad}) : 0;
            return comes;
        });
        std::erase_if(helpers, [](const Squad* squad) { return GetOrders(squad).GetEnemy() != 0; });
        Send("defend", helpers, PlaceOf(enemy), FightTolerance, orders);
    }
}

/// The nearest squads go to the supply points to which no other is on its way, first to those near the camp.
/// Without allies only those of experts go alone to the enemy's half: there the others fell one by one.
void ComputerPlayer::Expand(const Outlook& outlook, Squads& free, PlayerOrders& orders)
{
    const Character& character = GetCharacter();
    const size_t held = outlook.points.size() - outlook.targets.size();
    const size_t content = std::max<size_t>(1, size_t(character.pointShare * float(outlook.points.size())));
    const size_t most = outlook.squads.size() > character.armySquads ? character.pioneers : free.size();
    size_t wanted = content > held ? content - held : 0, sent = 0;
    std::vector<Entity*> open;
    for (Entity* point : outlook.targets)
    {
        const float radius = point->GetBlueprint()->FindBag<CaptureBag>()->radius;
        const Squads there =
            TakeIf(free, [&](const Squad* squad) { return IsGoing(*squad, PlaceOf(point), radius / 2); });
        sent += there.size();
        if (there.empty())
        {
            open.push_back(point);
        }
        else if (wanted > 0)
        {
            --wanted;
        }
    }
    const Place home = GetHome(outlook);
    const bool staysAtHome = !character.choosesFights && !outlook.HasAllies();
    std::erase_if(open, [&](const Entity* point) {
        return mDangers.contains(point->GetID()) || IsLeftToHuman(outlook, PlaceOf(point)) ||
               (staysAtHome && IsOnFarSide(PlaceOf(point), home));
    });
    std::ranges::stable_sort(open, {},
                             [=](const Entity* point) { return Flat::Distance(PlaceOf(point), home); });
    for (const Entity* point : open)
    {
        const Place place = PlaceOf(point);
        if (wanted == 0 || sent >= most)
        {
            return;
        }
        Squad* squad = TakeNearest(free, place);
        if (!squad)
        {
            return;
        }
        if (outlook.GetEnemyWorth(PlaceOf(squad), place, FightRadius) > 0) // on the way
        {
            free.push_back(squad);
            continue;
        }
        Send("take a point", {squad}, place, 1, orders);
        ++sent;
        --wanted;
    }
}

/// Only the owner of a supply point is paid. So that a human has something to buy with, his allies first let
/// him take those at his own camp.
bool ComputerPlayer::IsLeftToHuman(const Outlook& outlook, Place point) const
{
    constexpr float secondsForHumans = 120;
    if (mNow > secondsForHumans)
    {
        return false;
    }
    std::vector<Entity*> camps;
    std::ranges::copy_if(outlook.friends, std::back_inserter(camps),
                         [&](const Entity* entity) { return outlook.IsHeadquarters(*entity); });
    const Entity* nearest = FindNearest(camps, point);
    const uint32_t owner = nearest ? nearest->GetOwner()->GetID() : Player::InvalidID;
    const ModSetup::Player* setup = mSimulation.FindSetup(owner);
    return setup && setup->isHuman && std::ranges::none_of(*mAll, [=](const ComputerPlayer* other) {
               return other->mIsRunning && other->mPlayerId == owner; // in his place
           });
}

void ComputerPlayer::Attack(const World& world, const Outlook& outlook, Squads& free, PlayerOrders& orders)
{
    const Character& character = GetCharacter();
    if (mNow < character.peaceSeconds)
    {
        return;
    }
    const std::optional<Place> target = ChooseTarget(outlook);
    if (!target)
    {
        return Search(world, free, orders);
    }
    // Whoever has come over is driven back at once, and the next attack doesn't wait for that.
    const bool isMarch =
        std::ranges::any_of(mCamps, [&](Place camp) { return Flat::Distance(camp, *target) == 0; });
    const bool isFirst = isMarch && mLastAttack == 0, isAlone = character.armySquads == 1;
    const bool isPause = isMarch && !isFirst && mNow < mLastAttack + character.pauseSeconds;
    const bool isAttacking =
        !TakeIf(free, [&](const Squad* squad) { return IsGoing(*squad, *target, CampRadius); }).empty();
    if (isPause || (isAttacking && isAlone))
    {
        return;
    }
    const float waiting = mNow - std::max(mLastAttack, character.peaceSeconds);
    const size_t fewer = size_t(std::max(waiting, 0.0f) / Patience);
    const size_t needed = character.armySquads > fewer ? character.armySquads - fewer : 1;
    const Place gathering = GetGatheringPlace(outlook);
    const auto isReady = [&](const Squad* squad) {
        return !GetOrders(squad).GetEnemy() && Flat::Distance(PlaceOf(squad), gathering) < GatheringDistance;
    };
    if (size_t(std::ranges::count_if(free, isReady)) < needed)
    {
        return;
    }
    Squads army = TakeIf(free, isReady);
    if (isFirst || isAlone)
    {
        army.resize(needed);
    }
    if (isMarch)
    {
        mLastAttack = mNow;
    }
    Send("attack", army, *target, 1, orders);
}

/// Somewhere there must be somebody left: each squad looks for him where chance leads it.
void ComputerPlayer::Search(const World& world, Squads& free, PlayerOrders& orders)
{
    const SimTerrain* terrain = world.GetTerrain();
    const Place size =
        terrain ? Place{float(terrain->GetMapSizeX()), float(terrain->GetMapSizeZ())} : Place{512, 512};
    for (Squad* squad : free)
    {
        if (GetOrders(squad).IsIdle() && !mSent.contains(squad->GetID()))
        {
            Send("search", {squad},
                 {size.x * (mRandom.GetUnitInclusive() - 0.5f), size.y * (mRandom.GetUnitInclusive() - 0.5f)},
                 1, orders);
        }
    }
    free.clear();
}

void ComputerPlayer::Gather(const Outlook& outlook, Squads& free, PlayerOrders& orders)
{
    const Place place = GetGatheringPlace(outlook);
    std::erase_if(free, [&](const Squad* squad) {
        return !GetOrders(squad).IsIdle() || Flat::Distance(PlaceOf(squad), place) < GatheringDistance;
    });
    Send("gather", free, place, 1, orders);
}

/// The camp nearest to its own, unless an enemy has come over to its half of the way.
std::optional<Math::Vector2f> ComputerPlayer::ChooseTarget(const Outlook& outlook) const
{
    const Place home = GetHome(outlook);
    const auto getDistance = [=](Place place) { return Flat::Distance(place, home); };
    const auto camp = std::ranges::min_element(mCamps, {}, getDistance);
    const Entity* enemy = FindNearest(outlook.enemies, home);
    const bool isInvaded = enemy && camp != mCamps.end() && !GetCharacter().choosesFights &&
                           getDistance(PlaceOf(enemy)) < getDistance(*camp) / 2;
    if (camp != mCamps.end() && !isInvaded)
    {
        return *camp;
    }
    return enemy ? std::optional(PlaceOf(enemy)) : std::nullopt;
}

/// At its side's supply point nearest to an enemy's camp, or on the way there; without one, before the
/// headquarters.
Math::Vector2f ComputerPlayer::GetGatheringPlace(const Outlook& outlook) const
{
    const Place home = GetHome(outlook);
    std::optional<Place> front;
    float nearest = FLT_MAX;
    for (const Entity* point : outlook.points)
    {
        const Place place = PlaceOf(point);
        const float distance = GetDistanceToCamp(place);
        if (distance < nearest && !IsOnFarSide(place, home) &&
            std::ranges::find(outlook.targets, point) == outlook.targets.end())
        {
            front = place;
            nearest = distance;
        }
    }
    const Entity* building = outlook.FindHome();
    if (front || !building)
    {
        const Place way = Flat::Sub(front.value_or(home), home);
        return outlook.FindReachable(Flat::Add(home, Flat::Scale(way, GetCharacter().frontShare)), home);
    }
    return Flat::Add(home, Flat::Scale(Flat::Of(building->GetTransform().row[2]), GatheringDistance));
}

/// Of the land between the camps. The middle belongs to both.
bool ComputerPlayer::IsOnFarSide(Place place, Place home) const
{
    return GetDistanceToCamp(place) + MiddleWidth < Flat::Distance(place, home);
}

/// From the nearest that an enemy may have.
float ComputerPlayer::GetDistanceToCamp(Place place) const
{
    float nearest = FLT_MAX;
    for (const Place camp : mCamps)
    {
        nearest = std::min(nearest, Flat::Distance(place, camp));
    }
    return nearest;
}

void ComputerPlayer::LogOrder(const char* purpose, const Squads& squads, Place goal) const
{
    if (!squads.empty())
    {
        LogDecision("Player %u at %.0f s: %u squads %s at %.0f, %.0f", mPlayerId, mNow,
                    uint32_t(squads.size()), purpose, goal.x, goal.y);
    }
}

/// Those who are on their way there already, within the tolerance, hear nothing new.
void ComputerPlayer::Send(const char* purpose, Squads squads, Place goal, float tolerance,
                          PlayerOrders& orders)
{
    std::erase_if(squads, [&](const Squad* squad) { return IsGoing(*squad, goal, tolerance); });
    LogOrder(purpose, squads, goal);
    orders.AttackMove(squads, goal);
    for (const Squad* squad : squads)
    {
        mSent[squad->GetID()] = {mNow + OrderSeconds, goal};
    }
}

/// Where it goes or stands. An order that is still on its way counts, or a quick thinker contradicts himself.
Math::Vector2f ComputerPlayer::GetGoal(const Squad& squad) const
{
    const auto sent = mSent.find(squad.GetID());
    const std::vector<Order>& orders = GetOrders(&squad).GetAll();
    return sent != mSent.end() ? sent->second.goal : orders.empty() ? PlaceOf(&squad) : orders.back().place;
}

bool ComputerPlayer::IsGoing(const Squad& squad, Place goal, float tolerance) const
{
    return Flat::Distance(GetGoal(squad), goal) < tolerance;
}

void ComputerPlayer::Save(Chunky& out)
{
    out.WriteDataChunk(DataChunk, DataVersion);
    out.WriteU32(mRandom.GetIndex());
    out.WriteU32(mDifficulty);
    out.WriteF32(mNextThought);
    out.WriteF32(mNextPurchase);
    out.WriteF32(mLastAttack);
    out.WriteBool(mKnowsTheMap);
    out.WriteU32(uint32_t(mCamps.size()));
    for (const Place camp : mCamps)
    {
        Write(out, camp);
    }
    out.WriteU32(uint32_t(mSent.size()));
    for (const auto& [squad, sent] : mSent)
    {
        out.WriteU32(squad);
        out.WriteF32(sent.until);
        Write(out, sent.goal);
    }
    out.WriteU32(uint32_t(mDangers.size()));
    for (const auto& [point, until] : mDangers)
    {
        out.WriteU32(point);
        out.WriteF32(until);
    }
    out.PopChunk();
}

void ComputerPlayer::Load(Chunky& in)
{
    const uint32_t version = in.ReadDataChunk(DataChunk, DataVersion).GetVersion();
    mRandom.SetIndex(in.ReadU32());
    mDifficulty = std::min(in.ReadU32(), uint32_t(std::size(Characters)) - 1);
    mNextThought = in.ReadF32();
    mNextPurchase = in.ReadF32();
    if (version >= FirstVersionWithCamps)
    {
        mLastAttack = in.ReadF32();
        mKnowsTheMap = in.ReadBool();
        mCamps.resize(in.ReadCount(8));
        for (Place& camp : mCamps)
        {
            camp = ReadPlace(in);
        }
        mSent.clear();
        for (uint32_t left = in.ReadCount(16); left > 0; --left)
        {
            Sent& sent = mSent[in.ReadU32()];
            sent.until = in.ReadF32();
            sent.goal = ReadPlace(in);
        }
    }
    mDangers.clear();
    for (uint32_t left = version >= FirstVersionWithDangers ? in.ReadCount(8) : 0; left > 0; --left)
    {
        const uint32_t point = in.ReadU32();
        mDangers[point] = in.ReadF32();
    }
    in.PopChunk();
    mIsRestored = !mIsRunning;
}
}
