#include "app/GameApp.h"

#include "app/MatchSteps.h"
#include "app/StartupSteps.h"
#include "app/StatsReports.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/BuildInfo.h"
#include "app/console/Console.h"
#include "kits/core/LogFile.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/Window.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/phrase/Localizer.h"
#include "match/GameObjLoader.h"
#include "ui/RenderProxyImp.h"
#include "world/UnwrittenFiles.h"

GameApp* GameApp::Get()
{
    return static_cast<GameApp*>(Plat::App::GetApplication());
}

GameApp::GameApp() : mData(std::make_unique<GameAppData>())
{
    dbCrashSetVersion(Fault::Format("%s.%s", BuildInfo::Name, BuildInfo::Number));
    mData->recorder = std::make_unique<GameRecorder>();
    mData->renderProxy = std::make_unique<RenderProxyImp>();
    mData->random.SetSeed(uint32_t(Plat::Time::GetCycle()));
    mData->profileObserver.onActivated = [this] { return OnProfileSelected(); };
    mData->profileObserver.onReleased = [this] { OnProfileReleased(); };
    StartupSteps::Register(*this);
    MatchSteps::Register();
}

GameApp::~GameApp()
{
    GameObjLoader::Clear();
}

void GameApp::SetFrontEnds(std::unique_ptr<FrontEndFactory> menus, std::unique_ptr<FrontEndFactory> scripted)
{
    mMenus = std::move(menus);
    mScriptedFrontEnd = std::move(scripted);
}

int GameApp::Init()
{
    AssertMainThread();
    mData->statistics = std::make_unique<FrameStatistics>();
    mData->netStats = std::make_unique<NetStats>();
    if (!InitGlobal())
    {
        mData->globalInit.Unload();
        mData->exitCode = GlobalInitFailed;
        return GlobalInitFailed;
    }
    return 0;
}

bool GameApp::InitGlobal()
{
    mData->devMode = Plat::Options::Exist("dev");
    mData->releaseBuild = true;
    if (Plat::Options::Exist("sync_high"))
    {
        mData->gameInfo.SyncLevel = 1;
    }
    dbTimeStampedTracefAux("GameApp::InitGlobal - SyncLevel set to %d by default", mData->gameInfo.SyncLevel);
    if (!mData->globalInit.LoadAll())
    {
        return false;
    }
    dbTimeStampedTracefAux("GAME -- Halvorn, %d.%d.%d, Build %s, Type %s, Language %s", BuildInfo::Major,
                           BuildInfo::Minor, BuildInfo::Patch, BuildInfo::Name, BuildInfo::Kind,
                           AppConfigFiles::Get()->language);
    AddLogComment("[APP START]");
    return true;
}

int GameApp::Shutdown()
{
    AssertMainThread();
    AddLogComment("[APP STOP]");
    mData->globalInit.Unload();
    mData->netStats.reset();
    mData->statistics.reset();
    return mData->exitCode;
}

int GameApp::StartRun()
{
    if (!StartDevices())
    {
        mData->exitCode = DevicesFailed;
    }
    else if (!StartFrontEnd())
    {
        mData->exitCode = FrontEndFailed;
    }
    else
    {
        return 0;
    }
    StopDevices();
    return mData->exitCode;
}

namespace
{
/// The last chance for what the player has won. He may leave without it.
void AskToWriteAgain(bool isAnybodyThere)
{
    constexpr int title = 6091, text = 6126;
    UnwrittenFiles& files = UnwrittenFiles::Get();
    bool isTryingAgain = isAnybodyThere;
    while (isTryingAgain && !files.IsEmpty())
    {
        isTryingAgain = Plat::Window::ShowMessage(Localizer::GetString(title),
                                                  Localizer::FormatText(text, files.GetNames()));
        files.WriteAgain();
    }
    if (!files.IsEmpty())
    {
        dbTimeStampedTracefAux("GAME -- lost, for it can't be written: %s", files.GetNames());
    }
}
}

bool GameApp::StopRun()
{
    ShutFrontEnd();
    if (!UnwrittenFiles::Get().WriteAgain() && !mData->restartRequested) // else the menus ask
    {
        const bool isScripted = Plat::Options::Exist("Init") && !mIsScriptDone;
        AskToWriteAgain(mData->hasPlayerActed || !isScripted);
    }
    StopDevices();
    return false;
}

bool GameApp::StartDevices()
{
    if (!mData->loadDevicesInit.LoadAll())
    {
        dbTimeStampedTracefAux("APP -- \"%s\" failed", mData->loadDevicesInit.GetCurrentName());
        return false;
    }
    mData->forceActive = Plat::Options::Exist("forceactive");
    AddLogComment("[APP RUN]");
    mData->keepRunning = true;
    return true;
}

void GameApp::StopDevices()
{
    mData->loadDevicesInit.Unload();
    mData->onlineLoginAttempted = false;
    mData->networkStartedDuringLoad = false;
}

