#pragma once

#include <filesystem>

#include "tools/service/Shared.h"

namespace Ostra
{

class Ratings;

/// The matches that have started. Every player reports how each of them fared; the majority decides. One
/// player is then asked for the simulation's own statistics, which are kept as files: each schema
/// once, and the rows of every report.
///
/// A minority doesn't decide over those who still play or never began, nobody decides an open match before
/// its host has reported or is gone, and nobody wins against himself.
/// Reports outlive the process: the next one counts them as they are, if the host's is among them.
class Results
{
public:
    struct Player
    {
        Id id;
        Id team; // of an arranged team, else 0
        Id account = 0;
        bool hasBegun = false; // by his own word
    };

    Results(Shared& shared, Ratings& ratings, std::filesystem::path archive);

    /// The host is the first player. Of an open match he alone has chosen them.
    void OnStart(Id match, uint32_t matchType, std::vector<Player> players, bool isOpen);
    void OnBegun(Id match, Id player);
    /// Once a second.
    void Update();

    uint32_t CountPlayed() const;
    /// Hosted matches, automatches of one, two, three and four a side, and the other kinds.
    std::array<uint32_t, 6> CountRunning() const;

    /// Told when a player has reported: he is through with the match.
    std::function<void(Id player, Id match)> onReported;
    std::function<bool(Id player, Id match)> isInMatch;

private:
    /// What one report says of one player.
    struct Verdict
    {
        bool hasWon;
        uint32_t side, race;
        auto operator<=>(const Verdict&) const = default;
    };

    struct Game
    {
        uint32_t matchType;
        std::vector<Player> players;
        int64_t deadline;
        bool isOpen = false;
        int64_t earliestCount = INT64_MAX; // before the deadline, unless players have to be waited for
        std::map<Id, std::map<Id, Verdict>> reports = {}; // by reporter, by player
        std::set<Id> dropped = {};
        std::set<Id> cutOff = {}; // lost their line to the service before they reported

        bool HasHostReported() const { return !players.empty() && reports.contains(players.front().id); }
        bool HasMajorityReported() const { return 2 * reports.size() > players.size(); }
        bool HasTakenPart(const Player& player) const
        {
            return player.hasBegun || reports.contains(player.id);
        }
        bool IsBetweenAccounts() const;
    };

    static std::optional<Verdict> Decide(const Game& game, const Player& player);
    bool IsPlaying(Id match, const Game& game, const Player& player) const;
    bool IsAnybodyPlaying(Id match, const Game& game) const;
    bool IsSettled(Id match, const Game& game) const;
    void KeepReport(Id match, const Game& game, Id reporter);
    void CountLeftovers();
    void Count(Id match, const Game& game);
    void Rate(const Game& game);
    void MakeRoomForReport();
    void Store(Id number, const char* extension, const Methods::Bytes& block) const;

    void Report(Session&, Id match, const std::vector<Quazal::GatheringStats>& lines);
    void FindSchema(Session&, const String& name, uint32_t version, uint32_t crc, Id& schema);
    void PostSchema(Session&, const String& name, uint32_t version, uint32_t crc, const Methods::Bytes& block,
                    Id& schema);
    void PostRows(Session&, Id schema, const Methods::Bytes& block);

    Shared& mShared;
    Database& mDatabase;
    Ratings& mRatings;
    const std::filesystem::path mArchive;
    std::map<Id, Game> mGames;
};

}
