#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kits/panel/Widgets.h"
#include "net/features/MatchInfo.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"

class GameObj;

/// The load screen's two player lists of a networked match: the seats of its lobby, with the load progress of
/// each machine.
class LoadScreenTeams
{
public:
    LoadScreenTeams(GameObj& match, const char* screen);

    void Show();
    void Hide() { mGroup.Hide(); }
    void Update();

private:
    struct LoadScreenPlayerRow : UI::CustomListBoxItem
    {
        explicit LoadScreenPlayerRow(const std::string& team); // "1" or "2"

        void ShowSeat(const Net::SlotInfo& slot);
        void ShowLeft();

        UI::TextLabel name, ping, rank;
        UI::ArtLabel computer, noConnection, flag, relationship, done;
        UI::ProgressBar progress;
        PlayerPerformanceMetrePanel metre;
        UserId user = UserId::None;
    };

    struct Team
    {
        UI::TextLabel title, rank;
        UI::CustomListBox list;
        std::vector<std::unique_ptr<LoadScreenPlayerRow>> rows;
    };

    void Fill(uint32_t team, const Net::MatchInfo& lobby);

    GameObj& mMatch;
    UI::GenericWidget mGroup;
    std::array<Team, 2> mTeams;
};
