#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "net/features/MatchInfo.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"
#include "world/ScenarioDesc.h"

/// The browser's list: one row for each game.
class GameListPanel final : public FrontEndPanel
{
public:
    void BindWidgets() override;

    /// The selected game stays selected, and the list doesn't scroll.
    void SetGames(const std::vector<Net::AdvertisementInfo>& games);

    /// Null when there is none; valid until the games are set anew.
    const Net::AdvertisementInfo* GetSelectedGame() const;
    /// Of the selected game, which there must be.
    MatchSetupHelpers::MatchCheck CheckSelected();
    bool IsSelectedJoinable();

    /// True once after a double click on a game that can be joined.
    bool TakeJoinRequest() { return std::exchange(mIsJoinRequested, false); }

    /// The list ends there, in screen units.
    void SetBottom(float bottom);

private:
    struct Row : UI::CustomListBoxItem
    {
        Row();

        Net::AdvertisementInfo game;
        UI::TextLabel name, map, players, maxPlayers, ping;
        UI::ArtLabel lock, noPing, hasFriend, isLocal;
        std::array<UI::ArtLabel, 2> ranks; // of the teams
        PlayerPerformanceMetrePanel metre{"Perf"};
    };

    struct KnownMap
    {
        ScenarioDesc scenario;
        int32_t fileSize = 0;
    };

    void Fill(Row& row, const Net::AdvertisementInfo& game);
    const KnownMap& FindMap(const std::u16string& name);
    void OnItemActivated(int item);

    UI::CustomListBox mList;
    std::vector<std::unique_ptr<Row>> mRows;
    std::map<std::u16string, KnownMap> mMaps; // by file name
    bool mIsJoinRequested = false;
};
