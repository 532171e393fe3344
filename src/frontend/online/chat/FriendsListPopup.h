#pragma once

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/online/OnlineRoles.h"
#include "net/core/Listener.h"

/// Friends, open requests and ignored players, each kind in a category that folds away. A click on a name
/// opens the menu of that player.
class FriendsListPopup final : public FrontEndForm, public FriendsListRole, private Net::RelationshipListener
{
public:
    static constexpr const char* Name = "FriendsListPopup";

    /// From top to bottom.
    enum Category : int
    {
        FriendsOnline,
        FriendsOffline,
        RequestsSent,
        RequestsReceived,
        IgnoredPlayers,
        CategoryCount
    };

    FriendsListPopup() : FrontEndForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void ShowOnlineFriends() override;

private:
    void OnRelationshipEvent(const Net::RelationshipEvent& event) override;
    void Refresh();

    UI::Button mClose;
    UI::CustomListBox mList; // the panel's, for its scroll position
    CollapsibleListPanel mContacts{"FriendsListBox", CollapsibleListPanel::Independent};
};
