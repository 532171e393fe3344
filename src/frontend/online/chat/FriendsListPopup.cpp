#include "frontend/online/chat/FriendsListPopup.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"
#include "net/core/NetworkManager.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/RelationshipInterface.h"
#include "net/features/UserInfo.h"

namespace
{
constexpr int categoryTitles[FriendsListPopup::CategoryCount] = {561800, 561801, 561804, 561802, 561803};

float GetWidgetHeight(const UI::WidgetProxy& widget)
{
    const UI::Rect2f rect = widget.GetRect();
    return rect.ymax - rect.ymin;
}

class FriendCategory final : public CategoryDataItem
{
public:
    explicit FriendCategory(LocString title) : mTitle(std::move(title)) {}

    void BindWidgets(UI::CustomListBoxItem& row) override { row.RegisterProxy(mLabel, "CategoryName"); }
    float Update() override
    {
        mLabel.SetText(mTitle);
        return GetWidgetHeight(mLabel);
    }
    float GetHeight(bool) override { return GetWidgetHeight(mLabel); }
    bool HasToggle() const override { return true; }

    void SetName(LocString title)
    {
        mTitle = std::move(title);
        Update();
    }

private:
    UI::TextLabel mLabel;
    LocString mTitle;
};

class FriendSubItemData final : public SubItemData
{
public:
    FriendSubItemData(const Net::Relationship& contact, std::u16string name)
        : mContact(contact), mName(std::move(name))
    {}

    void BindWidgets() override
    {
        item.RegisterProxy(mNameLabel, "txtPlayerName");
        item.RegisterProxy(mRank, "imgRank");
        item.RegisterProxy(mStatus, "txtPlayerStatus");
        item.RegisterProxy(mButton, "ItemGroup");
        mButton.BindButtonClicked([this](UI::Button*) { OnClicked(); });
    }

    float Update() override
    {
        mNameLabel.SetText(mName);
        mNameLabel.SetEnabled(!mContact.isChanging);
        mStatus.SetText(UIFrontEnd::GetPresenceText(mContact.presence));

        Net::UserStats stats;
        Net::NetworkManager::Get()->GetLeaderboardInterface()->GetUserStats(mContact.other, false, stats);
        if (stats.entries.empty())
        {
            FEHelpers::SetRankWidgets(&mRank, nullptr, 1, 0, 0);
        }
        else
        {
            const Net::StatsEntry& first = stats.entries.front();
            FEHelpers::SetRankWidgets(&mRank, nullptr, int(first.level), first.army, first.matchType);
        }
        return GetWidgetHeight(mButton);
    }

private:
    void OnClicked() const
    {
        dbTimeStampedTracefAux("FriendSubItemData::OnClicked  - Clicked on user with ID : %d",
                               uint32_t(mContact.other));
        // A copy: the menu asks the network, whose events replace all rows.
        FEHelpers::ShowPlayerPopupMenu(std::u16string(mName), UIFrontEnd::Get()->GetPlayerActionContext(),
                                       FEHelpers::AllPlayerItems);
    }

    Net::Relationship mContact;
    std::u16string mName;
    UI::Button mButton;
    UI::TextLabel mNameLabel, mRank, mStatus;
};

std::optional<FriendsListPopup::Category> GetContactCategory(const Net::Relationship& contact)
{
    switch (contact.type)
    {
    case Net::Relationship::Type::RequestSent:
        return FriendsListPopup::RequestsSent;
    case Net::Relationship::Type::RequestReceived:
        return FriendsListPopup::RequestsReceived;
    case Net::Relationship::Type::Friend:
        return contact.presence != Net::Relationship::Offline ? FriendsListPopup::FriendsOnline
                                                              : FriendsListPopup::FriendsOffline;
    case Net::Relationship::Type::Ignored:
        return FriendsListPopup::IgnoredPlayers;
    default:
        return std::nullopt;
    }
}

std::multimap<std::u16string, Net::Relationship> ListContactsByName()
{
    std::vector<Net::Relationship> contacts;
    FEOnline::Relationships()->GetRelationships(Net::LocalController, contacts);
    std::multimap<std::u16string, Net::Relationship> byName;
    for (const Net::Relationship& contact : contacts)
    {
        byName.emplace(FEOnline::GetUserName(contact.other), contact);
    }
    return byName;
}
}

void FriendsListPopup::BindWidgets()
{
    BindProxy(mClose, "close_popup");
    BindProxy(mList, "FriendsListBox");
    mClose.BindButtonClicked([](UI::Button*) { UI::ScreenManager::i()->DeactivateScreen(Name); });
    AddPanel(mContacts);
    for (int id = 0; id < CategoryCount; ++id)
    {
        mContacts.AddCategory(id, std::make_unique<FriendCategory>(Localizer::GetString(categoryTitles[id])));
    }
}

void FriendsListPopup::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Refresh();
    }
}

void FriendsListPopup::ShowOnlineFriends()
{
    for (int id = 0; id < CategoryCount; ++id)
    {
        mContacts.SetCategoryExpanded(id, id != FriendsOnline);
    }
}

void FriendsListPopup::OnRelationshipEvent(const Net::RelationshipEvent&)
{
    if (FEOnline::IsLoggedIn())
    {
        Refresh();
    }
}

void FriendsListPopup::Refresh()
{
    const auto contacts = ListContactsByName();
    const float scroll = mList.GetScrollPos();
    for (int id = 0; id < CategoryCount; ++id)
    {
        mContacts.ClearCategory(id);
    }
    for (const auto& [name, contact] : contacts)
    {
        if (const std::optional<Category> category = GetContactCategory(contact))
        {
            mContacts.AddSubItem(*category, std::make_unique<FriendSubItemData>(contact, name));
        }
    }
    for (const auto& category : mContacts.GetCategories())
    {
        LocString title;
        Localizer::FormatText(title, u"%1% (%2%)", Localizer::GetString(categoryTitles[category->id]),
                              Localizer::Number(int64_t(category->subItems.size())));
        static_cast<FriendCategory&>(*category->data).SetName(title);
    }
    mList.SetScrollPos(scroll);

    const auto count = [&contacts](Category category) {
        return std::ranges::count_if(
            contacts, [=](const auto& contact) { return GetContactCategory(contact.second) == category; });
    };
    dbTimeStampedTracefAux("FriendsListPopup - friends online: %d, requests to answer: %d",
                           count(FriendsOnline), count(RequestsReceived));
}
