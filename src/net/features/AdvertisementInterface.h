#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/core/Event.h"
#include "net/features/MatchInfo.h"
#include "net/features/UserStats.h"

namespace Net
{

/// How far a station of an online game was when the local one wanted to join.
struct JoinPingResult
{
    UserId user = UserId::None;
    std::u16string name;
    uint16_t ping = SlotInfo::Unreachable;
    bool isBehindNat = false;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct JoinEvent : NumberedEvent<AdvertisementEvent, 0>
{
    enum Result : uint32_t
    {
        R_Success,
        R_MatchExpired,
        R_HostResponseTimeout,
        R_ConnectFailed,
        R_Disconnecting,
        R_JoinInProgress,
        R_NotLoggedIn,
        R_Hosting,
        R_InMatch,
        R_NetworkNotReady,
        R_ServerCallFailed,
        R_NATFailure,
        // The host's refusals, in the order of their codes.
        R_PasswordMismatch,
        R_DevModeMismatch,
        R_ModNameMismatch,
        R_ModVersionMismatch,
        R_AppCRCMismatch,
        R_ModDLLNameMismatch,
        R_ModDLLCRCMismatch,
        R_DataCRCMismatch,
        R_UnImplemented,
        R_NoSlotAvailable,
        R_PlayerNameInUse,
        R_Ignored,
        R_NotJoinable,
        R_Invalid
    };
    static const char* GetResultName(Result result);

    JoinEvent(Result told, AdvertisementInfo game, std::vector<JoinPingResult> measured = {})
        : NumberedEvent(told == R_Success), advertisement(std::move(game)), pings(std::move(measured)),
          result(told)
    {}
    AdvertisementInfo advertisement;
    std::vector<JoinPingResult> pings;
    Result result;
};

struct HostEvent : NumberedEvent<AdvertisementEvent, 1>
{
    enum class Result : uint32_t
    {
        Success,
        Disconnecting,
        JoinInProgress,
        NotLoggedIn,
        HostInProgress,
        InOtherMatch,
        SessionFailed,
        ServiceFailed
    };

    HostEvent(Result told, AdvertisementInfo game)
        : NumberedEvent(told == Result::Success), advertisement(std::move(game)), result(told)
    {}
    AdvertisementInfo advertisement; // empty after a failure
    Result result;
};

/// A list of games has changed.
struct GetAdvertisementsEvent : NumberedEvent<AdvertisementEvent, 2>
{
    enum class List : uint32_t
    {
        Emptied = 0, // the service's, when the connection failed
        LocalNetwork = 1,
        Online = 2
    };

    GetAdvertisementsEvent(List which, std::vector<AdvertisementInfo> games)
        : list(which), advertisements(std::move(games))
    {}
    List list;
    std::vector<AdvertisementInfo> advertisements;
};

struct GetPingEvent : NumberedEvent<AdvertisementEvent, 3>
{
    GetPingEvent(UserId to, uint16_t milliseconds) : user(to), ping(milliseconds) {}
    UserId user;
    uint16_t ping;
};

/// A user wanted to join and could not reach some of the players.
struct NATFailureEvent : NumberedEvent<AdvertisementEvent, 4>
{
    NATFailureEvent(NamedUserID who, std::vector<NamedUserID> missed)
        : NumberedEvent(false), user(std::move(who)), unreachable(std::move(missed))
    {}
    NamedUserID user;
    std::vector<NamedUserID> unreachable;
};

/// A friend hosts a game.
struct HostNotificationEvent : NumberedEvent<AdvertisementEvent, 5>
{
    HostNotificationEvent(NamedUserID who, AdvertisementInfo game)
        : host(std::move(who)), advertisement(std::move(game))
    {}
    NamedUserID host;
    AdvertisementInfo advertisement;
};

/// Finds, hosts and joins games. Hosting and joining need a selected profile and end in exactly one event;
/// from there on the game is MatchInterface's.
class AdvertisementInterface : public NetworkMemoryPool
{
public:
    enum class Source
    {
        Online = 0,
        LocalNetwork = 1
    };

    virtual ~AdvertisementInterface() = default;

    /// The build that this machine runs.
    virtual void SetVersionInfo(const ModInfo& version) = 0;
    virtual void GetVersionInfo(ModInfo& version) const = 0;

    /// As far as they are known; `maxPlayers` counts the seats for humans. What a game says of itself comes
    /// from strangers. False, and the list stays, for the service's games while no profile is selected.
    virtual bool GetAdvertisements(Source source, std::vector<AdvertisementInfo>& games) = 0;
    virtual bool FindAdvertisement(uint64_t matchId, AdvertisementInfo& game) = 0;
    /// Fetches the service's list again. The list of the local network is always current.
    virtual bool RefreshAdvertisements() = 0;

    // The number of the job. A game of the local network that has a url and no match id is the one which that
    // host shows.
    virtual int Join(const AdvertisementInfo& game) = 0;
    virtual int JoinWithPassword(const AdvertisementInfo& game, const std::u16string& password) = 0;

    virtual void Host(AdvertisementInfo::Service service, const std::u16string& name, uint8_t matchType,
                      const std::u16string& mapName, uint32_t maxPlayers, const std::string& settings) = 0;
    virtual void HostWithPassword(AdvertisementInfo::Service service, const std::u16string& name,
                                  uint8_t matchType, const std::u16string& mapName, uint32_t maxPlayers,
                                  const std::string& settings, const std::u16string& password) = 0;
};

}
