#include "nis/GameNIS.h"

#include <limits>

#include "fx/FXManager.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/host/Crt.h"
#include "kits/host/Input.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/script/LuaSandbox.h"
#include "kits/vault/Path.h"
#include "kits/world/Player.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/setup/AppServices.h"
#include "nis/NISAppTimer.h"
#include "nis/curves/Reading.h"
#include "nis/streams/ActorExecutor.h"
#include "nis/streams/AnimationStream.h"
#include "nis/streams/AtmosphereStream.h"
#include "nis/streams/CameraCutStream.h"
#include "nis/streams/CameraFadeStream.h"
#include "nis/streams/CameraStream.h"
#include "nis/streams/EffectStream.h"
#include "nis/streams/LightStream.h"
#include "nis/streams/LocatorStream.h"
#include "nis/streams/MovieStream.h"
#include "nis/streams/NISRemainAtEndImp.h"
#include "nis/streams/PostProcessStream.h"
#include "nis/streams/SimTriggerStream.h"
#include "nis/streams/SoundStream.h"
#include "nis/streams/StreamKinds.h"
#include "scene/GameView.h"
#include "scene/SceneList.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"
#include "scene/WorldScene.h"
#include "scene/camera/CameraMan.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

namespace
{
constexpr uint32_t NamesChunk = dbChannel("fmap"), SkipFadeChunk = dbChannel("fade");
constexpr size_t LongestCinematicName = 259;
constexpr float SkipTransitionSeconds = 3;
constexpr MathPrim::PackedColour SkipColour = 0xFF000000;

GameNIS* currentCinematics = nullptr;

std::string NormaliseName(const std::string& name)
{
    std::string normal = name.substr(0, LongestCinematicName);
    Crt::StrLower(normal);
    fs::BracketConvert(normal);
    return normal;
}

template<class T> T* FindScene(const char* name)
{
    return SceneList::Get() ? dynamic_cast<T*>(SceneList::Get()->FindScene(name)) : nullptr;
}

void SetShadowRange(float range)
{
    if (ShadowScene* shadows = FindScene<ShadowScene>("ShadowScene"))
    {
        shadows->shadowRange[0] = shadows->shadowRange[1] = range;
    }
}

/// A cinematic's effects also start where its camera looks only later.
void EnableSpawnFilter(bool isEnabled)
{
    FXManager* effects = FXManager::Instance();
    if (auto* filter = effects ? effects->GetObjectManager().GetSpawnFilter() : nullptr)
    {
        filter->SetEnabled(isEnabled);
    }
}
}

GameNIS::GameNIS(GameObj& game, CameraMan& gameCamera)
    : mGame(game), mGameCamera(gameCamera), mPlayer(mFactories), mClipPlayer(*AnimatorDispatch::Get()),
      mSyncHelp(*this)
{
    Assert(!currentCinematics);
    currentCinematics = this;
    NIS::EventIdSource::Reset();
    NIS::ControllerTable::Reset();
    NIS::RegisterStreamKinds(mFactories, this);
    RegisterExecutors();
    mPlayer.GetCamera().onChange = [this](const MathPrim::Camera& camera) { mPresentedCamera = camera; };
}

GameNIS::~GameNIS()
{
    mPlayer.SetCinematic(nullptr);
    Stop();
    ReturnCamera();
    currentCinematics = nullptr;
}

