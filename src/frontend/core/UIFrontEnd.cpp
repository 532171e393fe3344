#include "frontend/core/UIFrontEnd.h"

#include "app/GameApp.h"
#include "app/SoundStart.h"
#include "app/StatsReports.h"
#include "app/config/AppConfigFiles.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/dialogs/GenericEntryDialog.h"
#include "frontend/core/dialogs/GenericPromptDialog.h"
#include "frontend/core/dialogs/MedalAwardedPopup.h"
#include "frontend/core/dialogs/OstraOnlineWaitForm.h"
#include "frontend/core/dialogs/QuitPromptDialog.h"
#include "frontend/core/dialogs/ScreenTipPopup.h"
#include "frontend/core/startup/AppLoadingForm.h"
#include "frontend/core/startup/AppResolutionPrompt.h"
#include "frontend/core/startup/AppRestartingForm.h"
#include "frontend/core/startup/FEMovieScreen.h"
#include "frontend/core/startup/MovieForm.h"
#include "frontend/core/startup/PerformanceTestPrompt.h"
#include "kits/core/Inv.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/tone/Tone.h"
#include "kits/world/PropertyBags.h"
#include "match/campaign/CampaignState.h"
#include "net/features/MatchInterface.h"
#include "ui/CursorManager.h"
#include "ui/Ranks.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldManager.h"

namespace
{
UIFrontEnd* livingFrontEnd = nullptr;

constexpr const char* automatchFoundSound = "UI\\OnlineEventsUI\\automatchfound";
}

UIFrontEndFactory::UIFrontEndFactory()
{
    mForms->Add<MovieForm>("MovieScreen");
    mForms->Add<FEMovieScreen>("FEMovie");
    mForms->Add<AppLoadingForm>("AppLoadingForm");
    mForms->Add<AppResolutionPrompt>("AppResolutionPrompt");
    mForms->Add<AppRestartingForm>("AppRestartingForm");
    mForms->Add<ScreenTipPopup>("ScreenTipPopup");
    mForms->Add<MedalAwardedPopup>("MedalAwardedPopup");
    mForms->Add<QuitPromptDialog>(QuitPromptDialog::Name);
    mForms->Add<OstraOnlineWaitForm>(OstraOnlineWaitForm::Name);
}

UIFrontEnd::UIFrontEnd(std::shared_ptr<const FormFactories> factories) : mFactories(std::move(factories))
{
    livingFrontEnd = this;
    Ranks::UnloadRankTable(); // the application makes the next front end before it deletes the last
    Ranks::LoadRankTable();
}

UIFrontEnd::~UIFrontEnd()
{
    if (livingFrontEnd == this)
    {
        livingFrontEnd = nullptr;
        Ranks::UnloadRankTable();
    }
}

UIFrontEnd* UIFrontEnd::Get()
{
    return livingFrontEnd;
}

// From the application ------------------------------------------------------------------------------------

bool UIFrontEnd::Begin(int startType, const FrontEndStartData& data)
{
    if (startType == NextMission)
    {
        mMissionMovie = data.mission ? data.mission->sandmap : std::string();
        mMissionSubtitles = data.mission ? data.mission->subtitleFile : std::string();
    }
    if (mIsLoaded && startType == NextMission) // chosen in the menus, which stand
    {
        SetRequest(StartMission);
        return true;
    }
    dbTimeStampedTracefAux("GAME -- Beginning FE");
    FEOnline::BlockDownloads(false);
    if (!LoadFrontEnd())
    {
        dbTimeStampedTracefAux("FE -- failed to load UI screens");
        GameApp::Get()->Quit(GameApp::ScreensFailed);
        return true;
    }

    // After a start the loading screen does it, when the mod is there; after a match the request does.
    const bool beginsModSetup =
        startType == LoadSavedGame || startType == BackFromMatch || startType == NextMission;
    if (beginsModSetup && !ModInterface::i()->SetupBegin(true))
    {
        dbTimeStampedTracefAux("FE -- failed SetupCreate");
        GameApp::Get()->Quit(GameApp::ModSetupFailed);
        return true;
    }
    if (FEOnline::HasSelectedProfile())
    {
        dbTimeStampedTracefAux("Turning off auto-selection of profiles, we already have a profile selected.");
        mAutoSelectsProfile = false;
    }
    if (CursorManager* cursors = CursorManager::Instance())
    {
        cursors->SetCursor("default");
    }
    Plat::Input::FlushCursorVisibility();
    Plat::Input::ShowCursor();

    return RequestFirstStep(startType, data);
}

