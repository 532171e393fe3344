#include "gameui/GameLoadScreen.h"

#include "kits/core/Random.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/script/LuaConfig.h"
#include "kits/tone/Tone.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "match/GameObj.h"
#include "match/MatchChat.h"
#include "match/campaign/CampaignServices.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "ui/CursorManager.h"

namespace
{
void SetCursor(const char* name)
{
    if (CursorManager* cursors = CursorManager::Instance())
    {
        cursors->SetCursor(name);
    }
}

const char* LoadScreen(const char* name)
{
    UI::ScreenManager::i()->LoadScreen(name);
    return name;
}
}

GameLoadScreen::GameLoadScreen(GameObj& match) : mMatch(match), mTeams(match, LoadScreen(ScreenName))
{
    mStart.Bind(ScreenName, "btnStart");
    mWaitingForPlayers.Bind(ScreenName, "waitingForPlayers");
    mProgress.Bind(ScreenName, "progress_loadprogress");
    mMessage.Bind(ScreenName, "text_message");
    mLoading.Bind(ScreenName, "Loading");
    mMissionTitle.Bind(ScreenName, "text_missionTitle");
    mMapName.Bind(ScreenName, "txtMapName");
    mMapGroup.Bind(ScreenName, "MP_Mapname_grp");
    mPicture.Bind(ScreenName, "art_picture");
    mTip.Bind(ScreenName, "txtTips");
    if (UI::Screen* screen = UI::ScreenManager::i()->FindScreen(ScreenName))
    {
        screen->BindActivate([this](UI::Screen*, bool isActive) { OnActivate(isActive); });
        screen->BindInput([this](UI::Screen*, const Plat::InputEvent& event) { return OnInput(event); });
        screen->BindUpdate([this](UI::Screen*, float, bool, bool) { OnUpdate(); });
    }
    mStart.BindButtonClicked([this](UI::Button*) { mIsWaiting = false; });
    mStart.Hide();
    mStart.Disable();
    mWaitingForPlayers.Hide();
    mProgress.SetRange(0, 1);
    mProgress.SetProgress(0);
}

GameLoadScreen::~GameLoadScreen()
{
    StopMusic();
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (UI::Screen* screen = screens.FindScreen(ScreenName))
    {
        screen->UnbindAll();
        screens.DeactivateScreen(screen);
        screens.UnloadScreen(screen);
    }
}

// What it shows -------------------------------------------------------------------------------------------

void GameLoadScreen::OnActivate(bool isActive)
{
    if (!isActive)
    {
        SetCursor("default");
        return;
    }
    ModInterface::i()->SetupBegin(false);
    mIsWaiting = true;
    mIsLoaded = false;
    mStart.Hide();
    mStart.Disable();
    mWaitingForPlayers.Hide();
    mProgress.Show();
    mProgress.SetProgress(0);
    mLoading.Show();
    SetMessage(Localizer::GetString(1607));
    if (mMatch.IsMultiplayer())
    {
        mTeams.Show();
    }
    else
    {
        mTeams.Hide();
    }
    ShowScenario();
    SetCursor("loading");
    ShowTip();
    ModInterface::i()->SetupEnd();
}

void GameLoadScreen::ShowScenario()
{
    ScenarioDesc scenario = mMatch.GetInfo().scenario;
    if (ScenarioDesc mission; mMatch.IsCampaign())
    {
        CampaignServices::Get().GetCurrentScenario(mission);
        scenario = mission.IsNull() ? scenario : mission; // the tutorial belongs to no campaign
    }
    const std::string picture = scenario.path + ".tga";
    if (FilePath::GetFileType(picture) == FilePlain)
    {
        mPicture.SetActiveTexture(picture.c_str());
    }
    else
    {
        mPicture.SetTexture("DATA:Scenarios/Default_LoadScreen.tga", nullptr, true);
    }
    const LocString name = Localizer::ConvertLocIDToString(scenario.name.text);
    const bool isMission = scenario.scenarioType == ScenarioDesc::SinglePlayer;
    mMissionTitle.SetText(name);
    mMissionTitle.SetVisible(isMission);
    mMapName.SetText(name);
    mMapGroup.SetVisible(!isMission);
}

