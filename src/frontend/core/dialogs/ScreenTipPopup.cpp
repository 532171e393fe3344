#include "frontend/core/dialogs/ScreenTipPopup.h"

#include "frontend/core/ProfileTable.h"
#include "kits/panel/ScreenManager.h"

namespace
{
constexpr const char* tipTable = "HelpText";
}

bool ScreenTipPopup::ShowIfEnabled(const std::string& tipName, const LocString& title, const LocString& text)
{
    LuaConfig* profile = GetProfileConfig();
    const bool isWanted = profile && LuaConfigGetBoolInTable(*profile, tipTable, tipName, true) &&
                          LuaConfigGetBoolInTable(*profile, tipTable, "GlobalEnable", true);
    if (isWanted)
    {
        Show(tipName, title, text, true);
    }
    return isWanted;
}

void ScreenTipPopup::ShowAlways(const std::string& tipName, const LocString& title, const LocString& text)
{
    Show(tipName, title, text, false);
}

void ScreenTipPopup::Show(const std::string& tipName, const LocString& title, const LocString& text,
                          bool canBeTurnedOff)
{
    mTipName = tipName;
    mTitle.SetText(title);
    mText.DeleteAllItems();
    mText.AddItem("", text);
    mHideNextTime.SetChecked(false);
    mHideNextTime.SetVisible(canBeTurnedOff);
    mHideCaption.SetVisible(canBeTurnedOff);
    UI::ScreenManager::i()->ActivateScreen(GetScreenName().c_str());
}

void ScreenTipPopup::Dismiss()
{
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
    LuaConfig* profile = GetProfileConfig();
    if (profile && mHideNextTime.IsVisible() && mHideNextTime.GetChecked())
    {
        LuaConfigSetBoolInTable(*profile, tipTable, mTipName, false);
    }
}

void ScreenTipPopup::BindWidgets()
{
    BindProxy(mDismiss, "cmdDismiss");
    BindProxy(mHideNextTime, "chkShowMessages");
    BindProxy(mTitle, "lblTitle");
    BindProxy(mClose, "cmdClose");
    BindProxy(mText, "txtMessage_new");
    BindProxy(mHideCaption, "TextLabel");
    mDismiss.BindButtonClicked([this](UI::Button*) { Dismiss(); });
    mClose.BindButtonClicked([this](UI::Button*) { Dismiss(); });
}

bool ScreenTipPopup::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    const bool isDismissed = event.type == Plat::InputEvent::Press &&
                             (event.key == Plat::Key_Enter || event.key == Plat::Key_Escape);
    if (isDismissed)
    {
        Dismiss();
    }
    return isDismissed;
}
