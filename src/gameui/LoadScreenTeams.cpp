#include "gameui/LoadScreenTeams.h"

#include <algorithm>

#include "match/GameObj.h"
#include "match/setup/GameInfo.h"
#include "match/setup/MatchSettings.h"
#include "net/core/NetworkManager.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/MatchInterface.h"
#include "ui/players/PlayerWidgets.h"

namespace
{
/// Has no slots when there is no lobby.
Net::MatchInfo GetLobbyDescription()
{
    Net::MatchInfo lobby;
    if (const Net::NetworkManager* network = Net::NetworkManager::Get();
        network && network->GetMatchInterface())
    {
        network->GetMatchInterface()->GetMatchInfo(lobby);
    }
    return lobby;
}

/// Teams that have looked for the match together have a rank of their own.
void ShowRankOfTeam(UI::TextLabel& label, const Net::SlotInfo& first, const Net::MatchInfo& lobby)
{
    const Net::NetworkManager& network = *Net::NetworkManager::Get();
    Net::PlayerInfo player;
    network.GetMatchInterface()->GetPlayer(first.user, player);
    if (player.teamStatistics == Net::PlayerInfo::NoTeam ||
        !MatchType::IsForArrangedTeams(int(lobby.matchType)))
    {
        label.Hide();
        return;
    }
    Net::PartyStats stats;
    network.GetLeaderboardInterface()->GetPartyStats(player.teamStatistics, stats);
    if (!stats.entries.empty())
    {
        FEHelpers::SetRankWidgets(&label, nullptr, int(stats.entries.front().level),
                                  GetSideOfArmy(first.army), int(lobby.matchType));
    }
}
}

LoadScreenTeams::LoadScreenTeams(GameObj& match, const char* screen)
    : mMatch(match), mGroup(screen, "players_grp")
{
    for (size_t i = 0; i < mTeams.size(); ++i)
    {
        const std::string team = "team" + std::to_string(i + 1);
        mTeams[i].title.Bind(screen, (team + "_title").c_str());
        mTeams[i].rank.Bind(screen, (team + "_rank").c_str());
        mTeams[i].list.Bind(screen, (team + "_list").c_str());
    }
}

void LoadScreenTeams::Show()
{
    constexpr float margin = 0.01f; // screen units
    if (mMatch.GetInfo().scenario.isHidingPlayerInfoOnLoad)
    {
        Hide();
        return;
    }
    const Net::MatchInfo lobby = GetLobbyDescription();
    UI::Rect2f group = mGroup.GetRect();
    group.ymax = group.ymin;
    for (uint32_t team = 0; team < mTeams.size(); ++team)
    {
        Fill(team, lobby);
        group.ymax = std::max(group.ymax, mTeams[team].list.GetRect().ymax + margin);
    }
    mGroup.SetRect(group);
    mGroup.Show();
}

void LoadScreenTeams::Fill(uint32_t team, const Net::MatchInfo& lobby)
{
    constexpr int title = 1300;
    Team& shown = mTeams[team];
    shown.title.SetText(Localizer::FormatText(title, Localizer::Number(int64_t(team) + 1)));
    shown.rows.clear();
    shown.list.DeleteAllItems();

    const GameInfo& info = mMatch.GetInfo();
    const ScenarioDesc::SlotList& kinds = team == 0 ? info.scenario.alliesSlots : info.scenario.axisSlots;
    const bool areFlagsOfSides = MatchSettings(lobby.settings).category == MatchCategory::Zezerereduv;
    const uint32_t teamSize = info.GetPlayerCount() / 2;
    uint32_t next = 0;
    for (const Net::SlotInfo& slot : lobby.slots)
    {
        if (slot.team != team || next >= teamSize)
        {
            continue;
        }
        const uint32_t position = next++;
        if (position < kinds.size() &&
            (kinds[position] == ScenarioDesc::SlotHidden || kinds[position] == ScenarioDesc::SlotAIHidden))
        {
            continue;
        }
        if (shown.rows.empty())
        {
            ShowRankOfTeam(shown.rank, slot, lobby);
        }
        auto& row = *shown.rows.emplace_back(std::make_unique<LoadScreenPlayerRow>(std::to_string(team + 1)));
        shown.list.BindCustomItem(shown.list.AddItem(""), row);
        row.ShowSeat(slot);
        row.flag.SetTexture(FEHelpers::GetTeamFlagTexture(slot.army, areFlagsOfSides).c_str());
        row.flag.SetVisible(info.GetPlayer(team * teamSize + position).IsPlayer());
    }
    const bool isAnybodyShown = !shown.rows.empty(); // an operation may hide all attackers
    shown.title.SetVisible(isAnybodyShown);
    UI::Rect2f list = shown.list.GetRect();
    list.ymax = list.ymin + (isAnybodyShown ? float(shown.rows.size()) * shown.list.GetItemHeight(0) : 0.0f);
    shown.list.SetRect(list);
}

