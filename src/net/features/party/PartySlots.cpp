#include "net/features/party/PartySlots.h"

#include <algorithm>

namespace Net
{

namespace
{

struct TeamCount
{
    uint8_t team;
    size_t count;
};

/// The teams in the order of their first seats, each with the number of its seats that pass the test.
std::vector<TeamCount> CountByTeam(const PartySlots& slots, bool (*test)(const PartySlot&))
{
    std::vector<TeamCount> teams;
    for (const PartySlot& slot : slots)
    {
        const auto found = std::ranges::find(teams, slot.team, &TeamCount::team);
        (found == teams.end() ? teams.emplace_back(slot.team, 0) : *found).count += test(slot);
    }
    return teams;
}

bool IsTakenSlot(const PartySlot& slot)
{
    return slot.user != UserId::None || slot.state == SlotInfo::Type::Computer;
}

bool IsEmptySlot(const PartySlot& slot)
{
    return slot.state == SlotInfo::Type::Human && slot.user == UserId::None &&
           slot.reservedFor == UserId::None;
}

}

bool IsAvailableFor(const PartySlot& slot, UserId user)
{
    return slot.IsAssignable() && (slot.user == UserId::None || slot.user == user);
}

uint32_t ChooseSlot(const PartySlots& slots, UserId user)
{
    TeamCount pick{SlotPreferences::Any, 0};
    for (const TeamCount& team : CountByTeam(slots, IsTakenSlot))
    {
        if (team.count < pick.count || pick.team == SlotPreferences::Any)
        {
            pick = team;
        }
    }
    auto found = std::ranges::find_if(
        slots, [&](const PartySlot& slot) { return slot.team == pick.team && IsAvailableFor(slot, user); });
    if (found == slots.end())
    {
        found =
            std::ranges::find_if(slots, [&](const PartySlot& slot) { return IsAvailableFor(slot, user); });
    }
    return found == slots.end() ? SlotInfo::NoIndex : uint32_t(found - slots.begin());
}

void ClearSlot(PartySlot& slot)
{
    PartySlot empty;
    empty.index = slot.index;
    empty.state = slot.state;
    empty.team = slot.team;
    empty.name = std::move(slot.name);
    slot = std::move(empty);
}

void SeatPlayer(PartySlots& slots, const PartySlotRequestInfo& request, PartySwapTable& swaps)
{
    if (request.slot >= slots.size())
    {
        return;
    }
    PartySlot& slot = slots[request.slot];
    slot.user = request.user;
    slot.name = request.name;
    slot.customData = request.customData;
    slot.team = request.team == SlotPreferences::Any ? slot.team : request.team;
    slot.isMarked = slot.isFlagged = false;
    swaps.RemoveSwapRequestsOfUser(request.user);
}

void ResizeSlots(PartySlots& slots, uint32_t count)
{
    slots.resize(std::min<size_t>(count, MaxSeats));
    NumberSeats(slots);
}

bool ReserveGroupSlots(PartySlots& slots, UserId leader, size_t count)
{
    const std::vector<TeamCount> teams = CountByTeam(slots, IsEmptySlot);
    const auto roomy =
        std::ranges::find_if(teams, [&](const TeamCount& team) { return team.count >= count; });
    if (roomy == teams.end() || roomy->team == SlotPreferences::Any)
    {
        return false;
    }
    for (PartySlot& slot : slots)
    {
        if (count > 0 && slot.team == roomy->team && IsEmptySlot(slot))
        {
            slot.reservedFor = leader;
            --count;
        }
    }
    return true;
}

bool SeatReservedPlayer(PartySlots& slots, PartySlotRequestInfo request, UserId leader, PartySwapTable& swaps)
{
    const auto reserved = std::ranges::find(slots, leader, &PartySlot::reservedFor);
    if (reserved == slots.end())
    {
        return false;
    }
    request.slot = uint32_t(reserved - slots.begin());
    reserved->reservedFor = UserId::None;
    SeatPlayer(slots, request, swaps);
    return true;
}

void ReleaseGroupSlots(PartySlots& slots, UserId leader)
{
    for (PartySlot& slot : slots)
    {
        if (slot.reservedFor == leader)
        {
            slot.reservedFor = UserId::None;
        }
    }
}

}
