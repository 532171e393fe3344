#include "frontend/online/chat/FriendRequestPopup.h"

#include "frontend/core/FEOnline.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/Queries.h"

void FriendRequestPopup::BindWidgets()
{
    BindProxy(mAccept, "btnAccept");
    BindProxy(mDecline, "btnDecline");
    BindProxy(mDecideLater, "btnDecideLater");
    BindProxy(mTitle, "txtTitle");
    BindProxy(mMessage, "txtMsg");
    mAccept.BindButtonClicked([this](UI::Button*) { Answer(true); });
    mDecline.BindButtonClicked([this](UI::Button*) { Answer(false); });
    mDecideLater.BindButtonClicked([](UI::Button*) { UI::ScreenManager::i()->DeactivateScreen(Name); });
}

void FriendRequestPopup::Show(UserId requester)
{
    constexpr int title = 7701, asksToBeFriend = 559009;
    mRequester = requester;
    if (IsRequestOpen())
    {
        mTitle.SetText(Localizer::GetString(title));
        mMessage.SetText(Localizer::FormatText(asksToBeFriend, FEOnline::GetUserName(requester)));
        UI::ScreenManager::i()->ActivateScreen(Name, 1, true);
    }
}

bool FriendRequestPopup::IsRequestOpen() const
{
    return Net::IsRelationshipType(mRequester, Net::Relationship::Type::RequestReceived);
}

void FriendRequestPopup::Answer(bool isAccepted)
{
    UI::ScreenManager::i()->DeactivateScreen(Name);
    if (IsRequestOpen())
    {
        if (isAccepted)
        {
            FEOnline::Relationships()->AcceptFriend(Net::LocalController, mRequester);
        }
        else
        {
            FEOnline::Relationships()->DeclineFriend(Net::LocalController, mRequester);
        }
    }
}
