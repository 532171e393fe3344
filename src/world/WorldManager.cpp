#include "world/WorldManager.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/Options.h"
#include "kits/pack/ModInterface.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "world/UnwrittenFiles.h"

namespace
{
constexpr const char* SinglePlayerFolder = "Data:Scenarios/SP/";
constexpr const char* MultiplayerFolder = "Data:Scenarios/MP/";
constexpr uint32_t OldestInfo = 2000;

std::unique_ptr<WorldManager> theManager;

bool IsForActiveMod(const ScenarioDesc& scenario)
{
    return ModInterface::i()->IsScenarioCompatible(scenario.modName.c_str());
}

/// The spelling by which scenarios are known.
std::string MakeKeyPath(std::string path)
{
    fs::Normalize(path);
    Crt::StrLower(path);
    return path;
}

ScenarioDesc MakeScenario(ScenarioDesc::ScenarioType type)
{
    ScenarioDesc scenario;
    scenario.kind = ScenarioDesc::ScenarioFile;
    scenario.scenarioType = type;
    scenario.exists = true;
    return scenario;
}

const ScenarioDesc* Find(const WorldManager::DescList& list, int32_t pack, std::string_view name)
{
    auto found = std::find_if(list.begin(), list.end(), [&](const ScenarioDesc& scenario) {
        return Crt::StrICmp(scenario.baseName, name) == 0 && (pack == -1 || scenario.packIndex == pack) &&
               IsForActiveMod(scenario);
    });
    return found == list.end() ? nullptr : &*found;
}
}

void WorldManager::Create()
{
    Destroy();
    theManager.reset(new WorldManager);
}

void WorldManager::Destroy()
{
    theManager.reset();
}

WorldManager* WorldManager::Get()
{
    return theManager.get();
}

WorldManager::WorldManager()
{
    LoadScenarioPacks();
    ScanScenarios(SinglePlayerFolder, ScenarioDesc::SinglePlayer, mSinglePlayer);
    std::erase_if(mSinglePlayer, [](const ScenarioDesc& scenario) { return !IsForActiveMod(scenario); });
    ScanScenarios(MultiplayerFolder, ScenarioDesc::Multiplayer, mMultiplayer);
    std::erase_if(mMultiplayer, [](const ScenarioDesc& scenario) {
        return scenario.maxPlayers < 2 || !IsForActiveMod(scenario);
    });
}

WorldManager::~WorldManager()
{
    mOpenFile = {};
    for (ArchiveID pack : mPacks)
    {
        ArchiveManager::UnLoadArchive(pack);
    }
}

// Scenario packs ------------------------------------------------------------------------------------------

void WorldManager::LoadScenarioPacks()
{
    AssertMainThread();
    int number = 0;
    for (const ScenarioPackEntry& entry : ModInterface::i()->GetScenarioPackList())
    {
        const ArchiveID pack =
            ArchiveManager::LoadArchive(entry.path, Fault::Format("ScenPack%2i", number++));
        if (pack != ArchiveManager::InvalidArchiveID)
        {
            mPacks.push_back(pack);
        }
    }
}

Archive* WorldManager::GetPack(const ScenarioDesc& scenario) const
{
    const bool isKnown = scenario.packIndex >= 0 && size_t(scenario.packIndex) < mPacks.size();
    return isKnown ? ArchiveManager::GetArchive(mPacks[size_t(scenario.packIndex)]) : nullptr;
}

bool WorldManager::InitScenarioPack(const ScenarioDesc& scenario)
{
    if (mMappedPack != -1)
    {
        dbTracef("GAME -- Can't initialize scenario pack more than once.");
        return false;
    }
    const ScenarioDesc map = GetMap(scenario);
    const Archive* pack = map.isInScenarioPack ? GetPack(map) : nullptr;
    if (!pack)
    {
        return false;
    }
    constexpr int Priority = 300; // above the game's and the mod's own files
    if (!ArchiveManager::MapArchiveFilePath(mPacks[size_t(map.packIndex)], Priority))
    {
        dbTracef("GAME -- Error, could not initialize scenario Pack '%s'", pack->GetUIName());
        return false;
    }
    mMappedPack = map.packIndex;
    return true;
}

void WorldManager::ShutdownScenarioPack()
{
    if (mMappedPack == -1)
    {
        return;
    }
    const ArchiveID pack = mPacks[size_t(std::exchange(mMappedPack, -1))];
    if (!ArchiveManager::UnMapArchiveFilePath(pack))
    {
        const Archive* archive = ArchiveManager::GetArchive(pack);
        dbFatal(__FILE__, __LINE__, "GAME -- Error, could not shutdown scenario Pack '%s'",
                archive ? archive->GetUIName() : u"");
    }
}

// Search --------------------------------------------------------------------------------------------------

void WorldManager::ScanScenarios(const std::string& folder, ScenarioDesc::ScenarioType type, DescList& list)
{
    AddScenarioFiles(folder, type, list);
    AddReferences(folder, type, list);
    AddPackedScenarios(folder, type, list);
}

void WorldManager::AddScenarioFiles(const std::string& folder, ScenarioDesc::ScenarioType type,
                                    DescList& list) const
{
    AssertMainThread();
    const bool withTestMaps = Plat::Options::Exist("testmaps");
    for (const std::string& file : FilePath::FindFiles(folder + "*.sgb", true, 2))
    {
        const std::string path = MakeKeyPath(file);
        ScenarioDesc scenario = MakeScenario(type);
        scenario.SetPath(path);
        if (!withTestMaps && path.find("\\test\\") != std::string::npos)
        {
            continue;
        }
        if (ReadScenarioInfo(scenario) >= OldestInfo)
        {
            list.push_back(std::move(scenario));
        }
    }
}

