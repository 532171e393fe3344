#include "app/StartupSteps.h"

#include "app/GameApp.h"
#include "app/Messages.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/GraphicsSettings.h"
#include "app/config/UserFolders.h"
#include "kits/calc/MathBox.h"
#include "kits/core/LogFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Logger.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/host/Window.h"
#include "kits/task/Scheduler.h"
#include "kits/vault/Archive.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Services.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "scene/SceneList.h"
#include "ui/CursorManager.h"
#include "world/WorldManager.h"

using InitList::EntryLoadVoid;
using InitList::NoLoad;
using InitList::NoUnload;

namespace
{
constexpr const char* settingsFile = "userdata:configuration.lua";

bool StartPlatform()
{
    std::u16string logFile;
    Plat::Options::Get("logto", logFile);
    if (!Plat::Logger::LogFileCreate(logFile))
    {
        dbTimeStampedTracefAux("GAME -- Plat::Logger::LogFileCreate( %s ) failure", logFile);
        ShowUserFolderFailure();
        return false;
    }
    if (int delay = 0; Plat::Options::Get("AppStartDelay", delay) && delay > 0)
    {
        Plat::Window::Sleep(unsigned(delay));
    }
    return true;
}

bool AddUserFolders()
{
    if (UserFolders::AddAliases())
    {
        return true;
    }
    dbTimeStampedTracefAux("GAME -- FilePath::AddAlias failure");
    ShowUserFolderFailure();
    return false;
}

void StartThreads()
{
    const uint32_t processors = Plat::GetLogicalProcessorCount();
    dbTimeStampedTracefAux("%d Logical Processors detected", processors);
    if (Plat::Options::Exist("nomultithreading") ||
        (!Plat::Options::Exist("multithreading") && processors < 2))
    {
        dbTimeStampedTracefAux("Multithreading Disabled");
        return;
    }
    dbTimeStampedTracefAux("Multithreading Enabled");
    XThread::Scheduler::Initialize();
}

/// With the option "debugwindow" the log has a window, whose place is remembered.
class DebugWindow
{
public:
    void Open()
    {
        Plat::Window::SetTitle("Halvorn");
        if (!Plat::Options::Exist("debugwindow"))
        {
            return;
        }
        int32_t place[4];
        for (int i = 0; i < 4; ++i)
        {
            if (!AppConfigFiles::Get()->user.GetInt(keys[i], place[i]))
            {
                std::fill(std::begin(place), std::end(place), -1);
                break;
            }
        }
        mIsOpen = Plat::Logger::DebugWindowCreate(place[0], place[1], place[2], place[3]);
    }

    void Close()
    {
        if (!mIsOpen)
        {
            return;
        }
        int place[4];
        Plat::Logger::DebugWindowGetPos(place[0], place[1], place[2], place[3]);
        for (int i = 0; i < 4; ++i)
        {
            AppConfigFiles::Get()->user.SetInt(keys[i], place[i]);
        }
        Plat::Logger::DebugWindowClose();
        mIsOpen = false;
    }

private:
    static constexpr const char* keys[] = {"debug_xpos", "debug_ypos", "debug_width", "debug_height"};
    bool mIsOpen = false;
};

/// Loads the cursors of the active mod.
void LoadCursors()
{
    std::vector<CursorListEntry> cursors;
    if (!CursorManager::Load(cursors))
    {
        dbTimeStampedTracefAux(
            "GAME -- WARNING: Cursors file failed to load (syntax error?) Running with no cursors.");
    }
    for (const CursorListEntry& cursor : cursors)
    {
        CursorManager::Instance()->LoadCursor(cursor.name.c_str(), cursor.hotspotX, cursor.hotspotY);
    }
}

/// With the option "filelog": lists of the files that the program opens.
class FileLogger
{
public:
    explicit FileLogger(FilePathLogger*& slot) : mSlot(slot) {}

    void Start()
    {
        if (!Plat::Options::Exist("filelog"))
        {
            return;
        }
        mSlot = new FilePathLogger;
        mSlot->LogFiles("Data", "Raw HD Data", "Files-EngineData.txt", false);
        mSlot->LogFiles("Data", "Mod HD Data", "Files-ModData.txt", false);
        mSlot->LogFiles("Data", nullptr, "Files-AllData.txt", false);
        mSlot->LogFiles(nullptr, nullptr, "Files-All.txt", true);
        FilePath::AddListener(listenerName, mSlot);
    }

    void Stop()
    {
        if (mSlot)
        {
            FilePath::RemoveListener(listenerName);
            delete std::exchange(mSlot, nullptr);
        }
    }

private:
    static constexpr const char* listenerName = "app listener";
    FilePathLogger*& mSlot;
};
}

