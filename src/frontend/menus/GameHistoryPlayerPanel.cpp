#include "frontend/menus/GameHistoryPlayerPanel.h"

#include "frontend/core/FEHelpers.h"
#include "kits/link/MatchType.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "match/setup/GameInfo.h"

namespace
{
/// A recording names an army by its key or, when it comes from the lobby, by its blueprint.
int GetArmyIndex(std::string raceName)
{
    if (DLLSetupInterface* setup = ModInterface::i()->SetupGet())
    {
        const uint32_t race = setup->GetRaceIndex(raceName.c_str());
        raceName = race < setup->GetRaceCount() ? setup->GetRaceName(race) : raceName;
    }
    static constexpr std::string_view armies[] = {"allies", "axis", "allies_dominion", "axis_vanguard"};
    const auto* found = std::ranges::find(armies, raceName);
    return found == std::end(armies) ? FEHelpers::NoRace : int(found - armies);
}
}

void GameHistoryPlayerPanel::BindContent()
{
    BindProxy(mTeams[0], "team1_list");
    BindProxy(mTeams[1], "team2_list");
}

void GameHistoryPlayerPanel::Clear()
{
    for (UI::CustomListBox& team : mTeams)
    {
        team.DeleteAllItems();
    }
}

void GameHistoryPlayerPanel::ShowReplayPlayers(const RecordingInfo& replay)
{
    Clear();
    for (const RecordingInfo::Player& player : replay.players)
    {
        if (player.team < mTeams.size() && player.type <= GameInfo::RemoteComputer) // not the empty seats
        {
            AddPlayerRow(player, replay.scenario);
        }
    }
}

void GameHistoryPlayerPanel::AddPlayerRow(const RecordingInfo::Player& player, const ScenarioDesc& scenario)
{
    UI::TextLabel name, rank, level;
    UI::ArtLabel friendMark, computerMark, flag;
    UI::CustomListBoxItem row;
    const std::string number = std::to_string(player.team + 1);
    row.RegisterProxy(name, ("txtName" + number).c_str());
    row.RegisterProxy(friendMark, ("ArtFriend" + number).c_str());
    row.RegisterProxy(rank, ("ArtRank" + number).c_str());
    row.RegisterProxy(level, ("txtLevel" + number).c_str());
    row.RegisterProxy(flag, ("Flag" + number).c_str());
    row.RegisterProxy(computerMark, ("ArtCPU" + number).c_str());
    UI::CustomListBox& team = mTeams[player.team];
    team.BindCustomItem(team.AddItem(""), row);

    name.SetText(player.name);
    friendMark.Hide();
    rank.Hide();
    level.Hide();
    computerMark.SetVisible(player.type == GameInfo::LocalComputer ||
                            player.type == GameInfo::RemoteComputer);
    const bool isSideOnly =
        FEHelpers::LookupRaceValue(scenario.operationMapType) == MatchCategory::Zezerereduv;
    flag.SetVisible(!player.raceName.empty());
    flag.SetTexture(FEHelpers::GetTeamFlagTexture(GetArmyIndex(player.raceName), isSideOnly).c_str());
}
