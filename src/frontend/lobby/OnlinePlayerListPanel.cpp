#include "frontend/lobby/OnlinePlayerListPanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/lobby/OnlinePlayerListEntry.h"
#include "frontend/setup/Lobby.h"
#include "world/ScenarioDesc.h"

OnlinePlayerListPanel::OnlinePlayerListPanel(GameSetupForm& lobby) : mLobby(lobby) {}

OnlinePlayerListPanel::~OnlinePlayerListPanel() = default;

void OnlinePlayerListPanel::BindWidgets()
{
    BindProxy(mTeams[0].list, "PlayersList");
    BindProxy(mTeams[0].title, "lbAllies");
    BindProxy(mTeams[0].alliedBackground, "bgPlayerList_inside_AlliesTop");
    BindProxy(mTeams[0].axisBackground, "bgPlayerList_inside_AxisTop");
    BindProxy(mTeams[1].list, "PlayersList_2");
    BindProxy(mTeams[1].title, "lbAllies_2");
    BindProxy(mTeams[1].alliedBackground, "bgPlayerList_inside_AlliesBottom");
    BindProxy(mTeams[1].axisBackground, "bgPlayerList_inside_AxisBottom");
    for (uint32_t slot = 0; slot < Lobby::SeatCount; ++slot)
    {
        UI::CustomListBox& list = mTeams[slot / Lobby::TeamSize].list;
        mRows.push_back(std::make_unique<OnlinePlayerListEntry>(mLobby, slot));
        list.BindCustomItem(list.AddItem(""), *mRows.back());
    }
}

void OnlinePlayerListPanel::Update(float, bool, bool)
{
    if (Lobby::GetMatch().IsConnected())
    {
        Refresh();
    }
}

void OnlinePlayerListPanel::Refresh()
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    if (!Lobby::GetModSetup() || match.slots.size() != mRows.size())
    {
        return;
    }
    for (size_t i = 0; i < mTeams.size(); ++i)
    {
        const bool isAllied = (match.slots[0].side == 0) == (i == 0);
        mTeams[i].title.SetText(FEHelpers::GetStatText(isAllied ? 0 : 1));
        mTeams[i].alliedBackground.SetVisible(isAllied);
        mTeams[i].axisBackground.SetVisible(!isAllied);
    }
    const ScenarioDesc scenario = Lobby::FindScenario(match.mapName);
    for (const auto& row : mRows)
    {
        row->UpdateFromSlot(match, scenario, mAreArmiesCustomizable);
    }
}

void OnlinePlayerListPanel::SetRowNumbers(uint32_t playerCount)
{
    int64_t number = 0;
    for (size_t slot = 0; slot < mRows.size(); ++slot)
    {
        mRows[slot]->SetNumber(slot % Lobby::TeamSize < playerCount / 2 ? Localizer::Number(++number) : u"");
    }
}

void OnlinePlayerListPanel::ClearFixedSlots()
{
    for (const auto& row : mRows)
    {
        row->isFixed = false;
    }
}

void OnlinePlayerListPanel::MarkFixedSlots(const std::vector<int32_t>& slots)
{
    for (const int32_t slot : slots)
    {
        if (size_t(slot) < mRows.size())
        {
            mRows[size_t(slot)]->isFixed = true;
        }
    }
}

void OnlinePlayerListPanel::CollectFixedSlots(std::vector<int32_t>& slots) const
{
    slots.clear();
    for (size_t slot = 0; slot < mRows.size(); ++slot)
    {
        if (mRows[slot]->isFixed)
        {
            slots.push_back(int32_t(slot));
        }
    }
}

void OnlinePlayerListPanel::ExchangeFixedSlots()
{
    for (size_t slot = 0; slot < Lobby::TeamSize; ++slot)
    {
        std::swap(mRows[slot]->isFixed, mRows[slot + Lobby::TeamSize]->isFixed);
    }
}

void OnlinePlayerListPanel::UnreadyLocalPlayer()
{
    if (!Lobby::GetMatch().IsHost())
    {
        Lobby::GetMatch().SetReady(Lobby::GetLocalUser().id, false);
    }
}
