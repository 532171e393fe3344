#include "script/LuaGameMisc.h"

#include "app/GameAppData.h"
#include "kits/script/LuaSandbox.h"
#include "match/GameObj.h"
#include "match/PerformanceRecorder.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"

namespace
{
constexpr const char* ProfileTable = "VESK";
constexpr float InputSeconds = 1; // that input counts as just made

constexpr std::pair<const char*, int> constants[] = {
    {"DM_Display3D", 1}, {"DM_Display2D", 2}, {"DM_DisplayInvalid", 4}, {"DM_UseShortNames", 8},
    {"GD_EASY", 0},      {"GD_NORMAL", 1},    {"GD_HARD", 2},           {"GD_EXPERT", 3},
};

LuaConfig& GetProfile(const char* function)
{
    LuaConfig* config = AppServices::Get().GetProfileConfig();
    if (!config)
    {
        LuaBinding::RaiseError("%s: no current profile!", function);
    }
    return *config;
}

void SetProfileVariable(const char* key, const char* value)
{
    constexpr std::size_t maxLength = 4096,
                          maxVariables = 1000; // far below what the profile can be read with
    luax_spend(ScriptLibrary::StepsForFile);
    if (std::strlen(key) > maxLength || std::strlen(value) > maxLength)
    {
        LuaBinding::RaiseError("PlayerProfile_SetVar: the text is too long");
    }
    LuaConfig& profile = GetProfile("PlayerProfile_SetVar");
    if (!profile.PushTable(ProfileTable))
    {
        LuaBinding::RaiseError("PlayerProfile_SetVar: the profile is damaged");
    }
    std::size_t count = 0;
    for (auto entry = profile.IterateBegin(); entry != profile.IterateEnd(); ++entry)
    {
        ++count;
    }
    const bool hasRoom = count < maxVariables || profile.GetType(key) != LuaConfig::Nil;
    if (hasRoom)
    {
        profile.SetString(key, value);
    }
    profile.PopTable();
    if (!hasRoom)
    {
        LuaBinding::RaiseError("PlayerProfile_SetVar: too many variables");
    }
    if (PlayerProfileMan::Get())
    {
        PlayerProfileMan::Get()->SaveProfile();
    }
}
}

bool LuaGameMisc::RegisterFunctions(LuaConfig& state)
{
    for (const auto& [name, value] : constants)
    {
        state.SetNumber(name, value);
    }
    if (IsDeveloperMode())
    {
        BindDeveloperView(state);
    }
    Bind(state, "Misc_DetectMouseInput", [] {
        const GameAppData* app = GameAppData::Get();
        return AnswerHere("Misc_DetectMouseInput", app && app->mouseIdleTime <= InputSeconds, false);
    });
    Bind(state, "Misc_DetectKeyboardInput", [] {
        const GameAppData* app = GameAppData::Get();
        return AnswerHere("Misc_DetectKeyboardInput", app && app->keyboardIdleTime <= InputSeconds, false);
    });
    BindMatch(state, "Misc_AIControlLocalPlayer", [](GameObj& match) {
        return AnswerHere("Misc_AIControlLocalPlayer", match.SwitchLocalPlayerToAI(), false);
    });
    BindMatch(state, "Game_GetSPDifficulty",
              [](GameObj& match) { return int(match.GetInfo().campaignDifficulty); });
    Bind(state, "PlayerProfile_GetVar", [this](const char* key) { return GetProfileVariable(key); });
    Bind(state, "PlayerProfile_SetVar", SetProfileVariable);
    BindMatch(state, "Misc_EnablePerformanceTest",
              [](GameObj& match, bool on) { match.GetPerformanceRecorder().SetPerformanceTest(on); });
    BindMatch(state, "Misc_AbortToFE", [](GameObj& match) { match.LeaveGame(GameObj::StopGame); });
    BindView(state);
    BindFogOfWar(state);
    return true;
}

const char* LuaGameMisc::GetProfileVariable(const char* key)
{
    LuaConfig& profile = GetProfile("PlayerProfile_GetVar");
    mVariable.clear();
    if (profile.PushTable(ProfileTable))
    {
        if (!profile.GetString(key, mVariable))
        {
            profile.SetString(key, "");
        }
        profile.PopTable();
    }
    return AnswerHere("PlayerProfile_GetVar", mVariable.c_str(), "");
}
