#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "net/core/Clock.h"
#include "net/features/IdText.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/online/Requests.h"

// The game that the service has formed: from its order to host or join until everybody is ready.

namespace Net
{

MatchInfo AutomatchInternal::DescribeGame()
{
    MatchInfo game;
    game.service = AdvertisementInfo::Service::Online;
    game.name = u"AUTOMATCH";
    game.hasPassword = true;
    if (!Plat::Options::Get("automatchpassword", game.password))
    {
        game.password = u"@$QWMRTK47pazo";
    }
    return game;
}

// Orders

void AutomatchInternal::OnHostAutomatch(const Order& order, const std::u16string& map)
{
    mSearch.settings.team = order.team;
    mSearch.settings.side = order.side;
    mSearch.settings.army = order.army;
    dbTimeStampedTracefAux("AutomatchInternal - Server told us to host mid=%s, uid=%s - message %s",
                           FormatID(order.matchId), FormatID(order.host), map);
    mOrder = {order, map, {}};
    FollowOrder();
}

void AutomatchInternal::OnJoinAutomatch(const Order& order, const std::string& hostUrl)
{
    mOrder = {order, std::nullopt, hostUrl};
    FollowOrder();
}

void AutomatchInternal::FollowOrder()
{
    WaitingOrder waiting = *std::exchange(mOrder, std::nullopt);
    if (!(waiting.map ? Host(waiting.order, *waiting.map) : Join(waiting.order, waiting.hostUrl)))
    {
        mOrder = std::move(waiting);
    }
}

bool AutomatchInternal::Host(const Order& order, const std::u16string& map)
{
    if (mSearch.id == NoId)
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnHostAutomatch - automatcher is no longer active - ignoring");
        return !mSearch.isPolling; // otherwise the order has overtaken the search's id
    }
    if (order.matchId != mSearch.id)
    {
        dbTimeStampedTracefAux("AutomatchInternal - told we're mid=%s, but we're really mid=%s",
                               FormatID(order.matchId), FormatID(mSearch.id));
        return true;
    }
    if (mLobby.IsJoining() || mLobby.IsDisconnecting())
    {
        dbTimeStampedTracefAux("AutomatchInternal::OnHostAutomatch - %s, ignoring",
                               mLobby.IsJoining() ? "connect is already in progress"
                                                  : "in the middle of a disconnect");
        return false;
    }
    if (mLobby.IsConnected() && !mLobby.IsHost())
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal - already in a game (mid=%s) but not the host, shutting down",
            FormatID(GetLobbyMatchID()));
        mLobby.Disconnect();
        return false;
    }
    if (!mSearch.isPolling)
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnHostAutomatch - we're not polling at the moment, ignoring");
        return true;
    }
    if (IsBusy(true))
    {
        dbTimeStampedTracefAux("AutomatchInternal::OnHostAutomatch - automatcher is busy, ignoring");
        return false;
    }
    dbTimeStampedTracefAux("AutomatchInternal::OnHostAutomatch - host request validated, attempting");
    mEntry = Entry::Wanted;
    mAdvertisements.HostAutomatchGame(mSearch.id, mSearch.settings.matchType, map, CountSeats(),
                                      mSearch.settings.key, DescribeGame().password);
    return true;
}

bool AutomatchInternal::Join(const Order& order, const std::string& hostUrl)
{
    const auto trace = [](const char* text) {
        dbTimeStampedTracefAux("AutomatchInternal - OnJoinAutomatch - %s", text);
    };
    if (!mSearch.isPolling)
    {
        trace("we're not polling at the moment, ignoring");
        return true;
    }
    if (mLobby.IsJoining() || mLobby.IsDisconnecting())
    {
        trace(mLobby.IsJoining() ? "connect is in progress, ignoring"
                                 : "disconnect is in progress, ignoring");
        return false;
    }
    AutomatchPartySettings& settings = mSearch.settings;
    settings.team = order.team == SlotPreferences::Any ? settings.team : order.team;
    settings.side = order.side == SlotPreferences::Any ? settings.side : order.side;
    settings.army = order.army == SlotPreferences::Any ? settings.army : order.army;
    if (IsBusy(true))
    {
        trace("automatcher is busy, ignoring");
        return false;
    }
    dbTimeStampedTracefAux(
        "AutomatchInternal - OnJoinAutomatch - Server told us join mid=%s, uid=%s - host url=%s",
        FormatID(order.matchId), FormatID(order.host), hostUrl);

    AdvertisementInfo game = DescribeGame();
    game.matchId = order.matchId;
    game.host = order.host;
    game.url = hostUrl;
    if (mSearch.id == NoId)
    {
        trace("automatcher is no longer active - ignoring");
    }
    else if (order.matchId == mSearch.id && mLobby.IsConnected())
    {
        dbTimeStampedTracefAux("AutomatchInternal - OnJoinAutomatch - told to join ourself while connected "
                               "(mid=%s) sending success",
                               FormatID(order.matchId));
        OnJoinComplete(game, true);
    }
    else if (order.host == UserId::None || order.matchId == 0)
    {
        trace("server told us match settings, waiting for host to finish hosting");
    }
    else if (mLobby.IsConnected() && GetLobbyMatchID() == order.matchId)
    {
        trace("already in that game, nothing to do (hurray!)");
    }
    else if (mLobby.IsConnected())
    {
        dbTimeStampedTracefAux("AutomatchInternal - already in a game (mid=%s), disconnecting",
                               FormatID(GetLobbyMatchID()));
        mLobby.Disconnect();
        return false;
    }
    else if (hostUrl.empty())
    {
        trace("waiting for host to launch.");
    }
    else
    {
        dbTimeStampedTracefAux("AutomatchInternal - join request validated, attempting");
        mEntry = Entry::Wanted;
        mAdvertisements.JoinWithPassword(game, DescribeGame().password);
    }
    return true;
}

