#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "kits/online/Nat.h"
#include "net/core/UserId.h"
#include "net/online/CallManager.h"
#include "net/online/nat/NatTraversal.h"
#include "net/online/protocols/ProtocolClients.h"
#include "net/online/protocols/QuazalInitializer.h"
#include "net/online/session/Handlers.h"

namespace Net
{

/// The connection to the online service and who is logged in on it: first the guest, then a player's profile.
/// The login service makes it, updates it and shuts it down. Main thread, but for what says "any thread";
/// another thread holds the network lock for as long as it uses the instance.
class RendezvousManager final : public NetworkMemoryPool, public NatSession
{
public:
    enum State
    {
        STATE_UNINITIALIZED = 0,
        STATE_GUEST = 1,
        STATE_LOGGING_IN = 2,
        STATE_LOGGED_IN = 3, // with a player's profile
        STATE_LOGGING_OUT = 4,
        STATE_LOGGED_OUT = 5,
        STATE_FAILED = 6,
        STATE_CONNECTION_LOST = 7
    };

    /// One call to the service after the other.
    class Context final : public CallManager::Call
    {
    public:
        explicit Context(std::string_view label = {});

        /// What a stub or an operation of the online layer takes first. Null, which they refuse, when there
        /// is no session to call in.
        Quazal::ProtocolCallContext* Begin(std::string_view label = {});
        Quazal::ProtocolCallContext* BeginNamed() { return Begin(name); }
        /// Null after the call was given up.
        Quazal::ProtocolCallContext* Get() const { return mContext.get(); }

        bool IsInProgress() const override;
        bool HasSucceeded() const override;
        void Reset() override { mContext.reset(); }
        void LogResult(std::string_view label) const override;

    private:
        std::unique_ptr<Quazal::ProtocolCallContext> mContext;
    };

    /// Null while there is none. Any thread.
    static RendezvousManager* Instance();
    /// Replaces the instance, and begins to log in as the guest.
    static RendezvousManager* Initialize(const std::u16string& accessKey, const std::string& host,
                                         uint16_t port);
    static void Shutdown();

    ~RendezvousManager();

    /// Notices a lost connection and hands out what the service has sent. The instance may be gone after it.
    void Update(RendezvousReceiver& receiver);

    /// Switches to that account. True when a logout has to come first.
    bool CreateSession(const std::u16string& name, const std::string& password);
    /// Goes back to the guest. False when there is no session.
    bool EndSession();
    void TerminateAllServerCalls();

    /// Any thread.
    State GetState() const { return m_state; }
    bool IsLoggedIn() const override { return m_state == STATE_LOGGED_IN; }
    bool IsChangingSession() const { return m_state == STATE_LOGGING_IN || m_state == STATE_LOGGING_OUT; }
    bool HasFailed() const { return m_state == STATE_FAILED || m_state == STATE_CONNECTION_LOST; }
    bool HasLoggedInOnce() const { return mHasLoggedInOnce; }
    /// False only when the session is logged in and its connection is down.
    bool IsRendezvousStillConnected() const;

    /// 0 without a connection.
    uint32_t GetPrincipalId() const;
    const std::u16string& GetProfileName() const { return mProfileName; }

    // Never null. Without a login their calls fail.
    Quazal::MatchMakingClient* GetMatchMakingClient() { return &mMatchMaking; }
    Quazal::MessagingClient* GetMessagingClient() { return &mMessaging; }
    Quazal::FriendsClient* GetFriendsClient() { return &mFriends; }
    Quazal::AccountManagementClient* GetAccountManagementClient() { return &mAccountManagement; }
    Quazal::OstraMessagingProtocolClient* GetMessagingProtocol() { return &mMessagingProtocol; }
    Quazal::OstraOnlineAccountProtocolClient* GetAccountProtocol() { return &mAccountProtocol; }
    Quazal::OstraProfileManagementProtocolClient* GetProfileProtocol() { return &mProfileProtocol; }
    Quazal::OstraSecretQuestionsProtocolClient* GetQuestionsProtocol() { return &mQuestionsProtocol; }
    Quazal::OstraTermsAndConditionsProtocolClient* GetTermsProtocol() { return &mTermsProtocol; }
    Quazal::OstraMatchBundlingProtocolClient* GetMatchProtocol() { return &mMatchProtocol; }
    Quazal::OstraStatsProtocolClient* GetSimulationStatsProtocol() { return &mSimulationStatsProtocol; }
    Quazal::OstraFriendsProtocolClient* GetFriendsProtocol() { return &mFriendsProtocol; }
    Quazal::OstraVersionProtocolClient* GetVersionProtocol() { return &mVersionProtocol; }
    Quazal::HVN_StatsProtocolClient* GetStatsProtocol() { return &mStatsProtocol; }
    Quazal::OstraNewsProtocolClient* GetNewsProtocol() { return &mNewsProtocol; }

