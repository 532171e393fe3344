#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kits/panel/Widgets.h"
#include "match/setup/GameInfo.h"

class GameObj;

/// Who plays a networked match, on the load screen: both teams, and how far everybody's machine is.
class LoadScreenTeams
{
public:
    LoadScreenTeams(GameObj& match, const char* screen);

    void Show();
    void Hide() { mGroup.Hide(); }
    void Update();

private:
    struct Row : UI::CustomListBoxItem
    {
        UI::TextLabel name;
        UI::ArtLabel computer, flag, done;
        UI::ProgressBar progress;
        std::uint32_t slot = 0;
    };

    struct Team
    {
        UI::TextLabel title;
        UI::CustomListBox list;
        std::vector<std::unique_ptr<Row>> rows;
    };

    void Fill(std::uint32_t team);
    void AddRow(std::uint32_t team, std::uint32_t slot);
    void Update(Row& row) const;

    GameObj& mMatch;
    UI::GenericWidget mGroup;
    std::array<Team, 2> mTeams;
};
