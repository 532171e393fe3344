#pragma once

#include "frontend/core/FrontEndForm.h"
#include "net/core/UserId.h"

/// Lets the player answer a friend request. A click on the request's notification opens it.
class FriendRequestPopup final : public FrontEndForm
{
public:
    static constexpr const char* Name = "FriendRequest";

    FriendRequestPopup() : FrontEndForm(Name) {}

    void BindWidgets() override;

    /// Nothing happens when the request has been answered or taken back.
    void Show(UserId requester);

private:
    bool IsRequestOpen() const;
    void Answer(bool isAccepted);

    UI::Button mAccept, mDecline, mDecideLater;
    UI::TextLabel mTitle, mMessage;
    UserId mRequester = UserId::None;
};
