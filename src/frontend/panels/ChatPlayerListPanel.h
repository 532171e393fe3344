#pragma once

#include <memory>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "net/core/Listener.h"
#include "net/features/UserInfo.h"

/// The members of a chat channel: the local user first, then his friends, then all others, by rank or by
/// name.
class ChatPlayerListPanel final : public FrontEndPanel, public Net::RelationshipListener
{
public:
    enum class Order
    {
        RankAscending,
        RankDescending,
        NameAscending,
        NameDescending,
        Unsorted
    };

    void BindWidgets() override;
    void OnActivate(bool isActive) override;
    void OnRelationshipEvent(const Net::RelationshipEvent&) override { Rebuild(); }

    void SetPlayers(std::vector<Net::UserInfo> players);
    void Clear(); // the rows; the players are kept
    void ScrollToTop() { mList.ScrollToTop(); }

    static void ApplySortOrder(std::vector<Net::UserInfo>& players, Order order);

private:
    struct ChatPlayerItem : UI::CustomListBoxItem
    {
        ChatPlayerItem();
        void Fill(const Net::UserInfo& player);

        UI::TextLabel nameLabel, rank, status;
        UI::ArtLabel relationship;
        UI::Button button;
        std::u16string name;
    };

    void Rebuild();
    void AddPlayerItem(const Net::UserInfo& player);

    UI::CustomListBox mList;
    UI::GenericWidget mGroup;
    UI::Button mSortByRank, mSortByName;
    UI::ArtLabel mArrow;
    std::vector<std::unique_ptr<ChatPlayerItem>> mRows;
    std::vector<Net::UserInfo> mPlayers;
    Order mOrder = Order::Unsorted;
};
