#include "kits/pack/ModInterface.h"

#include <map>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/pack/ModSetup.h"
#include "kits/vault/FilePath.h"
#include "kits/world/PropertyBags.h"

namespace
{
constexpr int GameFiles = 10, ModFiles = 50; // priorities: what the mod brings replaces what the game has
constexpr const char* GameSource = "Raw HD Data";
constexpr const char* ModSource = "Mod HD Data";

using LibraryMaker = std::unique_ptr<ModLibrary> (*)();
std::map<std::string, LibraryMaker, std::less<>>& GetLibraries()
{
    static std::map<std::string, LibraryMaker, std::less<>> libraries;
    return libraries;
}

std::unique_ptr<ModInterface>& GetInstance()
{
    static std::unique_ptr<ModInterface> instance;
    return instance;
}

/// The name comes from the command line or a settings file, and becomes part of paths.
bool IsFileName(const std::string& name)
{
    return !name.empty() && name.find_first_of("/\\:") == name.npos && name.find("..") == name.npos;
}

void AddDataFolders(const std::string& mod, bool canWrite)
{
    const int mode = canWrite ? StreamReadWrite : StreamRead;
    FilePath::AddAlias("data", GameSource, GameFiles, FilePathHD::Create("Data\\", mode, false, false));
    FilePath::AddAlias("movies", GameSource, GameFiles,
                       FilePathHD::Create("Data\\Movies\\", StreamRead, false, false));
    const std::string folder = "Mods\\" + mod + "\\Data";
    if (FilePath::GetFileType(folder) == FileFolder)
    {
        FilePath::AddAlias("data", ModSource, ModFiles, FilePathHD::Create(folder, mode, false, false));
    }
}

void RemoveDataFolders()
{
    FilePath::RemoveAlias("data", ModSource);
    FilePath::RemoveAlias("data", GameSource);
    FilePath::RemoveAlias("movies", GameSource);
}
}

const ModDataPack ModDataPack::Invalid{};

void RegisterModLibrary(const char* modName, std::unique_ptr<ModLibrary> (*create)())
{
    GetLibraries()[modName] = create;
}

struct ModInterface::Data
{
    bool isOpen = false;
    bool hasGame = false, hasScore = false;
    std::shared_ptr<const ModuleFile> module;
    std::unique_ptr<ModSetup> setup;
    std::unique_ptr<ModLibrary> library;

    ModLibrary* GetGame() const { return hasGame ? library.get() : nullptr; }
};

ModInterface::ModInterface() : mData(std::make_unique<Data>()) {}

ModInterface::~ModInterface()
{
    CloseMod();
}

bool ModInterface::Create(const std::u16string& language)
{
    if (!GetInstance())
    {
        GetInstance() = std::make_unique<ModInterface>();
    }
    return Localizer::Setup(Fault::ToNarrow(language));
}

ModInterface* ModInterface::i()
{
    return GetInstance().get();
}

void ModInterface::Release()
{
    if (!GetInstance())
    {
        return;
    }
    GetInstance().reset();
    Localizer::Shutdown();
}

bool ModInterface::Initialize(const std::u16string& modName, const QualitySettings&, bool dev)
{
    AssertMainThread();
    const std::string name = Fault::ToNarrow(modName);
    CloseMod();
    if (!IsFileName(name))
    {
        dbTimeStampedTracefAux("MOD -- '%s' is no name of a mod", name);
        return false;
    }
    mData->isOpen = true;
    AddDataFolders(name, dev);
    Localizer::ResReload();
    if (OpenMod(name))
    {
        return true;
    }
    CloseMod();
    return false;
}

bool ModInterface::OpenMod(const std::string& name)
{
    if (!PropertyBagGroupManager::Instance()->LoadAll())
    {
        dbTimeStampedTracefAux("MOD -- No property groups in the game's data");
        return false;
    }
    auto module = std::make_shared<ModuleFile>();
    if (!module->Read(name))
    {
        return false;
    }
    const auto maker = GetLibraries().find(module->description.libraryFile);
    if (maker == GetLibraries().end())
    {
        dbTimeStampedTracefAux("MOD -- There is no library '%s'", module->description.libraryFile);
        return false;
    }
    mData->library = maker->second();
    mData->module = std::move(module);
    mData->setup = std::make_unique<ModSetup>(mData->module);
    return true;
}

