#pragma once

#include "kits/core/InitList.h"

class GameApp;

/// Everything that the program starts and stops, in order. What a later step needs is started by an earlier
/// one, so all stops in reverse.
///
///   GlobalInit        once per process
///   LoadDevicesInit   for each run: a restart goes through it again
///   ModLoadInit       by the front end while it shows its loading screen
///   FrontEndInit      with the front end
///   ProfileInit       while a player's profile is the current one
class StartupSteps
{
public:
    /// Fills the application's five lists.
    static void Register(GameApp& app);

    /// The player's settings and Local.ini; also the last thing that a run does with them.
    static bool SaveSettings();

    /// Passes the result on, and traces a failure.
    static bool Check(bool succeeded, const char* what);

private:
    static void RegisterGlobal(GameApp& app);
    static void RegisterDevices(GameApp& app);
    static void RegisterModLoad(GameApp& app);
    static void RegisterFrontEnd(GameApp& app);
    static void RegisterProfile(GameApp& app);

    template<class Load, class Unload>
    static void Add(InitList::Manager& list, const char* name, Load load, Unload unload)
    {
        list.Register(new InitList::EntryTemplate(std::move(load), std::move(unload)), name);
    }

    static bool StartCommands();
    static void StopCommands();
};
