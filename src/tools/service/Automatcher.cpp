/*
 * Turns the calls of searching programs into matches. Create makes one Search for a whole party,
 * and polls keep it alive. Update drops silent searches, breaks up stuck matches, then groups
 * those still waiting and lets Arrange seat them; OnLaunched passes on the host's address and
 * OnStarted removes the searches. A failure before that goes through End, whose Dissolve sends the
 * other searches of the match back to waiting. mSearches and mSearchOf must change together: each
 * member of a search has an entry that leads to it, and lookups with at() rely on this.
 */
#include "tools/service/Automatcher.h"

#include <algorithm>

#include "kits/fault/Rand.h"
#include "kits/fault/Utf.h"
#include "kits/link/MatchType.h"
#include "tools/service/Content.h"
#include "tools/service/Parties.h"
#include "tools/service/Ratings.h"

namespace Ostra
{

namespace
{
constexpr uint32_t AnyRace = 255;
constexpr uint32_t UnknownWait = 0xFFFFFFFF;  // programs show a question mark
// One lost poll leaves a gap of 42 s and does no harm; two in a row leave 63 s and end the search.
constexpr int64_t PollPatienceMs = 60'000;    // programs poll every 21 seconds
constexpr int64_t ArrivalPatienceMs = 90'000; // for the lobby to open, for each who comes, and for the start
// A match has the id of its host's search. A player who leaves a dissolved match must not
// leave the next one of that id.
constexpr int64_t LeavingMs = 3000;
constexpr uint32_t TellToHost = AutomatchNotice, TellToJoin = AutomatchNotice + 1,
                   SearchStarted = AutomatchNotice + 11, TellToLeave = AutomatchNotice + 12,
                   SearchStopped = AutomatchNotice + 13;

/// Those who differ in this can't play together.
auto GetBuild(const Quazal::OstraMatchGame& game)
{
    // Poll compares these tuples for equality and Update uses them in the key of a map, so each
    // element needs an order as well.
    return std::tuple(game.modName.GetText(), game.modVersion.GetText(), game.dataCRC, game.appBinaryCRC,
                      game.modDllCRC, game.isDevMode);
}
}

Automatcher::Automatcher(Shared& shared, Matches& matches, Parties& parties, Ratings& ratings)
    : mShared(shared), mMatches(matches), mParties(parties), mRatings(ratings)
{
    shared.calls.Serve<Methods::GetAutomatchMaps>(
        [this](Session&, auto& maps) { maps = mShared.content.maps; });
    shared.calls.Serve<Methods::CreateAutoMatch>(this, &Automatcher::Create);
    shared.calls.Serve<Methods::PollAutoMatch>(this, &Automatcher::Poll);
    shared.calls.Serve<Methods::AutomatchUpdateStatus>(this, &Automatcher::UpdateStatus);
    shared.calls.Serve<Methods::StopPolling>(this, &Automatcher::Stop);
    // Who has no search gives 0 here, and End does nothing for an id that it doesn't find.
    shared.sessions.OnLogOut([this](const User& user) { End(FindSearchOf(user.id), user.id); });
    parties.onChanged = std::bind_front(&Automatcher::OnPartyChanged, this);
    matches.onLaunched = std::bind_front(&Automatcher::OnLaunched, this);
    matches.onStarted = std::bind_front(&Automatcher::OnStarted, this);
}

std::vector<const Quazal::AutoMatchMap*> Automatcher::GetMaps(uint32_t matchType) const
{
    // The place in this list is the map's bit number in FindWantedMaps and Arrange. Both must see
    // the same order, and 64 is as many as the bits can hold.
    std::vector<const Quazal::AutoMatchMap*> maps;
    for (const Quazal::AutoMatchMap& map : mShared.content.maps)
    {
        if (map.TeamSize == matchType && maps.size() < 64) // programs take that field for the type
        {
            maps.push_back(&map);
        }
    }
    return maps;
}

uint64_t Automatcher::FindWantedMaps(const Quazal::OstraMatchGame& game) const
{
    // With three maps of the type and the second vetoed, bits 0 and 2 are set, which makes 5. The
    // result is 0 when the type has no maps or all are vetoed.
    uint64_t wanted = 0;
    const std::vector<const Quazal::AutoMatchMap*> maps = GetMaps(game.MatchTypeID);
    for (size_t i = 0; i < maps.size(); ++i)
    {
        if (maps[i]->MapName != game.AutomatchText1 && maps[i]->MapName != game.AutomatchText2)
        {
            wanted |= uint64_t(1) << i;
        }
    }
    return wanted;
}

Id Automatcher::FindSearchOf(Id player) const
{
    const auto found = mSearchOf.find(player);
    return found == mSearchOf.end() ? 0 : found->second;
}

void Automatcher::Create(Session& session, const std::vector<Quazal::AutoMatchRaceSel>& races,
                         const Quazal::GatheringHolder& game, const String&, const Quazal::GatheringHolder&,
                         Id& id, Id& match, uint32_t& waiting, uint32_t& matched, Pools& pools, bool& isKnown)
{
    const Ids party = mParties.GetMembers(session.id);
    // `since` starts as the same time as `lastPoll`. The group has no side yet, and Update fills
    // in its maps before each pairing.
    Search search{Matches::TakeGame(game), {}, {party.size(), {}, 0}, Now()};
    const uint32_t type = search.game.MatchTypeID;
    // The party's list begins with its leader, and only he may search for it.
    Require(party.front() == session.id, Result::AccessDenied);
    // Arranged teams must come complete; for other types a smaller party will do, and the pairing
    // fills the side.
    const size_t places = MatchType::GetPlayersOnSide(type);
    Require(MatchType::IsForArrangedTeams(type) ? party.size() == places : party.size() <= places,
            Result::InvalidArgument);

    for (const Id member : party)
    {
        // A member without an entry among the races takes any, and leaves the side open.
        const auto chosen = std::ranges::find(races, member, &Quazal::AutoMatchRaceSel::SelectionID);
        const uint32_t race = chosen == races.end() ? AnyRace : chosen->SelectionValue2;
        search.members.push_back({member, race});
        if (race == AnyRace)
        {
            continue;
        }
        const int side = GetSideOfArmy(race);
        // The first army chosen settles the side, and later ones must belong to the same. Members
        // who take any race fit either side.
        Require(race < Ratings::FirstSide && search.group.side.value_or(side) == side,
                Result::InvalidArgument);
        search.group.side = side;
    }
    Require(FindWantedMaps(search.game) != 0, Result::InvalidArgument); // it would wait for ever

    for (const Id member : party) // a newcomer's own search may have outlasted his joining
    {
        End(FindSearchOf(member), session.id);
    }
    // Ids only grow, so walking mSearches meets the oldest search first.
    id = ++mShared.lastGathering;
    mSearches.emplace(id, std::move(search));
    for (const Id member : party)
    {
        mSearchOf[member] = id;
        if (member != session.id)
        {
            // The others learn the id from this, and Poll accepts it from any member.
            mShared.sessions.Notify(member,
                                    {session.id, SearchStarted, 0, id, Fault::ToWide(std::to_string(type))});
        }
    }
    Poll(session, id, match, waiting, matched, pools, isKnown);
}

void Automatcher::Poll(Session& session, Id id, Id& match, uint32_t& waiting, uint32_t& matched, Pools& pools,
                       bool& isKnown)
{
    // Without the test for 0, a player who has no search and asks for 0 would pass, and at() below
    // would throw.
    isKnown = id != 0 && FindSearchOf(session.id) == id;
    if (!isKnown)
    {
        return;
    }
    Search& own = mSearches.at(id);
    // One member's poll keeps the search alive for the whole party.
    own.lastPoll = Now();
    // The match stays unnamed until its lobby can be reached.
    if (const Matches::Match* found = mMatches.Find(own.match); found && found->isReachable)
    {
        match = own.match;
    }

    // The two totals take in searches of every build, while the pools count only those that he
    // could meet. The totals are added to, so they must come in as 0.
    std::map<std::pair<uint16_t, uint16_t>, uint16_t> counts;
    for (const auto& [otherId, search] : mSearches)
    {
        (search.match == 0 ? waiting : matched) += uint32_t(search.members.size());
        if (GetBuild(search.game) != GetBuild(own.game)) // he would wait for them in vain
        {
            continue;
        }
        // Pools of teams count teams, by the leader's army.
        const size_t counted =
            MatchType::IsForArrangedTeams(search.game.MatchTypeID) ? 1 : search.members.size();
        for (const Search::Member& member : std::span(search.members).first(counted))
        {
            // A search that already has a match adds 0 but still creates the entry, so its pool is
            // listed even when nobody waits in it.
            counts[{search.game.MatchTypeID, member.wantedRace}] += search.match == 0;
        }
    }
    for (const auto& [key, count] : counts)
    {
        Quazal::AutoMatchStats& pool = pools.emplace_back();
        std::tie(pool.matchType, pool.race) = key;
        pool.count = count;
        const auto usual = mUsualWaits.find(pool.matchType);
        pool.EstimatedWait = usual == mUsualWaits.end() ? UnknownWait : uint32_t(usual->second / 1000);
    }
}

void Automatcher::UpdateStatus(Session& session, Id id, Id, uint32_t hasSucceeded, Id& match,
                               uint32_t& waiting, uint32_t& matched, Pools& pools, bool& isKnown)
{
    // A failure reported by one member ends the search for the whole party. Poll then answers that
    // it isn't known; after a success it is an ordinary poll.
    if (!hasSucceeded && FindSearchOf(session.id) == id)
    {
        End(id, 0);
    }
    Poll(session, id, match, waiting, matched, pools, isKnown);
}

void Automatcher::Stop(Session& session, Id id)
{
    if (FindSearchOf(session.id) == id)
    {
        End(id, session.id);
    }
}

void Automatcher::End(Id id, Id knowing)
{
    const auto ended = mSearches.find(id);
    if (ended == mSearches.end())
    {
        return;
    }
    // The match goes first, while this search is still listed, so its members are told to leave
    // the lobby before they hear that the search has stopped. Dissolve erases no search, so the
    // iterator stays good.
    if (ended->second.match != 0)
    {
        Dissolve(ended->second.match);
    }
    for (const Search::Member& member : ended->second.members)
    {
        mSearchOf.erase(member.id);
        if (member.id != knowing)
        {
            mShared.sessions.Notify(member.id, {knowing, SearchStopped, 0, id});
        }
    }
    mSearches.erase(ended);
}

void Automatcher::Dissolve(Id match)
{
    mMatches.Close(match);
    for (auto& [id, search] : mSearches)
    {
        if (search.match != match)
        {
            continue;
        }
        // The search keeps its id and `since`, and so its place by age.
        search.match = 0;
        // Only the host's search must rest, because its next match could have the same id. If 12
        // hosted and 15 joined, 15 can be paired again at once.
        search.restsUntil = id == match ? Now() + LeavingMs : 0;
        for (const Search::Member& member : search.members)
        {
            mShared.sessions.Notify(member.id, {0, TellToLeave, 0, match});
        }
    }
}

void Automatcher::Update()
{
    // End erases from mSearches, so the ids are gathered before any search is ended.
    Ids silent;
    for (auto& [id, search] : mSearches)
    {
        // A host who has left his own lobby has failed too.
        if (Now() - search.lastPoll > PollPatienceMs || Now() >= search.endsAt ||
            (search.match == id && !mMatches.Find(id)))
        {
            silent.push_back(id);
        }
    }
    for (const Id id : silent)
    {
        End(id, 0);
    }
    GiveUpStuckMatches();

    std::map<std::pair<uint32_t, decltype(GetBuild({}))>, Ids> pools;
    for (const auto& [id, search] : mSearches)
    {
        // A search with an end set has lost its party and must not be paired again.
        if (search.match == 0 && Now() >= search.restsUntil && search.endsAt == INT64_MAX)
        {
            pools[{search.game.MatchTypeID, GetBuild(search.game)}].push_back(id);
        }
    }
    for (auto& [key, ids] : pools)
    {
        // The ids come in by age, and a stable sort keeps that order among equals. If the leader
        // of 7 has one failure and those of 8 and 9 none, the order becomes 8, 9, 7.
        std::ranges::stable_sort(ids, {}, [&](Id id) { return mFailures[mSearches.at(id).members[0].id]; });
        std::vector<Group> groups;
        // groups[i] must belong to ids[i]: Arrange finds the search of a seat by that index.
        for (const Id id : ids)
        {
            Search& search = mSearches.at(id);
            search.group.maps = FindWantedMaps(search.game); // the operator may have changed them
            groups.push_back(search.group);
        }
        for (const Pairing& pairing : FindPairings(groups, MatchType::GetPlayersOnSide(key.first)))
        {
            Arrange(pairing, ids);
        }
    }
}

/// Who goes on polling but doesn't open the lobby, or doesn't come to it, would hold the others up for ever.
void Automatcher::GiveUpStuckMatches()
{
    std::vector<const Matches::Match*> stuck;
    for (auto& [id, search] : mSearches)
    {
        // Only the host's search, whose id is the match's, keeps the count of arrivals, so each
        // match is looked at once.
        const Matches::Match* match = search.match == id ? mMatches.Find(id) : nullptr;
        if (!match)
        {
            continue;
        }
        // Only a new highest number restarts the patience. Somebody who leaves and comes back
        // gains the others no time.
        if (const size_t arrived = match->isReachable ? match->participants.size() : 0;
            arrived > search.arrived)
        {
            search.arrived = arrived, search.lastArrival = Now();
        }
        if (Now() - search.lastArrival > ArrivalPatienceMs)
        {
            stuck.push_back(match);
        }
    }
    for (const Matches::Match* match : stuck)
    {
        GiveUp(*match);
    }
}

void Automatcher::GiveUp(const Matches::Match& stuck)
{
    Ids absent;
    for (const Results::Player& player : stuck.admitted)
    {
        const bool isHost = player.id == stuck.game.Host;
        // If the lobby never opened, the host is to blame; if it did, those who aren't in it.
        if (stuck.isReachable ? !Contains(stuck.participants, player.id) : isHost)
        {
            absent.push_back(player.id);
        }
    }
    if (!absent.empty())
    {
        for (const Id player : absent)
        {
            // The first of these closes the match, so `stuck` isn't read any more. A second
            // absentee of the same party has no search by then, which End ignores.
            End(FindSearchOf(player), 0);
        }
        return;
    }
    // One of them never went on to the host, and nobody can tell who. So all wait behind those who have had
    // fewer such matches, and he soon behind everybody.
    const std::vector<Results::Player> players = stuck.admitted;
    // The players were copied above because `stuck` is part of the match that is closed here.
    Dissolve(stuck.game.ID);
    for (const Results::Player& player : players)
    {
        ++mFailures[player.id];
        // Dissolve let the guests go on at once; here they rest as long as the host.
        mSearches.at(FindSearchOf(player.id)).restsUntil = Now() + LeavingMs;
    }
}

void Automatcher::Arrange(const Pairing& pairing, const Ids& searches)
{
    // The first seat hosts, and his search lends its id to the match.
    const Id match = searches[pairing.seats.front().group];
    const Search& hosting = mSearches.at(match);
    const uint32_t type = hosting.game.MatchTypeID;

    std::vector<Results::Player> players;
    for (const Pairing::Seat& seat : pairing.seats)
    {
        const Search& search = mSearches.at(searches[seat.group]);
        const Id team = MatchType::IsForArrangedTeams(type)
                            ? mRatings.GetTeamId(mParties.GetMembers(search.members[0].id))
                            : 0;
        for (const Search::Member& member : search.members)
        {
            // Seats are in order and leaders come first in their searches, so players.front() is
            // the host. The loop below relies on it.
            players.push_back({member.id, team});
        }
    }
    mMatches.Open(match, hosting.game, players);

    Strings allowed;
    const std::vector<const Quazal::AutoMatchMap*> maps = GetMaps(type);
    for (size_t i = 0; i < maps.size(); ++i)
    {
        // The shift comes before the AND: 5 allows the maps 0 and 2.
        if (pairing.maps >> i & 1)
        {
            allowed.push_back(maps[i]->MapName);
        }
    }
    // The pairing must leave at least one map, or this would divide by zero.
    const String& map = allowed[Crt::RandStrong() % allowed.size()];

    for (const Pairing::Seat& seat : pairing.seats)
    {
        Search& search = mSearches.at(searches[seat.group]);
        // From here on the search counts as matched, and Update passes it over when it pairs.
        search.match = match;
        search.arrived = 0, search.lastArrival = Now();
        CountWait(search);
        for (Search::Member& member : search.members)
        {
            // `wantedRace` stays as it was, so after a dissolved match the player can be put on
            // the other side.
            member.race = member.wantedRace == AnyRace ? seat.side : member.wantedRace;
            if (member.id == players.front().id)
            {
                mShared.sessions.Notify(member.id, {member.id, TellToHost, match, member.race, map});
            }
            else
            {
                // There is no host or address to give yet. OnLaunched sends the same notice again
                // with both.
                mShared.sessions.Notify(member.id, {0, TellToJoin, 0, member.race});
            }
        }
    }
}

/// A moving average, which follows the time of day within some matches.
void Automatcher::CountWait(const Search& search)
{
    constexpr int64_t memory = 4; // searches
    const int64_t wait = Now() - search.since;
    // The first wait of a type becomes the average itself. Later, 40 s and a new wait of 60 s give
    // 45 s. A search that was sent back counts from its first beginning.
    int64_t& usual = mUsualWaits.try_emplace(search.game.MatchTypeID, wait).first->second;
    usual += (wait - usual) / memory;
}

/// Players leave their party as their match starts, and may be quicker to say so than its host.
void Automatcher::OnPartyChanged(Id leader)
{
    constexpr int64_t hostPatienceMs = 10'000;
    const Id id = FindSearchOf(leader);
    // A full lobby means that the match is probably starting. The search then gets ten seconds, in
    // which OnStarted may remove it, before Update ends it; otherwise it ends at once.
    const Matches::Match* match = id != 0 ? mMatches.Find(mSearches.at(id).match) : nullptr;
    if (match && match->participants.size() == match->admitted.size())
    {
        mSearches.at(id).endsAt = Now() + hostPatienceMs;
    }
    else
    {
        End(id, leader);
    }
}

void Automatcher::OnLaunched(Id match, const Quazal::StationURL& url)
{
    // The host is known by the id in his address, and needs no call to join himself.
    const Id host = url.GetPrincipalId();
    for (const auto& [id, search] : mSearches)
    {
        for (const Search::Member& member : search.members)
        {
            if (search.match == match && member.id != host)
            {
                mShared.sessions.Notify(member.id, {host, TellToJoin, match, member.race, url.GetText()});
            }
        }
    }
}

void Automatcher::OnStarted(Id match)
{
    // The match must still be listed when this is called. A start clears the failures, so only
    // those in a row count.
    for (const Results::Player& player : mMatches.Find(match)->admitted)
    {
        mFailures.erase(player.id);
    }
    // This has to come before the searches are erased, because it looks each of them up. Unlike
    // End, it tells nobody and leaves the match open.
    std::erase_if(mSearchOf, [&](const auto& entry) { return mSearches.at(entry.second).match == match; });
    std::erase_if(mSearches, [&](const auto& entry) { return entry.second.match == match; });
}

}
