#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "net/core/NetworkManager.h"
#include "net/core/Text.h"
#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/online/Requests.h"

// The team: who is in it, and what its members whisper to each other.

namespace Net
{

namespace
{
constexpr char16_t TeamTextSubject[] = u"AS:PartyMsg", TeamDataSubject[] = u"AS:PartyD",
                   HostedSubject[] = u"AS:AHosted";

constexpr size_t MaxTeamData = 8192; // of its text, and of the bytes that come out of one
}

bool AutomatchInternal::IsCreatingTeam()
{
    return IsRequestRunning(AutomatchService::CreatePartyJobName);
}

bool AutomatchInternal::IsDestroyingTeam()
{
    return IsRequestRunning(AutomatchService::DestroyPartyJobName);
}

bool AutomatchInternal::IsInTeam()
{
    return !mTeam.members.empty() || IsCreatingTeam() || IsDestroyingTeam();
}

bool AutomatchInternal::IsTeamLeader()
{
    return IsCreatingTeam() || (!mTeam.members.empty() && mTeam.members.front().id == GetLocalUser().id);
}

bool AutomatchInternal::IsMember(UserId user) const
{
    return std::ranges::count(mTeam.members, user, &NamedUserID::id) > 0;
}

bool AutomatchInternal::GetMembers(std::vector<AutomatchPartyMember>& members)
{
    members.clear();
    if (!IsInTeam())
    {
        return false;
    }
    const UserId local = GetLocalUser().id;
    const auto add = [&](const NamedUserID& user, bool hasJoined) {
        members.push_back({user.name, user.id, hasJoined, 0});
        if (user.id != local)
        {
            mAdvertisements.LookupPing(user.id, members.back().ping);
        }
    };
    for (const NamedUserID& member : mTeam.members)
    {
        add(member, true);
    }
    std::vector<InvitationInfo> sent;
    NetworkManager::Get()->GetInvitationInterface()->GetSentInvitations(InvitationInfo::Party,
                                                                        LocalController, sent);
    for (const InvitationInfo& invitation : sent)
    {
        if (invitation.kind == InvitationInfo::Party)
        {
            add(invitation.recipient, false);
        }
    }
    return true;
}

// Forming and leaving

bool AutomatchInternal::CreateParty()
{
    if (mSearch.isPolling || mSearch.id != NoId)
    {
        dbTimeStampedTracefAux("AutomatchInternal::CreateParty - Automatch id=%d already %s",
                               int32_t(mSearch.id), mSearch.isPolling ? "polling" : "exists");
        return false;
    }
    if (mTeam.id != NoId)
    {
        dbTimeStampedTracefAux("AutomatchInternal::CreateParty - Automatch team id=%d already exists",
                               int32_t(mTeam.id));
        return false;
    }
    if (IsCreatingTeam())
    {
        dbTimeStampedTracefAux("AutomatchInternal::CreateParty - Create Team already in progress");
        return false;
    }
    if (IsLobbyInUse("CreateParty") || StartRequest(mService.CreatePartyAsync()) < 0)
    {
        return false;
    }
    mTeam = {.members = {GetLocalUser()}};
    return true;
}

void AutomatchInternal::OnCreatePartyAsync(uint64_t team, bool succeeded)
{
    if (succeeded)
    {
        mTeam.id = team;
    }
    else
    {
        mTeam.members.clear();
    }
}

void AutomatchInternal::WithdrawInvitations()
{
    NetworkManager::Get()->GetInvitationInterface()->CancelInvitationsOfKind(InvitationInfo::Party);
}

void AutomatchInternal::LeaveParty()
{
    WithdrawInvitations();
    if (mSearch.isPolling)
    {
        StopPolling();
    }
    else if (!IsInTeam())
    {
        dbTimeStampedTracefAux("AutomatchInternal::LeaveParty - DestroyParty called while inactive");
        return;
    }
    else
    {
        dbTimeStampedTracefAux("AutomatchInternal::LeaveParty - Flagging team for deletion");
    }
    mTeam.mustLeave = true;
    mSearch.isPolling = false;
}

void AutomatchInternal::LeaveTeamAtService()
{
    const bool isAsked =
        mTeam.id != NoId &&
        StartRequest(IsTeamLeader()
                         ? mService.CreateDestroyPartyAsync(mTeam.id)
                         : mService.CreateRemovePartyMemberAsync(mTeam.id, GetLocalUser().id, false)) >= 0;
    if (!isAsked)
    {
        Reset();
    }
}

void AutomatchInternal::OnDestroyPartyAsync()
{
    Reset();
}

bool AutomatchInternal::RemoveMember(UserId user)
{
    std::vector<AutomatchPartyMember> members;
    GetMembers(members);
    const auto member = std::ranges::find(members, user, &AutomatchPartyMember::user);
    if (member == members.end() || !(IsTeamLeader() || user == GetLocalUser().id))
    {
        return false;
    }
    if (member->hasJoined)
    {
        StartRequest(mService.CreateRemovePartyMemberAsync(mTeam.id, user, true));
    }
    else
    {
        NetworkManager::Get()->GetInvitationInterface()->CancelInvitation(InvitationInfo::Party, user);
    }
    return true;
}

bool AutomatchInternal::ValidateExtendAutomatchInvitation(uint64_t team)
{
    const char* obstacle = team == NoId       ? "partyID was invalid"
                           : !IsInTeam()      ? "not in a party"
                           : team != mTeam.id ? "party id incorrect"
                           : IsPolling()      ? "cant extend invitation while polling"
                                              : nullptr;
    if (obstacle)
    {
        dbTimeStampedTracefAux("ValidateExtendAutomatchInvitation failed - %s", obstacle);
    }
    return !obstacle;
}

void AutomatchInternal::OnInvitationEvent(const InvitationEvent& event)
{
    // So that the list of members shows how far away the invited user is.
    if (const auto* sent = event.As<ExtendInvitationEvent>(); sent && sent->success)
    {
        FindCache<PingCache>()->Lookup(sent->invitation.recipient.id);
    }
}

// What the service tells

void AutomatchInternal::SetTeamStatistics(uint64_t statistics)
{
    mTeam.statistics = statistics;
    PartyStats fetchedForLater;
    mLeaderboards.GetPartyStats(statistics, fetchedForLater);
}

void AutomatchInternal::OnAddPartyMemberNotification(uint64_t team, uint64_t statistics,
                                                     const NamedUserID& user)
{
    dbTimeStampedTracefAux("OnAddPartyMemberNotification: user %s added, partyID = %s",
                           FormatIDAndName(user.id, user.name), FormatID(team));
    // A player who accepts an invitation has left his old team, and must not lead the new one's list.
    if (mTeam.id != NoId && mTeam.id != team)
    {
        Reset();
    }
    mTeam.id = team;
    SetTeamStatistics(statistics);
    if (IsMember(user.id))
    {
        return;
    }
    mTeam.members.push_back(user);
    if (user.id != GetLocalUser().id)
    {
        mAdvertisements.QueuePingLookup(user.id);
    }
    DispatchEvent(AutomatchPartyMemberAddedEvent(user, statistics));
}

void AutomatchInternal::OnRemovePartyMemberNotification(uint64_t statistics, UserId user, bool isKicked)
{
    if (!IsInTeam())
    {
        return;
    }
    SetTeamStatistics(statistics);
    const auto found = std::ranges::find(mTeam.members, user, &NamedUserID::id);
    if (found == mTeam.members.end())
    {
        dbTimeStampedTracefAux(
            "OnRemovePartyMemberNotification: user %s got notification, but no such user in "
            "our party. Already gone?",
            FormatID(user));
        return;
    }
    const bool isLeftOut = user == GetLocalUser().id && !IsTeamLeader();
    const NamedUserID removed = *found;
    mTeam.members.erase(found);
    dbTimeStampedTracefAux("OnRemovePartyMemberNotification: user %s removed",
                           FormatIDAndName(user, removed.name));
    DispatchEvent(AutomatchPartyMemberRemovedEvent(removed, statistics, isKicked));
    if (isLeftOut)
    {
        Reset();
    }
}

void AutomatchInternal::OnDestroyPartyNotification(uint64_t team)
{
    dbTimeStampedTracefAux("OnDestroyPartyNotification - partyID = %s, prevID = %s", FormatID(team),
                           FormatID(mTeam.id));
    Reset();
    DispatchEvent(AutomatchDestroyPartyEvent());
}

// Whispers

void AutomatchInternal::WhisperToTeam(const std::u16string& subject, const std::u16string& text,
                                      std::unique_ptr<Event> completion)
{
    std::vector<UserId> others;
    for (const NamedUserID& member : mTeam.members)
    {
        others.push_back(member.id);
    }
    std::erase(others, GetLocalUser().id);
    mChat.StartEncodedWhispers(others, subject, text, std::move(completion));
}

void AutomatchInternal::SendTeamText(const std::u16string& text)
{
    WhisperToTeam(TeamTextSubject, text, std::make_unique<AutomatchSendPartyTextEvent>(GetLocalUser(), text));
}

void AutomatchInternal::SendTeamData(const ByteVector& data)
{
    if (const std::string text = Base64Encode(data); text.size() <= MaxTeamData)
    {
        WhisperToTeam(TeamDataSubject, Fault::ToWide(text), nullptr);
    }
}

bool AutomatchInternal::HandlePartyWhisper(UserId sender, const std::u16string& subject,
                                           const std::u16string& text)
{
    for (const char16_t* known : {TeamTextSubject, TeamDataSubject, HostedSubject})
    {
        if (Crt::WcsICmp(subject, known) == 0)
        {
            const TeamWhisper whisper{sender, known, text};
            if (IsMember(sender))
            {
                AnnounceWhisper(whisper);
            }
            else
            {
                mEarlyWhispers.push_back(whisper);
            }
            return true;
        }
    }
    return false;
}

void AutomatchInternal::AnnounceWhisper(const TeamWhisper& whisper)
{
    // Anybody can whisper with any subject. The service itself has no user id.
    if (!IsMember(whisper.sender) && !(whisper.sender == UserId::None && whisper.subject == HostedSubject))
    {
        dbTimeStampedTracefAux("AutomatchInternal - rejecting team message of %s, who is not in our party",
                               FormatID(whisper.sender));
        return;
    }
    NamedUserID sender{whisper.sender, {}};
    mAccount.GetUserName(sender.id, sender.name);
    if (whisper.subject == TeamTextSubject)
    {
        DispatchEvent(AutomatchReceivedPartyTextEvent(sender, whisper.text));
    }
    else if (whisper.subject == HostedSubject)
    {
        DispatchEvent(AutomatchHostedNotificationEvent(sender));
    }
    else if (ByteVector data; Base64Decode(Fault::ToNarrow(whisper.text), data, MaxTeamData))
    {
        DispatchEvent(AutomatchReceivedPartyDataEvent(sender, std::move(data)));
    }
}

}
