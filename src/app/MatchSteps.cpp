#include "app/MatchSteps.h"

#include "app/SoundStart.h"
#include "app/config/AppConfigFiles.h"
#include "app/console/Console.h"
#include "app/console/LuaWatcher.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/GameObjLoader.h"

namespace
{
LuaConfig* GetMissionState()
{
    return GameObj::Get()->GetWorld()->GetSimManager().GetVesk()->GetState();
}

/// A key that opens the console on the mission's scripts.
bool AddConsoleKey()
{
    constexpr MathPrim::PackedColour background = 0xE1505050;
    AppConfigFiles* files = AppConfigFiles::Get();
    Console* console = Console::Get();
    if (!Plat::Options::Exist("dev") || !files || !console)
    {
        return true;
    }
    files->application.SetSection("global");
    std::string key;
    if (files->application.GetString("consoleKey_VESK", key))
    {
        console->AddStateKey(key.c_str(), GetMissionState(), background);
    }
    else
    {
        dbTimeStampedTracefAux("GAME -- Missing 'consoleKey_VESK' from application config file.");
    }
    return true;
}

void RemoveConsoleKey()
{
    if (Console* console = Console::Get())
    {
        console->RemoveStateKeys(GetMissionState());
    }
}

bool StartWatching()
{
    if (LuaWatcher* watcher = LuaWatcher::Get())
    {
        watcher->OnVeskStartup(*GetMissionState());
    }
    return true;
}

void StopWatching()
{
    if (LuaWatcher* watcher = LuaWatcher::Get())
    {
        watcher->OnVeskShutdown();
    }
}
}

void MatchSteps::Register()
{
    using namespace GameObjLoader;
    GameObjLoader::Register("Sound initialization", Before, &AppInit::InitSound, &AppInit::ShutdownSound);
    GameObjLoader::Register("Session", After, &AddConsoleKey, &RemoveConsoleKey);
    GameObjLoader::Register("Vesk System Step 2", After, &StartWatching, &StopWatching);
}