void LoadScreenTeams::Update()
{
    if (!mGroup.IsVisible())
    {
        return;
    }
    const Net::MatchInfo lobby = GetLobbyDescription();
    for (const Team& team : mTeams)
    {
        for (const auto& row : team.rows)
        {
            if (row->user == UserId::None)
            {
                continue;
            }
            if (!lobby.FindSlot(row->user))
            {
                row->ShowLeft();
            }
            else if (const std::optional<float> progress = mMatch.GetPeerLoadProgress(uint64_t(row->user)))
            {
                row->progress.SetProgress(*progress);
                row->progress.SetVisible(*progress < 1);
                row->done.SetVisible(*progress >= 1);
            }
        }
    }
}

LoadScreenTeams::LoadScreenPlayerRow::LoadScreenPlayerRow(const std::string& team) : metre(team)
{
    RegisterProxy(name, ("name" + team + "_txt").c_str());
    RegisterProxy(ping, ("ping" + team + "_txt").c_str());
    RegisterProxy(rank, ("rank" + team + "_art").c_str());
    RegisterProxy(computer, ("cpu" + team + "_art").c_str());
    RegisterProxy(noConnection, ("Red_X" + team).c_str());
    RegisterProxy(flag, ("Flag" + team).c_str());
    RegisterProxy(relationship, ("friend" + team).c_str());
    RegisterProxy(done, ("status_" + team).c_str());
    RegisterProxy(progress, ("playerLoad_bar_" + team).c_str());
    metre.RegisterOn(*this);
}

void LoadScreenTeams::LoadScreenPlayerRow::ShowSeat(const Net::SlotInfo& slot)
{
    constexpr int emptyText = 1304, easyComputerText = 1309;
    constexpr uint8_t expert = 3;
    const bool isComputer = slot.type == Net::SlotInfo::Type::Computer;
    const bool isHuman = slot.type == Net::SlotInfo::Type::Human && slot.user != UserId::None;
    user = isHuman ? slot.user : UserId::None;
    if (isComputer)
    {
        name.SetText(slot.rankLevel <= expert ? Localizer::GetString(easyComputerText + slot.rankLevel)
                                              : LocString());
    }
    else
    {
        name.SetText(isHuman ? LocString(slot.name) : Localizer::GetString(emptyText));
    }
    computer.SetVisible(isComputer);
    done.SetVisible(!isHuman && slot.type != Net::SlotInfo::Type::Closed);
    progress.SetRange(0, 1);
    progress.SetProgress(0);
    progress.SetVisible(isHuman);
    rank.SetVisible(isHuman);
    metre.GetGroup().SetVisible(isHuman);
    noConnection.SetVisible(isHuman && slot.ping == Net::SlotInfo::Unreachable);
    ShowPing(ping, isHuman ? slot.ping : 0, slot.isPingEstimated);
    relationship.Hide();
    if (isHuman)
    {
        FEHelpers::SetRankWidgets(&rank, nullptr, slot.rankLevel, slot.army, slot.rankMatchType);
        FEHelpers::SetRelationshipIcon(relationship, slot.user);
        SetPerformanceMetreSegments(slot.stationValue, slot.ping, metre);
    }
}

void LoadScreenTeams::LoadScreenPlayerRow::ShowLeft()
{
    constexpr int leftText = 562150;
    name.SetText(Localizer::GetString(leftText));
    progress.Hide();
    ping.Hide();
    relationship.Hide();
    rank.Hide();
    metre.GetGroup().Hide();
    done.Show();
    computer.Show();
}
