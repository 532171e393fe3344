#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <variant>

#include "kits/calc/ByteBuffer.h"

/// What machines say to each other in and around a game session. Each message is one byte for its type, then
/// its fields in the order in which Fields names them: numbers little-endian, texts and blocks with a 16-bit
/// length in front. Under the network lock.
namespace Net::SessionMessage
{

enum class Type : uint8_t
{
    Invalid = 0,
    Seek = 1,
    RequestJoin = 2,
    IntegrityCheck = 3,
    SeekResponse = 4,
    RequestJoinResponse = 5,
    AddPeer = 6,
    RemovePeer = 7,
    DropoutPeer = 8,
    GameData = 9,
    GameVoice = 10,
    RouteCheck = 11,
    Nudge = 12,
    PeerHeader = 13, // the header in front of what one peer tells another, see PeerHeader.h
    Proxy = 14,
    Ping = 15,
    Fragment = 16,
    Count = 17
};

/// Who is there? Broadcast.
struct SeekMessage
{
    static constexpr Type Kind = Type::Seek;
    uint64_t sessionId = 0; // not read by the receiver

    static void Fields(auto& message, auto&& field) { field(message.sessionId); }
};

/// A visible host's answer. Broadcast.
struct SeekResponseMessage
{
    static constexpr Type Kind = Type::SeekResponse;
    uint64_t sessionId = 0;
    ByteVector sessionData;

    static void Fields(auto& message, auto&& field)
    {
        field(message.sessionId);
        field(message.sessionData);
    }
};

struct RequestJoinMessage
{
    static constexpr Type Kind = Type::RequestJoin;
    std::string addressList;
    ByteVector customData;
    uint64_t sessionId = 0;

    static void Fields(auto& message, auto&& field)
    {
        field(message.addressList);
        field(message.customData);
        field(message.sessionId);
    }
};

/// The host's refusal.
struct RequestJoinResponseMessage
{
    static constexpr Type Kind = Type::RequestJoinResponse;
    ByteVector customData; // as it came with the request
    uint32_t reason = 0;
    std::string reasonText;

    static void Fields(auto& message, auto&& field)
    {
        field(message.customData);
        field(message.reason);
        field(message.reasonText);
    }
};

/// To the host: these peers I know.
struct IntegrityCheckMessage
{
    static constexpr Type Kind = Type::IntegrityCheck;
    ByteVector peers; // ids

    static void Fields(auto& message, auto&& field) { field(message.peers); }
};

/// From the host.
struct AddPeerMessage
{
    static constexpr Type Kind = Type::AddPeer;
    std::string addressList;
    ByteVector customData;
    uint8_t peer = 0;
    uint8_t isHost = 0;
    uint8_t isRecipient = 0; // it is about the receiver itself

    static void Fields(auto& message, auto&& field)
    {
        field(message.addressList);
        field(message.customData);
        field(message.peer);
        field(message.isHost);
        field(message.isRecipient);
    }
};

/// From the host.
struct RemovePeerMessage
{
    static constexpr Type Kind = Type::RemovePeer;
    uint32_t reason = 0;
    std::string reasonText;
    uint8_t peer = 0;

    static void Fields(auto& message, auto&& field)
    {
        field(message.reason);
        field(message.reasonText);
        field(message.peer);
    }
};

/// To the host: I leave.
struct DropoutPeerMessage : RemovePeerMessage
{
    static constexpr Type Kind = Type::DropoutPeer;
};

struct GameDataMessage
{
    static constexpr Type Kind = Type::GameData;
    uint32_t channel = 0;
    ByteVector payload;

    static void Fields(auto& message, auto&& field)
    {
        field(message.channel);
        field(message.payload);
    }
};

struct GameVoiceMessage
{
    static constexpr Type Kind = Type::GameVoice;
    ByteVector payload;

    static void Fields(auto& message, auto&& field) { field(message.payload); }
};

/// Introduces a member to another one's address, so that both get a direct route.
struct RouteCheckMessage
{
    static constexpr Type Kind = Type::RouteCheck;
    uint64_t sessionId = 0;
    uint8_t peer = 0;   // the sender
    uint16_t count = 0; // how many route checks led to this one

    static void Fields(auto& message, auto&& field)
    {
        field(message.sessionId);
        field(message.peer);
        field(message.count);
    }
};

/// Says nothing, but the header in front of it acknowledges.
struct NudgeMessage
{
    static constexpr Type Kind = Type::Nudge;

