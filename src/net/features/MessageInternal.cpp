#include "net/features/MessageInternal.h"

#include "kits/fault/Fault.h"
#include "net/core/Implementation.h"
#include "net/core/Listener.h"
#include "net/core/NetworkManager.h"
#include "net/session/Session.h"

namespace Net
{

MessageInternal& MessageInternal::Get()
{
    return GetImplementation<MessageInternal>(NetworkManager::Get()->GetMessageInterface());
}

namespace
{
constexpr size_t MaxPayload = 65535;
constexpr uint32_t ChannelSize = 4; // bytes of the channel's name, which travels with each message

bool IsConnected(Session* session)
{
    return session && session->GetState() != Session::State::Disconnected;
}
}

bool MessageInternal::CreateChannel(uint32_t channel, bool reliable, bool sequenced)
{
    if (!mChannels.try_emplace(channel, Channel{reliable, sequenced}).second)
    {
        dbTimeStampedTracefAux("MessageInternal::CreateChannel: Channel %08x already exists", channel);
        return false;
    }
    dbTimeStampedTracefAux("MessageInternal::CreateChannel: Created channel %08x", channel);
    return true;
}

bool MessageInternal::DestroyChannel(uint32_t channel)
{
    if (mChannels.erase(channel) == 0)
    {
        dbTimeStampedTracefAux("MessageInternal::DestroyChannel: Channel %08x does not exist", channel);
        return false;
    }
    dbTimeStampedTracefAux("MessageInternal::DestroyChannel: Destroyed channel %08x", channel);
    return true;
}

bool MessageInternal::SendToPeer(uint32_t channel, Payload payload, StationId peer)
{
    return IsConnected(mMatchSession) && SendToPeerOnSession(*mMatchSession, channel, payload, peer);
}

bool MessageInternal::SendToAll(uint32_t channel, Payload payload)
{
    return !IsConnected(mMatchSession) || SendToAllOnSession(*mMatchSession, channel, payload);
}

bool MessageInternal::SendToHost(uint32_t channel, Payload payload)
{
    return IsConnected(mMatchSession) && SendToHostOnSession(*mMatchSession, channel, payload);
}

bool MessageInternal::SendToPeerOnSession(Session& session, uint32_t channel, Payload payload, StationId peer)
{
    const auto id = PeerId(peer);
    // 0 would be all of them
    return id != 0 && StationId(id) == peer && Send(session, channel, payload, id);
}

bool MessageInternal::SendToAllOnSession(Session& session, uint32_t channel, Payload payload)
{
    return Send(session, channel, payload, 0);
}

bool MessageInternal::SendToHostOnSession(Session& session, uint32_t channel, Payload payload)
{
    return SendToPeerOnSession(session, channel, payload, StationId(session.GetHostPeerID()));
}

bool MessageInternal::Send(Session& session, uint32_t channel, Payload payload, uint8_t peer)
{
    if (payload.size() > MaxPayload)
    {
        dbTimeStampedTracefAux("MessageInternal::Send: Message of %u bytes for channel %08x is too long",
                               payload.size(), channel);
        return false;
    }
    SendMode mode = SendMode::Unreliable;
    if (const auto found = mChannels.find(channel); found != mChannels.end())
    {
        const auto [isReliable, isSequenced] = found->second;
        mode = isReliable ? (isSequenced ? SendMode::ReliableSequenced : SendMode::Reliable)
                          : (isSequenced ? SendMode::Sequenced : SendMode::Unreliable);
    }
    else
    {
        dbTimeStampedTracefAux("MessageInternal::PrepareMessage: Channel %08x does not exist", channel);
    }
    if (!session.SendData(mode, peer, channel, payload))
    {
        return false;
    }
    ++mCounters.messagesSent;
    mCounters.bytesSent += uint32_t(payload.size()) + ChannelSize;
    return true;
}

bool MessageInternal::Deliver(const GameDataReceivedEvent& data)
{
    const auto found = mChannels.find(data.channel);
    if (found == mChannels.end())
    {
        dbTimeStampedTracefAux("Received a message for an unknown channel %08x", data.channel);
        return false;
    }
    ++mCounters.messagesReceived;
    mCounters.bytesReceived += uint32_t(data.payload.size()) + ChannelSize;

    MessageEvent event(data.channel, StationId(data.sender.id), data.payload);
    event.reliable = found->second.isReliable;
    event.sequenced = found->second.isSequenced;
    DispatchEvent(event);
    return true;
}

}
