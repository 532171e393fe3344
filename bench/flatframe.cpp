// A frame of interface drawing: many small draws with few changes between them. Run in the source folder. The
// processor time is what counts; with a software driver it includes the driver's own work on each vertex.

#include <benchmark/benchmark.h>

#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/vault/FilePath.h"

namespace
{
sp::Device* StartDevice()
{
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    FilePath::AddAlias("data", "game", 0, FilePathHD::Create("data", 1, false, false));
    Plat::Window::Setup();
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}))
    {
        return nullptr;
    }
    return sp::Device::Instance();
}

/// Arguments: draws a frame, vertices a draw, whether the texture changes each time.
void FlatFrame(benchmark::State& state)
{
    static sp::Device* device = StartDevice();
    if (!device)
    {
        state.SkipWithError("no device; run in the source folder");
        return;
    }
    sp::Texture textures[2];
    for (sp::Texture& texture : textures)
    {
        texture.Create({.width = 64, .height = 64});
    }
    std::vector<sp::Vertex> vertices(size_t(state.range(1)), {2, 2, 0, 0xFFFFFFFF, 0, 0}); // off the screen
    const Dictionary::Key nodepth = Dictionary::Instance().GetKey("nodepth");
    for (auto _ : state)
    {
        device->BeginFrame();
        device->SetTechnique(nodepth);
        for (int64_t i = 0; i < state.range(0); ++i)
        {
            device->Draw(&textures[state.range(2) ? i & 1 : 0], sp::DrawTriangles, vertices.data(),
                         int(vertices.size()));
        }
        device->ClearTechnique();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
}

BENCHMARK(FlatFrame)->Args({500, 6, 0})->Args({500, 6, 1})->Args({50, 1200, 0});
