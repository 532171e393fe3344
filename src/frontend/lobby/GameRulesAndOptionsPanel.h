#pragma once

#include <array>

#include "frontend/core/FrontEndPanel.h"
#include "net/features/MatchInfo.h"

/// The rules of the game that is selected in the browser. It folds away upwards.
class GameRulesAndOptionsPanel final : public CollapsibleFrontEndPanel
{
public:
    using CollapsibleFrontEndPanel::CollapsibleFrontEndPanel;

    void ShowGame(const Net::AdvertisementInfo& game);

private:
    enum Rule : size_t
    {
        GameType,
        WinCondition,
        Ticker,
        StartingLocation,
        Resources,
        Observers,
        Weather,
        RuleCount
    };

    struct Row
    {
        UI::TextLabel caption, value; // the value's custom data is its option, or 0
    };

    void BindContent() override;
    void OnCollapse() override { MoveBottom(-1); }
    void OnExpand() override { MoveBottom(1); }
    void MoveBottom(float direction);

    std::array<Row, RuleCount> mRows;
    uint64_t mReportedGame = Net::AdvertisementInfo::NoMatch; // whose unknown category is in the log
};
