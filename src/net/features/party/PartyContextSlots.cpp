/*
 * Keeps the party's slots in agreement with its stations, on the host. Whatever changes a station
 * or the slots does so first and then calls UpdateSlotInfo, which empties the seats of absent
 * users, grants a request, seats the rest and kicks those for whom nothing is left. Its callers
 * raise the change number afterwards. A wish for a seat that another user holds takes a longer
 * way: StartSwap stores and sends a request, and the seats change only when the other user's
 * acceptance comes back.
 */
#include <algorithm>

#include "net/features/IdText.h"
#include "net/features/party/PartyContext.h"

// Who sits where. Only the host decides that.

namespace Net
{

void PartyContext::Seat(const PartyPlayer& player, uint32_t slot)
{
    SeatPlayer(mParty->description.slots, {player.user, player.name, slot, SlotPreferences::Any, {}},
               mParty->swaps);
}

// The order of the steps matters. Seats of absent users are freed before the request is looked at,
// the request is granted before the others are placed, and the host gets his seat before anybody
// is kicked.
void PartyContext::UpdateSlotInfo(const PartySlotRequestInfo* request)
{
    if (!HostsParty())
    {
        return;
    }
    PartySlots& slots = mParty->description.slots;
    NumberSeats(slots);
    for (PartySlot& slot : slots)
    {
        if (!FindPlayer(slot.user)) // empty seats too: reservations end here
        {
            // Swap requests go first, while the slot still names its user.
            mParty->swaps.RemoveSwapRequestsOfUser(slot.user);
            ClearSlot(slot);
        }
    }
    // A request for a missing or unavailable slot is passed over here, and the user's present seat
    // isn't cleared for it.
    if (request && request->slot < slots.size() && IsAvailableFor(slots[request->slot], request->user))
    {
        if (PartySlot* current = FindUserIn(slots, request->user))
        {
            // Otherwise he would sit twice. A user in slot 0 who asks for an available slot 3 has
            // 0 cleared here and then gets 3.
            ClearSlot(*current);
        }
        SeatPlayer(slots, *request, mParty->swaps);
    }
    for (const PartyStation& station : mParty->stations)
    {
        for (const PartyPlayer& player : station.players)
        {
            PartySlot* current = FindUserIn(slots, player.user);
            // A seat that is no longer assignable doesn't count, so its user gives it up and looks
            // for another.
            if (current && current->IsAssignable())
            {
                continue;
            }
            if (current)
            {
                ClearSlot(*current);
            }
            // ChooseSlot gives NoIndex if it finds nothing. SeatHost and KickSeatless deal with
            // those who have no seat after this loop.
            Seat(player, ChooseSlot(slots, player.user));
        }
    }
    SeatHost();
    KickSeatless();
}

/// The host can't be sent away: a computer player makes room for him, or else another human.
void PartyContext::SeatHost()
{
    PartySlots& slots = mParty->description.slots;
    const PartyStation* host = FindStation(GetHostStationID());
    if (!host || host->players.empty() || FindUserIn(slots, host->players.front().user))
    {
        return;
    }
    // The computer slots are all tried before a human one, so a person is displaced only if there
    // is no computer player.
    for (const SlotInfo::Type state : {SlotInfo::Type::Computer, SlotInfo::Type::Human})
    {
        if (const auto slot = std::ranges::find(slots, state, &PartySlot::state); slot != slots.end())
        {
            // A human who sat here loses his seat, which is why KickSeatless has to run after
            // this.
            slot->state = SlotInfo::Type::Human;
            ClearSlot(*slot);
            Seat(host->players.front(), slot->index);
            return;
        }
    }
}

void PartyContext::KickSeatless()
{
    for (const PartyStation& station : mParty->stations)
    {
        for (const PartyPlayer& player : station.players)
        {
            // The local station is spared, as it can't be sent away. The loop doesn't change the
            // list; a kicked station leaves it through RemoveStation.
            if (!FindUserIn(mParty->description.slots, player.user) && station.id != GetLocalStationID())
            {
                dbTimeStampedTracefAux("Kicking player = %s - no available slots", player.name);
                mSession.KickOut(PeerId(station.id),
                                 {MatchCode::NoSlot, "MatchInternal::UpdateSlotInfo - No available slots"});
            }
        }
    }
}

void PartyContext::SetMaxPlayers(uint32_t count)
{
    if (!HostsParty())
    {
        return;
    }
    dbTimeStampedTracefAux("SetMaxPlayers - max players changed to %d", count);
    mParty->description.maxPlayers = count;
    // Must come before UpdateSlotInfo, which looks for seats for those who lost theirs. If 6
    // stations with one player each face 4 assignable slots, two get kicked, and the local one
    // isn't among them.
    ResizeSlots(mParty->description.slots, count);
    UpdateSlotInfo();
    BumpChangeNumber();
}

// The answer is a state even on refusal: Closed without a party or for an index past the end, and
// the present state if we aren't the host.
SlotInfo::Type PartyContext::SetSlotState(uint32_t index, SlotInfo::Type state, uint8_t team,
                                          const ByteVector* customData)
{
    if (!mParty || index >= mParty->description.slots.size())
    {
        return SlotInfo::Type::Closed;
    }
    PartySlot& slot = mParty->description.slots[index];
    if (!IsHost())
    {
        return slot.state;
    }
    PartySlot wanted;
    // A scratch slot, made only to ask IsPlayable about the wished state.
    wanted.state = state;
    const auto playable = std::ranges::count_if(mParty->description.slots, &PartySlot::IsPlayable);
    // With no playable slot at all, a wish for another unplayable state turns this slot into a
    // Human one instead.
    if (!wanted.IsPlayable() && playable == 0)
    {
        return slot.state = SlotInfo::Type::Human;
    }
    // The last playable slot can't be given up. If only slot 2 of 4 is playable, closing 2 is
    // refused, while closing 0 passes because 0 isn't playable anyway.
    if (!wanted.IsPlayable() && playable == 1 && slot.IsPlayable())
    {
        return slot.state;
    }
    slot.state = state;
    // Any keeps the team that the slot has.
    slot.team = team == SlotPreferences::Any ? slot.team : team;
    if (customData)
    {
        slot.customData = *customData;
    }
    UpdateSlotInfo();
    BumpChangeNumber();
    return state;
}

void PartyContext::On(StationId sender, PartySlotRequestInfo request)
{
    // The lines below use mParty and the result of FindPlayer untested, so SpeaksFor must hold
    // back requests that lack either.
    if (!SpeaksFor(sender, request.user))
    {
        return;
    }
    PartySlots& slots = mParty->description.slots;
    const PartySlot* current = FindUserIn(slots, request.user);
    const PartySlot* target = request.slot < slots.size() ? &slots[request.slot] : nullptr;
    // The wanted seat belongs to another user, so nobody moves yet; he is asked first.
    if (current && target && current->IsAssignable() && target->IsAssignable() &&
        target->user != UserId::None && target->user != request.user)
    {
        StartSwap(*current, *target);
        return;
    }
    request.name = FindPlayer(request.user)->name; // requests come without one
    UpdateSlotInfo(&request);
    // Raised even if no seat changed, which OnHostMigration relies on when it asks for NoIndex.
    BumpChangeNumber();
}

// Swaps

void PartyContext::StartSwap(const PartySlot& source, const PartySlot& target)
{
    dbTimeStampedTracefAux("Sending swap request to %s on behalf of %s.",
                           FormatIDAndName(target.user, target.name),
                           FormatIDAndName(source.user, source.name));
    // Notes where both users sit now. PerformSwap gives this to CanSwap together with the slots of
    // that later moment.
    const PartySwapRequest request{++mLastSwapId, source.index, source.user, source.name,
                                   target.index,  target.user,  target.name};
    const PartyStation* station = FindStationOf(target.user);
    // Stored before it is sent, since the reply is matched to it by id. If it can't be stored,
    // nothing is sent.
    if (station && mParty->swaps.AddSwapRequest(request))
    {
        SendToStation(station->id, Make(PartyMessage::PMT_PlayerSlotRequest, mKey, request));
    }
}

void PartyContext::On(StationId sender, const PartyMessage::SwapReplyToHost& reply)
{
    dbTimeStampedTracefAux("OnPMT_PlayerSwapSlotReply_To_Host: got reply of %u to request %u", reply.reply,
                           reply.id);
    const PartySwapRequest* pending = mParty->swaps.FindSwapRequest(reply.id);
    if (!pending)
    {
        dbTimeStampedTracefAux("OnPMT_PlayerSwapSlotReply_To_Host: no such request %u", reply.id);
        return;
    }
    if (!SpeaksFor(sender, pending->targetUser))
    {
        return;
    }
    // Copies the request, because pending points into swaps, which changes below.
    PartyMessage::SwapReplyToPlayer told{reply, *pending};
    const bool isAccepted = reply.reply == SwapReply::Accept;
    dbTimeStampedTracefAux("OnPMT_PlayerSwapSlotReply_To_Host: %s request %u",
                           isAccepted ? "accepted" : "rejected", reply.id);
    if (!isAccepted)
    {
        mParty->swaps.RemoveSwapRequest(reply.id);
    }
    else if (PerformSwap(told.request))
    {
        BumpChangeNumber();
    }
    else
    {
        // The other user agreed, but the swap is no longer possible, so the asker is told no.
        told.answer.reply = SwapReply::Decline;
    }
    if (const PartyStation* asker = FindStationOf(told.request.sourceUser))
    {
        SendToStation(asker->id, Make(PartyMessage::PMT_PlayerSwapSlotReply_To_Player, mKey, told));
    }
    else
    {
        dbTimeStampedTracefAux("OnPMT_PlayerSwapSlotReply_To_Host: target userID is unknown");
    }
}

// Checks everything before the first seat is cleared, so a failed swap leaves the slots as they
// were. Both seats are emptied before either is filled: with the source in 1 and the target in 4,
// both are cleared, then the source gets 4 and the target gets 1.
bool PartyContext::PerformSwap(const PartySwapRequest& request)
{
    PartySlots& slots = mParty->description.slots;
    const PartyPlayer *source = FindPlayer(request.sourceUser), *target = FindPlayer(request.targetUser);
    if (!CanSwap(slots, request) || !source || !target)
    {
        return false;
    }
    ClearSlot(slots[request.sourceSlot]);
    ClearSlot(slots[request.targetSlot]);
    Seat(*source, request.targetSlot);
    Seat(*target, request.sourceSlot);
    return true;
}

}