bool GameApp::StartFrontEnd()
{
    const bool isScripted = Plat::Options::Exist("Init") && !mIsScriptDone;
    FrontEndFactory* factory = (isScripted ? mScriptedFrontEnd : mMenus).get();
    Assert(factory);
    mData->frontEnd = factory->Create();
    mData->gameObj = std::make_unique<GameObj>(mData->gameInfo, mData->gameEnd, mData->recorder.get());
    if (!mData->frontEndInit.LoadAll())
    {
        ShutFrontEnd();
        return false;
    }
    ApplyPendingDeviceReset();
    mData->state = GameAppData::InFrontEnd;

    constexpr FrontEnd::StartType startTypes[] = {FrontEnd::ProgramStart, FrontEnd::DeviceChanged,
                                                  FrontEnd::SettingsChanged, FrontEnd::ModChanged};
    const auto mode = size_t(mData->restartMode);
    if (mode >= std::size(startTypes) || !mData->frontEnd->Begin(startTypes[mode]))
    {
        ShutFrontEnd();
        return false;
    }
    return true;
}

void GameApp::ShutFrontEnd()
{
    dbTimeStampedTracefAux("GameApp::ShutFrontEnd");
    if (mData->state == GameAppData::InFrontEnd)
    {
        mData->frontEnd->End(false);
    }
    else if (mData->state == GameAppData::InMatch)
    {
        mData->gameObj->ShutdownGameObj(false);
    }
    mData->state = GameAppData::InNeither;
    if (mData->modLoadInitLoaded)
    {
        UnloadModLoadInit();
    }
    mData->frontEndInit.Unload();
    mData->gameObj.reset();
    mData->frontEnd.reset();
}

void GameApp::RequestRestart(int mode)
{
    mData->keepRunning = false;
    mData->restartRequested = true;
    mData->restartMode = mode;
}

void GameApp::RestartWithMenus()
{
    mIsScriptDone = true;
    RequestRestart(WithoutMovies);
}

bool GameApp::IsUnattended(float seconds) const
{
    constexpr float patience = 30; // seconds, as at the end of a match
    Console* console = Console::Get();
    return Plat::Options::Exist("Init") && !mIsScriptDone && !(console && console->GetTimers().IsAnyLeft()) &&
           (Plat::Options::Exist("noappwindow") ||
            (!mData->hasPlayerActed &&
             std::min({seconds, mData->keyboardIdleTime, mData->mouseIdleTime}) > patience));
}

bool GameApp::SleepWhenInactive()
{
    return !mData->gameObj || mData->gameInfo.gameType != GameInfo::Multiplayer;
}

bool GameApp::LoadModLoadInit()
{
    mData->modLoadInitLoaded = mData->modLoadInit.LoadAll();
    if (!mData->modLoadInitLoaded)
    {
        mData->modLoadInit.Unload();
    }
    return mData->modLoadInitLoaded;
}

void GameApp::UnloadModLoadInit()
{
    mData->modLoadInit.Unload();
    mData->modLoadInitLoaded = false;
}

void GameApp::SetStatGraphFileOutput(bool on)
{
    if (!mData->statGraphFile || on == mData->statGraphFileRegistered)
    {
        return;
    }
    mData->statGraphFileRegistered = on;
    if (on)
    {
        StatGraph::Register(mData->statGraphFile.get());
    }
    else
    {
        StatGraph::Unregister(mData->statGraphFile.get());
    }
}

void GameApp::SetFixedFrameRate(float framesPerSecond)
{
    mData->fixedFrameRate = framesPerSecond > 0 ? framesPerSecond : 0;
}

void GameApp::AddLogComment(const char* text)
{
    if (mData->fileLogger)
    {
        mData->fileLogger->AddComment(text);
    }
}

bool GameApp::OnProfileSelected()
{
    if (!mData->profileInit.LoadAll())
    {
        mData->profileInit.Unload();
        return false;
    }
    PlayerProfileMan::Get()->StoreProfileName(AppConfigFiles::Get()->user);
    return true;
}

void GameApp::OnProfileReleased()
{
    PlayerProfileMan::Get()->StoreProfileName(AppConfigFiles::Get()->user);
    mData->profileInit.Unload();
}

std::u16string GameApp::GetPlayerName() const
{
    const PlayerProfileMan* profiles = PlayerProfileMan::Get();
    return profiles && profiles->GetCurrent() ? profiles->GetCurrent()->name : std::u16string();
}

uint32_t GameApp::GetSimulationChecksum() const
{
    return StatsReports::CalculateFileCrc() ^ ModInterface::i()->SetupGet()->GetChecksum();
}

const GameApp::KeyCombinations* GameApp::FindKeyBindings(int command) const
{
    const auto found = mData->inputActions.find(command);
    return found == mData->inputActions.end() ? nullptr : &found->second;
}

LuaConfig* GameApp::GetProfileConfig()
{
    PlayerProfileMan* profiles = PlayerProfileMan::Get();
    return profiles && profiles->GetCurrent() ? &profiles->GetCurrent()->config : nullptr;
}

void GameApp::SaveProfile()
{
    if (PlayerProfileMan* profiles = PlayerProfileMan::Get(); profiles && profiles->GetCurrent())
    {
        profiles->SaveProfile();
    }
}

bool GameApp::SaveSettings()
{
    AssertMainThread();
    return StartupSteps::SaveSettings();
}

void GameApp::ReportStats()
{
    StatsReports::ReportMatch(*mData);
}
