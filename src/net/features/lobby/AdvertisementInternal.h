#pragma once

#include "net/cache/GameCaches.h"
#include "net/cache/PingCache.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/lobby/LanGames.h"
#include "net/session/SessionEvent.h"

namespace Net
{

class AccountInterface;
class AdvertisementService;
class ChatInternal;
class MatchInternal;
class MessageInternal;
class Session;

/// Lists, hosts and joins games, and keeps the listing of the hosted one current. Its step also passes the
/// events of the match's session on to the lobby and the other features.
class AdvertisementInternal : public AdvertisementInterface, public AsyncJob
{
public:
    static AdvertisementInternal& Get();

    AdvertisementInternal(AdvertisementService& service, AccountInterface& account, ChatInternal& chat,
                          Datastore& datastore);

    /// The lobby is made later and goes earlier. Nothing else is called without it.
    void SetLobby(MatchInternal* lobby) { mLobby = lobby; }

    void SetVersionInfo(const ModInfo& version) override { mVersion = version; }
    void GetVersionInfo(ModInfo& version) const override { version = mVersion; }

    bool GetAdvertisements(Source source, std::vector<AdvertisementInfo>& games) override;
    bool FindAdvertisement(uint64_t matchId, AdvertisementInfo& game) override;
    bool RefreshAdvertisements() override;

    int Join(const AdvertisementInfo& game) override { return JoinWithPassword(game, {}); }
    int JoinWithPassword(const AdvertisementInfo& game, const std::u16string& password) override;
    void Host(AdvertisementInfo::Service service, const std::u16string& name, uint8_t matchType,
              const std::u16string& mapName, uint32_t maxPlayers, const std::string& settings) override;
    void HostWithPassword(AdvertisementInfo::Service service, const std::u16string& name, uint8_t matchType,
                          const std::u16string& mapName, uint32_t maxPlayers, const std::string& settings,
                          const std::u16string& password) override;

    bool Step() override;

    // For the matchmakers and invitations.

    void HostAutomatchGame(uint64_t matchId, uint8_t matchType, const std::u16string& mapName,
                           uint32_t maxPlayers, const std::string& settings, const std::u16string& password);
    void HostQuickMatchGame(uint8_t matchType, const std::u16string& mapName, const std::u16string& password,
                            const std::string& settings);
    /// The service's list is to have this game when it is fetched next.
    void RequestAdvertisement(uint64_t matchId);

    bool LookupPing(UserId user, uint16_t& ping) const { return mPings.FindPing(user, ping); }
    void QueuePingLookup(UserId user) { mPings.QueueRefresh(user); }

    // For the lobby.

    /// Updates the description that the session shows to the local network. False while it isn't connected.
    bool UpdateAdvertisementInfo(Session& session, const AdvertisementInfo& game);
    void OnMatchVisibilityChanged(bool visible);
    /// The service is to hear of the change even while the game is hidden.
    void MarkAdvertisementDirty() { mListing.isDirty = true; }

    // For the service's jobs and notifications.

    bool IsAdvertised() const;
    /// The service has the description with this number.
    void OnAdvertisementUpdated(uint32_t changeNumber) { mListing.changeNumber = changeNumber; }
    /// A whisper with an extra text. False: it is no notice of a friend's game.
    bool OnHostNotificationMessage(UserId sender, const std::u16string& extra, const std::u16string& text);
    void OnNATFailureNotification(const std::vector<NamedUserID>& unreachable, const NamedUserID& user);

private:
    void StartHost(MatchInfo match);
    void Complete(AdvertisementInfo& game);
    std::vector<AdvertisementInfo> BuildLanList();
    void AnnounceLanList();
    void RequestPlayerPings(const std::vector<AdvertisementInfo>& games);
    void UpdateListing();
    void SendHostNotification(const AdvertisementInfo& game);

    void On(const NewPeerAcceptedEventEx& event);
    void On(const PeerDisconnectionEvent& event);
    void On(const GameDataReceivedEvent& event);
    void On(const GameVoiceReceivedEvent&) {}
    void On(const PeerHostMigrationEvent& event);
    void On(const SessionFoundEvent& event);
    void On(const ConnectionEvent& event);

    AdvertisementService& mService;
    AccountInterface& mAccount;
    ChatInternal& mChat;
    MatchInternal* mLobby = nullptr;

    ModInfo mVersion;
    LanGames mLanGames;
    AdvertisementCache mOnlineGames;
    PingCache mPings;

    /// The hosted game at the online service.
    struct Listing
    {
        uint32_t changeNumber = 0;
        bool isOwn = false;                       // hosted from the start, not taken over
        bool isVisible = false, isHidden = false; // neither at first: the service lists every new game
        bool isDirty = false;
        bool areFriendsTold = false;
    };
    Listing mListing;
    int64_t mLastListingUpdate = 0; // seconds
};

}
