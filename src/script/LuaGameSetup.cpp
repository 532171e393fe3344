#include "script/LuaGameSetup.h"

#include "app/GameAppData.h"
#include "kits/host/Options.h"
#include "match/setup/GameInfo.h"

namespace
{
const char* SkipDashes(const char* option)
{
    return option + std::strspn(option, "-");
}

/// Players are counted from 1.
void SetPlayerTeam(int player, int team)
{
    GameInfo* info = GameAppData::Get() ? &GameAppData::Get()->gameInfo : nullptr;
    if (!info || player < 1 || uint32_t(player) > info->GetPlayerCount())
    {
        LuaBinding::RaiseError("Game_SetPlayerTeam: there is no player %d", player);
    }
    if (team < 0)
    {
        LuaBinding::RaiseError("Game_SetPlayerTeam: there is no team %d", team);
    }
    info->GetPlayer(uint32_t(player - 1)).team = uint32_t(team);
}
}

bool LuaGameSetup::RegisterFunctions(LuaConfig& state)
{
    Bind(state, "Game_SetPlayerTeam", SetPlayerTeam);
    BindLocal(state, "Misc_IsCommandLineOptionSet", false,
              [](const char* option) { return Plat::Options::Exist(SkipDashes(option)); });
    BindLocal(state, "Misc_GetCommandLineString", "",
              [this](const char* option) { return GetCommandLineString(SkipDashes(option)); });
    BindLocal(state, "Misc_IsDevMode", false, IsDeveloperMode);
    return true;
}

const char* LuaGameSetup::GetCommandLineString(const char* option)
{
    if (!Plat::Options::Exist(option))
    {
        LuaBinding::RaiseError("Getting command line string for option (%s) that is not set. Use "
                               "Misc_IsCommandLineOptionSet first.",
                               option);
    }
    mOptionText = Plat::Options::Get(option);
    return mOptionText.c_str();
}
