#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/features/MessageInternal.h"
#include "net/features/party/PartyContext.h"
#include "net/online/Services.h"

// The messages between the stations of a party. The host's own requests take the same path as those of the
// others.

namespace Net
{

// Sending

void PartyContext::SendToStation(StationId station, const ByteVector& message)
{
    if (!mParty || station == StationId::None)
    {
        return;
    }
    if (station != GetLocalStationID())
    {
        mMessages.SendToPeerOnSession(mSession, PartyMessage::Channel, message, station);
        return;
    }
    ByteReader reader(message);
    PartyMessage::Kind kind;
    if (PartyKey key; ReadHead(reader, kind, key))
    {
        Handle(station, kind, reader);
    }
}

void PartyContext::SendText(const std::u16string& text)
{
    using namespace PartyMessage;
    if (const UserId user = GetLocalUserID(); mParty && user != UserId::None)
    {
        mMessages.SendToAllOnSession(mSession, Channel,
                                     Make(PMT_PartyChatText, mKey, NamedUserID{user, text}));
    }
}

void PartyContext::SendData(const ByteVector& data)
{
    using namespace PartyMessage;
    if (const UserId user = GetLocalUserID(); mParty && user != UserId::None)
    {
        mMessages.SendToAllOnSession(mSession, Channel, Make(PMT_PartyChatData, mKey, ChatData{user, data}));
    }
}

void PartyContext::RequestSlot(const PartySlotRequestInfo& request)
{
    SendToStation(GetHostStationID(), Make(PartyMessage::PMT_PartySlotRequestInfo, mKey, request));
}

void PartyContext::ReplySwapSlot(uint32_t request, SwapReply reply)
{
    using namespace PartyMessage;
    SendToStation(GetHostStationID(),
                  Make(PMT_PlayerSwapSlotReply_To_Host, mKey, SwapReplyToHost{request, reply}));
}

// Receiving

/// Listeners know a sender only by his number in the session, and each session counts from 1. So a member
/// must not reach the channels of the match, nor a station of the match or of another party this one.
void PartyContext::Deliver(const GameDataReceivedEvent& data)
{
    if (data.channel == PartyMessage::Channel)
    {
        mIsDelivering = true;
        mMessages.Deliver(data);
        mIsDelivering = false;
    }
}

void PartyContext::OnMessageEvent(const MessageEvent& event)
{
    ByteReader reader(event.payload);
    PartyMessage::Kind kind;
    PartyKey key = NoPartyId;
    if (!std::exchange(mIsDelivering, false) || !mParty || !ReadHead(reader, kind, key) || key != mKey)
    {
        return;
    }
    const StationId host = GetHostStationID(), local = GetLocalStationID();
    const auto nameOf = [this](StationId id) {
        const PartyStation* station = FindStation(id);
        return station ? station->name : std::u16string();
    };
    if (IsFromHostOnly(kind) && event.sender != host)
    {
        dbTimeStampedTracefAux("Rejecting packet type %d from bogus host %I64X %s (real host is %I64X %s)",
                               kind, event.sender, nameOf(event.sender), host, nameOf(host));
    }
    else if (IsToHostOnly(kind) && local != host)
    {
        dbTimeStampedTracefAux(
            "Rejecting packet type %d to host (real host is %I64X %s) - we're %I64X %s and not the host",
            kind, host, nameOf(host), local, nameOf(local));
    }
    else if (event.sender == local)
    {
        dbTimeStampedTracefAux("Rejecting packet type %d that claims to come from ourself", kind);
    }
    else
    {
        Handle(event.sender, kind, reader);
    }
}

void PartyContext::Handle(StationId sender, PartyMessage::Kind kind, ByteReader& reader)
{
    using namespace PartyMessage;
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
    case PMT_PartyChatText:
        return take(NamedUserID(), "Corrupt PartyChatText rejected.");
    case PMT_PartyChatData:
        return take(ChatData(), "Corrupt PartyChatData rejected.");
    case PMT_PartyInfo:
        return OnPartyInfo(reader);
    case PMT_PartyInfoAck:
        return take(PartyInfoAck(), "corrupt PartyInfoAck rejected");
    case PMT_HostNotice:
        return OnHostNotice(reader);
    case PMT_PartySlotRequestInfo:
        return take(PartySlotRequestInfo(), "corrupt PartySlotRequestInfo rejected");
    case PMT_PlayerSlotRequest:
        return take(PartySwapRequest(), "corrupt PlayerSlotRequest rejected");
    case PMT_PlayerSwapSlotReply_To_Host:
        return take(SwapReplyToHost(), "corrupt OnPMT_PlayerSwapSlotReply_To_Host rejected");
    case PMT_PlayerSwapSlotReply_To_Player:
        return take(SwapReplyToPlayer(), "corrupt OnPMT_PlayerSwapSlotReply_To_Player rejected");
    }
}

