#pragma once

#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "frontend/menus/GameHistoryFilters.h"
#include "match/AppData.h"

class GameHistoryPlayerPanel;
class MapInfoPanel;

enum class GameHistoryMode : uint32_t
{
    Campaigns = 0, // their saved games
    Skirmishes = 1,
    Replays = 2,
    Nothing = 3
};

/// The list of saved games or replays, the newest first, with the buttons that start and delete one.
class GameHistoryPanel final : public FrontEndPanel
{
public:
    /// They show the selected one.
    GameHistoryPanel(MapInfoPanel& map, GameHistoryPlayerPanel& players) : mMap(map), mPlayers(players) {}

    void BindWidgets() override;
    void Update(float seconds, bool isFirst, bool isTopMost) override;

    /// Reads the files again.
    void Refresh(GameHistoryMode mode);

    /// Rebuilds the list from the files that were read last.
    void SetFilters(std::vector<SaveFilter> filters);

    UI::CustomListBox& GetList() { return mList; }

private:
    void ReadCampaignSaves();
    void ReadSkirmishSaves();
    void ReadReplays();
    static bool IsValidSave(const ScenarioDesc& save, AppData::Purpose purpose);

    void FillList();
    void AddRow(size_t index);
    const GameHistoryRecord* GetSelected() const; // null when there is none

    void OnSelectionChanged();
    void OnStartClicked();
    void StartSavedGame(const GameHistoryRecord& record);
    void OnDeleteClicked();

    MapInfoPanel& mMap;
    GameHistoryPlayerPanel& mPlayers;
    UI::CustomListBox mList; // an item's data is the index of its record
    UI::Button mStart, mDelete;
    std::vector<GameHistoryRecord> mRecords;
    std::vector<SaveFilter> mFilters;
    GameHistoryMode mMode = GameHistoryMode::Nothing;
};
