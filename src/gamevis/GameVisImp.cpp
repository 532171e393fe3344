#include "gamevis/GameVisImp.h"

#include <algorithm>

#include "fx/FXManager.h"
#include "gamevis/MatchCamera.h"
#include "gamevis/NightFlares.h"
#include "kits/core/DebugRender.h"
#include "kits/host/Options.h"
#include "kits/task/Scheduler.h"
#include "kits/tone/Tone.h"
#include "kits/vault/Chunky.h"
#include "kits/world/ShotActions.h"
#include "kits/world/World.h"
#include "match/GameObj.h"
#include "match/SimulationController.h"
#include "nis/GameNIS.h"
#include "nis/clips/NISRecorder.h"
#include "renderanim/FrameHooks.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/light/LightManager.h"
#include "scene/GameView.h"
#include "scene/RenderConfig.h"
#include "scene/ScreenFade.h"
#include "scene/ShaderStats.h"
#include "scene/ShadowScene.h"
#include "scene/weather/Atmosphere.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"
#include "viz/Ground.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

GameVisImp::GameVisImp(GameObj& match) : mMatch(match)
{
    Dictionary& names = Dictionary::Instance();
    mSettings =
        SystemConfig::RegisterCallback(this, {names.GetKey("Shadows"), names.GetKey("PostProcessing"),
                                              names.GetKey("Reflections"), names.GetKey("RainDetail")});
    if (FXManager* effects = FXManager::Instance())
    {
        effects->CreateStatChannels();
    }
}

GameVisImp::~GameVisImp()
{
    SystemConfig::UnregisterCallback(mSettings);
    mView.reset(); // whose graphs go with it
    ShaderStats::Instance().StopRecording();

    // What scripts and developers have changed, the next match doesn't know.
    if (FXManager* effects = FXManager::Instance())
    {
        effects->DestroyStatChannels();
        effects->RestoreSwitches();
    }
    ViewSwitches::Get() = {};
    RenderConfig::Get().Restore();
    XThread::SetEnableFork(true);
    tonekit::debug().containers = Plat::Options::Exist("containerDebug");
}

void GameVisImp::Setup(GEWorld& world)
{
    mWorld = &world;
    mStillFrames = 0;
    mVisualTime = GetNewestTime(); // a saved game begins in the middle
    MakeView();
}

void GameVisImp::OnSettingChanged(Dictionary::Key, uint32_t, uint32_t)
{
    if (mView)
    {
        MakeView();
    }
}

void GameVisImp::MakeView()
{
    RenderConfig::Get().ReadSettings();
    ScreenFade fade = std::exchange(mEarlyFade, {});
    if (mView)
    {
        fade = std::move(*mView->GetScreenFade()); // a new setting doesn't end a fade
        mView.reset();                             // first: the old view takes its rain off all objects
    }
    mView = std::make_unique<GameView>(mWorld);
    *mView->GetScreenFade() = std::move(fade);
    const MatchCamera* camera = MatchCamera::Get();
    mView->currentCamera = camera ? &camera->man : nullptr;
    if (!Plat::Options::Exist("norender"))
    {
        const bool isWanted =
            !Plat::Options::Exist("fastload") && SystemConfig::GetSetting("PostProcessing") != 0;
        mView->CreateScenes(isWanted);
    }
}

ScreenFade* GameVisImp::GetScreenFade()
{
    return mView ? mView->GetScreenFade() : &mEarlyFade;
}

void GameVisImp::PreUpdate()
{
    if (ra::FrameHooks* hooks = ra::GetFrameHooks())
    {
        hooks->RunFrameHooksUntimed();
    }
    if (FXManager* effects = FXManager::Instance())
    {
        effects->BeginFrame();
    }
    if (mView)
    {
        DebugRender::OnFrame();
    }
}

void GameVisImp::UpdateAnimators(float simSeconds)
{
    AnimatorDispatch::Get()->Update(simSeconds);
}

void GameVisImp::OnSimulated()
{
    const int64_t frame = mMatch.GetWorld()->GetCurrentFrame();
    if (frame > mCommittedFrame)
    {
        mCommittedFrame = frame;
        mHasSimulated = true;
        AnimatorFactoryImp::Get()->GetUpdateContext().CommitPending();
    }
}

