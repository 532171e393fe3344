#include "net/features/account/ChatInternal.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/IdText.h"
#include "net/features/account/AccountInternal.h"
#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

ChatInternal& ChatInternal::Get()
{
    return GetImplementation<ChatInternal>(NetworkManager::Get()->GetChatInterface());
}

namespace
{

constexpr std::u16string_view EncodedPrefix = u"external_";

class SendWhispersAsyncJob : public AsyncJob
{
public:
    SendWhispersAsyncJob(ChatService& service, std::vector<UserId> users, ChatLine line,
                         std::unique_ptr<Event> completion)
        : AsyncJob("SendWhispersAsyncJob"), mService(service), mUsers(std::move(users)),
          mLine(std::move(line)), mCompletion(std::move(completion))
    {}

    bool Step() override
    {
        for (const UserId user : std::exchange(mUsers, {}))
        {
            Send(user);
        }
        std::erase_if(mJobs, [](int job) { return !IsRequestRunning(job); });
        if (mJobs.empty() && mCompletion)
        {
            DispatchEvent(*mCompletion);
        }
        return !mJobs.empty();
    }

private:
    void Send(UserId user)
    {
        constexpr size_t LongestInLog = 127;
        if (mLine.text.size() > LongestInLog)
        {
            dbTimeStampedTracefAux("Sending encoded message %u bytes, to UserID %s", mLine.text.size(),
                                   FormatID(user));
        }
        else
        {
            dbTimeStampedTracefAux("Sending encoded message [%s], to UserID %s", mLine.text, FormatID(user));
        }
        mLine.user = user;
        mJobs.push_back(StartRequest(mService.CreateSendWhisperAsync(mLine)));
    }

    ChatService& mService;
    std::vector<UserId> mUsers; // who are still to get it
    ChatLine mLine;
    std::unique_ptr<Event> mCompletion;
    std::vector<int> mJobs;
};

}

ChatInternal::ChatInternal(ChatService& service, AccountInternal& account)
    : mService(service), mAccount(account),
      mCache(
          [this](const std::vector<ChatChannelInfo>& listed) { UpdateChannels(listed); },
          [this](Cache::Batch batch) { return mService.CreateChatChannelsAsync(mCache, std::move(batch)); })
{}

// Channels

const ChatChannelInternal* ChatInternal::FindChannel(uint32_t channel) const
{
    const auto found = std::ranges::find(mChannels, channel, &ChatChannelInternal::GetId);
    return found == mChannels.end() ? nullptr : &*found;
}

ChatChannelInternal* ChatInternal::FindChannel(uint32_t channel)
{
    return const_cast<ChatChannelInternal*>(std::as_const(*this).FindChannel(channel));
}

void ChatInternal::UpdateChannels(const std::vector<ChatChannelInfo>& listed)
{
    std::erase_if(mChannels, [&](const ChatChannelInternal& channel) {
        return !std::ranges::count(listed, channel.GetId(), &ChatChannelInfo::id);
    });
    for (const ChatChannelInfo& info : listed)
    {
        if (ChatChannelInternal* channel = FindChannel(info.id))
        {
            channel->Update(info);
        }
        else
        {
            mChannels.emplace_back(mService, info);
        }
    }
}

bool ChatInternal::GetChannels(std::vector<ChatChannelInfo>& channels)
{
    mCache.Lookup();
    channels.clear();
    for (const ChatChannelInternal& channel : mChannels)
    {
        channels.push_back(channel.GetInfo());
    }
    return true;
}

bool ChatInternal::GetChannelName(uint32_t id, std::u16string& name) const
{
    const ChatChannelInternal* channel = FindChannel(id);
    if (channel)
    {
        name = channel->GetName();
    }
    return channel;
}

void ChatInternal::JoinChannel(uint32_t id)
{
    if (ChatChannelInternal* channel = FindChannel(id))
    {
        channel->JoinChannel();
    }
}

void ChatInternal::LeaveChannel(uint32_t id)
{
    if (ChatChannelInternal* channel = FindChannel(id))
    {
        channel->LeaveChannel();
    }
}

void ChatInternal::RejoinChannels()
{
    RefreshChannels();
    for (ChatChannelInternal& channel : mChannels)
    {
        if (channel.IsJoined())
        {
            channel.Rejoin();
        }
    }
}

void ChatInternal::LeaveAllChannels()
{
    for (ChatChannelInternal& channel : mChannels)
    {
        if (channel.IsJoined())
        {
            channel.LeaveChannel();
        }
    }
}

bool ChatInternal::GetChannelHistory(uint32_t id, std::vector<ChatLine>& lines) const
{
    const ChatChannelInternal* channel = FindChannel(id);
    if (!channel || !channel->IsJoined())
    {
        return false;
    }
    lines.assign(channel->GetMessages().begin(), channel->GetMessages().end());
    return true;
}

bool ChatInternal::GetChannelUsers(uint32_t id, std::vector<UserInfo>& users)
{
    users.clear();
    const ChatChannelInternal* channel = FindChannel(id);
    if (!channel || !channel->IsJoined())
    {
        return false;
    }
    for (const NamedUserID& member : channel->GetMembers())
    {
        users.push_back(mAccount.GetUserInfo(member.name));
        users.back().id = member.id; // the lookup by name may still be under way
    }
    return true;
}

