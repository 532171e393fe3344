#pragma once

#include "frontend/core/FrontEndForm.h"

/// Explains a screen to a player who sees it for the first time, until he doesn't want to be told any more.
/// The profile remembers that, in its table "HelpText".
class ScreenTipPopup final : public FrontEndForm
{
public:
    ScreenTipPopup() : FrontEndForm("ScreenTipPopup") {}

    /// Activates the screen. False when the player doesn't want this tip, or none at all.
    bool ShowIfEnabled(const std::string& tipName, const LocString& title, const LocString& text);
    bool ShowIfEnabled(const std::string& tipName, int titleId, int textId)
    {
        return ShowIfEnabled(tipName, Localizer::GetString(titleId), Localizer::GetString(textId));
    }

    /// For players who ask.
    void ShowAlways(const std::string& tipName, const LocString& title, const LocString& text);
    void ShowAlways(const std::string& tipName, int titleId, int textId)
    {
        ShowAlways(tipName, Localizer::GetString(titleId), Localizer::GetString(textId));
    }
    void Dismiss();

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    void Show(const std::string& tipName, const LocString& title, const LocString& text, bool canBeTurnedOff);

    UI::Button mDismiss, mClose;
    UI::CheckButton mHideNextTime;
    UI::TextLabel mTitle, mHideCaption;
    UI::TextListBox mText;
    std::string mTipName;
};