/// In the order in which they run.
void GameNIS::RegisterExecutors()
{
    using namespace NIS;
    ScreenFadeHolder& screen = *this;
    AnimatorDispatch& dispatch = *AnimatorDispatch::Get();
    World& world = *mGame.GetWorld();
    Vesk& scripts = *world.GetSimManager().GetVesk();

    // A cinematic runs by the clock of the drawn frames, which no replay and no other machine shares. So it
    // may change the simulation only in a campaign, which is neither recorded nor networked.
    DLLSimInterface* mod = mGame.IsCampaign() ? ModInterface::i()->SimInterface() : nullptr;
    std::unique_ptr<RemainInterface> remain;
    if (RemainCreation* creation = mod ? mod->GetRemainCreation() : nullptr)
    {
        remain = std::make_unique<NISRemainAtEndImp>(world, *creation,
                                                     [this] { mGame.SetSimulationEnabled(true); });
    }

    mPlayer.SetExecutor(LocatorStreamInfo::Kind(), std::make_unique<LocatorExecutor>());
    mPlayer.SetExecutor(
        ActorStreamInfo::Kind(),
        std::make_unique<ActorExecutor>(world.GetCollisionSystem(), dispatch, mPlayer, std::move(remain)));
    mPlayer.SetExecutor(CameraStreamInfo::Kind(), std::make_unique<CameraExecutor>());
    mPlayer.SetExecutor(CameraCutStreamInfo::Kind(), std::make_unique<CameraCutExecutor>());
    mPlayer.SetExecutor(AnimationStreamInfo::Kind(), std::make_unique<AnimationExecutor>(dispatch, mPlayer));
    mPlayer.SetExecutor(CameraFadeStreamInfo::Kind(), std::make_unique<CameraFadeExecutor>(screen));
    mPlayer.SetExecutor(EffectStreamInfo::Kind(), std::make_unique<EffectExecutor>(true));
    mPlayer.SetExecutor(SoundStreamInfo::Kind(), std::make_unique<SoundExecutor>(true));
    mPlayer.SetExecutor(SimTriggerStreamInfo::Kind(),
                        std::make_unique<SimTriggerExecutor>(scripts.GetEGroupManager(),
                                                             mod ? mod->GetTriggerHandler() : nullptr,
                                                             scripts.GetState()));
    mPlayer.SetExecutor(PostProcessStreamInfo::Kind(), std::make_unique<PostProcessExecutor>());
    mPlayer.SetExecutor(LightStreamInfo::Kind(), std::make_unique<LightExecutor>());
    mPlayer.SetExecutor(AtmosphereStreamInfo::Kind(),
                        std::make_unique<AtmosphereExecutor>(mGame.GetGameWorld()->GetAtmosphere()));
    mPlayer.SetExecutor(MovieStreamInfo::Kind(), std::make_unique<MovieExecutor>(screen));
}

GameNIS* GameNIS::Get()
{
    return currentCinematics;
}

GameView* GameNIS::GetView() const
{
    return mGame.GetVis() ? mGame.GetVis()->GetView() : nullptr;
}

ScreenFade* GameNIS::GetScreenFade()
{
    return GetView() ? GetView()->GetScreenFade() : nullptr;
}

bool GameNIS::IsSyncedToSound() const
{
    return mTimer && mTimer->IsLeading();
}

bool GameNIS::Postpone(std::function<void()> request)
{
    if (mIsPlayerRunning)
    {
        mPostponed.push_back(std::move(request));
    }
    return mIsPlayerRunning;
}

void GameNIS::RunPlayer(const std::function<void()>& work)
{
    mIsPlayerRunning = true;
    EnableSpawnFilter(false);
    work();
    EnableSpawnFilter(true);
    mIsPlayerRunning = false;
}

// What scripts ask for --------------------------------------------------------------------------------------

bool GameNIS::LoadNIS(const std::string& name)
{
    std::string path;
    if (name.empty() || !fs::MakePath(path, "data", "scenarios", name, "nis"))
    {
        dbWarningfAux(NIS::WarningChannel, "LoadNIS: Bad NIS filename.");
        return false;
    }
    std::shared_ptr<const NIS::Cinematic> cinematic = NIS::LoadCinematic(path, mFactories);
    if (!cinematic)
    {
        dbWarningfAux(NIS::WarningChannel, "LoadNIS: Could not load file");
        return false;
    }
    cinematic->PreloadStreams();
    mLoaded[NormaliseName(name)] = std::move(cinematic);

    const auto letGo = [this] {
        StopNIS();
        Stop();
        mPlayer.SetCinematic(nullptr);
    };
    if (!Postpone(letGo))
    {
        letGo();
    }
    return true;
}

