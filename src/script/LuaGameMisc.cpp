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
constexpr const char* NoProfile = "no current profile!";
constexpr float InputSeconds = 1; // that input counts as just made

constexpr std::pair<const char*, int> constants[] = {
    {"DM_Display3D", 1}, {"DM_Display2D", 2}, {"DM_DisplayInvalid", 4}, {"DM_UseShortNames", 8},
    {"GD_EASY", 0},      {"GD_NORMAL", 1},    {"GD_HARD", 2},           {"GD_EXPERT", 3},
};

/// In the current table. Far below what the profile can be read with.
bool HasRoom(const LuaConfig& profile, const char* key)
{
    constexpr size_t maxVariables = 1000;
    luax_spend(ScriptLibrary::StepsForEffect);
    size_t count = 0;
    for (auto entry = profile.IterateBegin(); entry != profile.IterateEnd(); ++entry)
    {
        ++count;
    }
    return count < maxVariables || profile.GetType(key) != LuaConfig::Nil;
}

/// Null, or why it can't be done.
const char* SetProfileVariable(const char* key, const char* value)
{
    constexpr size_t maxLength = 4096;
    LuaConfig* profile = AppServices::Get().GetProfileConfig();
    if (std::strlen(key) > maxLength || std::strlen(value) > maxLength)
    {
        return "the text is too long";
    }
    if (!profile)
    {
        return NoProfile;
    }
    if (!profile->PushTable(ProfileTable))
    {
        return "the profile is damaged";
    }
    const bool hasRoom = HasRoom(*profile, key);
    if (hasRoom)
    {
        profile->SetString(key, value);
    }
    profile->PopTable();
    return hasRoom ? nullptr : "too many variables";
}
}

bool LuaGameMisc::RegisterFunctions(LuaConfig& state)
{
    for (const auto& [name, value] : constants)
    {
        state.SetNumber(name, value);
    }
    if (IsDeveloperMode() && !IsShared(state)) // such a script could ask whether they are there
    {
        BindDeveloperView(state);
    }
    BindLocal(state, "Misc_DetectMouseInput", false, [] {
        const GameAppData* app = GameAppData::Get();
        return app && app->mouseIdleTime <= InputSeconds;
    });
    BindLocal(state, "Misc_DetectKeyboardInput", false, [] {
        const GameAppData* app = GameAppData::Get();
        return app && app->keyboardIdleTime <= InputSeconds;
    });
    BindLocalAction(state, "Misc_AIControlLocalPlayer", false,
                    [](GameObj& match) { return match.SwitchLocalPlayerToAI(); });
    BindShared(state, "Game_GetSPDifficulty",
               [](GameObj& match) { return int(match.GetInfo().campaignDifficulty); });
    BindLocal(state, "PlayerProfile_GetVar", "", [this](const char* key) { return GetProfileVariable(key); });
    Bind(state, "PlayerProfile_SetVar", [](const char* key, const char* value) {
        if (!MayKnow("PlayerProfile_SetVar")) // nobody could read it, but it would take room
        {
            return;
        }
        luax_spend(StepsForFile);
        if (const char* problem = SetProfileVariable(key, value))
        {
            LuaBinding::RaiseError("PlayerProfile_SetVar: %s", problem);
        }
        if (PlayerProfileMan::Get())
        {
            PlayerProfileMan::Get()->SaveProfile();
        }
    });
    Bind(state, "Misc_EnablePerformanceTest",
         [](GameObj& match, bool on) { match.GetPerformanceRecorder().SetPerformanceTest(on); });
    Bind(state, "Misc_AbortToFE", [](GameObj& match) { match.LeaveGame(GameObj::StopGame); });
    BindView(state);
    BindFogOfWar(state);
    return true;
}

const char* LuaGameMisc::GetProfileVariable(const char* key)
{
    LuaConfig* profile = AppServices::Get().GetProfileConfig();
    if (!profile)
    {
        LuaBinding::RaiseError("PlayerProfile_GetVar: %s", NoProfile);
    }
    mVariable.clear();
    if (profile->PushTable(ProfileTable))
    {
        const bool isMissing = !profile->GetString(key, mVariable);
        profile->PopTable();
        if (isMissing)
        {
            SetProfileVariable(key, ""); // as long as there is room
        }
    }
    return mVariable.c_str();
}
