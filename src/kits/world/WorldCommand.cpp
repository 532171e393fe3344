#include "kits/world/WorldCommand.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <memory>
#include <set>

#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/GroupOrders.h"
#include "kits/world/World.h"

namespace
{
constexpr uint32_t MaxDataLength = 32767;

constexpr uint8_t StandardData = 1;

/// Reads the custom data of a command. Only a command that holds exactly what was asked for is good.
class DataReader
{
public:
    explicit DataReader(const WorldCommand& command) : mData(command.GetCustomData())
    {
        mGood = command.GetCustomDataType() == StandardData;
    }

    uint32_t U8() { return Take(1); }
    uint32_t U32() { return Take(4); }
    float F32() { return std::bit_cast<float>(Take(4)); }
    Flat::Vec Place()
    {
        const float x = F32(), z = F32();
        mGood = mGood && std::isfinite(x) && std::isfinite(z);
        return {x, z};
    }
    bool IsGood() const { return mGood && mAt == mData.size(); }

private:
    uint32_t Take(size_t size)
    {
        mGood = mGood && mData.size() - mAt >= size;
        uint32_t value = 0;
        for (size_t i = 0; mGood && i < size; ++i)
        {
            value |= uint32_t(mData[mAt++]) << (8 * i);
        }
        return value;
    }

    const std::vector<uint8_t>& mData;
    size_t mAt = 0;
    bool mGood;
};

Player* GetOwner(WorldCommandReceiver* receiver)
{
    switch (receiver->GetReceiverKind())
    {
    case WorldCommandReceiver::PlayerKind:
        return static_cast<Player*>(receiver);
    case WorldCommandReceiver::EntityKind:
        return static_cast<Entity*>(receiver)->GetOwner();
    case WorldCommandReceiver::SquadKind:
        return static_cast<Squad*>(receiver)->GetOwner();
    default:
        return nullptr;
    }
}

/// Players give orders only to what is theirs.
bool IsAllowed(const WorldCommand& command)
{
    if (command.IsTrusted())
    {
        return true;
    }
    if (!command.GetSender() || command.GetSender()->IsPlayerDead())
    {
        return false;
    }
    for (uint32_t i = 0; i < command.GetReceiverCount(); ++i)
    {
        if (!command.GetReceiver(i) || GetOwner(command.GetReceiver(i)) != command.GetSender())
        {
            return false;
        }
    }
    return true;
}

/// Who follows the orders of a receiver: a squad, a member's squad, or an entity without one.
std::optional<OrderedGroup> GetGroup(WorldCommandReceiver* receiver)
{
    switch (receiver->GetReceiverKind())
    {
    case WorldCommandReceiver::SquadKind:
        return OrderedGroup::Of(*static_cast<Squad*>(receiver));
    case WorldCommandReceiver::EntityKind:
        return OrderedGroup::Of(*static_cast<Entity*>(receiver));
    default:
        return {};
    }
}

/// Each group once, whichever of its members are named.
std::vector<OrderedGroup> GetGroups(const WorldCommand& command)
{
    std::vector<OrderedGroup> groups;
    for (uint32_t i = 0; i < command.GetReceiverCount(); ++i)
    {
        const std::optional<OrderedGroup> group = GetGroup(command.GetReceiver(i));
        if (group && std::ranges::find(groups, group->orders, &OrderedGroup::orders) == groups.end())
        {
            groups.push_back(*group);
        }
    }
    return groups;
}

void GoThere(World& world, const WorldCommand& command, Order::Kind kind)
{
    DataReader data(command);
    const Flat::Vec place = data.Place();
    if (!data.IsGood() || !IsAllowed(command))
    {
        return;
    }
    SendTogether(world, GetGroups(command), kind, place, command.GetFlag());
}

void Stop(World&, const WorldCommand& command)
{
    if (!IsAllowed(command) || !command.GetCustomData().empty())
    {
        return;
    }
    for (const OrderedGroup& group : GetGroups(command))
    {
        group.orders->Stop();
    }
}

void Attack(World& world, const WorldCommand& command)
{
    DataReader data(command);
    const Entity* target = world.FindEntity(data.U32());
    if (!data.IsGood() || !IsAllowed(command) || !target || !target->IsAlive() || target->GetMaxHealth() <= 0)
    {
        return;
    }
    if (command.GetSender() && !world.MayAttack(command.GetSender(), *target))
    {
        return;
    }
    for (const OrderedGroup& group : GetGroups(command))
    {
        group.orders->Give({Order::Attack, Flat::Of(target->GetPosition()), target->GetID()},
                           command.GetFlag());
    }
}

template<class F> void ForEachProducer(const WorldCommand& command, F&& f)
{
    for (uint32_t i = 0; i < command.GetReceiverCount(); ++i)
    {
        WorldCommandReceiver* receiver = command.GetReceiver(i);
        if (receiver->GetReceiverKind() != WorldCommandReceiver::EntityKind)
        {
            continue;
        }
        Entity* entity = static_cast<Entity*>(receiver);
        ProducerExt* producer = entity->IsAlive() && entity->GetController()
                                    ? entity->GetController()->Get<ProducerExt>()
                                    : nullptr;
        if (producer)
        {
            f(*entity, *producer);
        }
    }
}

void Produce(World&, const WorldCommand& command)
{
    DataReader data(command);
    const uint32_t index = data.U8();
    if (data.IsGood() && IsAllowed(command))
    {
        ForEachProducer(command, [&](Entity& self, ProducerExt& producer) { producer.Produce(self, index); });
    }
}

void CancelProduction(World&, const WorldCommand& command)
{
    DataReader data(command);
    const uint32_t place = data.U8();
    if (data.IsGood() && IsAllowed(command))
    {
        ForEachProducer(command, [&](Entity& self, ProducerExt& producer) { producer.Cancel(self, place); });
    }
}

void SetRallyPoint(World&, const WorldCommand& command)
{
    DataReader data(command);
    const Flat::Vec place = data.Place();
    if (data.IsGood() && IsAllowed(command))
    {
        ForEachProducer(command, [&](Entity&, ProducerExt& producer) { producer.SetRallyPoint(place); });
    }
}

void Surrender(World&, const WorldCommand& command)
{
    if (command.GetSender() && IsAllowed(command) && command.GetCustomData().empty())
    {
        command.GetSender()->Kill(uint32_t(PlayerResult::Killed));
    }
}

/// An order to the same receivers takes the place of one that is still waiting to be sent.
bool ReplacesOrder(const WorldCommand& queued, const WorldCommand& next)
{
    if (next.GetFlag() || queued.GetSender() != next.GetSender() ||
        queued.GetReceiverCount() != next.GetReceiverCount())
    {
        return false;
    }
    for (uint32_t i = 0; i < next.GetReceiverCount(); ++i)
    {
        if (queued.GetReceiver(i) != next.GetReceiver(i))
        {
            return false;
        }
    }
    return true;
}
}