    // The way through routers, which exists while a profile is logged in. Any thread.

    /// An adapter that can't be used is deleted.
    void CreateNATTraversalClient(std::unique_ptr<Quazal::NATTransportAdapter> adapter) override;
    void DestroyNATTraversalClient();
    // Null without it.
    Quazal::NATTraversalClient* GetNATTraversalClient() const override;
    Quazal::ConnectivityManager* GetConnectivityManager() const;
    Quazal::NATTransportAdapter* GetTransportAdapter() const override;
    /// Empty until the profile's selection has learnt it.
    std::string GetPublicURL() const override;
    void SetPublicURL(const std::u16string& url);

    /// After the public URL was fetched: begins the call that tells the service both ways to this machine,
    /// for a gathering or (0) for the session. Gives the public URL; without one there is no call.
    std::optional<Quazal::StationURL> PublishLocalURLs(Context& call, uint32_t gathering);

    /// Begins the call. The list is its result variable.
    bool StartURLProbe(Context& call, Quazal::URLProbeList& stations);
    /// The last probe has had its time, or there was none.
    bool IsURLProbeOverdue() const;

    /// Begins the call. Receivers strip the running number that is put before the text.
    void SendChannelText(const std::u16string& subject, Context& call, uint32_t channel,
                         const std::u16string& text);

    /// Traces an error. A call without a context has failed.
    static bool CheckCallResult(std::string_view label, Quazal::ProtocolCallContext* context);
    static std::string GetResultName(OnlineKit::ResultCode code);

private:
    class CredentialsChangeAsync;
    enum class Change
    {
        Login,
        Logout
    };

    RendezvousManager(std::string host, uint16_t port);

    void StartChange(Change kind, const std::u16string& name, const std::string& password);
    void OnCredentialsEvent(Change kind, bool isConcurrentLogin, const std::u16string& name, bool succeeded);
    void OnLoggedIn(const std::u16string& name);
    void OnLoggedOut(const std::u16string& name);

    bool RegisterProtocols();
    void UnregisterProtocols();
    void CreateChatHandler();
    void DestroyChatHandler();

    QuazalInitializer mInitializer;
    const std::string mHost;
    const uint16_t mPort;
    Quazal::RendezVous mBackEnd;

    Quazal::MatchMakingClient mMatchMaking;
    Quazal::MessagingClient mMessaging;
    Quazal::FriendsClient mFriends;
    Quazal::AccountManagementClient mAccountManagement;
    Quazal::OstraMessagingProtocolClient mMessagingProtocol;
    Quazal::OstraOnlineAccountProtocolClient mAccountProtocol;
    Quazal::OstraProfileManagementProtocolClient mProfileProtocol;
    Quazal::OstraSecretQuestionsProtocolClient mQuestionsProtocol;
    Quazal::OstraTermsAndConditionsProtocolClient mTermsProtocol;
    Quazal::OstraMatchBundlingProtocolClient mMatchProtocol;
    Quazal::OstraStatsProtocolClient mSimulationStatsProtocol;
    Quazal::OstraFriendsProtocolClient mFriendsProtocol;
    Quazal::OstraVersionProtocolClient mVersionProtocol;
    Quazal::HVN_StatsProtocolClient mStatsProtocol;
    Quazal::OstraNewsProtocolClient mNewsProtocol;
    bool mOwnsPrototype = false;

    // Under the network lock.
    std::unique_ptr<Quazal::NATTraversalClient> mNATTraversal;
    std::unique_ptr<Quazal::NATTransportAdapter> mAdapter;
    std::string mPublicURL;

    std::unique_ptr<RendezvousNotificationHandler> mNotificationHandler;
    std::unique_ptr<RendezvousChatHandler> mChatHandler; // while a profile is logged in

    Quazal::Credentials* mCredentials = nullptr; // the back-end's
    std::u16string mProfileName;                 // of the session that is, or is wanted
    std::string mProfilePassword;
    uint32_t mPrincipalId = 0;
    std::atomic<State> m_state = STATE_UNINITIALIZED;
    bool mHasLoggedInOnce = false;
    uint32_t mMessageSequence = 0;
    std::optional<uint32_t> mProbeStart; // see GetElapsedMilliseconds
};

/// The service's ids are the lower half of the features'.
inline uint32_t ToPrincipalId(UserId user)
{
    return uint32_t(user);
}

}
