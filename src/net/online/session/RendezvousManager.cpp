#include "net/online/session/RendezvousManager.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/host/Options.h"
#include "net/cache/UserCaches.h"
#include "net/core/Clock.h"
#include "net/core/Lock.h"
#include "net/core/Machine.h"
#include "net/core/NetworkManager.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"
#include "net/online/session/QuazalAsyncJob.h"

namespace Net
{

namespace
{

constexpr uint32_t LoginTimeoutMs = 15'000;
constexpr uint32_t ProbeTimeoutMs = 5000, ProbeOverdueMs = 6000;

const Quazal::OstraMatchGame MatchGamePrototype;

/// Under the network lock.
RendezvousManager*& TheRendezvousManager()
{
    static RendezvousManager* instances[MaxMachines] = {};
    return instances[GetSelectedMachine()];
}

std::string GetGuestPassword()
{
    std::string password = OnlineKit::GuestPassword;
    Plat::Options::Get("guestpassword", password);
    return password;
}

bool IsGuest(const std::u16string& name)
{
    return Crt::WcsICmp(name, OnlineKit::GuestName) == 0;
}

}

/// One login or logout at the back-end.
class RendezvousManager::CredentialsChangeAsync : public AsyncJob, private QuazalAsyncJob
{
public:
    static constexpr char Name[] = "CredentialsChangeAsync";

    CredentialsChangeAsync(Change kind, std::u16string account, std::string password)
        : AsyncJob(Name), QuazalAsyncJob(Name), mKind(kind), mAccount(std::move(account)),
          mPassword(std::move(password))
    {}

    bool Step() override
    {
        RendezvousManager* manager = Instance();
        if (!manager)
        {
            dbTimeStampedTracefAux("CredentialsChangeAsync - Complete: rendezvous manager no longer exists.");
            return false;
        }
        if (!std::exchange(mIsStarted, true))
        {
            return Start(*manager);
        }
        if (mCall.IsInProgress())
        {
            return true;
        }
        const char* label =
            mKind == Change::Login ? "GetBackEndServices()->Login" : "GetBackEndServices()->Logout";
        const bool isConcurrent =
            mCall.Get() && mCall.Get()->GetResultCode() == OnlineKit::Result::ConcurrentLoginDenied;
        manager->OnCredentialsEvent(mKind, isConcurrent, mAccount, CheckCallResult(label, mCall.Get()));
        return false;
    }

private:
    bool Start(RendezvousManager& manager)
    {
        if (IsRequestRunning(Name, this))
        {
            dbTimeStampedTracefAux("already midway through CredentialsChangeAsync, failing");
            return false;
        }
        if (mKind == Change::Login)
        {
            manager.mBackEnd.Login(Begin(), mAccount, mPassword, Fault::ToWide(manager.mHost), manager.mPort,
                                   &manager.mCredentials, nullptr);
        }
        else
        {
            manager.mBackEnd.Logout(Begin(), manager.mCredentials);
        }
        return true;
    }

