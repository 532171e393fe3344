#pragma once

#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "kits/pack/ModuleFile.h"
#include "kits/pack/SetupInterface.h"
#include "kits/vault/Chunky.h"

/// The record behind DLLSetupInterface. The program fills it before a match, the mod makes its match from it;
/// the mod may keep a copy.
class ModSetup : public DLLSetupInterface
{
public:
    static constexpr uint32_t MaxPlayers = 127; // commands have 7 bits for their sender

    struct ArmyCount
    {
        Dictionary::Key key;
        uint16_t count;
    };

    struct ArmyEntry
    {
        uint64_t id;
        Dictionary::Key first, second;
        float amount;
        uint32_t value;
    };

    struct Player
    {
        bool isHuman = false;
        std::u16string name;
        std::string race; // empty in campaigns
        uint32_t team = 0;
        uint64_t profileId = 0;
        uint32_t aiDifficulty = 1; // 0 to 3
        uint32_t slotIndex = 0;
        Keys armyItems, armyKeysA, armyKeysB;
        std::string armyKey;
        std::vector<ArmyCount> armyCounts;
        std::vector<ArmyEntry> armyEntries;
    };

    using NamedValue = std::variant<int32_t, uint32_t, float, std::string, int64_t, uint64_t>;

    explicit ModSetup(std::shared_ptr<const ModuleFile> module);

    /// Everything to its default.
    void Reset();

    const ModuleFile& GetModule() const { return *mModule; }
    int GetGameMode() const { return mMatch.gameMode; }
    bool IsNetworked() const { return mMatch.isNetworked; }
    bool IsAutomatch() const { return mMatch.isAutomatch; }
    bool IsHost() const { return mMatch.isHost; }
    bool IsSavedGame() const { return mMatch.isSavedGame; }
    int32_t GetRandomSeed() const { return mMatch.randomSeed; }
    const std::string& GetScenarioName() const { return mMatch.scenarioName; }
    const std::vector<Player>& GetPlayers() const { return mMatch.players; }
    const NamedValue* FindNamedValue(const std::string& name) const; // null when there is none

    /// What the chosen value of an option stands for; 0 for an unknown one.
    int32_t GetOptionAmount(uint32_t id) const;
    bool IsWinConditionEnabled(const char* name) const;

    /// One chunk of its own: what a saved game must bring back. Load throws when the bytes are no such chunk,
    /// and changes nothing then.
    void Save(Chunky&) const;
    void Load(Chunky&);

    /// The first call for a match: players, win conditions and hidden scores are given anew after it.
    void SetGameMode(int) override;
    void SetNetworked(bool on) override { mMatch.isNetworked = on; }
    void SetNetPlaybackFlag(bool on) override { mMatch.isNetPlayback = on; }
    void SetNetPlaybackSecondFlag(bool on) override { mMatch.isNetPlaybackSecond = on; }
    void SetSavedGame(bool on) override { mMatch.isSavedGame = on; }
    void SetIsHost(bool on) override { mMatch.isHost = on; }
    void SetAutomatch(bool on) override { mMatch.isAutomatch = on; }
    void SetRandomSeed(int32_t seed) override { mMatch.randomSeed = seed; }
    void SetScenarioNames(const char* name, const char* file, const char16_t* display) override;
    void SetOperationMapType(int type) override { mMatch.operationMapType = type; }
    void SetSessionGuid(const char*) override;
    void SetStatsMatchId(uint32_t lo, uint32_t hi) override;

    void SetNamedUInt64(const char*, uint64_t) override;
    void SetNamedInt64(const char*, int64_t) override;
    void SetNamedString(const char*, const char*) override;
    void SetNamedFloat(const char*, float) override;
    void SetNamedUInt(const char*, uint32_t) override;
    void SetNamedInt(const char*, int32_t) override;

    void SetNumPlayers(uint32_t) override;
    void SetSlotCount(uint32_t count) override { mMatch.slotCount = count; }
    void SetPlayerComputer(uint32_t player) override;
    void SetPlayerHuman(uint32_t player) override;
    void SetPlayerName(uint32_t player, const char16_t*) override;
    void SetPlayerRace(uint32_t player, const char*) override;
    void SetPlayerTeam(uint32_t player, uint32_t) override;
    void SetPlayerProfileId(uint32_t player, uint64_t) override;
    void SetPlayerAIDifficulty(uint32_t player, uint32_t) override;
    void SetPlayerSlotIndex(uint32_t player, uint32_t) override;

