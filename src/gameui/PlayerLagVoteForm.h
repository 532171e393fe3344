#pragma once

#include <memory>
#include <vector>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"
#include "match/setup/GameInfo.h"

/// Lists the players who hold up everybody, how many complain and want them to go, and takes the local
/// player's votes. The match goes on meanwhile.
class PlayerLagVoteForm final : public MatchDialog
{
public:
    explicit PlayerLagVoteForm(GameUI& ui);

    /// Opens the form, or joins the list that is open. info: who asks; shown when the form opens.
    void AddPlayer(const GameInfo::PlayerSlot& lagging, const LocString& info);

    /// Drops those who have left; without anybody to vote on the form closes.
    void Refresh();

private:
    struct PlayerRow : UI::CustomListBoxItem
    {
        UI::TextLabel name, complaints, votes;
        UI::CheckButton kick;
        StationId station = StationId::None;
    };

    void UpdateCounts(PlayerRow& row);
    void Vote();

    UI::Button mConfirm;
    UI::TextLabel mInfo;
    UI::CustomListBox mList;
    std::vector<std::unique_ptr<PlayerRow>> mRows;
};
