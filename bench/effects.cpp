// Particles from their update to their vertices, and the frame in which many effects end. On the null device.

#include <benchmark/benchmark.h>

#include "fx/FXVizObjectManager.h"
#include "renderanim/light/LightManager.h"
#include "tests/fx/EffectFixture.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
// The test fixture used outside a test: a benchmark holds it as a local variable, and its lifetime
// is that of the managers and the view.
struct Stage : EffectTest
{
    Stage()
    {
        LightManager::Create();
        Viz::Manager::Create();
        Manager().SetObjectManager(std::make_unique<FXVizObjectManager>());
        view.emplace();
        view->SetCamera(camera);
    }
    // Undoes the constructor in reverse. The view goes first, while the managers it was made under
    // still exist.
    ~Stage() override
    {
        view.reset();
        Manager().SetObjectManager(nullptr);
        Viz::Manager::Destroy();
        LightManager::Destroy();
    }
    // A fixture can't be instantiated without this, as the base class leaves it pure virtual.
    void TestBody() override {}

    // The type is written only on the first call for a stage. Later calls reuse it and ignore
    // their members, so one stage can serve only one kind of effect.
    void Fill(const std::string& members, int count)
    {
        if (!Manager().TypeGet("effect", true))
        {
            Write("effect", members);
        }
        auto& type = static_cast<FXType&>(*Manager().TypeGetPrepared("effect"));
        for (int i = 0; i < count; ++i)
        {
            FXObject& effect = *type.CreateObject(nullptr, FXLodHigh); // whatever the load
            Objects().Register(effect, nullptr);
            // Rows of 40, each one unit farther away: effect 45 stands at x = -15, z = 61.
            effect.SetPosition({float(i % 40) - 20, 0, 60 + float(i / 40)});
            Objects().Start(effect);
        }
    }

    void RunFrame(float seconds)
    {
        // The counters start again in each frame, so whoever reads them after a run sees the last
        // frame only.
        FXRender::Instance()->ResetFrameStats();
        Viz::Manager::Get()->Traverse(seconds);
        for (Viz::Object* object : view->GetVisibleObjects())
        {
            object->Render(*view);
        }
        LightManager::Instance()->ProcessPendingLights();
    }

    // Optional because it can be made only after the constructor has created the managers, and
    // must go before they do.
    std::optional<Viz::View> view;
};

/// Columns of lit, turning smoke, of which some is born and some dies in every frame.
void Particles(benchmark::State& state)
{
    Stage stage;
    const int columns = int(state.range(0));
    // The rate is shared out: 4 columns emit 250 each and 50 columns emit 20 each. The total stays
    // at 1000, so the arguments differ in the number of emitters, not in the number of particles.
    stage.Fill(Fault::Format(R"(
        class = 'FXSprayType', Emitter_Loop = true, Emitter_Rate = %d, Particle_Speed = 2,
        Particle_Environment = {Gravity = -0.02, Wind = 0.5, Orientation = 'FIXED', CollisionResponse = 'IGNORE'},
        Particle_Fx = {class = 'FXRingType', Duration = 2, Billboard = true, SpinZ = 2, Radius = {{0, 1}, {0.3, 2}, {1, 3}},
                       Colour = {{0, 0}, {0.1, 0xC0808080}, {1, 0}}, Shader = {name = 'fxshader_alpha', tex0 = 'white'}})",
                             1000 / columns),
               columns);
    // 200 frames are 3.3 seconds, longer than the 2 that a particle lives, so births and deaths
    // balance before the timing starts.
    for (int frame = 0; frame < 200; ++frame)
    {
        stage.RunFrame(1.f / 60);
    }
    for (auto _ : state)
    {
        stage.RunFrame(1.f / 60);
    }
    const FXRender::Counters& drawn = FXRender::Instance()->GetCounters();
    state.counters["particles"] = drawn.objects;
    state.counters["draws"] = drawn.batches;
    // The rate turned over: time per particle and frame, taking the last frame's count for all of
    // them.
    state.counters["each"] = {double(drawn.objects),
                              benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}
BENCHMARK(Particles)->Arg(4)->Arg(50)->Unit(benchmark::kMicrosecond);

void EndAtOnce(benchmark::State& state, const char* members)
{
    Stage stage;
    for (auto _ : state)
    {
        state.PauseTiming();
        stage.Fill(members, int(state.range(0)));
        // Still untimed. At 0.01 s the effects, which last 0.1 s, are all alive.
        stage.RunFrame(0.01f);
        state.ResumeTiming();
        // A step of 0.3 s outlasts every effect, so all end in the same frame. The empty frame
        // after it is timed as well, and only then are the live ones counted.
        stage.RunFrame(0.3f);
        stage.RunFrame(0);
        if (FXObject::GetLiveCount() != 0)
        {
            state.SkipWithError("some have not ended");
        }
    }
    state.counters["each"] = {double(state.range(0)),
                              benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}
BENCHMARK_CAPTURE(EndAtOnce, rings, "class = 'FXRingType', Duration = 0.1, Radius = 1")
    ->Arg(250)
    ->Arg(1000)
    ->Arg(4000)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EndAtOnce, lights, "class = 'FXLightType', Duration = 0.1")
    ->Arg(250)
    ->Arg(1000)
    ->Arg(4000)
    ->Unit(benchmark::kMicrosecond);
}
