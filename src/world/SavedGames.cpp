// Writing, naming, finding and listing saved games.

#include <charconv>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "world/SaveGameShell.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldManager.h"

namespace
{
constexpr uint32_t FormatVersion = 2048;
constexpr const char* Extension = ".hvnsav";
constexpr const char* SaveSuffix = " - save";
constexpr const char* AutoSaveSuffix = " - autosave";
constexpr const char* CounterattackSuffix = " - counterattack";

std::string Join(std::string_view folder, std::string_view baseName, std::string_view suffix,
                 std::string_view number)
{
    std::string path(folder);
    path.append(baseName).append(suffix).append(number).append(Extension);
    return path;
}

std::vector<std::string> FindNumbered(std::string_view folder, std::string_view baseName,
                                      std::string_view suffix)
{
    const FileSet files = FilePath::FindFiles(Join(folder, baseName, suffix, "*"), false, 2);
    return {files.begin(), files.end()};
}

/// Names come from scripts and players: they must not lead out of the folder.
bool IsFileName(std::string_view name)
{
    return !name.empty() && name.find_first_of("\\/:*?") == std::string_view::npos;
}
}

// Names ---------------------------------------------------------------------------------------------------

uint32_t WorldManager::NextSaveNumber(std::string_view suffix, const std::vector<std::string>& files)
{
    uint32_t next = 0;
    for (const std::string& file : files)
    {
        fs::PathParts parts;
        fs::SplitPath(file, parts);
        Crt::StrLower(parts.name);
        const size_t place = parts.name.find(suffix);
        if (place == std::string::npos)
        {
            continue;
        }
        const char* digits = parts.name.c_str() + place + suffix.size();
        int32_t number = 0;
        const bool isNumber =
            std::from_chars(digits, parts.name.c_str() + parts.name.size(), number).ec == std::errc();
        if (isNumber && number >= 0 && uint32_t(number) >= next)
        {
            next = uint32_t(number) + 1;
        }
    }
    return next;
}

std::string WorldManager::MakeSaveName(std::string_view folder, std::string_view baseName)
{
    const uint32_t number = NextSaveNumber(SaveSuffix, FindNumbered(folder, baseName, SaveSuffix));
    return Join(folder, baseName, SaveSuffix, std::to_string(number));
}

std::string WorldManager::MakeAutoSaveName(std::string_view baseName, std::u16string_view title,
                                           std::string_view folder) const
{
    const std::vector<std::string> files = FindNumbered(folder, baseName, AutoSaveSuffix);
    for (const std::string& file : files)
    {
        ScenarioDesc save;
        if (LoadSaveGameDesc(file, save) && save.saveTitle == title)
        {
            return file;
        }
    }
    return Join(folder, baseName, AutoSaveSuffix, std::to_string(NextSaveNumber(AutoSaveSuffix, files)));
}

// Writing -------------------------------------------------------------------------------------------------

bool WorldManager::SaveGame(std::u16string_view title, const ScenarioDesc& scenario,
                            ScenarioDesc::SaveType type, std::string_view folder, GEWorld& world,
                            const Block& inFront, const WorldBlock& behind, ScenarioDesc& out) const
{
    out = scenario;
    out.isInScenarioPack = false;
    out.ClearChecksum();
    out.kind = ScenarioDesc::SavedGame;
    out.SetSaveTitle(title);
    out.saveFormatVersion = FormatVersion;
    out.saveType = type;
    out.SetDateNow();

    std::string path;
    switch (type)
    {
    case ScenarioDesc::PlayerSave:
        path = MakeSaveName(folder, scenario.baseName);
        break;
    case ScenarioDesc::AutomaticSave:
        path = MakeAutoSaveName(scenario.baseName, out.saveTitle, folder);
        break;
    case ScenarioDesc::CounterattackSave:
        path = Join(folder, scenario.baseName, CounterattackSuffix, "");
        break;
    default:
        return false;
    }
    out.filePath = Fault::ToWide(path);

    try
    {
        if (!TryComputeChecksum(out))
        {
            throw std::runtime_error("The scenario is missing");
        }
        RamStream file;
        SaveGameShell::WriteHeader(file, out);
        Chunky chunks(file);
        WriteChunks(chunks, out, world, inFront, behind);
        SaveGameShell::WriteSeal(file);
        if (type == ScenarioDesc::CounterattackSave) // which nobody can save again
        {
            return UnwrittenFiles::Get().Write(path, file.GetData(), out.saveTitle);
        }
        WriteWholeFile(path, file);
        return true;
    }
    catch (const std::exception& error)
    {
        dbTracef("GAME -- (worldmanager) Unable to create savegame file '%s': '%s'", path, error.what());
        return false;
    }
}

bool WorldManager::DeleteSaveGame(const ScenarioDesc& save)
{
    if (!save.exists)
    {
        dbFatal(__FILE__, __LINE__, "GAME -- Scenario not validated");
    }
    return save.kind == ScenarioDesc::SavedGame && FilePath::RemoveFile(GetScenarioFilePath(save));
}

// Reading -------------------------------------------------------------------------------------------------

bool WorldManager::LoadSaveGameDesc(std::string_view path, ScenarioDesc& out) const
{
    const std::string name(path);
    try
    {
        std::unique_ptr<ByteStream> stream = OpenScenarioStream(name, ScenarioDesc::Null());
        if (stream)
        {
            Chunky in(std::move(stream));
            ReadScenarioDesc(in, out);
            const bool isSave = out.kind == ScenarioDesc::SavedGame;
            if (isSave)
            {
                out.filePath = Fault::ToWide(name);
            }
            else if (out.checksum == ScenarioDesc::Checksum{})
            {
                out.ClearChecksum(); // a scenario file doesn't hold its own
            }
            if (CheckScenarioVersion(out, !isSave) == Check::Usable)
            {
                return true;
            }
        }
    }
    catch (const std::exception& error)
    {
        dbTracef("GAME -- (worldmanager) Unable to load savegame desc '%s': '%s'", name, error.what());
    }
    out = ScenarioDesc::Null();
    return false;
}

void WorldManager::ListSaveGames(std::string_view folder, DescList& out, bool withCounterattacks) const
{
    out.clear();
    for (std::string path : FilePath::FindFiles(std::string(folder) + "*" + Extension, true, 2))
    {
        fs::Normalize(path);
        Crt::StrLower(path);
        ScenarioDesc save;
        if (LoadSaveGameDesc(path, save) &&
            (withCounterattacks || save.saveType != ScenarioDesc::CounterattackSave))
        {
            out.push_back(std::move(save));
        }
    }
}

ScenarioDesc WorldManager::FindSaveGame(std::string_view folder, std::string_view name) const
{
    ScenarioDesc save;
    if (IsFileName(name))
    {
        LoadSaveGameDesc(Join(folder, name, "", ""), save);
    }
    return save;
}

ScenarioDesc WorldManager::FindCounterattackSave(std::string_view folder, const ScenarioDesc& scenario) const
{
    ScenarioDesc save;
    LoadSaveGameDesc(Join(folder, scenario.baseName, CounterattackSuffix, ""), save);
    return save;
}
