#include "gameui/GameUI.h"

#include "gamemap/GameMap.h"
#include "gameui/GameLoadScreen.h"
#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "match/AppServices.h"
#include "match/CampaignServices.h"
#include "match/GameInfo.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchChat.h"
#include "scene/FogOfWar.h"
#include "ui/CursorManager.h"
#include "world/SimInterfaceImp.h"

namespace
{
DLLGuiInterface& GetHud()
{
    return *ModInterface::i()->GuiInterface();
}
}

GameUI::GameUI(GameObj& match) : mMatch(match) {}

GameUI::~GameUI()
{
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

/// The player needs the pointer to begin, whoever has hidden it.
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
    mLoadScreen.reset();
    UI::ScreenManager::i()->Flush();
}

// The match -----------------------------------------------------------------------------------------------

void GameUI::Init()
{
    const std::string& scenario = mMatch.GetInfo().scenario.GetDataPath();
    mMinimap = std::make_unique<GameMap>(scenario);
    mTacticalMap = std::make_unique<GameMap>(scenario);
    const MatchView& view = mMatch.GetView();
    HudContext context;
    context.commands = mMatch.GetController();
    context.ui = this;
    context.messages = mMatch.GetPeers() ? mMatch.GetPeers()->GetMessages() : nullptr;
    context.camera = view.gameCamera;
    context.hitTest = view.hitTesting;
    context.animators = SimInterfaceImp::Instance().GetAnimatorFactory();
    context.terrainAnimator = view.terrainAnimator;
    context.campaign = CampaignServices::Get().GetInterface();
    GetHud().Init(mMatch.GetLocalPlayer(), &context);
    mIsReady = true;
}

void GameUI::Shutdown()
{
    mIsReady = false;
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateAllScreens();
    screens.Flush();
    GetHud().Shutdown();
    mMinimap.reset();
    mTacticalMap.reset();
    mLoadScreen.reset();
    screens.UnloadAllScreens();
    screens.Flush();
}

void GameUI::Update(float seconds)
{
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
        isPaused ? ShowHudMessage(text.c_str()) : HideHudMessage(text.c_str());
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

void GameUI::OnLocalPlayerChanged(std::uint32_t)
{
    GetHud().OnLocalPlayerChanged(mMatch.GetLocalPlayer());
}

void GameUI::ShowPauseMenu()
{
    UI::ScreenManager::i()->ActivateScreen(mIsTutorial ? "Tutorial_Menu" : "pause_menu", 0, true);
}

void GameUI::EnableInput(bool disable)
{
    if (disable && mInputDisabledBy++ == 0)
    {
        GetHud().SetInputDisabled(true, true);
    }
    else if (!disable && mInputDisabledBy > 0 && --mInputDisabledBy == 0)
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
    UI::ScreenManager::i()->ActivateScreen("SaveReplayPopup", 0, false);
}

void GameUI::ShowLoadMenu()
{
    UI::ScreenManager::i()->ActivateScreen("pause_load", 0, true);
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

int GameUI::FindPlayerSlot(int simPlayer)
{
    return mMatch.GetInfo().FindPlayerByKey(std::uint32_t(simPlayer));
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
