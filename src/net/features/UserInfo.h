#pragma once

#include <string>
#include <vector>

#include "net/features/UserStats.h"

namespace Net
{

/// One person plays on a machine. Whatever takes a controller's index answers for this one only.
inline constexpr int LocalController = 0;
inline constexpr int NoController = -1;

/// A profile of the local account, or somebody else's.
struct UserInfo
{
    UserId id = UserId::None;
    std::u16string name;
    bool isLocal = false;          // not stored
    bool isOffline = false;        // of an account that exists on this machine only
    int controller = NoController; // not stored
    UserStats stats;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// An account with its profiles.
struct AccountUsers
{
    std::u16string name;
    std::u16string password; // never stored
    bool isPasswordHashed = false;
    std::vector<UserInfo> profiles;
    bool isOffline = false;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

}
