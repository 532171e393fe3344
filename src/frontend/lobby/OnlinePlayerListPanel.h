#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "frontend/core/FrontEndPanel.h"

class GameSetupForm;
class OnlinePlayerListEntry;

/// The eight seats of the lobby, as two teams. It redraws them from the match in every frame.
class OnlinePlayerListPanel final : public FrontEndPanel
{
public:
    explicit OnlinePlayerListPanel(GameSetupForm& lobby);
    ~OnlinePlayerListPanel() override;

    void BindWidgets() override;
    void Update(float seconds, bool isFirst, bool isTopMost) override;
    void Refresh();

    /// Numbers the seats that a map for so many players has.
    void SetRowNumbers(uint32_t playerCount);
    void SetArmiesCustomizable(bool are) { mAreArmiesCustomizable = are; }

    // Fixed seats belong to the scenario: they are not shown. Numbers that are no seat are ignored.
    void ClearFixedSlots();
    void MarkFixedSlots(const std::vector<int32_t>& slots);
    void CollectFixedSlots(std::vector<int32_t>& slots) const;
    void ExchangeFixedSlots(); // between the teams

    /// Nothing on the host, who is always ready.
    static void UnreadyLocalPlayer();

private:
    struct Team
    {
        UI::CustomListBox list;
        UI::TextLabel title;
        UI::ArtLabel alliedBackground, axisBackground;
    };

    GameSetupForm& mLobby;
    std::array<Team, 2> mTeams;
    std::vector<std::unique_ptr<OnlinePlayerListEntry>> mRows; // by seat
    bool mAreArmiesCustomizable = true;
};
