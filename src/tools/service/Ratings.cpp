#include "tools/service/Ratings.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Utf.h"
#include "kits/link/MatchType.h"

namespace Ostra
{

namespace
{
constexpr int FirstRating = 1000, RatingStake = 32, RatingPerLevel = 50, HighestLevel = 20;
constexpr size_t MaxPageRows = 200, MaxTeamsOfPlayer = 100;

Ratings::Kind GetKindOfBoard(uint32_t matchType)
{
    return MatchType::IsForArrangedTeams(matchType) ? Ratings::Team : Ratings::Player;
}
}

Ratings::Ratings(Shared& shared) : mShared(shared), mDatabase(shared.database)
{
    shared.calls.Serve<Methods::GetPlayerStats>(this, &Ratings::GetPlayers);
    shared.calls.Serve<Methods::GetStats>(this, &Ratings::GetTeams);
    shared.calls.Serve<Methods::GetStatsByUserID>(this, &Ratings::GetTeamsOf);
    shared.calls.Serve<Methods::GetLeaderboard>(this, &Ratings::GetPage);
    shared.calls.Serve<Methods::GetLeaderboardForUsers>(this, &Ratings::GetRowsOf);
}

uint32_t Ratings::GetLevel(int rating)
{
    return std::clamp(1 + (rating - FirstRating) / RatingPerLevel, 1, HighestLevel);
}

int Ratings::GetRating(const Line& line)
{
    return mDatabase
        .QueryOne<int>("SELECT rating FROM ratings WHERE kind = ? AND id = ? AND type = ? AND race = ?",
                       line.kind, line.id, line.matchType, line.race)
        .value_or(FirstRating);
}

void Ratings::Record(const Line& line, const Outcome& outcome)
{
    int rating = GetRating(line);
    if (outcome.opponentRating && outcome.hasWon != outcome.hasLost)
    {
        const double expected = 1 / (1 + std::pow(10, (*outcome.opponentRating - rating) / 400.0));
        rating = std::max(0, rating + int(std::lround(RatingStake * (outcome.hasWon - expected))));
    }
    mDatabase.Execute("INSERT OR IGNORE INTO ratings (kind, id, type, race) VALUES (?, ?, ?, ?)", line.kind,
                      line.id, line.matchType, line.race);
    mDatabase.Execute(
        "UPDATE ratings SET wins = wins + ?5, losses = losses + ?6, drops = drops + ?7, rating = ?8,"
        " games = games + 1, streak = CASE WHEN ?5 THEN max(streak, 0) + 1"
        " WHEN ?6 THEN min(streak, 0) - 1 ELSE streak END"
        " WHERE kind = ?1 AND id = ?2 AND type = ?3 AND race = ?4",
        line.kind, line.id, line.matchType, line.race, outcome.hasWon, outcome.hasLost, outcome.hasDropped,
        rating);
}

Quazal::HVN_MatchStats Ratings::GetEntry(const Line& line)
{
    Quazal::HVN_MatchStats entry;
    entry.Value1 = line.matchType;
    entry.Value2 = line.race;
    std::tie(entry.Value3, entry.Value4, entry.Value5, entry.Value6, entry.Value7, entry.Value9) =
        mDatabase
            .Query<Id, Id, Id, Id, Id, Id>(
                "SELECT wins, losses, max(streak, 0), drops, rating, games"
                " FROM ratings WHERE kind = ? AND id = ? AND type = ? AND race = ?",
                line.kind, line.id, line.matchType, line.race)
            .at(0);
    entry.Value8 = *mDatabase.QueryOne<Id>(
        "SELECT (SELECT count(*) FROM ratings WHERE kind = ?1 AND type = ?2 AND race = ?3 AND rating > ?4) +"
        " (SELECT count(*) FROM ratings WHERE kind = ?1 AND type = ?2 AND race = ?3 AND rating = ?4 AND id < "
        "?5)",
        line.kind, line.matchType, line.race, entry.Value7, line.id);
    entry.Value10 = GetLevel(int(entry.Value7));
    return entry;
}

std::vector<Quazal::HVN_MatchStats> Ratings::GetEntries(Kind kind, Id id, bool isFull)
{
    std::vector<Quazal::HVN_MatchStats> entries;
    for (const auto& [matchType, race] : mDatabase.Query<Id, Id>(
             "SELECT type, race FROM ratings WHERE kind = ? AND id = ? AND (race >= ?) = ?"
             " ORDER BY rating DESC, type LIMIT ?",
             kind, id, FirstSide, kind == Team, isFull ? -1 : 1))
    {
        entries.push_back(GetEntry({kind, id, matchType, race}));
    }
    return entries;
}

// Teams -----------------------------------------------------------------------------------------------------

Id Ratings::GetTeamId(Ids members)
{
    if (members.size() < 2)
    {
        return 0;
    }
    std::ranges::sort(members);
    std::string key;
    for (const Id member : members)
    {
        key += std::to_string(member) + ' ';
    }
    if (const auto known = mDatabase.QueryOne<Id>("SELECT id FROM teams WHERE members = ?", key))
    {
        return *known;
    }
    const Id team = mDatabase.Insert("INSERT INTO teams (members) VALUES (?)", key);
    for (const Id member : members)
    {
        mDatabase.Execute("INSERT INTO team_members VALUES (?, ?)", team, member);
    }
    return team;
}

Ids Ratings::FindTeamsOf(Id player)
{
    Ids teams;
    for (const auto& [team] :
         mDatabase.Query<Id>("SELECT team FROM team_members WHERE player = ? ORDER BY team DESC", player))
    {
        teams.push_back(team);
    }
    return teams;
}

void Ratings::Forget(Database& database, Id player)
{
    database.Execute("DELETE FROM ratings WHERE kind = ? AND id = ?", Player, player);
    database.Execute(
        "DELETE FROM ratings WHERE kind = ? AND id IN (SELECT team FROM team_members WHERE player = ?)", Team,
        player);
    database.Execute("DELETE FROM teams WHERE id IN (SELECT team FROM team_members WHERE player = ?)",
                     player);
}

std::vector<Quazal::StatsUser> Ratings::GetUsers(Kind kind, Id id)
{
    std::vector<Quazal::StatsUser> users;
    for (const auto& row : mDatabase.Query<Id, std::u16string>(
             kind == Player ? Sql("SELECT id, name FROM profiles WHERE id = ?")
                            : Sql("SELECT id, name FROM team_members JOIN profiles ON id = player WHERE team "
                                  "= ? ORDER BY id"),
             id))
    {
        Quazal::StatsUser::Fields(users.emplace_back()) = row;
    }
    return users;
}

Quazal::Stats Ratings::GetTeam(Id id, bool isFull)
{
    Quazal::Stats team;
    team.StatsID = id;
    team.Users = GetUsers(Team, id);
    team.Detail = isFull;
    team.MatchStats = GetEntries(Team, id, isFull);
    return team;
}

// Calls -----------------------------------------------------------------------------------------------------

void Ratings::GetPlayers(Session&, const std::vector<Quazal::HVN_StatsRequest>& requests,
                         std::vector<Quazal::HVN_PlayerStats>& players)
{
    Require(requests.size() <= MaxQueries, Result::InvalidArgument);
    for (const Quazal::HVN_StatsRequest& request : requests)
    {
        if (mShared.GetProfileName(request.ID).empty())
        {
            continue;
        }
        Quazal::HVN_PlayerStats& player = players.emplace_back();
        player.PlayerID = request.ID;
        player.Detail = request.Detail != 0;
        player.MatchStats = GetEntries(Player, request.ID, player.Detail);
    }
}

void Ratings::GetTeams(Session&, const std::vector<Quazal::HVN_StatsRequest>& requests,
                       std::vector<Quazal::Stats>& teams)
{
    Require(requests.size() <= MaxQueries, Result::InvalidArgument);
    for (const Quazal::HVN_StatsRequest& request : requests)
    {
        if (Quazal::Stats team = GetTeam(request.ID, request.Detail != 0); !team.Users.empty())
        {
            teams.push_back(team);
        }
    }
}

void Ratings::GetTeamsOf(Session&, Id player, std::vector<Quazal::Stats>& teams)
{
    for (const Id id : FindTeamsOf(player))
    {
        if (teams.size() == MaxTeamsOfPlayer)
        {
            break;
        }
        if (Quazal::Stats team = GetTeam(id, true); !team.MatchStats.empty())
        {
            teams.push_back(team);
        }
    }
}

Ids Ratings::Sort(uint32_t matchType, uint32_t race, const String& column)
{
    Ids ids;
    for (const auto& [id] :
         mDatabase.Query<Id>("SELECT id FROM ratings WHERE kind = ? AND type = ? AND race "
                             "= ? ORDER BY CASE ? WHEN 'wins' THEN wins"
                             " WHEN 'loses' THEN losses WHEN 'streak' THEN max(streak, 0) WHEN "
                             "'drops' THEN drops END DESC, rating DESC, id",
                             GetKindOfBoard(matchType), matchType, race, column.GetText()))
    {
        ids.push_back(id);
    }
    return ids;
}

Quazal::LeaderboardEntry Ratings::MakeRow(Id id, uint32_t matchType, uint32_t race, size_t position)
{
    Quazal::LeaderboardEntry row;
    row.EntryID = id;
    row.Users = GetUsers(GetKindOfBoard(matchType), id);
    row.EntryValue = uint32_t(position);
    row.MatchStats = GetEntry({GetKindOfBoard(matchType), id, matchType, race});
    return row;
}

void Ratings::GetPage(Session&, uint32_t first, uint32_t count, const String& filter1, const String& value1,
                      const String& filter2, const String& value2, const String& column, bool,
                      uint32_t& total, std::vector<Quazal::LeaderboardEntry>& rows)
{
    const auto getFilter = [&](const String& name) {
        Require(filter1 == name || filter2 == name, Result::InvalidArgument);
        return uint32_t(std::strtoul(Fault::ToNarrow((filter1 == name ? value1 : value2).GetText()).c_str(),
                                     nullptr, 10));
    };
    const uint32_t race = getFilter(u"race"), matchType = getFilter(u"gametype");
    const Ids ids = Sort(matchType, race, column);
    total = uint32_t(ids.size());
    for (size_t i = first; i < ids.size() && rows.size() < std::min<size_t>(count, MaxPageRows); ++i)
    {
        rows.push_back(MakeRow(ids[i], matchType, race, i));
    }
}

void Ratings::GetRowsOf(Session&, const Ids& players, uint32_t race, uint32_t matchType, const String& column,
                        std::vector<Quazal::LeaderboardEntry>& rows)
{
    Require(players.size() <= MaxQueries, Result::InvalidArgument);
    std::set<Id> wanted;
    for (const Id player : players)
    {
        const Ids own = GetKindOfBoard(matchType) == Team ? FindTeamsOf(player) : Ids{player};
        wanted.insert(own.begin(), own.end());
    }
    const Ids ids = Sort(matchType, race, column);
    for (size_t i = 0; i < ids.size() && rows.size() < MaxPageRows; ++i)
    {
        if (wanted.contains(ids[i]))
        {
            rows.push_back(MakeRow(ids[i], matchType, race, i));
        }
    }
}

}
