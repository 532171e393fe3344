/*
 * Packs requests, replies and chat into messages, and checks and applies those that come in. What
 * arrives from the network enters at OnMessageEvent, which tests session, direction and sender;
 * Handle then reads the record and calls the On overload for its type. The host's handlers for
 * seats, readiness and station values change mMatch and call Publish. On the other side
 * OnDescription puts the received description in place of the old one and compares the two to
 * announce players. The handlers use mMatch without a test, so both ways into Handle test it
 * first.
 */
#include <algorithm>

#include "kits/calc/Text.h"
#include "net/features/IdText.h"
#include "net/features/MessageInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/features/lobby/Matchmaker.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

// The messages between the stations of a lobby. The host's own requests take the same path as those of the
// others.

namespace Net
{

// Sending

void MatchInternal::SendToStation(StationId station, const ByteVector& message)
{
    if (!mMatch || station == StationId::None)
    {
        return;
    }
    if (station != GetLocalStationID())
    {
        mMessages.SendToPeer(MatchMessage::Channel, message, station);
        return;
    }
    // Our own message is read from the same bytes and handled before this call returns, without
    // passing OnMessageEvent. A caller must therefore expect mMatch to have changed when it gets
    // control back.
    ByteReader reader(message);
    if (uint32_t kind = 0; reader.ReadU32(kind))
    {
        Handle(station, MatchMessage::Kind(kind), reader);
    }
}

// Nothing is returned: the outcome shows in a later description, or the player in that seat is
// asked to swap. PlacePlayer treats an index past the last seat like no wish.
void MatchInternal::RequestSlot(UserId user, uint32_t slot, const SlotPreferences& preferences)
{
    using namespace MatchMessage;
    SendToHost(Make(Kind::PlayerSlotRequest, PlayerSlotRequest{user, slot, preferences}));
}

void MatchInternal::SetReady(UserId user, bool ready)
{
    using namespace MatchMessage;
    SendToHost(Make(Kind::PlayerReadyRequest, PlayerReadyRequest{user, ready}));
}

// `request` is the id from the SwapRequest received. `preferences` are for the seat the replier
// gets, that is, the asker's old one.
void MatchInternal::ReplyToSwap(uint32_t request, SwapReply reply, const SlotPreferences& preferences)
{
    using namespace MatchMessage;
    SendToHost(Make(Kind::SwapReplyToHost, SwapReplyToHost{request, reply, preferences}));
}

void MatchInternal::ReportStationValue(uint16_t value)
{
    using namespace MatchMessage;
    SendToHost(Make(Kind::StationValue, StationValue{value}));
}

// The record names the sender but not the addressee, so the line goes to the user's station as a
// whole. If no station has the user, nothing is sent.
void MatchInternal::SendChatToPlayer(UserId user, MatchChatKind kind, const std::u16string& text)
{
    using namespace MatchMessage;
    if (const StationInfo* station = mMatch ? mMatch->FindStationOf(user) : nullptr)
    {
        SendToStation(station->id, Make(Kind::Chat, Chat{GetLocalUserID(), kind, text}));
    }
}

void MatchInternal::SendChatToAll(MatchChatKind kind, const std::u16string& text)
{
    using namespace MatchMessage;
    mMessages.SendToAll(Channel, Make(Kind::Chat, Chat{GetLocalUserID(), kind, text}));
}

// Receiving

void MatchInternal::OnMessageEvent(const MessageEvent& event)
{
    // The first four bytes hold the kind. After them the reader stands at the start of the record,
    // where Handle expects it.
    ByteReader reader(event.payload);
    uint32_t number = 0;
    if (!reader.ReadU32(number))
    {
        dbTimeStampedTracefAux("MatchInternal::OnMessageEvent - Rejecting corrupt packet");
        return;
    }
    // Messages can still come in when the match is gone or the session has ended. Past this point
    // the handlers dereference mMatch freely.
    if (!mMatch || !IsSessionAlive())
    {
        return;
    }
    const auto kind = MatchMessage::Kind(number);
    const StationId host = GetHostStationID(), local = GetLocalStationID();
    const auto nameOf = [this](StationId id) {
        const StationInfo* station = mMatch->FindStation(id);
        return station ? station->name : std::u16string();
    };
    // During a change of host this station may still know the old one, and what the new host sends
    // is then refused here. OnHostMigration makes up for that.
    if (IsFromHostOnly(kind) && event.sender != host)
    {
        dbTimeStampedTracefAux("Rejecting packet type %d from bogus host %I64X %s (real host is %I64X %s)",
                               number, event.sender, nameOf(event.sender), host, nameOf(host));
    }
    else if (IsToHostOnly(kind) && local != host)
    {
        dbTimeStampedTracefAux(
            "Rejecting packet type %d to host (real host is %I64X %s) - we're %08x:%08x %s and not the host",
            number, host, nameOf(host), 0, local, nameOf(local));
    }
    else if (event.sender == local)
    {
        // SendToStation hands our own messages to Handle directly, so a request of ours has no
        // reason to arrive by this way.
        dbTimeStampedTracefAux("Rejecting packet type %d that claims to come from ourself", number);
    }
    else
    {
        Handle(event.sender, kind, reader);
    }
}

void MatchInternal::Handle(StationId sender, MatchMessage::Kind kind, ByteReader& reader)
{
    using namespace MatchMessage;
    // The type of the empty record passed in chooses both the Read and the On overload. On runs
    // only after Read has succeeded, so no handler sees a half-filled record.
    const auto take = [&](auto record, const char* complaint) {
        if (record.Read(reader))
        {
            On(sender, record);
        }
        else
        {
            dbTimeStampedTracefAux("%s", complaint);
        }
    };
    switch (kind)
    {
    // Not through `take`, because a description is read over a copy of the present match instead
    // of an empty record.
    case Kind::Description:
        return OnDescription(reader);
    case Kind::Chat:
        return take(Chat(), "Corrupt ChatMessage rejected.");
    case Kind::PlayerReadyRequest:
        return take(PlayerReadyRequest(), "corrupt PlayerReadyRequest rejected");
    case Kind::PlayerSlotRequest:
        return take(PlayerSlotRequest(), "corrupt PlayerSlotRequest rejected");
    case Kind::Swap:
        return take(SwapRequest(), "corrupt PlayerSlotRequest rejected");
    case Kind::MatchInfoAck:
        return take(MatchInfoAck(), "corrupt MatchInfoAck rejected");
    case Kind::SwapReplyToHost:
        return take(SwapReplyToHost(), "corrupt OnMMT_PlayerSwapSlotReply_To_Host rejected");
    case Kind::SwapReplyToPlayer:
        return take(SwapReplyToPlayer(), "corrupt OnMMT_PlayerSwapSlotReply_To_Player rejected");
    case Kind::StationValue:
        return take(StationValue(), "corrupt station value rejected");
    // A known kind with nothing to do here; returning keeps it out of the trace for unknown ones.
    case Kind::HostNotice:
        return;
    }
    dbTimeStampedTracefAux("Rejecting packet of unknown type %d", kind);
}

/// A station speaks for its own players only.
bool MatchInternal::SpeaksFor(StationId sender, UserId user)
{
    // An unknown user fails as well. Handlers rely on this: after true they dereference
    // FindPlayer(user) without a test.
    const StationInfo* station = mMatch->FindStationOf(user);
    if (!station || station->id != sender)
    {
        dbTimeStampedTracefAux("Rejecting packet of station %s in the name of user %s", FormatID(sender),
                               FormatID(user));
        return false;
    }
    return true;
}

void MatchInternal::OnDescription(ByteReader& reader)
{
    MatchInfo received = *mMatch; // with what doesn't travel
    // Both tests run on the copy, so a description that is cut short or seats players wrongly
    // leaves mMatch as it was.
    if (!received.Read(reader) || !IsSoundSeating(received.stations, received.slots))
    {
        dbTimeStampedTracefAux("corrupt matchInfo rejected %u from host", received.changeNumber);
        return;
    }
    // The old state is kept to the end of the method, since the start of the game and the arrivals
    // are found by comparing with it.
    const MatchInfo previous = std::exchange<MatchInfo>(*mMatch, std::move(received));
    mMatch->hasChanged = true; // whatever its number: a new host may have missed the old one's last changes
    const uint32_t changeNumber = mMatch->changeNumber;
    dbTimeStampedTracefAux("Accepted matchInfo updated %u from host", changeNumber);
    mMatch->service = previous.service; // no host turns a game of the local network into one of the service
    mSession.LearnSessionID(mMatch->matchId);
    MarkStations();
    // The host stores the number with our station, which tells him how far we have followed.
    SendToHost(Make(MatchMessage::Kind::MatchInfoAck,
                    MatchMessage::MatchInfoAck{GetLocalStationID(), changeNumber}));

    // True just for the description that brings the change: Setup to Started gives true, a later
    // Started to Started false. So the start is reported once.
    const bool hasLeftSetup =
        previous.state == AdvertisementInfo::State::Setup && mMatch->state != AdvertisementInfo::State::Setup;
    // Leaving Setup for a state other than Started sends no request, yet the matchmakers are still
    // told below.
    if (hasLeftSetup && mMatch->state == AdvertisementInfo::State::Started &&
        !AdvertisementService::IsUnlisted(*mMatch))
    {
        StartRequest(mServices.advertisement->CreateUpdateStateAsync(*mMatch));
    }
    AnnouncePlayers(previous);
    if (hasLeftSetup)
    {
        std::ranges::for_each(GetMatchmakers(), &Matchmaker::OnStartComplete);
    }
}

void MatchInternal::AnnouncePlayers(const MatchInfo& previous)
{
    // Taken out of the match, so that the list is handled once and stays valid if a listener ends
    // the match during the loops.
    const std::vector<RemovedPlayerInfo> removedPlayers = std::exchange(mMatch->removedPlayers, {});
    std::vector<PlayerInfo> players;
    GetPlayers(players);
    for (const PlayerInfo& player : players)
    {
        // A player counts as new when he has a seat now and had none before, not when his station
        // appears. mMatch is tested on each round because the event may have led to its end.
        if (mMatch && player.slot.user != UserId::None && !previous.FindSlot(player.user))
        {
            // Without this a player who comes back could not be announced as removed a second
            // time.
            mMatch->gone.erase(player.user);
            DispatchEvent(AddPlayerEvent(player));
        }
    }
    for (const RemovedPlayerInfo& removed : removedPlayers)
    {
        // A player without a seat in the previous description was not there for the listeners, so
        // his removal is passed over.
        if (previous.FindSlot(removed.user))
        {
            AnnounceRemoval(removed);
        }
    }
}

void MatchInternal::On(StationId sender, const MatchMessage::Chat& chat)
{
    constexpr size_t longest = 255; // more than anybody can type
    if (SpeaksFor(sender, chat.sender))
    {
        // The name comes from the match and not from the message, which carries just the id.
        // SpeaksFor has made sure that the player is found.
        const ChatLine line{chat.sender,
                            mMatch->FindPlayer(chat.sender)->name,
                            ToOneLine(CutText(chat.text, longest)),
                            NoChatChannel,
                            {}};
        DispatchEvent(SessionChatMessageEvent(line, chat.kind));
    }
}

void MatchInternal::On(StationId sender, const MatchMessage::PlayerReadyRequest& request)
{
    if (mMatch->state != AdvertisementInfo::State::Setup)
    {
        dbTimeStampedTracefAux("Rejected PlayerReadyRequest, state is not MS_Setup");
    }
    else if (SlotInfo* slot = mMatch->FindSlot(request.user); SpeaksFor(sender, request.user) && slot)
    {
        // The mark belongs to the seat: ClearSlot doesn't keep it, so a move to another seat sets
        // it back to its default.
        slot->isReady = request.isReady;
        Publish();
    }
}

void MatchInternal::On(StationId sender, const MatchMessage::PlayerSlotRequest& request)
{
    if (!SpeaksFor(sender, request.user))
    {
        return;
    }
    const SlotInfo* current = mMatch->FindSlot(request.user);
    // With 8 seats, index 7 is the last to give a target; 8 gives null and can't start a swap.
    const SlotInfo* target = request.slot < mMatch->slots.size() ? &mMatch->slots[request.slot] : nullptr;
    // Somebody else's seat is not taken but asked for, and nobody moves until he replies. The
    // player's own seat goes the normal way below, which gives it his new preferences.
    if (current && target && current->IsAssignable() && target->IsAssignable() &&
        target->user != UserId::None && target->user != request.user)
    {
        StartSwap(*current, *target, request.preferences);
        return;
    }
    PlayerInfo& player = *mMatch->FindPlayer(request.user);
    // The wish is stored with the player for PlacePlayer to try. UpdateSlotInfo clears it
    // afterwards, whether it was granted or not.
    player.requestedSlot = request.slot;
    player.preferences = request.preferences;
    UpdateSlotInfo();
    Publish();
}

void MatchInternal::On(StationId, const SwapRequest& request)
{
    dbTimeStampedTracefAux("Received swap slot request from %s", request.sourceName);
    // The matchmakers are asked in turn until one returns true and so takes the request. If none
    // does, it goes out as an event, to be answered through ReplyToSwap.
    if (std::ranges::none_of(GetMatchmakers(),
                             [&](Matchmaker* one) { return one->OnSwapSlotRequest(request); }))
    {
        DispatchEvent(SwapSlotRequestEvent(request));
    }
}

void MatchInternal::On(StationId sender, const MatchMessage::MatchInfoAck& ack)
{
    // Found by the sender of the message, not by the station id that the record carries too.
    StationInfo* station = mMatch->FindStation(sender);
    if (!station)
    {
        dbTimeStampedTracefAux("Unknown Station %s acknowledged matchinfo change #%d", FormatID(sender),
                               ack.changeNumber);
        return;
    }
    dbTimeStampedTracefAux("Station %s acknowledged matchinfo change #%d", FormatID(sender),
                           ack.changeNumber);
    station->acknowledgedChange = ack.changeNumber;
    DispatchEvent(MatchInfoAckEvent(sender, ack.changeNumber));
}

void MatchInternal::On(StationId sender, const MatchMessage::SwapReplyToHost& reply)
{
    dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Host: got reply of %u to request %u", reply.reply,
                           reply.id);
    const SwapRequest* pending = mMatch->swaps.FindSwapRequest(reply.id);
    if (!pending)
    {
        dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Host: no such request %u", reply.id);
        return;
    }
    // The right to answer lies with the player who was asked, not with the one who asks.
    if (!SpeaksFor(sender, pending->targetUser))
    {
        return;
    }
    // Copies the request, because `pending` points into the list from which the lines below remove
    // it.
    MatchMessage::SwapReplyToPlayer answer{reply.id, reply.reply, *pending, reply.preferences};
    if (reply.reply != SwapReply::Accept)
    {
        dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Host: rejected request %u", reply.id);
        mMatch->swaps.RemoveSwapRequest(reply.id);
    }
    else
    {
        dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Host: accepted request %u", reply.id);
        // The seats may have changed since the question was sent, so even an accepted swap can
        // fail. The asker is then told Decline.
        if (ExecuteSwap(answer.request, reply.preferences))
        {
            Publish();
        }
        else
        {
            answer.reply = SwapReply::Decline;
        }
    }
    if (const StationInfo* asker = mMatch->FindStationOf(answer.request.sourceUser))
    {
        SendToStation(asker->id, Make(MatchMessage::Kind::SwapReplyToPlayer, answer));
    }
    else
    {
        dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Host: target userID is unknown");
    }
}

void MatchInternal::On(StationId, const MatchMessage::SwapReplyToPlayer& reply)
{
    dbTimeStampedTracefAux("OnMMT_PlayerSwapSlotReply_To_Player: got reply of %u to request %u", reply.reply,
                           reply.id);
    // Only the reply is passed on; the new seats come with the host's description.
    DispatchEvent(SwapSlotReplyEvent(reply.reply, reply.request, reply.preferences));
}

void MatchInternal::On(StationId sender, const MatchMessage::StationValue& report)
{
    StationInfo* station = mMatch->FindStation(sender);
    if (!station)
    {
        return;
    }
    // Kept with the station as well as in the seats: Assign copies it from there when a player
    // sits down later.
    station->stationValue = report.value;
    for (const PlayerInfo& player : station->players)
    {
        if (SlotInfo* slot = mMatch->FindSlot(player.user))
        {
            slot->stationValue = report.value;
        }
    }
    Publish();
}

}
