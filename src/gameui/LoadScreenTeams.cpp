#include "gameui/LoadScreenTeams.h"

#include <algorithm>

#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "match/GameObj.h"
#include "match/lockstep/PeerLink.h"

LoadScreenTeams::LoadScreenTeams(GameObj& match, const char* screen)
    : mMatch(match), mGroup(screen, "players_grp")
{
    for (std::size_t i = 0; i < mTeams.size(); ++i)
    {
        const std::string team = "team" + std::to_string(i + 1);
        mTeams[i].title.Bind(screen, (team + "_title").c_str());
        mTeams[i].list.Bind(screen, (team + "_list").c_str());
    }
}

void LoadScreenTeams::Show()
{
    for (std::uint32_t team = 0; team < mTeams.size(); ++team)
    {
        Fill(team);
    }
    mGroup.Show();
}

void LoadScreenTeams::Fill(std::uint32_t team)
{
    constexpr int title = 1300;
    Team& shown = mTeams[team];
    shown.title.SetText(Localizer::FormatText(title, Localizer::Number(std::int64_t(team) + 1)));
    shown.list.DeleteAllItems();
    shown.rows.clear();
    const GameInfo& info = mMatch.GetInfo();
    for (std::uint32_t slot = 0; slot < info.GetPlayerCount(); ++slot)
    {
        if (info.GetPlayer(slot).IsPlayer() && info.GetPlayer(slot).team == team)
        {
            AddRow(team, slot);
        }
    }
}

void LoadScreenTeams::AddRow(std::uint32_t team, std::uint32_t slot)
{
    constexpr int easyComputer = 1309, expert = 3;
    const std::string number = std::to_string(team + 1);
    auto row = std::make_unique<Row>();
    row->RegisterProxy(row->name, ("name" + number + "_txt").c_str());
    row->RegisterProxy(row->computer, ("cpu" + number + "_art").c_str());
    row->RegisterProxy(row->flag, ("Flag" + number).c_str());
    row->RegisterProxy(row->done, ("status_" + number).c_str());
    row->RegisterProxy(row->progress, ("playerLoad_bar_" + number).c_str());
    mTeams[team].list.BindCustomItem(mTeams[team].list.AddItem(""), *row);

    const GameInfo::PlayerSlot& player = mMatch.GetInfo().GetPlayer(slot);
    const int difficulty = int(std::min<std::uint32_t>(player.aiDifficulty, expert));
    row->slot = slot;
    row->name.SetText(player.IsHuman() ? LocString(player.name)
                                       : Localizer::GetString(easyComputer + difficulty));
    DLLSetupInterface& setup = *ModInterface::i()->SetupGet();
    row->flag.SetTexture(setup.GetRaceFlagTexture(setup.GetRaceIndex(player.raceName.c_str())));
    row->flag.SetVisible(player.IsHuman());
    row->computer.SetVisible(!player.IsHuman());
    row->progress.SetRange(0, 1);
    row->progress.SetProgress(0);
    row->progress.SetVisible(player.IsHuman());
    row->done.SetVisible(!player.IsHuman());
    mTeams[team].rows.push_back(std::move(row));
}

void LoadScreenTeams::Update()
{
    for (const Team& team : mTeams)
    {
        for (const std::unique_ptr<Row>& row : team.rows)
        {
            Update(*row);
        }
    }
}

void LoadScreenTeams::Update(Row& row) const
{
    constexpr int leftText = 562150;
    const GameInfo::PlayerSlot& player = mMatch.GetInfo().GetPlayer(row.slot);
    MatchPeers* peers = mMatch.GetPeers();
    const PeerLink* link = peers ? peers->GetLink() : nullptr;
    if (!player.IsHuman() || !link)
    {
        return;
    }
    if (!link->HasStation(player.stationId))
    {
        row.name.SetText(Localizer::GetString(leftText));
        row.progress.Hide();
        row.flag.Hide();
        row.computer.Show();
        return;
    }
    if (const std::optional<float> progress = mMatch.GetPeerLoadProgress(player.profileId))
    {
        row.progress.SetProgress(*progress);
        row.progress.SetVisible(*progress < 1);
        row.done.SetVisible(*progress >= 1);
    }
}
