// Opening, checking and reading scenario files and saved games.

#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"
#include "kits/world/World.h"
#include "world/GEWorld.h"
#include "world/SaveGameShell.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldData.h"
#include "world/WorldManager.h"
#include "world/WorldScenery.h"

namespace
{
constexpr uint32_t PrecacheChunk = dbChannel("PRCH");
constexpr uint32_t PrecacheData = dbChannel("GEWD");
constexpr uint32_t ModSaveChunk = dbChannel("SVGM");
constexpr uint32_t SceneChunk = dbChannel("SCEN");
constexpr uint32_t OldestSave = 2048;

void TraceUnreadable(const std::string& path, const std::exception& error)
{
    dbTracef("GAME -- (worldmanager) Unable to load scenario '%s': '%s'", path, error.what());
}

/// Attaches a saved game that can't be loaded to a bug report.
void ReportSaveGame(std::string path)
{
    if (FilePath::ConvertFromAlias(path))
    {
        const int file = dbCrashAddCrashFile(path);
        dbCrashRunBugReport("Load Error");
        dbCrashRemoveCrashFile(file);
    }
}
}

// Files ---------------------------------------------------------------------------------------------------

std::string WorldManager::GetScenarioFilePath(const ScenarioDesc& scenario)
{
    if (!scenario.filePath.empty())
    {
        return Fault::ToNarrow(scenario.filePath);
    }
    if (scenario.kind != ScenarioDesc::SavedGame && scenario.kind != ScenarioDesc::ScenarioFile)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- Error unknown scenario file type.");
    }
    return scenario.GetDataPath() + (scenario.kind == ScenarioDesc::SavedGame ? ".hvnsav" : ".sgb");
}

std::unique_ptr<ByteStream> WorldManager::OpenScenarioStream(const std::string& path,
                                                             const ScenarioDesc& scenario) const
{
    if (scenario.isInScenarioPack)
    {
        fs::PathParts parts;
        const Archive* pack = GetPack(scenario);
        const bool isPath = pack && fs::SplitPath(path, parts);
        const Archive::TOC contents = isPath ? pack->FindTOCForAlias(parts.drive) : Archive::TOC_end;
        return contents == Archive::TOC_end
                   ? nullptr
                   : pack->FileOpen(contents, parts.directory + parts.name + parts.extension);
    }
    std::unique_ptr<ByteStream> stream = UnwrittenFiles::Get().Open(path);
    if (stream && fs::HasExtension(path, ".hvnsav") && !SaveGameShell::SkipHeader(*stream))
    {
        return nullptr;
    }
    return stream;
}

std::unique_ptr<Chunky> WorldManager::OpenReader(const ScenarioDesc& scenario, bool checkSeal) const
{
    std::unique_ptr<ByteStream> stream = OpenScenarioStream(GetScenarioFilePath(scenario), scenario);
    if (!stream)
    {
        throw std::runtime_error("WorldManager::OpenScenarioFile -- Unable to open file!");
    }
    if (checkSeal && scenario.kind == ScenarioDesc::SavedGame && !SaveGameShell::IsWhole(*stream))
    {
        throw std::runtime_error("The saved game is damaged");
    }
    return std::make_unique<Chunky>(std::move(stream));
}

Chunky& WorldManager::OpenScenarioFile(const ScenarioDesc& scenario)
{
    const std::string path = GetScenarioFilePath(scenario);
    if (!mOpenFile.reader || mOpenFile.path != path)
    {
        mOpenFile = {}; // a load that was given up may have left another file
        mOpenFile = {path, OpenReader(scenario, true)};
    }
    return *mOpenFile.reader;
}

// Checks --------------------------------------------------------------------------------------------------

