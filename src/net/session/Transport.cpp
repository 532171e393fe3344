#include "net/session/Transport.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"

namespace Net
{

namespace
{
constexpr uint8_t Magic[] = {'Z', 'u', 'n', 'T'};
constexpr uint8_t Version = 8;
constexpr size_t HeaderSize = sizeof Magic + 4;
constexpr size_t LengthSize = 2; // in front of each message

constexpr uint8_t ResetFlag = 0x01; // the sender forgot all its channels to us
constexpr uint8_t CloseFlag = 0x02;
constexpr uint8_t NoticeFlag = 0x04;

constexpr int MaxReceivedAtOnce = 500;
constexpr size_t MaxBuffers = 32;
constexpr size_t MaxOutgoing = 4096; // datagrams; bounds the queue while the socket is busy
constexpr int MaxBusyStrangers = 32; // each may hold half a megabyte

// A machine that says nothing for so long is gone. That is before a match would ask its players whether he
// who keeps them waiting shall go. With 8 seconds, a quiet line that loses every fifth datagram breaks after
// some minutes; with 12, one stands that loses every third.
constexpr int64_t SilenceSeconds = 12;

// Of silence: from then on we ping every second. Without that, the line that loses every fifth breaks within
// half a minute.
constexpr int64_t SuspiciousSeconds = 3;

constexpr int64_t PingSeconds = 5; // on lines that talk, to know how long the way is

constexpr uint32_t MaxHold = 600000; // milliseconds
constexpr uint32_t MaxPing = 0xFFFE;
constexpr uint32_t NegativePing = 0x6FFFFFFE; // above: the clocks' difference went below 0

/// Calls `send` with the message, or with each of its parts when it is too long for one datagram.
template<class Function>
void ForEachPart(std::span<const uint8_t> message, Transport::ChannelId channel, Function&& send)
{
    if (message.size() <= Transport::MaxPayload)
    {
        send(message);
        return;
    }
    static uint32_t sLastGroup = 0;
    constexpr size_t MaxPartSize = Wire::MaxDatagramSize - 11;
    const auto parts = SplitEqually(message, MaxPartSize);
    if (parts.size() > 255)
    {
        dbTimeStampedTracefAux(
            "Transport - ERROR discarding undeliverable %u byte packet for cid %u (Too Many Fragments)",
            message.size(), channel);
        return;
    }
    SessionMessage::FragmentMessage fragment;
    fragment.group = ++sLastGroup;
    fragment.count = uint8_t(parts.size());
    ByteVector packet;
    for (const std::span<const uint8_t> part : parts)
    {
        fragment.data.assign(part.begin(), part.end());
        packet.clear();
        SessionMessage::Write(fragment, packet);
        send(packet);
        ++fragment.index;
    }
}
}

struct Transport::Connection
{
    const Address address;
    std::vector<ByteVector> sending; // datagrams that still take messages
    std::vector<Arrived> arrived;
    FragmentAssembler fragments;
    int64_t lastReceived;
    int64_t lastPinged = -PingSeconds - 1;
    uint16_t ping = 0;
    bool watchSilence = true;
    int channels = 0;
    bool wasOpened = false; // by us: strangers come and go without a line in the log
};

const Address& Transport::ConnectionListener::GetAddress() const
{
    static const Address none;
    return mConnection ? mConnection->address : none;
}

uint16_t Transport::ConnectionListener::GetPing() const
{
    return mConnection ? mConnection->ping : 0;
}

Transport::Transport(std::unique_ptr<Wire> wire) : mWire(std::move(wire)), mNow(GetSteadySeconds())
{
    dbTimeStampedTracefAux(
        "Transport - Header Size = %d bytes + %d byte nonce + %d byte consolidation header", sizeof Magic,
        HeaderSize - sizeof Magic, LengthSize);
}

Transport::~Transport()
{
    dbTimeStampedTracefAux("Transport::~Transport - shutting down transport");
    if (!mOutgoing.empty())
    {
        size_t bytes = 0;
        for (const Wire::Outgoing& outgoing : mOutgoing)
        {
            bytes += outgoing.datagram.size();
        }
        dbTimeStampedTracefAux("Transport::~Transport was shutdown with %u unsent packets (%u bytes)",
                               mOutgoing.size(), bytes);
    }
}

/// Round robin, so that late datagrams of a closed channel don't reach a new one. 0 when all are taken.
Transport::ChannelId Transport::GetNextConnectionID()
{
    ChannelId id = mLastId;
    do
    {
        if (++id != 0 && !mChannels[id])
        {
            return mLastId = id;
        }
    } while (id != mLastId);
    dbTimeStampedTracefAux("Transport::GetNextConnectionID() - out of address space");
    return 0;
}

bool Transport::Open(ConnectionListener& listener, const Address& to)
{
    const ChannelId id = GetNextConnectionID();
    if (id == 0)
    {
        return false;
    }
    dbTimeStampedTracefAux("Transport::OpenInternal request to %s", to.ToString());
    mChannels[id] = &listener;
    Connection& connection = mConnections.try_emplace(to, to).first->second;
    listener.mOpenedAt = connection.lastReceived = GetSteadySeconds();
    ++connection.channels;
    connection.wasOpened = true;
    listener.mConnection = &connection;
    listener.mId = id;
    listener.mRemoteId = 0;
    SetState(listener, ConnectionListener::State::Opening);
    return true;
}

void Transport::Close(ConnectionListener& listener)
{
    if (!listener.mConnection)
    {
        dbTimeStampedTracefAux("Session - Requested Disconnect for connectionID %u with no connection",
                               listener.mId);
        return;
    }
    dbTimeStampedTracefAux("Session - Requested Disconnect for connectionID %u", listener.mId);
    if (listener.mRemoteId != 0)
    {
        QueueNotice(*listener.mConnection, listener.mId, listener.mRemoteId);
    }
    SetState(listener, ConnectionListener::State::Closed);
    --listener.mConnection->channels;
    listener.mConnection = nullptr;
    mChannels[listener.mId] = nullptr;
}

void Transport::AcceptChannel(ConnectionListener& listener, ChannelId remoteId, bool watchSilence)
{
    if (listener.mConnection)
    {
        listener.mConnection->watchSilence = watchSilence;
        listener.mRemoteId = remoteId;
        SetState(listener, ConnectionListener::State::Open);
    }
}

void Transport::SetState(ConnectionListener& listener, ConnectionListener::State state)
{
    if (listener.mState != state)
    {
        listener.mState = state;
        listener.OnStateChange();
    }
}

void Transport::SetStates(const Connection& connection, ConnectionListener::State state)
{
    for (ConnectionListener* listener : mChannels)
    {
        if (listener && listener->mConnection == &connection)
        {
            SetState(*listener, state);
        }
    }
}

/// A reachable machine need not know the channel: its game may have restarted.
void Transport::GiveUpUnanswered()
{
    for (ConnectionListener* listener : mChannels)
    {
        if (listener && listener->mState == ConnectionListener::State::Opening &&
            mNow - listener->mOpenedAt >= SilenceSeconds)
        {
            SetState(*listener, ConnectionListener::State::TimedOut);
        }
    }
}

void Transport::AddUnroutedListener(UnroutedListener& listener)
{
    mUnroutedListeners.push_back(&listener);
}

void Transport::RemoveUnroutedListener(UnroutedListener& listener)
{
    std::erase(mUnroutedListeners, &listener);
}

// Sending

ByteVector Transport::TakeBuffer()
{
    if (mBuffers.empty())
    {
        return {};
    }
    ByteVector buffer = std::move(mBuffers.back());
    mBuffers.pop_back();
    return buffer;
}

void Transport::GiveBack(ByteVector& buffer)
{
    if (mBuffers.size() < MaxBuffers && buffer.capacity() <= Wire::MaxReceivedSize)
    {
        mBuffers.push_back(std::move(buffer));
    }
}

ByteVector Transport::MakeDatagram(Nonce nonce)
{
    ByteVector datagram = TakeBuffer();
    datagram.reserve(Wire::MaxDatagramSize);
    datagram.assign(std::begin(Magic), std::end(Magic));
    datagram.insert(datagram.end(), {Version, nonce.flags, nonce.from, nonce.to});
    return datagram;
}

void Transport::AppendMessage(ByteVector& datagram, std::span<const uint8_t> message)
{
    ByteWriter(datagram).WriteU16(uint16_t(message.size()));
    datagram.insert(datagram.end(), message.begin(), message.end());
}

/// Packs the message into the first datagram that goes between the same channels and has room.
void Transport::Queue(Connection& connection, Nonce nonce, std::span<const uint8_t> message)
{
    for (ByteVector& datagram : connection.sending)
    {
        if (datagram[5] == nonce.flags && datagram[6] == nonce.from && datagram[7] == nonce.to &&
            datagram.size() - sizeof Magic + LengthSize + message.size() < MaxPayload)
        {
            AppendMessage(datagram, message);
            mStatistics.CountMerge();
            return;
        }
    }
    connection.sending.push_back(MakeDatagram(nonce));
    AppendMessage(connection.sending.back(), message);
}

/// Tells the other end that our channel is closed. False when that is being told already.
bool Transport::QueueNotice(Connection& connection, ChannelId from, ChannelId to)
{
    ByteVector notice = MakeDatagram({CloseFlag | NoticeFlag, from, to});
    if (std::find(connection.sending.begin(), connection.sending.end(), notice) != connection.sending.end())
    {
        return false;
    }
    connection.sending.push_back(std::move(notice));
    return true;
}

void Transport::SendTo(const ConnectionListener& channel, std::span<const uint8_t> message)
{
    if (!channel.mConnection)
    {
        dbTimeStampedTracefAux("Transport::SendToInternal, we have a NULL connection pointer, how?");
        return;
    }
    ForEachPart(message, channel.mId, [&](std::span<const uint8_t> part) {
        Queue(*channel.mConnection, {0, channel.mId, channel.mRemoteId}, part);
    });
}

void Transport::SendToAddress(const Address& to, std::span<const uint8_t> message)
{
    ForEachPart(message, 0, [&](std::span<const uint8_t> part) {
        ByteVector datagram = MakeDatagram({0, 0, 0});
        AppendMessage(datagram, part);
        mOutgoing.push_back({to, std::move(datagram)});
    });
}

Wire::SendResult Transport::SendRaw(const Address& to, std::span<const uint8_t> datagram)
{
    const Wire::SendResult result = mWire->Send(to, datagram);
    if (result == Wire::SendResult::Sent)
    {
        mStatistics.CountSent(datagram.size());
    }
    return result;
}

void Transport::Flush()
{
    mBusyStrangers = 0;
    for (auto entry = mConnections.begin(); entry != mConnections.end();)
    {
        Connection& connection = entry->second;
        for (ByteVector& datagram : connection.sending)
        {
            mOutgoing.push_back({connection.address, std::move(datagram)});
        }
        connection.sending.clear();
        const bool isForgotten = IsForgettable(connection);
        if (isForgotten && connection.wasOpened)
        {
            dbTimeStampedTracefAux("Transport::~Connection - closing %s,%s", connection.address.ToString(),
                                   connection.address.ToString());
        }
        entry = isForgotten ? mConnections.erase(entry) : std::next(entry);
    }

    size_t done = mWire->SendMany(mOutgoing);
    for (size_t i = 0; i < done; ++i)
    {
        if (mOutgoing[i].to != GetBroadcastAddress())
        {
            mStatistics.CountSent(mOutgoing[i].datagram.size());
        }
        GiveBack(mOutgoing[i].datagram);
    }
    done = std::max(done, mOutgoing.size() - std::min(mOutgoing.size(), MaxOutgoing));
    mOutgoing.erase(mOutgoing.begin(), mOutgoing.begin() + ptrdiff_t(done));
    mStatistics.CountUnsent(mOutgoing.size());
}

/// Strangers are forgotten as soon as they have been heard and answered, unless a long message is under way.
bool Transport::IsForgettable(const Connection& connection)
{
    if (connection.channels != 0 || !connection.arrived.empty())
    {
        return false;
    }
    const bool isBusy = connection.fragments.IsBusy() && mNow - connection.lastReceived < SilenceSeconds;
    mBusyStrangers += isBusy;
    return !isBusy;
}

// Receiving

void Transport::PollReceive()
{
    ProcessIncomingPackets();
    Housekeeping();
}

void Transport::Housekeeping()
{
    if (mEventHandler)
    {
        mEventHandler->Housekeeping();
    }
}

void Transport::ProcessIncomingPackets()
{
    Address from;
    uint32_t stamp = 0;
    for (int i = 0; i < MaxReceivedAtOnce && mWire->Receive(from, mReceiveBuffer); ++i)
    {
        stamp = i == 0 ? GetElapsedMilliseconds() : stamp;
        Receive(from, mReceiveBuffer, stamp);
        if (mReceiveBuffer.capacity() == 0)
        {
            mReceiveBuffer = TakeBuffer();
        }
    }
}

/// Takes the datagram over when it is to be dispatched.
void Transport::Receive(const Address& from, ByteVector& datagram, uint32_t stamp)
{
    if (datagram.size() < sizeof Magic || !std::equal(std::begin(Magic), std::end(Magic), datagram.begin()))
    {
        if (mEventHandler && mEventHandler->HandleRawDatagram(from, datagram))
        {
            mStatistics.CountReceived(datagram.size());
        }
        return;
    }
    if (datagram.size() > sizeof Magic && datagram[sizeof Magic] != Version)
    {
        mStatistics.CountVersionError();
        return;
    }
    mStatistics.CountReceived(datagram.size());
    if (datagram.size() < HeaderSize || (mConnections.empty() && mUnroutedListeners.empty()))
    {
        return; // too short, or there is no reader to take it off the queue
    }
    Connection& connection = mConnections.try_emplace(from, from).first->second;
    connection.lastReceived = mNow;
    connection.arrived.push_back({std::move(datagram), stamp});
}

void Transport::Update()
{
    const int64_t now = GetSteadySeconds(), missed = now - mNow;
    if (std::exchange(mNow, now) != now)
    {
        mStatistics.Update(now);
        GiveUpUnanswered();
    }
    if (missed > 1) // nobody keeps silent while we don't listen
    {
        for (auto& [address, connection] : mConnections)
        {
            connection.lastReceived = std::min(connection.lastReceived + missed, now);
        }
    }
    ProcessIncomingPackets();
    // Listeners may open and close channels meanwhile. That adds connections but deletes none.
    for (auto& [address, connection] : mConnections)
    {
        Dispatch(connection);
    }
    Flush();
    Housekeeping();
}

void Transport::Dispatch(Connection& connection)
{
    if (connection.watchSilence && mNow - connection.lastReceived >= SilenceSeconds)
    {
        SetStates(connection, ConnectionListener::State::TimedOut);
    }
    for (size_t i = 0; i < connection.arrived.size(); ++i)
    {
        DispatchDatagram(connection, connection.arrived[i]);
        GiveBack(connection.arrived[i].datagram);
    }
    connection.arrived.clear();
    const bool isSilent = mNow - connection.lastReceived > SuspiciousSeconds;
    if (connection.channels != 0 && mNow - connection.lastPinged > (isSilent ? 0 : PingSeconds) &&
        connection.address != GetLocalAddress())
    {
        SendPing(connection, 0, std::max(GetElapsedMilliseconds(), 1u));
    }
}

void Transport::DispatchDatagram(Connection& connection, const Arrived& arrived)
{
    const std::span<const uint8_t> datagram = arrived.datagram;
    const Nonce nonce{datagram[5], datagram[6], datagram[7]};
    if (nonce.flags & ResetFlag)
    {
        SetStates(connection, ConnectionListener::State::ClosedByRemote);
    }
    ConnectionListener* listener = mChannels[nonce.to];
    if (nonce.flags & CloseFlag && listener && listener->mConnection == &connection)
    {
        SetState(*listener, ConnectionListener::State::ClosedByRemote);
    }

    ByteReader reader(datagram, HeaderSize);
    for (uint16_t size; reader.ReadU16(size) && size <= reader.GetRemaining();)
    {
        const size_t position = reader.GetPosition();
        DispatchMessage(connection, nonce, datagram.subspan(position, size), arrived.stamp);
        reader = ByteReader(datagram, position + size);
    }
}

void Transport::DispatchMessage(Connection& connection, Nonce nonce, std::span<const uint8_t> message,
                                uint32_t stamp)
{
    using SessionMessage::Type;
    if (SessionMessage::PeekType(message) == Type::Fragment)
    {
        if (connection.channels == 0 && !connection.fragments.IsBusy() && ++mBusyStrangers > MaxBusyStrangers)
        {
            return;
        }
        const FragmentAssembler::Result result = connection.fragments.Add(message, stamp);
        if (result == FragmentAssembler::Result::Corrupt && connection.channels != 0)
        {
            dbTimeStampedTracefAux("Transport - ERROR Corrupt fragment from %s",
                                   connection.address.ToString());
        }
        if (result != FragmentAssembler::Result::Complete)
        {
            return;
        }
        message = connection.fragments.GetMessage();
        stamp = connection.fragments.GetStamp();
    }

    const Type type = SessionMessage::PeekType(message);
    if (type == Type::Invalid || type == Type::Fragment)
    {
        return;
    }
    if (type == Type::Ping)
    {
        HandlePing(connection, message, stamp);
        return;
    }
    if (nonce.to != 0)
    {
        if (DeliverToChannel(connection, nonce, message))
        {
            return;
        }
        if (QueueNotice(connection, nonce.to, nonce.from) && connection.channels != 0)
        {
            dbTimeStampedTracefAux("Session - Expected ConnectionID %u doesn't exist, will close remote.",
                                   nonce.to);
        }
    }
    for (size_t i = 0; i < mUnroutedListeners.size(); ++i)
    {
        mUnroutedListeners[i]->OnUnroutedPacket(connection.address, nonce.from, message);
    }
}

bool Transport::DeliverToChannel(Connection& connection, Nonce nonce, std::span<const uint8_t> message)
{
    ConnectionListener* listener = mChannels[nonce.to];
    if (!listener || nonce.from == 0)
    {
        return false;
    }
    if (listener->mState == ConnectionListener::State::Opening)
    {
        // A machine with several ports may answer from another one than it was called at. Channel ids are
        // easy to guess, so no other machine may, and no port that belongs to another connection.
        const bool isOtherPort =
            connection.address.ip == listener->GetAddress().ip && connection.channels == 0;
        if (listener->mConnection != &connection && !isOtherPort)
        {
            return false;
        }
        --listener->mConnection->channels;
        ++connection.channels;
        listener->mConnection = &connection;
        listener->mRemoteId = nonce.from;
        SetState(*listener, ConnectionListener::State::Open);
    }
    else if (listener->mState != ConnectionListener::State::Open || listener->mRemoteId != nonce.from ||
             listener->mConnection != &connection)
    {
        return false;
    }
    listener->OnPacket(message);
    return true;
}

// Round-trip time

void Transport::SendPing(Connection& connection, uint32_t echo, uint32_t timestamp)
{
    if (timestamp != 0)
    {
        // An answer that asks in turn is followed by one of theirs: the next ping can wait longer.
        connection.lastPinged = echo == 0 ? mNow : std::min(connection.lastPinged + PingSeconds, mNow);
    }
    ByteVector packet;
    SessionMessage::Write(SessionMessage::PingMessage{timestamp, echo}, packet);
    Queue(connection, {0, 0, 0}, packet);
}

/// One exchange is three pings: we ask; they answer and ask; we answer. Each side measures once, and the time
/// for which a ping waited here or there doesn't count.
void Transport::HandlePing(Connection& connection, std::span<const uint8_t> message, uint32_t stamp)
{
    SessionMessage::PingMessage ping;
    if (!SessionMessage::Read(ping, message))
    {
        return;
    }
    const uint32_t now = std::max(GetElapsedMilliseconds(), 1u);
    uint32_t hold = now - stamp;
    if (hold >= MaxHold)
    {
        hold = 0;
    }
    if (ping.echo != 0)
    {
        uint32_t sample = now - ping.echo - hold;
        sample = sample > NegativePing ? 0 : std::min(sample, MaxPing);
        connection.ping = uint16_t(sample / 2 + connection.ping / 2);
    }
    if (ping.timestamp != 0)
    {
        SendPing(connection, ping.timestamp + hold, ping.echo == 0 ? now : 0);
    }
}

}