/// All that is in sight moves in every frame. Only what nobody sees waits, from a frame in which the
/// simulation ran for those that follow: the shapes of new craters, which lie below smoke, and the
/// actions that shots start. In a pause these would be silent, so they wait until it ends.
void GameVisImp::SpreadUnseenWork(float seconds)
{
    // Drawn frames to each simulated one. With fewer, shots would be heard late.
    constexpr float leastFrames = 4;
    const bool areFramesMany = seconds * leastFrames < World::FrameSeconds;
    const bool hasSimulated = std::exchange(mHasSimulated, false);
    if (auto* ground = dynamic_cast<Viz::Ground*>(mWorld->GetTerrain()))
    {
        ground->areShapesLate = hasSimulated && areFramesMany;
    }
    if (mMatch.IsPaused())
    {
        return;
    }
    ShotActions& actions = mWorld->GetWorld()->GetShotActions();
    const NISRecorder* recorder = NISRecorder::Find(); // it notes when shots start
    const bool isRecording = recorder && recorder->IsRecording();
    actions.SetSpread(areFramesMany && !isRecording);
    if (!hasSimulated)
    {
        actions.StartSome();
    }
}

/// Seconds of simulated time: where the visual clock has to wait.
float GameVisImp::GetNewestTime() const
{
    const World& world = *mWorld->GetWorld();
    return float(world.GetCurrentFrame() + mStillFrames) / world.GetSimRate();
}

/// Nobody moves in it. Shots, falls and fires come to their end, and runners to a stand.
void GameVisImp::AddStillFrame()
{
    mWorld->GetWorld()->ShowEntities();
    AnimatorFactoryImp::Get()->GetUpdateContext().CommitPending();
    ++mStillFrames;
}

/// Moves the clock on, tells the visuals how far it is between the two frames, and answers by how much
/// everything visible moves.
float GameVisImp::AdvanceClock(float seconds)
{
    const SimulationController& controller = *mMatch.GetController();
    const float frame = 1 / mWorld->GetWorld()->GetSimRate();
    const float step = seconds * frame / controller.GetSimPeriod();
    while (mMatch.IsMatchOver() && !mMatch.IsPaused() && mVisualTime + step > GetNewestTime())
    {
        AddStillFrame();
    }
    const float newest = GetNewestTime(), oldest = newest - frame;
    const float before = mVisualTime;
    mVisualTime = std::clamp(mVisualTime + step, oldest, newest);
    AnimatorFactoryImp::Get()->GetUpdateContext().fraction = std::min((mVisualTime - oldest) / frame, 1.0f);

    // Stopped by the player, the world stands still as a whole. For a cinematic that stops the simulation
    // alone, the visuals go on; one with a master sound keeps to that.
    if (GameNIS::Get() && GameNIS::Get()->IsSyncedToSound())
    {
        return seconds;
    }
    const bool isLocked = mMatch.IsSimulationEnabled() || mMatch.IsPaused();
    return isLocked ? mVisualTime - before : step;
}

void GameVisImp::Update(bool isDrawn, float seconds)
{
    ShaderStats::Instance().Update(seconds);
    ra::FrameHooks* hooks = ra::GetFrameHooks();
    if (hooks)
    {
        hooks->SubmitFrameStatistics();
    }
    Viz::Manager* manager = Viz::Manager::Get();
    if (!mView || !mWorld->GetWorld() || !manager)
    {
        return;
    }
    SpreadUnseenWork(seconds);
    if (!isDrawn)
    {
        manager->Traverse(seconds);
        return;
    }
    LightManager* lights = LightManager::Instance();
    if (lights)
    {
        lights->NextFrame();
    }
    const float visualStep = std::max(AdvanceClock(seconds), 0.0f);
    UpdateCamera(seconds);
    if (GameNIS* cinematics = GameNIS::Get())
    {
        cinematics->Update(visualStep);
    }
    FollowCurrentCamera();
    mView->GetScreenFade()->Step(visualStep);
    if (mFlares)
    {
        mFlares->Update(visualStep);
    }
    manager->Traverse(visualStep);
    UpdateCamera(0); // what the camera follows has moved
    FollowCurrentCamera();
    AnimatorDispatch::Get()->EndFrame();
    if (hooks)
    {
        hooks->RunFrameHooks(visualStep);
    }
}

