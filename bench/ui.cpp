// A full screen as the game draws it: 300 buttons with 5,000 letters, with their shadows. Run in the source
// folder. The null device keeps the driver's work out of the figures. A frame must stay below a millisecond,
// and need no more than a handful of calls of the device ("calls").
#include <filesystem>

#include <benchmark/benchmark.h>

#include "kits/draw/Device.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/vault/FilePath.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "ui/RenderProxyImp.h"

namespace
{
class FullScreen
{
public:
    FullScreen()
    {
        std::filesystem::create_directories(mFolder);
        const auto add = [](const char* name, int priority, const std::string& folder) {
            FilePath::AddAlias("data", name, priority,
                               FilePathHD::Create(folder, StreamReadWrite, true, false));
        };
        add("game", 0, "data");
        add("built", 1, "build/dev/Data"); // fonts and pictures
        add("bench", 2, mFolder);
        const std::string lua = "screen{ grid{ cols=15, many('b%d', 1, 300, button, 'seventeen letters') } }";
        const auto file = FilePath::OpenStream("data:UI/full.lua", StreamWrite);
        file->Write(lua.data(), lua.size());
        file->Close();

        sp::Device::InspectDevices({});
        sp::Device::Setup(sp::Device::GetDeviceList().back(), "Data:Shaders", {});
        sp::Device::Instance()->SetMode({.width = 1920, .height = 1080});
        FontDB::Create();
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
        FontDB::Instance()->LoadAll();
        mManager.Initialize(&mProxy, "DATA:Art\\UI\\", false);
        mManager.ActivateScreen(mManager.LoadScreen("full"));
        Frame();
    }

    ~FullScreen()
    {
        mManager.Shutdown();
        FontDB::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
        std::filesystem::remove_all(mFolder);
    }

    void Frame()
    {
        mManager.Update(0.016f);
        mManager.Draw(0.016f);
    }

    int CountCalls()
    {
        std::vector<sp::Device::DrawRecord> draws;
        sp::Device::Instance()->SetRecorder(&draws);
        Frame();
        sp::Device::Instance()->SetRecorder(nullptr);
        return int(draws.size());
    }

private:
    const std::filesystem::path mFolder = std::filesystem::temp_directory_path() / "uibench";
    RenderProxyImp mProxy;
    UI::ScreenManager& mManager = *UI::ScreenManager::i();
};

void NothingChanges(benchmark::State& state)
{
    FullScreen screen;
    for (auto _ : state)
    {
        screen.Frame();
    }
    state.counters["calls"] = screen.CountCalls();
}

/// All widgets are laid out again, with one new text among them.
void OneTextChanges(benchmark::State& state)
{
    FullScreen screen;
    UI::TextLabel label("full", "b150");
    int count = 0;
    for (auto _ : state)
    {
        label.SetText(LocString(std::u16string(size_t(++count % 17 + 1), u'x')));
        screen.Frame();
    }
}
}

BENCHMARK(NothingChanges)->Unit(benchmark::kMicrosecond);
BENCHMARK(OneTextChanges)->Unit(benchmark::kMicrosecond);