    void SetPlayerArmyItems(uint32_t player, const Keys&) override;
    void SetPlayerArmyKey(uint32_t player, const char*) override;
    void AddPlayerArmyKeyCount(uint32_t player, Dictionary::Key, uint16_t) override;
    void SetPlayerArmyKeyListB(uint32_t player, const Keys&) override;
    void SetPlayerArmyKeyListA(uint32_t player, const Keys&) override;
    void AddPlayerArmyEntry(uint32_t player, uint64_t, Dictionary::Key, Dictionary::Key, float,
                            uint32_t) override;
    bool ValidateArmy(uint32_t army, Dictionary::Key, const Keys& counts, const Keys& a, const Keys& b,
                      const std::vector<std::pair<Dictionary::Key, Dictionary::Key>>&) override;

    uint32_t GetOptionCount() override;
    uint32_t GetOptionId(uint32_t index) override;
    int32_t GetOptionDefault(uint32_t id) override;
    bool IsOptionValueValid(uint32_t id, int32_t) override;
    void SetOptionValue(uint32_t id, int32_t) override;

    bool ScenarioSupportsWinConditions(const char* file) override;
    void EnableWinCondition(const char* name) override;
    const char* GetWinConditionName(uint32_t index) override;
    uint32_t GetWinConditionId(uint32_t index) override;
    uint32_t GetWinConditionIndex(uint32_t id) override;

    uint32_t GetRaceCount() override;
    uint32_t GetRaceIndex(const char*) override;
    const char* GetRaceName(uint32_t) override;
    bool AreRacesAllied(uint32_t, uint32_t) override;

    void AddHiddenScoreTab(int32_t tab) override { mMatch.hiddenScoreTabs.push_back(tab); }
    void AddHiddenScoreColumn(int32_t column) override { mMatch.hiddenScoreColumns.push_back(column); }
    void SetHideCpusInPostGameStats(bool on) override { mMatch.hidesCpusInStats = on; }
    void SetPutCpusLastInPostGameStats(bool on) override { mMatch.putsCpusLastInStats = on; }
    uint32_t GetChecksum() override { return mModule->checksum; }
    void SetPlaybackMode(int mode) override { mMatch.playbackMode = mode; }
    void SetPlaybackValue(uint32_t value) override { mMatch.playbackValue = value; }
    void SetDebugFlag(bool on) override { mMatch.debugFlag = on; }

    LocString GetOptionName(uint32_t id) override;
    uint32_t GetOptionChoiceCount(uint32_t id) override;
    LocString GetOptionChoiceName(uint32_t id, int32_t choice) override;
    int32_t GetOptionValue(uint32_t id) override;
    uint32_t GetWinConditionCount() override;
    LocString GetWinConditionText(int32_t index) override;
    uint32_t FindWinCondition(const char* name) override;

    LocString GetRaceText(uint32_t) override;
    const char* GetRaceBlueprint(uint32_t) override;
    uint8_t GetRaceId(uint32_t) override;
    int GetRaceSide(uint32_t) override;
    const char* GetRaceFlagTexture(uint32_t) override;
    const char* GetRaceIconTexture(uint32_t) override;
    int32_t GetArmyIndex(uint32_t army) override;

private:
    struct Match
    {
        int gameMode = Skirmish;
        bool isNetworked = false, isNetPlayback = false, isNetPlaybackSecond = false;
        bool isSavedGame = false, isHost = false, isAutomatch = false;
        int32_t randomSeed = -1;
        std::string scenarioName, scenarioFile, sessionGuid;
        std::u16string scenarioDisplayName;
        int operationMapType = 0;
        uint64_t statsMatchId = ~uint64_t(0);
        uint32_t slotCount = 0;
        int playbackMode = 0;
        uint32_t playbackValue = 0;
        bool debugFlag = false, hidesCpusInStats = false, putsCpusLastInStats = false;
        std::vector<int32_t> hiddenScoreTabs, hiddenScoreColumns;
        std::map<std::string, NamedValue> namedValues;
        std::map<uint32_t, int32_t> options; // chosen values
        std::vector<std::string> winConditions;
        std::vector<Player> players;
    };

    Player* GetPlayer(uint32_t index);
    const ModuleFile::Option* FindOption(uint32_t id) const;
    const ModuleFile::Race* FindRace(uint32_t index) const;

    std::shared_ptr<const ModuleFile> mModule;
    Match mMatch;
};
