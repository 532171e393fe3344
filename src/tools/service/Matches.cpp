#include "tools/service/Matches.h"

#include <algorithm>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Sockets.h"
#include "kits/link/MatchType.h"
#include "tools/service/Seats.h"
#include "tools/service/base/Addresses.h"

namespace Ostra
{

using Quazal::MatchMakingClient;

namespace
{
constexpr size_t MaxGameSize = 32 << 10, MaxSeats = 64, MaxUrls = 8, MaxUrlSize = 255, MaxRowsAtOnce = 50;

Quazal::MatchAdvertisement Advertise(const Quazal::OstraMatchGame& game)
{
    Quazal::MatchAdvertisement row;
    row.GatheringID = game.ID;
    row.AdvertisedID = game.Host;
    row.Name = game.Description;
    row.AdvertisedCount = game.SlotCount;
    row.MatchFlag = game.Password != u"";
    row.modName = game.modName;
    row.modVersion = game.modVersion;
    row.modDllFile = game.modDllFile;
    row.dataCRC = game.dataCRC;
    row.appBinaryCRC = game.appBinaryCRC;
    row.modDllCRC = game.modDllCRC;
    row.SlotsText = game.SlotsText;
    row.MatchText = game.MatchText;
    row.isDevMode = game.isDevMode;
    return row;
}

Quazal::StationURL StampUrl(Quazal::StationURL url, const Session& session)
{
    Require(url.GetText().GetText().size() <= MaxUrlSize && url.GetPort() != 0, Result::InvalidArgument);
    url.SetPrincipalId(session.id);
    return url;
}

/// Every player who looks at the list of matches probes these addresses.
bool PointsAtAStranger(const Quazal::StationURL& url, const Session& session)
{
    sock::Address address;
    return sock::ParseAddress(Fault::ToNarrow(url.GetAddress()), address) &&
           !MayBeReachedAt(session.ip, address.ip);
}
}

Matches::Matches(Shared& shared, Results& results) : mShared(shared), mResults(results)
{
    CallTable& calls = shared.calls;
    calls.Serve<Methods::CreateMatch>(this, &Matches::Create);
    calls.Serve<Methods::UpdateGathering>(this, &Matches::Update);
    calls.Serve<Methods::SetGatheringState>(this, &Matches::SetState);
    calls.Serve<Methods::RegisterLocalURLs>(this, &Matches::RegisterUrls);
    calls.Serve<Methods::UpdateSessionURL>(this, &Matches::UpdateSessionUrl);
    calls.Serve<Methods::LaunchSession>(this, &Matches::Launch);
    calls.Serve<Methods::QueryMatch>(this, &Matches::Query);
    calls.Serve<Methods::JoinMatch>(this, &Matches::Join);
    calls.Serve<Methods::LeaveMatch>(this, &Matches::Leave);
    calls.Serve<Methods::QueryPrincipalsURLs>(this, &Matches::QueryUrls);
    calls.Serve<Methods::RequestProbes>(this, &Matches::RequestProbes);
    calls.Serve<Methods::ReportPings>(this, &Matches::ReportPings);
    shared.sessions.OnLogOut([this](const User& user) { OnLogOut(user); });
    results.onReported = [this](Id player, Id match) { Leave(*mShared.sessions.Find(player), match, 0, {}); };
    results.isInMatch = std::bind_front(&Matches::IsIn, this);
}

const Matches::Match* Matches::Find(Id id) const
{
    const auto found = mMatches.find(id);
    return found == mMatches.end() ? nullptr : &found->second;
}

Matches::Match& Matches::Get(Id id)
{
    Require(mMatches.contains(id), Result::InvalidGID);
    return mMatches[id];
}

Matches::Match& Matches::GetOwn(const Session& session, Id id)
{
    Match& match = Get(id);
    Require(match.game.Owner == session.id, Result::AccessDenied);
    return match;
}

bool Matches::IsListed(const Match& match, Id viewer) const
{
    return match.game.State == MatchMakingClient::NotStarted && match.isReachable && match.admitted.empty() &&
           (!match.isHidden || isInvited(viewer, match.game.ID));
}

uint32_t Matches::CountListed() const
{
    return uint32_t(
        std::ranges::count_if(mMatches, [this](const auto& entry) { return IsListed(entry.second); }));
}

Quazal::OstraMatchGame Matches::TakeGame(const Quazal::GatheringHolder& holder)
{
    const auto* sent = dynamic_cast<const Quazal::OstraMatchGame*>(holder.Get());
    Require(sent != nullptr, Result::InvalidArgument);
    OnlineKit::Message bytes;
    sent->Write(bytes);
    Require(bytes.GetBytes().size() <= MaxGameSize && sent->MaxParticipants <= MaxSeats,
            Result::InvalidArgument);
    Quazal::OstraMatchGame game = *sent;
    game.State = MatchMakingClient::NotStarted;
    return game;
}

bool Matches::IsIn(Id player, Id match) const
{
    const auto place = mMatchOf.find(player);
    return place != mMatchOf.end() && place->second == match;
}

void Matches::Enter(Match& match, const Session& session)
{
    match.participants.push_back(session.id);
    match.game.Owner = match.game.Host = match.participants.front();
    mMatchOf[session.id] = match.game.ID;
}

void Matches::Remove(const User& user, const Ids& unreachable)
{
    const auto place = mMatchOf.extract(user.id);
    if (!place)
    {
        return;
    }
    Match& match = mMatches.at(place.mapped());
    std::erase(match.participants, user.id);
    std::erase(match.begun, user.id);
    if (match.participants.empty())
    {
        return Close(place.mapped());
    }
    if (match.game.Owner == user.id)
    {
        const auto heir = std::ranges::find_first_of(match.seated, match.participants);
        MakeHost(match, heir == match.seated.end() ? match.participants.front() : *heir);
        match.isHostAssumed = true;
    }

    Quazal::NotificationEvent event{user.id, MatchNotice + 6, match.game.ID, 0};
    std::u16string text = user.name;
    for (const Id other : match.participants)
    {
        const Session* session = mShared.sessions.Find(other);
        if (!Contains(unreachable, other))
        {
            continue;
        }
        ++event.parameter2;
        text += Fault::ToWide(Fault::Format(" %u %S", other, session->name));
    }
    event.text = text;
    for (const Id other : match.participants)
    {
        mShared.sessions.Notify(other, event);
    }
}

/// A host who has lost his line may still host the lobby. Another player must not seat his friends there.
void Matches::OnLogOut(const User& user)
{
    if (const auto place = mMatchOf.find(user.id); place != mMatchOf.end())
    {
        Match& match = mMatches.at(place->second);
        match.areSeatsFinal |= match.game.Owner == user.id;
    }
    Remove(user);
}

void Matches::MakeHost(Match& match, Id player)
{
    const auto place = std::ranges::find(match.participants, player);
    std::rotate(match.participants.begin(), place, place + 1);
    match.game.Owner = match.game.Host = player;
}

void Matches::Open(Id id, const Quazal::OstraMatchGame& game, std::vector<Results::Player> admitted)
{
    const Session& host = *mShared.sessions.Find(admitted.front().id);
    Remove(host);
    Match& match = mMatches[id] = {game, {}, false, std::move(admitted)};
    match.game.ID = id;
    match.game.MaxParticipants = uint16_t(match.admitted.size());
    Enter(match, host);
}

void Matches::Close(Id id)
{
    if (const auto match = mMatches.extract(id))
    {
        for (const Id participant : match.mapped().participants)
        {
            mMatchOf.erase(participant);
        }
    }
}

// Hosting ---------------------------------------------------------------------------------------------------

void Matches::Create(Session& session, const Quazal::GatheringHolder& sent, const String&,
                     const Quazal::GatheringHolder&, const String& password, Id& id)
{
    Quazal::OstraMatchGame game = TakeGame(sent);
    Require(password.GetText().size() <= 256, Result::InvalidArgument);
    game.Password = password;
    game.ID = id = ++mShared.lastGathering;
    Remove(session);
    Enter(mMatches[id] = {game, {}}, session);
}

void Matches::Update(Session& session, const Quazal::GatheringHolder& sent)
{
    Quazal::OstraMatchGame game = TakeGame(sent);
    const Ids seated = ReadSeats(game.SlotsText);
    Require(seated.size() <= MaxSeats, Result::InvalidArgument);
    Match& match = Get(game.ID);
    Require(match.admitted.empty(), Result::AccessDenied);
    // The players' programs agree on the next host by themselves. Only he describes the match.
    if (match.isHostAssumed && IsIn(session.id, game.ID) && Contains(match.seated, session.id))
    {
        MakeHost(match, session.id);
    }
    Require(match.game.Owner == session.id, Result::AccessDenied);
    match.isHostAssumed = false;
    game.Owner = game.Host = session.id;
    game.State = match.game.State;
    match.game = game;
    match.isHidden = game.SlotsText == u"";
    if (!seated.empty() && !match.areSeatsFinal)
    {
        std::erase_if(match.seated, [&](Id player) { return !Contains(seated, player); });
        std::ranges::copy_if(seated, std::back_inserter(match.seated),
                             [&](Id player) { return !Contains(match.seated, player); });
    }
}

void Matches::SetState(Session& session, Id id, uint32_t state)
{
    Match& match = Get(id);
    Require(Contains(match.participants, session.id), Result::AccessDenied);
    Require(state == MatchMakingClient::NotStarted || state == MatchMakingClient::Started,
            Result::InvalidArgument);
    const bool hasStarted = match.game.State == MatchMakingClient::Started;
    // There is no way back: a second start would wipe out what has been reported.
    if (state == MatchMakingClient::NotStarted)
    {
        return Require(!hasStarted, Result::AccessDenied);
    }

    // Every program tells of the start, in any order. The host's word starts the match.
    if (hasStarted)
    {
        return mResults.OnBegun(id, session.id);
    }
    if (!Contains(match.begun, session.id))
    {
        match.begun.push_back(session.id);
    }
    if (match.game.Owner == session.id)
    {
        Start(match);
    }
}

void Matches::Start(Match& match)
{
    match.game.State = MatchMakingClient::Started;

    // Only the automatcher makes matches that count for its boards, whatever a host calls his, and only with
    // all whom it has matched.
    const bool isAutomatch = match.admitted.size() == match.participants.size();
    const bool isOpen = match.admitted.empty();
    const uint32_t type = match.game.MatchTypeID;
    std::vector<Results::Player> players;
    for (const Id id : match.participants)
    {
        if (isOpen && id != match.game.Host && !Contains(match.seated, id))
        {
            continue; // has only asked to join
        }
        const Id team = isAutomatch ? std::ranges::find(match.admitted, id, &Results::Player::id)->team : 0;
        players.push_back({id, team, mShared.sessions.Find(id)->account, Contains(match.begun, id)});
    }
    const bool isOtherKind = !MatchType::IsAutomatch(type) && type < 32;
    mResults.OnStart(match.game.ID, isAutomatch || isOtherKind ? type : uint32_t(MatchType::Basic),
                     std::move(players), isOpen);
    onStarted(match.game.ID);
}

void Matches::RegisterUrls(Session& session, Id, const std::vector<Quazal::StationURL>& urls)
{
    Require(urls.size() <= MaxUrls, Result::InvalidArgument);
    std::vector<Quazal::StationURL> stamped;
    for (const Quazal::StationURL& url : urls)
    {
        stamped.push_back(StampUrl(url, session));
    }
    std::erase_if(stamped, [&](const Quazal::StationURL& url) { return PointsAtAStranger(url, session); });
    session.urls = std::move(stamped);
}

void Matches::UpdateSessionUrl(Session& session, Id id)
{
    Match& match = GetOwn(session, id);
    Require(!session.urls.empty(), Result::InvalidArgument);
    match.isReachable = true;
}

void Matches::Launch(Session& session, Id id, Quazal::StationURL url)
{
    url = StampUrl(url, session);
    Require(!PointsAtAStranger(url, session), Result::AccessDenied);
    UpdateSessionUrl(session, id);
    onLaunched(id, url);
}

// Joining ---------------------------------------------------------------------------------------------------

/// The rows go round: a program that always asks on from its last one sees every match again and again.
void Matches::Query(Session& session, Id first, Ids& ids, Strings& maps,
                    std::vector<Quazal::MatchAdvertisement>& rows)
{
    for (const auto& [id, match] : mMatches)
    {
        if (IsListed(match, session.id))
        {
            ids.push_back(id);
        }
    }
    const size_t start = std::ranges::lower_bound(ids, first) - ids.begin();
    for (size_t i = 0; i < std::min(ids.size(), MaxRowsAtOnce); ++i)
    {
        const Quazal::OstraMatchGame& game = mMatches.at(ids[(start + i) % ids.size()]).game;
        rows.push_back(Advertise(game));
        rows.back().MapIndex = uint16_t(std::ranges::find(maps, game.MapName) - maps.begin());
        if (rows.back().MapIndex == maps.size())
        {
            maps.push_back(game.MapName);
        }
    }
}

void Matches::AddUrls(Id user, Strings& urls) const
{
    if (const Session* session = mShared.sessions.Find(user))
    {
        for (const Quazal::StationURL& url : session->urls)
        {
            urls.push_back(url.GetText());
        }
    }
}

void Matches::Join(Session& session, Id id, const String& password, Strings& urls)
{
    Match& match = Get(id);
    if (!Contains(match.participants, session.id))
    {
        const bool isAdmitted = std::ranges::count(match.admitted, session.id, &Results::Player::id) > 0;
        Require(isAdmitted || match.admitted.empty(), Result::AccessDenied);
        Require(isAdmitted || match.game.Password == u"" ||
                    AreSecretsEqual(Fault::ToNarrow(password.GetText()),
                                    Fault::ToNarrow(match.game.Password.GetText())),
                Result::InvalidPassword);
        Require(match.isReachable && match.game.State == MatchMakingClient::NotStarted, Result::AccessDenied);
        Remove(session);
        Enter(match, session);
    }
    // Whether a seat is free the host decides. Many may have asked who never go on to him: of those only the
    // last are told of.
    for (size_t i = 0; i < match.participants.size(); ++i)
    {
        const Id participant = match.participants[i];
        const bool isLate = i + MaxSeats > match.participants.size();
        if (participant != session.id && (i == 0 || isLate || Contains(match.seated, participant)))
        {
            AddUrls(participant, urls);
        }
    }
    AddUrls(session.id, urls);
}

/// The players read whom of them he could not reach: once, and not from one who has sat among them.
void Matches::Leave(Session& session, Id id, uint32_t, const Ids& unreachable)
{
    Require(unreachable.size() <= MaxQueries, Result::InvalidArgument);
    if (!IsIn(session.id, id))
    {
        return;
    }
    Match& match = mMatches.at(id);
    Ids missed;
    if (!unreachable.empty() && !Contains(match.seated, session.id) &&
        !Contains(match.stranded, session.account))
    {
        match.stranded.push_back(session.account);
        std::ranges::copy_if(match.participants, std::back_inserter(missed), [&](Id player) {
            return Contains(unreachable, player) &&
                   (player == match.game.Host || Contains(match.seated, player));
        });
    }
    Remove(session, missed);
}

void Matches::QueryUrls(Session&, const Ids& users, Strings& urls)
{
    Require(users.size() <= MaxQueries, Result::InvalidArgument);
    for (const Id user : users)
    {
        AddUrls(user, urls);
    }
}

/// Only ever towards the caller's own address, or the players' machines could be turned against a stranger.
void Matches::RequestProbes(Session& session, const Ids& users)
{
    Require(users.size() <= MaxQueries && !session.urls.empty(), Result::InvalidArgument);
    const Quazal::StationURL& url = session.urls.front();
    Require(url.GetAddress() == Fault::ToWide(sock::ToText(session.ip)), Result::AccessDenied);
    for (const Id user : std::set(users.begin(), users.end()))
    {
        mShared.sessions.RequestProbes(user, url);
    }
}

void Matches::ReportPings(Session& session, const Ids& users, const Numbers& pings)
{
    Require(users.size() == pings.size() && users.size() <= MaxQueries, Result::InvalidArgument);
    std::set<Id> told;
    for (size_t i = 0; i < users.size(); ++i)
    {
        if (told.insert(users[i]).second)
        {
            mShared.sessions.NotifyUnlessFlooded(users[i],
                                                 {session.id, MatchNotice + 7, pings[i], 0, session.name});
        }
    }
}

}
