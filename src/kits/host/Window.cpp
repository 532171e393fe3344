#include "kits/host/Window.h"

#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/App.h"
#include "kits/host/MessageWindow.h"
#include "kits/host/Time.h"
#include "kits/host/WindowEvents.h"

#include <SDL.h>
#include <dlfcn.h>
#include <link.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Plat::Window
{

namespace
{
constexpr int kFirstWidth = 1024;
constexpr int kFirstHeight = 768;

SDL_Window* gWindow = nullptr;
int gWidth = kFirstWidth;
int gHeight = kFirstHeight;
bool gIsVisible = false;
std::atomic<bool> gCloseRequested = false;
std::atomic<bool> gSignalled = false;

SDL_threadID gMainThread = 0;

void OnSignal(int number)
{
    if (gSignalled.exchange(true))
    {
        std::signal(number, SIG_DFL);
        std::raise(number);
    }
}

/// A signal that asks the program to end closes it. SDL's own message, in which other threads tell of a fatal
/// error, can be shown on any thread, but not on every display.
bool ShowMessageBox(std::u16string_view title, std::u16string_view text)
{
    std::optional<bool> isOk;
    if (SDL_ThreadID() == gMainThread)
    {
        isOk = ShowMessageWindow(title, text, gSignalled);
    }
    if (!isOk)
    {
        SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, Fault::ToNarrow(title).c_str(),
                                 Fault::ToNarrow(text).c_str(), nullptr);
    }
    return isOk.value_or(false);
}

void CatchSignals()
{
    static const bool once = [] {
        struct sigaction action
        {};
        action.sa_handler = OnSignal;
        action.sa_flags = SA_RESTART;
        sigaction(SIGINT, &action, nullptr);
        sigaction(SIGTERM, &action, nullptr);
        return true;
    }();
    (void)once;
}

void PresentFatalError(std::string_view text)
{
    if (gIsVisible)
    {
        ShowMessageBox(Fault::ToWide(SDL_GetWindowTitle(gWindow)), Fault::ToWide(text));
    }
}

/// Graphics drivers lose memory and thread data when they are unloaded, so they never are.
void KeepDriversLoaded()
{
    std::vector<std::string> modules;
    const auto collect = [](dl_phdr_info* module, size_t, void* list) {
        const std::string_view path = module->dlpi_name ? module->dlpi_name : "";
        if (path.find("/dri/") != path.npos || path.find("libEGL") != path.npos)
        {
            static_cast<std::vector<std::string>*>(list)->emplace_back(path);
        }
        return 0;
    };
    dl_iterate_phdr(collect, &modules);
    for (const std::string& path : modules)
    {
        dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
    }
}
}

/// The beginning of Xlib's XErrorEvent, whose header would bring a flood of macros.
struct DisplayError
{
    int type;
    void* display;
    unsigned long resource, serial;
    unsigned char code;
};

namespace
{
/// Xlib's own handlers call exit() in the middle of a frame. A window that was destroyed from outside is a
/// request to end; without its display the program can't even take the window down.
void CatchDisplayErrors()
{
    void* xlib = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
    if (!xlib)
    {
        return;
    }
    const auto install = [xlib](const char* setter, auto* handler) {
        if (void* set = dlsym(xlib, setter))
        {
            reinterpret_cast<void* (*)(decltype(handler))>(set)(handler);
        }
    };
    install(
        "XSetErrorHandler", +[](void*, DisplayError* error) {
            constexpr unsigned char badDrawable = 9;
            if (error->code == badDrawable && !gCloseRequested.exchange(true))
            {
                dbTimeStampedTracefAux("WINDOW -- the window is gone");
            }
            return 0;
        });
    install(
        "XSetIOErrorHandler", +[](void*) -> int {
            dbTimeStampedTracefAux("WINDOW -- the display is gone");
            std::_Exit(EXIT_FAILURE);
        });
    dlclose(xlib);
}

bool IsSet(const char* variable)
{
    const char* value = std::getenv(variable);
    return value && *value;
}

/// Where no display is named, the program draws for nobody, which is good for tests. One that is named but
/// can't be reached is a fault: somebody sits there and waits for the window.
bool ChooseDisplay()
{
    if (IsSet("SDL_VIDEODRIVER"))
    {
        return SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    }
    const bool isNamed = IsSet("DISPLAY") || IsSet("WAYLAND_DISPLAY");
    if (!isNamed)
    {
        dbTimeStampedTracefAux("WINDOW -- There is no display: DISPLAY and WAYLAND_DISPLAY are not set. The "
                               "pictures are drawn, but nobody sees them.");
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    }
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    {
        return false;
    }
    if (isNamed && std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen")
    {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        SDL_SetError("the display that DISPLAY or WAYLAND_DISPLAY names can't be reached");
        return false;
    }
    return true;
}
}

bool Setup(void* parent)
{
    if (gWindow)
    {
        return true;
    }
    if (parent)
    {
        return false;
    }

    CatchSignals();
    gMainThread = SDL_ThreadID();
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "0");
    if (!ChooseDisplay())
    {
        dbTimeStampedTracefAux("WINDOW -- no video: %s", SDL_GetError());
        return false;
    }

    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
    App::Application* application = App::GetApplication();
    const char* title = application ? application->GetName() : "";
    gWidth = kFirstWidth;
    gHeight = kFirstHeight;
    gWindow = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, gWidth, gHeight,
                               SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    gIsVisible = driver != "offscreen" && driver != "dummy";
    if (!gWindow)
    {
        const std::u16string reason = Fault::ToWide(SDL_GetError());
        dbTimeStampedTracefAux("WINDOW -- no window: %s", reason);
        ShowMessage(Fault::ToWide(title),
                    u"The game can't open its window. It needs a graphics driver with OpenGL 3.3.\n" +
                        reason);
        gIsVisible = false;
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return false;
    }
    if (driver == "x11")
    {
        CatchDisplayErrors();
    }
    dbSetFatalPresenter(PresentFatalError);
    Input::OnWindowOpened();
    return true;
}

