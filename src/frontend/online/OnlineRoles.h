#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "kits/phrase/Localizer.h"

// What the login, the tab bar and the online widget ask of the other forms of the service. They are found as
// the roles of frontend/core/FormRoles.h are.

/// "OstraOnlineProfileSelect".
class ProfileSelectRole
{
public:
    /// The form that its way back leads to.
    virtual void SetReturnScreen(std::string formName) = 0;

    /// One of the forms is shown that it opens and that lead back to it.
    virtual bool IsInSubScreen() const = 0;
    virtual void SetInSubScreen(bool isInSubScreen) = 0;

protected:
    ~ProfileSelectRole() = default;
};

/// "OstraOnlineAgreement".
class AgreementRole
{
public:
    virtual void SetCompletionHandler(std::function<void(bool isAgreed)> handler) = 0;

protected:
    ~AgreementRole() = default;
};

/// "DownloadProgress".
class PatchDownloadRole
{
public:
    virtual void StartDownload(const std::u16string& location, std::uint32_t size,
                               std::uint32_t checksum) = 0;

protected:
    ~PatchDownloadRole() = default;
};

/// "OstraOnlineChangePassword".
class ChangePasswordRole
{
public:
    /// It doesn't ask for the old password.
    virtual void SetResetMode() = 0;

protected:
    ~ChangePasswordRole() = default;
};

/// "OstraOnlineChat".
class ChatScreenRole
{
public:
    virtual std::uint32_t GetChannel() const = 0; // Net::NoChatChannel while it is in none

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
