#include "mods/halvorn/PlayerOrders.h"

#include "kits/vault/ByteStream.h"
#include "kits/world/Flat.h"
#include "kits/world/GroupOrders.h"
#include "kits/world/Player.h"
#include "kits/world/Squad.h"
#include "mods/halvorn/Outlook.h"

namespace Halvorn
{
namespace
{
constexpr uint8_t DataType = 1; // of all standard commands

/// Long lists can't be sent at once.
constexpr size_t MaxReceivers = 100;

std::vector<uint8_t> Write(Math::Vector2f place)
{
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    ByteStreamAdapter out(stream);
    out.WriteF32(place.x);
    out.WriteF32(place.y);
    return bytes;
}

std::vector<uint8_t> Write(uint32_t id)
{
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    ByteStreamAdapter(stream).WriteU32(id);
    return bytes;
}

std::vector<WorldCommandReceiver*> GetReceivers(const std::vector<Squad*>& squads)
{
    return {squads.begin(), squads.end()};
}
}

void PlayerOrders::Send(StandardCommand type, std::vector<WorldCommandReceiver*> receivers,
                        const std::vector<uint8_t>& data, bool append)
{
    for (size_t first = 0; first < receivers.size(); first += MaxReceivers)
    {
        const auto begin = receivers.begin() + long(first);
        const auto end = receivers.begin() + long(std::min(first + MaxReceivers, receivers.size()));
        auto* command = new WorldCommand(uint32_t(type), append, &mPlayer, {begin, end});
        if (!data.empty())
        {
            command->SetCustomDataRaw(DataType, data.data(), uint32_t(data.size()));
        }
        mCommands.QueueCommand(command);
    }
}

/// The simulation lets the squads of one command stop side by side. Those of the next one stop behind them.
void PlayerOrders::SendToPlace(StandardCommand type, std::vector<Squad*> squads, Math::Vector2f place,
                               bool append)
{
    if (squads.size() > MaxReceivers)
    {
        std::ranges::stable_sort(squads, std::less(), [place](const Squad* squad) {
            return Flat::Distance(PlaceOf(squad), place);
        });
    }
    for (size_t first = 0; first < squads.size(); first += MaxReceivers)
    {
        const auto begin = squads.begin() + long(first);
        const auto end = squads.begin() + long(std::min(first + MaxReceivers, squads.size()));
        Send(type, {begin, end}, Write(place), append);
        if (end != squads.end())
        {
            const Flat::Vec back = Flat::Normalised(Flat::Sub(PlaceOf(*end), place), {0, -1});
            place = Flat::Add(place, Flat::Scale(back, GetDepthOfRows(MaxReceivers)));
        }
    }
}

void PlayerOrders::Move(const std::vector<Squad*>& squads, Math::Vector2f place, bool append)
{
    SendToPlace(StandardCommand::Move, squads, place, append);
}

void PlayerOrders::AttackMove(const std::vector<Squad*>& squads, Math::Vector2f place, bool append)
{
    SendToPlace(StandardCommand::AttackMove, squads, place, append);
}

void PlayerOrders::Attack(const std::vector<Squad*>& squads, const Entity& target, bool append)
{
    Send(StandardCommand::Attack, GetReceivers(squads), Write(target.GetID()), append);
}

void PlayerOrders::Stop(const std::vector<Squad*>& squads)
{
    Send(StandardCommand::Stop, GetReceivers(squads), {}, false);
}

void PlayerOrders::Produce(Entity& building, uint8_t index)
{
    Send(StandardCommand::Produce, {&building}, {index}, false);
}

void PlayerOrders::CancelProduction(Entity& building, uint8_t place)
{
    Send(StandardCommand::CancelProduction, {&building}, {place}, false);
}

void PlayerOrders::SetRallyPoint(Entity& building, Math::Vector2f place)
{
    Send(StandardCommand::RallyPoint, {&building}, Write(place), false);
}
}
