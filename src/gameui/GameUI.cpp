#include "gameui/GameUI.h"

#include "gamemap/GameMap.h"
#include "gameui/BasicMessageBox.h"
#include "gameui/GameLoadScreen.h"
#include "gameui/GenericPopup.h"
#include "gameui/GuiVizObject.h"
#include "gameui/LoadGamePopup.h"
#include "gameui/MessageBoxPopup.h"
#include "gameui/OptionsPopup.h"
#include "gameui/PauseDialog.h"
#include "gameui/PlayerLagVoteForm.h"
#include "gameui/SaveGamePopup.h"
#include "gameui/SaveReplayPopup.h"
#include "gameui/TeamColours.h"
#include "gameui/TeamMateKickedPopup.h"
#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/world/SimTerrain.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchChat.h"
#include "match/campaign/CampaignServices.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "renderanim/PlayerColours.h"
#include "scene/FogOfWar.h"
#include "ui/CursorManager.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/UnwrittenFiles.h"

namespace
{
DLLGuiInterface& GetHud()
{
    return *ModInterface::i()->GuiInterface();
}
}

/// All dialogs but the load screen, which is created earlier.
struct GameUI::Dialogs
{
    explicit Dialogs(GameUI& ui)
        : pauseMenu(ui, false), tutorialMenu(ui, true), options(ui), saveGame(ui), loadGame(ui),
          saveReplay(ui), lagVote(ui), teamMateKicked(ui), question(ui)
    {}

    /// Closes the dialogs that only make sense while the match is running.
    void DismissMenus()
    {
        for (MatchDialog* dialog :
             std::initializer_list<MatchDialog*>{&question, &saveGame, &loadGame, &options, &lagVote,
                                                 &teamMateKicked, &pauseMenu, &tutorialMenu})
        {
            if (dialog->IsOpen())
            {
                dialog->Dismiss();
            }
        }
    }

    PauseDialog pauseMenu, tutorialMenu;
    OptionsPopup options;
    SaveGamePopup saveGame;
    LoadGamePopup loadGame;
    SaveReplayPopup saveReplay;
    PlayerLagVoteForm lagVote;
    TeamMateKickedPopup teamMateKicked;
    GenericPopup question;
    BasicMessageBox messageBox;
    MessageBoxPopup notices[MessageBoxPopup::Count] = {MessageBoxPopup(0), MessageBoxPopup(1),
                                                       MessageBoxPopup(2), MessageBoxPopup(3)};
};

GameUI::GameUI(GameObj& match) : mMatch(match), mColours(std::make_unique<TeamColours>()) {}

GameUI::~GameUI()
{
    mDialogs.reset();
    mLoadScreen.reset();
    UI::ScreenManager::i()->UnloadAllScreens();
    UI::ScreenManager::i()->Flush();
}

void GameUI::Register()
{
    MatchUI::Register(
        [](GameObj& match) -> std::unique_ptr<MatchUI> { return std::make_unique<GameUI>(match); });
}

// Load screen ---------------------------------------------------------------------------------------------

void GameUI::ShowLoadScreen()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateAllScreens();
    if (!mLoadScreen)
    {
        mLoadScreen = std::make_unique<GameLoadScreen>(mMatch);
    }
    screens.ActivateScreen(GameLoadScreen::ScreenName, 1, false);
    screens.Flush();
}

void GameUI::SetLoadProgress(float fraction)
{
    if (mLoadScreen)
    {
        mLoadScreen->SetProgress(fraction);
    }
}

void GameUI::ShowWaitingForPeers()
{
    if (mLoadScreen)
    {
        mLoadScreen->SetWaitingForPlayers();
    }
}

/// The player needs the cursor to start the mission, even if a script has hidden it.
void GameUI::SetLoaded()
{
    if (!mLoadScreen)
    {
        return;
    }
    if (CursorManager* cursors = CursorManager::Instance())
    {
        cursors->SaveVisibility();
        mIsCursorKept = true;
    }
    mLoadScreen->SetLoaded();
}

bool GameUI::IsWaitingForPlayer() const
{
    return mLoadScreen && mLoadScreen->IsWaiting();
}

