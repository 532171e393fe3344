#pragma once

#include <filesystem>

#include "tools/service/Shared.h"

namespace Ostra
{

class Ratings;

/// The matches that have started. Every player reports how each of them fared; the majority decides. One
/// player is then asked for the simulation's own statistics, which are kept as files: each schema
/// once, and the rows of every report.
class Results
{
public:
    struct Player
    {
        Id id;
        Id team; // of an arranged team, else 0
    };

    Results(Shared& shared, Ratings& ratings, std::filesystem::path archive);

    void OnStart(Id match, std::uint32_t matchType, std::vector<Player> players);
    /// Once a second.
    void Update();

    std::uint32_t CountPlayed() const;
    /// Hosted matches, automatches of one, two, three and four a side, and the other kinds.
    std::array<std::uint32_t, 6> CountRunning() const;

    /// Told when a player has reported: he is through with the match.
    std::function<void(Id player, Id match)> onReported;

private:
    /// What one report says of one player.
    struct Verdict
    {
        bool hasWon;
        std::uint32_t side, race;
        auto operator<=>(const Verdict&) const = default;
    };

    struct Game
    {
        std::uint32_t matchType;
        std::vector<Player> players;
        std::int64_t deadline;
        std::map<Id, std::map<Id, Verdict>> reports = {}; // by reporter, by player
        std::set<Id> dropped = {};
    };

    static std::optional<Verdict> Decide(const Game& game, Id player);
    void Count(Id match, const Game& game);
    void Store(Id number, const char* extension, const Methods::Bytes& block) const;

    void Report(Session&, Id match, const std::vector<Quazal::GatheringStats>& lines);
    void FindSchema(Session&, const String& name, std::uint32_t version, std::uint32_t crc, Id& schema);
    void PostSchema(Session&, const String& name, std::uint32_t version, std::uint32_t crc,
                    const Methods::Bytes& block, Id& schema);
    void PostRows(Session&, Id schema, const Methods::Bytes& block);

    Shared& mShared;
    Database& mDatabase;
    Ratings& mRatings;
    const std::filesystem::path mArchive;
    std::map<Id, Game> mGames;
};

}