/// False for a start of an unknown kind.
bool UIFrontEnd::RequestFirstStep(int startType, const FrontEndStartData& data)
{
    constexpr int savedGame = 6470, cannotBeLoaded = 6471;
    const bool skipsMovies = Plat::Options::Exist("nomovies") || Plat::Options::Exist("fastload");
    switch (startType)
    {
    case ProgramStart:
        SetRequest(skipsMovies ? LoadApplication : PlayStartupMovies);
        return true;
    case AfterMatch:
        SetRequest(ReturnFromMatch);
        return true;
    case LoadSavedGame:
        if (IsPerformanceTest()) // left for that game, which ends as any other
        {
            StopPerformanceTest();
            SetRoute(ToMainMenu);
        }
        if (!FEHelpers::LoadSavedGame(data.savedGame))
        {
            SetRequest(ShowRestart);
            FEHelpers::ShowMessage(savedGame, cannotBeLoaded);
        }
        return true;
    case BackFromMatch:
        SetRequest(ShowRestart);
        return true;
    case DeviceChanged:
        SetRequest(AskAboutResolution);
        return true;
    case SettingsChanged:
    case ModChanged:
        SetRequest(LoadApplication);
        return true;
    case NextMission:
        SetRequest(StartMission);
        return true;
    default:
        return false;
    }
}

void UIFrontEnd::End(bool forMatch)
{
    if (forMatch)
    {
        AnnounceMatch();
    }
    mMessageBoxes.CloseAll();
    UI::ScreenManager::i()->DeactivateAllScreens();
    UI::ScreenManager::i()->Flush();
    dbTimeStampedTracefAux("GAME -- Ending FE");
    ModInterface::i()->SetupEnd();
    UnloadFrontEnd();
}

void UIFrontEnd::Quit()
{
    GameApp::Get()->Quit(0);
}

void UIFrontEnd::ShowStartFailure(int32_t reason)
{
    constexpr int title = 1400;
    FEHelpers::ShowMessage(title, FEHelpers::GetSetupErrorText(reason));
}

void UIFrontEnd::ShowMatchFailure(const std::u16string& text)
{
    constexpr int title = 1758;
    FEHelpers::ShowMessage(title, text);
}

bool UIFrontEnd::ShowCampaignEnd()
{
    SetRoute(ToMedals);
    return true;
}

void UIFrontEnd::Update(bool isActive, float)
{
    if (!mIsLoaded)
    {
        return;
    }
    CarryOut(std::exchange(mRequest, NoRequest));
    if (isActive == mAreSoundsPaused && tonekit::initialized())
    {
        mAreSoundsPaused = !isActive;
        if (isActive)
        {
            tonekit::resumeAllSounds();
        }
        else
        {
            tonekit::pauseAllSounds();
        }
    }
    UpdateTabTexts();
    if (!GetCurrentStack().empty() && UnwrittenFiles::Get().TakeNews()) // else entering the menus closes it
    {
        AskToWriteAgain();
    }
    mMessageBoxes.PollWatchers();
    UpdatePresence();
    mListener.Flush(*this);
}

/// What can't be written even then is asked about again.
void UIFrontEnd::AskToWriteAgain()
{
    constexpr int title = 6091, question = 6125;
    mMessageBoxes.ShowMessageBox(Localizer::GetString(title), Localizer::GetString(question),
                                 MessageBoxYes | MessageBoxNo, nullptr, [](int, MessageBoxControls answer) {
                                     if (answer == MessageBoxYes)
                                     {
                                         UnwrittenFiles::Get().WriteAgain();
                                     }
                                 });
}