bool WorldManager::TryComputeChecksum(ScenarioDesc& scenario) const
{
    if (scenario.isChecksumKnown)
    {
        return true;
    }
    if (scenario.isInScenarioPack)
    {
        const Archive* pack = GetPack(scenario);
        if (pack)
        {
            scenario.SetChecksum(pack->GetMD5Hash());
        }
        return pack;
    }
    const std::unique_ptr<ByteStream> file = OpenScenarioStream(scenario.GetDataPath() + ".sgb", scenario);
    if (!file)
    {
        return false;
    }
    CRCAccumulator crc;
    CRCAddStream(crc, *file);
    ScenarioDesc::Checksum sum{};
    for (int i = 0; i < 4; ++i)
    {
        sum[size_t(i)] = uint8_t(crc.crc >> (8 * i));
    }
    scenario.SetChecksum(sum);
    return true;
}

void WorldManager::ComputeScenarioChecksum(ScenarioDesc& scenario) const
{
    if (!scenario.isChecksumKnown && !scenario.exists)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- Scenario not validated");
    }
    if (!TryComputeChecksum(scenario))
    {
        dbFatal(__FILE__, __LINE__, "GAME -- Failed to crc scenario '%s'", scenario.GetDataPath());
    }
}

WorldManager::Check WorldManager::CheckScenarioVersion(ScenarioDesc& scenario, bool compareChecksums) const
{
    if (!scenario.exists)
    {
        if (!OpenScenarioStream(GetScenarioFilePath(scenario), scenario))
        {
            return Check::Missing;
        }
        scenario.exists = true;
    }
    if (compareChecksums)
    {
        ScenarioDesc present = scenario;
        present.ClearChecksum();
        if (!TryComputeChecksum(present) || !TryComputeChecksum(scenario))
        {
            return Check::Missing;
        }
        if (present.checksum != scenario.checksum)
        {
            dbTracef("GAME -- (worldmanager) Scenario version mismatch (%s)", scenario.name.text);
            return Check::Changed;
        }
    }
    const bool isOldSave =
        scenario.kind == ScenarioDesc::SavedGame && scenario.saveFormatVersion < OldestSave;
    return isOldSave ? Check::Changed : Check::Usable;
}

// Loading -------------------------------------------------------------------------------------------------

bool WorldManager::LoadPrecacheData(const ScenarioDesc& scenario)
{
    mOpenFile = {}; // a load that was given up has left it in the middle
    try
    {
        Chunky& in = OpenScenarioFile(scenario);
        Chunky::ChunkHeader next;
        in.PeekNextChunk(next); // the description
        if (in.PeekNextChunk(next) && next.GetID() == PrecacheChunk)
        {
            in.ReadFolderChunk(PrecacheChunk, 1);
            in.ReadFolderChunk(PrecacheData, 2000);
            WorldScenery::Get().LoadPrecache(in);
            in.PopChunk();
            in.PopChunk();
        }
        else
        {
            dbTracef("GAME -- WorldManager::LoadPrecacheData - no data found");
        }
        return true;
    }
    catch (const std::exception& error)
    {
        TraceUnreadable(scenario.path, error);
        mOpenFile = {};
        return false;
    }
}

std::unique_ptr<GEWorld> WorldManager::LoadWorld(const ScenarioDesc& scenario, const Block& inFront,
                                                 const WorldBlock& behind)
{
    if (!scenario.exists)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- Scenario not validated");
    }
    DLLSimInterface& mod = *ModInterface::i()->SimInterface();
    if (!mod.GetWorld())
    {
        dbTracef("GAME -- (worldmanager) The mod has no simulation for '%s'", scenario.path);
        return nullptr;
    }
    if (mMappedPack == -1) // else the load screen has mapped it for its image
    {
        InitScenarioPack(scenario);
    }
    auto world = std::make_unique<GEWorld>(mod.GetWorld(), scenario.mapSize);
    try
    {
        Chunky& in = OpenScenarioFile(scenario);
        const bool isSave = scenario.kind == ScenarioDesc::SavedGame;
        if (isSave)
        {
            in.ReadFolderChunk(ModSaveChunk, 2004);
            mod.LoadGame(in);
            in.PopChunk();
        }
        ReadScenarioBlock(in, *world, isSave, inFront, behind);
        WorldScenery::Get().StartTerrainActions(*world);
    }
    catch (const std::exception& error)
    {
        TraceUnreadable(scenario.path, error);
        if (scenario.kind == ScenarioDesc::SavedGame)
        {
            ReportSaveGame(GetScenarioFilePath(scenario));
        }
        world.reset();
    }
    mOpenFile = {};
    return world;
}