bool GameNIS::PlayNIS(const std::string& name, bool flag)
{
    if (Postpone([=, this] { PlayNIS(name, flag); }))
    {
        return mLoaded.contains(NormaliseName(name));
    }
    if (!Start(name, flag))
    {
        return false;
    }
    mQueuedName.clear();
    SetSkipFade(false); // of one that was on its way out
    if (!useGameCamera)
    {
        LendCamera();
    }
    return true;
}

bool GameNIS::PlayAmbient(const std::string& name)
{
    const bool isStarted = PlayNIS(name, true);
    if (isStarted && !Postpone([this] { mIsAmbient = true; }))
    {
        mIsAmbient = true;
    }
    return isStarted;
}

bool GameNIS::PlayTwo(const std::string& first, const std::string& second)
{
    const bool isStarted = !second.empty() && PlayNIS(first, true);
    if (isStarted && !Postpone([=, this] { mQueuedName = second; }))
    {
        mQueuedName = second;
    }
    return isStarted;
}

void GameNIS::Pause()
{
    if (!Postpone([this] { Pause(); }))
    {
        mPlayer.Pause();
    }
}

void GameNIS::SetTime(float seconds)
{
    if (!Postpone([=, this] { SetTime(seconds); }) && IsActive() && mState != OutTransition)
    {
        RunPlayer([&] {
            mPlayer.SetTime(seconds);
            mPlayer.Play();
        });
    }
}

bool GameNIS::Skip()
{
    if (!IsPlaying() || mState == OutTransition)
    {
        return mHasSkipFade; // a second Escape would open the pause menu in the dark
    }
    if (Postpone([this] { Skip(); }))
    {
        return true;
    }
    ReportSkip();
    RunPlayer([this] {
        float unused = 0;
        StartPlayback(unused);
        SetSkipFade(true);
        SkipPlayback();
        if (StartQueued(unused))
        {
            SkipPlayback();
        }
    });
    return true;
}

void GameNIS::SkipPlayback()
{
    const float usual = std::exchange(mTransition.times.out, SkipTransitionSeconds);
    StartOutTransition();
    mTransition.times.out = usual; // another one may start before this has ended
    mPlayer.Skip();
}

void GameNIS::ReportSkip() const
{
    DLLGuiInterface* hud = ModInterface::i() ? ModInterface::i()->GuiInterface() : nullptr;
    HudSkipSink* sink = hud ? hud->GetSkipSink() : nullptr;
    if (Player* local = mGame.GetLocalPlayer(); local && sink)
    {
        sink->OnSkipped(local->QueryCinematicAnswer(KeyOf(mPlayingName)));
    }
}

void GameNIS::StopNIS()
{
    if (!Postpone([this] { StopNIS(); }) && IsActive() && mState != OutTransition)
    {
        RunPlayer([this] { mPlayer.Stop(); });
        Stop();
    }
}

bool GameNIS::SetOutTransition(const std::string& name)
{
    const std::string normal = NormaliseName(name);
    const auto found = mLoaded.find(normal);
    if (found == mLoaded.end())
    {
        dbWarningfAux(NIS::WarningChannel,
                      "NIS '%s' wasn't loaded.  It must be loaded before setting as an out transition",
                      normal);
        return false;
    }
    MathPrim::Camera first;
    mIsOutArmed = NIS::GetStartCamera(*found->second, first);
    if (!mIsOutArmed)
    {
        dbTimeStampedTracefAux("Error, could not determine initial camera for out transition.");
        dbWarningfAux(NIS::WarningChannel,
                      "Error setting '%s' as an out transition.  Maybe it did not have a camera?", normal);
        return false;
    }
    mTransition.outTarget = first;
    return true;
}

