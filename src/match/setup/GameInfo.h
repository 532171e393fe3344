#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "kits/core/Dictionary.h"
#include "kits/pack/ModInterface.h"
#include "net/core/StationId.h"
#include "world/ScenarioDesc.h"

class Chunky;

/// The setup of one match: what kind of game, on which scenario, with which players, teams and options.
///
/// Front end, lobby, scripts and replays fill it; then it is validated, handed to the mod, and read for as
/// long as the match runs. Replays and saved games hold a copy. Fields are plain data; where several belong
/// together, a function sets them.
struct GameInfo
{
    enum GameType : uint32_t
    {
        NoGame = 0,
        Campaign = 1,
        Skirmish = 2, // against computer players on this machine
        Multiplayer = 3,
        Playback = 4,
        SavedGame = 5,
        NetworkPlayback = 6 // playback of a networked game
    };

    enum PlayerType : uint32_t
    {
        LocalHuman = 0,
        LocalComputer = 1,
        RemoteHuman = 2,
        RemoteComputer = 3,
        Open = 5,
        Closed = 6,
        Unset = 9
    };

    /// Why a setup can't be played. The front end has a text for each.
    enum Reason : int32_t
    {
        InvalidScenario = 2,
        NoPlayerSlots = 3,
        FreeForAllWithAutoTeams = 4,
        TooFewAutoTeams = 5,
        BadPlayerType = 6,
        RemotePlayerWithoutNetwork = 7,
        NoRace = 8,
        NoPlayerName = 9,
        TeamTooHigh = 10,
        NotReady = 11,
        SeveralLocalPlayers = 12,
        NoLocalPlayer = 13,
        NoOpponent = 14,
        NoOpposingTeam = 15,
        BadOption = 16,
        BadArmy = 17,
        NoHuman = 18,
        ClosedSlotWithAutoTeams = 19,
        NoLocalHuman = 21,
        Other = 22,     // also what a valid setup leaves
        LoadFailed = 23 // found out by the load, not by the checks
    };

    using Key = Dictionary::Key;

    struct ArmyKeyCount
    {
        Key key;
        uint16_t count = 0;

        bool operator==(const ArmyKeyCount&) const = default;
    };

    struct ArmyEntry
    {
        uint64_t id = 0;
        Key first, second;
        float amount = 0;
        uint32_t value = 0;

        bool operator==(const ArmyEntry&) const = default;
    };

    /// The army fields belong to the mod; here they are only kept and passed on.
    struct PlayerSlot
    {
        void Reset() { *this = PlayerSlot(); }
        bool IsHuman() const { return type == LocalHuman || type == RemoteHuman; }
        bool IsComputer() const { return type == LocalComputer || type == RemoteComputer; }
        bool IsPlayer() const { return type <= RemoteComputer; }
        bool IsEmpty() const { return type == Open || type == Closed; }

        uint32_t type = Unset; // PlayerType
        std::u16string name;
        std::string raceName; // as the mod names it
        uint32_t raceIndex = 0;
        uint32_t aiDifficulty = 4; // 0 to 3 once a computer player is set up
        uint32_t team = 0;
        StationId stationId = StationId::None; // of the peer that runs this player
        bool hasMigrated = false;              // to another station, during the match; never stored
        uint64_t profileId = 0;                // online profile of a human; 0 = none
        uint32_t simPlayerId = 0;              // set when the match creates its players
        uint32_t armyParam = 1;
        bool ready = false;
        std::vector<Key> armyItems; // names of property groups
        Key armyKey = EmptyText();
        std::vector<Key> armyKeyListA, armyKeyListB;
        std::vector<ArmyKeyCount> armyKeyCounts;
        std::vector<ArmyEntry> armyEntries;
    };

    struct Option
    {
        uint32_t id; // four letters, the first one highest
        uint32_t value;

        bool operator==(const Option&) const = default;
    };

    static constexpr size_t MaxMatchName = 48;
    static constexpr uint32_t MaxPlayers = 127; // as many as commands can name

    GameInfo();

    /// Everything but the named values goes back to the start.
    void ResetInfo();

    // Slots. An index past the end is a fatal error.

    PlayerSlot& GetPlayer(uint32_t index);
    const PlayerSlot& GetPlayer(uint32_t index) const;
    uint32_t GetPlayerCount() const { return uint32_t(players.size()); }

    /// New slots are open. More than MaxPlayers are not made.
    void SetPlayerCount(uint32_t count);
    void OpenSlot(uint32_t index); // past the end: nothing happens

    /// The human player of the station, or null.
    const PlayerSlot* FindHuman(StationId station) const;

    /// The last one when there are several. Null: none, as in a match of computers.
    const PlayerSlot* FindLocalHuman() const;

    /// Whether that profile plays on another station, in the team of this one's player.
    bool IsTeamMate(uint64_t profileId) const;

    // Index of a slot, or -1.
    int FindPlayerById(StationId station) const; // the first human of that station
    int FindPlayerByKey(uint32_t simPlayerId) const;
    int LastPlayerOfTypeZero() const; // that of FindLocalHuman

    /// Slots of the types 0 to 8.
    void CountPlayersByType(std::array<uint32_t, 9>& counts) const;
    uint32_t CountPlayers() const; // humans and computers
    uint32_t CountPlayersOfType(uint32_t type) const;
    bool HasTeam(uint32_t team) const;

