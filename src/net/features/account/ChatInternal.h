#pragma once

#include <memory>

#include "net/cache/ChatChannelCache.h"
#include "net/features/ChatInterface.h"
#include "net/features/account/ChatChannelInternal.h"

namespace Net
{

class AccountInternal;

class ChatInternal : public ChatInterface
{
public:
    static ChatInternal& Get();

    ChatInternal(ChatService& service, AccountInternal& account);

    bool GetChannels(std::vector<ChatChannelInfo>& channels) override;
    bool GetChannelName(uint32_t channel, std::u16string& name) const override;
    void JoinChannel(uint32_t channel) override;
    void LeaveChannel(uint32_t channel) override;
    bool GetChannelHistory(uint32_t channel, std::vector<ChatLine>& lines) const override;
    bool GetChannelUsers(uint32_t channel, std::vector<UserInfo>& users) override;

    void SendText(uint32_t channel, const std::u16string& text) override;
    void SendMatchTextToPlayer(UserId user, MatchChatKind kind, const std::u16string& text) override;
    void SendMatchText(MatchChatKind kind, const std::u16string& text) override;
    void SendWhisper(UserId user, const std::u16string& name, const std::u16string& text) override;
    void SendEncodedWhispers(const std::vector<UserId>& users, const std::u16string& payload,
                             const std::u16string& text) override;

    void SetProfanityFilter(bool on) override { mIsFilterOn = on; }
    bool IsProfanityFilterOn() const override { return mIsFilterOn; }
    void SetFilterWords(std::vector<std::u16string> words) override { mFilterWords = std::move(words); }
    std::u16string FilterText(const std::u16string& text) const override;

    // For the other features.

    void RefreshChannels() { mCache.QueueRefresh(); }
    void RejoinChannels();
    void LeaveAllChannels();
    /// Whispers between programs; `extra` tells the receiver whose they are. `completion`, if there is one,
    /// is dispatched when all have gone out or failed.
    void StartEncodedWhispers(const std::vector<UserId>& users, const std::u16string& extra,
                              const std::u16string& text, std::unique_ptr<Event> completion = nullptr);

    // For the service's jobs and notifications.

    /// Announces it.
    void OnJoinComplete(const JoinChannelEvent& outcome, std::vector<NamedUserID> members);
    void OnChannelLeft(uint32_t channel);
    void OnUserJoined(uint32_t channel, const NamedUserID& member);
    /// Announces it, when he was a member.
    void OnUserLeft(uint32_t channel, const NamedUserID& member);
    void OnChatLine(const ChatLine& line);
    /// Announces it, unless it was one between programs.
    void OnWhisperSent(const ChatLine& line, WhisperSentEvent::Result result);

    /// Turns the extra text of one of SendEncodedWhispers' whispers back into its payload. False: it is none.
    static bool StripEncodedPrefix(std::u16string& extra);

private:
    void UpdateChannels(const std::vector<ChatChannelInfo>& listed);
    const ChatChannelInternal* FindChannel(uint32_t channel) const;
    ChatChannelInternal* FindChannel(uint32_t channel);
    /// Empty: nothing is to be sent.
    std::u16string Prepare(const std::u16string& text) const;

    ChatService& mService;
    AccountInternal& mAccount;
    ChatChannelCache mCache;
    std::vector<ChatChannelInternal> mChannels;
    bool mIsFilterOn = false;
    std::vector<std::u16string> mFilterWords;
};

}