// Outcomes

bool AutomatchInternal::TakesOutcome(const char* operation, bool succeeded)
{
    const Entry entry = std::exchange(mEntry, Entry::None);
    const bool isActive =
        mSearch.id != NoId && !mSearch.mustStop && !mTeam.mustLeave && entry != Entry::CalledOff;
    if (isActive && mSearch.isPolling)
    {
        return true;
    }
    dbTimeStampedTracefAux("AutomatchInternal::%s - %s", operation,
                           isActive ? "we're not polling at the moment, ignoring"
                                    : "automatcher is no longer active - ignoring");
    // A job that hosts or joins can't be stopped, so its game is left now.
    if (entry != Entry::None && succeeded)
    {
        mLobby.Disconnect();
    }
    return false;
}

void AutomatchInternal::OnHostComplete(bool succeeded)
{
    dbTimeStampedTracefAux("AutomatchInternal::OnHostComplete - Completed Host with success=%d", succeeded);
    if (!TakesOutcome("OnHostComplete", succeeded))
    {
        return;
    }
    if (succeeded)
    {
        dbTimeStampedTracefAux("AutomatchInternal::OnHostComplete - updating slot settings");
        LayOutSlots();
    }
    dbTimeStampedTracefAux("OnHostComplete - reporting success (%d) code to server", succeeded);
    ReportStatus(mSearch.id, succeeded);
}

void AutomatchInternal::LayOutSlots()
{
    const AutomatchPartySettings settings = mSearch.settings;
    mLobby.SetMaxPlayers(CountSeats());
    for (uint32_t seat = 0; seat < CountSeats(); ++seat)
    {
        const auto team = uint8_t(seat / settings.playersPerTeam);
        mLobby.SetSlot(seat, SlotInfo::Type::Human, team, team, team, 0, nullptr);
    }
    if (settings.team < settings.teamCount)
    {
        const uint32_t seat = settings.team * settings.playersPerTeam;
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnHostComplete: Requesting host slot %u, teamID %u, raceID %u", seat,
            settings.team, settings.army);
        mLobby.RequestSlot(GetLocalUser().id, seat, {SlotPreferences::Any, settings.team, settings.army, {}});
        mSearch.lastAction = GetSteadySeconds();
    }
}

void AutomatchInternal::OnJoinComplete(const AdvertisementInfo& game, bool succeeded)
{
    if (game.service != AdvertisementInfo::Service::Online)
    {
        return;
    }
    dbTimeStampedTracefAux("AutomatchInternal::OnJoinComplete - Completed Join with success=%d", succeeded);
    if (!TakesOutcome("OnJoinComplete", succeeded))
    {
        return;
    }
    if (succeeded)
    {
        dbTimeStampedTracefAux("AutomatchInternal::OnJoinComplete - updating slot settings");
        RequestCorrectSlot();
    }
    dbTimeStampedTracefAux("AutomatchInternal::OnJoinComplete - reporting success code to server");
    ReportStatus(game.matchId, succeeded);
}

void AutomatchInternal::OnStartComplete()
{
    dbTimeStampedTracefAux("AutomatchInternal::OnStartComplete - detected successful game start");
    OnCompleteWithSuccess();
}

// Seats

namespace
{
/// The number of players who are ready. A host counts only those who have acknowledged the current
/// description.
size_t CountConfirmed(MatchInfo& match, bool isHost)
{
    return size_t(std::ranges::count_if(match.slots, [&](const SlotInfo& slot) {
        const StationInfo* station = match.FindStationOf(slot.user);
        return station && slot.isReady && (!isHost || station->acknowledgedChange == match.changeNumber);
    }));
}
}

