#pragma once

#include "tools/service/base/Allowance.h"
#include "tools/service/base/Database.h"
#include "tools/service/base/Log.h"
#include "tools/service/base/Session.h"

namespace Ostra
{

struct Content;

/// Far above what honest players do.
struct Limits
{
    Allowance accounts{30, 48 * 60'000}; // made from one address: thirty a day
    // The others are counted for each account.
    Allowance lines{30, 1000};        // of chat. Programs send twenty in half a minute at most
    Allowance approaches{20, 10'000}; // requests and invitations to strangers, who see a notice of each
    Allowance reports{20, 30'000}, schemas{10, 3600'000};
};

/// What all parts of the service work with. Each part enters its handlers into `calls` when it is made.
struct Shared
{
    Database& database;
    Sessions& sessions;
    CallTable& calls;
    const Content& content;
    Log& log;
    Limits limits = {};
    Id lastGathering = 0; // channels, matches, parties and searches count together

    /// 0 when there is no such profile.
    Id FindProfile(const String& name) const
    {
        return database.QueryOne<Id>("SELECT id FROM profiles WHERE name = ?", name.GetText()).value_or(0);
    }

    /// Empty when there is no such profile.
    std::u16string GetProfileName(Id id) const
    {
        return database.QueryOne<std::u16string>("SELECT name FROM profiles WHERE id = ?", id).value_or(u"");
    }

    std::u16string GetAccountName(Id id) const
    {
        return database.QueryOne<std::u16string>("SELECT name FROM accounts WHERE id = ?", id).value_or(u"");
    }

    bool AreFriends(Id one, Id other) const
    {
        return database
            .QueryOne<int>("SELECT 1 FROM relations WHERE owner = ? AND other = ? AND kind = ?", one, other,
                           Quazal::FriendsClient::Friends)
            .has_value();
    }

    /// False when the account has used it up; the log tells.
    bool Allows(Allowance& allowance, const Session& session, const char* what)
    {
        const bool isAllowed = allowance.Take(session.account);
        if (!isAllowed)
        {
            log.Write(session.ip, "%S: refused, too many %s", session.name, what);
        }
        return isAllowed;
    }

    bool Ignores(Id who, Id whom) const
    {
        return database
            .QueryOne<int>("SELECT 1 FROM relations WHERE owner = ? AND other = ? AND kind = ?", who, whom,
                           Quazal::FriendsClient::Ignored)
            .has_value();
    }
};

/// The most entries that a caller may ask about at once.
constexpr size_t MaxQueries = 1000;

inline bool Contains(const Ids& ids, Id id)
{
    return std::find(ids.begin(), ids.end(), id) != ids.end();
}

}
