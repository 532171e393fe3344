#include "kits/world/Orders.h"

#include <algorithm>
#include <optional>

#include "kits/vault/Chunky.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/PathMap.h"
#include "kits/world/Player.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/World.h"

namespace
{
constexpr size_t MaxOrders = 64;
constexpr uint32_t LookPeriod = 4;     // frames between two looks around
constexpr uint32_t RethinkPeriod = 16; // frames between two looks for a worthier enemy
constexpr float Eyesight = 5;          // beyond the range of its weapons
constexpr float MarchLeash = 25;       // how far a group on its way follows beyond its range
constexpr float PostLeash = 12;        // and one without orders from its post
constexpr float AnswerLeash = 30;      // and when it was hit
constexpr uint8_t MaxStandstill = 24;  // frames
constexpr float StepAside = 1;         // nobody turns round for that to stand in his place again
constexpr float MaxCaptureRadius = 16; // within which a group at its goal looks for a supply point

template<class T> T* GetExtension(const Entity& entity)
{
    return entity.GetController() ? entity.GetController()->Get<T>() : nullptr;
}

bool AnyoneMoves(std::span<Entity* const> members)
{
    return std::any_of(members.begin(), members.end(), [](const Entity* member) {
        const MoveExt* move = GetExtension<MoveExt>(*member);
        return move && move->IsMoving();
    });
}

/// Whether somebody of its side stands at a supply point that isn't theirs yet: the entity, or others of the
/// group that marches with it, whose goal lies `berth` from its own.
bool CanTakePoint(const World& world, const Entity& entity, float berth)
{
    const UnitGrid& units = world.GetUnitGrid();
    const Flat::Vec place = Flat::Of(entity.GetPosition());
    const auto isOurs = [&](const UnitGrid::Unit& unit) {
        return unit.owner && entity.GetOwner() && unit.owner->GetTeam() == entity.GetOwner()->GetTeam();
    };
    bool canTake = false;
    units.ForEachNear(place, MaxCaptureRadius + berth, [&](const UnitGrid::Unit& point) {
        const PropertyBagGroup* blueprint = point.moves ? nullptr : point.entity->GetBlueprint();
        const CaptureBag* bag = blueprint ? blueprint->FindBag<CaptureBag>() : nullptr;
        if (!bag || isOurs(point) || Flat::Distance(place, point.place) > bag->radius + berth)
        {
            return;
        }
        units.ForEachNear(point.place, bag->radius, [&](const UnitGrid::Unit& unit) {
            canTake |= unit.moves && isOurs(unit) && Flat::Distance(unit.place, point.place) <= bag->radius;
        });
    });
    return canTake;
}

float GetRange(std::span<Entity* const> members)
{
    float range = 0;
    for (const Entity* member : members)
    {
        if (const CombatExt* combat = member->CanFight() ? GetExtension<CombatExt>(*member) : nullptr)
        {
            range = std::max(range, combat->GetRange());
        }
    }
    return range;
}

/// Those whom the player's groups fight, all but `own`.
std::vector<uint32_t> GetFoughtByOthers(const Player& player, const OrderQueue& own)
{
    std::vector<uint32_t> fought;
    for (const Squad* squad : player.GetSquads())
    {
        const OrderQueue* orders = squad->GetController() ? &squad->GetController()->GetOrders() : nullptr;
        if (orders && orders != &own && orders->GetEnemy())
        {
            fought.push_back(orders->GetEnemy());
        }
    }
    return fought;
}

/// Rows of four across the heading.
Flat::Vec GetEvenSlot(size_t index, size_t count, float spacing, Flat::Vec heading)
{
    const size_t columns = std::min<size_t>(count, 4);
    const float across = (float(index % 4) - float(columns - 1) / 2) * spacing;
    const float back = float(index / 4) * spacing;
    return {heading.y * across - heading.x * back, -heading.x * across - heading.y * back};
}
}