/// A reference shows a scenario once more, under other names. It finds those that are listed before it: a
/// mission no skirmish's.
void WorldManager::AddReferences(const std::string& folder, ScenarioDesc::ScenarioType type,
                                 DescList& list) const
{
    for (const std::string& file : FilePath::FindFiles(folder + "*.scenref", true, 2))
    {
        const std::string path = MakeKeyPath(file);
        LuaConfig config;
        std::string original;
        if (!LuaConfigSave::LoadLua(config, path))
        {
            dbTracef("GAME -- (worldmanager) Could not parse %s. Please check syntax.", path);
            continue;
        }
        if (!LCGetString(config, "scenario", original))
        {
            dbTracef("GAME -- (worldmanager) Error reading 'scenario' field in %s.", path);
            continue;
        }
        const ScenarioDesc* found = Find(mSinglePlayer, -1, original);
        found = found ? found : Find(mMultiplayer, -1, original);
        if (!found)
        {
            dbTracef("GAME -- (worldmanager) Cannot find original scenario \"%s\" referenced from %s",
                     original, path);
            continue;
        }
        ScenarioDesc scenario = MakeScenario(type);
        scenario.SetReferencedPath(found->path + ".sgb");
        if (ReadScenarioInfo(scenario) < OldestInfo)
        {
            continue;
        }

        const struct
        {
            const char* field;
            void (ScenarioDesc::*set)(std::u16string_view);
        } names[] = {{"scenarioname", &ScenarioDesc::SetName},
                     {"scenarioabbrname", &ScenarioDesc::SetShortName},
                     {"scenariodescription", &ScenarioDesc::SetDescription}};
        auto take = [&](const auto& name) {
            std::u16string key;
            if (!LCGetWString(config, name.field, key))
            {
                dbTracef("GAME -- (worldmanager) Error reading '%s' field in %s", name.field, path);
                return false;
            }
            (scenario.*name.set)(key);
            return true;
        };
        if (std::all_of(std::begin(names), std::end(names), take))
        {
            scenario.SetPath(path);
            list.push_back(std::move(scenario));
        }
    }
}

void WorldManager::AddPackedScenarios(const std::string& folder, ScenarioDesc::ScenarioType type,
                                      DescList& list) const
{
    fs::PathParts parts;
    fs::SplitPath(folder, parts);
    for (size_t i = 0; i < mPacks.size(); ++i)
    {
        const Archive* pack = ArchiveManager::GetArchive(mPacks[i]);
        const Archive::TOC contents = pack ? pack->FindTOCForAlias(parts.drive) : Archive::TOC_end;
        if (contents == Archive::TOC_end)
        {
            continue;
        }
        for (const std::string& file : pack->FileList(contents, parts.directory + "*.sgb"))
        {
            ScenarioDesc scenario = MakeScenario(type);
            scenario.SetPath(MakeKeyPath(folder + file));
            scenario.isInScenarioPack = true;
            scenario.packIndex = int32_t(i);
            scenario.SetPackName(pack->GetUIName());
            if (ReadScenarioInfo(scenario) >= OldestInfo)
            {
                list.push_back(std::move(scenario));
            }
        }
    }
}

// Look-up -------------------------------------------------------------------------------------------------

WorldManager::DescList WorldManager::GetAllScenarios() const
{
    DescList all = mSinglePlayer;
    all.insert(all.end(), mMultiplayer.begin(), mMultiplayer.end());
    return all;
}

ScenarioDesc WorldManager::FindScenarioDesc(int32_t pack, std::string_view name) const
{
    const ScenarioDesc* found = Find(mSinglePlayer, pack, name);
    found = found ? found : Find(mMultiplayer, pack, name);
    return found ? *found : ScenarioDesc::Null();
}

ScenarioDesc WorldManager::GetMap(const ScenarioDesc& scenario) const
{
    ScenarioDesc map = scenario;
    if (scenario.kind == ScenarioDesc::SavedGame)
    {
        map = FindScenarioDesc(-1, scenario.baseName);
    }
    return map.IsNull() ? scenario : map;
}

ScenarioDesc WorldManager::GetScenarioDesc(std::string_view name, bool multiplayer, int32_t pack) const
{
    ScenarioDesc found = FindScenarioDesc(pack, name);
    const bool isMultiplayer = found.scenarioType == ScenarioDesc::Multiplayer;
    return isMultiplayer == multiplayer ? found : ScenarioDesc::Null();
}

uint64_t WorldManager::GetScenarioFileTime(const ScenarioDesc& scenario)
{
    const std::string path = GetScenarioFilePath(scenario);
    return UnwrittenFiles::Get().Holds(path) ? UINT64_MAX : FilePath::GetFileModTime(path);
}

void WorldManager::SortByFileTime(DescList& list)
{
    std::vector<std::pair<uint64_t, size_t>> order;
    for (size_t i = 0; i < list.size(); ++i)
    {
        order.emplace_back(GetScenarioFileTime(list[i]), i);
    }
    std::stable_sort(order.begin(), order.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    DescList sorted;
    for (const auto& [time, index] : order)
    {
        sorted.push_back(std::move(list[index]));
    }
    list = std::move(sorted);
}
