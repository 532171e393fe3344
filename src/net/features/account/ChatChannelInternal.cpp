#include "net/features/account/ChatChannelInternal.h"

#include <algorithm>

#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

ChatChannelInternal::ChatChannelInternal(ChatService& service, const ChatChannelInfo& listed)
    : mService(&service)
{
    mInfo.id = listed.id;
    Update(listed);
}

void ChatChannelInternal::Update(const ChatChannelInfo& listed)
{
    mInfo.name = listed.name;
    mInfo.memberCount = listed.memberCount;
}

bool ChatChannelInternal::IsJoining() const
{
    return IsAnyRequest<JoinChannelAsyncJob>([this](const auto& job) { return job.channel == mInfo.id; });
}

ChatChannelInfo ChatChannelInternal::GetInfo() const
{
    ChatChannelInfo info = mInfo;
    info.isJoining = IsJoining();
    return info;
}

int ChatChannelInternal::JoinChannel()
{
    if (!IsJoined())
    {
        return StartJoin(false);
    }
    return StartRequest(std::make_unique<PostEventAsync>(
        std::make_unique<JoinChannelEvent>(NoChatChannel, NoChatChannel, false,
                                           JoinChannelEvent::Result::AlreadyJoined),
        "Net::ChatChannelInternal::JoinChannel"));
}

int ChatChannelInternal::Rejoin()
{
    mMembers.clear();
    mInfo.isJoined = false;
    return StartJoin(true);
}

int ChatChannelInternal::StartJoin(bool isRejoin)
{
    return StartRequest(
        mService->CreateJoinChannelAsync(mInfo.id, isRejoin),
        JoinChannelEvent(mInfo.id, NoChatChannel, isRejoin, JoinChannelEvent::Result::NoChannel));
}

int ChatChannelInternal::LeaveChannel()
{
    return StartRequest(mService->CreateLeaveChannelAsync(mInfo.id), LeaveChannelEvent(false, mInfo.id));
}

void ChatChannelInternal::SetJoined(std::vector<NamedUserID> members)
{
    mInfo.isJoined = true;
    mMembers = std::move(members);
    CountMembers();
}

void ChatChannelInternal::Leave()
{
    mInfo.isJoined = false;
    if (!mMembers.empty())
    {
        mInfo.memberCount = uint32_t(mMembers.size() - 1);
        mMembers.clear();
    }
}

void ChatChannelInternal::AddMember(const NamedUserID& member)
{
    if (!std::ranges::count(mMembers, member.id, &NamedUserID::id))
    {
        mMembers.push_back(member);
    }
    CountMembers();
}

bool ChatChannelInternal::RemoveMember(UserId user)
{
    if (std::erase_if(mMembers, [user](const NamedUserID& one) { return one.id == user; }) == 0)
    {
        return false;
    }
    CountMembers();
    return true;
}

void ChatChannelInternal::AddMessage(const ChatLine& line)
{
    mMessages.push_back(line);
    if (mMessages.size() > MaxMessages)
    {
        mMessages.pop_front();
    }
}

}