/// A station speaks for its own players only.
bool PartyContext::SpeaksFor(StationId sender, UserId user)
{
    const PartyStation* station = FindStationOf(user);
    if (!station || station->id != sender)
    {
        dbTimeStampedTracefAux("Rejecting packet of station %s in the name of user %s", FormatID(sender),
                               FormatID(user));
        return false;
    }
    return true;
}

NamedUserID PartyContext::WithName(UserId user)
{
    NamedUserID named{user, {}};
    mAccount.GetUserName(user, named.name);
    return named;
}

void PartyContext::On(StationId sender, const NamedUserID& chat)
{
    if (SpeaksFor(sender, chat.id))
    {
        auto event = MakeEvent<ReceivedPartyTextEvent>();
        event.sender = WithName(chat.id);
        event.text = chat.name;
        DispatchEvent(event);
    }
}

void PartyContext::On(StationId sender, const PartyMessage::ChatData& chat)
{
    if (SpeaksFor(sender, chat.sender))
    {
        auto event = MakeEvent<ReceivedPartyDataEvent>();
        event.sender = WithName(chat.sender);
        event.data = chat.data;
        DispatchEvent(event);
    }
}

void PartyContext::OnPartyInfo(ByteReader& reader)
{
    PartyInfo received;
    if (!received.Read(reader) || !IsSoundSeating(received.stations, received.description.slots))
    {
        dbTimeStampedTracefAux("corrupt partyInfo rejected %u from host", mParty->changeNumber);
        return;
    }
    dbTimeStampedTracefAux("Accepted partyInfo updated %u from host", received.changeNumber);
    std::ranges::move(mParty->addedStations, std::back_inserter(received.addedStations));
    std::ranges::move(mParty->removedPlayers, std::back_inserter(received.removedPlayers));
    for (PartyStation& station : received.stations)
    {
        station.isHost = station.id == GetHostStationID();
        station.isLocal = station.id == GetLocalStationID();
    }
    static_cast<PartyInfo&>(*mParty) = std::move(received);
    mParty->hasChanged = true; // whatever its number: a new host may have missed the old one's last changes
}

void PartyContext::On(StationId sender, const PartyMessage::PartyInfoAck& ack)
{
    PartyStation* station = FindStation(sender);
    if (!station)
    {
        dbTimeStampedTracefAux("Unknown Station %s acknowledged partyinfo change #%d", FormatID(ack.station),
                               ack.changeNumber);
        return;
    }
    dbTimeStampedTracefAux("Station %s acknowledged partyinfo change #%d", FormatDecimalID(sender),
                           ack.changeNumber);
    auto event = MakeEvent<PartyInfoAckEvent>();
    event.station = sender; // not the user that it claims to be
    event.changeNumber = int32_t(ack.changeNumber);
    station->acknowledgedChange = event.changeNumber;
    DispatchEvent(event);
}

void PartyContext::OnHostNotice(ByteReader& reader)
{
    std::optional<PartyStation> host = GetStation(GetHostStationID());
    if (std::string notice; host && reader.ReadString(notice))
    {
        host->isHost = true;
        host->isLocal = false;
        mService.SetHostStation(mKey, mParty->description.sessionId, *host, notice);
    }
}

void PartyContext::On(StationId, const PartySwapRequest& request)
{
    dbTimeStampedTracefAux("Received swap slot request from %s", request.sourceName);
    auto event = MakeEvent<PartySwapSlotRequestEvent>();
    event.request = request;
    DispatchEvent(event);
}

void PartyContext::On(StationId, const PartyMessage::SwapReplyToPlayer& reply)
{
    dbTimeStampedTracefAux("OnPMT_PlayerSwapSlotReply_To_Player: got reply of %u to request %u",
                           reply.answer.reply, reply.answer.id);
    auto event = MakeEvent<PartySwapSlotReplyEvent>(reply.answer.reply == SwapReply::Accept);
    event.reply = reply.answer.reply;
    event.request = reply.request;
    DispatchEvent(event);
}

}
