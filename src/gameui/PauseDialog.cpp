#include "gameui/PauseDialog.h"

#include <algorithm>
#include <utility>

#include <lua.hpp>

#include "gameui/GameUI.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchEnd.h"

PauseDialog::PauseDialog(GameUI& ui, bool isTutorial)
    : MatchDialog(ui, isTutorial ? "Tutorial_Menu" : "pause_menu"), mIsTutorial(isTutorial)
{
    FEHelpers::BindEditionLogos(mLogos, mScreen);
    BindButtons();
    if (mIsTutorial)
    {
        BindSections();
    }
}

void PauseDialog::BindButtons()
{
    if (mIsTutorial)
    {
        Bind(mOptions, "tutorial_Options_btn", &PauseDialog::OpenOptions);
        Bind(mContinue, "tutorial_Continue_btn", &PauseDialog::Continue);
        Bind(mQuit, "tutorial_MainMenu_btn", &PauseDialog::AskToQuit);
        Bind(mExit, "tutorial_exit_windows_btn", &PauseDialog::AskToExit);
        Bind(mRestart, "tutorial_Restart_btn", &PauseDialog::AskToRestart);
        return;
    }
    mTitle.Bind(mScreen, "lblTitle");
    Bind(mSave, "bttn_save_game", &PauseDialog::OpenSave);
    Bind(mLoad, "bttn_load_game", &PauseDialog::OpenLoad);
    Bind(mOptions, "bttn_options", &PauseDialog::OpenOptions);
    Bind(mContinue, "bttn_continue", &PauseDialog::Continue);
    Bind(mQuit, "bttn_quit_game", &PauseDialog::AskToQuit);
    Bind(mExit, "bttn_exit_to_windows", &PauseDialog::AskToExit);
    Bind(mRestart, "bttn_restart_game", &PauseDialog::AskToRestart);
}

void PauseDialog::Bind(UI::Button& button, const char* name, void (PauseDialog::*onClicked)())
{
    button.Bind(mScreen, name);
    button.BindButtonClicked([this, onClicked](UI::Button*) { (this->*onClicked)(); });
}

void PauseDialog::BindSections()
{
    for (int i = 0; i < SectionCount; ++i)
    {
        TutorialSectionWidgets& section = mSections[size_t(i)];
        section.button.Bind(mScreen, Fault::Format("tutorial_btn_%02d", i + 1).c_str());
        section.button.BindButtonClicked([this, i](UI::Button*) { OnTutorialButton(i); });
        section.tick.Bind(mScreen, Fault::Format("tutorial_check_%02d", i + 1).c_str());
    }
    mHelp.Bind(mScreen, "tutorial_help");
    if (UI::Screen* screen = UI::ScreenManager::i()->FindScreen(mScreen))
    {
        screen->BindTooltip([this](UI::Screen*, const char* widget, const char*, bool) {
            OnTooltip(widget);
            return true;
        });
    }
}

// Open and closed -----------------------------------------------------------------------------------------

void PauseDialog::OnOpened()
{
    GameObj& match = mUI.GetMatch();
    const bool isLocalGame = match.IsCampaign() || match.IsSkirmish();
    mIsPausedByMenu = isLocalGame || match.IsPlayback();
    mTitle.SetText(Localizer::GetString(mIsPausedByMenu ? 6070 : 5316)); // a match against others runs on
    mRestart.SetEnabled(mIsPausedByMenu);
    mSave.SetEnabled(match.CanSave());
    mLoad.SetEnabled(isLocalGame);
    if (mIsPausedByMenu)
    {
        match.RequestPause(true, false);
    }
    Plat::Input::ShowCursor();
    ModInterface::i()->GuiInterface()->ShowHud(false, 0);
    FEHelpers::ShowEditionBackground(mLogos);
}

void PauseDialog::OnClosed()
{
    if (std::exchange(mIsPausedByMenu, false))
    {
        mUI.GetMatch().RequestPause(false, true);
    }
    Plat::Input::HideCursor();
    ModInterface::i()->GuiInterface()->ShowHud(true, 0);
}

