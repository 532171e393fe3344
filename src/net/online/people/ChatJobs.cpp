#include "net/online/people/ChatJobs.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "kits/fault/Utf.h"
#include "net/cache/StatsCaches.h"
#include "net/cache/UserCaches.h"
#include "net/core/Listener.h"
#include "net/features/account/ChatInternal.h"
#include "net/online/Requests.h"
#include "net/online/people/LeaderboardJobs.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

class QuazalGetChatChannelsAsync : public BatchJob
{
public:
    static constexpr char Name[] = "GetChatChannelsAsync";

    QuazalGetChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch)
        : BatchJob(Name, Name, cache, std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetChatChannels(Begin(), Session().GetMessagingProtocol(), &mIds, &mNames, &mCounts);
    }

    void StoreResults() override
    {
        if (mIds.size() != mNames.size() || mIds.size() != mCounts.size())
        {
            dbTimeStampedTracefAux("%s : Inconsistent counts returned from the server with chatChannelGIDS = "
                                   "[%u], chatChannelNubmers = [%u], chatChannels = [%u].",
                                   Name, mIds.size(), mCounts.size(), mNames.size());
            return;
        }
        auto& entry = TakeFirst<ChatChannelEntry>();
        entry.channels.clear();
        for (size_t i = 0; i < mIds.size(); ++i)
        {
            entry.channels.push_back({.id = mIds[i], .name = mNames[i].GetText(), .memberCount = mCounts[i]});
        }
        mCache.MarkValid(entry);
    }

    std::vector<uint32_t> mIds, mCounts;
    std::vector<Quazal::String> mNames;
};

class QuazalSendTextAsyncJob : public CallJob<>
{
public:
    explicit QuazalSendTextAsyncJob(ChatLine line)
        : CallJob(Needs::Profile, "SendTextAsyncJob"), mLine(std::move(line))
    {}

private:
    bool Advance() override
    {
        if (!std::exchange(mIsSent, true))
        {
            Session().SendChannelText(mLine.extra, mCall, mLine.channel, mLine.text);
            return true;
        }
        DispatchEvent(SendTextEvent(mLine, mCall.HasSucceeded()));
        return false;
    }

    void GiveUp() override { DispatchEvent(SendTextEvent(mLine, false)); }

    const ChatLine mLine;
    bool mIsSent = false;
};

void SendChannelNotice(uint32_t channel, std::u16string subject, std::u16string text)
{
    StartRequest(std::make_unique<QuazalSendTextAsyncJob>(
        ChatLine{UserId::None, {}, std::move(text), channel, std::move(subject)}));
}

/// A channel that refuses is given up for another one, picked at random, until none is left.
class QuazalJoinChannelAsync : public CallJob<JoinChannelAsyncJob>
{
public:
    QuazalJoinChannelAsync(uint32_t wanted, bool again)
        : CallJob(Needs::Profile, wanted, again), mTarget(wanted)
    {}

private:
    using Result = JoinChannelEvent::Result;

    enum class Stage
    {
        Starting,
        Joining,
        ListingMembers
    };

    bool Advance() override
    {
        if (mStage == Stage::Starting)
        {
            return Start();
        }
        if (mStage == Stage::ListingMembers)
        {
            return mCall.HasSucceeded() ? Enter() : End(Result::NoChannel);
        }
        if (!mCall.HasSucceeded())
        {
            return TryAnother();
        }
        Quazal::CallGetChannelParticipants(Begin(), Session().GetMatchProtocol(), mTarget, &mParticipants);
        mStage = Stage::ListingMembers;
        return true;
    }

    void GiveUp() override { End(Result::NoChannel); }

    bool Start()
    {
        const std::vector<AsyncJob*> joins = FindRequests(Name);
        const auto first = std::ranges::find(
            joins, channel, [](AsyncJob* job) { return static_cast<JoinChannelAsyncJob*>(job)->channel; });
        if (*first != this)
        {
            dbTimeStampedTracefAux("%s: Join to channel %u already in progress", Name, channel);
            return End(Result::InProgress);
        }
        ChatInternal::Get().GetChannels(mCandidates);
        return Participate();
    }

    bool Participate()
    {
        dbTimeStampedTracefAux("%s: Joining channel %u", Name, channel);
        Session().GetMatchMakingClient()->Participate(Begin(), mTarget, u"");
        mStage = Stage::Joining;
        return true;
    }

    bool TryAnother()
    {
        isRejoin = false;
        if (const auto refused = std::ranges::find(mCandidates, mTarget, &ChatChannelInfo::id);
            refused != mCandidates.end())
        {
            dbTimeStampedTracefAux("Removing channel %s from list of joinable channels", refused->name);
            mCandidates.erase(refused);
        }
        if (mCandidates.empty())
        {
            return End(Result::NoChannel);
        }
        const uint32_t next = mCandidates[Crt::RandStrong() % mCandidates.size()].id;
        dbTimeStampedTracefAux(
            "QuazalJoinChannelAsync - could not join channel %d, trying to join channel %d instead.", mTarget,
            next);
        mTarget = next;
        return Participate();
    }

