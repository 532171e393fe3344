#include "frontend/core/ScreenTipPopup.h"

#include "app/config/PlayerProfileMan.h"
#include "kits/panel/ScreenManager.h"

namespace
{
constexpr const char* tipTable = "HelpText";

/// The tips' settings of the current profile; false without one.
template<class Function> bool WithTipSettings(Function function)
{
    PlayerProfileMan* profiles = PlayerProfileMan::Get();
    PlayerProfileMan::Profile* profile = profiles ? profiles->GetCurrent() : nullptr;
    if (!profile || !profile->config.PushTable(tipTable))
    {
        return false;
    }
    const bool result = function(profile->config);
    profile->config.PopTable();
    return result;
}
}

bool ScreenTipPopup::ShowIfEnabled(const std::string& tipName, const LocString& title, const LocString& text)
{
    const bool isWanted = WithTipSettings([&](const LuaConfig& settings) {
        return settings.GetBoolean("GlobalEnable", true) && settings.GetBoolean(tipName, true);
    });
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
    UI::ScreenManager::i()->ActivateScreen(GetScreenName().c_str());
}

void ScreenTipPopup::Dismiss()
{
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
    if (mHideNextTime.IsVisible() && mHideNextTime.GetChecked())
    {
        WithTipSettings([this](LuaConfig& settings) {
            settings.SetBoolean(mTipName, false);
            return true;
        });
    }
}

void ScreenTipPopup::BindWidgets()
{
    BindProxy(mDismiss, "cmdDismiss");
    BindProxy(mHideNextTime, "chkShowMessages");
    BindProxy(mTitle, "lblTitle");
    BindProxy(mClose, "cmdClose");
    BindProxy(mText, "txtMessage_new");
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
