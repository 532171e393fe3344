#include "frontend/online/chat/ChatForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/online/chat/FriendRequestPopup.h"
#include "frontend/online/chat/FriendsListPopup.h"
#include "frontend/online/chat/OstraOnlineChatScreen.h"

void RegisterChatForms(FormFactories& forms)
{
    forms.Add<OstraOnlineChatScreen>(OstraOnlineChatScreen::Name);
    forms.Add<FriendsListPopup>(FriendsListPopup::Name);
    forms.Add<FriendRequestPopup>(FriendRequestPopup::Name);
}