    static void Fields(auto&, auto&&) {}
};

/// What the host shall pass on, or has passed on.
struct ProxyMessage
{
    static constexpr Type Kind = Type::Proxy;
    uint8_t source = 0;
    ByteVector targets; // ids
    ByteVector relay;   // one peer header for each target, then what all of them get

    static void Fields(auto& message, auto&& field)
    {
        field(message.source);
        field(message.targets);
        field(message.relay);
    }
};

struct PingMessage
{
    static constexpr Type Kind = Type::Ping;
    uint32_t timestamp = 0; // the sender's clock when it wants an answer
    uint32_t echo = 0;      // the timestamp that this answers, plus the time until the answer

    static void Fields(auto& message, auto&& field)
    {
        field(message.timestamp);
        field(message.echo);
    }
};

/// A part of a message that was too long for one datagram.
struct FragmentMessage
{
    static constexpr Type Kind = Type::Fragment;
    uint32_t group = 0; // the same for all parts
    uint8_t index = 0;
    uint8_t count = 0;
    ByteVector data;

    static void Fields(auto& message, auto&& field)
    {
        field(message.group);
        field(message.index);
        field(message.count);
        field(message.data);
    }
};

/// What members of a session tell each other, all other types being dealt with before.
using PeerMessage =
    std::variant<IntegrityCheckMessage, RequestJoinResponseMessage, AddPeerMessage, RemovePeerMessage,
                 DropoutPeerMessage, GameDataMessage, GameVoiceMessage, ProxyMessage>;

/// Invalid when there is no byte or the type is none of ours.
Type PeekType(std::span<const uint8_t> packet);

/// Short names for the log; empty for a type that is none.
const char* GetTypeName(Type type);

/// One line: how many messages of each type went out and came in since the last reset, and how many could not
/// be written and read since the start.
void LogMessageCounts();
void ResetMessageCounts();

class FieldWriter
{
public:
    /// Appends.
    FieldWriter(Type type, ByteVector& packet);

    template<std::unsigned_integral Number> void operator()(Number value)
    {
        for (size_t i = 0; i < sizeof(Number); ++i)
        {
            mPacket.push_back(uint8_t(value >> 8 * i));
        }
    }
    void operator()(std::span<const uint8_t> block);
    void operator()(const std::string& text);

    /// False when a field was too long; the packet is then as it was before.
    bool Finish();

private:
    ByteVector& mPacket;
    size_t mStart;
    Type mType;
    bool mFits = true;
};

class FieldReader
{
public:
    FieldReader(Type expected, std::span<const uint8_t> packet);

    template<std::unsigned_integral Number> void operator()(Number& value)
    {
        value = 0;
        const std::span<const uint8_t> bytes = Take(sizeof(Number));
        for (size_t i = 0; i < bytes.size(); ++i)
        {
            value = static_cast<Number>(value | static_cast<Number>(bytes[i]) << 8 * i);
        }
    }
    void operator()(ByteVector& block);
    void operator()(std::string& text);

    /// Whether all fields were there and nothing is left.
    bool Finish();

private:
    std::span<const uint8_t> Take(size_t size);
    std::span<const uint8_t> TakeBlock();

    std::span<const uint8_t> mRest;
    bool mIsGood;
};

/// Bytes of the message in a packet.
template<class Message> size_t GetSize(const Message& message)
{
    size_t size = 1;
    Message::Fields(message, [&size](const auto& field) {
        if constexpr (std::is_integral_v<std::remove_cvref_t<decltype(field)>>)
        {
            size += sizeof(field);
        }
        else
        {
            size += 2 + field.size();
        }
    });
    return size;
}

/// Appends the message to the packet. False, and nothing is appended, when a text or block is longer than
/// 65535 bytes.
template<class Message> bool Write(const Message& message, ByteVector& packet)
{
    packet.reserve(packet.size() + GetSize(message));
    FieldWriter writer(Message::Kind, packet);
    Message::Fields(message, writer);
    return writer.Finish();
}

/// False when the packet isn't exactly one message of this type; what the fields then hold is of no use.
template<class Message> bool Read(Message& message, std::span<const uint8_t> packet)
{
    FieldReader reader(Message::Kind, packet);
    Message::Fields(message, reader);
    return reader.Finish();
}

/// Reads whichever message it is. False when it is none of these, or damaged.
bool Read(PeerMessage& message, std::span<const uint8_t> packet);

}
