// The largest battle of the demo in the whole program: over 500 units fight before the camera, with sound,
// and with every graphics setting at its richest. All figures are processor time. Mesa's driver takes
// the calls and draws nothing, as a card would leave the processor alone. See docs/performance.md for the
// variables GALLIUM_NOOP, HVN_SETTINGS, HVN_PICTURE and HVN_FRAMES.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <array>
#include <cstdio>
#include <ctime>
#include <deque>
#include <filesystem>
#include <fstream>
#include <span>

#include "app/GameApp.h"
#include "frontend/core/scripted/ScriptedFrontEnd2.h"
#include "gameui/GameUI.h"
#include "gamevis/MatchEffects.h"
#include "gamevis/MatchVisuals.h"
#include "kits/calc/Camera.h"
#include "kits/core/StatGraph.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/host/TestHost.h"
#include "kits/host/Window.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/pack/ModInterface.h"
#include "kits/script/LuaConfig.h"
#include "kits/world/Entity.h"
#include "kits/world/Player.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/peers/GameObjChat.h"
#include "mods/halvorn/Library.h"
#include "renderanim/texture/Screenshot.h"
#include "script/Libraries.h"
#include "terrain/TerrainIO.h"
#include "tests/support/EmptyFrontEnd.h"
#include "tests/support/Folders.h"

namespace
{
constexpr int FramesPerSecond = 60;
constexpr int SettlingFrames = 4;  // they compile shaders and paint the ground
constexpr int OpeningSeconds = 10; // until the field is full of corpses, wrecks and smoke

constexpr const char* RichestSettings = R"(
    width = 1920 height = 1080 AntiAliasing = 0 ShaderQuality = 2 ModelQuality = 1 ModelDetail = 256
    TextureDetail = 0 TreeDetail = 0 TerrainDetail = 0 Shadows = 3 Reflections = 1 PostProcessing = 1
    ObjectScarring = 1 ribbons = 1 Physics = 3 EffectsFidelity = 3 EffectsDensity = 3 ScreenGamma = 3
)";

bool IsDrawnInSoftware()
{
    const char* isIdle = std::getenv("GALLIUM_NOOP");
    return isIdle && isIdle == std::string_view("0");
}

double GetMilliseconds(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

std::string GetScriptPath(const char* name)
{
    return WrittenDataFolder() + "/../bench/battle/" + name;
}

void SetUpPlatform()
{
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("ALSOFT_DRIVERS", "null", 0);
    setenv("GALLIUM_NOOP", "1", 0);
    setenv("GALLIUM_THREAD", "0", 0); // with its thread the idle driver crashes
    Plat::ResetForTest();
    std::filesystem::current_path(Plat::File::GetPathExe() + "..");
    dbSetStderr(false);
    for (const char* option : {"window", "forceactive", "multiple_instances", "pressanykey", "testmaps"})
    {
        Plat::Options::Set(option);
    }
    Plat::Options::Set("Init", GetScriptPath("setup.lua").c_str());
    Plat::Options::Set("service", "127.0.0.1:1");

    const std::string user = Fault::ToNarrow(Plat::File::GetPathUserStorage());
    std::ofstream(user + "Local.ini") << "screendevice = OpenGL Rendering Device\n";
    const char* changes = std::getenv("HVN_SETTINGS");
    std::ofstream(user + "configuration.lua") << RichestSettings << (changes ? changes : "");
    Plat::Window::Setup();
    Plat::Input::Setup(false);
}

void RegisterGame()
{
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
    Dirt::TerrainIO::Register();
    GameUI::Register();
    MatchVisuals::Register();
    MatchEffects::Register();
    GameObjChat::Register([](std::u16string_view) { return std::u16string(); });
    GameLua::RegisterLibraries();
}

/// The last lines of the log while it lives. They tell why a match doesn't start.
class RecentLog
{
public:
    RecentLog() { dbSinkAdd(&Keep, this); }
    ~RecentLog() { dbSinkRmv(&Keep, this); }
    RecentLog(const RecentLog&) = delete;

    void Print() const
    {
        for (const std::string& line : mLines)
        {
            std::fprintf(stderr, "%s\n", line.c_str());
        }
    }

private:
    static void Keep(const dbRecord& record, void* self)
    {
        constexpr size_t most = 12;
        std::deque<std::string>& lines = static_cast<RecentLog*>(self)->mLines;
        lines.emplace_back(record.text);
        if (lines.size() > most)
        {
            lines.pop_front();
        }
    }

    std::deque<std::string> mLines;
};

bool RunFrame(GameApp& app)
{
    Plat::Window::ProcessMessages();
    Plat::Input::Poll();
    return app.Update();
}

/// As if it were the map's own script.
void CallArmies(World& world)
{
    std::ifstream file(GetScriptPath("armies.vesk"));
    const std::string script = std::string(std::istreambuf_iterator<char>(file), {}) + "OnInit()";
    world.GetSimManager().GetVesk()->GetState()->RunString(script.c_str(), false);
}

/// Living ones only.
int CountUnitsInSight(GameObj& match)
{
    const MathPrim::Frustum& frustum = match.GetView().camera->GetWorldCamera()->frustum;
    PlayerManager& players = match.GetWorld()->GetPlayerManager();
    int count = 0;
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        for (const Entity* entity : players.GetPlayerAt(i)->GetEntities())
        {
            count += entity->GetSquad() && frustum.ContainsPoint(entity->GetPosition());
        }
    }
    return count;
}

