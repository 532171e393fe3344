#pragma once

#include "kits/online/Values.h"

// The records of the game's own protocols. `Fields` is their order on the wire.

namespace Quazal
{

struct PlainRecord : RootObject
{
    PlainRecord() = default;
    PlainRecord(const PlainRecord&) = default;
    PlainRecord& operator=(const PlainRecord&) = default;
    virtual ~PlainRecord() = default;
};

/// A hosted match, or what a group wants from the automatcher.
struct _DDL_OstraMatchGame : Gathering
{
    static constexpr char16_t ClassName[] = u"OstraMatchGame";

    const char16_t* GetClassName() const override { return ClassName; }
    bool IsKindOf(const String& className) const override;
    void Write(OnlineKit::Message& message) const override;
    void Read(OnlineKit::Message& message) override;

    String MapName = u"", MatchText = u"";
    bool MatchFlag = false;
    String Password = u"";
    uint16_t SlotCount = 0, SlotValue2 = 0, SlotValue3 = 0, SlotValue4 = 0;
    String SlotsText = u"", modName = u"", modVersion = u"", modDllFile = u"";
    uint32_t dataCRC = 0, appBinaryCRC = 0, modDllCRC = 0;
    bool isDevMode = false;
    uint16_t MatchTypeID = 0;
    bool MatchValue1 = false;
    uint32_t MatchValue2 = 0;
    String MatchValue3 = u"";
    uint16_t AutomatchValue1 = 0, AutomatchValue2 = 0;
    String AutomatchText1 = u"", AutomatchText2 = u"";
    uint64_t CreationTime = 0;
    uint32_t MatchValue4 = 0;
    uint16_t MatchValue5 = 0;
};
struct OstraMatchGame : _DDL_OstraMatchGame
{
    Gathering* Create() const override { return new OstraMatchGame; }
};

/// A row of the list of matches.
struct _DDL_MatchAdvertisement : PlainRecord
{
    uint32_t GatheringID = 0, AdvertisedID = 0, AdvertisedValue = 0;
    String Name = u"";
    uint16_t AdvertisedCount = 0, AdvertisedCount2 = 0;
    bool MatchFlag = false;
    uint16_t MapIndex = 0; // among the map names of the same answer
    String modName = u"", modVersion = u"", modDllFile = u"";
    uint32_t dataCRC = 0, appBinaryCRC = 0, modDllCRC = 0;
    String SlotsText = u"", MatchText = u"";
    bool isDevMode = false;

    static auto Fields(auto& r)
    {
        return std::tie(r.GatheringID, r.AdvertisedID, r.AdvertisedValue, r.Name, r.AdvertisedCount,
                        r.AdvertisedCount2, r.MatchFlag, r.MapIndex, r.modName, r.modVersion, r.modDllFile,
                        r.dataCRC, r.appBinaryCRC, r.modDllCRC, r.SlotsText, r.MatchText, r.isDevMode);
    }
};

struct _DDL_AutoMatchMap : PlainRecord
{
    uint32_t MapID = 0;
    uint16_t TeamSize = 0;
    String MapName = u"";

    static auto Fields(auto& r) { return std::tie(r.MapID, r.TeamSize, r.MapName); }
};

struct _DDL_AutoMatchRaceSel : PlainRecord
{
    uint32_t SelectionID = 0;
    uint16_t SelectionValue1 = 0, SelectionValue2 = 0;

    static auto Fields(auto& r) { return std::tie(r.SelectionID, r.SelectionValue1, r.SelectionValue2); }
};

/// One pool of the automatcher.
struct _DDL_AutoMatchStats : PlainRecord
{
    uint16_t matchType = 0, race = 0, count = 0;
    uint32_t EstimatedWait = 0;

    static auto Fields(auto& r) { return std::tie(r.matchType, r.race, r.count, r.EstimatedWait); }
};

/// Match type, race, wins, losses, streak, drops, rating, position, games, level.
struct _DDL_HVN_MatchStats : PlainRecord
{
    uint32_t Value1 = 0, Value2 = 0, Value3 = 0, Value4 = 0, Value5 = 0, Value6 = 0, Value7 = 0, Value8 = 0,
             Value9 = 0, Value10 = 0;

    static auto Fields(auto& r)
    {
        return std::tie(r.Value1, r.Value2, r.Value3, r.Value4, r.Value5, r.Value6, r.Value7, r.Value8,
                        r.Value9, r.Value10);
    }
};
struct HVN_MatchStats : _DDL_HVN_MatchStats
{};

struct _DDL_ParticipantEntry : PlainRecord
{
    uint32_t PID = 0;
    String Name = u"";
    std::vector<HVN_MatchStats> Stats;