WorldCommandReceiver::~WorldCommandReceiver() = default;

WorldCommand::WorldCommand(uint32_t type, bool flag, Player* sender,
                           std::vector<WorldCommandReceiver*> receivers)
    : mType(uint8_t(type)), mFlag(flag), mSender(sender), mReceivers(std::move(receivers))
{}

WorldCommandReceiver* WorldCommand::GetReceiver(uint32_t index) const
{
    return index < mReceivers.size() ? mReceivers[index] : nullptr;
}

bool WorldCommand::SetCustomDataRaw(uint8_t type, const void* data, uint32_t length)
{
    if (type == NoData || length > MaxDataLength || (length && !data))
    {
        return false;
    }
    const auto* bytes = static_cast<const uint8_t*>(data);
    mDataType = type;
    mData.assign(bytes, bytes + length);
    return true;
}

void WorldCommandManager::Register(uint8_t type, const char* name, Handler handler, Supersede supersede)
{
    mTypes[type] = {name, std::move(handler), std::move(supersede)};
}

WorldCommandReceiver* WorldCommandManager::GetReceiverFromID(uint32_t kind, uint32_t id)
{
    switch (kind)
    {
    case WorldCommandReceiver::PlayerKind:
        return mWorld.GetPlayerManager().GetPlayerFromID(id);
    case WorldCommandReceiver::EntityKind:
        return mWorld.FindEntity(id);
    case WorldCommandReceiver::SquadKind:
        return mWorld.FindSquad(id);
    case WorldCommandReceiver::WorldKind:
        return id == 0 ? &mWorld : nullptr;
    default:
        return nullptr;
    }
}

void WorldCommandManager::NotifyCommandCancel(const WorldCommand& command)
{
    const CancelListener listener = mOnCancel; // may replace itself
    if (listener)
    {
        listener(command);
    }
}

// The commands of the kit ---------------------------------------------------------------------------------

void RegisterStandardCommands(WorldCommandManager& manager)
{
    const auto add = [&](StandardCommand type, const char* name, WorldCommandManager::Handler handler) {
        manager.Register(uint8_t(type), name, std::move(handler));
    };
    // What its receivers do from now on, so that it replaces what they were told before.
    const auto orders = std::make_shared<std::set<uint32_t>>();
    const auto addOrder = [&](StandardCommand type, const char* name, WorldCommandManager::Handler handler) {
        orders->insert(uint32_t(type));
        manager.Register(uint8_t(type), name, std::move(handler),
                         [orders](const WorldCommand& queued, const WorldCommand& next) {
                             return orders->contains(queued.GetType()) && ReplacesOrder(queued, next);
                         });
    };
    addOrder(StandardCommand::Move, "move",
             [](World& w, const WorldCommand& c) { GoThere(w, c, Order::Move); });
    addOrder(StandardCommand::Stop, "stop", Stop);
    addOrder(StandardCommand::Attack, "attack", Attack);
    addOrder(StandardCommand::AttackMove, "attack-move",
             [](World& w, const WorldCommand& c) { GoThere(w, c, Order::AttackMove); });
    add(StandardCommand::Produce, "produce", Produce);
    add(StandardCommand::CancelProduction, "cancel production", CancelProduction);
    add(StandardCommand::RallyPoint, "rally point", SetRallyPoint);
    add(StandardCommand::Surrender, "surrender", Surrender);
}