void AutomatchInternal::SettleIn()
{
    MatchInfo* match = mLobby.GetDescription();
    const UserId user = GetLocalUser().id;
    const SlotInfo* seat = match ? match->FindSlot(user) : nullptr;
    if (!seat)
    {
        return;
    }
    const AutomatchPartySettings& wanted = mSearch.settings;
    const bool isRight = seat->team == wanted.team && seat->side == wanted.side && seat->army == wanted.army;
    const auto present = uint32_t(std::ranges::count_if(match->slots, &SlotInfo::IsOccupied));
    const bool isFull = present >= CountSeats();

    // The host's answer to the last request takes a moment.
    const int64_t now = GetSteadySeconds();
    const bool mayAct = !mSearch.lastAction || now - *mSearch.lastAction > 1;
    if (mayAct && seat->isReady && !(isRight && isFull))
    {
        dbTimeStampedTracefAux("AutomatchInternal::Process - %s, and I'm ready, thats not right",
                               isRight ? "Not enough players in the game" : "I've got the wrong team set");
        mSearch.lastAction = now;
        mLobby.SetReady(user, false);
    }
    else if (mayAct && !isRight)
    {
        dbTimeStampedTracefAux("AutomatchInternal::Process - I'm in the wrong slot (should be t=%d, f=%d, "
                               "r=%d), trying to change slots",
                               wanted.team, wanted.side, wanted.army);
        RequestCorrectSlot();
    }
    else if (mayAct && isFull && !seat->isReady)
    {
        const bool hasData = seat->customData == mTeamData;
        dbTimeStampedTracefAux("AutomatchInternal::Process - Got into game successfully, %u players present, "
                               "got correct slot settings - %s",
                               present, hasData ? "readying up" : "setting metadata");
        mSearch.lastAction = now;
        if (!hasData)
        {
            mLobby.RequestSlot(user, seat->index, {.customData = mTeamData});
        }
        mLobby.SetReady(user, true);
    }
    else if (isFull && CountConfirmed(*match, mLobby.IsHost()) >= CountSeats())
    {
        OnCompleteWithSuccess();
    }
}

void AutomatchInternal::RequestCorrectSlot()
{
    mSearch.lastAction = GetSteadySeconds();
    const UserId user = GetLocalUser().id;
    MatchInfo match; // a copy: on the host each request is carried out at once
    if (!mLobby.GetMatchInfo(match) || !match.FindSlot(user))
    {
        return;
    }
    const AutomatchPartySettings wanted = mSearch.settings;
    const auto request = [&](const char* what, const SlotInfo& slot) {
        dbTimeStampedTracefAux("AutomatchInternal::RequestCorrectSlot: %s %u, teamID %u, raceID %u", what,
                               slot.index, wanted.team, wanted.army);
        mLobby.RequestSlot(user, slot.index, {SlotPreferences::Any, wanted.side, wanted.army, {}});
    };
    std::erase_if(match.slots, [&](const SlotInfo& slot) { return slot.team != wanted.team; });
    if (const SlotInfo* own = match.FindSlot(user))
    {
        request("Updating my slot", *own);
    }
    else if (const auto free = std::ranges::find(match.slots, false, &SlotInfo::IsOccupied);
             free != match.slots.end())
    {
        request("Requesting free slot", *free);
    }
    else
    {
        for (const SlotInfo& slot : match.slots)
        {
            request("Requesting swap to slot", slot);
        }
    }
}

bool AutomatchInternal::OnSwapSlotRequest(const SwapRequest& request)
{
    if (!mSearch.isPolling)
    {
        return false;
    }
    const UserId user = GetLocalUser().id;
    SwapReply reply = SwapReply::Decline;
    if (PlayerInfo player; !mLobby.GetPlayer(user, player))
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal: Rejecting swap request from %s, lookup of local player userID %s failed",
            request.sourceName, FormatID(user));
    }
    else if (player.slot.index == SlotInfo::NoIndex)
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal: Rejecting swap request from %s, local player userID %s has "
            "invalid slotIndex = %u",
            request.sourceName, FormatID(user), player.slot.index);
    }
    else if (player.slot.team == mSearch.settings.team)
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnSwapSlotRequest: Rejecting swap request from %s - my team is correct",
            request.sourceName);
    }
    else
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnSwapSlotRequest: Accepting swap request from %s - my team is incorrect",
            request.sourceName);
        reply = SwapReply::Accept;
    }
    mLobby.ReplyToSwap(request.id, reply, {});
    return true;
}

}
