#pragma once

#include "tools/service/Matches.h"
#include "tools/service/Pairing.h"
#include "tools/service/Shared.h"

namespace Ostra
{

class Parties;
class Ratings;

/// Brings searching players together. The leader of the oldest group is told to host, under the id of his
/// search; when he has launched the session the others are told to join. The searches end when the match
/// starts. When one of them fails before that, or keeps the others waiting, they leave the lobby and wait
/// again.
class Automatcher
{
public:
    Automatcher(Shared& shared, Matches& matches, Parties& parties, Ratings& ratings);

    /// Once a second.
    void Update();

private:
    using Pools = std::vector<Quazal::AutoMatchStats>;

    struct Search
    {
        struct Member
        {
            Id id;
            uint32_t wantedRace, race = 0;
        };

        Quazal::OstraMatchGame game;
        std::vector<Member> members; // the leader first
        Group group;
        int64_t lastPoll;
        int64_t since = lastPoll;
        Id match = 0;            // 0 while it waits
        size_t arrived = 0;      // of the host's search: so many are in his lobby
        int64_t lastArrival = 0; // or when he was told to open it
        int64_t restsUntil = 0;
        int64_t endsAt = INT64_MAX; // unless its match starts before
    };

    std::vector<const Quazal::AutoMatchMap*> GetMaps(uint32_t matchType) const;
    /// One bit for each of those that weren't vetoed.
    uint64_t FindWantedMaps(const Quazal::OstraMatchGame& game) const;
    Id FindSearchOf(Id player) const;
    void Arrange(const Pairing& pairing, const Ids& searches);
    void GiveUpStuckMatches();
    void GiveUp(const Matches::Match& stuck);
    void CountWait(const Search& search);
    void OnPartyChanged(Id leader);
    void OnLaunched(Id match, const Quazal::StationURL& url);
    void OnStarted(Id match);
    /// `knowing`: players who end the search themselves, and needn't be told.
    void End(Id id, Id knowing);
    void Dissolve(Id match);

    void Create(Session&, const std::vector<Quazal::AutoMatchRaceSel>& races,
                const Quazal::GatheringHolder& game, const String&, const Quazal::GatheringHolder&, Id& id,
                Id& match, uint32_t& waiting, uint32_t& matched, Pools& pools, bool& isKnown);
    void Poll(Session&, Id id, Id& match, uint32_t& waiting, uint32_t& matched, Pools& pools, bool& isKnown);
    void UpdateStatus(Session&, Id id, Id, uint32_t hasSucceeded, Id& match, uint32_t& waiting,
                      uint32_t& matched, Pools& pools, bool& isKnown);
    void Stop(Session&, Id id);

    Shared& mShared;
    Matches& mMatches;
    Parties& mParties;
    Ratings& mRatings;
    std::map<Id, Search> mSearches;          // the oldest first
    std::map<Id, Id> mSearchOf;              // by member
    std::map<uint32_t, int64_t> mUsualWaits; // milliseconds, by the types that have had a match
    std::map<Id, int> mFailures;             // by player: his full lobbies in a row that never started
};

}