void GameUI::DismissLoadScreen()
{
    CursorManager* cursors = CursorManager::Instance();
    if (std::exchange(mIsCursorKept, false) && cursors)
    {
        cursors->SyncVisibility();
    }
    if (mLoadScreen && !mMatch.IsLoading()) // the mission begins
    {
        mLoadScreen->DeliverWhispers();
    }
    mLoadScreen.reset();
    UI::ScreenManager::i()->Flush();
}

// The match -----------------------------------------------------------------------------------------------

void GameUI::Init()
{
    const std::string& scenario = mMatch.GetInfo().scenario.GetDataPath();
    mMinimap = std::make_unique<GameMap>(scenario);
    mTacticalMap = std::make_unique<GameMap>(scenario);
    mDialogs = std::make_unique<Dialogs>(*this);
    UI::ScreenManager::i()->LoadScreen("AutosavePopup");
    mColours->Load(mMatch.GetInfo().players.size());
    ApplyTeamColours();

    const MatchView& view = mMatch.GetView();
    HudContext context;
    context.commands = mMatch.IsPlayback() ? nullptr : mMatch.GetController(); // nobody commands a recording
    context.ui = this;
    context.messages = mMatch.GetPeers() ? mMatch.GetPeers()->GetMessages() : nullptr;
    context.camera = view.gameCamera;
    context.hitTest = view.hitTesting;
    context.animators = SimInterfaceImp::Instance().GetAnimatorFactory();
    context.terrainAnimator = view.terrainAnimator;
    context.campaign = CampaignServices::Get().GetInterface();
    GetHud().Init(mMatch.GetLocalPlayer(), &context);
    SimTerrainBounds ground;
    mMatch.GetGameWorld()->GetTerrain()->GetBounds(ground);
    GuiVizFactory::Install(
        {{ground.minX, ground.minY, ground.minZ}, {ground.maxX, ground.maxY, ground.maxZ}});
    mIsReady = true;
}

void GameUI::Shutdown()
{
    mIsReady = false;
    if (std::exchange(mInputDisableDepth, 0) > 0)
    {
        GetHud().SetInputDisabled(false, false); // a counterattack keeps the HUD
    }
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateAllScreens();
    screens.Flush();
    GetHud().Shutdown();
    mMinimap.reset();
    mTacticalMap.reset();
    mDialogs.reset();
    mLoadScreen.reset();
    ra::ForgetPlayerColours();
    screens.UnloadAllScreens();
    screens.Flush();
}

void GameUI::Update(float seconds)
{
    const bool wasOver = std::exchange(mIsOver, mMatch.IsMatchOver());
    if (mIsOver && !wasOver)
    {
        mDialogs->DismissMenus();
    }
    const bool isEndShown = mMatch.GetEnd().won && !mMatch.IsMatchOver();
    if (!isEndShown && !mMatch.GetVis()->IsCinematicPlaying() && UnwrittenFiles::Get().TakeNews())
    {
        AskToWriteAgain();
    }
    UpdatePauseBanner();
    GetHud().Update(seconds);
    UpdateCursor();
}

/// An error has a banner of its own, which also says that the game stands still.
void GameUI::UpdatePauseBanner()
{
    const bool isPaused = mMatch.IsPaused();
    if (isPaused != mIsPauseShown && !mMatch.IsErrorShown())
    {
        const LocString text = Localizer::GetString(1750);
        if (isPaused)
        {
            ShowHudMessage(text.c_str());
        }
        else
        {
            HideHudMessage(text.c_str());
        }
    }
    mIsPauseShown = isPaused;
}

void GameUI::UpdateCursor()
{
    CursorManager* cursors = CursorManager::Instance();
    if (!cursors || Plat::Input::GetCursorVisibilityCount() > 0)
    {
        return;
    }
    const char* name = GetHud().GetCursorName();
    if (name && *name && !cursors->SetCursor(name))
    {
        dbWarningfAux(dbChannel("ART"), "Failed to set cursor to '%s'", name);
    }
}

void GameUI::OnLocalPlayerChanged(uint32_t)
{
    ApplyTeamColours();
    GetHud().OnLocalPlayerChanged(mMatch.GetLocalPlayer());
}