void ChatInternal::OnJoinComplete(const JoinChannelEvent& outcome, std::vector<NamedUserID> members)
{
    if (ChatChannelInternal* channel = FindChannel(outcome.joined); channel && outcome.success)
    {
        channel->SetJoined(std::move(members));
    }
    DispatchEvent(outcome);
}

void ChatInternal::OnChannelLeft(uint32_t id)
{
    if (ChatChannelInternal* channel = FindChannel(id))
    {
        channel->Leave();
    }
}

void ChatInternal::OnUserJoined(uint32_t id, const NamedUserID& member)
{
    if (ChatChannelInternal* channel = FindChannel(id))
    {
        channel->AddMember(member);
    }
}

void ChatInternal::OnUserLeft(uint32_t id, const NamedUserID& member)
{
    ChatChannelInternal* channel = FindChannel(id);
    if (!channel || !channel->RemoveMember(member.id))
    {
        const auto number = uint64_t(member.id);
        dbTimeStampedTracefAux("Asked to remove user %08x:%08x :%s that doesn't exist",
                               uint32_t(number >> 32), uint32_t(number), member.name);
        return;
    }
    DispatchEvent(UserLeftChannelEvent(member, id));
}

void ChatInternal::OnChatLine(const ChatLine& line)
{
    if (ChatChannelInternal* channel = FindChannel(line.channel))
    {
        channel->AddMessage(line);
    }
}

// Saying something

std::u16string ChatInternal::Prepare(const std::u16string& text) const
{
    const size_t first = text.find_first_not_of(u' ');
    if (first == std::u16string::npos)
    {
        return {};
    }
    const std::u16string trimmed = text.substr(first, text.find_last_not_of(u' ') + 1 - first);
    return mIsFilterOn ? FilterText(trimmed) : trimmed;
}

std::u16string ChatInternal::FilterText(const std::u16string& text) const
{
    std::u16string filtered = text;
    for (auto end = filtered.begin(); end != filtered.end();)
    {
        const auto begin = std::find_if(end, filtered.end(), Crt::IsWAlnum);
        end = std::find_if_not(begin, filtered.end(), Crt::IsWAlnum);
        const std::u16string_view word(begin, end);
        if (std::ranges::any_of(mFilterWords,
                                [word](const auto& bad) { return Crt::WcsICmp(word, bad) == 0; }))
        {
            std::fill(begin, end, u'*');
        }
    }
    return filtered;
}

void ChatInternal::SendText(uint32_t channel, const std::u16string& text)
{
    const ChatLine line{UserId::None, {}, Prepare(text), channel, {}};
    if (!line.text.empty())
    {
        StartRequest(mService.CreateSendTextAsync(line), SendTextEvent(line, false));
    }
}

void ChatInternal::SendMatchTextToPlayer(UserId user, MatchChatKind kind, const std::u16string& text)
{
    MatchInterface* match = NetworkManager::Get()->GetMatchInterface();
    if (const std::u16string prepared = Prepare(text); match && !prepared.empty())
    {
        match->SendChatToPlayer(user, kind, prepared);
    }
}

void ChatInternal::SendMatchText(MatchChatKind kind, const std::u16string& text)
{
    MatchInterface* match = NetworkManager::Get()->GetMatchInterface();
    if (const std::u16string prepared = Prepare(text); match && !prepared.empty())
    {
        match->SendChatToAll(kind, prepared);
    }
}

void ChatInternal::SendWhisper(UserId user, const std::u16string& name, const std::u16string& text)
{
    ChatLine line{user, name, Prepare(text), NoChatChannel, {}};
    if (line.user == UserId::None)
    {
        mAccount.GetUserID(line.name, line.user);
    }
    if (line.name.empty())
    {
        mAccount.GetUserName(line.user, line.name);
    }
    if (!line.text.empty())
    {
        StartRequest(mService.CreateSendWhisperAsync(line),
                     WhisperSentEvent(line, WhisperSentEvent::Result::CallFailed));
    }
}

void ChatInternal::OnWhisperSent(const ChatLine& line, WhisperSentEvent::Result result)
{
    if (line.extra.empty())
    {
        DispatchEvent(WhisperSentEvent(line, result));
    }
}

void ChatInternal::SendEncodedWhispers(const std::vector<UserId>& users, const std::u16string& payload,
                                       const std::u16string& text)
{
    StartEncodedWhispers(users, std::u16string(EncodedPrefix) + payload, text);
}

void ChatInternal::StartEncodedWhispers(const std::vector<UserId>& users, const std::u16string& extra,
                                        const std::u16string& text, std::unique_ptr<Event> completion)
{
    StartRequest(std::make_unique<SendWhispersAsyncJob>(
        mService, users, ChatLine{UserId::None, {}, text, NoChatChannel, extra}, std::move(completion)));
}

bool ChatInternal::StripEncodedPrefix(std::u16string& extra)
{
    if (!extra.starts_with(EncodedPrefix))
    {
        return false;
    }
    extra.erase(0, EncodedPrefix.size());
    return true;
}

}
