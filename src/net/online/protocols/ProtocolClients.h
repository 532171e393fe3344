#pragma once

#include "kits/online/OstraMethods.h"
#include "net/online/protocols/Stub.h"

// The program's end of the service's protocols. A client is added to a service client under its `Id`; what
// the stubs' parameters mean stands with the methods, in kits/online/OstraMethods.h.

namespace Quazal
{

namespace Methods = OnlineKit::Methods;

struct OstraTermsAndConditionsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Terms;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraTermsAndConditionsProtocolClient, Methods::GetTermsAndConditions>
    CallGetTermsAndConditions;

struct OstraSecretQuestionsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::SecretQuestions;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraSecretQuestionsProtocolClient, Methods::GetSecretQuestionList>
    CallGetSecretQuestionList;

struct OstraOnlineAccountProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Account;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::CreateAccount> CallCreateAccount;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::ChangePassword> CallChangePassword;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::SetAccountDetails> CallSetAccountDetails;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::GetAccountDetails> CallGetAccountDetails;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::ValidateAccount> CallValidateAccount;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::GetSecretQuestion> CallGetSecretQuestion;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::Logout> CallLogout;
inline constexpr Stub<OstraOnlineAccountProtocolClient, Methods::ResetPassword> CallResetPassword;

struct OstraProfileManagementProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Profiles;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraProfileManagementProtocolClient, Methods::GetProfiles> CallGetProfiles;
inline constexpr Stub<OstraProfileManagementProtocolClient, Methods::CreateProfile> CallCreateProfile;
inline constexpr Stub<OstraProfileManagementProtocolClient, Methods::DeleteProfile> CallDeleteProfile;
inline constexpr Stub<OstraProfileManagementProtocolClient, Methods::QueryProfile> CallQueryProfile;
inline constexpr Stub<OstraProfileManagementProtocolClient, Methods::QueryStatus> CallQueryStatus;

struct OstraMatchBundlingProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Matches;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::QueryMatch> CallQueryMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::CreateMatch> CallCreateMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::JoinMatch> CallJoinMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::LeaveMatch> CallLeaveMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::ReportGameStats> CallReportGameStats;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::QueryPrincipalsURLs> CallQueryPrincipalsURLs;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::GetAutomatchMaps> CallGetAutomatchMaps;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::CreateParty> CallCreateParty;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::DestroyParty> CallDestroyParty;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::RemovePartyMember> CallRemovePartyMember;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::CreateAutoMatch> CallCreateAutoMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::PollAutoMatch> CallPollAutoMatch;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::StopPolling> CallStopPolling;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::AutomatchUpdateStatus>
    CallAutomatchUpdateStatus;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::ExtendInvitation> CallExtendInvitation;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::CancelInvitation> CallCancelInvitation;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::ReplyToInvitation> CallReplyToInvitation;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::GetChannelParticipants>
    CallGetChannelParticipants;
inline constexpr Stub<OstraMatchBundlingProtocolClient, Methods::ReportPings> CallReportPings;

struct OstraMessagingProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Messaging;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraMessagingProtocolClient, Methods::GetChatChannels> CallGetChatChannels;

struct OstraFriendsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Friends;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraFriendsProtocolClient, Methods::GetRelationships> CallGetRelationships;

struct OstraVersionProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Version;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraVersionProtocolClient, Methods::GetCurrentVersion> CallGetCurrentVersion;
inline constexpr Stub<OstraVersionProtocolClient, Methods::GetNextPatch> CallGetNextPatch;

struct HVN_StatsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::Stats;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<HVN_StatsProtocolClient, Methods::GetPlayerStats> CallGetPlayerStats;
inline constexpr Stub<HVN_StatsProtocolClient, Methods::GetStats> CallGetStats;
inline constexpr Stub<HVN_StatsProtocolClient, Methods::GetStatsByUserID> CallGetStatsByUserID;
inline constexpr Stub<HVN_StatsProtocolClient, Methods::GetLeaderboard> CallGetLeaderboard;
inline constexpr Stub<HVN_StatsProtocolClient, Methods::GetLeaderboardForUsers> CallGetLeaderboardForUsers;

struct OstraNewsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::News;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraNewsProtocolClient, Methods::GetNewsItems> CallGetNewsItems;
inline constexpr Stub<OstraNewsProtocolClient, Methods::GetOnlineStats> CallGetOnlineStats;
inline constexpr Stub<OstraNewsProtocolClient, Methods::GetTips> CallGetTips;

struct OstraStatsProtocolClient : ClientProtocol
{
    static constexpr uint8_t Id = Methods::ProtocolId::SimulationStats;
    void ReadCallResults(OnlineKit::Message& results, ProtocolCallContext* context) override;
};
inline constexpr Stub<OstraStatsProtocolClient, Methods::GetSimulationStatsID> CallGetSimulationStatsID;
inline constexpr Stub<OstraStatsProtocolClient, Methods::PostSimulationStats> CallPostSimulationStats;
inline constexpr Stub<OstraStatsProtocolClient, Methods::PostSimulationData> CallPostSimulationData;

}
