#pragma once

#include "frontend/core/FrontEndForm.h"
#include "frontend/menus/GameHistoryPanel.h"
#include "frontend/menus/GameHistoryPlayerPanel.h"
#include "frontend/panels/MapInfoPanel.h"

/// Lists what can be resumed or watched: saved games of campaigns and skirmishes, and replays.
class GameHistoryForm final : public FrontEndForm
{
public:
    GameHistoryForm() : FrontEndForm("GameHistory") {}

    LocString GetTitle() const override { return Localizer::GetString(559090); }
    bool GetScreenTipId(int& title, int& text) const override;
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    GameHistoryMode GetMode();
    GameHistoryFilter& GetFilter(); // of the mode
    void OnModeSelected();

    MapInfoPanel mMap;
    GameHistoryPlayerPanel mPlayers;
    CampaignFilter mCampaignFilter;
    MultiplayerGameFilter mGameFilter;
    GameHistoryPanel mGames{mMap, mPlayers};
    UI::TextComboBox mModes;
    UI::TextLabel mMaxPlayers; // of the map

    /// The form is active behind every tab; its files are read only when the player comes to see them.
    bool mIsStale = false;
};
