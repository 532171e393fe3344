#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/core/Address.h"
#include "net/core/Memory.h"
#include "net/core/Wire.h"
#include "net/session/Fragments.h"
#include "net/session/TrafficStatistics.h"

namespace Net
{

/// The datagram layer of game sessions. It carries messages over channels between machines, several of them
/// in one datagram and long ones in parts, measures the way there and back, and notices who fell silent.
/// Messages may get lost, arrive twice or overtake each other. Under the network lock.
class Transport : public SessionMemoryPool
{
    struct Connection;

public:
    /// Numbers one end of a channel; 0 is none.
    using ChannelId = uint8_t;

    /// The longest message that travels in one piece.
    static constexpr size_t MaxPayload = Wire::MaxDatagramSize - 4;

    /// Owns one end of a channel. It must close it before it goes.
    class ConnectionListener
    {
    public:
        enum class State
        {
            NotOpened,
            Opening, // the other end hasn't answered yet
            Open,
            Closed,
            TimedOut, // nothing came from there for 12 seconds, or it hasn't answered for as long
            ClosedByRemote
        };

        virtual ~ConnectionListener() = default;

        State GetState() const { return mState; }
        ChannelId GetId() const { return mId; }
        ChannelId GetRemoteId() const { return mRemoteId; }

        /// Where the other end is. That changes when it answers from another address than it was called at.
        const Address& GetAddress() const;
        /// Milliseconds there and back, smoothed; 0 before the first measurement.
        uint16_t GetPing() const;

    private:
        friend class Transport;

        virtual void OnStateChange() {}
        virtual void OnPacket(std::span<const uint8_t> message) = 0;

        Connection* mConnection = nullptr;
        ChannelId mId = 0, mRemoteId = 0;
        State mState = State::NotOpened;
        int64_t mOpenedAt = 0; // seconds
    };

    /// Hears every message that belongs to no channel: broadcasts, and first words of strangers.
    class UnroutedListener
    {
    public:
        /// `remoteId`: the channel at the sender's end, if it has opened one.
        virtual void OnUnroutedPacket(const Address& from, ChannelId remoteId,
                                      std::span<const uint8_t> message) = 0;

    protected:
        ~UnroutedListener() = default;
    };

    /// For others that use the same port, such as the probes of the online service.
    class EventHandler
    {
    public:
        virtual ~EventHandler() = default;

        /// A datagram that isn't the game's. False: not ours either.
        virtual bool HandleRawDatagram(const Address& from, std::span<const uint8_t> datagram) = 0;

        /// At the end of each update, and whenever the transport only receives.
        virtual void Housekeeping() = 0;
    };

    explicit Transport(std::unique_ptr<Wire> wire);
    ~Transport();
    Transport(const Transport&) = delete;
    Transport& operator=(const Transport&) = delete;

    Address GetLocalAddress() const { return mWire->GetLocalAddress(); }
    Address GetBroadcastAddress() const { return mWire->GetBroadcastAddress(); }

    /// False when all 255 channels are in use; the listener stays as it is.
    bool Open(ConnectionListener& listener, const Address& to);
    /// Tells the other end. Closing what isn't open does no harm.
    void Close(ConnectionListener& listener);
    /// The other end is known: the channel is open. `watchSilence`: whether it times out.
    void AcceptChannel(ConnectionListener& listener, ChannelId remoteId, bool watchSilence = true);

    /// Queues a message for the next update. Above 255 parts it is dropped.
    void SendTo(const ConnectionListener& channel, std::span<const uint8_t> message);
    /// Outside of any channel.
    void SendToAddress(const Address& to, std::span<const uint8_t> message);
    /// Sends at once, as it is.
    Wire::SendResult SendRaw(const Address& to, std::span<const uint8_t> datagram);

    void AddUnroutedListener(UnroutedListener& listener);
    void RemoveUnroutedListener(UnroutedListener& listener);
    /// Null for none.
    void SetEventHandler(std::unique_ptr<EventHandler> handler) { mEventHandler = std::move(handler); }

    /// Receives, hands out what came, sends what waits.
    void Update();
    /// Only takes what has arrived off the wire, so that its buffer doesn't overflow between updates.
    void PollReceive();
    /// Only sends what waits.
    void Flush();

private:
    /// What stands at the beginning of each datagram, after the magic.
    struct Nonce
    {
        uint8_t flags;
        ChannelId from, to;
    };
    struct Arrived
    {
        ByteVector datagram;
        uint32_t stamp; // milliseconds
    };

    ChannelId GetNextConnectionID();

    ByteVector TakeBuffer();
    void GiveBack(ByteVector& buffer);
    ByteVector MakeDatagram(Nonce nonce);
    static void AppendMessage(ByteVector& datagram, std::span<const uint8_t> message);

    void Queue(Connection& connection, Nonce nonce, std::span<const uint8_t> message);
    bool IsForgettable(const Connection& connection);
    bool QueueNotice(Connection& connection, ChannelId from, ChannelId to);
    void ProcessIncomingPackets();
    void Receive(const Address& from, ByteVector& datagram, uint32_t stamp);

    void Dispatch(Connection& connection);
    void DispatchDatagram(Connection& connection, const Arrived& arrived);
    void DispatchMessage(Connection& connection, Nonce nonce, std::span<const uint8_t> message,
                         uint32_t stamp);
    bool DeliverToChannel(Connection& connection, Nonce nonce, std::span<const uint8_t> message);

    void SendPing(Connection& connection, uint32_t echo, uint32_t timestamp);
    void HandlePing(Connection& connection, std::span<const uint8_t> message, uint32_t stamp);

    void SetState(ConnectionListener& listener, ConnectionListener::State state);
    void SetStates(const Connection& connection, ConnectionListener::State state);
    void GiveUpUnanswered();
    void Housekeeping();

    std::unique_ptr<Wire> mWire;
    std::unique_ptr<EventHandler> mEventHandler;
    std::map<Address, Connection> mConnections;          // with channels, or just heard
    int mBusyStrangers = 0;                              // in the middle of a long message
    std::array<ConnectionListener*, 256> mChannels = {}; // by id; the first is never used
    std::vector<UnroutedListener*> mUnroutedListeners;
    std::vector<Wire::Outgoing> mOutgoing;
    ByteVector mReceiveBuffer;
    std::vector<ByteVector> mBuffers; // of datagrams that are done with, to be filled again
    TrafficStatistics mStatistics;
    int64_t mNow = 0; // seconds, at the last update
    ChannelId mLastId = 0;
};

}
