#include "frontend/lobby/GameFilterSettings.h"

#include "frontend/core/ProfileTable.h"

namespace
{
constexpr const char* FilterTable = "game_filter_info";

template<class Value> using FilterKey = std::pair<const char*, Value GameFilterSettings::*>;

constexpr FilterKey<bool> FilterFlags[] = {{"Enabled", &GameFilterSettings::isEnabled},
                                           {"Minimized", &GameFilterSettings::isMinimized},
                                           {"HidePasswordedGames", &GameFilterSettings::hidesPassworded},
                                           {"HideFullGames", &GameFilterSettings::hidesFull},
                                           {"HideUnreachable", &GameFilterSettings::hidesUnreachable},
                                           {"HideUnfriendly", &GameFilterSettings::hidesUnfriendly}};
constexpr FilterKey<int32_t> FilterLimits[] = {{"MinLatency", &GameFilterSettings::maxPing},
                                               {"MinPerformance", &GameFilterSettings::maxFrameTime},
                                               {"MinPlayers", &GameFilterSettings::minPlayers},
                                               {"MaxPlayers", &GameFilterSettings::maxPlayers}};
constexpr FilterKey<std::u16string> FilterPrefixes[] = {{"GamePrefix", &GameFilterSettings::gamePrefix},
                                                        {"MapPrefix", &GameFilterSettings::mapPrefix}};

// The count stands under the name with "sNum", the elements under the name with their index.
constexpr FilterKey<std::vector<uint32_t>> FilterLists[] = {
    {"HideWinCondition", &GameFilterSettings::hiddenWinConditions},
    {"HideFullRace", &GameFilterSettings::sidesWithRoom}};
}

void GameFilterSettings::Load()
{
    if (const ProfileTable table(FilterTable); table)
    {
        constexpr uint32_t longestList = 16; // the panel makes two entries; the file may say anything
        *this = {};
        for (const auto& [key, flag] : FilterFlags)
        {
            LCGetBool(*table, key, this->*flag);
        }
        for (const auto& [key, limit] : FilterLimits)
        {
            LCGetLong(*table, key, this->*limit);
        }
        for (const auto& [key, prefix] : FilterPrefixes)
        {
            LCGetWString(*table, key, this->*prefix);
        }
        for (const auto& [key, list] : FilterLists)
        {
            uint32_t count = 0;
            LCGetULong(*table, std::string(key) + "sNum", count);
            for (uint32_t i = 0; i < std::min(count, longestList); ++i)
            {
                LCGetULong(*table, key + std::to_string(i), (this->*list).emplace_back());
            }
        }
    }
    Save();
}

void GameFilterSettings::Save() const
{
    const ProfileTable table(FilterTable);
    if (!table)
    {
        return;
    }
    for (const auto& [key, flag] : FilterFlags)
    {
        LCSetBool(*table, key, this->*flag);
    }
    for (const auto& [key, limit] : FilterLimits)
    {
        LCSetLong(*table, key, this->*limit);
    }
    for (const auto& [key, prefix] : FilterPrefixes)
    {
        LCSetWString(*table, key, this->*prefix);
    }
    for (const auto& [key, member] : FilterLists)
    {
        const std::vector<uint32_t>& list = this->*member;
        LCSetULong(*table, std::string(key) + "sNum", uint32_t(list.size()));
        for (size_t i = 0; i < list.size(); ++i)
        {
            LCSetULong(*table, key + std::to_string(i), list[i]);
        }
    }
}
