#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "frontend/menus/RisingFilterPanel.h"
#include "match/replay/GameRecorder.h"

/// A saved game or a replay.
struct GameHistoryRecord
{
    const ScenarioDesc& GetScenario() const { return replay ? replay->scenario : *savedGame; }
    const std::u16string& GetName() const { return replay ? replay->name : savedGame->saveTitle; }
    const std::u16string& GetDateText() const { return replay ? replay->dateText : savedGame->dateText; }
    const std::u16string& GetPath() const { return replay ? replay->path : savedGame->filePath; }

    // One of the two.
    std::optional<ScenarioDesc> savedGame = {};
    std::optional<RecordingInfo> replay = {};

    uint32_t campaignKey = 0; // the hash of its campaign's key; 0 outside campaigns
};

/// True: the record is listed.
using SaveFilter = std::function<bool(const GameHistoryRecord&)>;

/// What both kinds of filter have: a switch, and the beginnings of a name and of a map's name. Typing turns
/// the switch on.
class GameHistoryFilter : public RisingFilterPanel
{
public:
    /// None while the switch is off.
    std::vector<SaveFilter> BuildFilters() const;

    /// Whether the player has changed something since this was last asked.
    bool TakeChanged() { return std::exchange(mIsChanged, false); }

protected:
    /// The suffix ends the names of the widgets that both kinds have.
    GameHistoryFilter(std::string group, std::string body, const std::string& suffix);

    virtual void BindFilterSpecificWidgets() {}
    virtual void AddOwnFilters(std::vector<SaveFilter>&) const {}
    virtual void ResetFilter();

    void OnEdited();

private:
    void BindContent() final;

    std::string mSuffix;
    UI::CheckButton mSwitch;
    UI::Button mRevert;
    UI::EditText mGameName, mMapName;
    bool mIsChanged = false;
};

/// For saved skirmishes and for replays.
class MultiplayerGameFilter final : public GameHistoryFilter
{
public:
    MultiplayerGameFilter() : GameHistoryFilter("Multiplayer_filter_panel_grp", "filter_grp_SP", "_SP") {}
};

/// Also has a row for each of the first campaigns; checking it hides that campaign's saved games.
class CampaignFilter final : public GameHistoryFilter
{
public:
    CampaignFilter() : GameHistoryFilter("Campaign_filter_panel_grp", "filter_grp_MP_CP", "_CP") {}

    void UpdateCampaignRows();

private:
    struct Row
    {
        UI::CheckButton isHidden;
        UI::TextLabel label;
        uint32_t campaignKey = 0;
    };

    void BindFilterSpecificWidgets() override;
    void AddOwnFilters(std::vector<SaveFilter>& filters) const override;
    void ResetFilter() override;

    std::array<Row, 6> mRows;
};
