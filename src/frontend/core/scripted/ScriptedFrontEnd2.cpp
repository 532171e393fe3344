#include "frontend/core/scripted/ScriptedFrontEnd2.h"

#include "app/GameApp.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/PlayerProfileMan.h"
#include "frontend/core/FEHelpers.h"
#include "kits/fault/Crash.h"
#include "kits/host/Options.h"
#include "kits/host/Window.h"
#include "kits/pack/ModInterface.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "world/WorldManager.h"

#include <lua.hpp>

std::unique_ptr<FrontEnd> ScriptedFrontEnd2Factory::Create()
{
    return std::make_unique<ScriptedFrontEnd2>(mScriptPath.empty() ? Plat::Options::Get("Init")
                                                                   : mScriptPath);
}

ScriptedFrontEnd2::ScriptedFrontEnd2(std::string scriptPath) : mScriptPath(std::move(scriptPath))
{
    const auto onMessage = [](const char* text) { dbTimeStampedTracefAux("SFE -- (script error) %s", text); };
    mScript.SetOnAlert(onMessage, false);
    mScript.SetOnPrint(onMessage);
}

ScriptedFrontEnd2::~ScriptedFrontEnd2()
{
    mBindings.clear();
}

bool ScriptedFrontEnd2::Begin(int startType, const FrontEndStartData& data)
{
    if (startType == NextMission)
    {
        RequestExit(Finished);
        return true;
    }
    GameApp& app = *GameApp::Get();
    const bool isRunStart = startType == ProgramStart || startType == DeviceChanged ||
                            startType == SettingsChanged || startType == ModChanged;
    if (isRunStart && !app.LoadModLoadInit())
    {
        RequestExit(ModLoadFailed);
        return true;
    }
    if (isRunStart) // later it would close the campaign whose saved game is wanted
    {
        const std::string modName = ModInterface::i()->ActiveMod()->name;
        PlayerProfileMan::Get()->LoadCurrentName(AppConfigFiles::Get()->user, modName);
    }
    dbTimeStampedTracefAux("SFE -- Beginning FE");
    if (mPhase == Phase::Created && !Initialize())
    {
        dbTimeStampedTracefAux("SFE -- failed to initialize");
        RequestExit(InitialiseFailed);
        return true;
    }
    mIsModSetupOpen = ModInterface::i()->SetupBegin(true);
    if (!mIsModSetupOpen)
    {
        dbTimeStampedTracefAux("SFE -- failed SetupCreate");
        RequestExit(ModSetupFailed);
        return true;
    }

    switch (startType)
    {
    case ProgramStart:
        RunBefore();
        break;
    case AfterMatch:
        mPhase = Phase::After;
        break;
    case LoadSavedGame:
        mPhase = Phase::GameStart;
        if (!FEHelpers::LoadSavedGame(data.savedGame))
        {
            RequestExit(StartInvalid);
        }
        break;
    case BackFromMatch:
        if (GameAppData::Get()->currentTransition == GameApp::RestartFrontEnd)
        {
            mPhase = Phase::GameStart;
            app.RequestTransition(GameApp::RestartGame); // the console wants the last match once more
            break;
        }
        // The match could not start, and the same setup would fail again.
        dbTimeStampedTracefAux("SFE -- the match could not be started");
        RequestExit(StartInvalid);
        break;
    }
    return true;
}

void ScriptedFrontEnd2::End(bool)
{
    dbTimeStampedTracefAux("SFE -- Ending FE");
    mLobby.reset();
    if (std::exchange(mIsInLobby, false))
    {
        dbTimeStampedTracefAux("SFE -- unregistering from lobby");
    }
    if (std::exchange(mIsModSetupOpen, false))
    {
        ModInterface::i()->SetupEnd();
    }
}

void ScriptedFrontEnd2::Update(bool, float)
{
    if (std::exchange(mIsExitRequested, false))
    {
        GameApp::Get()->Quit(mExitCode);
    }
    else if (mIsInLobby && mLobby)
    {
        UpdateLobby();
    }
    else if (const GameAppData& app = *GameAppData::Get();
             mPhase == Phase::After && app.keepRunning && app.pendingTransition == GameApp::NoTransition)
    {
        GoOnAfterMatch();
    }
}

