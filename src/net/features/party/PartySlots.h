#pragma once

#include <cstdint>
#include <vector>

#include "net/features/PartyInterface.h"
#include "net/features/Seating.h"

/// What a host does to the seats of his party.
namespace Net
{

using PartySlots = std::vector<PartySlot>;
using PartySwapTable = SwapTable<PartySwapRequest>;

bool IsAvailableFor(const PartySlot& slot, UserId user);

/// In the team with the fewest players, if that has room. SlotInfo::NoIndex when no team has.
uint32_t ChooseSlot(const PartySlots& slots, UserId user);

/// Index, state, team and name stay.
void ClearSlot(PartySlot& slot);
/// Nothing happens for a seat that doesn't exist.
void SeatPlayer(PartySlots& slots, const PartySlotRequestInfo& request, PartySwapTable& swaps);
/// To MaxSeats at most.
void ResizeSlots(PartySlots& slots, uint32_t count);

/// In the first team that has so many empty seats. Seats without a team hold no group.
bool ReserveGroupSlots(PartySlots& slots, UserId leader, size_t count);
/// False when no seat is reserved for the leader.
bool SeatReservedPlayer(PartySlots& slots, PartySlotRequestInfo request, UserId leader,
                        PartySwapTable& swaps);
void ReleaseGroupSlots(PartySlots& slots, UserId leader);

}
