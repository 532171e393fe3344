#pragma once

#include "kits/online/Method.h"
#include "kits/online/OstraRecords.h"

/// The game's own calls to the service. A "digest" stands for the password, which never travels at a login.
namespace OnlineKit::Methods
{

using Number32 = uint32_t;
using Numbers = std::vector<uint32_t>;
using Bytes = std::vector<uint8_t>;
template<class T> using List = std::vector<T>;

namespace ProtocolId
{
constexpr uint8_t Terms = 102, SecretQuestions = 103, Account = 104, Profiles = 106, Matches = 107,
                  Messaging = 108, Friends = 109, Version = 110, Stats = 111, News = 112,
                  SimulationStats = 115;
}

// clang-format off

/// locale -> text
using GetTermsAndConditions = Method<ProtocolId::Terms, 1, In<String>, Out<String>>;
/// locale -> texts, their ids
using GetSecretQuestionList = Method<ProtocolId::SecretQuestions, 1, In<String>, Out<Strings, Ids>>;

/// name, digest, e-mail, unused, question, answer, locale, personal name, two address lines, check box -> result
using CreateAccount = Method<ProtocolId::Account, 3,
    In<String, String, String, Strings, Id, String, String, String, String, String, bool>, Out<Number32>>;
/// account, digest, new digest
using ChangePassword = Method<ProtocolId::Account, 4, In<String, String, String>, Out<bool>>;
/// account, digest, e-mail, question, answer
using SetAccountDetails = Method<ProtocolId::Account, 7, In<String, String, String, Id, String>, Out<bool>>;
/// account, digest -> e-mail, question, answer
using GetAccountDetails = Method<ProtocolId::Account, 8, In<String, String>, Out<String, Id, String>>;
/// account, digest, major and minor version, locale, environment -> result, settings
using ValidateAccount = Method<ProtocolId::Account, 10,
    In<String, String, Number32, Number32, String, String>, Out<Number32, Quazal::ServerProvidedGameSettings>>;
/// account -> text, id
using GetSecretQuestion = Method<ProtocolId::Account, 11, In<String>, Out<String, Id>>;
/// account
using Logout = Method<ProtocolId::Account, 12, In<String>>;
/// account, answer, new password, its digest -> result
using ResetPassword = Method<ProtocolId::Account, 13, In<String, String, String, String>, Out<Number32>>;

/// account, digest
using GetProfiles = Method<ProtocolId::Profiles, 1, In<String, String>, Out<List<Quazal::ProfileListElement>>>;
/// profile, digest, unused, account -> result
using CreateProfile = Method<ProtocolId::Profiles, 3, In<String, String, String, String>, Out<Number32>>;
/// profile, digest
using DeleteProfile = Method<ProtocolId::Profiles, 4, In<String, String>, Out<bool>>;
/// names, ids -> the ids of the names, the names of the ids
using QueryProfile = Method<ProtocolId::Profiles, 7, In<Strings, Ids>, Out<Ids, Strings>>;
using QueryStatus = Method<ProtocolId::Profiles, 8, In<Ids>, Out<Numbers>>;

/// host's gathering, pool count, match count, pools, whether the search is known
using AutoMatchState = Out<Id, Number32, Number32, List<Quazal::AutoMatchStats>, bool>;

/// first id -> ids of all matches, map names, some advertisements
using QueryMatch = Method<ProtocolId::Matches, 1, In<Id>, Out<Ids, Strings, List<Quazal::MatchAdvertisement>>>;
/// match, name of its type, ranking, password -> gathering
using CreateMatch = Method<ProtocolId::Matches, 2, In<GatheringHolder, String, GatheringHolder, String>, Out<Id>>;
/// gathering, password -> URLs to probe
using JoinMatch = Method<ProtocolId::Matches, 3, In<Id, String>, Out<Strings>>;
/// gathering, whether the join was given up, users that could not be reached
using LeaveMatch = Method<ProtocolId::Matches, 5, In<Id, Number32, Ids>>;
using ReportGameStats = Method<ProtocolId::Matches, 6, In<Id, List<Quazal::GatheringStats>>>;
using QueryPrincipalsURLs = Method<ProtocolId::Matches, 8, In<Ids>, Out<Strings>>;
using GetAutomatchMaps = Method<ProtocolId::Matches, 9, In<>, Out<List<Quazal::AutoMatchMap>>>;
using CreateParty = Method<ProtocolId::Matches, 10, In<GatheringHolder>, Out<Id>>;
using DestroyParty = Method<ProtocolId::Matches, 11, In<Id>>;
/// party, member, flag, unused
using RemovePartyMember = Method<ProtocolId::Matches, 12, In<Id, Id, uint16_t, Number32>>;
/// races, match, name of its type, ranking -> the search's id, and its state
using CreateAutoMatch = Method<ProtocolId::Matches, 13,
    In<List<Quazal::AutoMatchRaceSel>, GatheringHolder, String, GatheringHolder>,
    Out<Id, Id, Number32, Number32, List<Quazal::AutoMatchStats>, bool>>;
using PollAutoMatch = Method<ProtocolId::Matches, 14, In<Id>, AutoMatchState>;
using StopPolling = Method<ProtocolId::Matches, 15, In<Id>>;
using AutomatchUpdateStatus = Method<ProtocolId::Matches, 16, In<Id, Number32, Number32>, AutoMatchState>;
/// the other's name, match or party, text
using ExtendInvitation = Method<ProtocolId::Matches, 17, In<String, Id, String>, Out<bool>>;
using CancelInvitation = Method<ProtocolId::Matches, 18, In<String, Id>, Out<bool>>;
/// the other's name, match or party, reply, text
using ReplyToInvitation = Method<ProtocolId::Matches, 19, In<String, Id, Number32, String>, Out<bool>>;
using GetChannelParticipants = Method<ProtocolId::Matches, 20, In<Id>, Out<List<Quazal::ParticipantEntry>>>;
/// users, their pings (all ones: silent)
using ReportPings = Method<ProtocolId::Matches, 21, In<Ids, Numbers>>;

/// -> gatherings, names, numbers
using GetChatChannels = Method<ProtocolId::Messaging, 2, In<>, Out<Ids, Strings, Numbers>>;
/// own id -> the users who ask to be friends
using GetRelationships = Method<ProtocolId::Friends, 1, In<Id>, Out<Strings, Ids>>;

/// locale, environment -> major, minor
using GetCurrentVersion = Method<ProtocolId::Version, 1, In<String, String>, Out<Number32, Number32>>;
/// locale, environment, major, minor -> name, size, checksum
using GetNextPatch = Method<ProtocolId::Version, 2,
    In<String, String, Number32, Number32>, Out<String, Number32, Number32>>;

using GetPlayerStats = Method<ProtocolId::Stats, 1,
    In<List<Quazal::HVN_StatsRequest>>, Out<List<Quazal::HVN_PlayerStats>>>;
using GetStats = Method<ProtocolId::Stats, 2, In<List<Quazal::HVN_StatsRequest>>, Out<List<Quazal::Stats>>>;
using GetStatsByUserID = Method<ProtocolId::Stats, 3, In<Id>, Out<List<Quazal::Stats>>>;
/// first row, rows, two filters (name, value), sort column, flag -> rows in all, rows
using GetLeaderboard = Method<ProtocolId::Stats, 4,
    In<Number32, Number32, String, String, String, String, String, bool>,
    Out<Number32, List<Quazal::LeaderboardEntry>>>;
/// users, race, game type, sort column
using GetLeaderboardForUsers = Method<ProtocolId::Stats, 5,
    In<Ids, Number32, Number32, String>, Out<List<Quazal::LeaderboardEntry>>>;

/// locale, first, count
using GetNewsItems = Method<ProtocolId::News, 1, In<String, Number32, Number32>, Out<List<Quazal::OstraNewsItem>>>;
using GetOnlineStats = Method<ProtocolId::News, 2, In<>, Out<Quazal::OstraOnlineStats>>;
using GetTips = Method<ProtocolId::News, 3, In<String>, Out<Strings>>;

/// name, version and checksum of a report's schema -> its id, all ones for none. Then the schema, and rows
using GetSimulationStatsID = Method<ProtocolId::SimulationStats, 1, In<String, Number32, Number32>, Out<Id>>;
using PostSimulationStats = Method<ProtocolId::SimulationStats, 2, In<String, Number32, Number32, Bytes>, Out<Id>>;
using PostSimulationData = Method<ProtocolId::SimulationStats, 3, In<Id, Bytes>>;

// clang-format on
}