void GameVisImp::ReleaseCamera()
{
    if (MatchCamera* camera = MatchCamera::Get())
    {
        camera->Release();
    }
}

void GameVisImp::UpdateCamera(float seconds)
{
    if (MatchCamera* camera = MatchCamera::Get())
    {
        camera->man.Update(seconds);
    }
}

namespace
{
/// Sounds can go by these values: birds sing by day, and not in the rain.
void HearWeather(const ra::Atmosphere* atmosphere)
{
    if (atmosphere)
    {
        tonekit::ControlSource::setGlobal("TimeOfDay", atmosphere->timeOfDay);
        tonekit::ControlSource::setGlobal("RainIntensity", atmosphere->GetRain());
        tonekit::ControlSource::setGlobal("Wetness", atmosphere->StateC());
    }
}
}

/// Lights, effects and ears are where the world is seen from: the game's camera, or a cinematic's.
void GameVisImp::FollowCurrentCamera()
{
    const MathPrim::Camera* camera = mView->currentCamera;
    if (!camera)
    {
        return;
    }
    AnimatorDispatch::Get()->SetCullView(camera);
    if (LightManager* lights = LightManager::Instance())
    {
        lights->SetViewFrustum(camera->frustum);
    }
    const auto row = [camera](int i) {
        const Math::Vector4f& r = camera->transform.row[i];
        return Math::Vector3f{r.x, r.y, r.z};
    };
    if (FXManager* effects = FXManager::Instance())
    {
        effects->GetObjectManager().SetCameraPosition(row(3));
    }
    if (tonekit::initialized())
    {
        tonekit::Listener ears;
        ears.setPosition(row(3));
        ears.setOrientation(row(2), row(1));
        HearWeather(mWorld->GetAtmosphere());
    }
}

GameVis::CinematicStart GameVisImp::PlayCinematic(const char* name, const char* next, bool flag)
{
    GameNIS* cinematics = GameNIS::Get();
    if (!cinematics)
    {
        return CinematicStart::NoVisuals;
    }
    const bool isStarted = *next ? cinematics->PlayTwo(name, next) : cinematics->PlayNIS(name, flag);
    return isStarted ? CinematicStart::Playing : CinematicStart::NotLoaded;
}

bool GameVisImp::IsCinematicPlaying() const
{
    return GameNIS::Get() && GameNIS::Get()->IsPlaying();
}

bool GameVisImp::SkipCinematic()
{
    return GameNIS::Get() && GameNIS::Get()->Skip();
}

void GameVisImp::SaveCinematics(Chunky& out)
{
    if (const GameNIS* cinematics = GameNIS::Get())
    {
        cinematics->SaveState(out);
    }
}

void GameVisImp::SaveFades(Chunky& out)
{
    // A cinematic doesn't go on in the loaded game, so nothing would take its fade away.
    const bool isOfCinematic = GameNIS::Get() && GameNIS::Get()->GetState() == GameNIS::Playing;
    if (mView && !isOfCinematic)
    {
        mView->GetScreenFade()->Save(out);
    }
}

void GameVisImp::LoadFades(Chunky& in)
{
    if (Chunky::ChunkHeader first; in.PeekNextChunk(first))
    {
        GetScreenFade()->Load(in);
    }
}

void GameVisImp::EnableNightFlares(float, float minInterval, float maxInterval)
{
    ra::Atmosphere* atmosphere = mMatch.GetGameWorld() ? mMatch.GetGameWorld()->GetAtmosphere() : nullptr;
    if (!mFlares && atmosphere)
    {
        mFlares = std::make_unique<NightFlares>(*atmosphere);
    }
    if (mFlares)
    {
        mFlares->SetInterval(minInterval, maxInterval);
    }
}

void GameVisImp::DisableNightFlares()
{
    if (mFlares)
    {
        mFlares->Extinguish();
        mFlares.reset();
    }
}
