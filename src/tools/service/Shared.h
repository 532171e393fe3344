#pragma once

#include "tools/service/base/Database.h"
#include "tools/service/base/Session.h"

namespace Ostra
{

struct Content;

/// What all parts of the service work with. Each part enters its handlers into `calls` when it is made.
struct Shared
{
    Database& database;
    Sessions& sessions;
    CallTable& calls;
    const Content& content;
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

    bool Ignores(Id who, Id whom) const
    {
        return database
            .QueryOne<int>("SELECT 1 FROM relations WHERE owner = ? AND other = ? AND kind = ?", who, whom,
                           Quazal::FriendsClient::Ignored)
            .has_value();
    }
};

/// The most entries that a caller may ask about at once.
constexpr std::size_t MaxQueries = 1000;

inline bool Contains(const Ids& ids, Id id)
{
    return std::find(ids.begin(), ids.end(), id) != ids.end();
}

/// 0 for a type that is no automatch.
constexpr std::size_t GetPlayersPerTeam(std::uint32_t matchType)
{
    constexpr std::size_t players[] = {0, 1, 2, 3, 4, 2, 3, 4, 2, 2, 3, 2, 2, 3};
    return matchType < std::size(players) ? players[matchType] : 0;
}

/// Whole parties meet, and are rated as one.
constexpr bool IsForArrangedTeams(std::uint32_t matchType)
{
    return matchType >= 5 && matchType <= 13 && matchType != 8 && matchType != 11;
}

}
