// What the ground costs on a map of 1024 x 1024 cells.
#include <ctime>

#include <benchmark/benchmark.h>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/vault/FilePath.h"
#include "terrain/TerrainMeshBuilder.h"
#include "terrain/TerrainPainting.h"
#include "tests/support/Folders.h"
#include "tests/terrain/TestLand.h"
#include "viz/View.h"

namespace
{
/// Painted on a device that draws nothing: what remains is the work of the processor.
Dirt::Terrain& GetLand()
{
    static const std::unique_ptr<Dirt::Terrain> terrain = [] {
        FilePath::AddAlias("data", "game", 0,
                           FilePathHD::Create(DemoDataFolder().c_str(), StreamRead, false, false));
        sp::Device::InspectDevices({});
        sp::Device::Setup(sp::Device::GetDeviceList().back(), "data:Shaders", {});
        auto land = TestLand::Make(1025, 1025, 32, 32);
        Dirt::TT::RenderComposite& layers =
            Dirt::TerrainPainting::Create(land->GetParts(), "grass").GetComposite();
        for (int i = 0; i < 32 * 32; ++i)
        {
            layers.GetTileCompositor().SetCellTiles(
                i % 32, i / 32, {{"road"}, {"gravel"}, {"sand"}, {"rock"}, {"dirt"}, {"grass"}});
        }
        land->GetParts().terrainTexture->LoadMaterials();
        return land;
    }();
    return *terrain;
}

template<float (SimTerrain::*getHeight)(float x, float z) const> void GetHeights(benchmark::State& state)
{
    const SimTerrain& terrain = GetLand();
    uint32_t random = 1;
    for (auto _ : state)
    {
        random = random * 1664525 + 1013904223;
        const float x = float(random >> 22) - 511.7f, z = float(random >> 12 & 1023) - 511.3f;
        benchmark::DoNotOptimize((terrain.*getHeight)(x, z));
    }
    state.SetItemsProcessed(int64_t(state.iterations()));
}
BENCHMARK(GetHeights<&SimTerrain::GetHeight>)->Name("GroundHeight");
BENCHMARK(GetHeights<&SimTerrain::GetSurfaceHeight>)->Name("SurfaceHeight");

void TraceRay(benchmark::State& state)
{
    const SimTerrain& terrain = GetLand();
    float angle = 0;
    for (auto _ : state)
    {
        angle += 0.1f;
        benchmark::DoNotOptimize(
            terrain.TraceRayResult({0, 60, 0}, {std::cos(angle), -0.2f, std::sin(angle)}, true, 0));
    }
}
BENCHMARK(TraceRay);

/// With the new levels and meshes of the chunks that it touches. The argument is the side of the map.
void Crater(benchmark::State& state)
{
    struct Bowl : SimDeformationBrush
    {
        uint32_t GetWidth() const override { return 32; }
        uint32_t GetHeight() const override { return 32; }
        uint32_t GetPassCount() const override { return 1; }
        bool IsClamped() const override { return true; }
        bool Marks(uint32_t, uint32_t) const override { return false; }
        float NewHeight(uint32_t, uint32_t u, uint32_t v, float current, float, float, float) const override
        {
            return current - std::max(0.7f - std::hypot(float(u) - 15.5f, float(v) - 15.5f) / 16, 0.0f);
        }
    };
    GetLand(); // for its device
    const uint32_t side = uint32_t(state.range(0));
    const auto terrain = TestLand::Make(side + 1, side + 1, side / 32, side / 32);
    uint32_t random = 1;
    for (auto _ : state)
    {
        random = random * 1664525 + 1013904223;
        const Math::Vector2f place{float((random >> 22) % side), float((random >> 12) % side)};
        terrain->GetDeformationInterface()->Deform(place - Math::Vector2f{0.5f, 0.5f} * float(side), {8, 8},
                                                   0, Bowl(), false);
        Dirt::TerrainMeshBuilder::UpdateChunks(terrain->GetParts());
    }
}
BENCHMARK(Crater)->Arg(256)->Arg(1024)->Iterations(500)->Unit(benchmark::kMillisecond);

/// Without what other programs take.
double GetThreadSeconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

/// A camera that flies over the map and turns. Chooses the ground in sight and paints what is new.
void ChooseVisibleGround(benchmark::State& state)
{
    Dirt::Terrain& terrain = GetLand();
    Viz::View view;
    MathPrim::Camera camera;
    camera.SetClipPlanes(1, 3000);
    float angle = 0;
    size_t most = 0;
    double longest = 0;
    terrain.Rebuild();
    view.SetCamera(camera);
    terrain.BuildChunks(view, 1080);
    for (auto _ : state)
    {
        angle += 0.01f;
        const Math::Vector3f eye{300 * std::cos(angle / 3), 50, 300 * std::sin(angle / 3)};
        const Math::Vector3f target = eye + Math::Vector3f{std::cos(angle), -0.5f, std::sin(angle)};
        camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, target, {0, 1, 0})));
        view.SetCamera(camera);
        const double start = GetThreadSeconds();
        terrain.BuildChunks(view, 1080);
        longest = std::max(longest, GetThreadSeconds() - start);
        most = std::max(most, terrain.GetVisibleAreas().size());
    }
    state.counters["pieces"] = double(most);
    state.counters["longest_ms"] = longest * 1000;
}
BENCHMARK(ChooseVisibleGround);

/// The camera stands over ground with 2000 tracks. With 1 each frame brings a new mark and takes it away
/// again.
void PaintUnderStillCamera(benchmark::State& state)
{
    Dirt::Terrain& terrain = GetLand();
    Dirt::TT::TerrainTexture& texture = *terrain.GetParts().terrainTexture;
    Dirt::TT::RenderCompositeSplats& splats = texture.GetComposite().GetSplatCompositor();
    const auto add = [&](int i) {
        return splats.CreateSplatAt("nm_treads", {float(i % 45) * 3 - 66, float(i / 45) * 3 - 66}, {4, 4}, 0,
                                    0xFFFFFFFF, false, false, true, true);
    };
    std::vector<Dirt::TT::SplatHandle> tracks;
    for (int i = 0; i < 2000; ++i)
    {
        tracks.push_back(add(i));
    }
    Viz::View view;
    MathPrim::Camera camera;
    camera.SetClipPlanes(1, 3000);
    camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt({0, 60, -50}, {0, 0, 0}, {0, 1, 0})));
    view.SetCamera(camera);
    terrain.BuildChunks(view, 1080);
    for (auto _ : state)
    {
        splats.DestroySplat(state.range(0) ? add(1012) : Dirt::TT::SplatHandle());
        terrain.BuildChunks(view, 1080);
    }
    state.counters["draws"] = texture.GetRenderCalls();
    std::ranges::for_each(tracks, [&](Dirt::TT::SplatHandle track) { splats.DestroySplat(track); });
}
BENCHMARK(PaintUnderStillCamera)->Arg(0)->Arg(1);

/// What loading a map costs that brings no levels along.
void BuildLevelsAndMeshes(benchmark::State& state)
{
    Dirt::Terrain& terrain = GetLand();
    for (auto _ : state)
    {
        terrain.Rebuild();
    }
}
BENCHMARK(BuildLevelsAndMeshes)->Unit(benchmark::kMillisecond);
}
