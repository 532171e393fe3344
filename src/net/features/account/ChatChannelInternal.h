#pragma once

#include <deque>
#include <string>
#include <vector>

#include "net/features/ChatInterface.h"

namespace Net
{

class ChatService;

/// A channel of the online service, as far as this machine knows it.
class ChatChannelInternal
{
public:
    static constexpr size_t MaxMessages = 200;

    ChatChannelInternal(ChatService& service, const ChatChannelInfo& listed);

    /// Takes name and member count from a new list of channels.
    void Update(const ChatChannelInfo& listed);

    uint32_t GetId() const { return mInfo.id; }
    const std::u16string& GetName() const { return mInfo.name; }
    bool IsJoined() const { return mInfo.isJoined; }
    bool IsJoining() const;
    ChatChannelInfo GetInfo() const;

    /// In the order in which they came.
    const std::vector<NamedUserID>& GetMembers() const { return mMembers; }
    /// Oldest first.
    const std::deque<ChatLine>& GetMessages() const { return mMessages; }

    // Requests; the number of the job.
    int JoinChannel();
    /// After a lost connection has come back.
    int Rejoin();
    int LeaveChannel();

    // What has happened.
    void SetJoined(std::vector<NamedUserID> members);
    void Leave();
    void AddMember(const NamedUserID& member);
    bool RemoveMember(UserId user);
    void AddMessage(const ChatLine& line);

private:
    int StartJoin(bool isRejoin);
    void CountMembers() { mInfo.memberCount = uint32_t(mMembers.size()); }

    ChatService* mService;
    ChatChannelInfo mInfo;
    std::vector<NamedUserID> mMembers;
    std::deque<ChatLine> mMessages;
};

}
