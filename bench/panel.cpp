// A full screen: 300 widgets with 5,000 letters. The library's own share of a frame must stay below a
// millisecond.
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/vault/FilePath.h"
#include <benchmark/benchmark.h>
#include <filesystem>

namespace
{
// Builds a screen from a Lua text in a temporary folder and runs update and draw on it with a
// renderer that stands in for a real one. The constructor leaves the screen active, so a benchmark
// only has to call Frame. The manager is a single shared object, so only one FullScreen may live
// at a time.
struct FullScreen
{
    NullRenderProxy proxy;
    UI::ScreenManager& manager = *UI::ScreenManager::i();
    std::filesystem::path folder = std::filesystem::temp_directory_path() / "panelbench";

    FullScreen()
    {
        std::filesystem::create_directories(folder);
        FilePath::AddAlias("data", "bench", 0,
                           FilePathHD::Create(folder.string(), StreamReadWrite, true, false));
        // 300 buttons named b1 to b300, in 15 columns and thus 20 rows.
        const std::string lua = "screen{ grid{ cols=15, many('b%d', 1, 300, button, 'seventeen letters') } }";
        const auto file = FilePath::OpenStream("data:UI/full.lua", StreamWrite);
        file->Write(lua.data(), lua.size());
        file->Close();
        manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
        manager.ActivateScreen(manager.LoadScreen("full"));
    }

    ~FullScreen()
    {
        // Runs before the members are destroyed, while the proxy that the manager was given still
        // exists.
        manager.Shutdown();
        std::filesystem::remove_all(folder);
    }

    void Frame()
    {
        manager.Update(0.016f);
        manager.Draw(0.016f);
    }
};

void NothingChanges(benchmark::State& state)
{
    FullScreen screen;
    for (auto _ : state)
    {
        screen.Frame();
    }
}

void OneLabelChanges(benchmark::State& state)
{
    FullScreen screen;
    UI::TextLabel label("full", "b150");
    int count = 0;
    for (auto _ : state)
    {
        // Alternates, so that the text differs from that of the frame before.
        label.SetText(LocString(++count % 2 ? u"tick" : u"tock"));
        screen.Frame();
    }
}
}

BENCHMARK(NothingChanges)->Unit(benchmark::kMicrosecond);
BENCHMARK(OneLabelChanges)->Unit(benchmark::kMicrosecond);