/// What a frame spent its time on, as the statistics of the program measured it.
class SectionReader : public StatGraph::Sink
{
public:
    static constexpr std::array<const char*, 4> Names = {"gameobj", "gamevis", "screenupdate", "looprender"};
    using Milliseconds = std::array<double, Names.size()>;

    SectionReader() { StatGraph::Register(this); }
    ~SectionReader() override { StatGraph::Unregister(this); }

    Milliseconds Read()
    {
        StatGraph::Update();
        return mSections;
    }

private:
    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool) override
    {
        for (size_t i = 0; i < Names.size(); ++i)
        {
            const auto* channel = std::find_if(first, end, [&](const auto& c) { return c.name == Names[i]; });
            mSections[i] = channel == end ? 0 : channel->value / 1e3;
        }
    }

    Milliseconds mSections{};
};

struct Frame
{
    double milliseconds, start, end; // processor time; when it was, by the clock that perf can use, too
    bool isSimulated;
    SectionReader::Milliseconds sections;
};

/// The frames of two runs do the same, so the lowest times of several tell what each costs on a busy machine.
void WriteTimes(const char* path, const std::vector<Frame>& frames)
{
    std::ofstream file(path);
    for (const Frame& frame : frames)
    {
        file << Fault::Format("%.2f %.6f,%.6f%s\n", frame.milliseconds, frame.start / 1e3, frame.end / 1e3,
                              frame.isSimulated ? " sim" : "");
    }
}

/// The sections are by the clock: on a busy machine they can be longer than the frame's processor time.
void PrintSlowest(std::vector<Frame>& frames)
{
    constexpr size_t count = 12;
    std::ranges::sort(frames, std::ranges::greater(), &Frame::milliseconds);
    std::printf("%8s %4s %8s %8s %8s %8s  %s\n", "slowest", "sim", "game", "visuals", "screens", "drawing",
                "perf report --time");
    for (const Frame& frame : std::span(frames).first(std::min(count, frames.size())))
    {
        std::printf("%8.2f %4s", frame.milliseconds, frame.isSimulated ? "yes" : "");
        for (const double section : frame.sections)
        {
            std::printf(" %8.2f", section);
        }
        std::printf("  %.6f,%.6f\n", frame.start / 1e3, frame.end / 1e3);
    }
}