/// Any screen may be missing but the main menu: without it a player could not even quit.
bool UIFrontEnd::LoadFrontEnd()
{
    dbTimeStampedTracefAux("UIFrontEnd - Loading Front End");
    AppInit::InitSound();
    PrecacheEventSounds();
    const bool hasMainMenu = HasScreenFile("FE_mm_01") && UI::ScreenManager::i()->LoadScreen("FE_mm_01");
    InitForms();
    UI::ScreenManager::i()->Flush();
    mIsLoaded = true;
    return hasMainMenu;
}

void UIFrontEnd::UnloadFrontEnd()
{
    dbTimeStampedTracefAux("UIFrontEnd - Unloading Front End");
    UI::ScreenManager::i()->UnloadAllScreens();
    UI::ScreenManager::i()->Flush();
    DestroyForms();
    StopMusic();
    AppInit::ShutdownSound();
    mAreSoundsPaused = false;
    mRequest = NoRequest;
    mIsLoaded = false;

    const int transition = GameAppData::Get()->currentTransition;
    const bool isRestart = transition == GameApp::RestartGame || transition == GameApp::RestartFrontEnd;
    if (!isRestart) // which needs the same again
    {
        Inv::Warehouse::Flush();
    }
}

// Requests ------------------------------------------------------------------------------------------------

void UIFrontEnd::CarryOut(Request request)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    switch (request)
    {
    case PlayStartupMovies:
        PlayStartupMovieList();
        break;
    case LoadApplication:
        screens.ActivateScreen("AppLoadingForm");
        break;
    case AskAboutResolution:
        screens.ActivateScreen("AppResolutionPrompt");
        break;
    case EnterMenus:
        EnterMenusByRoute();
        break;
    case StartMatch:
        StartGame();
        break;
    case StartMission:
        StartMissionAfterMovie();
        break;
    case ReturnFromMatch:
        ModInterface::i()->SetupBegin(true);
        [[fallthrough]];
    case ShowRestart:
        screens.ActivateScreen("AppRestartingForm");
        break;
    case ShowMedals:
        if (ShowNewMedals())
        {
            break;
        }
        [[fallthrough]];
    case PlayCampaignMovie:
        PlayMovieOfCampaign();
        break;
    case ShowCampaign:
        EnterFrontEndBackground();
        StartOstraOnlineTabs(Campaign);
        break;
    case ShowChat:
        if (!mIsTabMode)
        {
            EnterFrontEndBackground();
            StartOstraOnlineTabs(GameList);
        }
        SelectTab(TabBarForm::Chat);
        break;
    case ShowAchievements:
        if (!mIsTabMode)
        {
            EnterFrontEndBackground();
            StartOstraOnlineTabs(Campaign);
        }
        SelectTab(TabBarForm::Achievements);
        break;
    case ShowGames:
        EnterFrontEndBackground();
        StartOstraOnlineTabs(GameList);
        break;
    case ShowAutomatch:
        EnterOnlineTabs(GameList, TabBarForm::Games);
        ShowForm("AutoMatch");
        break;
    case TestPerformance:
        if (!StartPerformanceTest())
        {
            Quit();
        }
        break;
    case NoRequest:
        break;
    }
}

/// Only the first start of the program shows them whole.
void UIFrontEnd::PlayStartupMovieList()
{
    constexpr const char* forceKey = "force_watch_movies";
    SetRequest(LoadApplication);
    LuaConfig list("startup_movies");
    MovieForm* movies = FindForm<MovieForm>("MovieScreen");
    if (!LuaConfigSave::LoadLua(list, "DATA:startup_movies.lua"))
    {
        dbWarningfAux(dbChannel("UI"), "Unable to load startup movies.");
        return;
    }
    if (!movies || !list.TableExists("movies"))
    {
        return;
    }
    movies->ClearPlaylist();
    list.PushTable("movies");
    bool isEmpty = true;
    for (LuaConfig::Iterator entry = list.IterateBegin(); entry != list.IterateEnd(); ++entry)
    {
        if (std::string name; entry.GetString(name))
        {
            movies->AddMovie(name);
            isEmpty = false;
        }
    }
    if (isEmpty)
    {
        return;
    }
    ConfigFile& settings = AppConfigFiles::Get()->user;
    int32_t isForced = 1;
    settings.GetInt(forceKey, isForced);
    settings.SetInt(forceKey, 0);
    movies->SetSkippable(isForced == 0);
    if (movies->Play([this] {
            UI::ScreenManager::i()->DeactivateScreen("MovieScreen");
            SetRequest(LoadApplication);
        }))
    {
        SetRequest(NoRequest);
        UI::ScreenManager::i()->ActivateScreen("MovieScreen");
    }
}

