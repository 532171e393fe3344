#pragma once

#include <array>

#include "frontend/core/FrontEndPanel.h"
#include "match/replay/GameRecorder.h"

/// Who played in a replay, in the lists of the two teams.
class GameHistoryPlayerPanel final : public CollapsibleFrontEndPanel
{
public:
    GameHistoryPlayerPanel()
        : CollapsibleFrontEndPanel("PlayerGroup", "PlayerBarGroup", "PlayerBodyGroupy", "FilterButton_2")
    {}

    void ShowReplayPlayers(const RecordingInfo& replay);
    void Clear();

private:
    void BindContent() override;
    void AddPlayerRow(const RecordingInfo::Player& player, const ScenarioDesc& scenario);

    std::array<UI::CustomListBox, 2> mTeams;
};