/// False when the match that setup.lua describes can't be played; then the log tells why.
bool StartMatch(GameApp& app)
{
    const RecentLog log;
    const GameAppData& data = *GameAppData::Get();
    bool isRunning = app.Init() == 0 && app.StartRun() == 0;
    while (isRunning && (data.state != GameAppData::InMatch || data.gameObj->GetStatus() != GameObj::Playing))
    {
        isRunning = RunFrame(app);
    }
    isRunning = isRunning && RunFrame(app);
    if (!isRunning)
    {
        log.Print();
    }
    return isRunning;
}

/// The time is that of the main thread for a frame.
void LargestBattle(benchmark::State& state)
{
    SetUpPlatform();
    RegisterGame();
    GameApp app;
    app.SetFrontEnds(std::make_unique<EmptyFrontEndFactory>(), std::make_unique<ScriptedFrontEnd2Factory>());
    GameAppData& data = *GameAppData::Get();
    data.fixedFrameRate = FramesPerSecond; // or a slow first frame would put the match a frame ahead
    const double loadStart = GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    if (!StartMatch(app))
    {
        state.SkipWithError("The match did not start, see above");
        app.StopRun();
        app.Shutdown();
        return;
    }
    state.counters["load_ms"] = GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - loadStart;

    GameObj& match = *data.gameObj;
    CallArmies(*match.GetWorld());
    data.fixedFrameRate = 1 / World::FrameSeconds;
    data.renderUi = false; // in software the opening would take minutes
    for (int i = 0; float(i) * World::FrameSeconds < OpeningSeconds; ++i)
    {
        RunFrame(app);
    }
    data.renderUi = true;
    data.fixedFrameRate = FramesPerSecond;
    for (int i = 0; i < SettlingFrames; ++i)
    {
        RunFrame(app);
    }

    std::vector<Frame> frames;
    SectionReader sections;
    int fewestUnits = INT_MAX;
    const double start = GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    for (auto _ : state)
    {
        const uint32_t simulated = match.GetWorld()->GetCurrentFrame();
        const double clockStart = GetMilliseconds(CLOCK_MONOTONIC);
        const double frameStart = GetMilliseconds(CLOCK_THREAD_CPUTIME_ID);
        RunFrame(app);
        const double time = GetMilliseconds(CLOCK_THREAD_CPUTIME_ID) - frameStart;
        state.SetIterationTime(time / 1e3);
        frames.push_back({time, clockStart, GetMilliseconds(CLOCK_MONOTONIC),
                          match.GetWorld()->GetCurrentFrame() != simulated, sections.Read()});
        fewestUnits = std::min(fewestUnits, CountUnitsInSight(match));
    }
    state.counters["all_threads_ms"] =
        (GetMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - start) / double(frames.size());
    if (const char* file = std::getenv("HVN_FRAMES"))
    {
        WriteTimes(file, frames);
    }
    PrintSlowest(frames);
    state.counters["p99_ms"] = frames[frames.size() / 100].milliseconds;
    state.counters["units"] = fewestUnits;
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak_MB"] = double(usage.ru_maxrss >> 10); // the driver's memory included
    state.SetLabel(Fault::Format("frame %u, checksum %08x", match.GetWorld()->GetCurrentFrame(),
                                 match.GetWorld()->ComputeChecksum()));

    std::vector<sp::Device::DrawRecord> draws;
    sp::Device::Instance()->SetRecorder(&draws);
    RunFrame(app);
    sp::Device::Instance()->SetRecorder(nullptr);
    state.counters["draws"] = double(draws.size());
    if (const char* file = std::getenv("HVN_PICTURE"))
    {
        ra::GrabScreenshot(file);
    }
    app.StopRun();
    app.Shutdown();
}
BENCHMARK(LargestBattle)
    ->UseManualTime()
    ->Iterations(IsDrawnInSoftware() ? 15 : 5 * FramesPerSecond)
    ->Unit(benchmark::kMillisecond);
}
