#pragma once

#include <array>

#include "frontend/core/FrontEndForm.h"

/// The bar above the online screens, with a button for each tab.
class TabBarForm : public FrontEndForm
{
public:
    enum Tab : int
    {
        Games, // or the setup of a game, or the campaign
        Chat,
        News,
        Statistics,
        Store, // nothing is on it
        Achievements,
        SavedGames,
        TabCount
    };

    TabBarForm() : FrontEndForm("OstraOnlineTabs") {}

    void BindWidgets() override;

    void SetTabEnabled(int tab, bool isEnabled);
    bool IsTabEnabled(int tab) const; // also when the bar has no button for it

    /// Shows the tab as the chosen one.
    void SelectTab(int tab);
    int GetSelectedTab() const;

    /// Draws attention to the tab until it is selected.
    void FlashTab(int tab);

    /// hint: explains the tab to a pointer that rests on it.
    void SetTabText(int tab, const LocString& title, const LocString& hint);

private:
    void StopFlashing(int tab);

    std::array<UI::RadioButton, TabCount> mTabs;
    std::array<std::uint32_t, TabCount> mFlashing{}; // animations
};
