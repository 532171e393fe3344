#pragma once

#include "tools/service/Shared.h"

namespace Ostra
{

/// What players and arranged teams have won and lost, by match type and race, and the leaderboards of it.
/// Races 100 and 101 stand for all even and all odd ones, which are the two sides; teams have only these.
class Ratings
{
public:
    enum Kind
    {
        Player,
        Team
    };

    struct Line
    {
        Kind kind;
        Id id;
        uint32_t matchType, race;
    };

    struct Outcome
    {
        bool hasWon, hasLost, hasDropped;
        std::optional<int> opponentRating; // none: the rating stays
    };

    static constexpr uint32_t FirstSide = 100;

    explicit Ratings(Shared& shared);

    /// All entries, or only the one with the best rating. A player's sums by side are for the boards alone:
    /// programs add up what they get.
    std::vector<Quazal::HVN_MatchStats> GetEntries(Kind kind, Id id, bool isFull);
    int GetRating(const Line& line);
    static uint32_t GetLevel(int rating);
    void Record(const Line& line, const Outcome& outcome);

    /// The same players always get the same id. 0 for a single one.
    Id GetTeamId(Ids members);
    /// With the teams that he was in.
    static void Forget(Database& database, Id player);

private:
    Quazal::HVN_MatchStats GetEntry(const Line& line);
    std::vector<Quazal::StatsUser> GetUsers(Kind kind, Id id);
    Quazal::Stats GetTeam(Id id, bool isFull);
    Ids FindTeamsOf(Id player);
    Ids Sort(uint32_t matchType, uint32_t race, const String& column);
    Quazal::LeaderboardEntry MakeRow(Id id, uint32_t matchType, uint32_t race, size_t position);

    void GetPlayers(Session&, const std::vector<Quazal::HVN_StatsRequest>& requests,
                    std::vector<Quazal::HVN_PlayerStats>& players);
    void GetTeams(Session&, const std::vector<Quazal::HVN_StatsRequest>& requests,
                  std::vector<Quazal::Stats>& teams);
    void GetTeamsOf(Session&, Id player, std::vector<Quazal::Stats>& teams);
    void GetPage(Session&, uint32_t first, uint32_t count, const String& filter1, const String& value1,
                 const String& filter2, const String& value2, const String& column, bool, uint32_t& total,
                 std::vector<Quazal::LeaderboardEntry>& rows);
    void GetRowsOf(Session&, const Ids& players, uint32_t race, uint32_t matchType, const String& column,
                   std::vector<Quazal::LeaderboardEntry>& rows);

    Shared& mShared;
    Database& mDatabase;
};

}
