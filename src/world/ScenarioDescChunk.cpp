// The description of a scenario as a chunk of saved games, replays and scenario files.

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/vault/Path.h"
#include "world/WorldManager.h"

namespace
{
constexpr uint32_t DescriptionChunk = dbChannel("SDSC");
constexpr uint32_t NewestVersion = 2004;

void WriteList(Chunky& out, const std::vector<int32_t>& list)
{
    out.WriteU32(uint32_t(list.size()));
    for (int32_t value : list)
    {
        out.WriteI32(value);
    }
}

void ReadList(Chunky& in, std::vector<int32_t>& list)
{
    list.resize(in.ReadCount(4));
    for (int32_t& value : list)
    {
        value = in.ReadI32();
    }
}

std::u16string ReadWide(Chunky& in)
{
    std::u16string text;
    in.ReadString(text);
    return text;
}

std::string ReadNarrow(Chunky& in)
{
    std::string text;
    in.ReadString(text);
    return text;
}

/// The files of a scenario include scripts, and descriptions come from other people's saved games and
/// replays: a path may only lead to the game's own data.
void RequireDataPath(const std::string& path)
{
    fs::PathParts parts;
    const bool isBelowData = fs::SplitPath(path, parts) && Crt::StrICmp(parts.drive, "data:") == 0;
    if (!path.empty() && (!isBelowData || path.find("..") != std::string::npos))
    {
        throw Chunky::Exception("A scenario outside the game's data: " + path, Chunky::Exception::BadData);
    }
}

/// In the form that the setters expect: they drop an extension, and the name itself may contain dots.
std::string ReadPath(Chunky& in)
{
    const std::string path = ReadNarrow(in);
    RequireDataPath(path);
    return path.empty() ? path : path + ".sgb";
}

/// Who may play there, and what the setup and the end of a match show.
void ReadRules(Chunky& in, ScenarioDesc& scenario)
{
    const uint32_t teams = in.ReadU32();
    if (teams > 0)
    {
        ReadList(in, scenario.alliesSlots);
    }
    if (teams > 1)
    {
        ReadList(in, scenario.axisSlots);
    }
    scenario.hasFixedStartingLocations = in.ReadBool();
    scenario.areHumansLockedToSameTeam = in.ReadBool();
    scenario.areAlliesTreatedAsHumans = in.ReadBool();
    scenario.areAIPartnersDisallowed = in.ReadBool();
    scenario.operationMapType = in.ReadU32();
    scenario.isIgnoringArmyEnhancements = in.ReadBool();
    scenario.isShowingDescriptionOnLoad = in.ReadBool();
    scenario.isHidingPlayerInfoOnLoad = in.ReadBool();
    scenario.areAIChangesDisallowed = in.ReadBool();
    ReadList(in, scenario.hiddenScoreTabs);
    ReadList(in, scenario.hiddenScoreColumns);
    scenario.playerDropBehavior = in.ReadI32();
    scenario.canSwitchPlayersDuringPlayback = in.ReadBool();
}
}