bool UIFrontEnd::PlayMovie(const std::string& name, const std::string& subtitles,
                           std::function<void()> onFinished)
{
    MovieForm* movies = FindForm<MovieForm>("MovieScreen");
    if (!movies || name.empty())
    {
        return false;
    }
    movies->SetSkippable(true);
    movies->ClearPlaylist();
    movies->AddMovie(name, subtitles);
    if (!movies->Play(std::move(onFinished)))
    {
        return false;
    }
    StopMusic();
    ResetForms();
    ShowForm("MovieScreen");
    return true;
}

void UIFrontEnd::StartMissionAfterMovie()
{
    const std::string movie = std::exchange(mMissionMovie, {});
    const bool isWanted = GameAppData::Get()->gameEnd.showNextSandmap;
    if (!isWanted || !PlayMovie(movie, mMissionSubtitles, [this] { SetRequest(StartMatch); }))
    {
        StartGame();
    }
}

/// Awards the medals for the whole campaign. Medals of a mission are awarded while it is played.
bool UIFrontEnd::ShowNewMedals()
{
    CampaignState* state = CampaignState::Get();
    const CampaignDesc* campaign = state ? state->GetCurrentCampaign() : nullptr;
    MedalAwardedPopup* popup = FindForm<MedalAwardedPopup>("MedalAwardedPopup");
    if (!campaign || !popup)
    {
        return false;
    }
    std::vector<std::string> medals;
    for (const std::string& name : campaign->completionMedals)
    {
        const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
        if (group && state->AwardMedal(group, false) == CampaignState::Award::Awarded)
        {
            medals.push_back(name);
        }
    }
    if (!popup->SetMedals(medals, campaign->name, [this] { SetRequest(PlayCampaignMovie); }))
    {
        return false;
    }
    ResetForms();
    ShowForm("MedalAwardedPopup");
    return true;
}

void UIFrontEnd::PlayMovieOfCampaign()
{
    const CampaignState* state = CampaignState::Get();
    const CampaignDesc* campaign = state ? state->GetCurrentCampaign() : nullptr;
    const bool hasMovie = campaign && campaign->creditsMovie != Dictionary::Key::INVALID;
    const std::string movie = hasMovie ? Dictionary::Instance().GetString(campaign->creditsMovie) : "";
    if (!PlayMovie(movie, {}, [this] { SetRequest(ShowAchievements); }))
    {
        ResetForms();
        SetRequest(ShowCampaign);
    }
}

void UIFrontEnd::StartGame()
{
    GameInfo& info = GameAppData::Get()->gameInfo;
    int32_t reason = 0;
    if (!info.Validate(true, reason, false))
    {
        dbFatalfAux("UIFrontEnd::StartGame: GameInfo failed validation: %d", reason);
    }
    if (!info.ValidateWithMod(reason))
    {
        dbFatalfAux("UIFrontEnd::StartGame: Mod failed validation: %d", reason);
    }
    info.ApplyToModSetup();
    GameApp::Get()->RequestTransition(GameApp::StartGame);
}

bool UIFrontEnd::StartPerformanceTest()
{
    const ScenarioDesc scenario = WorldManager::Get()->GetScenarioDesc("PerformanceT", false, -1);
    if (scenario.IsNull())
    {
        dbTimeStampedTracefAux("Unable to find performance test scenario.");
        return false;
    }
    GameInfo& info = GameAppData::Get()->gameInfo;
    info.SetupFromScenario(scenario);
    if (!FEHelpers::CheckMatchSetup())
    {
        dbTimeStampedTracefAux("Unable to validate performance test scenario.");
        return false;
    }
    SetRoute(ToPerformanceTest);
    info.ApplyToModSetup();
    StatGraph::SetEnabled("frameTotal", true);
    StatGraph::SetEnabled("fps", true);
    mFrameRate.Start();
    GameApp::Get()->RequestTransition(GameApp::StartGame);
    return true;
}

