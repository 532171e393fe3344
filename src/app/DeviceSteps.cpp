#include "app/FeatureNetwork.h"
#include "app/GameApp.h"
#include "app/GraphicsStart.h"
#include "app/ImeDrawing.h"
#include "app/Messages.h"
#include "app/StartupSteps.h"
#include "app/config/AppConfigFiles.h"
#include "app/console/AppLogFiles.h"
#include "app/console/Console.h"
#include "app/console/LuaMemoryLib.h"
#include "app/console/LuaWatcher.h"
#include "dca/ActionDatabase.h"
#include "dca/CommandDatabase.h"
#include "fx/FXManager.h"
#include "kits/calc/Text.h"
#include "kits/core/DebugRender.h"
#include "kits/core/Inv.h"
#include "kits/core/LuaLibraries.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "physics/game/PhysicsCommands.h"
#include "renderanim/commands/SoundCommands.h"
#include "renderanim/startup/Init.h"
#include "scene/RenderConfig.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "text/FontTypefaceWin.h"
#include "ui/CursorManager.h"
#include "ui/DebugRenderProxyImp.h"
#include "ui/Movie.h"
#include "ui/StatGraphRenderer.h"

using InitList::EntryLoadVoid;
using InitList::NoLoad;
using InitList::NoUnload;

namespace
{
constexpr const char* appInput = "App";

bool HasLowModels()
{
    return Plat::Options::Exist("fastload") || SystemConfig::GetSetting("ModelQuality") != 1;
}

bool StartMod(bool isDeveloper)
{
    std::u16string language, mod = u"OstraHvn";
    Utf8ToWide(AppConfigFiles::Get()->language, language);
    if (std::string current; AppConfigFiles::Get()->user.GetString("currentmod", current))
    {
        mod = Localizer::String2LocString(current);
    }
    Plat::Options::Get("mod", mod);

    constexpr uint32_t fullRate = 44100;
    const bool isFastLoad = Plat::Options::Exist("fastload");
    QualitySettings quality;
    quality.lowSound = isFastLoad || SystemConfig::GetSetting("SoundFrequency") < fullRate;
    quality.lowModels = HasLowModels();

    if (ModInterface::Create(language) && ModInterface::i()->Initialize(mod, quality, isDeveloper))
    {
        return true;
    }
    dbTimeStampedTracefAux("GAME -- Failed to initialize mod %ws.", mod);
    dbTimeStampedTracefAux("FE -- Failed to init MOD!");
    ShowFailure(u"The game \"" + mod +
                u"\" can't be loaded from the folder \"Data\" beside the program: it is missing "
                u"there, or damaged.");
    ModInterface::Release();
    return false;
}

void StopMod()
{
    ModInterface::i()->Shutdown(false);
    ModInterface::Release();
}

bool IsOnlyInstance()
{
    if (Plat::Options::Exist("multiple_instances"))
    {
        return true;
    }
    char guid[256];
    if (!GUIDToString(guid, sizeof(guid), Plat::App::GetApplication()->GetGuid(), true))
    {
        dbTimeStampedTracefAux("GAME -- Failed to convert the GUID to a string");
        return false;
    }
    if (!Plat::System::AcquireInstanceLock(guid))
    {
        dbTimeStampedTracefAux("UNIQUECHECK -- Duplicate instance of app");
        AppConfigFiles::Get()->isReadOnly = true; // the other one may have changed them meanwhile
        ShowMessage(2856, 2857);
        return false;
    }
    return true;
}

bool IsAllowedByParents()
{
    const bool isAllowed = Plat::System::VerifyParentalAccess();
    if (!isAllowed)
    {
        ShowMessage(2750, 2751);
    }
    return isAllowed;
}

bool HasEnoughMemory()
{
    constexpr uint32_t leastPhysical = 500, leastTogether = 1100; // MB
    uint32_t physical = 0, pagefile = 0, addresses = 0;
    const bool isPhysicalKnown = Plat::System::GetPhysicalMemoryTotal(physical);
    const bool isPagefileKnown = Plat::System::GetPagefileMemoryTotal(pagefile);
    Plat::System::GetVirtualAddressSpaceTotal(addresses);
    dbTimeStampedTracefAux(
        "GAME -- Available memory: %ldMB Physical RAM, %ldMB Pagefile, %i Virtual Address Space", physical,
        pagefile, addresses);
    if (isPhysicalKnown && physical < leastPhysical)
    {
        ShowMessage(300, 303, u"Error", u"Memory error");
        return false;
    }
    if (isPhysicalKnown && isPagefileKnown && physical + pagefile < leastTogether)
    {
        ShowMessage(300, 304, u"Error", u"Pagefile error");
        return false;
    }
    return true;
}

/// The state in which the console and the menus run their scripts.
class GlobalLuaState
{
public:
    explicit GlobalLuaState(const bool& isDeveloper) : mIsDeveloper(isDeveloper) {}