void WorldManager::WriteScenarioDesc(ScenarioDesc scenario, Chunky& out) const
{
    ComputeScenarioChecksum(scenario);
    const Archive* pack = scenario.isInScenarioPack ? GetPack(scenario) : nullptr;

    out.WriteDataChunk(DescriptionChunk, NewestVersion);
    out.WriteI32(scenario.kind);
    out.WriteString(scenario.dateText);
    out.WriteString(scenario.saveTitle);
    out.WriteU32(scenario.saveFormatVersion);
    out.WriteU32(scenario.saveType);
    out.WriteString(scenario.modName);
    out.WriteString(scenario.path);
    out.WriteGenericStruct(scenario.checksum.data(), scenario.checksum.size());
    out.WriteI32(scenario.scenarioType);
    out.WriteString(scenario.name.key);
    out.WriteString(scenario.shortName.key);
    out.WriteString(scenario.description.key);
    out.WriteU32(scenario.maxPlayers);
    out.WriteU32(scenario.mapSize[0]);
    out.WriteU32(scenario.mapSize[1]);
    out.WriteString(scenario.music);
    out.WriteBool(scenario.isInScenarioPack);
    out.WriteString(scenario.packName);
    out.WriteString(pack ? Fault::ToNarrow(pack->GetFilename()) : std::string());
    out.WriteString(scenario.referencedPath);
    out.WriteString(scenario.referencedBaseName);
    out.WriteString(scenario.referencedFolder);
    out.WriteU32(uint32_t(scenario.atmospheres.size()));
    for (const ScenarioDesc::AtmosphereChoice& atmosphere : scenario.atmospheres)
    {
        out.WriteI32(atmosphere.id);
        out.WriteString(atmosphere.name);
    }
    out.WriteU32(2);
    WriteList(out, scenario.alliesSlots);
    WriteList(out, scenario.axisSlots);
    out.WriteBool(scenario.hasFixedStartingLocations);
    out.WriteBool(scenario.areHumansLockedToSameTeam);
    out.WriteBool(scenario.areAlliesTreatedAsHumans);
    out.WriteBool(scenario.areAIPartnersDisallowed);
    out.WriteU32(scenario.operationMapType);
    out.WriteBool(scenario.isIgnoringArmyEnhancements);
    out.WriteBool(scenario.isShowingDescriptionOnLoad);
    out.WriteBool(scenario.isHidingPlayerInfoOnLoad);
    out.WriteBool(scenario.areAIChangesDisallowed);
    WriteList(out, scenario.hiddenScoreTabs);
    WriteList(out, scenario.hiddenScoreColumns);
    out.WriteI32(scenario.playerDropBehavior);
    out.WriteBool(scenario.canSwitchPlayersDuringPlayback);
    out.PopChunk();
}

void WorldManager::ReadScenarioDesc(Chunky& in, ScenarioDesc& out) const
{
    ScenarioDesc scenario;
    const uint32_t version = in.ReadDataChunk(DescriptionChunk, NewestVersion).GetVersion();
    scenario.kind = in.ReadI32();
    if (scenario.kind != ScenarioDesc::SavedGame && scenario.kind != ScenarioDesc::ScenarioFile)
    {
        throw Chunky::Exception("Neither a saved game nor a scenario", Chunky::Exception::BadData);
    }
    scenario.SetDateText(ReadWide(in));
    scenario.SetSaveTitle(ReadWide(in));
    scenario.saveFormatVersion = in.ReadU32();
    scenario.saveType = in.ReadU32();
    scenario.SetModName(ReadNarrow(in));
    scenario.SetPath(ReadPath(in));
    in.ReadGenericStruct(scenario.checksum.data(), scenario.checksum.size());
    scenario.isChecksumKnown = true;
    scenario.scenarioType = in.ReadI32();
    scenario.SetName(ReadWide(in));
    scenario.SetShortName(ReadWide(in));
    scenario.SetDescription(ReadWide(in));
    scenario.maxPlayers = in.ReadU32();
    scenario.mapSize[0] = in.ReadU32();
    scenario.mapSize[1] = in.ReadU32();
    scenario.music = ReadNarrow(in);
    scenario.isInScenarioPack = in.ReadBool();
    scenario.SetPackName(ReadWide(in));
    const std::u16string packFile = Fault::ToWide(ReadNarrow(in));
    for (size_t i = 0; scenario.isInScenarioPack && i < mPacks.size(); ++i)
    {
        const Archive* pack = ArchiveManager::GetArchive(mPacks[i]);
        if (pack && Crt::WcsICmp(pack->GetFilename(), packFile) == 0)
        {
            scenario.packIndex = int32_t(i);
            break;
        }
    }
    if (version > 2000)
    {
        scenario.SetReferencedPath(ReadPath(in));
        ReadNarrow(in); // its base name, which the path holds too
    }
    if (version > 2001)
    {
        ReadNarrow(in); // its folder
    }
    if (version > 2002)
    {
        scenario.atmospheres.resize(in.ReadCount(8));
        for (ScenarioDesc::AtmosphereChoice& atmosphere : scenario.atmospheres)
        {
            atmosphere.id = in.ReadI32();
            in.ReadString(atmosphere.name);
        }
    }
    if (version > 2003)
    {
        ReadRules(in, scenario);
    }
    in.PopChunk();
    out = std::move(scenario);
}
