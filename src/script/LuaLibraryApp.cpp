#include "script/LuaLibraryApp.h"

#include "app/GameApp.h"
#include "app/config/BuildInfo.h"
#include "app/console/AppLogFiles.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/phrase/Localizer.h"
#include "kits/tone/Tone.h"
#include "match/SimulationController.h"
#include "renderanim/texture/Screenshot.h"
#include "world/WorldManager.h"

namespace
{
GameAppData& Data()
{
    return *GameAppData::Get();
}

bool IsMatchRunning()
{
    return Data().gameObj && Data().gameObj->IsRunning();
}

void LoadSave(const char* folder, const char* name)
{
    const ScenarioDesc save =
        WorldManager::Get() ? WorldManager::Get()->FindSaveGame(folder, name) : ScenarioDesc::Null();
    if (!save.IsNull())
    {
        GameApp::Get()->SetScenarioRecord(save);
    }
}

void Restart()
{
    const std::uint32_t type = Data().gameInfo.gameType;
    if (type != GameInfo::NoGame && type != GameInfo::Multiplayer)
    {
        if (!IsMatchRunning())
        {
            GameApp::Get()->RequestFrontEndRestart();
        }
        else if (type != GameInfo::SavedGame)
        {
            Data().gameObj->LeaveGame(GameObj::RestartGame);
        }
    }
    Localizer::ResReload();
}

void Quit()
{
    if (IsMatchRunning())
    {
        Data().gameObj->LeaveGame(GameObj::QuitProgram);
    }
    else
    {
        GameApp::Get()->Quit(0);
    }
}

bool IsGameAlive()
{
    return Data().state != GameAppData::InFrontEnd && IsMatchRunning() && !Data().gameObj->IsMatchOver();
}

/// The argument "now" is required so that a typing slip can't end the program.
void Crash(const char* code)
{
    if (std::string_view(code) == "now")
    {
        dbFatal("AppLua", 95, "GAME -- Crash-On-Demand");
    }
}

const char* GetWarning(unsigned index)
{
    const AppLogFiles* logs = AppLogFiles::Get();
    return logs ? logs->GetDesignMessage(int(std::min(index, 0x7FFFFFFFu))).c_str() : "";
}

const char* GetOption(const char* name)
{
    static std::string text; // lives until Lua has copied it
    text = Plat::Options::Get(name);
    return text.c_str();
}

void ToggleNetworkDisplay()
{
    SimulationController::ToggleNetStats();
}

float SetMasterMix(float dry, float wet)
{
    if (tonekit::Driver* driver = tonekit::Driver::Instance())
    {
        driver->setMasterMix(dry, wet);
    }
    return 0;
}

int ToggleRendering(lua_State*)
{
    Data().renderUi = !Data().renderUi;
    Data().renderWorld = Data().renderUi;
    return 0;
}

int ToggleScreens(lua_State*)
{
    Data().renderUi = !Data().renderUi;
    Data().renderWorld = true;
    return 0;
}

constexpr LuaBinding::StaticBound developerFunctions[] = {{"render", ToggleRendering},
                                                          {"norenderwithupdate_toggle", ToggleScreens}};
}

void LuaLibraryApp::Register()
{
    static const bool once = [] {
        LuaLibMan::AddLibrary(Name, new LuaLibraryApp);
        return true;
    }();
    (void)once;
}

bool LuaLibraryApp::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    bind("loadsavegame_mp", [](const char* name) { LoadSave("Save:Skirmish\\", name); });
    bind("loadsavegame_sp", [](const char* name) { LoadSave("Campaign:", name); });
    bind("restart", Restart);
    bind("quit", Quit);
    bind("app_currenttime", [] { return float(double(Plat::Time::GetTimeMilliseconds()) / 1000); });
    bind("app_isgamealive", IsGameAlive);
    bind("cursor_show", Plat::Input::ShowCursor);
    bind("cursor_hide", Plat::Input::HideCursor);
    bind("statgraph_save", [](bool on) {
        GameApp::Get()->SetStatGraphFileOutput(on);
        return 0;
    });
    bind("crash", Crash);
    bind("app_warningscount", [] { return unsigned(AppLogFiles::Get()->GetDesignMessageCount()); });
    bind("app_warningsat", GetWarning);
    bind("app_artwarningscount", [] { return unsigned(AppLogFiles::Get()->GetArtWarningCount()); });
    bind("app_physicswarningscount", [] { return unsigned(AppLogFiles::Get()->GetPhysicsWarningCount()); });
    bind("app_reloadlocale", Localizer::ResReload);
    bind("cmdline_exist", Plat::Options::Exist);
    bind("cmdline_string", GetOption);
    bind("getbuildnumber", [] { return BuildInfo::Number; });
    bind("getbuildtype", [] { return BuildInfo::Type; });
    bind("app_toggleLocStrings", [] { Localizer::SetDebugMode(!Localizer::GetDebugMode()); });
    bind("app_togglePerfRecorderDebug", [] { return Data().showPerformance = !Data().showPerformance; });
    bind("app_resetrenderframecount", [] { Data().renderedFrames = 0; });
    bind("app_getrenderframecount", [] { return unsigned(Data().renderedFrames); });
    bind("network_show", ToggleNetworkDisplay);
    bind("network_sessionname", [] { return "nosession"; });
    bind("network_ishost", [] { return false; });
    bind("sound_setMasterMix", SetMasterMix);
    if (Data().devMode)
    {
        bind("app_fixedframerate", [](float rate) { GameApp::Get()->SetFixedFrameRate(rate); });
        bind("app_screenshotext", ra::SetScreenshotType);
        LuaBinding::StaticBind(state, developerFunctions, std::size(developerFunctions));
    }
    return true;
}

bool LuaLibraryApp::UnregisterFunctions(LuaConfig& state)
{
    LuaBinding::StaticClear(state, developerFunctions, std::size(developerFunctions));
    ClearLuaBindingObj(state);
    return true;
}