bool PauseDialog::OnKeyDown(Plat::InputKey key)
{
    if (key != Plat::Key_F10)
    {
        return false;
    }
    Close();
    return true;
}

// Buttons -------------------------------------------------------------------------------------------------

void PauseDialog::OpenSave()
{
    UI::ScreenManager::i()->ActivateScreen("SaveGamePopup", 0, true);
}

void PauseDialog::OpenLoad()
{
    UI::ScreenManager::i()->ActivateScreen("pause_load", 0, true);
}

void PauseDialog::OpenOptions()
{
    UI::ScreenManager::i()->ActivateScreen("pause_options", 0, true);
}

void PauseDialog::Continue()
{
    Close();
}

/// Whether something is lost that the player could have saved.
bool PauseDialog::IsProgressUnsaved() const
{
    const GameObj& match = mUI.GetMatch();
    const bool isDecided = match.IsMatchOver() || match.GetEnd().won; // a mission may still show how it ends
    return !isDecided && (match.IsSkirmish() || (match.IsCampaign() && !mIsTutorial));
}

void PauseDialog::AskToQuit()
{
    constexpr int plain = 60835, withLoss = 6127;
    mUI.Ask(Localizer::GetString(IsProgressUnsaved() ? withLoss : plain), [this] {
        Close();
        mUI.GetMatch().LeaveGame(GameObj::StopGame);
    });
}

void PauseDialog::AskToExit()
{
    constexpr int plain = 60836, withLoss = 6128;
    mUI.Ask(Localizer::GetString(IsProgressUnsaved() ? withLoss : plain), [this] {
        Close();
        mUI.GetMatch().LeaveGame(GameObj::QuitProgram);
    });
}

/// The menu stays until the match is over, so that nothing moves any more.
void PauseDialog::AskToRestart()
{
    constexpr int withLoss = 60837, plain = 6129;
    mUI.Ask(Localizer::GetString(IsProgressUnsaved() ? withLoss : plain), [this] {
        GameObj& match = mUI.GetMatch();
        if (!match.IsMultiplayer())
        {
            match.LeaveGame(GameObj::RestartGame);
        }
    });
}

// Sections of a tutorial ----------------------------------------------------------------------------------

void PauseDialog::SetTutorialButton(int section, bool isEnabled, const LocString& text, const LocString& help,
                                    const char* tick, const LuaConfig::RefFunction& onPressed)
{
    if (section < 0 || section >= SectionCount)
    {
        return;
    }
    TutorialSectionWidgets& changed = mSections[size_t(section)];
    changed.button.SetEnabled(isEnabled);
    changed.button.SetText(text);
    changed.help = help;
    changed.onPressed = onPressed;
    changed.tick.SetTexture(tick);
    changed.tick.SetVisible(tick && *tick);
}

/// The script goes on with the section in a match that runs again.
void PauseDialog::OnTutorialButton(int section)
{
    GameObj& match = mUI.GetMatch();
    if (std::exchange(mIsPausedByMenu, false))
    {
        match.RequestPause(false, true);
    }
    const LuaConfig::RefFunction onPressed = mSections[size_t(section)].onPressed;
    if (World* world = match.GetWorld(); world && !onPressed.IsNil())
    {
        lua_State* script = world->GetSimManager().GetVesk()->GetState()->GetLuaState();
        const LuaStackGuard guard(script);
        luax_getref(script, onPressed);
        if (lua_isfunction(script, -1))
        {
            lua_pushnumber(script, section + 1);
            luax_callalert(script, 1, 0);
        }
    }
    Close();
}

void PauseDialog::OnTooltip(const char* button)
{
    const auto shown =
        std::find_if(mSections.begin(), mSections.end(), [&](const TutorialSectionWidgets& section) {
            return StrEqualNoCase(section.button.GetWidgetName(), button) && !section.help.empty();
        });
    mHelp.SetText(shown == mSections.end() ? LocString() : shown->help);
}