void GameLoadScreen::ShowTip()
{
    const ScenarioDesc& scenario = mMatch.GetInfo().scenario;
    LuaConfig tips;
    tips.SetBoolean("isSkirmish",
                    scenario.scenarioType == ScenarioDesc::Multiplayer && scenario.operationMapType == 0);
    if (!LuaConfigSave::LoadLua(tips, "DATA:tipsConfig.lua"))
    {
        mTip.Hide();
        return;
    }
    int32_t first = 0, last = 0;
    LCGetInt(tips, "locstring_id_start", first);
    LCGetInt(tips, "locstring_id_end", last);
    Random random{1};
    random.SetSeed(Plat::Time::GetTimeMilliseconds());
    mTip.SetText(Localizer::GetString(random.GetRange(first, last)));
}

void GameLoadScreen::SetProgress(float fraction)
{
    mProgress.SetProgress(fraction);
}

void GameLoadScreen::SetMessage(const LocString& text)
{
    mMessage.SetText(text);
}

void GameLoadScreen::HideProgress()
{
    mProgress.Hide();
    mMessage.Hide();
    mLoading.Hide();
}

void GameLoadScreen::SetWaitingForPlayers()
{
    mStart.Hide();
    mStart.Disable();
    mWaitingForPlayers.Show();
    mIsLoaded = true; // or the music would start again
    HideProgress();
    StopMusic();
}

// The way on ----------------------------------------------------------------------------------------------

bool GameLoadScreen::IsSinglePlayer() const
{
    return mMatch.IsCampaign() || mMatch.IsSkirmish() || mMatch.GetInfo().gameType == GameInfo::Playback;
}

void GameLoadScreen::SetLoaded()
{
    const bool asksPlayer = IsSinglePlayer();
    mStart.SetVisible(asksPlayer);
    mStart.SetEnabled(asksPlayer);
    mWaitingForPlayers.SetVisible(!asksPlayer);
    mIsLoaded = true;
    HideProgress();
    StopMusic();
    const bool isScripted = Plat::Options::Exist("exec") || Plat::Options::Exist("init");
    const bool hasScreen = UI::ScreenManager::i()->FindScreen(ScreenName);
    if (!asksPlayer || !hasScreen || isScripted || AppServices::Get().IsPerformanceTest())
    {
        mIsWaiting = false;
    }
    SetCursor("default");
    Plat::Input::ShowCursor();
}

/// Any key of the keyboard will do; the mouse has the button.
bool GameLoadScreen::OnInput(const Plat::InputEvent& event)
{
    const bool isKey = event.key > Plat::Key_None && event.key < Plat::Key_MouseLeft;
    if (!IsSinglePlayer() || !mIsLoaded || event.type != Plat::InputEvent::Press || !isKey)
    {
        return false;
    }
    mIsWaiting = false;
    return true;
}

// Whispers ------------------------------------------------------------------------------------------------

void GameLoadScreen::OnChatEvent(const Net::ChatEvent& event)
{
    if (const auto* whisper = event.As<Net::WhisperReceivedEvent>())
    {
        mPendingWhispers.push_back(whisper->line);
    }
}

void GameLoadScreen::DeliverWhispers()
{
    if (MatchChat* chat = mMatch.GetChat())
    {
        for (const Net::ChatLine& whisper : mPendingWhispers)
        {
            chat->AddWhisper(whisper.name, whisper.text, true);
        }
    }
}

// Music ---------------------------------------------------------------------------------------------------

std::string GameLoadScreen::GetMusic(const ScenarioDesc& scenario)
{
    std::string folder = "data:scenarios/", path = scenario.path;
    std::replace(path.begin(), path.end(), ' ', '_');
    fs::Canonicalize(folder);
    fs::Canonicalize(path);
    if (path.starts_with(folder))
    {
        std::string music = "data:sound/music/loading/" + path.substr(folder.size()) + ".bsc";
        fs::Canonicalize(music);
        if (FilePath::GetFileType(music) == FilePlain)
        {
            return music;
        }
    }
    return "data:sound/music/loading/default";
}

void GameLoadScreen::OnUpdate()
{
    mTeams.Update();
    StartMusic();
}

/// As soon as there is sound: that starts during the load.
void GameLoadScreen::StartMusic()
{
    tonekit::MusicManager* music = tonekit::Singleton<tonekit::MusicManager>::instance();
    if (mIsMusicStarted || mIsLoaded || !music)
    {
        return;
    }
    const std::string track = GetMusic(mMatch.GetInfo().scenario);
    tonekit::precache(track.c_str());
    mIsMusicStarted = music->play(track.c_str(), 1, 0);
}

void GameLoadScreen::StopMusic()
{
    if (std::exchange(mIsMusicStarted, false))
    {
        mMatch.StopMusic();
    }
}