    void Start()
    {
        static const bool once = [] {
            CoreLua::RegisterLibraries();
            LuaLibMan::AddLibrary(LuaMemoryLib::Name, new LuaMemoryLib);
            LuaLibMan::AddLibrary(LuaLCWatcherLib::Name, new LuaLCWatcherLib);
            return true;
        }();
        (void)once;
        GlobalLua::Initialize();
        LuaConfig& state = *GlobalLua::GetState();
        for (const char* library :
             {"app", LuaMemoryLib::Name, LUALIB_STATGRAPH, LUALIB_SYSTEMCONFIG, LUALIB_WARNING})
        {
            state.RegisterLibrary(library);
        }
        LuaDrawKit::Initialize(state);
        if (mIsDeveloper)
        {
            for (const char* library :
                 {LuaConfig::STDLIB_IO, LuaConfig::STDLIB_DEBUG, LuaConfig::STDLIB_OS, LUALIB_CHEATMENU,
                  LUALIB_DEBUGRENDER, LUALIB_INVENTORY, LUALIB_RENDERSTATS, "ShaderStats", "VTune"})
            {
                state.RegisterLibrary(library);
            }
        }
    }

    static void Stop()
    {
        LuaDrawKit::Shutdown();
        GlobalLua::Shutdown();
    }

private:
    const bool& mIsDeveloper;
};

void StartWatcher()
{
    LuaWatcher::Create();
    GlobalLua::GetState()->RegisterLibrary(LuaLCWatcherLib::Name);
}

void StopWatcher()
{
    GlobalLua::GetState()->DeRegisterLibrary(LuaLCWatcherLib::Name);
    LuaWatcher::Destroy();
}

void StartFonts()
{
    FontDB::Create();
    FontDB& fonts = *FontDB::Instance();
    fonts.RegisterFactory(std::make_unique<FontTypefaceFactoryWin>());
    fonts.RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
    if (!Plat::Options::Exist("nofonts"))
    {
        fonts.LoadAll();
    }
}

/// The language's text 280 says whether its input method editor is of use.
void StartLocale()
{
    if (Localizer::CompareEqual(Localizer::GetString(280), u"disable"))
    {
        Plat::Input::DisableIME();
    }
}

void StartProfiles(AppProfileObserver& observer)
{
    PlayerProfileMan::Create();
    PlayerProfileMan::Get()->AddObserver(&observer);
}

void StopProfiles(AppProfileObserver& observer)
{
    PlayerProfileMan::Get()->RemoveObserver(&observer);
    PlayerProfileMan::Destroy();
}

bool StartModels()
{
    if (!StartupSteps::Check(ra::Init::Setup("Data:"), "ra::Init::Setup( \"Data:\" )"))
    {
        return false;
    }
    ra::Init::SetModelQuality(HasLowModels()); // asked anew: the first start has only now chosen settings
    CreateRenderConfigCallback();
    return true;
}

void StopModels()
{
    DestroyRenderConfigCallback();
    ra::Init::Shutdown();
}

bool StartScreens(RenderProxy* renderer, UI::ScreenManager::InputFn onInput)
{
    if (!StartupSteps::Check(UI::ScreenManager::i()->Initialize(renderer, "DATA:Art\\UI\\", false),
                             "UI::ScreenManager::Initialize( m_pRender, \"DATA:Art\\\\UI\\\\\", false )"))
    {
        return false;
    }
    UI::ScreenManager::i()->BindInput(appInput, std::move(onInput), 1);
    return true;
}

void StopScreens()
{
    UI::ScreenManager::i()->UnbindInput(appInput);
    UI::ScreenManager::i()->Flush();
    UI::ScreenManager::i()->Shutdown();
}

class DebugDrawing
{
public:
    void Start()
    {
        mRenderer = std::make_unique<DebugRenderProxyImp>();
        DebugRender::Register(mRenderer.get());
    }

    void Stop()
    {
        DebugRender::Unregister(mRenderer.get());
        mRenderer.reset();
    }

private:
    std::unique_ptr<DebugRenderProxyImp> mRenderer;
};

bool StartCursors()
{
    return StartupSteps::Check(Cursor::Setup(Cursor::MODE_Platform),
                               "Cursor::Setup( Cursor::MODE_Platform )");
}

bool StartEffects()
{
    return StartupSteps::Check(FXManager::Initialize(),
                               "FXManager::Initialize( \"Data:ART\\FX\\\", false, bFXLogging, NULL )");
}

void StartStatGraph(GameAppData& data)
{
    data.statGraphRenderer = std::make_unique<StatGraphRenderer>();
    data.statGraphFile.reset(StatgraphFile::Create());
    StatGraph::Register(data.statGraphRenderer.get());
}

bool StartMovies()
{
    return StartupSteps::Check(ra::MovieManager::Initialize(), "ra::MovieManager::Initialize()");
}

bool StartConsole(Console::ShownFunction onShown)
{
    ConfigFile& config = AppConfigFiles::Get()->application;
    config.SetSection("global");
    std::string key, font;
    for (const auto& [name, value] : {std::pair("consoleKey", &key), std::pair("consoleFont", &font)})
    {
        if (!config.GetString(name, *value))
        {
            dbTimeStampedTracefAux("GAME -- Missing '%s' from application config file.", name);
            return false;
        }
    }
    if (!Console::Create(std::move(onShown), key.c_str(), font.c_str()))
    {
        dbTimeStampedTracefAux("GAME -- Failed to initialize console");
        return false;
    }
    return true;
}
}

