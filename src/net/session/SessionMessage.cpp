#include "net/session/SessionMessage.h"

#include <array>

#include "kits/fault/Fault.h"

namespace Net::SessionMessage
{
namespace
{
constexpr size_t MaxBlockSize = 65535;
constexpr size_t TypeCount = size_t(Type::Count);

struct Counts
{
    std::array<uint32_t, TypeCount> sent, received;
    uint32_t sendErrors, receiveErrors;
};

Counts sCounts = {}; // of all sessions, under the network lock
}

Type PeekType(std::span<const uint8_t> packet)
{
    return packet.empty() || packet[0] >= TypeCount ? Type::Invalid : static_cast<Type>(packet[0]);
}

const char* GetTypeName(Type type)
{
    static constexpr std::array<const char*, TypeCount> names = {
        "inval", "seek",  "join", "integ", "seek_reply", "join_reply", "add",  "remove", "drop",
        "data",  "voice", "rchk", "nudge", "peerhdr",    "proxy",      "ping", "frag"};
    return type < Type::Count ? names[size_t(type)] : "";
}

void LogMessageCounts()
{
    std::string line = "MessageCounts: ";
    for (size_t type = 0; type < TypeCount; ++type)
    {
        line += std::string(GetTypeName(static_cast<Type>(type))) + '=' + std::to_string(sCounts.sent[type]) +
                '/' + std::to_string(sCounts.received[type]) + ", ";
    }
    dbTimeStampedTracefAux("%sErrors=%u/%u", line, sCounts.sendErrors, sCounts.receiveErrors);
}

void ResetMessageCounts()
{
    sCounts.sent = sCounts.received = {};
}

FieldWriter::FieldWriter(Type type, ByteVector& packet) : mPacket(packet), mStart(packet.size()), mType(type)
{
    mPacket.push_back(uint8_t(type));
}

void FieldWriter::operator()(std::span<const uint8_t> block)
{
    if (block.size() > MaxBlockSize)
    {
        mFits = false;
        return;
    }
    (*this)(uint16_t(block.size()));
    mPacket.insert(mPacket.end(), block.begin(), block.end());
}

void FieldWriter::operator()(const std::string& text)
{
    (*this)(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
}

bool FieldWriter::Finish()
{
    if (mFits)
    {
        ++sCounts.sent[size_t(mType)];
    }
    else
    {
        mPacket.resize(mStart);
        ++sCounts.sendErrors;
    }
    return mFits;
}

FieldReader::FieldReader(Type expected, std::span<const uint8_t> packet)
    : mRest(packet), mIsGood(PeekType(packet) == expected)
{
    if (mIsGood)
    {
        mRest = mRest.subspan(1);
        ++sCounts.received[size_t(expected)];
    }
}

std::span<const uint8_t> FieldReader::Take(size_t size)
{
    mIsGood = mIsGood && size <= mRest.size();
    if (!mIsGood)
    {
        return {};
    }
    const std::span<const uint8_t> bytes = mRest.first(size);
    mRest = mRest.subspan(size);
    return bytes;
}

std::span<const uint8_t> FieldReader::TakeBlock()
{
    uint16_t size;
    (*this)(size);
    return Take(size);
}

void FieldReader::operator()(ByteVector& block)
{
    const std::span<const uint8_t> bytes = TakeBlock();
    block.assign(bytes.begin(), bytes.end());
}

void FieldReader::operator()(std::string& text)
{
    const std::span<const uint8_t> bytes = TakeBlock();
    text.assign(bytes.begin(), bytes.end());
}

bool FieldReader::Finish()
{
    mIsGood = mIsGood && mRest.empty();
    sCounts.receiveErrors += !mIsGood;
    return mIsGood;
}

namespace
{
template<class Message> bool ReadAs(PeerMessage& message, std::span<const uint8_t> packet)
{
    return Read(message.emplace<Message>(), packet);
}
}

bool Read(PeerMessage& message, std::span<const uint8_t> packet)
{
    switch (PeekType(packet))
    {
    case Type::IntegrityCheck:
        return ReadAs<IntegrityCheckMessage>(message, packet);
    case Type::RequestJoinResponse:
        return ReadAs<RequestJoinResponseMessage>(message, packet);
    case Type::AddPeer:
        return ReadAs<AddPeerMessage>(message, packet);
    case Type::RemovePeer:
        return ReadAs<RemovePeerMessage>(message, packet);
    case Type::DropoutPeer:
        return ReadAs<DropoutPeerMessage>(message, packet);
    case Type::GameData:
        return ReadAs<GameDataMessage>(message, packet);
    case Type::GameVoice:
        return ReadAs<GameVoiceMessage>(message, packet);
    case Type::Proxy:
        return ReadAs<ProxyMessage>(message, packet);
    default:
        return false;
    }
}

}