void UIFrontEnd::StopPerformanceTest()
{
    mFrameRate.Stop();
    StatGraph::SetEnabled("frameTotal", false); // or their graph would lie over the menus for good
    StatGraph::SetEnabled("fps", false);
}

/// A test from the command line leaves a file and ends; one from the menus goes back to the options.
void UIFrontEnd::FinishPerformanceTest()
{
    StopPerformanceTest();
    if (!Plat::Options::Exist("perftest"))
    {
        EnterWithForm("OptionsMenu");
        UI::ScreenManager::i()->ActivateScreen(PerformanceTestPrompt::Name, 0, true);
        return;
    }
    LogFile report;
    report.Create("perfreport", ".txt");
    report.Write("average fps = %f", mFrameRate.GetAverage());
    report.Write("minimum fps = %f", mFrameRate.GetMinimum());
    report.Write("maximum fps = %f", mFrameRate.GetMaximum());
    Quit();
}

// Into the menus ------------------------------------------------------------------------------------------

void UIFrontEnd::EnterMenusByRoute()
{
    StatsReports::ReportVersionInfo(*GameAppData::Get());
    EnterFrontEndBackground();
    switch (mRoute)
    {
    case ToMainMenu:
        EnterWithForm(FEOnline::HasSelectedProfile() ? "FE_mm_01"
                      : FEOnline::IsLoggedIn()       ? "OstraOnlineProfileSelect"
                                                     : "OstraOnlineLogin");
        break;
    case ToCampaign:
        StartOstraOnlineTabs(Campaign);
        break;
    case ToMedals:
        SetRequest(ShowMedals);
        break;
    case ToOnlineGames:
        if (!FEOnline::IsMatchIdle())
        {
            FEOnline::Match()->Disconnect();
        }
        StartOstraOnlineTabs(GameList);
        break;
    case ToPerformanceTest:
        FinishPerformanceTest();
        break;
    default:
        EnterWithForm("FE_mm_01");
    }
}

void UIFrontEnd::EnterFrontEndBackground()
{
    if (FEOnline::IsLoggedIn())
    {
        PlayMusic();
    }
    UI::ScreenManager::i()->DeactivateScreen("MovieScreen");
    UI::ScreenManager::i()->ActivateScreen("FEMovie");
    UI::ScreenManager::i()->ActivateScreen("OnlineWidget", 1, true);
}

/// As the only one of the plain stack.
void UIFrontEnd::EnterWithForm(const char* name)
{
    mIsTabMode = false;
    mMainStack.clear();
    if (FrontEndForm* form = FindForm(name))
    {
        mMainStack.push_back(form);
        ShowFormScreen(*form);
    }
}

// Sounds --------------------------------------------------------------------------------------------------

void UIFrontEnd::PrecacheEventSounds()
{
    for (const char* event : {"playerjoinsyourgame", "invitation", "countdown", "friendLogin",
                              "friendRequest", "automatchfound", "automatchlaunch"})
    {
        tonekit::precache(Fault::Format("UI\\OnlineEventsUI\\%s", event).c_str());
    }
}

void UIFrontEnd::PlayAutomatchFoundSound()
{
    if (!tonekit::play(automatchFoundSound))
    {
        dbTimeStampedTracefAux("UIFrontEnd - Could not play sound bucket %s", automatchFoundSound);
    }
}

void UIFrontEnd::PlayMusic()
{
    constexpr const char* track = "music/frontend";
    if (tonekit::MusicManager* music = tonekit::Singleton<tonekit::MusicManager>::instance();
        music && !music->isPlaying())
    {
        tonekit::precache(track);
        music->play(track);
    }
}

void UIFrontEnd::StopMusic()
{
    constexpr float fade = 1; // seconds
    if (tonekit::MusicManager* music = tonekit::Singleton<tonekit::MusicManager>::instance())
    {
        music->stop(fade);
    }
}
