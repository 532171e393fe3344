#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/UserInfo.h"

namespace Net
{

inline constexpr uint32_t NoChatChannel = ~uint32_t(0);

struct ChatChannelInfo
{
    uint32_t id = NoChatChannel;
    std::u16string name;
    bool isJoined = false, isJoining = false;
    uint32_t memberCount = 0;
};

struct ChatLine
{
    UserId user = UserId::None; // who said it; of a whisper that was sent, who got it
    std::u16string name, text;
    uint32_t channel = NoChatChannel;
    std::u16string extra; // of a whisper that is meant for the program
};

/// The audience of a line in a match's lobby. Peers may send any other number.
enum class MatchChatKind : uint8_t
{
    Everybody = 0,
    Team = 1,
    Notice = 2,
    Unset = 255
};

template<int type> struct ChatLineEvent : NumberedEvent<ChatEvent, type>
{
    explicit ChatLineEvent(ChatLine said, bool succeeded = true)
        : NumberedEvent<ChatEvent, type>(succeeded), line(std::move(said))
    {}
    ChatLine line;
};
using SendTextEvent = ChatLineEvent<0>;
using ChatReceivedEvent = ChatLineEvent<1>;
using WhisperReceivedEvent = ChatLineEvent<4>;
using SystemWhisperReceivedEvent = ChatLineEvent<5>;

/// Another player of the match has said something. One's own lines don't come back.
struct SessionChatMessageEvent : ChatLineEvent<2>
{
    SessionChatMessageEvent(ChatLine said, MatchChatKind as) : ChatLineEvent(std::move(said)), kind(as) {}
    MatchChatKind kind;
};

struct WhisperSentEvent : ChatLineEvent<3>
{
    enum class Result : uint32_t
    {
        Sent = 1,
        CallFailed = 2,
        UnknownUser = 3,
        NotOnline = 4
    };

    WhisperSentEvent(ChatLine said, Result told)
        : ChatLineEvent(std::move(said), told == Result::Sent), result(told)
    {}
    Result result;
};

struct GetChatChannelsEvent : NumberedEvent<ChatEvent, 6>
{
    explicit GetChatChannelsEvent(std::vector<ChatChannelInfo> list) : channels(std::move(list)) {}
    std::vector<ChatChannelInfo> channels;
};

struct JoinChannelEvent : NumberedEvent<ChatEvent, 7>
{
    enum class Result : int32_t
    {
        Joined = 0,
        InProgress = 1,
        AlreadyJoined = 2,
        NoChannel = 3
    };

    JoinChannelEvent(uint32_t wanted, uint32_t got, bool again, Result told)
        : NumberedEvent(told == Result::Joined), requested(wanted), joined(got), isRejoin(again), result(told)
    {}
    uint32_t requested, joined; // a full channel leads to another
    bool isRejoin;
    Result result;
};

template<int type> struct ChannelMemberEvent : NumberedEvent<ChatEvent, type>
{
    ChannelMemberEvent(NamedUserID who, uint32_t where) : user(std::move(who)), channel(where) {}
    NamedUserID user;
    uint32_t channel;
};
using UserJoinedChannelEvent = ChannelMemberEvent<8>;
using UserLeftChannelEvent = ChannelMemberEvent<10>;

struct LeaveChannelEvent : NumberedEvent<ChatEvent, 9>
{
    LeaveChannelEvent(bool succeeded, uint32_t left) : NumberedEvent(succeeded), channel(left) {}
    uint32_t channel;
};

/// Something that the service itself has to tell about the user of that name.
struct ServiceNoticeEvent : ChatLineEvent<11>
{
    static constexpr uint32_t NoticeTypeCount = 8;

    ServiceNoticeEvent(ChatLine told, uint32_t type) : ChatLineEvent(std::move(told)), noticeType(type) {}
    uint32_t noticeType;
};

/// The online service's channels, whispers, and the chat of a match's lobby. Texts are trimmed and, while the
/// filter is on, filtered; when nothing remains, nothing is sent. Unknown channels give false, or nothing.
class ChatInterface : public NetworkMemoryPool
{
public:
    virtual ~ChatInterface() = default;

    /// The channels known so far. Fetches an old list again.
    virtual bool GetChannels(std::vector<ChatChannelInfo>& channels) = 0;
    virtual bool GetChannelName(uint32_t channel, std::u16string& name) const = 0;
    virtual void JoinChannel(uint32_t channel) = 0;
    virtual void LeaveChannel(uint32_t channel) = 0;

    // False unless the channel is joined.
    virtual bool GetChannelHistory(uint32_t channel, std::vector<ChatLine>& lines) const = 0;
    virtual bool GetChannelUsers(uint32_t channel, std::vector<UserInfo>& users) = 0;

    virtual void SendText(uint32_t channel, const std::u16string& text) = 0;

    virtual void SendMatchTextToPlayer(UserId user, MatchChatKind kind, const std::u16string& text) = 0;
    virtual void SendMatchText(MatchChatKind kind, const std::u16string& text) = 0;

    /// Id or name will do.
    virtual void SendWhisper(UserId user, const std::u16string& name, const std::u16string& text) = 0;
    void SendWhisperToName(const std::u16string& name, const std::u16string& text)
    {
        SendWhisper(UserId::None, name, text);
    }
    void SendWhisperToUser(UserId user, const std::u16string& text) { SendWhisper(user, {}, text); }

    /// They arrive as SystemWhisperReceivedEvent, the payload as its extra text.
    virtual void SendEncodedWhispers(const std::vector<UserId>& users, const std::u16string& payload,
                                     const std::u16string& text) = 0;

    virtual void SetProfanityFilter(bool on) = 0;
    virtual bool IsProfanityFilterOn() const = 0;
    virtual void SetFilterWords(std::vector<std::u16string> words) = 0;
    /// Whole words of the list become stars, whether the filter is on or not.
    virtual std::u16string FilterText(const std::u16string& text) const = 0;
};

}