bool StartupSteps::Check(bool succeeded, const char* what)
{
    if (!succeeded)
    {
        dbTimeStampedTracefAux("GAME -- %s returned failure", what);
    }
    return succeeded;
}

bool StartupSteps::SaveSettings()
{
    if (AppConfigFiles::Get()->isReadOnly)
    {
        return true;
    }
    const bool isSaved = Check(SystemConfig::Save(settingsFile), "SystemConfig::Save");
    return Check(AppConfigFiles::Get()->user.Save(), "ConfigFile::Save") && isSaved;
}

void StartupSteps::Register(GameApp& app)
{
    RegisterGlobal(app);
    RegisterDevices(app);
    RegisterModLoad(app);
    RegisterFrontEnd(app);
    RegisterProfile(app);
}

void StartupSteps::RegisterGlobal(GameApp& app)
{
    InitList::Manager& list = app.mData->globalInit;
    Add(list, "Platform", StartPlatform, [] { Plat::Logger::LogFileClose(0); });
    Add(list, "Config File", AppConfigFiles::Load, AppConfigFiles::Unload);
    Add(list, "Init XThread", EntryLoadVoid(StartThreads), XThread::Scheduler::Shutdown);

    const auto window = std::make_shared<DebugWindow>();
    Add(list, "Render Window", EntryLoadVoid([=] { window->Open(); }), [=] { window->Close(); });
    Add(list, "Scene", EntryLoadVoid([] { SceneList::Create(); }), SceneList::Destroy);
    Add(
        list, "MathBox",
        [] {
            constexpr int level = 6;
            return Check(MathBox::Initialize(Plat::Options::Exist("disableCPUextensions"), level),
                         "MathBox::Initialize( Plat::Options::Exist(\"disableCPUextensions\") )");
        },
        MathBox::Shutdown);
    Add(list, "ArchiveManager", EntryLoadVoid(ArchiveManager::Startup), ArchiveManager::Shutdown);
    Add(list, "Filesystem", AddUserFolders, UserFolders::RemoveAliases);
    Add(
        list, "Load Scheduler", [] { return Check(LoadScheduler::Startup(), "LoadScheduler::Startup()"); },
        LoadScheduler::Shutdown);

    const auto logger = std::make_shared<FileLogger>(app.mData->fileLogger);
    Add(list, "FileLogger", EntryLoadVoid([=] { logger->Start(); }), [=] { logger->Stop(); });

    const auto crashFile = std::make_shared<int>(0);
    Add(list, "System Config", EntryLoadVoid([=] {
            std::string path = settingsFile;
            if (FilePath::ConvertFromAlias(path, StreamWrite))
            {
                *crashFile = dbCrashAddCrashFile(path);
            }
            SystemConfig::Initialize();
        }),
        [=] {
            SystemConfig::Shutdown();
            dbCrashRemoveCrashFile(std::exchange(*crashFile, 0));
        });
    Add(list, "Load/Save Config Settings", EntryLoadVoid([] {
            // a run without rendering leaves a file without graphics settings
            const bool isLoaded = SystemConfig::Load(settingsFile, false);
            if (std::string path = settingsFile;
                !isLoaded && FilePath::GetFileType(path) == FilePlain && FilePath::ConvertFromAlias(path))
            {
                UserFolders::SetAside(Fault::ToWide(path));
            }
            const Dictionary::Key quality = GraphicsSettings::GetKey(GraphicsSettings::ShaderQuality);
            GraphicsSetup::SetHasSavedSettings(isLoaded &&
                                               SystemConfig::GetSetting(quality) != SystemConfig::NoValue);
        }),
        [] { SaveSettings(); });
}

void StartupSteps::RegisterModLoad(GameApp& app)
{
    InitList::Manager& list = app.mData->modLoadInit;
    Add(list, "World Manager", EntryLoadVoid(WorldManager::Create), WorldManager::Destroy);
    Add(list, "Campaign Manager", EntryLoadVoid([] {
            CampaignManager::Create();
            CampaignManager::Get()->LoadCampaigns();
        }),
        CampaignManager::Destroy);
    Add(list, "Cursors", EntryLoadVoid(LoadCursors), NoUnload);
}

void StartupSteps::RegisterFrontEnd(GameApp& app)
{
    InitList::Manager& list = app.mData->frontEndInit;
    Add(list, "Profile Reset", NoLoad, [] { PlayerProfileMan::Get()->SelectProfile(u"", ""); });
    Add(list, "FE Background", EntryLoadVoid([&app] { app.ChooseFEBackground(); }),
        [&app] { AppConfigFiles::Get()->user.SetInt("background", app.mData->feBackgroundEdition); });
}

void StartupSteps::RegisterProfile(GameApp& app)
{
    Add(app.mData->profileInit, "Campaign State",
        EntryLoadVoid([&app] { CampaignState::Create(app.mData->gameInfo); }), CampaignState::Destroy);
}
