#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/core/StationId.h"
#include "net/core/UserId.h"

/// The records that describe a match and its peers, and their encoding. Write fails when a field is too long
/// to be sent, Read when bytes are missing; the record is then invalid.
namespace Net
{

/// The wishes of a player for his seat.
struct SlotPreferences
{
    static constexpr uint8_t Any = 255;

    uint8_t team = Any;
    uint8_t side = Any;
    uint8_t army = Any;
    ByteVector customData; // the game's own; empty: none

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// A seat of a match.
struct SlotInfo
{
    /// Other numbers occur; a joining player may sit on those above 4.
    enum class Type : uint8_t
    {
        Human = 0, // open until it has a user
        Closed = 1,
        Computer = 2
    };
    static constexpr uint32_t NoIndex = ~uint32_t(0);
    static constexpr uint16_t Unreachable = 65535;

    uint32_t index = NoIndex; // among the seats of its match; not sent
    Type type = Type::Human;
    UserId user = UserId::None;
    std::u16string name;
    uint8_t team = SlotPreferences::Any;
    uint8_t side = SlotPreferences::Any;
    uint8_t army = SlotPreferences::Any;
    uint8_t rankLevel = 0;
    uint8_t rankMatchType = 255;
    uint16_t ping = 0;            // to the user, milliseconds
    uint16_t hostPing = 0;        // the same as the host last told it
    bool isPingEstimated = false; // from the host's ping and our own to the host; not sent
    uint16_t stationValue = 0;    // what the user's machine last reported of itself
    ByteVector customData;
    bool isReady = false;

    /// By a user or a computer player.
    bool IsOccupied() const { return user != UserId::None || type == Type::Computer; }
    /// Of a type that the host may give to a player who joins or moves.
    bool IsAssignable() const { return type == Type::Human || int(type) > 4; }
    /// A match keeps one such seat at least.
    bool IsHumanCapable() const { return type == Type::Human || int(type) == 3 || int(type) == 4; }
    /// Otherwise `rankLevel` is a computer player's skill, or nothing.
    bool HasRank() const
    {
        return user != UserId::None && type != Type::Computer && army != SlotPreferences::Any;
    }

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// Of the seats with a user: Unreachable as soon as one of them is, 0 without any.
uint16_t GetHighestSlotPing(const std::vector<SlotInfo>& slots, bool& isEstimated);
uint16_t GetHighestSlotReportedValue(const std::vector<SlotInfo>& slots);

/// The seats as one line of text, for the online service's list of games; without `customData` when that
/// makes it too long. Empty when they are too many.
std::string WriteSlotText(std::vector<SlotInfo> slots);

/// False, and no slots, when it isn't such a text.
bool ReadSlotText(std::string_view text, std::vector<SlotInfo>& slots);

struct PlayerInfo
{
    static constexpr uint64_t NoTeam = ~uint64_t(0);

    UserId user = UserId::None;
    StationId station = StationId::Unassigned;
    std::u16string name;
    uint32_t requestedSlot = SlotInfo::NoIndex;
    SlotPreferences preferences;
    uint64_t teamStatistics = NoTeam; // of the team that he looked for a match with
    SlotInfo slot;                    // a copy of his seat, set when players are queried; not sent

    /// For the log.
    std::string ToString() const;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// The build that a peer runs. All peers of a match must run the same.
struct ModInfo
{
    std::string modName, modVersion, modDllFile;
    uint32_t dataCRC = 0, appBinaryCRC = 0, modDllCRC = 0;
    uint8_t isDevMode = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);

    friend bool operator==(const ModInfo&, const ModInfo&) = default;
};

/// A machine in a match.
struct StationInfo
{
    StationId id = StationId::Unassigned;
    std::u16string name;
    std::string url;                      // where its session is reached; not sent with it
    bool isHost = false, isLocal = false; // not sent
    std::vector<PlayerInfo> players;      // normally one
    ModInfo modInfo;
    uint64_t acknowledgedChange = 0; // the last description that it confirmed; not sent
    uint16_t stationValue = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// A game that others can find.
struct AdvertisementInfo
{
    static constexpr uint32_t Version = 8;
    static constexpr uint64_t NoMatch = ~uint64_t(0);

    enum class Service : uint8_t
    {
        Online = 0,
        LocalNetwork = 1,
        Skirmish = 2, // against the computer: in no list
        Unset = Skirmish
    };
    enum class State : uint8_t
    {
        Setup = 0,
        Started = 1,
        Unset = 2
    };

    uint32_t version = Version;
    uint64_t matchId = NoMatch;
    ByteVector hostData;
    std::string url;
    UserId host = UserId::None;
    std::u16string name, mapName;
    uint32_t maxPlayers = 0;
    std::string settings; // the game's own
    bool hasPassword = false;
    Service service = Service::Unset;
    std::vector<SlotInfo> slots;
    ModInfo modInfo;
    State state = State::Unset;

    /// Null when the user has no seat.
    const SlotInfo* FindSlot(UserId user) const;
    SlotInfo* FindSlot(UserId user);
    /// Gives each seat its index.
    void NumberSlots();

    /// Whether its host runs the same build as this machine.
    bool IsCompatible() const;
    /// For the log.
    std::string IdToString() const;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

struct RemovedPlayerInfo
{
    enum class Reason : uint8_t
    {
        None = 0,
        Left = 1, // or lost
        NoFreeSlot = 2,
        Kicked = 3
    };

    std::string url;
    StationId station = StationId::Unassigned;
    UserId user = UserId::None;
    std::u16string name;
    Reason reason = Reason::None;
    uint32_t detail = 0; // code of the removal, or the number of the kicker's reason
    std::string message;
    bool wasLocal = false; // not sent

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// The description of a match that its host keeps and sends to all others.
struct MatchInfo : AdvertisementInfo
{
    std::vector<StationInfo> stations;
    std::u16string password; // never sent
    uint32_t changeNumber = 0;
    bool isAutomatch = false; // not sent
    uint32_t matchType = 0;
    std::vector<RemovedPlayerInfo> removedPlayers; // since the description was last sent

    // Null when there is none.
    StationInfo* FindStation(StationId id);
    StationInfo* FindStationOf(UserId user);
    PlayerInfo* FindPlayer(UserId user);

    bool Write(ByteWriter& writer) const;
    /// Keeps what isn't sent. When it fails, nothing has changed.
    bool Read(ByteReader& reader);
};

/// A player wants the seat of another one, who has to agree.
struct SwapRequest
{
    uint32_t id = 0;
    uint32_t sourceSlot = SlotInfo::NoIndex;
    UserId sourceUser = UserId::None;
    std::u16string sourceName;
    SlotPreferences preferences;
    uint32_t targetSlot = SlotInfo::NoIndex;
    UserId targetUser = UserId::None;
    std::u16string targetName;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

}