Math::Vector2f FindSlot(const PathMap& map, uint32_t kind, size_t index, size_t count, float spacing,
                        Math::Vector2f place, Math::Vector2f heading, bool swims)
{
    const Flat::Vec even = GetEvenSlot(index, count, spacing, heading);
    if (count < 2)
    {
        return even;
    }
    // To the right and ahead, in spacings. Whoever stands ahead is shot at first: so each row has one man
    // ahead, one behind and two in line, and the first, who looks for enemies, is always in line.
    constexpr float Aside[] = {0.1f, -0.12f, 0.05f, 0.12f, -0.08f, 0.02f, -0.1f};
    constexpr float Ahead[][4] = {{0, 0.3f, -0.3f, 0.05f}, {0, -0.3f, 0.05f, 0.3f}, {0, 0.05f, 0.3f, -0.3f},
                                  {0, 0.3f, 0.05f, -0.3f}, {0, -0.3f, 0.3f, 0.05f}, {0, 0.05f, -0.3f, 0.3f}};
    const Flat::Vec stray = {Aside[(index + kind) % std::size(Aside)] * spacing,
                             Ahead[kind % std::size(Ahead)][index % 4] * spacing};
    const Flat::Vec uneven = {even.x + heading.y * stray.x + heading.x * stray.y,
                              even.y - heading.x * stray.x + heading.y * stray.y};
    const Flat::Vec from = Flat::Add(place, even), to = Flat::Add(place, uneven);
    const bool hasRoom =
        map.IsOpen(from, swims) && map.IsOpen(to, swims) && map.IsLineOpen(from, to, swims, true);
    return hasRoom ? uneven : even;
}

void OrderQueue::Give(const Order& order, bool append)
{
    if (!append)
    {
        // Told again to march on, it still knows whom it can't reach.
        const Order* now = GetCurrent();
        const bool isRepeated = now && now->kind == Order::AttackMove && order.kind == Order::AttackMove;
        std::vector<uint32_t> outOfReach = std::move(mOutOfReach);
        Stop();
        if (isRepeated)
        {
            mOutOfReach = std::move(outOfReach);
        }
    }
    else if (mOrders.empty())
    {
        mWalking = false; // it knows of its post, but not of this
        mOutOfReach.clear();
    }
    if (mOrders.size() < MaxOrders)
    {
        mOrders.push_back(order);
    }
}

void OrderQueue::Stop()
{
    mOrders.clear();
    mOutOfReach.clear();
    mEnemy = 0;
    mWalking = false;
    mRegroup = true;
}

bool OrderQueue::OnAttacked(const Entity& member, const Entity& by)
{
    if (!mOrders.empty() || mRegroup || mEnemy)
    {
        return mOrders.empty() && mEnemy;
    }
    const CombatExt* combat = member.CanFight() ? GetExtension<CombatExt>(member) : nullptr;
    const bool isOutOfReach = std::ranges::find(mOutOfReach, by.GetID()) != mOutOfReach.end();
    if (!combat || !by.IsAlive() || isOutOfReach)
    {
        return false;
    }
    const float reach = AnswerLeash + combat->GetRange() + by.GetRadius();
    if (Flat::Distance(Flat::Of(by.GetPosition()), mPost) > reach)
    {
        return false;
    }
    Fight(by.GetID(), mPost, AnswerLeash);
    return true;
}

OrderQueue* FindOrders(const Entity& entity)
{
    if (const Squad* squad = entity.GetSquad())
    {
        return squad->GetController() ? &squad->GetController()->GetOrders() : nullptr;
    }
    return entity.GetController() ? &entity.GetController()->GetOrders() : nullptr;
}

void OrderQueue::Fight(uint32_t enemy, Math::Vector2f post, float leash)
{
    mEnemy = enemy;
    mStandstill = 0;
    mTold = false;
    mPost = post;
    mLeash = leash;
}