    static auto Fields(auto& r) { return std::tie(r.PID, r.Name, r.Stats); }
};

struct _DDL_OstraNewsItem : PlainRecord
{
    String Text1 = u"", Text2 = u"";
    qBuffer Content;
    String Text3 = u"";

    static auto Fields(auto& r) { return std::tie(r.Text1, r.Text2, r.Content, r.Text3); }
};

/// Users online, accounts, listed matches, matches played, the service's start, and six counts of running
/// games.
struct _DDL_OstraOnlineStats : PlainRecord
{
    uint32_t Value1 = 0, Value2 = 0, Value3 = 0, Value4 = 0, Value5 = 0, Value6 = 0, Value7 = 0, Value8 = 0,
             Value9 = 0, Value10 = 0, Value11 = 0;

    static auto Fields(auto& r)
    {
        return std::tie(r.Value1, r.Value2, r.Value3, r.Value4, r.Value5, r.Value6, r.Value7, r.Value8,
                        r.Value9, r.Value10, r.Value11);
    }
};

struct _DDL_ServerProvidedGameSettings : PlainRecord
{
    std::vector<uint32_t> Values;
    std::vector<String> Texts;

    static auto Fields(auto& r) { return std::tie(r.Values, r.Texts); }
};

struct _DDL_ProfileListElement : PlainRecord
{
    uint32_t ProfileID = 0;
    String ProfileName = u"";
    uint32_t ProfileValue1 = 0, ProfileValue2 = 0, ProfileValue3 = 0; // its best match type, race, level

    static auto Fields(auto& r)
    {
        return std::tie(r.ProfileID, r.ProfileName, r.ProfileValue1, r.ProfileValue2, r.ProfileValue3);
    }
};

struct _DDL_StatsUser : PlainRecord
{
    uint32_t UserID = 0;
    String UserName = u"";

    static auto Fields(auto& r) { return std::tie(r.UserID, r.UserName); }
};
struct StatsUser : _DDL_StatsUser
{};

/// Of a fixed group of players.
struct _DDL_Stats : PlainRecord
{
    uint32_t StatsID = 0;
    std::vector<StatsUser> Users;
    uint8_t Detail = 0; // 0: only the best entry, 1: all
    std::vector<HVN_MatchStats> MatchStats;

    static auto Fields(auto& r) { return std::tie(r.StatsID, r.Users, r.Detail, r.MatchStats); }
};

struct _DDL_HVN_PlayerStats : PlainRecord
{
    uint32_t PlayerID = 0;
    uint8_t Detail = 0;
    uint32_t PlayerValue1 = 0, PlayerValue2 = 0;
    std::vector<HVN_MatchStats> MatchStats;

    static auto Fields(auto& r)
    {
        return std::tie(r.PlayerID, r.Detail, r.PlayerValue1, r.PlayerValue2, r.MatchStats);
    }
};

struct _DDL_LeaderboardEntry : PlainRecord
{
    uint32_t EntryID = 0; // of the player or the group
    std::vector<StatsUser> Users;
    uint32_t EntryValue = 0; // the row's position, from 0
    HVN_MatchStats MatchStats;

    static auto Fields(auto& r) { return std::tie(r.EntryID, r.Users, r.EntryValue, r.MatchStats); }
};

struct _DDL_HVN_StatsRequest : PlainRecord
{
    uint32_t ID = 0;
    uint8_t Detail = 0;

    static auto Fields(auto& r) { return std::tie(r.ID, r.Detail); }
};

// clang-format off
struct MatchAdvertisement : _DDL_MatchAdvertisement {};
struct AutoMatchMap : _DDL_AutoMatchMap {};
struct AutoMatchRaceSel : _DDL_AutoMatchRaceSel {};
struct AutoMatchStats : _DDL_AutoMatchStats {};
struct ParticipantEntry : _DDL_ParticipantEntry {};
struct OstraNewsItem : _DDL_OstraNewsItem {};
struct OstraOnlineStats : _DDL_OstraOnlineStats {};
struct ServerProvidedGameSettings : _DDL_ServerProvidedGameSettings {};
struct ProfileListElement : _DDL_ProfileListElement {};
struct Stats : _DDL_Stats {};
struct HVN_PlayerStats : _DDL_HVN_PlayerStats {};
struct LeaderboardEntry : _DDL_LeaderboardEntry {};
struct HVN_StatsRequest : _DDL_HVN_StatsRequest {};
// clang-format on

}