void WorldManager::ReadScenarioBlock(Chunky& in, GEWorld& world, bool savedGame, const Block& inFront,
                                     const WorldBlock& behind)
{
    const uint32_t version = in.ReadFolderChunk(SceneChunk, WorldData::NewestScene).GetVersion();
    if (inFront)
    {
        inFront(in);
    }
    WorldData::Load(in, world, savedGame, version);
    if (behind)
    {
        behind(in, world);
    }
    in.PopChunk();
}

bool WorldManager::ReadScenarioHeader(const ScenarioDesc& scenario, const Block& inFront,
                                      const std::function<void(const ScenarioDesc&)>& onDescription,
                                      bool checkSeal) const
{
    const std::string path = GetScenarioFilePath(scenario);
    try
    {
        const std::unique_ptr<Chunky> in = OpenReader(scenario, checkSeal);
        ScenarioDesc stored;
        ReadScenarioDesc(*in, stored);
        stored.filePath = Fault::ToWide(path);
        if (CheckScenarioVersion(stored, false) != Check::Usable)
        {
            throw std::runtime_error("Scenario validation failed!");
        }
        in->ReadFolderChunk(SceneChunk, WorldData::NewestScene);
        if (inFront)
        {
            inFront(*in);
        }
        in->PopChunk();
        if (onDescription)
        {
            onDescription(stored);
        }
        return true;
    }
    catch (const std::exception& error)
    {
        TraceUnreadable(path, error);
        return false;
    }
}

// Writing -------------------------------------------------------------------------------------------------

void WorldManager::WriteScenarioBlock(Chunky& out, GEWorld& world, bool savedGame, const Block& inFront,
                                      const WorldBlock& behind)
{
    out.WriteFolderChunk(SceneChunk, WorldData::NewestScene);
    if (inFront)
    {
        inFront(out);
    }
    WorldData::Save(out, world, savedGame);
    if (behind)
    {
        behind(out, world);
    }
    out.PopChunk();
}

void WorldManager::WriteChunks(Chunky& out, const ScenarioDesc& scenario, GEWorld& world,
                               const Block& inFront, const WorldBlock& behind) const
{
    const bool isSave = scenario.kind == ScenarioDesc::SavedGame;
    WriteScenarioDesc(scenario, out);
    out.WriteFolderChunk(PrecacheChunk, 1);
    out.WriteFolderChunk(PrecacheData, 2000);
    WorldScenery::Get().SavePrecache(out);
    out.PopChunk();
    out.PopChunk();
    if (isSave)
    {
        out.WriteFolderChunk(ModSaveChunk, 2004);
        ModInterface::i()->SimInterface()->SaveGame(out);
        out.PopChunk();
    }
    WriteScenarioBlock(out, world, isSave, inFront, behind);
}

bool WorldManager::SaveScenario(ScenarioDesc scenario, GEWorld& world) const
{
    scenario.kind = ScenarioDesc::ScenarioFile;
    scenario.SetChecksum({}); // a file can't hold its own
    const std::string path = GetScenarioFilePath(scenario);
    try
    {
        RamStream file;
        Chunky out(file);
        WriteChunks(out, scenario, world, {}, {});
        WriteWholeFile(path, file);
        return true;
    }
    catch (const std::exception& error)
    {
        dbTracef("GAME -- (worldmanager) Unable to write scenario '%s': '%s'", path, error.what());
        return false;
    }
}

void WorldManager::WriteWholeFile(const std::string& path, const RamStream& content)
{
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
    const std::vector<uint8_t>& bytes = content.GetData();
    if (!file || file->Write(bytes.data(), bytes.size()) != bytes.size() || !file->Close())
    {
        throw std::runtime_error("The file can't be written");
    }
}
