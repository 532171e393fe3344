// A frame of the whole program while nothing happens, without a device; and the way to the first one.

#include "app/GameApp.h"
#include "kits/fault/Fault.h"
#include "kits/host/File.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/host/TestHost.h"
#include "kits/host/Window.h"
#include "kits/pack/ModInterface.h"
#include "mods/halvorn/Library.h"
#include "tests/support/EmptyFrontEnd.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace
{
// Must run before the program is initialised, which happens with these options and the mod library
// in place. The benchmark library may call a benchmark several times in one process, so the
// platform is reset first.
void Prepare()
{
    Plat::ResetForTest();
    std::filesystem::current_path(Plat::File::GetPathExe() + "..");
    dbSetStderr(false);
    for (const char* option : {"noappwindow", "nulldevice", "nosound", "forceactive", "multiple_instances"})
    {
        Plat::Options::Set(option);
    }
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
    Plat::Input::Setup(false);
}

void IdleFrame(benchmark::State& state)
{
    Prepare();
    GameApp app;
    app.SetFrontEnds(std::make_unique<EmptyFrontEndFactory>(), nullptr);
    // Both return zero on success, and StartRun is tried only after Init has succeeded.
    if (app.Init() || app.StartRun())
    {
        state.SkipWithError("The program did not start");
        return;
    }
    for (auto _ : state)
    {
        // Messages and input come before the update, and all three count as the frame.
        Plat::Window::ProcessMessages();
        Plat::Input::Poll();
        benchmark::DoNotOptimize(app.Update());
    }
    app.StopRun();
    app.Shutdown();
}

void StartAndStop(benchmark::State& state)
{
    Prepare();
    for (auto _ : state)
    {
        // Made inside the loop, so that construction and destruction are timed too.
        GameApp app;
        app.SetFrontEnds(std::make_unique<EmptyFrontEndFactory>(), nullptr);
        // Update runs only when both calls before it return zero, so one iteration reaches exactly
        // one frame.
        benchmark::DoNotOptimize(app.Init() || app.StartRun() || !app.Update());
        app.StopRun();
        app.Shutdown();
    }
}
}

BENCHMARK(IdleFrame);
BENCHMARK(StartAndStop)->Unit(benchmark::kMillisecond);
