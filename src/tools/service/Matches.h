#pragma once

#include "tools/service/Results.h"

namespace Ostra
{

class Ratings;

/// The lobbies: who hosts them, who is in them, and how their machines are reached. A player is in one at
/// most. Anybody may enter an open one; who plays in it is up to its host.
class Matches
{
public:
    struct Match
    {
        Quazal::OstraMatchGame game;
        Ids participants;                           // the host first
        bool isReachable = false;                   // the host has told where
        std::vector<Results::Player> admitted = {}; // an automatch: nobody else may join, and it isn't listed
        Ids seated = {};                            // by the host of an open match; the first comers first
        Ids begun = {};                             // players who told of the start before the host
        Ids stranded = {};                          // accounts that have told of whom they can't reach
        bool isHostAssumed = false; // the last one has left, and nobody has told who follows him
        bool areSeatsFinal = false; // a host has lost his line
        bool isHidden = false;      // the host has sent it without its seats
    };

    Matches(Shared& shared, Results& results);

    /// Null when there is none.
    const Match* Find(Id id) const;
    uint32_t CountListed() const;

    /// An automatch, hosted by the first of the admitted players.
    void Open(Id id, const Quazal::OstraMatchGame& game, std::vector<Results::Player> admitted);
    void Close(Id id);

    /// A copy of what a caller sent. Refuses what is no match, or too large to be listed.
    static Quazal::OstraMatchGame TakeGame(const Quazal::GatheringHolder& holder);

    std::function<void(Id match, const Quazal::StationURL& url)> onLaunched;
    std::function<void(Id match)> onStarted;
    /// The program of an invited player looks for the match in the list, also for a hidden one.
    std::function<bool(Id player, Id match)> isInvited;

private:
    Match& Get(Id id);
    Match& GetOwn(const Session& session, Id id);
    bool IsListed(const Match& match, Id viewer = 0) const;
    bool IsIn(Id player, Id match) const;
    void Enter(Match& match, const Session& session);
    /// From whichever match he is in; the others are told.
    void Remove(const User& user, const Ids& unreachable = {});
    void OnLogOut(const User& user);
    static void MakeHost(Match& match, Id player);
    void Start(Match& match);
    void AddUrls(Id user, Strings& urls) const;

    void Create(Session&, const Quazal::GatheringHolder& game, const String&, const Quazal::GatheringHolder&,
                const String& password, Id& id);
    void Update(Session&, const Quazal::GatheringHolder& game);
    void SetState(Session&, Id id, uint32_t state);
    void RegisterUrls(Session&, Id, const std::vector<Quazal::StationURL>& urls);
    void UpdateSessionUrl(Session&, Id id);
    void Launch(Session&, Id id, Quazal::StationURL url);
    void Query(Session&, Id first, Ids& ids, Strings& maps, std::vector<Quazal::MatchAdvertisement>& rows);
    void Join(Session&, Id id, const String& password, Strings& urls);
    void Leave(Session&, Id id, uint32_t, const Ids& unreachable);
    void QueryUrls(Session&, const Ids& users, Strings& urls);
    void RequestProbes(Session&, const Ids& users);
    void ReportPings(Session&, const Ids& users, const Numbers& pings);

    Shared& mShared;
    Results& mResults;
    std::map<Id, Match> mMatches;
    std::map<Id, Id> mMatchOf; // by participant
};

}
