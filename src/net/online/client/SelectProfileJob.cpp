#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/cache/GameCaches.h"
#include "net/cache/StatsCaches.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/ChatInternal.h"
#include "net/online/Requests.h"
#include "net/online/client/LoginJobs.h"

namespace Net
{

namespace
{

/// Every call has its own limit; this one is for a service that answers and yet never gives what is needed.
constexpr int64_t SelectionLimitSeconds = 120;

}

using Selection = QuazalSelectProfileAsync;

bool QuazalSelectProfileAsync::Step()
{
    RendezvousManager* session = RendezvousManager::Instance();
    if (const char* obstacle = FindObstacle(session))
    {
        return Fail(obstacle);
    }
    return (mCall && mCall->IsInProgress()) || (this->*mStage)(*session);
}

const char* QuazalSelectProfileAsync::FindObstacle(const RendezvousManager* session) const
{
    if (IsRequestRunning(Name, this))
    {
        return "%s - Select profile failure, previous call in progress";
    }
    if (IsRequestRunning(LoginAsync::Name))
    {
        return "%s - Select profile failure, login in progress";
    }
    if (IsRequestRunning(LogoutAsync::Name))
    {
        return "%s - Select profile failure, logout in progress";
    }
    if (!session)
    {
        return "QuazalSelectProfileAsync - Select profile failure, RV Manager was destroyed";
    }
    if (session->GetState() == RendezvousManager::STATE_UNINITIALIZED || session->HasFailed())
    {
        return "%s - Select profile failure, lost connection to server";
    }
    return GetSteadySeconds() - mStart > SelectionLimitSeconds ? "%s - Select profile failure, timed out"
                                                               : nullptr;
}

bool QuazalSelectProfileAsync::GoTo(Stage stage)
{
    mStage = stage;
    return true;
}

bool QuazalSelectProfileAsync::Fail(const char* format)
{
    dbTimeStampedTracefAux(format, Name);
    mObserver.OnSelectProfileRefused(mRequest);
    return false;
}

bool QuazalSelectProfileAsync::Start(RendezvousManager& session)
{
    // A connection that comes back has no session to take leave of, and joins its channels again.
    if (AccountInternal& account = AccountInternal::Get();
        !mRequest.isAutomatic && account.HasSelectedProfile(mRequest.controller))
    {
        LeaveAllChatChannels();
        UserInfo previous;
        account.GetLocalUser(mRequest.controller, previous);
        TellFriends(previous.id, RelationshipCode::FriendOffline);
        return GoTo(&Selection::WaitForFarewells);
    }
    if (session.IsChangingSession())
    {
        return true;
    }
    session.CreateSession(mRequest.name, mPasswordHash);
    return GoTo(&Selection::WaitForSession);
}

bool QuazalSelectProfileAsync::WaitForFarewells(RendezvousManager& session)
{
    if (AreFarewellsUnderWay() || session.IsChangingSession())
    {
        return true;
    }
    session.CreateSession(mRequest.name, mPasswordHash);
    return GoTo(&Selection::WaitForSession);
}

bool QuazalSelectProfileAsync::WaitForSession(RendezvousManager& session)
{
    if (session.GetState() == RendezvousManager::STATE_LOGGED_IN)
    {
        return GoTo(&Selection::LookUpUser);
    }
    if (session.GetState() != RendezvousManager::STATE_GUEST)
    {
        return true;
    }
    if (mWasLoggedInElsewhere)
    {
        return Fail("QuazalSelectProfileAsync - reverted to guest, in InProgress_SelectProfile state with "
                    "concurrent login failure..");
    }
    // The way from one profile to another leads over the guest.
    dbTimeStampedTracefAux(
        "QuazalSelectProfileAsync - reverted to guest, in InProgress_SelectProfile state with "
        "no concurrent login failure. Trying to re-establish login with proper account.");
    session.CreateSession(mRequest.name, mPasswordHash);
    return true;
}

bool QuazalSelectProfileAsync::LookUpUser(RendezvousManager&)
{
    const UserIDEntry& entry = FindCache<UserIDCache>()->FindByName(mRequest.name);
    if (!entry.IsValid())
    {
        return true;
    }
    dbTimeStampedTracefAux("QuazalSelectProfileAsync - Got UserID");
    mUser = entry.user.id;
    UserStatsCache& statistics = *FindCache<UserStatsCache>();
    statistics.QueueRefresh(mUser);
    statistics.FindStats(mUser, true).state = CacheEntry::State::Pending;
    return GoTo(&Selection::FetchPublicURL);
}

bool QuazalSelectProfileAsync::FetchPublicURL(RendezvousManager& session)
{
    Quazal::ConnectivityManager* connectivity = session.GetConnectivityManager();
    if (!connectivity)
    {
        return true;
    }
    connectivity->FetchPublicURL(mCall.emplace().Begin(Name));
    return GoTo(&Selection::RegisterURLs);
}

bool QuazalSelectProfileAsync::RegisterURLs(RendezvousManager& session)
{
    if (!mCall->HasSucceeded())
    {
        return Fail("%s - FetchPublicURL failed");
    }
    if (!session.PublishLocalURLs(*mCall, 0))
    {
        return Fail("%s - GetPublicURL failed");
    }
    return GoTo(&Selection::WaitForStatistics);
}

bool QuazalSelectProfileAsync::WaitForStatistics(RendezvousManager&)
{
    if (!mCall->HasSucceeded())
    {
        return Fail("%s - RegisterLocalURLs failed");
    }
    const UserStatsCache::Entry& entry = *FindCache<UserStatsCache>()->Find(mUser);
    if (entry.state == CacheEntry::State::Failed)
    {
        return Fail("QuazalSelectProfileAsync - Full Stats lookup failed");
    }
    if (!entry.IsValid() || entry.stats.kind != StatsKind::Full)
    {
        return true;
    }
    dbTimeStampedTracefAux("QuazalSelectProfileAsync - Got Full Stats");
    FindCache<AutomatchMapCache>()->QueueRefresh().state = CacheEntry::State::Pending;
    return GoTo(&Selection::WaitForMaps);
}

bool QuazalSelectProfileAsync::WaitForMaps(RendezvousManager& session)
{
    if (FindCache<AutomatchMapCache>()->Find()->state == CacheEntry::State::Pending)
    {
        return true;
    }
    dbTimeStampedTracefAux("QuazalSelectProfileAsync - Got Automatch maps");
    // Also when an earlier session has left a list: the friends of now are to hear of the arrival.
    FindCache<RelationshipCache>()->QueueRefresh(UserId(session.GetPrincipalId())).state =
        CacheEntry::State::Pending;
    return GoTo(&Selection::WaitForFriends);
}

bool QuazalSelectProfileAsync::WaitForFriends(RendezvousManager& session)
{
    const CacheEntry::State state =
        FindCache<RelationshipCache>()->Lookup(UserId(session.GetPrincipalId())).state;
    if (state == CacheEntry::State::Pending)
    {
        return true;
    }
    dbTimeStampedTracefAux("QuazalSelectProfileAsync - GetFriends result - CacheState = %d", int(state));
    session.GetAccountManagementClient()->SetStatusText(mCall->BeginNamed(),
                                                        Fault::ToWide(std::to_string(Relationship::Online)));
    return GoTo(&Selection::Finish);
}

bool QuazalSelectProfileAsync::Finish(RendezvousManager& session)
{
    const UserId user{session.GetPrincipalId()};
    if (user == UserId::None) // the line has gone since the session last looked
    {
        return Fail("%s - Select profile failure, lost connection to server");
    }
    mRequest.name = session.GetProfileName();
    mRequest.user = user;
    dbTimeStampedTracefAux("Profile %ws selected on controller#%u",
                           AccountInternal::Get().LookupUserName(mRequest.user), mRequest.controller);
    mObserver.OnSelectProfile(SelectProfileEvent(true, mRequest));
    TellFriends(mRequest.user, RelationshipCode::FriendOnline);
    ChatInternal::Get().RefreshChannels();
    return false;
}

}