void GameUI::ShowPauseMenu()
{
    if (mDialogs)
    {
        (mIsTutorial ? mDialogs->tutorialMenu : mDialogs->pauseMenu).Open();
    }
}

void GameUI::SetTutorialButton(int section, bool isEnabled, const LocString& text, const LocString& help,
                               const char* tick, const LuaConfig::RefFunction& onPressed)
{
    if (mDialogs)
    {
        mDialogs->tutorialMenu.SetTutorialButton(section, isEnabled, text, help, tick, onPressed);
    }
}

void GameUI::EnableInput(bool disable)
{
    mIsInputDisabled = disable;
    if (disable && mInputDisableDepth++ == 0)
    {
        GetHud().SetInputDisabled(true, true);
    }
    else if (!disable && mInputDisableDepth > 0 && --mInputDisableDepth == 0)
    {
        GetHud().SetInputDisabled(false, false);
    }
}

void GameUI::ShowHudMessage(const char16_t* text)
{
    if (mIsReady)
    {
        GetHud().ShowMessage(text);
    }
}

void GameUI::HideHudMessage(const char16_t* text)
{
    if (mIsReady)
    {
        GetHud().HideMessage(text);
    }
}

void GameUI::ShowMessageText(const char16_t* text)
{
    if (mIsReady)
    {
        GetHud().ShowMessageText(text);
    }
}

// Dialogs -------------------------------------------------------------------------------------------------

void GameUI::ApplyTeamColours()
{
    mColours->Apply(mMatch, mMatch.GetLocalPlayer());
}

void GameUI::Ask(const LocString& question, std::function<void()> onYes)
{
    mDialogs->question.Show(question, [onYes = std::move(onYes)](bool isYes) {
        if (isYes)
        {
            onYes();
        }
    });
}

void GameUI::Tell(const LocString& title, const LocString& text)
{
    mDialogs->messageBox.Show(title, text, MessageBoxScreen::Accept, nullptr);
}

/// The match waits for the answer. What can't be written even then is asked about again.
void GameUI::AskToWriteAgain()
{
    constexpr int title = 6091, question = 6125;
    const bool isPausing = !mMatch.IsMatchOver() && !mMatch.IsPaused();
    if (isPausing)
    {
        mMatch.RequestPause(true, true);
    }
    mDialogs->messageBox.Show(Localizer::GetString(title), Localizer::GetString(question),
                              MessageBoxScreen::Yes | MessageBoxScreen::No, [=, this](int button) {
                                  if (isPausing)
                                  {
                                      mMatch.RequestPause(false, true);
                                  }
                                  if (button == MessageBoxScreen::Yes)
                                  {
                                      UnwrittenFiles::Get().WriteAgain();
                                  }
                              });
}

bool GameUI::ShowMessageBox(const LocString& title, const LocString& text, Buttons buttons,
                            std::function<void()> onClosed)
{
    if (!mDialogs)
    {
        return false;
    }
    mDialogs->messageBox.Show(title, text, buttons, [onClosed = std::move(onClosed)](int) {
        if (onClosed)
        {
            onClosed();
        }
    });
    return true;
}

bool GameUI::ShowNotice(const LocString& title, const LocString& text, bool canDecline, int id,
                        std::function<void(bool, bool, int)> onAnswer)
{
    for (int i = 0; mDialogs && i < MessageBoxPopup::Count; ++i)
    {
        if (MessageBoxPopup& notice = mDialogs->notices[i]; notice.IsFree())
        {
            notice.Show(title, text, canDecline, id, std::move(onAnswer));
            return true;
        }
    }
    return false;
}

void GameUI::AddPlayerToVoteOn(StationId from, StationId lagging)
{
    const GameInfo& info = mMatch.GetInfo();
    const int sender = info.FindPlayerById(from), lagger = info.FindPlayerById(lagging);
    if (sender < 0 || lagger < 0 || !mDialogs)
    {
        dbTracef("GameUI::AddPlayerToVoteOn - SenderIndex %d, LaggerIndex %d", sender, lagger);
        return;
    }
    constexpr int askedByHim = 559084, askedByProgram = 559085;
    const GameInfo::PlayerSlot& asking = info.GetPlayer(uint32_t(sender));
    const LocString text = asking.type == GameInfo::LocalHuman
                               ? Localizer::GetString(askedByProgram)
                               : Localizer::FormatText(askedByHim, asking.name);
    mDialogs->lagVote.AddPlayer(info.GetPlayer(uint32_t(lagger)), text);
}

