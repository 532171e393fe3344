#pragma once

#include <array>

#include "frontend/core/FrontEndForm.h"

/// The bar above the online screens, as far as the menus and all forms use it: a button for each tab, and a
/// line of status. OstraOnlineTabs adds what it does for the online service.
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

    /// Describes what the first tab currently shows.
    void SetStatusText(const LocString& text) { mGameStatus.SetText(text); }

    void SetTabEnabled(int tab, bool isEnabled);
    bool IsTabEnabled(int tab) const; // also when the bar has no button for it

    /// Shows the tab as the chosen one.
    void SelectTab(int tab);
    int GetSelectedTab() const;

    /// Draws attention to the tab until it is selected.
    void FlashTab(int tab);

    /// hint: explains the tab to a pointer that rests on it.
    void SetTabText(int tab, const LocString& title, const LocString& hint);

protected:
    UI::TextLabel mChannelName;

private:
    struct Entry
    {
        UI::RadioButton button;
        uint32_t flashAnimation = 0;
        bool isFlashing = false; // until it is selected, also when the animation has ended
    };

    void OnTabClicked(int tab);

    std::array<Entry, TabCount> mTabs;
    UI::TextLabel mGameStatus;
};