    void MoveEmptySlotsToEnd();

    /// Opens up to `count` slots from the end on and moves them there: RemoteComputer means computers of
    /// either kind, Open only counts those that are open already. Returns how many.
    uint32_t OpenSlotsOfType(uint32_t kind, uint32_t count);

    /// Empties slots until the players fit into `count`: open ones go first, then closed ones, then
    /// computers.
    void ShrinkToPlayers(uint32_t count);

    // Options, win conditions, named values.

    void SetOption(uint32_t id, uint32_t value);
    const Option* FindOption(uint32_t id) const;
    uint32_t GetOptionCount() const { return uint32_t(options.size()); }
    const Option* GetOption(uint32_t index) const; // null past the end

    /// Replaces them and keeps what the mod knows. The scenario must be set.
    void SetWinConditions(const std::vector<uint32_t>& list);
    const std::vector<uint32_t>& GetWinConditions() const { return winConditions; }

    void SetUIntValue(std::string_view name, uint32_t value);
    void SetStringValue(std::string_view name, std::string_view text);

    // Single fields with rules.

    void SetMatchName(std::u16string_view text); // 48 units are kept
    void SetScenario(const ScenarioDesc& desc) { scenario = desc; }
    void SetSessionGuid(const char* text);      // null: nothing happens
    void SetFreeForAll(bool on);                // ends automatic teams
    void SetAutoTeams(bool on, uint32_t count); // fewer than 2 teams: off. On ends free for all

    /// Campaign games are never recorded.
    bool IsRecording() const { return recordGame && gameType != Campaign; }
    bool IsPlayback() const { return gameType == Playback || gameType == NetworkPlayback; }

    // Filling.

    /// A campaign mission: one human on this machine against computers in all other slots.
    void SetupFromScenario(const ScenarioDesc& desc);

    /// Gives every player his team: by races, else automatic, else free for all. Without any of these modes
    /// the teams are numbered anew without gaps.
    void AssignTeams();

    /// Fits the slots to those of a saved game. False, and nothing changed, when it has fewer than humans.
    bool ApplySaveGame(const ScenarioDesc& save);

    /// All options of the active mod with their defaults.
    void SetDefaultOptions();

    // Before the start: the own rules, the mod's, then the hand-over.

    /// forceTeamChecks: team numbers count even when a team mode will replace them. quiet: without log lines.
    bool Validate(bool forceTeamChecks, int32_t& reason, bool quiet) const;
    bool ValidateWithMod(int32_t& reason) const;

    /// Does nothing for replays and saved games, which bring the mod's setup along.
    void ApplyToModSetup();

    /// Keeps the win conditions that the mod knows, each once; none when the scenario allows none.
    void ValidateWinConditions();

    // In replays and saved games.

    void WriteChunk(Chunky& out) const;

    /// Throws what the reader throws; the record is reset then and loadStatus tells so.
    void LoadFromSaveGame(Chunky& in);

    uint32_t gameType = NoGame;
    std::u16string matchName;
    ScenarioDesc scenario;
    std::vector<PlayerSlot> players;
    std::vector<Option> options;
    std::vector<uint32_t> winConditions; // ids of the mod

    std::map<Key, int32_t> intValues;
    std::map<Key, uint32_t> uintValues; // "GameMajorVersion", "GameMinorVersion"
    std::map<Key, float> floatValues;
    std::map<Key, Key> stringValues; // "MatchName", "GameVersion"
    std::map<Key, int64_t> int64Values;
    std::map<Key, uint64_t> uint64Values;

    int32_t randomSeed = -1; // -1 = none chosen
    int32_t seedInUse = -1;  // what the mod was given in its place: a replay needs the same
    bool autoTeams = false, freeForAll = false;
    bool teamsByRace = false; // along the alliances of the races
    uint32_t autoTeamCount = 0;
    bool leaveWithoutSurrender = false;
    uint32_t statsMatchIdLow = 0, statsMatchIdHigh = 0; // all bits set: results are not reported
    int32_t matchCategory = -1;                         // of an online match
    bool isAutomatch = false;
    bool statsReported = false;
    bool onlyReportOnWin = false;
    ModDataPack modDataPack;
    bool recordGame = true;
    std::u16string gameRecordName; // the replay to play back
    int32_t campaignDifficulty = 0;
    int32_t SyncLevel = 0;   // how closely the peers' worlds are compared
    std::string sessionGuid; // "{…}"
    StationId localStationId = StationId::None;
    int32_t atmospherePreset = -1; // -1 = the scenario's own
    int32_t loadStatus = 0;        // of the last reading: 0 good, 1 damaged, 5 failed otherwise

private:
    static Key EmptyText();
    static std::string MakeSessionGuid();
    void ReadBase(Chunky& in, uint32_t& playerCount);
    void AssignTeamsByRace();
    void AssignAutoTeams();
    void CloseTeamGaps();
};

/// GameInfo::ValidateWithMod; false without a record.
bool GameInfoModValidate(const GameInfo* info, int32_t& reason);

/// Minutes since midnight, local time: the seed of matches for which none was chosen.
int32_t GetMinutesOfDay();
