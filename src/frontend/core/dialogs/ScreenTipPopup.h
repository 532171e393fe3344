#pragma once

#include "frontend/core/FrontEndForm.h"

/// Explains a screen to new players, until they turn the tip off. The table "HelpText" of the profile stores
/// that.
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

    /// For tips that the player asked for: shown even when they are turned off.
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
