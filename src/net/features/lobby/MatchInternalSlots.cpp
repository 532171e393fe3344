/*
 * Keeps the seats in mMatch->slots in line with the players of mMatch->stations. UpdateSlotInfo is
 * the centre: it frees abandoned seats, lets PlacePlayer seat each player, makes room for the host
 * and kicks those left over. Players are put into seats by Assign, which first empties the seat
 * with ClearSlot. A swap between players is begun by StartSwap and carried out by ExecuteSwap
 * after the reply, while SwapSlots exchanges two seats without asking. Changes reach the other
 * stations only through Publish, which UpdateSlotInfo and ExecuteSwap leave to their callers.
 */
#include <algorithm>

#include "net/features/LeaderboardInterface.h"
#include "net/features/lobby/MatchInternal.h"

// Who sits where. Only the host decides that.

namespace Net
{

namespace
{
bool IsAssignableTo(const SlotInfo& slot, UserId user)
{
    // The user's own seat counts as free for him, so he can ask for it again to change his
    // preferences.
    return slot.IsAssignable() && (slot.user == UserId::None || slot.user == user);
}

/// Team, side and army belong to the seat and stay; so does a computer player's skill.
void ClearSlot(SlotInfo& slot)
{
    // Starts from a default slot and copies what stays. A field added to SlotInfo is therefore
    // cleared unless it is listed here.
    SlotInfo empty;
    empty.index = slot.index;
    empty.type = slot.type;
    empty.team = slot.team;
    empty.side = slot.side;
    empty.army = slot.army;
    empty.rankLevel = slot.type == SlotInfo::Type::Computer ? slot.rankLevel : 0;
    empty.rankMatchType = slot.rankMatchType;
    slot = std::move(empty);
}

void SetUnlessAny(SlotInfo& slot, uint8_t team, uint8_t side, uint8_t army)
{
    // Any leaves a value as it is: Any, 1, Any changes the side to 1 and nothing else.
    slot.team = team == SlotPreferences::Any ? slot.team : team;
    slot.side = side == SlotPreferences::Any ? slot.side : side;
    slot.army = army == SlotPreferences::Any ? slot.army : army;
}
}

/// In the team with the fewest players, if there is one.
SlotInfo* MatchInternal::FindFreeSlot(UserId user)
{
    std::vector<SlotInfo>& slots = mMatch->slots;
    // Each seat is weighed by the occupied seats of its team. With two taken in team 0 and one in
    // team 1, a seat of team 1 wins; on a tie the first seat does.
    const auto smallest = std::ranges::min_element(slots, {}, [&](const SlotInfo& slot) {
        return std::ranges::count_if(
            slots, [&](const SlotInfo& one) { return one.team == slot.team && one.IsOccupied(); });
    });
    auto found = std::ranges::find_if(slots, [&](const SlotInfo& slot) {
        return slot.team == smallest->team && IsAssignableTo(slot, user);
    });
    if (found == slots.end())
    {
        // The smallest team may have no seat to give, for instance because none of its seats is
        // assignable. Then the first free seat of any team will do.
        found = std::ranges::find_if(slots, [&](const SlotInfo& slot) { return IsAssignableTo(slot, user); });
    }
    return found == slots.end() ? nullptr : &*found;
}

void MatchInternal::UpdateSlotRank(SlotInfo& slot)
{
    UserStats stats;
    if (slot.user != UserId::None)
    {
        mLeaderboards.GetUserStats(slot.user, true, stats);
    }
    mSlotRank->UpdateSlotRank(slot, stats, slot.rankLevel, slot.rankMatchType);
}

/// `player`: null for a computer player, or for nobody.
void MatchInternal::Assign(SlotInfo& slot, PlayerInfo* player, const SlotPreferences& preferences)
{
    ClearSlot(slot);
    SetUnlessAny(slot, preferences.team, preferences.side, preferences.army);
    slot.customData = preferences.customData;
    if (player)
    {
        slot.user = player->user;
        slot.name = player->name;
        // The player must belong to a station of the match, as the result is not tested.
        slot.stationValue = mMatch->FindStationOf(player->user)->stationValue;
        player->requestedSlot = SlotInfo::NoIndex;
        // His open swap requests name the seat he had before and no longer hold.
        mMatch->swaps.RemoveSwapRequestsOfUser(player->user);
    }
    // Last, because the rank is worked out from the user now in the seat.
    UpdateSlotRank(slot);
}

void MatchInternal::PlacePlayer(PlayerInfo& player)
{
    SlotInfo* current = mMatch->FindSlot(player.user);
    SlotInfo* requested =
        player.requestedSlot < mMatch->slots.size() ? &mMatch->slots[player.requestedSlot] : nullptr;
    const bool moves = requested && IsAssignableTo(*requested, player.user);
    // Without a wish that can be met he stays, unless his seat has stopped being assignable.
    if (current && !moves && current->IsAssignable())
    {
        return;
    }
    if (current)
    {
        // Emptied before he sits down elsewhere, or he would hold two seats.
        ClearSlot(*current);
    }
    if (moves)
    {
        Assign(*requested, &player, player.preferences);
    }
    else if (SlotInfo* free = FindFreeSlot(player.user))
    {
        // Null stands for no former seat. If there is no free seat either, the player is left
        // standing, and UpdateSlotInfo deals with him.
        mMoveSlot->MoveSlot(nullptr, *free, player.preferences);
        Assign(*free, &player, player.preferences);
    }
}

/// The host can't be sent away: a computer player makes room for him, or else another human.
void MatchInternal::SeatHost()
{
    StationInfo* host = mMatch->FindStation(GetHostStationID());
    if (!host || host->players.empty() || mMatch->FindSlot(host->players.front().user))
    {
        return;
    }
    for (const SlotInfo::Type type : {SlotInfo::Type::Computer, SlotInfo::Type::Human})
    {
        if (const auto slot = std::ranges::find(mMatch->slots, type, &SlotInfo::type);
            slot != mMatch->slots.end())
        {
            PlayerInfo& player = host->players.front();
            slot->type = SlotInfo::Type::Human;
            mMoveSlot->MoveSlot(nullptr, *slot, player.preferences);
            // A human who sat here loses his seat and is kicked at the end of UpdateSlotInfo.
            Assign(*slot, &player, player.preferences);
            return;
        }
    }
}

void MatchInternal::UpdateSlotInfo()
{
    if (!HostsMatch())
    {
        return;
    }
    mMatch->NumberSlots();
    // First, so that the seats of those who have left are free for the others.
    for (SlotInfo& slot : mMatch->slots)
    {
        if (slot.user != UserId::None && !mMatch->FindPlayer(slot.user))
        {
            mMatch->swaps.RemoveSwapRequestsOfUser(slot.user);
            ClearSlot(slot);
        }
    }
    for (StationInfo& station : mMatch->stations)
    {
        for (PlayerInfo& player : station.players)
        {
            PlacePlayer(player);
            // A wish holds for one pass; a refused one isn't tried again when a seat becomes free
            // later.
            player.requestedSlot = SlotInfo::NoIndex;
        }
    }
    SeatHost();
    for (const StationInfo& station : mMatch->stations)
    {
        for (const PlayerInfo& player : station.players)
        {
            // Our own station is exempt, even if it has no seat.
            if (!mMatch->FindSlot(player.user) && station.id != GetLocalStationID())
            {
                dbTimeStampedTracefAux("Kicking player = %s - no available slots", player.name);
                mSession.KickOut(PeerId(station.id),
                                 {MatchCode::NoSlot, "MatchInternal::UpdateSlotInfo - No available slots"});
            }
        }
    }
}

void MatchInternal::SetMaxPlayers(uint32_t count)
{
    if (!HostsMatch())
    {
        return;
    }
    dbTimeStampedTracefAux("SetMaxPlayers - max players changed to %d", count);
    mMatch->maxPlayers = count;
    // Going from 8 to 6 drops seats 6 and 7. UpdateSlotInfo then looks for other seats for their
    // players. Pointers into the list don't survive this.
    mMatch->slots.resize(count);
    UpdateSlotInfo();
    Publish();
}

SlotInfo::Type MatchInternal::SetSlot(uint32_t index, SlotInfo::Type type, uint8_t team, uint8_t side,
                                      uint8_t army, uint8_t rankLevel, const ByteVector* customData)
{
    if (!mMatch || index >= mMatch->slots.size())
    {
        return SlotInfo::Type::Closed;
    }
    SlotInfo& slot = mMatch->slots[index];
    if (!IsHost())
    {
        return slot.type;
    }
    // A copy, to ask whether the new type would take a human without touching the seat.
    SlotInfo wanted = slot;
    wanted.type = type;
    const auto humanCapable = std::ranges::count_if(mMatch->slots, &SlotInfo::IsHumanCapable);
    if (!wanted.IsHumanCapable() && humanCapable == 0)
    {
        return slot.type = SlotInfo::Type::Human;
    }
    // The last seat open to humans keeps its type, and the other arguments are dropped with the
    // request. The return value tells the caller what type is in force.
    if (!wanted.IsHumanCapable() && humanCapable == 1 && slot.IsHumanCapable())
    {
        return slot.type;
    }
    slot.type = type;
    slot.rankLevel = rankLevel;
    SetUnlessAny(slot, team, side, army);
    UpdateSlotRank(slot);
    if (customData)
    {
        slot.customData = *customData;
    }
    UpdateSlotInfo();
    Publish();
    return type;
}

// Swaps

bool MatchInternal::SwapSlots(uint32_t a, uint32_t b)
{
    if (!HostsMatch() || std::max(a, b) >= mMatch->slots.size() || !mMatch->FindStation(GetLocalStationID()))
    {
        return false;
    }
    // Copies, because the first move overwrites seat b, whose former content the second one needs.
    const SlotInfo first = mMatch->slots[a], second = mMatch->slots[b];
    const auto move = [this](const SlotInfo& from, const SlotInfo& to, SlotInfo& seat) {
        PlayerInfo* player = mMatch->FindPlayer(from.user);
        SlotPreferences preferences = player ? player->preferences : SlotPreferences();
        mMoveSlot->MoveSlot(&from, to, preferences);
        // Set before Assign, since ClearSlot keeps the skill only in a seat of type Computer.
        seat.type = from.type;
        seat.rankLevel = from.rankLevel; // a computer player takes its skill along
        Assign(seat, player, preferences);
    };
    move(first, second, mMatch->slots[b]);
    move(second, first, mMatch->slots[a]);
    UpdateSlotInfo();
    Publish();
    return true;
}

void MatchInternal::StartSwap(const SlotInfo& source, const SlotInfo& target,
                              const SlotPreferences& preferences)
{
    const SwapRequest request{++mLastSwapId, source.index, source.user, source.name,
                              preferences,   target.index, target.user, target.name};
    dbTimeStampedTracefAux("Sending swap request to %s on behalf of %s.", target.name, source.name);
    const StationInfo* station = mMatch->FindStationOf(target.user);
    // Recorded before it is sent: if the target sits at the host, SendToStation handles the
    // request at once, and a reply given there must already find it.
    if (station && mMatch->swaps.AddSwapRequest(request))
    {
        SendToStation(station->id, MatchMessage::Make(MatchMessage::Kind::Swap, request));
    }
}

bool MatchInternal::ExecuteSwap(const SwapRequest& request, const SlotPreferences& replierPreferences)
{
    std::vector<SlotInfo>& slots = mMatch->slots;
    // Checked again because seats may have changed between question and reply.
    if (!CanSwap(slots, request))
    {
        return false;
    }
    // `request` must not be the one stored in mMatch->swaps, as Assign removes the requests of the
    // player it seats.
    Assign(slots[request.sourceSlot], mMatch->FindPlayer(request.targetUser), replierPreferences);
    Assign(slots[request.targetSlot], mMatch->FindPlayer(request.sourceUser), request.preferences);
    return true;
}

}