void OrderQueue::Update(World& world, Members members)
{
    if (members.empty() || (mOrders.empty() && !mEnemy && !mRegroup && !members[0]->CanFight()))
    {
        return;
    }
    // With a new order it looks at once: those who are told again and again fight on.
    bool look = mRegroup || (world.GetCurrentFrame() + members[0]->GetID()) % LookPeriod == 0;
    if (mRegroup)
    {
        EndFight(members);
        if (mOrders.empty())
        {
            TakePost(members);
        }
    }
    if (mEnemy && !FightGoesOn(world, members))
    {
        EndFight(members);
        look = true;
    }
    const Order* order = GetCurrent();
    if (look && !mEnemy && (!order || order->kind == Order::AttackMove))
    {
        const float range = GetRange(members);
        LookForEnemy(world, members, members[0]->CanMove() ? range + Eyesight : range);
    }
    if (!mEnemy && order && order->kind == Order::Attack)
    {
        const Entity* target = world.FindEntity(order->target);
        const bool possible = target && target->IsAlive() && mOutOfReach.empty() &&
                              world.MayAttack(members[0]->GetOwner(), *target);
        if (possible)
        {
            Fight(order->target, Flat::Of(members[0]->GetPosition()), 0);
        }
        else
        {
            return Finish(members);
        }
    }

    if (mEnemy)
    {
        if (!mTold)
        {
            for (Entity* member : members)
            {
                if (MoveExt* move = order ? nullptr : GetExtension<MoveExt>(*member))
                {
                    move->Stop(); // on the way to its post
                }
                if (CombatExt* combat = GetExtension<CombatExt>(*member))
                {
                    combat->SetTarget(mEnemy);
                }
            }
            mTold = true;
        }
        return;
    }
    if (!mWalking)
    {
        return order ? StartWalking(world, members, *order) : GoToPost(world, members);
    }
    if (order && !AnyoneMoves(members))
    {
        Arrive(world, members);
    }
}

bool OrderQueue::FightGoesOn(World& world, Members members)
{
    const Entity& leader = *members[0];
    const Entity* enemy = world.FindEntity(mEnemy);
    if (!enemy || !enemy->IsAlive() || !world.MayAttack(leader.GetOwner(), *enemy))
    {
        return false;
    }
    const Flat::Vec place = Flat::Of(leader.GetPosition());
    if (!leader.CanMove())
    {
        return Flat::Distance(place, Flat::Of(enemy->GetPosition())) <=
               GetRange(members) + enemy->GetRadius();
    }
    if (IsOutOfReach(*enemy, members))
    {
        mOutOfReach.push_back(mEnemy);
        return false;
    }
    if (mLeash <= 0)
    {
        return true;
    }
    const uint32_t frame = world.GetCurrentFrame() + leader.GetID();
    const float range = GetRange(members);
    if (Flat::Distance(place, Flat::Of(enemy->GetPosition())) > range + enemy->GetRadius())
    {
        if (Flat::Distance(Flat::Of(enemy->GetPosition()), mPost) > mLeash + range + enemy->GetRadius())
        {
            return false;
        }
        // Who is in range comes before those who aren't.
        if (frame % LookPeriod == 0)
        {
            LookForEnemy(world, members, range);
        }
    }
    else if (!enemy->CanFight() && frame % RethinkPeriod == 0)
    {
        LookForEnemy(world, members, range + Eyesight); // those who shoot back come before a building
    }
    return true;
}

/// Across a river, say: everybody stands where he gets no nearer, and that is too far. Or the way there is
/// longer than the group may follow.
bool OrderQueue::IsOutOfReach(const Entity& enemy, Members members)
{
    const Flat::Vec place = Flat::Of(members[0]->GetPosition());
    const float range = GetRange(members) + enemy.GetRadius();
    const bool inRange = Flat::Distance(place, Flat::Of(enemy.GetPosition())) <= range;
    const MoveExt* move = GetExtension<MoveExt>(*members[0]);
    if (!inRange && mLeash > 0 && move && move->GetDistance(*members[0]) > mLeash + range)
    {
        return true;
    }
    if (inRange || AnyoneMoves(members))
    {
        mStandstill -= mStandstill > 0; // now and then they try again
        return false;
    }
    return ++mStandstill > MaxStandstill;
}

void OrderQueue::EndFight(Members members)
{
    mEnemy = 0;
    mRegroup = mWalking = false;
    for (Entity* member : members)
    {
        if (CombatExt* combat = GetExtension<CombatExt>(*member))
        {
            combat->SetTarget(0);
        }
        if (MoveExt* move = GetExtension<MoveExt>(*member))
        {
            move->Stop();
        }
    }
}

