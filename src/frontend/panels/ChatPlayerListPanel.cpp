#include "frontend/panels/ChatPlayerListPanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/PlayerMenus.h"
#include "frontend/panels/RankIconPanel.h"
#include "kits/phrase/LetterCase.h"
#include "net/features/ChatInterface.h"
#include "net/features/Queries.h"

void ChatPlayerListPanel::BindWidgets()
{
    BindProxy(mList, "clbPlayerList");
    BindProxy(mGroup, "PlayerListGroup");
    BindProxy(mSortByRank, "cmdSortRank_Channel");
    BindProxy(mSortByName, "cmdSortName_Channel");
    BindProxy(mArrow, "OrderWidget_Channel");
    mArrow.Hide();
    mSortByRank.BindButtonClicked([this](UI::Button*) {
        mOrder = mOrder == Order::RankAscending ? Order::RankDescending : Order::RankAscending;
        Rebuild();
    });
    mSortByName.BindButtonClicked([this](UI::Button*) {
        mOrder = mOrder == Order::NameAscending ? Order::NameDescending : Order::NameAscending;
        std::vector<Net::ChatChannelInfo> joined;
        Net::GetJoinedChatChannels(joined);
        if (!joined.empty())
        {
            Rebuild();
        }
    });
    Clear();
}

void ChatPlayerListPanel::OnActivate(bool isActive)
{
    if (isActive)
    {
        Rebuild();
    }
    else
    {
        Clear();
    }
}

void ChatPlayerListPanel::SetPlayers(std::vector<Net::UserInfo> players)
{
    mPlayers = std::move(players);
    Rebuild();
}

void ChatPlayerListPanel::Clear()
{
    mRows.clear();
    mList.DeleteAllItems();
}

void ChatPlayerListPanel::Rebuild()
{
    std::vector<Net::UserInfo> players = mPlayers;
    ApplySortOrder(players, mOrder);
    if (mOrder != Order::Unsorted)
    {
        const bool isByRank = mOrder == Order::RankAscending || mOrder == Order::RankDescending;
        FEHelpers::ShowDropArrow(mArrow, isByRank ? mSortByRank : mSortByName,
                                 mOrder == Order::RankAscending || mOrder == Order::NameAscending);
    }
    const float scroll = mList.GetScrollPos();
    Clear();
    for (const Net::UserInfo& player : players)
    {
        AddPlayerItem(player);
    }
    mList.SetScrollPos(scroll);
}

void ChatPlayerListPanel::ApplySortOrder(std::vector<Net::UserInfo>& players, Order order)
{
    if (order == Order::Unsorted)
    {
        return;
    }
    // Taken before the sort: the features' answers may change while they are asked.
    struct Entry
    {
        int closeness;
        std::array<int64_t, 3> rank;
        std::u16string name;
        Net::UserInfo player;
    };
    const bool isByName = order == Order::NameAscending || order == Order::NameDescending;
    std::vector<Entry> entries;
    for (Net::UserInfo& player : players)
    {
        const bool isFriend = Net::IsRelationshipType(player.id, Net::Relationship::Type::Friend);
        Entry entry{player.isLocal ? 0 : isFriend ? 1 : 2, {}, {}, std::move(player)};
        if (isByName)
        {
            std::ranges::transform(entry.player.name, std::back_inserter(entry.name), ToSmallLetter);
        }
        else if (const auto& ranks = entry.player.stats.entries; !ranks.empty())
        {
            const int side = FEHelpers::RaceToSide(ranks.front().army);
            entry.rank = {1, order == Order::RankAscending ? side : -side, -int64_t(ranks.front().level)};
        }
        entries.push_back(std::move(entry));
    }
    std::ranges::stable_sort(entries, [order](const Entry& a, const Entry& b) {
        const bool isReversed = order == Order::NameDescending;
        return std::tie(a.closeness, a.rank, isReversed ? b.name : a.name) <
               std::tie(b.closeness, b.rank, isReversed ? a.name : b.name);
    });
    std::ranges::transform(entries, players.begin(), [](Entry& entry) { return std::move(entry.player); });
}

void ChatPlayerListPanel::AddPlayerItem(const Net::UserInfo& player)
{
    if (std::ranges::any_of(mRows, [&player](const auto& row) { return row->name == player.name; }))
    {
        return;
    }
    auto row = std::make_unique<ChatPlayerItem>();
    if (mList.BindCustomItem(mList.AddItem("ChatPlayerItem"), *row))
    {
        row->Fill(player);
        mRows.push_back(std::move(row));
    }
}

ChatPlayerListPanel::ChatPlayerItem::ChatPlayerItem()
{
    RegisterProxy(nameLabel, "txtPlayerListName_Channel");
    RegisterProxy(relationship, "imgRelationshipStatus_Channel");
    RegisterProxy(button, "grpPlayerEntry_Channel");
    RegisterProxy(rank, "imgRank_Channel");
    RegisterProxy(status, "txtPlayerListStatus_Channel");
}

void ChatPlayerListPanel::ChatPlayerItem::Fill(const Net::UserInfo& player)
{
    name = player.name;
    nameLabel.SetText(name);
    ShowPlayerRank(rank, player.id);
    FEHelpers::SetRelationshipIcon(relationship, player.id);

    const auto openMenu = [name = name](UI::Button*) {
        FEHelpers::ShowPlayerPopupMenu(name, UIFrontEnd::Get()->GetPlayerActionContext(),
                                       FEHelpers::AllPlayerItems);
    };
    button.BindButtonClicked(openMenu);
    button.BindButtonAlternateClicked(openMenu);
}
