/*
 * Hosts, joins and lists matches, online and on the local network. Step drives it: it updates the
 * listing of the hosted match, drops LAN games that have expired and gives each session event to
 * the On overload for its type, which passes it to the lobby, the messages, the LAN list or the
 * running joins. All ways of hosting meet in StartHost. mListing holds the state of the match in
 * the online list, shared by Step, StartHost, OnMatchVisibilityChanged and UpdateListing. Friends
 * learn of a match by an encoded whisper, which OnHostNotificationMessage reads at their end.
 */
#include "net/features/lobby/AdvertisementInternal.h"

#include <algorithm>

#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "net/core/Clock.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/core/Text.h"
#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/features/MessageInternal.h"
#include "net/features/Queries.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/lobby/HostAsync.h"
#include "net/features/lobby/JoinAsync.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/Requests.h"

namespace Net
{

AdvertisementInternal& AdvertisementInternal::Get()
{
    return GetImplementation<AdvertisementInternal>(NetworkManager::Get()->GetAdvertisementInterface());
}

namespace
{
constexpr char16_t HostNoticeSubject[] = u"AdS:D";
constexpr size_t HostNoticeCapacity = 4096; // of its text with a zero behind it, and of its bytes

MatchInfo DescribeGame(AdvertisementInfo::Service service, const std::u16string& name, uint8_t matchType,
                       const std::u16string& mapName, uint32_t maxPlayers, const std::string& settings,
                       const std::u16string* password)
{
    MatchInfo match;
    match.service = service;
    match.name = name;
    match.matchType = matchType;
    match.mapName = mapName;
    match.maxPlayers = maxPlayers;
    match.settings = settings;
    // The pointer decides, not the text: an empty password still marks the match as having one.
    match.hasPassword = password != nullptr;
    match.password = password ? *password : std::u16string();
    return match;
}
}

AdvertisementInternal::AdvertisementInternal(AdvertisementService& service, AccountInterface& account,
                                             ChatInternal& chat, Datastore& datastore)
    : AsyncJob("AdvertisementInternal"), mService(service), mAccount(account), mChat(chat),
      mOnlineGames([this](AdvertisementInfo& game) { Complete(game); },
                   [this](Cache::Batch batch) {
                       return mService.Create_FindAdvertisementsAsync(mOnlineGames, std::move(batch));
                   }),
      mPings(datastore,
             [this](Cache::Batch batch) { return mService.CreateGetPingAsync(mPings, std::move(batch)); })
{}

bool AdvertisementInternal::Step()
{
    if (mLobby->IsConnected())
    {
        UpdateListing();
    }
    // Forgetting the listing here also forgets that friends were told, so the next match can be
    // announced again.
    if (mLobby->IsIdle())
    {
        mListing = {};
    }
    // The list is announced once for every game that goes, each time with what is left.
    while (mLanGames.ExpireOne())
    {
        AnnounceLanList();
    }
    // Empties the queue in one step. The visit picks the overload by type, so a new kind of
    // SessionEvent needs an On of its own.
    while (const std::optional<SessionEvent> event = mLobby->GetSession().GetEvent())
    {
        std::visit([this](const auto& told) { On(told); }, *event);
    }
    return true;
}

// What the session tells

void AdvertisementInternal::On(const NewPeerAcceptedEventEx& event)
{
    dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_NEWPEER");
    mLobby->OnPeerAdded(event);
}

void AdvertisementInternal::On(const PeerDisconnectionEvent& event)
{
    dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_DESTROYPEER");
    mLobby->OnPeerRemoved(StationId(event.peer.id), event.reason);
}

void AdvertisementInternal::On(const GameDataReceivedEvent& event)
{
    MessageInternal::Get().Deliver(event);
}

void AdvertisementInternal::On(const PeerHostMigrationEvent& event)
{
    dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_HOSTMIGRATION");
    mLobby->OnHostMigration(event);
}

void AdvertisementInternal::On(const SessionFoundEvent& event)
{
    const MatchInfo* own = mLobby->GetDescription();
    // The search also finds the match this program is in, which is told by its session id and kept
    // out. Add decides whether the list has changed enough to be announced.
    if (!(own && own->matchId == event.sessionId) && mLanGames.Add(event))
    {
        AnnounceLanList();
    }
}

void AdvertisementInternal::On(const ConnectionEvent& event)
{
    for (AsyncJob* job : FindRequests(JoinAsync::Name))
    {
        // The cast relies on the name, so no other kind of job may be started under
        // JoinAsync::Name.
        static_cast<JoinAsync*>(job)->SetJoinOperationInfo(event.result);
    }
}

// Lists

void AdvertisementInternal::Complete(AdvertisementInfo& game)
{
    mLobby->FillPings(game);
    // Counts the seats that people can take and overwrites the number that came with the game:
    // eight slots with two Closed and one Computer give 5.
    game.maxPlayers = uint32_t(std::ranges::count_if(game.slots, [](const SlotInfo& slot) {
        return slot.type != SlotInfo::Type::Closed && slot.type != SlotInfo::Type::Computer;
    }));
}

std::vector<AdvertisementInfo> AdvertisementInternal::BuildLanList()
{
    std::vector<AdvertisementInfo> games = mLanGames.GetGames();
    for (AdvertisementInfo& game : games)
    {
        Complete(game);
    }
    return games;
}

void AdvertisementInternal::AnnounceLanList()
{
    DispatchEvent(GetAdvertisementsEvent(GetAdvertisementsEvent::List::LocalNetwork, BuildLanList()));
}

bool AdvertisementInternal::GetAdvertisements(Source source, std::vector<AdvertisementInfo>& games)
{
    if (source == Source::LocalNetwork)
    {
        games = BuildLanList();
    }
    else if (source == Source::Online)
    {
        // Without a profile the caller's list is left untouched.
        if (!mAccount.HasSelectedProfile(LocalController))
        {
            return false;
        }
        games = mOnlineGames.GetPublicList(mOnlineGames.Lookup());
        RequestPlayerPings(games);
    }
    return true;
}

/// A few at a time, since each is a probe over the Internet.
void AdvertisementInternal::RequestPlayerPings(const std::vector<AdvertisementInfo>& games)
{
    constexpr int EnoughAtOnce = 5;
    // A new round waits until the lobby is idle and the earlier probes have left the queue,
    // however often the list is asked for.
    if (!mLobby->IsIdle() || mPings.HasQueued())
    {
        return;
    }
    int started = 0;
    // The limit is tested between games, so the last one is still finished: with 4 started, a game
    // of eight slots can bring the count to 12.
    for (auto game = games.begin(); game != games.end() && started < EnoughAtOnce; ++game)
    {
        for (const SlotInfo& slot : game->slots)
        {
            // Adds 1 for a lookup that is queued and 0 otherwise. The order matters, since Lookup
            // may only be reached for a taken slot that is not the local user's.
            started +=
                slot.user != UserId::None && !IsLocalUserID(slot.user) && mPings.Lookup(slot.user).isQueued;
        }
    }
}

bool AdvertisementInternal::FindAdvertisement(uint64_t matchId, AdvertisementInfo& game)
{
    // Online comes first and wins if both lists have the id. A source that fails leaves its fresh
    // list empty, so its result need not be checked.
    for (const Source source : {Source::Online, Source::LocalNetwork})
    {
        std::vector<AdvertisementInfo> games;
        GetAdvertisements(source, games);
        if (const auto found = std::ranges::find(games, matchId, &AdvertisementInfo::matchId);
            found != games.end())
        {
            game = std::move(*found);
            return true;
        }
    }
    return false;
}

bool AdvertisementInternal::RefreshAdvertisements()
{
    if (!mAccount.HasSelectedProfile(LocalController))
    {
        return false;
    }
    mOnlineGames.QueueRefresh();
    return true;
}

void AdvertisementInternal::RequestAdvertisement(uint64_t matchId)
{
    mService.WatchMatch(matchId);
    mOnlineGames.Lookup();
}

// Hosting and joining

int AdvertisementInternal::JoinWithPassword(const AdvertisementInfo& game, const std::u16string& password)
{
    return StartRequest(std::make_unique<JoinAsync>(mService, mAccount, *mLobby, game, password));
}

void AdvertisementInternal::Host(AdvertisementInfo::Service service, const std::u16string& name,
                                 uint8_t matchType, const std::u16string& mapName, uint32_t maxPlayers,
                                 const std::string& settings)
{
    StartHost(DescribeGame(service, name, matchType, mapName, maxPlayers, settings, nullptr));
}

void AdvertisementInternal::HostWithPassword(AdvertisementInfo::Service service, const std::u16string& name,
                                             uint8_t matchType, const std::u16string& mapName,
                                             uint32_t maxPlayers, const std::string& settings,
                                             const std::u16string& password)
{
    StartHost(DescribeGame(service, name, matchType, mapName, maxPlayers, settings, &password));
}

void AdvertisementInternal::HostAutomatchGame(uint64_t matchId, uint8_t matchType,
                                              const std::u16string& mapName, uint32_t maxPlayers,
                                              const std::string& settings, const std::u16string& password)
{
    MatchInfo match = DescribeGame(AdvertisementInfo::Service::Online, u"AUTOMATCH", matchType, mapName,
                                   maxPlayers, settings, &password);
    // An automatch comes with its id already given. The flag below keeps it from being updated by
    // UpdateListing and from being announced to friends.
    match.matchId = matchId;
    match.isAutomatch = true;
    StartHost(std::move(match));
}

void AdvertisementInternal::HostQuickMatchGame(uint8_t matchType, const std::u16string& mapName,
                                               const std::u16string& password, const std::string& settings)
{
    // This way isAutomatch is not set, in contrast to HostAutomatchGame.
    constexpr uint32_t Seats = 8;
    HostWithPassword(AdvertisementInfo::Service::Online, u"QUICKMATCH", matchType, mapName, Seats, settings,
                     password);
}

void AdvertisementInternal::StartHost(MatchInfo match)
{
    UserInfo user;
    mAccount.GetLocalUser(LocalController, user);
    match.host = user.id;
    match.modInfo = mVersion;
    if (!mLobby->IsConnected()) // otherwise the game that runs goes on
    {
        mListing = {};
        // Without this OnMatchVisibilityChanged would not tell the friends.
        mListing.isOwn = true;
    }
    StartRequest(std::make_unique<HostAsync>(mService, *this, *mLobby, std::move(match)));
}

void AdvertisementInternal::OnNATFailureNotification(const std::vector<NamedUserID>& unreachable,
                                                     const NamedUserID& user)
{
    if (unreachable.empty())
    {
        dbTimeStampedTracefAux("OnNATFailureNotification - empty bad users list, suppressing event");
        return;
    }
    DispatchEvent(NATFailureEvent(user, unreachable));
}

// The hosted game in the lists

bool AdvertisementInternal::UpdateAdvertisementInfo(Session& session, const AdvertisementInfo& game)
{
    if (session.GetState() != Session::State::Connected)
    {
        return false;
    }
    ByteBuffer bytes;
    if (!game.Write(bytes))
    {
        dbTimeStampedTracefAux("AdvertisementInternal::UpdateAdvertisementInfo - read stream failure");
        return false;
    }
    // Only a LAN game is published through the session. For an online one, true merely says that
    // the session is connected and the game could be written.
    if (game.service == AdvertisementInfo::Service::LocalNetwork)
    {
        session.SetSessionData(bytes.GetBytes());
    }
    return true;
}

void AdvertisementInternal::UpdateListing()
{
    const MatchInfo* match = mLobby->GetDescription();
    const int64_t now = GetSteadySeconds();
    // An update goes out only for a match hosted here that has an id, belongs in the list and has
    // changed: with the listing at change 3, a match at 4 is sent and one at 3 is not. The clock
    // counts whole seconds, so there is at most one update in each, and none while another is
    // running.
    if (!match || AdvertisementService::IsUnlisted(*match) || match->matchId == AdvertisementInfo::NoMatch ||
        match->isAutomatch || !mLobby->IsHost() || mListing.changeNumber >= match->changeNumber ||
        !(mListing.isDirty || mListing.isVisible) || now == mLastListingUpdate ||
        IsRequestRunning(AdvertisementService::UpdateJobName))
    {
        return;
    }
    StartRequest(mService.CreateUpdateAdvertisementAsync(*match));
    mLastListingUpdate = now;
    // From here on only a visible listing is sent again, until something sets the flag anew. The
    // change number is not raised here, so a visible one is repeated until that number has caught
    // up.
    mListing.isDirty = false;
}

bool AdvertisementInternal::IsAdvertised() const
{
    return mLobby->IsHost() && mListing.isVisible;
}

void AdvertisementInternal::OnMatchVisibilityChanged(bool visible)
{
    // May only be called while the lobby has a description.
    const MatchInfo& match = *mLobby->GetDescription();
    // The exchange stands last so that the flag is set only when the notice is really due; a match
    // that is hidden and shown again is not announced twice.
    if (visible && mListing.isOwn && !match.isAutomatch && !std::exchange(mListing.areFriendsTold, true))
    {
        SendHostNotification(match);
    }
    // Has to come before isHidden is overwritten. The first report of being hidden sets isDirty, a
    // second one in a row adds nothing, and a flag already set survives.
    mListing.isDirty |= !visible && !mListing.isHidden;
    mListing.isVisible = visible;
    mListing.isHidden = !visible;
}

// Notices between friends: a message kind of 0 and the advertisement, as Base64 in a whisper.

void AdvertisementInternal::SendHostNotification(const AdvertisementInfo& game)
{
    ByteBuffer bytes;
    bytes.WriteU32(0);
    const std::string text = game.Write(bytes) ? Base64Encode(bytes.GetBytes()) : std::string();
    // Base64 makes 4 characters of 3 bytes: 3000 bytes give 4000 and pass, while 3072 give 4096
    // and are not sent, as the zero would no longer fit.
    if (!text.empty() && text.size() < HostNoticeCapacity)
    {
        mChat.StartEncodedWhispers(GetOnlineFriendIDs(), HostNoticeSubject, Fault::ToWide(text));
    }
}

bool AdvertisementInternal::OnHostNotificationMessage(UserId sender, const std::u16string& extra,
                                                      const std::u16string& text)
{
    // False leaves the whisper to others. A notice that turns out corrupt below still returns
    // true, because it was meant for this method.
    if (Crt::WcsICmp(extra, HostNoticeSubject) != 0)
    {
        return false;
    }
    ByteVector bytes;
    Base64Decode(Fault::ToNarrow(text), bytes, HostNoticeCapacity);
    ByteReader reader(bytes);
    uint32_t kind = 0;
    AdvertisementInfo game;
    // This is also where a text that did not decode ends up, as too few bytes are left to read.
    if (!reader.ReadU32(kind) || !game.Read(reader))
    {
        dbTimeStampedTracefAux("AdvertisementInternal - corrupt host notice of %s rejected",
                               FormatID(sender));
        return true;
    }
    // Done before the event, so that a listener who looks for the match can already meet it in the
    // online list.
    mOnlineGames.UpdateAdvertisement(game);
    // The host is taken to be whoever sent the whisper, whatever the notice itself says.
    NamedUserID host{sender, {}};
    mAccount.GetUserName(sender, host.name);
    DispatchEvent(HostNotificationEvent(host, game));
    return true;
}

}