void Show()
{
    if (gWindow)
    {
        SDL_ShowWindow(gWindow);
    }
}

void Shutdown()
{
    if (!gWindow)
    {
        return;
    }
    Input::OnWindowClosing();
    dbSetFatalPresenter(nullptr);
    KeepDriversLoaded();
    SDL_DestroyWindow(gWindow);
    gWindow = nullptr;
    gIsVisible = false;
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void ResetState()
{
    gCloseRequested = false;
    gSignalled = false;
    gWidth = kFirstWidth;
    gHeight = kFirstHeight;
}

void ProcessMessages()
{
    CatchSignals();
    SDL_Event event;
    while (gWindow && SDL_PollEvent(&event))
    {
        if (event.type == SDL_QUIT ||
            (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_CLOSE))
        {
            gCloseRequested = true;
        }
        Ime::TakeEvent(event);
        Input::TakeEvent(event);
    }
    dbFlushQueuedMessages();
}

bool IsActive()
{
    if (!gIsVisible)
    {
        return true;
    }
    const Uint32 flags = SDL_GetWindowFlags(gWindow);
    return (flags & SDL_WINDOW_INPUT_FOCUS) && !(flags & SDL_WINDOW_MINIMIZED);
}

bool ShutdownRequested()
{
    return gCloseRequested || gSignalled;
}

void SetTitle(const char* title)
{
    if (gWindow)
    {
        SDL_SetWindowTitle(gWindow, title);
    }
}

void Sleep(unsigned milliseconds)
{
    Time::GetClock().Sleep(milliseconds);
}

bool ShowMessage(std::u16string_view title, std::u16string_view text)
{
    dbTimeStampedTracefAux("MESSAGE -- %s: %s", title, text);
    return gIsVisible && ShowMessageBox(title, text);
}

namespace
{
void KeepSize(int width, int height)
{
    gWidth = std::max(width, 1);
    gHeight = std::max(height, 1);
}
}

void SetWindowSize(int x, int y, int width, int height)
{
    KeepSize(width, height);
    if (!gWindow)
    {
        return;
    }
    SDL_SetWindowMouseGrab(gWindow, SDL_FALSE);
    SDL_SetWindowFullscreen(gWindow, 0);
    SDL_SetWindowSize(gWindow, gWidth, gHeight);
    const int middle = SDL_WINDOWPOS_CENTERED_DISPLAY(std::max(SDL_GetWindowDisplayIndex(gWindow), 0));
    const bool isPlaced = x != 0 || y != 0;
    SDL_SetWindowPosition(gWindow, isPlaced ? x : middle, isPlaced ? y : middle);
}

void SetFullscreenSize(int width, int height)
{
    KeepSize(width, height);
    if (!gWindow)
    {
        return;
    }
    SDL_SetWindowFullscreen(gWindow, SDL_WINDOW_FULLSCREEN_DESKTOP);
    SDL_SetWindowMouseGrab(gWindow, SDL_TRUE);
}

void TakeWindowFocus()
{
    if (gWindow)
    {
        SDL_RaiseWindow(gWindow);
    }
}

unsigned GetWidth()
{
    return unsigned(gWidth);
}

unsigned GetHeight()
{
    return unsigned(gHeight);
}

float GetAspectRatio()
{
    return float(gWidth) / float(gHeight);
}

Area FitFrame(int width, int height)
{
    const int fittedWidth = std::min(width, (height * gWidth + gHeight / 2) / gHeight);
    const int fittedHeight = std::min(height, (width * gHeight + gWidth / 2) / gWidth);
    return {(width - fittedWidth) / 2, (height - fittedHeight) / 2, fittedWidth, fittedHeight};
}

void Render()
{
    Ime::Render();
}

SDL_Window* GetSDLWindow()
{
    return gWindow;
}

bool IsVisible()
{
    return gIsVisible;
}

}
