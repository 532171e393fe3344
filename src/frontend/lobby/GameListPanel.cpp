#include "frontend/lobby/GameListPanel.h"

#include "frontend/lobby/GameFilterPanel.h"
#include "frontend/setup/Lobby.h"
#include "kits/fault/Utf.h"
#include "ui/Ranks.h"

namespace
{
/// Shows the rank of the team's best player.
void ShowTeamRank(UI::ArtLabel& icon, const Net::AdvertisementInfo& game, size_t team)
{
    const Net::SlotInfo* best = nullptr;
    for (const Net::SlotInfo& slot : game.slots)
    {
        if (slot.team == team && slot.user != UserId::None && (!best || slot.rankLevel > best->rankLevel))
        {
            best = &slot;
        }
    }
    icon.SetVisible(best);
    if (best)
    {
        icon.SetTexture(Ranks::GetRankInfo(best->army, std::max<int>(best->rankLevel, 1)).texture.c_str());
    }
}
}

GameListPanel::Row::Row()
{
    RegisterProxy(name, "GameName");
    RegisterProxy(map, "MapName");
    RegisterProxy(players, "NumPlayers");
    RegisterProxy(maxPlayers, "MaxNumPlayers");
    RegisterProxy(ping, "PingTxt");
    RegisterProxy(lock, "LockIcon");
    RegisterProxy(noPing, "PingInvalidArt");
    RegisterProxy(hasFriend, "FriendArt");
    RegisterProxy(isLocal, "lanGameHighlight");
    RegisterProxy(ranks[0], "GameRank_Allies");
    RegisterProxy(ranks[1], "GameRank_Axis");
    metre.RegisterOn(*this);
}

void GameListPanel::BindWidgets()
{
    BindProxy(mList, "LANGameList");
    mList.BindListBoxItemActivated([this](UI::ListBox*, int item) { OnItemActivated(item); });
}

void GameListPanel::SetGames(const std::vector<Net::AdvertisementInfo>& games)
{
    const float scroll = mList.GetScrollPos();
    const uint64_t selected =
        GetSelectedGame() ? GetSelectedGame()->matchId : Net::AdvertisementInfo::NoMatch;
    while (mRows.size() > games.size())
    {
        mRows.pop_back();
        mList.DeleteItem(int(mRows.size()));
    }
    while (mRows.size() < games.size())
    {
        mList.BindCustomItem(mList.AddItem(""), *mRows.emplace_back(std::make_unique<Row>()));
    }
    for (size_t i = 0; i < games.size(); ++i)
    {
        Fill(*mRows[i], games[i]);
    }
    const auto found = std::ranges::find(games, selected, &Net::AdvertisementInfo::matchId);
    mList.SelectItem(found == games.end() ? UI::ListBox::LBI_Null : int(found - games.begin()));
    mList.SetScrollPos(scroll);
}

void GameListPanel::Fill(Row& row, const Net::AdvertisementInfo& game)
{
    const KnownMap& map = FindMap(game.mapName);
    row.game = game;
    row.name.SetText(game.name);
    row.map.SetText(map.scenario.IsNull() ? game.mapName : map.scenario.name.text);
    row.players.SetText(Localizer::Number(int64_t(std::ranges::count_if(game.slots, Lobby::HoldsHuman))));
    row.maxPlayers.SetText(Localizer::Number(int64_t(game.maxPlayers)));
    row.hasFriend.SetVisible(HasFriendInGame(game));
    row.lock.SetVisible(game.hasPassword);
    row.isLocal.SetVisible(game.service == Net::AdvertisementInfo::Service::LocalNetwork);
    for (size_t team = 0; team < row.ranks.size(); ++team)
    {
        ShowTeamRank(row.ranks[team], game, team);
    }

    bool isEstimated = false;
    const uint16_t ping = Net::GetHighestSlotPing(game.slots, isEstimated);
    row.noPing.SetVisible(ping == Net::SlotInfo::Unreachable);
    ShowPing(row.ping, ping, isEstimated);
    row.metre.GetGroup().Show();
    SetPerformanceMetreSegments(Net::GetHighestSlotReportedValue(game.slots), ping, row.metre);

    const bool isPlayable = MatchSetupHelpers::CheckMatchScenario(map.scenario, game, map.fileSize) ==
                            MatchSetupHelpers::MatchCheck::Playable;
    for (UI::TextLabel* label : {&row.name, &row.map, &row.players, &row.maxPlayers, &row.ping})
    {
        label->SetEnabled(isPlayable);
    }
}

const GameListPanel::KnownMap& GameListPanel::FindMap(const std::u16string& name)
{
    if (const auto found = mMaps.find(name); found != mMaps.end())
    {
        return found->second;
    }
    // Filed under the scenario's own name: strangers can think of any number of others.
    const ScenarioDesc scenario = Lobby::FindScenario(name);
    const auto [entry, isNew] = mMaps.try_emplace(Fault::ToWide(scenario.baseName), KnownMap{scenario});
    if (isNew && !scenario.IsNull())
    {
        entry->second.fileSize = MatchSetupHelpers::GetScenarioFileSize(scenario);
    }
    return entry->second;
}

const Net::AdvertisementInfo* GameListPanel::GetSelectedGame() const
{
    const auto index = size_t(mList.GetSelectedIndex());
    return index < mRows.size() ? &mRows[index]->game : nullptr;
}

MatchSetupHelpers::MatchCheck GameListPanel::CheckSelected()
{
    const Net::AdvertisementInfo& game = *GetSelectedGame();
    const KnownMap& map = FindMap(game.mapName);
    return MatchSetupHelpers::CheckMatchScenario(map.scenario, game, map.fileSize);
}

bool GameListPanel::IsSelectedJoinable()
{
    return GetSelectedGame() && CheckSelected() == MatchSetupHelpers::MatchCheck::Playable;
}

void GameListPanel::OnItemActivated(int item)
{
    mList.SelectItem(item);
    mIsJoinRequested = IsSelectedJoinable();
}

void GameListPanel::SetBottom(float bottom)
{
    UI::Rect2f rect = mList.GetRect();
    rect.ymax = std::max(bottom, rect.ymin);
    mList.SetRect(rect);
}