// From state to state ---------------------------------------------------------------------------------------

void GameNIS::Update(float seconds)
{
    mClipPlayer.Update(seconds);
    ReturnCamera();
    if (IsActive())
    {
        Vesk& scripts = *mGame.GetWorld()->GetSimManager().GetVesk();
        const LuaAllowance allowance(scripts.GetState()->GetLuaState()); // for all that the cinematic calls
        RunPlayer([&] { RunStateMachine(seconds); });
    }
    for (const std::function<void()>& request : std::exchange(mPostponed, {}))
    {
        request();
    }
    if (!useGameCamera && (IsActive() || mIsOutArmedForThisPlay))
    {
        LendCamera();
    }
}

/// As far as it gets in one frame.
void GameNIS::RunStateMachine(float& seconds)
{
    if (mState == Starting)
    {
        StartInTransition();
    }
    if (mState == InTransition && mTransition.Update(seconds, mPresentedCamera))
    {
        StartPlayback(seconds);
    }
    if (mState == Playing && mPlayer.Update(seconds) == NIS::Player::Ended)
    {
        if (StartQueued(seconds))
        {
            mPlayer.Update(0); // so that no frame is seen through the game's camera
        }
        else
        {
            StartOutTransition();
        }
    }
    if (mState == OutTransition && mTransition.Update(seconds, mPresentedCamera))
    {
        Stop();
    }
}

bool GameNIS::Start(const std::string& name, bool flag)
{
    if (name.empty())
    {
        return false;
    }
    const std::string normal = NormaliseName(name);
    const auto found = mLoaded.find(normal);
    if (found == mLoaded.end())
    {
        dbWarningfAux(NIS::WarningChannel, "NIS '%s' wasn't loaded.  Please load before playing", normal);
        return false;
    }
    dbWarningfAux(NIS::WarningChannel, "NIS - Playing '%s'", normal);
    mPlayer.SetCinematic(found->second);
    mPlayingName = name;
    mState = Starting;
    mIsAmbient = false;
    mPlayFlag = flag;
    mIsOutArmedForThisPlay = std::exchange(mIsOutArmed, false);
    if (!mIsOutArmedForThisPlay)
    {
        mTransition.outTarget.reset();
    }
    mPresentedCamera = mGameCamera;
    return true;
}

void GameNIS::StartInTransition()
{
    mPresentedCamera = mGameCamera;
    mTransition.StartIn(mGameCamera, *mPlayer.GetCinematic());
    mState = InTransition;
}

/// With a master sound no time has passed yet.
void GameNIS::StartPlayback(float& seconds)
{
    if (mState == Playing)
    {
        return;
    }
    mState = Playing;
    if (!mSaved)
    {
        mSaved = Saved{mGameCamera.controllerFlag, mTransition.times};
    }
    mGameCamera.controllerFlag = false;
    mPlayer.Play();
    if (mPlayer.HasMasterSound())
    {
        SetTimer(std::make_unique<NISAppTimer>(mPlayer, mGame));
        dbTimeStampedTracefAux("NIS: App Timer being overridden by the NIS.");
        seconds = 0;
    }
    if (Viz::Manager* objects = Viz::Manager::Get(); objects && !mIsAmbient && !mSaved->aggressiveCulling)
    {
        mSaved->aggressiveCulling = objects->GetAggressiveCulling();
        objects->SetAggressiveCulling(false);
    }
    mSyncHelp.Stop();
}

bool GameNIS::StartQueued(float& seconds)
{
    const bool isStarted = Start(std::exchange(mQueuedName, {}), true);
    if (isStarted)
    {
        StartPlayback(seconds);
    }
    return isStarted;
}

void GameNIS::StartOutTransition()
{
    mTransition.StartOut(mGameCamera, *mPlayer.GetCinematic());
    mState = OutTransition;
}

