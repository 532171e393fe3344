#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "frontend/lobby/GameFilterSettings.h"
#include "net/features/MatchInfo.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"

/// Where the player says which games he doesn't want to see. It folds away downwards.
class GameFilterPanel final : public CollapsibleFrontEndPanel
{
public:
    using CollapsibleFrontEndPanel::CollapsibleFrontEndPanel;

    static bool IsFilteredOut(const GameFilterSettings& settings, const Net::AdvertisementInfo& game);

    /// Shows them, without calling back.
    void SetSettings(const GameFilterSettings& settings);

    /// Called when the player has changed something.
    void SetSettingsHandler(std::function<void(const GameFilterSettings&)> handler)
    {
        mOnSettings = std::move(handler);
    }

private:
    struct PerformanceRow : UI::CustomListBoxItem
    {
        UI::TextLabel text;
        PlayerPerformanceMetrePanel metre{""};
    };

    void BindContent() override;
    void OnCollapse() override { MoveTop(1); }
    void OnExpand() override { MoveTop(-1); }
    void MoveTop(float direction);

    void RefreshWidgets();
    void FillLists();
    void Change(const std::function<void(GameFilterSettings&)>& change);

    GameFilterSettings mSettings;
    std::function<void(const GameFilterSettings&)> mOnSettings;
    UI::EditText mGameName, mMapName;
    UI::Button mRevert;
    std::array<UI::CheckButton, 4> mFlags, mListEntries;
    UI::TextComboBox mPing, mPlayers;
    UI::CustomComboBox mPerformance;
    std::vector<std::unique_ptr<PerformanceRow>> mPerformanceRows;
};

/// A friend of the local user sits in it.
bool HasFriendInGame(const Net::AdvertisementInfo& game);
