#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// One playable scenario or one saved game: its names, its files, its players and options.
///
/// A plain record: read and write the fields. Only texts that are cut to a length, or that belong together,
/// are set by functions.
struct ScenarioDesc
{
    enum Kind : int32_t
    {
        SavedGame = 1,
        ScenarioFile = 2
    };

    enum ScenarioType : int32_t
    {
        SinglePlayer = 1,
        Multiplayer = 2
    };

    enum SaveType : uint32_t
    {
        PlayerSave = 1,
        AutomaticSave = 2,
        CounterattackSave = 3
    };

    /// Values of the team lists.
    enum PlayerSlot : int32_t
    {
        SlotOpen = 0,
        SlotClosed = 1,
        SlotHuman = 2,
        SlotAI = 3,
        SlotAIEasy = 4,
        SlotAINormal = 5,
        SlotAIHard = 6,
        SlotAIExpert = 7,
        SlotHidden = 8,
        SlotAIHidden = 9
    };

    struct AtmosphereChoice
    {
        int32_t id = 0;
        std::string name;

        bool operator==(const AtmosphereChoice&) const = default;
    };

    /// A text for players and the key that it was looked up from.
    struct KeyedText
    {
        std::u16string text, key;

        bool operator==(const KeyedText&) const = default;
    };

    using Checksum = std::array<uint8_t, 16>;
    using SlotList = std::vector<int32_t>;

    /// The empty record, which every search that finds nothing answers with.
    static const ScenarioDesc& Null();
    bool IsNull() const;

    void SetModName(std::string_view name);       // 31 bytes are kept
    void SetName(std::u16string_view key);        // a "$1234" is looked up, other texts stand for themselves
    void SetShortName(std::u16string_view key);   //
    void SetDescription(std::u16string_view key); //
    void SetSaveTitle(std::u16string_view title); // 32 units are kept
    void SetDateText(std::u16string_view date);   // 32 units are kept
    void SetPackName(std::u16string_view packName); // 32 units are kept
    void SetDateNow();

    /// The short name, or the name when there is none.
    const std::u16string& GetDisplayShortName() const;

    /// Takes the path apart; its extension is dropped.
    void SetPath(std::string_view newPath);
    void SetReferencedPath(std::string_view newPath);

    /// Where the data files of the scenario (.sgb, .info, .options) lie: those of the referenced scenario
    /// when there is one. Without extension.
    const std::string& GetDataPath() const;

    /// "allies" or "axis" in any letter case; null for every other team.
    const SlotList* GetTeamSlots(std::string_view team) const;
    void SetTeamSlots(std::string_view team, SlotList slots);
    bool HasTeamSlots() const { return !alliesSlots.empty(); }

    /// How many people can play: on an operation map the slots that are open or meant for them.
    uint32_t GetPlayableSlotCount() const;

    std::string GetScreenshotPath() const;
    std::string GetMapSlotsPath(bool withSlots) const;

    void SetChecksum(const Checksum& sum);
    void ClearChecksum() { isChecksumKnown = false; }

    uint32_t maxPlayers = 0;
    std::array<uint32_t, 2> mapSize{};
    int32_t scenarioType = 0; // ScenarioType
    int32_t kind = 0;         // Kind
    std::string modName;      // which the scenario belongs to
    KeyedText name, shortName, description;

    std::string path, folder, baseName; // "data:scenarios\mp\x", its folder, its last part
    std::string referencedPath, referencedFolder, referencedBaseName;
    std::u16string filePath; // of the .sgb or .hvnsav itself, once known

    std::u16string saveTitle;
    uint32_t saveFormatVersion = 0;
    uint32_t saveType = 0; // SaveType
    std::u16string dateText;

    bool isChecksumKnown = false;
    Checksum checksum{}; // of the scenario's content
    bool exists = false; // its file was found

    bool isInScenarioPack = false;
    std::u16string packName;
    int32_t packIndex = -1; // in the list of the world manager

    std::string music;
    std::vector<AtmosphereChoice> atmospheres;
    SlotList alliesSlots, axisSlots; // PlayerSlot

    bool hasFixedStartingLocations = false;
    bool areHumansLockedToSameTeam = false;
    bool areAlliesTreatedAsHumans = false;
    bool areAIPartnersDisallowed = false;
    uint32_t operationMapType = 0; // 0 classic, 1 to 4 the operations
    bool isIgnoringArmyEnhancements = false;
    bool isShowingDescriptionOnLoad = false;
    bool isHidingPlayerInfoOnLoad = false;
    bool areAIChangesDisallowed = false;
    std::vector<int32_t> hiddenScoreTabs, hiddenScoreColumns;
    int32_t playerDropBehavior = 0; // 0 the mod's own, 1 kill, 2 transfer, 3 a computer player takes over
    bool canSwitchPlayersDuringPlayback = true;
    bool isHidingCpusInPostGameStats = false;
    bool isPuttingCpusLastInPostGameStats = false;
};
