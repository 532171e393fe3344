#include "app/MainLoop.h"

#include "app/Messages.h"
#include "kits/calc/FloatState.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/host/App.h"
#include "kits/host/File.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/host/Window.h"

namespace
{
constexpr int platformFailed = -1000;
constexpr int crashed = -10;

/// Options that take no value.
constexpr std::string_view switches[] = {"AutoConfig",
                                         "configtest",
                                         "containerDebug",
                                         "debugwindow",
                                         "dev",
                                         "disableCPUextensions",
                                         "donkey",
                                         "fastload",
                                         "filelog",
                                         "forceactive",
                                         "fxloadimmediate",
                                         "multiple_instances",
                                         "multithreading",
                                         "noappwindow",
                                         "nocounterattack",
                                         "nodisplacement",
                                         "nofonts",
                                         "nofx",
                                         "noLitter",
                                         "nolod",
                                         "nomovies",
                                         "nomultithreading",
                                         "nophysics",
                                         "nophysicsthreads",
                                         "nopingcache",
                                         "noprecache",
                                         "norender",
                                         "nosessionthread",
                                         "nosound",
                                         "noStreamContainers",
                                         "noterrainshells",
                                         "noterrainspecular",
                                         "notextures",
                                         "nulldevice",
                                         "ObjectScarDebug",
                                         "perftest",
                                         "pressanykey",
                                         "rulesdebug",
                                         "startpaused",
                                         "sync_high",
                                         "takefocus",
                                         "testmaps",
                                         "unlock_all_missions",
                                         "veskWarnings",
                                         "window"};

/// Sets up options, folders, window and input, and shuts down whatever it has set up.
class Platform
{
public:
    bool Setup(const char* title)
    {
        using namespace Plat;
        if (!Begin(Options::Setup("runoptions.cfg", switches), Options::Shutdown))
        {
            return false;
        }
        const bool hasUserFolder = Begin(File::Setup(title), File::Shutdown);
        const bool hasWindow = Options::Exist("noappwindow") || Begin(Window::Setup(), Window::Shutdown);
        if (!hasUserFolder)
        {
            ShowUserFolderFailure();
        }
        return hasUserFolder && hasWindow && Begin(Input::Setup(false), Input::Shutdown);
    }

    ~Platform()
    {
        while (mCount > 0)
        {
            mShutdowns[--mCount]();
        }
    }

private:
    bool Begin(bool isSetUp, void (*shutdown)())
    {
        if (isSetUp)
        {
            mShutdowns[mCount++] = shutdown;
        }
        return isSetUp;
    }

    void (*mShutdowns[4])();
    int mCount = 0;
};

/// Handlers of log lines run on this thread alone.
class MessageThread
{
public:
    MessageThread() { dbEnableQueuedMessages(true); }
    ~MessageThread() { dbEnableQueuedMessages(false); }
};

void PollInput(Plat::App::Application& application)
{
    constexpr unsigned idleTime = 50; // ms
    Plat::Window::ProcessMessages();
    if (Plat::Window::IsActive() || application.RunWhenInactive())
    {
        Plat::Input::Poll();
    }
    else if (application.SleepWhenInactive())
    {
        Plat::Window::Sleep(idleTime);
    }
}

int RunOnPlatform(Plat::App::Application& application)
{
    const MessageThread messages;
    Plat::Window::ProcessMessages(); // from here on a request to quit is noticed
    if (const int code = application.Init())
    {
        dbTimeStampedTracefAux("APP -- The Application Failed to Initialize, code: %i", code);
        return code;
    }
    do
    {
        application.ClearRestart();
        if (const int code = application.StartRun())
        {
            dbTimeStampedTracefAux("APP -- The application failed to initialize it's devices, code: %i",
                                   code);
            application.Shutdown();
            return code;
        }
        do
        {
            if (!Crt::RestoreFloatState())
            {
                dbTimeStampedTracefAux("APP -- Resetting fp control word.");
            }
            PollInput(application);
        } while (application.Update());
        application.StopRun();
    } while (application.IsRestartRequested());
    return application.Shutdown();
}
}

int RunApplication()
{
    Plat::App::Application& application = *Plat::App::GetApplication();
    Platform platform;
    if (!platform.Setup(application.GetName()))
    {
        dbTimeStampedTracefAux("APP -- The Application Failed to Initialize the Platform");
        return platformFailed;
    }
    const int code = RunOnPlatform(application);
    if (code != 0 && !Plat::Options::Exist("Init")) // nobody may be there to close a script's messages
    {
        ShowUntoldFailure();
    }
    return code;
}

int RunApplicationGuarded()
{
    int result = -1;
    const auto run = [](void* out) { *static_cast<int*>(out) = RunApplication(); };
    if (!dbCrash::CallFunctionSafe(run, &result))
    {
        Plat::System::ExitNow(crashed);
    }
    return result;
}