void ScriptedFrontEnd2::GoOnAfterMatch()
{
    if (!Plat::Options::Exist("noappwindow"))
    {
        // With a window there is a player, and nothing would ever be drawn for him again.
        dbTimeStampedTracefAux("SFE -- the match is over, going on with the menus");
        GameApp::Get()->RestartWithMenus();
    }
    else if (GameApp::Get()->IsUnattended(0)) // else a timer may want another match
    {
        dbTimeStampedTracefAux("SFE -- the match is over");
        RequestExit(Finished);
    }
}

void ScriptedFrontEnd2::ShowStartFailure(int32_t reason)
{
    if (reason == GameInfo::LoadFailed) // for all others the begin has asked for the exit
    {
        dbTimeStampedTracefAux("SFE -- the match on '%s' can't be loaded", GetInfo().scenario.baseName);
        EndAfterFailure(FEHelpers::GetSetupErrorText(reason).str());
    }
}

void ScriptedFrontEnd2::ShowMatchFailure(const std::u16string& text)
{
    dbTimeStampedTracefAux("SFE -- an error has ended the match: %s", text);
    EndAfterFailure(text);
}

void ScriptedFrontEnd2::EndAfterFailure(const std::u16string& text)
{
    constexpr int title = 1758;
    if (const GameAppData& app = *GameAppData::Get(); app.hasPlayerActed && app.keepRunning)
    {
        Plat::Window::ShowMessage(Localizer::GetString(title), text); // the menus follow
        return;
    }
    RequestExit(MatchFailed);
}

void ScriptedFrontEnd2::UpdateLobby()
{
    constexpr float interval = 0.25f; // seconds
    mLobby->Update();
    if (mLobby->GetState() == ScriptedLobby::State::InLobby && mLobbyTimer.PeekDeltaTime() >= interval)
    {
        mLobbyTimer.Reset();
        mPhase = Phase::Connect;
        if (!CallHook("SCRIPT_Connect", nullptr))
        {
            dbTimeStampedTracefAux("SFE -- 'SCRIPT_Connect' failure (%s)", mScriptPath);
            RequestExit(ConnectFailed);
            return;
        }
    }
    if (mLobby->GetState() == ScriptedLobby::State::Failed)
    {
        mLobby.reset();
        RequestExit(NoConnection);
    }
    else if (mLobby->GetState() == ScriptedLobby::State::Started)
    {
        mLobby.reset();
        StartMatch();
    }
}

void ScriptedFrontEnd2::RequestExit(int exitCode)
{
    if (mIsInLobby)
    {
        dbTimeStampedTracefAux("SFE -- unregistering from lobby");
    }
    mExitCode = exitCode;
    mIsExitRequested = true;
}

bool ScriptedFrontEnd2::Initialize()
{
    RegisterLuaFunctions();
    if (!LoadScript())
    {
        return false;
    }
    mMultiplayer = WorldManager::Get()->GetMultiplayerScenarios();
    mSinglePlayer = WorldManager::Get()->GetSinglePlayerScenarios();
    if (!SelectAnyProfile())
    {
        return false;
    }
    mPhase = Phase::Initialised;
    return true;
}

bool ScriptedFrontEnd2::LoadScript()
{
    const std::unique_ptr<ByteStream> file = FilePathHDRaw::UnaliasedFileOpen(mScriptPath, StreamRead);
    if (!file)
    {
        dbTimeStampedTracefAux("SFE -- failed to open script '%s'", mScriptPath);
        return false;
    }
    if (!LuaConfigSave::LoadLua(mScript, *file))
    {
        return false;
    }
    dbCrashAddCrashFile(mScriptPath);
    return true;
}