void OrderQueue::LookForEnemy(World& world, Members members, float distance)
{
    const float range = GetRange(members);
    if (range <= 0)
    {
        return;
    }
    const Entity& leader = *members[0];
    const bool marching = !mOrders.empty();
    const Flat::Vec place = Flat::Of(leader.GetPosition());
    const bool isAway = !marching && Flat::Distance(place, mPost) > Eyesight;
    std::erase_if(mOutOfReach, [&](uint32_t id) {
        const Entity* entity = world.FindEntity(id);
        return !entity ||
               Flat::Distance(place, Flat::Of(entity->GetPosition())) <= range + entity->GetRadius();
    });
    std::optional<std::vector<uint32_t>> fought; // mostly nobody is near enough to ask
    const auto countRivals = [&](uint32_t enemy) {
        if (!fought)
        {
            fought = GetFoughtByOthers(*leader.GetOwner(), *this);
        }
        return int(std::ranges::count(*fought, enemy));
    };
    // Looks from its post, or each step towards an enemy would show it the next one.
    const Flat::Vec from = marching || mEnemy || isAway ? place : mPost;
    const uint32_t enemy = world.GetUnitGrid().FindEnemy(leader.GetOwner(), from, isAway ? range : distance,
                                                         mOutOfReach, countRivals);
    // On the way back to its post it only turns on those who can hit it, and whom it needn't follow.
    if (!enemy || enemy == mEnemy || (isAway && !world.FindEntity(enemy)->CanFight()))
    {
        return;
    }
    if (marching)
    {
        return Fight(enemy, place, range + MarchLeash);
    }
    if (mEnemy)
    {
        return Fight(enemy, mPost, mLeash);
    }
    Fight(enemy, mPost, PostLeash);
    world.CallForHelp(leader, *world.FindEntity(enemy));
}

void OrderQueue::StartWalking(World& world, Members members, const Order& order)
{
    const Flat::Vec goal = order.place, shared = Flat::Sub(goal, order.berth);
    const Flat::Vec way = Flat::Sub(goal, Flat::Of(members[0]->GetPosition()));
    const bool isAlone = order.front.x == 0 && order.front.y == 0;
    const Flat::Vec heading = isAlone ? Flat::Normalised(way, Flat::Vec{0, 1}) : order.front;
    const Squad* squad = members[0]->GetSquad();
    const SquadBag* bag =
        squad && squad->GetBlueprint() ? squad->GetBlueprint()->FindBag<SquadBag>() : nullptr;
    const float spacing = bag ? bag->spacing : 2;
    std::vector<Flat::Vec> path;
    if (const MoveExt* move = GetExtension<MoveExt>(*members[0]); move && members.size() > 1)
    {
        world.GetPathMap().FindPath(Flat::Of(members[0]->GetPosition()), shared, move->CanSwim(), path);
    }
    if (!mSlotKind)
    {
        // Not by the squad's number: the same first squads met in each match, and the same side won.
        mSlotKind = uint8_t(1 + world.GetSimManager().GetRandom().Range(SlotKinds));
    }
    for (size_t i = 0; i < members.size(); ++i)
    {
        MoveExt* move = GetExtension<MoveExt>(*members[i]);
        if (!move)
        {
            continue;
        }
        Flat::Vec slot = squad ? FindSlot(world.GetPathMap(), mSlotKind, i, members.size(), spacing, goal,
                                          heading, move->CanSwim())
                               : Flat::Vec{0, 0};
        if (!isAlone && !world.GetPathMap().AreJoined(goal, Flat::Add(goal, slot), move->CanSwim()))
        {
            slot = {0, 0};
        }
        const float step = Flat::Distance(Flat::Of(members[i]->GetPosition()), Flat::Add(goal, slot));
        if (order.kind != Order::None || step > StepAside + members[i]->GetRadius())
        {
            move->GoTo(world, *members[i], shared, Flat::Add(slot, order.berth), path);
        }
        if (order.kind == Order::None)
        {
            move->Face(heading);
        }
    }
    mWalking = true;
}

/// Looks back to where it has fought.
void OrderQueue::GoToPost(World& world, Members members)
{
    const Flat::Vec way = Flat::Sub(Flat::Of(members[0]->GetPosition()), mPost);
    const Flat::Vec front = Flat::Of(members[0]->GetTransform().row[2]);
    Order order;
    order.place = mPost;
    order.front = Flat::Length(way) > PostLeash / 2 ? Flat::Normalised(way, front) : front;
    StartWalking(world, members, order);
}

