#include "mods/halvorn/MatchReport.h"

#include "kits/world/World.h"
#include "mods/halvorn/MatchPlayer.h"
#include "net/features/StatsInterface.h"

namespace Halvorn
{
namespace
{
using Stats = Net::StatsInterface;

struct PlayerColumn
{
    const char* name;
    int (*get)(const Player&);
};

constexpr PlayerColumn PlayerColumns[] = {
    {"SimID", [](const Player& player) { return int(player.GetID()); }},
    {"Team", [](const Player& player) { return player.GetTeam(); }},
    {"Race", [](const Player& player) { return player.GetRace(); }},
    {"Result", [](const Player& player) { return player.GetResult(); }},
    {"Squads", [](const Player& player) { return int(player.GetSquads().size()); }},
    {"Supplies", [](const Player& player) { return int(player.GetResource(Supplies)); }},
    {"VictoryPoints", [](const Player& player) { return int(player.GetResource(VictoryPoints)); }}};

bool WriteReport(World& world, Stats& stats, uint64_t matchId, bool keep, int32_t category)
{
    constexpr uint32_t version = 1;
    if (!stats.BeginReport(matchId))
    {
        return false;
    }
    stats.SetReportSchema("HalvornMatch", version);
    const int32_t match = stats.AddTable(Stats::TopLevel, "Match");
    const int32_t id = stats.AddColumn(match, "OnlineID", Stats::UnsignedInt64);
    const int32_t type = stats.AddColumn(match, "MatchType", Stats::Int);
    const int32_t frames = stats.AddColumn(match, "Frames", Stats::UnsignedInt);
    const int32_t players = stats.AddTable(match, "Player");
    std::vector<int32_t> columns;
    for (const PlayerColumn& column : PlayerColumns)
    {
        columns.push_back(stats.AddColumn(players, column.name, Stats::Int));
    }
    uint32_t crc = 0;
    stats.FinalizeSchema(crc);

    stats.BeginRow(match);
    stats.SetUnsignedInt64(id, matchId);
    stats.SetInt(type, category);
    stats.SetUnsignedInt(frames, world.GetCurrentFrame());
    for (uint32_t i = 0; i < world.GetPlayerManager().GetPlayerCount(); ++i)
    {
        stats.BeginRow(players);
        for (size_t column = 0; column < columns.size(); ++column)
        {
            stats.SetInt(columns[column],
                         PlayerColumns[column].get(*world.GetPlayerManager().GetPlayerAt(i)));
        }
        stats.EndRow();
    }
    stats.EndRow();
    return stats.EndReport(keep);
}
}

void InstallMatchReport(World& world)
{
    world.SetStatsWriter([&world](void* stats, uint32_t low, uint32_t high, uint32_t keep, int32_t category) {
        // The service numbers its matches with 32 bits, and never asks for others.
        return high != 0 ||
               (stats && WriteReport(world, *static_cast<Stats*>(stats), low, keep != 0, category));
    });
}
}