void GameUI::RefreshLagVotes()
{
    if (mDialogs)
    {
        mDialogs->lagVote.Refresh();
    }
}

// What the HUD asks for -----------------------------------------------------------------------------------

bool GameUI::OnInputEvent(const Plat::InputEvent& event)
{
    const bool isEscape = event.type == Plat::InputEvent::Release && event.key == Plat::Key_Escape;
    return isEscape && mMatch.GetVis() && mMatch.GetVis()->SkipCinematic();
}

SimVisInterface* GameUI::GetSimVis()
{
    return mMatch.GetView().simVis;
}

AppChatInterface* GameUI::GetChat()
{
    return mMatch.GetChat();
}

void GameUI::SetSimPause(bool isPaused, bool withMusic)
{
    mMatch.RequestPause(isPaused, withMusic);
}

bool GameUI::IsSimPaused()
{
    return mMatch.IsPaused();
}

bool GameUI::IsNISSimulationEnabled()
{
    return mMatch.IsSimulationEnabled();
}

void GameUI::SetSimRate(float framesPerSecond)
{
    mMatch.SetSimRate(framesPerSecond);
}

float GameUI::GetSimRate()
{
    return mMatch.GetSimRate();
}

void GameUI::ShowSaveReplayPrompt()
{
    constexpr int title = 6093, text = 6119;
    if (mMatch.GetInfo().IsRecording() && !mMatch.IsPlayback())
    {
        mDialogs->saveReplay.Open();
    }
    else
    {
        Tell(Localizer::GetString(title), Localizer::GetString(text));
    }
}

void GameUI::ShowLoadMenu()
{
    mDialogs->loadGame.Open();
}

void GameUI::LeaveGame(bool counterAttack)
{
    if (!mMatch.IsCampaign() || !CampaignServices::Get().HasCampaign())
    {
        QuitToFrontEnd();
    }
    else if (counterAttack)
    {
        AppServices::Get().CheckCounterAttack();
    }
    else
    {
        mMatch.RestartMatch();
    }
}

void GameUI::QuitToFrontEnd()
{
    mMatch.StopMatch();
}

void GameUI::SetFogTint(bool on)
{
    FogOfWarSettings::Get().tint = on;
}

bool GameUI::IsFogTintEnabled()
{
    return FogOfWarSettings::Get().tint;
}

void GameUI::SetLocalTeam(int simPlayer)
{
    if (FindPlayerSlot(simPlayer) >= 0)
    {
        mMatch.SetPendingLocalPlayer(uint32_t(simPlayer));
    }
}

std::optional<MathPrim::PackedColour> GameUI::FindPlayerColour(uint32_t simPlayer)
{
    return mColours->FindPlayerColour(simPlayer);
}

int GameUI::FindPlayerSlot(int simPlayer)
{
    return mMatch.GetInfo().FindPlayerByKey(uint32_t(simPlayer));
}

const char* GameUI::GetVersionString()
{
    return AppServices::Get().GetBuildNumber();
}

// Keys. An action may have several combinations; one is enough.

bool GameUI::IsBindingEvent(int command, const Plat::InputEvent* event)
{
    const AppServices::KeyCombinations* bindings = AppServices::Get().FindKeyBindings(command);
    return bindings && event && std::ranges::any_of(*bindings, [&](const auto& keys) {
               return std::ranges::all_of(keys, [&](Plat::InputKey key) { return key == event->key; });
           });
}

bool GameUI::IsBindingEventOfKind(int command, int kind, const Plat::InputEvent* event)
{
    return event && event->type == kind && IsBindingEvent(command, event);
}

bool GameUI::IsBindingDown(int command)
{
    const AppServices::KeyCombinations* bindings = AppServices::Get().FindKeyBindings(command);
    return bindings && std::ranges::any_of(*bindings, [](const auto& keys) {
               return std::ranges::all_of(keys, &Plat::Input::IsKeyPressed);
           });
}