bool ScriptedFrontEnd2::SelectAnyProfile()
{
    PlayerProfileMan& profiles = *PlayerProfileMan::Get();
    if (profiles.GetCurrent())
    {
        return true;
    }
    if (profiles.GetProfileCount() == 0 && !profiles.CreateProfile(u"ScriptedFE"))
    {
        dbTimeStampedTracefAux("SFE -- failed to create 'ScriptedFE' profile.");
        return false;
    }
    profiles.SelectProfile(profiles.GetProfileName(0), ModInterface::i()->ActiveMod()->name);
    return true;
}

bool ScriptedFrontEnd2::CallHook(const char* name, bool* answer)
{
    lua_State* L = mScript.GetLuaState();
    const LuaStackGuard guard(L);
    lua_getglobal(L, name);
    return lua_isfunction(L, -1) && luax_callalert(L, 0, answer ? 1 : 0) &&
           (!answer || LuaBinding::PopBool(L, -1, *answer));
}

bool ScriptedFrontEnd2::RunBefore()
{
    mPhase = Phase::Before;
    GameInfo& info = GetInfo();
    info.ResetInfo();
    info.SetDefaultOptions();

    bool isWanted = false;
    if (!CallHook("SCRIPT_Before", &isWanted))
    {
        dbTimeStampedTracefAux("SFE -- 'SCRIPT_Before' failure (%s)", mScriptPath);
        RequestExit(BeforeFailed);
        return false;
    }
    if (!isWanted)
    {
        dbTimeStampedTracefAux("SFE -- 'SCRIPT_Before' Retrieve fail");
        RequestExit(BeforeRefused);
        return false;
    }
    if (!PlayerProfileMan::Get()->GetCurrent())
    {
        dbTimeStampedTracefAux("SFE -- started with no valid player profile");
        RequestExit(NoProfile);
        return false;
    }
    if (IsNetworkSetup())
    {
        return true;
    }
    if (info.gameType == GameInfo::NoGame || (!info.IsPlayback() && info.scenario.IsNull()))
    {
        dbTimeStampedTracefAux(
            "SFE -- 'SCRIPT_Before' failed to properly setup game (%s) type (%d) invalid scenario (%d)",
            mScriptPath, info.gameType, int(info.scenario.IsNull()));
        RequestExit(NothingSetUp);
        return false;
    }
    return OnConnect();
}

bool ScriptedFrontEnd2::OnConnect()
{
    dbTimeStampedTracefAux("ScriptedFrontEnd2::OnConnect");
    mPhase = Phase::Connect;
    GameInfo& info = GetInfo();
    const bool hasPlayers = info.IsPlayback() || info.scenario.kind == ScenarioDesc::SavedGame;
    if (!hasPlayers && !CallHook("SCRIPT_Connect", nullptr))
    {
        dbTimeStampedTracefAux("SFE -- 'SCRIPT_Connect' failure (%s)", mScriptPath);
        RequestExit(ConnectFailed);
        return false;
    }
    if (IsNetworkSetup()) // the script has turned to another machine's game
    {
        return true;
    }
    int32_t reason = 0;
    if (!info.Validate(false, reason, false) || !info.ValidateWithMod(reason))
    {
        dbTimeStampedTracefAux("SFE -- game not setup correctly after call to 'SCRIPT_Connect'");
        RequestExit(SetupInvalid);
        return false;
    }
    if (!hasPlayers)
    {
        info.AssignTeams();
    }
    if (!info.Validate(true, reason, false))
    {
        dbTimeStampedTracefAux("SFE -- teams not setup correctly after call to 'SCRIPT_Connect'");
        RequestExit(TeamsInvalid);
        return false;
    }
    StartMatch();
    return true;
}

void ScriptedFrontEnd2::StartMatch()
{
    CallHook("SCRIPT_GameStart", nullptr);
    GameInfo& info = GetInfo();
    int32_t reason = 0;
    if (!info.Validate(true, reason, false) || !info.ValidateWithMod(reason))
    {
        dbTimeStampedTracefAux("SFE -- Invalid gameinfo");
        RequestExit(StartInvalid);
        return;
    }
    info.ApplyToModSetup();
    mPhase = Phase::GameStart;
    GameApp::Get()->RequestTransition(GameApp::StartGame);
}
