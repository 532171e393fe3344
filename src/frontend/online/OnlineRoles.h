#pragma once

#include <cstdint>
#include <string>

#include "kits/phrase/Localizer.h"

// What the login, the tab bar and the online widget ask of the other forms of the service. They are found as
// the roles of frontend/core/FormRoles.h are.

/// "OstraOnlineChat".
class ChatScreenRole
{
public:
    virtual uint32_t GetChannel() const = 0; // Net::NoChatChannel while it is in none

    /// Into the chat and onto the online widget.
    virtual void PostNotification(const LocString& text) = 0;

protected:
    ~ChatScreenRole() = default;
};

/// "FriendsListPopup".
class FriendsListRole
{
public:
    /// Opens the category of the friends who are online and closes the others.
    virtual void ShowOnlineFriends() = 0;

protected:
    ~FriendsListRole() = default;
};
