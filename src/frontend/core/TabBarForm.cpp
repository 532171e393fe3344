#include "frontend/core/TabBarForm.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/panel/ScreenManager.h"

void TabBarForm::BindWidgets()
{
    static constexpr const char* names[TabCount] = {
        "GameSetupTab", "ChatTab", "NewsTab", "StatsTab", "StoreTab", "AchievementsTab", "GameSavedTab"};
    for (int tab = 0; tab < TabCount; ++tab)
    {
        UI::RadioButton& button = mTabs[size_t(tab)].button;
        BindProxy(button, names[tab]);
        button.BindRadioButtonClickedByUser([this, tab](UI::RadioButton*, bool) { OnTabClicked(tab); });
    }
    BindProxy(mChannelName, "lbChannelName");
    BindProxy(mGameStatus, "lbGameStatus");
}

void TabBarForm::OnTabClicked(int tab)
{
    if (tab == News)
    {
        GetFrontEnd()->SetNewsUnread(false);
    }
    GetFrontEnd()->SelectTab(tab);
}

void TabBarForm::SetTabEnabled(int tab, bool isEnabled)
{
    if (IsTabEnabled(tab) == isEnabled)
    {
        return;
    }
    mTabs[size_t(tab)].button.SetEnabled(isEnabled);
    if (!isEnabled && (tab == Games || tab == Chat))
    {
        (tab == Games ? mGameStatus : mChannelName).SetText({});
    }
}

bool TabBarForm::IsTabEnabled(int tab) const
{
    const UI::RadioButton& button = mTabs[size_t(tab)].button;
    return !button.IsBound() || button.IsEnabled();
}

void TabBarForm::SelectTab(int tab)
{
    Entry& entry = mTabs[size_t(tab)];
    entry.button.SetChecked(true);
    entry.isFlashing = false;
    UI::ScreenManager::i()->StopAnimation(std::exchange(entry.flashAnimation, 0), false);
}

int TabBarForm::GetSelectedTab() const
{
    const auto checked =
        std::ranges::find_if(mTabs, [](const Entry& tab) { return tab.button.GetChecked(); });
    return checked == mTabs.end() ? Games : int(checked - mTabs.begin());
}

void TabBarForm::FlashTab(int tab)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    Entry& entry = mTabs[size_t(tab)];
    if (!std::exchange(entry.isFlashing, true) && !screens.IsPlaying(entry.flashAnimation))
    {
        entry.flashAnimation =
            screens.PlayAnimation("TabFlashAni", GetScreenName().c_str(), entry.button.GetWidgetName());
    }
}

void TabBarForm::SetTabText(int tab, const LocString& title, const LocString& hint)
{
    UI::RadioButton& button = mTabs[size_t(tab)].button;
    if (!title.empty()) // else the caption of the screen file stands
    {
        button.SetText(title);
    }
    button.SetTooltipText("TooltipLabel", hint);
}
