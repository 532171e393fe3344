#include "gameui/PlayerLagVoteForm.h"

#include <algorithm>

#include "gameui/GameUI.h"
#include "match/GameObj.h"

PlayerLagVoteForm::PlayerLagVoteForm(GameUI& ui)
    : MatchDialog(ui, "PlayerLagVoteForm"), mConfirm(mScreen, "ConfirmButton"),
      mInfo(mScreen, "InfoTextLabel"), mList(mScreen, "LagVoteList")
{
    mConfirm.BindButtonClicked([this](UI::Button*) { Vote(); });
}

void PlayerLagVoteForm::AddPlayer(const GameInfo::PlayerSlot& lagging, const LocString& info)
{
    if (!IsOpen())
    {
        mInfo.SetText(info);
        mList.DeleteAllItems();
        mRows.clear();
        Open();
    }
    const bool isListed = std::any_of(mRows.begin(), mRows.end(), [&](const std::unique_ptr<PlayerRow>& row) {
        return row->station == lagging.stationId;
    });
    if (isListed)
    {
        return;
    }
    auto row = std::make_unique<PlayerRow>();
    row->RegisterProxy(row->name, "playerNameLabel");
    row->RegisterProxy(row->complaints, "complaintsAgainst");
    row->RegisterProxy(row->votes, "votesAgainst");
    row->RegisterProxy(row->kick, "kickCheckBox");
    mList.BindCustomItem(mList.AddItem(""), *row);
    row->name.SetText(lagging.name);
    row->station = lagging.stationId;
    UpdateCounts(*row);
    mRows.push_back(std::move(row));
}

void PlayerLagVoteForm::UpdateCounts(PlayerRow& row)
{
    const GameObj& match = mUI.GetMatch();
    row.complaints.SetText(Localizer::Number(match.GetLagVoteState(row.station)));
    row.votes.SetText(Localizer::Number(match.CountKickVotes(row.station)));
}

void PlayerLagVoteForm::Refresh()
{
    if (!IsOpen())
    {
        return;
    }
    for (size_t i = mRows.size(); i-- > 0;)
    {
        if (mUI.GetMatch().IsPeerThere(mRows[i]->station))
        {
            UpdateCounts(*mRows[i]);
        }
        else
        {
            mRows.erase(mRows.begin() + ptrdiff_t(i));
            mList.DeleteItem(int(i));
        }
    }
    if (mRows.empty())
    {
        Close();
    }
}

void PlayerLagVoteForm::Vote()
{
    Close(); // each vote refreshes an open form, which may change its rows
    for (const std::unique_ptr<PlayerRow>& row : mRows)
    {
        mUI.GetMatch().VoteToKick(row->station, row->kick.GetChecked());
    }
}