bool StartupSteps::StartCommands()
{
    if (!Check(dca::CommandBPDatabase::Setup("Data:"), "dca::CommandBPDatabase::Setup( \"Data:\" )"))
    {
        return false;
    }
    if (!Check(dca::ActionDatabase::Setup("Data:art\\actions\\"),
               "dca::ActionDatabase::Setup( \"Data:art\\actions\\\", true )"))
    {
        dca::CommandBPDatabase::Shutdown();
        return false;
    }
    if (!Check(SoundCommandFunction_Register(), "SoundCommandFunction_Register()") ||
        !Check(GamePhy::RegisterPhysicsCommands(), "GamePhy::RegisterDcaCommands()"))
    {
        StopCommands();
        return false;
    }
    return true;
}

void StartupSteps::StopCommands()
{
    dca::ActionDatabase::Destroy();
    dca::CommandBPDatabase::Shutdown();
}

void StartupSteps::RegisterDevices(GameApp& app)
{
    GameAppData& data = *app.mData;
    InitList::Manager& list = data.loadDevicesInit;
    const auto lua = std::make_shared<GlobalLuaState>(data.devMode);
    const auto graphics = std::make_shared<GraphicsStart>(data.renderUi, data.renderWorld);
    const auto debugDrawing = std::make_shared<DebugDrawing>();
    AppProfileObserver& observer = data.profileObserver;
    const auto onInput = [&app](const Plat::InputEvent& event, bool taken) {
        return app.OnInput(event, taken);
    };
    const auto onConsoleShown = [&app](bool isShown) { app.OnConsoleShown(isShown); };
    const auto stopStatGraph = [&app, &data] {
        StatGraph::Unregister(data.statGraphRenderer.get());
        app.SetStatGraphFileOutput(false);
        data.statGraphRenderer.reset();
        data.statGraphFile.reset();
    };

    // clang-format off
    Add(list, "ModManager", [&data] { return StartMod(data.devMode); }, StopMod);
    Add(list, "Resource Tags", NoLoad, NoUnload);
    Add(list, "Warnings", EntryLoadVoid([&data] { AppLogFiles::Create(data.devMode); }), AppLogFiles::Destroy);
    Add(list, "Locale System", EntryLoadVoid(StartLocale), NoUnload);
    Add(list, "Unique Check", IsOnlyInstance, NoUnload);
    Add(list, "Parental Control", IsAllowedByParents, NoUnload);
    Add(list, "NetworkGlobal", EntryLoadVoid(FeatureNetwork::Start), FeatureNetwork::Stop);
    Add(list, "App Lua", EntryLoadVoid([=] { lua->Start(); }), GlobalLuaState::Stop);
    Add(list, "Lua Tools", EntryLoadVoid(StartWatcher), StopWatcher);
    Add(list, "Profile Manager", EntryLoadVoid([&observer] { StartProfiles(observer); }),
        [&observer] { StopProfiles(observer); });
    Add(list, "System Tests", HasEnoughMemory, NoUnload);
    Add(list, "Command DB", StartCommands, StopCommands);
    Add(list, "Graphics", [=] { return graphics->Load(); }, [=] { graphics->Unload(); });
    Add(list, "LiveNetwork", NoLoad, NoUnload);
    Add(list, "Render Anim", StartModels, StopModels);
    Add(list, "Inventory", EntryLoadVoid([] { Inv::Setup(true); }), Inv::Shutdown);
    Add(list, "UI System", [=, &data] { return StartScreens(data.renderProxy.get(), onInput); }, StopScreens);
    Add(list, "Debug Render", EntryLoadVoid([=] { debugDrawing->Start(); }), [=] { debugDrawing->Stop(); });
    Add(list, "Fonts", EntryLoadVoid(StartFonts), FontDB::Destroy);
    Add(list, "Cursor", StartCursors, CursorManager::Shutdown);
    Add(list, "Special FX", StartEffects, FXManager::ShutDown);
    Add(list, "IME Input", ImeDrawing::Load, ImeDrawing::Unload);
    Add(list, "Statgraph", EntryLoadVoid([&data] { StartStatGraph(data); }), stopStatGraph);
    Add(list, "Debug Console", [=] { return StartConsole(onConsoleShown); }, Console::Destroy);
    Add(list, "Movie Manager", StartMovies, ra::MovieManager::Shutdown);
    // clang-format on
}