void GameNIS::Stop()
{
    if (!IsActive())
    {
        return;
    }
    mState = Stopped;
    mIsAmbient = false;
    mQueuedName.clear();
    if (const std::optional<Saved> saved = std::exchange(mSaved, {}))
    {
        mGameCamera.controllerFlag = saved->cameraFlag;
        mTransition.times = saved->times;
        if (Viz::Manager* objects = Viz::Manager::Get(); objects && saved->aggressiveCulling)
        {
            objects->SetAggressiveCulling(*saved->aggressiveCulling);
        }
    }
    SetTimer(nullptr);
    dbTimeStampedTracefAux("NIS: App Timer override restored.");
    mGame.SetSimulationEnabled(true);
    SetSkipFade(false);
    if (const sp::Device* device = sp::Device::Instance(); device && !device->GetSettings().windowed)
    {
        Plat::Input::SetCursorPos(0.5f, 0.5f); // at a border it would scroll the camera away
    }
}

void GameNIS::SetTimer(std::unique_ptr<NISAppTimer> timer)
{
    mTimer = timer.get();
    AppServices::Get().SetFrameTimeSource(std::move(timer));
}

void GameNIS::SetSkipFade(bool isBlack)
{
    if (ScreenFade* fade = GetScreenFade(); std::exchange(mHasSkipFade, isBlack) != isBlack && fade)
    {
        fade->SetColour(isBlack ? SkipColour : 0, ScreenFade::SkipLayer, 0);
    }
}

// The views' camera -----------------------------------------------------------------------------------------

void GameNIS::LendCamera()
{
    GameView* view = GetView();
    if (!view)
    {
        return;
    }
    mIsCameraLent = true;
    mPresentedCamera.SetAspect(mGameCamera.aspectBase);
    mPresentedCamera.SetViewport(mGameCamera.viewport);
    mPresentedCamera.SetProjectionRect(mGameCamera.projectionRect);
    if (WorldScene* world = FindScene<WorldScene>("WorldScene"))
    {
        world->view = {mPresentedCamera, true};
        world->game.SetViewState(mPresentedCamera);
        world->game.followGameCamera = false;
    }
    SetShadowRange(mPresentedCamera.farDistance);
    mPresentedCamera.SetFarPlane(mGameCamera.farDistance);
    view->currentCamera = &mPresentedCamera;
}

void GameNIS::ReturnCamera()
{
    GameView* view = GetView();
    if (!std::exchange(mIsCameraLent, false) || !view)
    {
        return;
    }
    view->currentCamera = &mGameCamera;
    if (WorldScene* world = FindScene<WorldScene>("WorldScene"))
    {
        world->view.useOwn = false;
        world->game.followGameCamera = true;
    }
    SetShadowRange(std::numeric_limits<float>::max());
}

// Saved games -----------------------------------------------------------------------------------------------

void GameNIS::SaveState(Chunky& out) const
{
    out.WriteDataChunk(NamesChunk, 2);
    out.WriteU32(uint32_t(mLoaded.size()));
    for (const auto& [name, cinematic] : mLoaded)
    {
        out.WriteString(name);
    }
    out.PopChunk();
    out.WriteDataChunk(SkipFadeChunk, 1);
    out.WriteBool(mHasSkipFade);
    out.PopChunk();
}

void GameNIS::LoadState(Chunky& in)
{
    const uint32_t version = in.ReadDataChunk(NamesChunk, 2).GetVersion();
    for (uint32_t count = in.ReadCount(sizeof(uint32_t)); count > 0; --count)
    {
        LoadNIS(NIS::ReadText<LongestCinematicName + 1>(in));
    }
    in.PopChunk();
    if (version > 1)
    {
        in.ReadDataChunk(SkipFadeChunk, 1);
        mHasSkipFade = in.ReadBool();
        in.PopChunk();
        SetSkipFade(false);
    }
}
