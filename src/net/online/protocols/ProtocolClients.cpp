#include "net/online/protocols/ProtocolClients.h"

using OnlineKit::Message;

namespace
{
template<class T> void ReadResult(Message& results, void* variable)
{
    T scratch{};
    Read(results, variable ? *static_cast<T*>(variable) : scratch);
}

template<class... T>
void ReadResults([[maybe_unused]] Message& results, [[maybe_unused]] Quazal::ProtocolCallContext& context,
                 std::tuple<T...>*)
{
    [[maybe_unused]] size_t position = 0;
    (ReadResult<T>(results, context.GetResult(position++)), ...);
}

/// The service has methods up to `highestId`; those that aren't `Known` have no results that anyone waits
/// for.
template<class... Known>
void ReadAnswer(Message& results, Quazal::ProtocolCallContext& context, uint32_t highestId)
{
    uint32_t id = 0;
    Read(results, id);
    id = (id & 0xFFFF) - OnlineKit::AnswerBit;
    if (id == 0 || id > highestId)
    {
        throw OnlineKit::CallError(OnlineKit::Result::NotImplemented);
    }
    if (context.GetMethodId() != 0 && id != context.GetMethodId()) // the variables are of other types
    {
        throw OnlineKit::CallError(OnlineKit::Result::NotImplemented);
    }
    ((id == Known::Id ? ReadResults(results, context, static_cast<typename Known::Results*>(nullptr))
                      : void()),
     ...);
}
}

namespace Quazal
{

void OstraTermsAndConditionsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetTermsAndConditions>(results, *context, 3);
}

void OstraSecretQuestionsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetSecretQuestionList>(results, *context, 3);
}

void OstraOnlineAccountProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::CreateAccount, Methods::ChangePassword, Methods::SetAccountDetails,
               Methods::GetAccountDetails, Methods::ValidateAccount, Methods::GetSecretQuestion,
               Methods::Logout, Methods::ResetPassword>(results, *context, 13);
}

void OstraProfileManagementProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetProfiles, Methods::CreateProfile, Methods::DeleteProfile, Methods::QueryProfile,
               Methods::QueryStatus>(results, *context, 8);
}

void OstraMatchBundlingProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::QueryMatch, Methods::CreateMatch, Methods::JoinMatch, Methods::LeaveMatch,
               Methods::ReportGameStats, Methods::QueryPrincipalsURLs, Methods::GetAutomatchMaps,
               Methods::CreateParty, Methods::DestroyParty, Methods::RemovePartyMember,
               Methods::CreateAutoMatch, Methods::PollAutoMatch, Methods::StopPolling,
               Methods::AutomatchUpdateStatus, Methods::ExtendInvitation, Methods::CancelInvitation,
               Methods::ReplyToInvitation, Methods::GetChannelParticipants, Methods::ReportPings>(
        results, *context, 21);
}

void OstraMessagingProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetChatChannels>(results, *context, 2);
}

void OstraFriendsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetRelationships>(results, *context, 1);
}

void OstraVersionProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetCurrentVersion, Methods::GetNextPatch>(results, *context, 2);
}

void HVN_StatsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetPlayerStats, Methods::GetStats, Methods::GetStatsByUserID, Methods::GetLeaderboard,
               Methods::GetLeaderboardForUsers>(results, *context, 5);
}

void OstraNewsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetNewsItems, Methods::GetOnlineStats, Methods::GetTips>(results, *context, 3);
}

void OstraStatsProtocolClient::ReadCallResults(Message& results, ProtocolCallContext* context)
{
    ReadAnswer<Methods::GetSimulationStatsID, Methods::PostSimulationStats, Methods::PostSimulationData>(
        results, *context, 3);
}

}
