/*
 * Measures the evaluation of animation curves, first one alone and then many inside a playing
 * cinematic. AddKeys fills the curves for both. In the second case the player drives an Evaluator,
 * which asks for values and discards them, so that the cost is that of playback and curves and not
 * of a scene.
 */
#include "nis/curves/CurveEvaluation.h"
#include "nis/playback/Player.h"
#include "nis/streams/CameraStream.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr float Length = 1000; // seconds

// Spreads the keys evenly from 0 to Length, both ends included, so count must be at least 2. A
// controller without a channel gets none itself, but its children are still visited.
void AddKeys(NIS::Controller& controller, int count)
{
    for (int i = 0; controller.GetChannel() && i < count; ++i)
    {
        auto key = NIS::EventCurveKey::Make(Length * float(i) / float(count - 1));
        key->value = float(i % 7);
        controller.GetChannel()->AddKey(std::move(key));
    }
    for (uint32_t i = 0; i < controller.GetChildCount(); ++i)
    {
        AddKeys(*controller.GetChild(i), count);
    }
}

/// By the number of keys.
void EvaluateCurve(benchmark::State& state)
{
    const auto curve = NIS::ControllerTable::NewCurve("value", -10, 10);
    AddKeys(*curve, int(state.range(0)));
    float time = 0;
    for (auto _ : state)
    {
        // Steps of 0.37 s wrap at 1000 s. With 1000 keys about 1 s apart, a step stays in its
        // interval or enters the next; with 100,000 keys it passes about 37.
        benchmark::DoNotOptimize(curve->Evaluate(time = std::fmod(time + 0.37f, Length)));
    }
}

/// Asks each stream for its place and three curves at each step, as a light does.
struct Evaluator final : NIS::StreamExecutor
{
    void SetTime(float, NIS::StreamInstance&) override {}
    void Update(const NIS::Step& step, NIS::StreamInstance& instance) override
    {
        benchmark::DoNotOptimize(instance.GetStream().GetTransformController()->Evaluate(step.toTime));
        for (const NIS::CameraChannel channel : {NIS::CameraFov, NIS::CameraNear, NIS::CameraFar})
        {
            benchmark::DoNotOptimize(
                instance.GetStream().GetInfo().GetSlot<NIS::FloatController>(channel)->Evaluate(step.toTime));
        }
    }
};

/// One of 60 a second, with 1000 keys in each curve. Should stay under 0.2 ms.
void FrameOfFiftyStreams(benchmark::State& state)
{
    const auto cinematic = std::make_shared<NIS::Cinematic>();
    cinematic->framesPerSecond = 30;
    cinematic->endTime = Length;
    for (uint32_t id = 1; id <= 50; ++id)
    {
        auto stream = std::make_unique<NIS::CameraStream>(id);
        // The slots are filled up to and including CameraFar, so the three that Evaluator reads
        // all have keys.
        for (uint32_t channel = 0; channel <= NIS::CameraFar; ++channel)
        {
            AddKeys(*stream->GetInfo().GetSlot(channel), 1000);
        }
        cinematic->AddStream(std::move(stream));
    }
    // Declared before the player, the factories outlive it.
    StreamManager factories;
    factories.Register(std::make_unique<NIS::CameraStreamFactory>());
    NIS::Player player(factories);
    player.SetExecutor(NIS::CameraStreamInfo::Kind(), std::make_unique<Evaluator>());
    player.GetCamera().onChange = [](const MathPrim::Camera& camera) {
        benchmark::DoNotOptimize(camera.fov);
    };
    player.SetCinematic(cinematic);
    for (auto _ : state)
    {
        player.Play();
        // At this step the 1000 seconds last for 60,000 iterations.
        player.Update(1.0f / 60);
    }
}
}

BENCHMARK(EvaluateCurve)->Arg(10)->Arg(1000)->Arg(100000);
BENCHMARK(FrameOfFiftyStreams)->Unit(benchmark::kMicrosecond);