void OrderQueue::Arrive(World& world, Members members)
{
    // Who is sent from one supply point to the next takes each of them, and fights for it.
    if (mOrders.size() > 1 && CanTakePoint(world, *members[0], Flat::Length(mOrders.front().berth)))
    {
        mOrders.front().kind = Order::AttackMove;
        return;
    }
    const Flat::Vec front = mOrders.front().front;
    for (Entity* member : members)
    {
        MoveExt* move = GetExtension<MoveExt>(*member);
        if (move && (front.x != 0 || front.y != 0))
        {
            move->Face(front);
        }
    }
    Finish(members);
}

void OrderQueue::Finish(Members members)
{
    mOrders.erase(mOrders.begin());
    mOutOfReach.clear();
    mWalking = false;
    if (mOrders.empty())
    {
        TakePost(members);
    }
}

/// In the middle of where the members stand now.
void OrderQueue::TakePost(Members members)
{
    mPost = {0, 0};
    for (const Entity* member : members)
    {
        mPost = Flat::Add(mPost, Flat::Scale(Flat::Of(member->GetPosition()), 1 / float(members.size())));
    }
    mWalking = true;
}

void OrderQueue::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(uint32_t(mOrders.size()));
    for (const Order& order : mOrders)
    {
        out.WriteU8(order.kind);
        out.WriteF32(order.place.x);
        out.WriteF32(order.place.y);
        out.WriteU32(order.target);
    }
    out.WriteBool(mRegroup);
    out.WriteBool(mWalking);
    out.WriteBool(mTold);
    out.WriteU32(mEnemy);
    out.WriteF32(mPost.x);
    out.WriteF32(mPost.y);
    out.WriteF32(mLeash);
    out.WriteU8(mStandstill);
    out.WriteU32(uint32_t(mOutOfReach.size()));
    out.WriteArray(mOutOfReach.data(), mOutOfReach.size());
    for (const Order& order : mOrders)
    {
        out.WriteF32(order.pace);
        for (const Flat::Vec& vector : {order.berth, order.front})
        {
            out.WriteF32(vector.x);
            out.WriteF32(vector.y);
        }
    }
    out.WriteU8(mSlotKind);
}

void OrderQueue::LoadState(ByteStreamAdapter& in, uint32_t version)
{
    mOrders.resize(in.ReadCount(13));
    for (Order& order : mOrders)
    {
        const uint8_t kind = in.ReadU8();
        order.place.x = in.ReadF32();
        order.place.y = in.ReadF32();
        order.target = in.ReadU32();
        if (kind == Order::None || kind >= Order::KindCount || !Flat::IsFinite(order.place))
        {
            throw Chunky::Exception("an order that does not exist", Chunky::Exception::BadData);
        }
        order.kind = Order::Kind(kind);
    }
    mRegroup = in.ReadBool();
    mWalking = in.ReadBool();
    mTold = in.ReadBool();
    mEnemy = in.ReadU32();
    mPost.x = in.ReadF32();
    mPost.y = in.ReadF32();
    mLeash = in.ReadF32();
    mStandstill = in.ReadU8();
    mOutOfReach.resize(in.ReadCount(4));
    in.ReadArray(mOutOfReach.data(), mOutOfReach.size());
    for (size_t i = 0; version > 1 && i < mOrders.size(); ++i)
    {
        Order& order = mOrders[i];
        order.pace = in.ReadF32();
        for (Flat::Vec* vector : {&order.berth, &order.front})
        {
            vector->x = in.ReadF32();
            vector->y = in.ReadF32();
        }
        if (!(order.pace >= 0) || !Flat::IsFinite(order.berth) || !Flat::IsFinite(order.front))
        {
            throw Chunky::Exception("an order that can't be followed", Chunky::Exception::BadData);
        }
    }
    mSlotKind = version > 2 ? in.ReadU8() : 0;
    mRegroup |= version < 4 && IsIdle(); // takes its post where it stands
}

void OrderQueue::AddToChecksum(std::vector<uint8_t>& bytes) const
{
    const Order order = mOrders.empty() ? Order{Order::None, mPost} : mOrders.front();
    const struct
    {
        uint32_t count, kind, target, enemy;
        float x, z;
    } state{uint32_t(mOrders.size()), order.kind, order.target, mEnemy, order.place.x, order.place.y};
    const auto* first = reinterpret_cast<const uint8_t*>(&state);
    bytes.insert(bytes.end(), first, first + sizeof state);
}