    bool Enter()
    {
        const auto self = UserId(Session().GetPrincipalId());
        UserStatsCache& statistics = *FindCache<UserStatsCache>();
        std::vector<NamedUserID> members;
        for (const Quazal::ParticipantEntry& participant : mParticipants)
        {
            const NamedUserID member{UserId(participant.PID), participant.Name.GetText()};
            FindCache<UserStatusCache>()->SetUserStatus(member.id, UserStatusEntry::Online);
            if (member.id != self)
            {
                statistics.StoreStats(
                    {member.id, member.name, StatsKind::Best, ToStatsEntries(participant.Stats)});
            }
            RememberUser(member);
            members.push_back(member);
        }

        // The others learn of the newcomer by this notice alone, so it goes out without statistics too.
        std::string text;
        if (const UserStats& own = statistics.FindStats(self, true).stats; own.kind != StatsKind::None)
        {
            own.ToString(text);
        }
        SendChannelNotice(mTarget, ChatService::JoinNotice, Fault::ToWide(text));
        return End(Result::Joined, std::move(members));
    }

    bool End(Result result, std::vector<NamedUserID> members = {})
    {
        // The service counts the player as a member even when the list of members could not be had.
        const bool isMember = result == Result::Joined || mStage == Stage::ListingMembers;
        const uint32_t joined = isMember ? mTarget : NoChatChannel;
        ChatInternal::Get().OnJoinComplete(JoinChannelEvent(channel, joined, isRejoin, result),
                                           std::move(members));
        return false;
    }

    Stage mStage = Stage::Starting;
    uint32_t mTarget;
    std::vector<ChatChannelInfo> mCandidates;
    std::vector<Quazal::ParticipantEntry> mParticipants;
};

class QuazalSendWhisperAsyncJob : public OneCallJob
{
public:
    explicit QuazalSendWhisperAsyncJob(ChatLine line)
        : OneCallJob(ChatService::WhisperJobName), mLine(std::move(line)),
          mChecksStatus(mLine.user != UserId::None || mLine.extra.empty())
    {}

private:
    using Result = WhisperSentEvent::Result;

    Readiness Prepare() override
    {
        if (mLine.user == UserId::None)
        {
            const UserIDEntry& entry = FindCache<UserIDCache>()->FindByName(mLine.name);
            if (!entry.IsValid())
            {
                return entry.state == CacheEntry::State::Pending ? Readiness::Wait
                                                                 : Refuse(Result::UnknownUser);
            }
            mLine.user = entry.user.id;
        }
        if (!mChecksStatus)
        {
            return Readiness::Ready;
        }
        const UserStatusEntry& entry = FindCache<UserStatusCache>()->Lookup(mLine.user);
        if (entry.isQueued)
        {
            return Readiness::Wait;
        }
        return entry.IsValid() && entry.status == UserStatusEntry::Online ? Readiness::Ready
                                                                          : Refuse(Result::NotOnline);
    }

    Readiness Refuse(Result reason)
    {
        mFailure = reason;
        return Readiness::Refused;
    }

    void StartCall() override
    {
        auto message = std::make_unique<Quazal::TextMessage>();
        message->subject = mLine.extra;
        message->body = mLine.text;
        Session().GetMessagingClient()->Deliver(
            Begin(), Quazal::MessageRecipient{Quazal::MessageRecipient::Principal, ToPrincipalId(mLine.user)},
            Quazal::CustomDataHolder<Quazal::UserMessage>(message.release()));
    }

    void Finish(bool succeeded) override
    {
        ChatInternal::Get().OnWhisperSent(mLine, succeeded ? Result::Sent : mFailure);
    }

    ChatLine mLine;
    const bool mChecksStatus;
    Result mFailure = Result::CallFailed;
};

class QuazalLeaveChannelAsyncJob : public OneCallJob
{
public:
    explicit QuazalLeaveChannelAsyncJob(uint32_t channel)
        : OneCallJob(ChatService::LeaveJobName), mChannel(channel)
    {}

private:
    void StartCall() override
    {
        SendChannelNotice(mChannel, ChatService::LeaveNotice, {});
        Session().GetMatchMakingClient()->CancelParticipation(Begin(), mChannel, u"");
    }

    void Finish(bool succeeded) override
    {
        ChatInternal::Get().OnChannelLeft(mChannel);
        DispatchEvent(LeaveChannelEvent(succeeded, mChannel));
    }

    /// Without a session one is in no channel.
    void GiveUp() override { Finish(true); }

    const uint32_t mChannel;
};

}

ChatService::Job QuazalChatService::CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetChatChannelsAsync>(cache, std::move(batch));
}

std::unique_ptr<JoinChannelAsyncJob> QuazalChatService::CreateJoinChannelAsync(uint32_t channel,
                                                                               bool isRejoin)
{
    return std::make_unique<QuazalJoinChannelAsync>(channel, isRejoin);
}

ChatService::Job QuazalChatService::CreateSendTextAsync(const ChatLine& line)
{
    return std::make_unique<QuazalSendTextAsyncJob>(line);
}

ChatService::Job QuazalChatService::CreateSendWhisperAsync(const ChatLine& line)
{
    return std::make_unique<QuazalSendWhisperAsyncJob>(line);
}

ChatService::Job QuazalChatService::CreateLeaveChannelAsync(uint32_t channel)
{
    return std::make_unique<QuazalLeaveChannelAsyncJob>(channel);
}

}
