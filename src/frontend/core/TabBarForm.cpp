#include "frontend/core/TabBarForm.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/panel/ScreenManager.h"

void TabBarForm::BindWidgets()
{
    static constexpr const char* names[TabCount] = {
        "GameSetupTab", "ChatTab", "NewsTab", "StatsTab", "StoreTab", "AchievementsTab", "GameSavedTab"};
    for (int tab = 0; tab < TabCount; ++tab)
    {
        UI::RadioButton& button = mTabs[std::size_t(tab)];
        BindProxy(button, names[tab]);
        button.BindRadioButtonClickedByUser(
            [this, tab](UI::RadioButton*, bool) { GetFrontEnd()->SelectTab(tab); });
    }
}

void TabBarForm::SetTabEnabled(int tab, bool isEnabled)
{
    mTabs[std::size_t(tab)].SetEnabled(isEnabled);
}

bool TabBarForm::IsTabEnabled(int tab) const
{
    const UI::RadioButton& button = mTabs[std::size_t(tab)];
    return !button.IsBound() || button.IsEnabled();
}

void TabBarForm::SelectTab(int tab)
{
    mTabs[std::size_t(tab)].SetChecked(true);
    StopFlashing(tab);
}

int TabBarForm::GetSelectedTab() const
{
    const auto checked = std::find_if(mTabs.begin(), mTabs.end(),
                                      [](const UI::RadioButton& button) { return button.GetChecked(); });
    return checked == mTabs.end() ? Games : int(checked - mTabs.begin());
}

void TabBarForm::FlashTab(int tab)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    std::uint32_t& animation = mFlashing[std::size_t(tab)];
    if (!screens.IsPlaying(animation))
    {
        animation = screens.PlayAnimation("TabFlashAni", GetScreenName().c_str(),
                                          mTabs[std::size_t(tab)].GetWidgetName());
    }
}

void TabBarForm::StopFlashing(int tab)
{
    UI::ScreenManager::i()->StopAnimation(std::exchange(mFlashing[std::size_t(tab)], 0), false);
}

void TabBarForm::SetTabText(int tab, const LocString& title, const LocString& hint)
{
    UI::RadioButton& button = mTabs[std::size_t(tab)];
    button.SetText(title);
    if (!hint.str().empty())
    {
        button.SetTooltipText("TooltipLabel", hint);
    }
}
