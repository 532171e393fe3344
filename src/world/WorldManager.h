#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/vault/Archive.h"
#include "kits/vault/Chunky.h"
#include "world/ScenarioDesc.h"

class GEWorld;

/// Knows every scenario that the active mod can play, opens, checks and loads them, and writes and lists
/// saved games. Both kinds of file hold the same chunks: description, what to load ahead, (saved games) the
/// mod's state, and the scene.
///
/// Main thread only.
class WorldManager
{
public:
    /// The scenarios are searched once, here: the mod must be active.
    static void Create();
    static void Destroy();
    static WorldManager* Get(); // null before Create and after Destroy

    ~WorldManager();
    WorldManager(const WorldManager&) = delete;
    WorldManager& operator=(const WorldManager&) = delete;

    // Catalogue ---------------------------------------------------------------------------------------------

    using DescList = std::vector<ScenarioDesc>;

    const DescList& GetSinglePlayerScenarios() const { return mSinglePlayer; }
    const DescList& GetMultiplayerScenarios() const { return mMultiplayer; }
    DescList GetAllScenarios() const; // single-player ones first

    /// By base name, in any letter case; pack -1 is any. The null description when there is none.
    ScenarioDesc FindScenarioDesc(int32_t pack, std::string_view name) const;
    ScenarioDesc GetScenarioDesc(std::string_view name, bool multiplayer, int32_t pack) const;

    /// That on which a saved game is played, which may lie in a pack; any other scenario is its own.
    ScenarioDesc GetMap(const ScenarioDesc& scenario) const;

    const std::vector<ArchiveID>& GetScenarioPackList() const { return mPacks; }

    /// Makes the files of the scenario's pack open by their ordinary paths; for a saved game those of its
    /// map. Only one pack at a time. False too for a scenario that lies in no pack.
    bool InitScenarioPack(const ScenarioDesc& scenario);
    void ShutdownScenarioPack();

    static void SortByFileTime(DescList& list); // newest first
    static uint64_t GetScenarioFileTime(const ScenarioDesc& scenario);

    /// Reads the .info and .options files beside the scenario. Gives the version of the info file, 0 when it
    /// can't be read.
    uint32_t ReadScenarioInfo(ScenarioDesc& scenario) const;

    // The description as a chunk ----------------------------------------------------------------------------

    /// Needs a scenario that exists, for its checksum.
    void WriteScenarioDesc(ScenarioDesc scenario, Chunky& out) const;

    /// Throws when the chunk is missing or damaged.
    void ReadScenarioDesc(Chunky& in, ScenarioDesc& out) const;

    // Scenario files ----------------------------------------------------------------------------------------

    enum class Check : int
    {
        Usable = 0,
        Missing = 1,
        Changed = 2 // or a saved game of an older form
    };

    static std::string GetScenarioFilePath(const ScenarioDesc& scenario);

    /// Looks into the scenario's pack when it has one. Of a saved game the stream stands behind the header.
    std::unique_ptr<ByteStream> OpenScenarioStream(const std::string& path,
                                                   const ScenarioDesc& scenario) const;

    /// Fills in the checksum when it isn't known. The scenario must exist.
    void ComputeScenarioChecksum(ScenarioDesc& scenario) const;

    /// Marks the description when its file exists.
    Check CheckScenarioVersion(ScenarioDesc& scenario, bool compareChecksums) const;

    /// Loads what the scenario will show. False when the file can't be read. It stays open for LoadWorld.
    bool LoadPrecacheData(const ScenarioDesc& scenario);

    /// The program's own blocks in the scene, in front of the world and behind it. Any of them may be empty.
    using Block = std::function<void(Chunky&)>;
    using WorldBlock = std::function<void(Chunky&, GEWorld&)>;

    /// The mod has made a simulation. Null, with a trace, when the file can't be read: the simulation is
    /// destroyed then.
    std::unique_ptr<GEWorld> LoadWorld(const ScenarioDesc& scenario, const Block& inFront,
                                       const WorldBlock& behind);

    /// Gives the description and the block in front of the world without making a world. Checking the seal
    /// of a saved game reads all of its megabytes.
    bool ReadScenarioHeader(const ScenarioDesc& scenario, const Block& inFront,
                            const std::function<void(const ScenarioDesc&)>& onDescription,
                            bool checkSeal) const;

    static void WriteScenarioBlock(Chunky& out, GEWorld& world, bool savedGame, const Block& inFront,
                                   const WorldBlock& behind);
    static void ReadScenarioBlock(Chunky& in, GEWorld& world, bool savedGame, const Block& inFront,
                                  const WorldBlock& behind);

    /// Writes the whole scenario file. False: the old one stands.
    bool SaveScenario(ScenarioDesc scenario, GEWorld& world) const;

    // Saved games -------------------------------------------------------------------------------------------

    /// The folder is an alias or ends with a separator: "Save:Skirmish\". False: nothing was written, and a
    /// file that was to be replaced is still the old one. `out` describes the saved game.
    bool SaveGame(std::u16string_view title, const ScenarioDesc& scenario, ScenarioDesc::SaveType type,
                  std::string_view folder, GEWorld& world, const Block& inFront, const WorldBlock& behind,
                  ScenarioDesc& out) const;

    /// Also of a scenario file. False, with the null description, when it can't be used.
    bool LoadSaveGameDesc(std::string_view path, ScenarioDesc& out) const;

    void ListSaveGames(std::string_view folder, DescList& out, bool withCounterattacks) const;

    /// `name` is a plain file name without extension; others find nothing.
    ScenarioDesc FindSaveGame(std::string_view folder, std::string_view name) const;
    ScenarioDesc FindCounterattackSave(std::string_view folder, const ScenarioDesc& scenario) const;

    /// False for a scenario.
    static bool DeleteSaveGame(const ScenarioDesc& save);

    static std::string MakeSaveName(std::string_view folder, std::string_view baseName);

    /// The file of the automatic save with that title, when there is one.
    std::string MakeAutoSaveName(std::string_view baseName, std::u16string_view title,
                                 std::string_view folder) const;
    static uint32_t NextSaveNumber(std::string_view suffix, const std::vector<std::string>& files);

private:
    /// The file that is being read, between LoadPrecacheData and LoadWorld.
    struct OpenFile
    {
        std::string path;
        std::unique_ptr<Chunky> reader;
    };

    WorldManager();

    void LoadScenarioPacks();
    void ScanScenarios(const std::string& folder, ScenarioDesc::ScenarioType type, DescList& list);
    void AddScenarioFiles(const std::string& folder, ScenarioDesc::ScenarioType type, DescList& list) const;
    void AddReferences(const std::string& folder, ScenarioDesc::ScenarioType type, DescList& list) const;
    void AddPackedScenarios(const std::string& folder, ScenarioDesc::ScenarioType type, DescList& list) const;

    Archive* GetPack(const ScenarioDesc& scenario) const;
    bool TryComputeChecksum(ScenarioDesc& scenario) const;
    std::unique_ptr<Chunky> OpenReader(const ScenarioDesc& scenario, bool checkSeal) const;
    Chunky& OpenScenarioFile(const ScenarioDesc& scenario);
    void WriteChunks(Chunky& out, const ScenarioDesc& scenario, GEWorld& world, const Block& inFront,
                     const WorldBlock& behind) const;

    /// Throws, and the old file stands, when it can't be written.
    static void WriteWholeFile(const std::string& path, const RamStream& content);

    std::vector<ArchiveID> mPacks;
    int32_t mMappedPack = -1;
    DescList mSinglePlayer, mMultiplayer;
    OpenFile mOpenFile;
};
