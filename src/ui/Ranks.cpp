#include "ui/Ranks.h"

#include <map>

#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"

namespace
{
constexpr const char* rankFile = "data:OnlineConfig/Ranks.lua";

std::map<int32_t, std::vector<RankInfo>>& GetRankTable()
{
    static std::map<int32_t, std::vector<RankInfo>> table;
    return table;
}

/// Enters each table that lies in the named one.
template<class Function> void ForEachTableIn(LuaConfig& file, const char* name, Function function)
{
    if (!file.TableExists(name) || !file.PushTable(name))
    {
        return;
    }
    for (LuaConfig::Iterator entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        if (entry.GetType() == LuaConfig::Table && file.PushTable(entry.GetName()))
        {
            function();
            file.PopTable();
        }
    }
    file.PopTable();
}

void ReadRank(const LuaConfig& file, int32_t race)
{
    RankInfo rank;
    int32_t textId = 0;
    const char* missing = !LCGetString(file, "name", rank.name)         ? "name"
                          : !LCGetString(file, "texture", rank.texture) ? "texture"
                          : !LCGetInt(file, "level", rank.level)        ? "level"
                          : !LCGetInt(file, "locstring_id", textId)     ? "locstring_id"
                                                                        : nullptr;
    if (missing)
    {
        dbTimeStampedTracefAux("Rank Entry in %s is missing field: %s", rankFile, missing);
        return;
    }
    rank.displayName = Localizer::GetString(textId);
    GetRankTable()[race].push_back(std::move(rank));
}
}

void Ranks::LoadRankTable()
{
    DataFile file(rankFile);
    if (!file.IsLoaded())
    {
        dbTimeStampedTracefAux("Rank Config - Can't find file '%s'", rankFile);
        return;
    }
    ForEachTableIn(file, "RankInfo", [&] {
        int32_t race = 0;
        if (!LCGetInt(file, "raceID", race))
        {
            dbTimeStampedTracefAux("Entry does not contain a race ID");
            return;
        }
        ForEachTableIn(file, "Ranks", [&] { ReadRank(file, race); });
    });
    file.TellUnread();
}

void Ranks::UnloadRankTable()
{
    GetRankTable().clear();
}

const RankInfo& Ranks::GetRankInfo(int race, int level)
{
    static const RankInfo unknown;
    const auto ranks = GetRankTable().find(race % 100);
    if (ranks == GetRankTable().end())
    {
        return unknown;
    }
    const auto found = std::ranges::find(ranks->second, level, &RankInfo::level);
    return found == ranks->second.end() ? unknown : *found;
}

int Ranks::GetRaceCount()
{
    return int(GetRankTable().size());
}