void ModInterface::CloseMod()
{
    if (!mData->isOpen)
    {
        return;
    }
    DestroyGame();
    mData->setup.reset();
    mData->module.reset();
    mData->library.reset();
    PropertyBagGroupManager::Instance()->UnloadAll();
    RemoveDataFolders();
    mData->isOpen = false;
}

void ModInterface::Shutdown(bool)
{
    AssertMainThread();
    CloseMod();
}

bool ModInterface::SetupBegin(bool fresh)
{
    if (mData->setup && fresh)
    {
        mData->setup->Reset();
    }
    return mData->setup != nullptr;
}

void ModInterface::SetupEnd() {} // the match reads the set-up after it was closed

DLLSetupInterface* ModInterface::SetupGet()
{
    return mData->setup.get();
}

const ModDescription* ModInterface::ActiveMod() const
{
    return mData->module ? &mData->module->description : nullptr;
}

const char* ModInterface::ModInfo() const
{
    return mData->module ? mData->module->description.version.c_str() : "";
}

std::vector<ScenarioPackEntry> ModInterface::GetScenarioPackList() const
{
    return mData->module ? mData->module->scenarioPacks : std::vector<ScenarioPackEntry>();
}

bool ModInterface::IsScenarioCompatible(const char* modName) const
{
    return !modName || !*modName || (mData->module && mData->module->AnswersTo(modName));
}

// The match -----------------------------------------------------------------------------------------------

bool ModInterface::CreateGame(SimEngineInterface* engine, const std::u16string& scenario)
{
    AssertMainThread();
    DestroyGame();
    mData->hasGame = mData->library && mData->library->CreateGame(engine, *mData->setup, scenario);
    return mData->hasGame;
}

void ModInterface::ScoreCreate()
{
    mData->hasScore = mData->hasGame;
}

void ModInterface::ScoreDestroy()
{
    mData->hasScore = false;
}

void ModInterface::DestroyGame()
{
    AssertMainThread();
    mData->hasScore = false;
    if (mData->hasGame)
    {
        mData->library->DestroyGame();
    }
    mData->hasGame = false;
}

DLLSimInterface* ModInterface::SimInterface()
{
    return mData->GetGame() ? mData->GetGame()->Sim() : nullptr;
}

DLLAIInterface* ModInterface::AIInterface()
{
    return mData->GetGame() ? mData->GetGame()->AI() : nullptr;
}

DLLGuiInterface* ModInterface::GuiInterface()
{
    return mData->GetGame() ? mData->GetGame()->Gui() : nullptr;
}

DLLSimVisInterface* ModInterface::SimVisInterface()
{
    return mData->GetGame() ? mData->GetGame()->SimVis() : nullptr;
}

DLLScoreInterface* ModInterface::ScoreGet()
{
    return mData->hasScore ? mData->library->Score() : nullptr;
}

DLLNISEngineInterface* ModInterface::NISEngineInterface()
{
    return mData->GetGame() ? mData->GetGame()->NISEngine() : nullptr;
}

DLLSplineInterface* ModInterface::SplineInterface()
{
    return mData->GetGame() ? mData->GetGame()->Spline() : nullptr;
}

DLLWaypointInterface* ModInterface::WaypointInterface()
{
    return mData->GetGame() ? mData->GetGame()->Waypoint() : nullptr;
}

DLLAtmosphereInterface* ModInterface::AtmosphereInterface()
{
    return mData->GetGame() ? mData->GetGame()->Atmosphere() : nullptr;
}

DLLWeatherInterface* ModInterface::WeatherInterface()
{
    return mData->GetGame() ? mData->GetGame()->Weather() : nullptr;
}

DLLTerrainInterface* ModInterface::TerrainInterface()
{
    return mData->GetGame() ? mData->GetGame()->Terrain() : nullptr;
}

DLLDCAInterface* ModInterface::DCAInterface()
{
    return mData->GetGame() ? mData->GetGame()->DCA() : nullptr;
}