    const Change mKind;
    const std::u16string mAccount;
    const std::string mPassword;
    bool mIsStarted = false;
};

// The instance

RendezvousManager* RendezvousManager::Instance()
{
    const ScopedLock lock;
    return TheRendezvousManager();
}

RendezvousManager* RendezvousManager::Initialize(const std::u16string& accessKey, const std::string& host,
                                                 uint16_t port)
{
    AssertMainThread();
    OnlineKit::SetAccessKey(accessKey);
    const ScopedLock lock;
    RendezvousManager*& instance = TheRendezvousManager();
    if (instance)
    {
        dbTimeStampedTracefAux(
            "RendezvousManager: Initialize - Destroying existing RV Manager in order to continue");
        delete std::exchange(instance, nullptr);
    }
    // A change that the last instance began would report to this one, and keep its first login from starting.
    for (AsyncJob* stale : FindRequests(CredentialsChangeAsync::Name))
    {
        NetworkManager::Get()->GetOnlineDriver().Remove(stale);
    }
    instance = new RendezvousManager(host, port);
    instance->CreateSession(OnlineKit::GuestName, GetGuestPassword());
    return instance;
}

void RendezvousManager::Shutdown()
{
    AssertMainThread();
    dbTimeStampedTracefAux("RendezvousManager::Shutdown - deleting instance");
    const ScopedLock lock;
    delete std::exchange(TheRendezvousManager(), nullptr);
}

RendezvousManager::RendezvousManager(std::string host, uint16_t port) : mHost(std::move(host)), mPort(port)
{
    mBackEnd.SetLoginTimeout(LoginTimeoutMs);
}

RendezvousManager::~RendezvousManager()
{
    TerminateAllServerCalls();
    UnregisterProtocols();
    Quazal::ProtocolCallContext call;
    if (m_state == STATE_LOGGED_IN || m_state == STATE_GUEST)
    {
        dbTimeStampedTracefAux("~RendezvousManager - disconnecting from server");
        mBackEnd.Logout(&call, mCredentials);
        call.Wait();
    }
    else
    {
        dbTimeStampedTracefAux("~RendezvousManager - m_state = %d, no need for server disconnect",
                               int(GetState()));
    }
    call.MakeAvailable();
    mBackEnd.Disconnect(&call);
    call.Wait();
}

void RendezvousManager::Update(RendezvousReceiver& receiver)
{
    AssertMainThread();
    if (!IsRendezvousStillConnected())
    {
        m_state = STATE_CONNECTION_LOST;
    }
    // Both are taken first, since the receiver may delete this object.
    std::vector<RendezvousChatHandler::Message> messages;
    std::vector<Quazal::NotificationEvent> events;
    if (mChatHandler)
    {
        messages = mChatHandler->TakeAll();
    }
    if (mNotificationHandler)
    {
        events = mNotificationHandler->TakeAll();
    }
    for (const RendezvousChatHandler::Message& message : messages)
    {
        receiver.ProcessMessage(message);
    }
    for (const Quazal::NotificationEvent& event : events)
    {
        receiver.ProcessNotificationEvent(event);
    }
}

bool RendezvousManager::IsRendezvousStillConnected() const
{
    return (m_state != STATE_GUEST && m_state != STATE_LOGGED_IN) || mBackEnd.GetStation();
}

uint32_t RendezvousManager::GetPrincipalId() const
{
    const OnlineKit::KitLock lock;
    const OnlineKit::Station* station = mBackEnd.GetStation();
    return station ? station->principalId : 0;
}

void RendezvousManager::TerminateAllServerCalls()
{
    dbTimeStampedTracefAux("RendezvousManager - terminating all server calls in progress");
    ServiceLayer::Get().calls.TerminateAllCalls();
}

// From one account to the next

bool RendezvousManager::CreateSession(const std::u16string& name, const std::string& password)
{
    if (IsChangingSession())
    {
        dbTimeStampedTracefAux("RendezvousManager: CreateSession - login/logout of %s already in progress",
                               mProfileName);
        return false;
    }
    const bool needsLogout = m_state == STATE_GUEST || m_state == STATE_LOGGED_IN;
    if (needsLogout)
    {
        EndSession();
    }
    else
    {
        dbTimeStampedTracefAux("RendezvousManager: CreateSession - starting profile=%ws login", name);
        StartChange(Change::Login, name, password);
    }
    mProfileName = name;
    mProfilePassword = password;
    return needsLogout;
}

bool RendezvousManager::EndSession()
{
    if (m_state != STATE_GUEST && m_state != STATE_LOGGED_IN)
    {
        dbTimeStampedTracefAux(
            "RendezvousManager: CreateSession - The Current state of the rendezvous manager is: %s",
            std::to_string(GetState()));
        return m_state != STATE_UNINITIALIZED && !HasFailed();
    }
    const ScopedLock lock; // or the network thread would renew the NAT traversal before the state has changed
    UnregisterProtocols();
    dbTimeStampedTracefAux("RendezvousManager: CreateSession - starting logout profile = %u:%ws",
                           mPrincipalId, mProfileName);
    StartChange(Change::Logout, std::exchange(mProfileName, {}), std::exchange(mProfilePassword, {}));
    mPrincipalId = 0;
    return true;
}

void RendezvousManager::StartChange(Change kind, const std::u16string& name, const std::string& password)
{
    StartRequest(std::make_unique<CredentialsChangeAsync>(kind, name, password));
    m_state = kind == Change::Login ? STATE_LOGGING_IN : STATE_LOGGING_OUT;
}

void RendezvousManager::OnCredentialsEvent(Change kind, bool isConcurrentLogin, const std::u16string& name,
                                           bool succeeded)
{
    if (succeeded)
    {
        if (kind == Change::Login)
        {
            OnLoggedIn(name);
        }
        else
        {
            OnLoggedOut(name);
        }
    }
    else if (kind == Change::Login && isConcurrentLogin)
    {
        m_state = STATE_LOGGED_OUT;
        if (const auto selections = FindRequests(SelectProfileAsync::Name); !selections.empty())
        {
            static_cast<SelectProfileAsync*>(selections.front())->OnConcurrentLoginFailure();
        }
        CreateSession(OnlineKit::GuestName, GetGuestPassword());
    }
    else if (kind == Change::Login)
    {
        dbTimeStampedTracefAux("RendezvousManager - unable to connect to the server as guest");
        m_state = STATE_CONNECTION_LOST;
    }
    else // a logout fails when the line has just gone, and every job would wait for its end
    {
        m_state = STATE_CONNECTION_LOST;
    }
}

void RendezvousManager::OnLoggedIn(const std::u16string& name)
{
    mHasLoggedInOnce = true;
    dbTimeStampedTracefAux("RendezvousManager: Login complete and successfull");
    mPrincipalId = mCredentials->principalId;
    RegisterProtocols();
    if (IsGuest(name))
    {
        m_state = STATE_GUEST;
        return;
    }
    m_state = STATE_LOGGED_IN;
    CreateChatHandler();
    RememberUser({UserId(mPrincipalId), mProfileName});
}

void RendezvousManager::OnLoggedOut(const std::u16string& name)
{
    dbTimeStampedTracefAux("RendezvousManager: Logout complete");
    SetPublicURL({});
    mCredentials = nullptr;
    m_state = STATE_LOGGED_OUT;
    TerminateAllServerCalls();
    if (!IsGuest(name))
    {
        CreateSession(OnlineKit::GuestName, GetGuestPassword());
    }
    else if (mProfileName.empty())
    {
        dbTimeStampedTracefAux("RendezvousManager: OnCredentialsEvent - starting guest login");
        mProfileName = OnlineKit::GuestName;
        StartChange(Change::Login, mProfileName, GetGuestPassword());
    }
    else
    {
        dbTimeStampedTracefAux("RendezvousManager: OnCredentialsEvent - starting profile login");
        StartChange(Change::Login, mProfileName, mProfilePassword);
    }
}

// Clients and handlers

bool RendezvousManager::RegisterProtocols()
{
    mNotificationHandler = std::make_unique<RendezvousNotificationHandler>();
    mBackEnd.SetNotificationHandler(mNotificationHandler.get());

    const auto require = [](bool succeeded, const char* complaint) {
        if (!succeeded)
        {
            dbTimeStampedTracefAux("%s", complaint);
        }
        return succeeded;
    };
    const auto bind = [&](OnlineKit::ServiceClient& client, const char* complaint) {
        return require(client.Bind(mBackEnd.GetStation()), complaint);
    };
    const auto add = [&](OnlineKit::ServiceClient& client, auto& protocol, const char* complaint) {
        return require(client.AddProtocol(&protocol, protocol.Id), complaint);
    };
    const auto addPrototype = [&] {
        // Whatever else runs in this process may have made the class known already.
        mOwnsPrototype = OnlineKit::RegisterPrototype(&MatchGamePrototype);
        return require(
            Quazal::GatheringHolder(OnlineKit::CreateGathering(MatchGamePrototype.ClassName)).Get(),
            "Failed to Register Prototype OstraMatchGame.");
    };

    auto& accounts = mAccountManagement;
    const bool isWhole =
        bind(mMatchMaking, "Failed To Bind the match making client") && addPrototype() &&
        add(mMatchMaking, mMatchProtocol, "Failed to Register Extra Protocol OstraMatchBundlingProtocol.") &&
        add(mMatchMaking, mSimulationStatsProtocol,
            "Failed to Register Extra Protocol OstraStatsProtocol.") &&
        bind(mMessaging, "Failed To Bind the messaging client") &&
        add(mMessaging, mMessagingProtocol, "Failed to Register Extra Protocol OstraMessagingProtocol.") &&
        bind(mFriends, "Failed to Bind the Friends client") &&
        add(mFriends, mFriendsProtocol, "Failed to Register Extra Protocol OstraFriendsProtocol.") &&
        bind(accounts, "Failed to bind the Account Management Client.") &&
        add(accounts, mAccountProtocol, "Failed to Register Extra Protocol OstraOnlineAccountProtocol.") &&
        add(accounts, mProfileProtocol,
            "Failed to Register Extra Protocol OstraProfileManagementProtocol.") &&
        add(accounts, mQuestionsProtocol,
            "Failed to Register Extra Protocol OstraSecretQuestionsProtocol.") &&
        add(accounts, mTermsProtocol, "Failed to Register Extra Protocol OstraTermsAndConditionsProtocol.") &&
        add(accounts, mVersionProtocol, "Failed to Register Extra Protocol OstraVersionProtocol.") &&
        add(accounts, mStatsProtocol, "Failed to Register Extra Protocol HVN_StatsProtocol.") &&
        add(accounts, mNewsProtocol, "Failed to Register Extra Protocol OstraNewsProtocol.");
    if (!isWhole)
    {
        UnregisterProtocols();
    }
    return isWhole;
}

void RendezvousManager::UnregisterProtocols()
{
    mBackEnd.SetNotificationHandler(nullptr);
    mNotificationHandler.reset();
    DestroyChatHandler();
    DestroyNATTraversalClient();

    const auto release = [](OnlineKit::ServiceClient& client, auto&... protocols) {
        (client.RemoveProtocol(&protocols), ...);
        client.Unbind();
    };
    release(mMatchMaking, mSimulationStatsProtocol, mMatchProtocol);
    if (std::exchange(mOwnsPrototype, false))
    {
        OnlineKit::UnregisterPrototype(MatchGamePrototype.ClassName);
    }
    release(mMessaging, mMessagingProtocol);
    release(mFriends, mFriendsProtocol);
    release(mAccountManagement, mAccountProtocol, mProfileProtocol, mQuestionsProtocol, mTermsProtocol,
            mVersionProtocol, mNewsProtocol, mStatsProtocol);
}

void RendezvousManager::CreateChatHandler()
{
    mChatHandler = std::make_unique<RendezvousChatHandler>();
    mMessaging.SetHandler(mChatHandler.get());
    dbTimeStampedTracefAux("RendezvousManager - creating chat handler");
}

void RendezvousManager::DestroyChatHandler()
{
    mMessaging.SetHandler(nullptr);
    mChatHandler.reset();
    dbTimeStampedTracefAux("RendezvousManager - destroying chat handler");
}

// The way through routers

void RendezvousManager::CreateNATTraversalClient(std::unique_ptr<Quazal::NATTransportAdapter> adapter)
{
    const ScopedLock lock;
    if (m_state != STATE_LOGGED_IN || mNATTraversal)
    {
        return;
    }
    auto client = std::make_unique<Quazal::NATTraversalClient>();
    if (!client->Bind(mBackEnd.GetStation()))
    {
        dbTimeStampedTracefAux("RendezvousManager::CreateNATTraversalClient - NAT traversal bind failure.");
        return;
    }
    mNATTraversal = std::move(client);
    if (!GetConnectivityManager()->RegisterTransportAdapter(adapter.get()))
    {
        dbTimeStampedTracefAux("RendezvousManager::CreateNATTraversalClient - RegisterTransportAdapter for "
                               "StationURL::udp failure.");
        return;
    }
    mAdapter = std::move(adapter);
    dbTimeStampedTracefAux("RendezvousManager::CreateNATTraversalClient - NAT traversal available.");
}

void RendezvousManager::DestroyNATTraversalClient()
{
    const ScopedLock lock;
    if (!mNATTraversal)
    {
        return;
    }
    GetConnectivityManager()->UnregisterTransportAdapter();
    mAdapter.reset();
    mNATTraversal->Unbind();
    mNATTraversal.reset();
    dbTimeStampedTracefAux(
        "RendezvousManager::DestroyNATTraversalClient - NAT traversal no longer available.");
}

Quazal::NATTraversalClient* RendezvousManager::GetNATTraversalClient() const
{
    const ScopedLock lock;
    return mNATTraversal.get();
}

Quazal::ConnectivityManager* RendezvousManager::GetConnectivityManager() const
{
    const ScopedLock lock;
    return mNATTraversal ? mNATTraversal->GetConnectivityManager() : nullptr;
}

Quazal::NATTransportAdapter* RendezvousManager::GetTransportAdapter() const
{
    const ScopedLock lock;
    return mAdapter.get();
}

std::string RendezvousManager::GetPublicURL() const
{
    const ScopedLock lock;
    return mPublicURL;
}

void RendezvousManager::SetPublicURL(const std::u16string& url)
{
    const ScopedLock lock;
    mPublicURL = Fault::ToNarrow(url);
}

std::optional<Quazal::StationURL> RendezvousManager::PublishLocalURLs(Context& call, uint32_t gathering)
{
    Quazal::StationURL publicURL, privateURL = GetLocalStationURL();
    const Quazal::ConnectivityManager* connectivity = GetConnectivityManager();
    if (!connectivity || !connectivity->GetPublicURL(publicURL))
    {
        return {};
    }
    publicURL.SetPrincipalId(GetPrincipalId());
    privateURL.SetPrincipalId(GetPrincipalId());
    SetPublicURL(publicURL.GetText().GetText());
    dbTimeStampedTracefAux("%s - RegisterLocalURLs public [%ws], private [%ws]", call.name,
                           publicURL.GetText().GetText(), privateURL.GetText().GetText());
    mMatchMaking.RegisterLocalURLs(call.BeginNamed(), gathering, {publicURL, privateURL});
    return publicURL;
}

bool RendezvousManager::StartURLProbe(Context& call, Quazal::URLProbeList& stations)
{
    mProbeStart = GetElapsedMilliseconds();
    Quazal::ProtocolCallContext* context = call.BeginNamed();
    Quazal::ConnectivityManager* connectivity = GetConnectivityManager();
    return connectivity && connectivity->ProbeStations(context, stations, ProbeTimeoutMs);
}

bool RendezvousManager::IsURLProbeOverdue() const
{
    return !mProbeStart || GetElapsedMilliseconds() - *mProbeStart > ProbeOverdueMs;
}

void RendezvousManager::SendChannelText(const std::u16string& subject, Context& call, uint32_t channel,
                                        const std::u16string& text)
{
    auto* message = new Quazal::TextMessage;
    const RendezvousChatHandler::Message holder(message);
    message->subject = subject;
    message->body = Fault::ToWide(std::to_string(mMessageSequence++)) + u' ' + text;
    mMessaging.Deliver(call.BeginNamed(), {Quazal::MessageRecipient::Channel, channel}, holder);
}

}
