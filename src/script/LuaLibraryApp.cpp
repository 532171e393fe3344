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
    const uint32_t type = Data().gameInfo.gameType;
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
    Bind(state, "loadsavegame_mp", [](const char* name) { LoadSave("Save:Skirmish\\", name); });
    Bind(state, "loadsavegame_sp", [](const char* name) { LoadSave("Campaign:", name); });
    Bind(state, "restart", Restart);
    Bind(state, "quit", Quit);
    BindLocal(state, "app_currenttime", 0.0f,
              [] { return float(double(Plat::Time::GetTimeMilliseconds()) / 1000); });
    BindLocal(state, "app_isgamealive", false, IsGameAlive);
    Bind(state, "cursor_show", Plat::Input::ShowCursor);
    Bind(state, "cursor_hide", Plat::Input::HideCursor);
    BindLocalAction(state, "statgraph_save", 0, [](bool on) {
        GameApp::Get()->SetStatGraphFileOutput(on);
        return 0;
    });
    Bind(state, "crash", Crash);
    BindLocal(state, "app_warningscount", 0u,
              [] { return unsigned(AppLogFiles::Get()->GetDesignMessageCount()); });
    BindLocal(state, "app_warningsat", "", GetWarning);
    BindLocal(state, "app_artwarningscount", 0u,
              [] { return unsigned(AppLogFiles::Get()->GetArtWarningCount()); });
    BindLocal(state, "app_physicswarningscount", 0u,
              [] { return unsigned(AppLogFiles::Get()->GetPhysicsWarningCount()); });
    Bind(state, "app_reloadlocale", Localizer::ResReload);
    BindLocal(state, "cmdline_exist", false, Plat::Options::Exist);
    BindLocal(state, "cmdline_string", "", GetOption);
    BindShared(state, "getbuildnumber", [] { return BuildInfo::Number; });
    BindShared(state, "getbuildtype", [] { return BuildInfo::Type; });
    Bind(state, "app_toggleLocStrings", [] { Localizer::SetDebugMode(!Localizer::GetDebugMode()); });
    BindLocalAction(state, "app_togglePerfRecorderDebug", false,
                    [] { return Data().showPerformance = !Data().showPerformance; });
    Bind(state, "app_resetrenderframecount", [] { Data().renderedFrames = 0; });
    BindLocal(state, "app_getrenderframecount", 0u, [] { return unsigned(Data().renderedFrames); });
    Bind(state, "network_show", ToggleNetworkDisplay);
    BindLocal(state, "network_sessionname", "", [] { return "nosession"; });
    BindLocal(state, "network_ishost", false, [] { return false; });
    BindLocalAction(state, "sound_setMasterMix", 0.0f, SetMasterMix);
    if (Data().devMode)
    {
        Bind(state, "app_fixedframerate", [](float rate) { GameApp::Get()->SetFixedFrameRate(rate); });
        Bind(state, "app_screenshotext", ra::SetScreenshotType);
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
