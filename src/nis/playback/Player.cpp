#include "nis/playback/Player.h"

#include <algorithm>
#include <cmath>

#include "dca/CommandDatabase.h"
#include "kits/calc/Text.h"
#include "kits/draw/Device.h"
#include "kits/tone/Tone.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "viz/Manager.h"

namespace NIS
{
namespace
{
/// Where the first window begins.
float GetBeforeAllEvents(const NIS::Cinematic& cinematic)
{
    return std::min(cinematic.startTime, 0.0f) - 1;
}

StreamKind GetSoundKind()
{
    return GetKeyDictionary().GetKey("Sound");
}

/// A jump in time may have left them silent.
void AllowSoundCommands()
{
    if (const dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance())
    {
        commands->SetFunctionSuppressed("sound_orphan", false);
        commands->SetFunctionSuppressed("sound_attach", false);
    }
}
}

Player::Player(const StreamManager& factories)
    : mFactories(factories), mCamera(*this), mStatChannel(StatGraph::ChannelCreate("nis_lastrendertime"))
{}

Player::~Player()
{
    SetCinematic(nullptr);
    StatGraph::ChannelDestroy(mStatChannel);
}

template<class F> void Player::ForAllInstances(F&& execute)
{
    for (Entry& entry : mEntries)
    {
        for (auto instance = entry.instances.begin(); entry.executor && instance != entry.instances.end();
             ++instance)
        {
            execute(*entry.executor, *instance->second);
        }
    }
}

const Player::Entry* Player::FindEntry(StreamKind kind) const
{
    const auto found = std::ranges::find(mEntries, kind, &Entry::kind);
    return found == mEntries.end() ? nullptr : &*found;
}

Player::Entry& Player::NeedEntry(StreamKind kind)
{
    const auto found = std::ranges::find(mEntries, kind, &Entry::kind);
    return found != mEntries.end() ? *found : mEntries.emplace_back(Entry{kind});
}

void Player::SetExecutor(StreamKind kind, std::unique_ptr<StreamExecutor> executor)
{
    NeedEntry(kind).executor = std::move(executor);
}

StreamExecutor* Player::GetExecutor(StreamKind kind) const
{
    const Entry* entry = FindEntry(kind);
    return entry ? entry->executor.get() : nullptr;
}

StreamInstance* Player::GetInstance(StreamKind kind, uint32_t streamId) const
{
    const Entry* entry = FindEntry(kind);
    return entry && entry->instances.contains(streamId) ? entry->instances.at(streamId).get() : nullptr;
}

StreamInstance* Player::FindInstance(uint32_t streamId) const
{
    for (const Entry& entry : mEntries)
    {
        if (const auto found = entry.instances.find(streamId); found != entry.instances.end())
        {
            return found->second.get();
        }
    }
    return nullptr;
}

void Player::CollectInstances(StreamKind kind, std::vector<StreamInstance*>& instances) const
{
    if (const Entry* entry = FindEntry(kind))
    {
        for (const auto& [id, instance] : entry->instances)
        {
            instances.push_back(instance.get());
        }
    }
}

void Player::SetCinematic(std::shared_ptr<const Cinematic> cinematic)
{
    Abandon();
    ClearInstances();
    mCinematic = std::move(cinematic);
    mState = Idle;
    ControllerTable::SetStreams(mCinematic.get());
    if (mCinematic)
    {
        mCinematic->PreloadStreams();
    }
}

float Player::GetElapsedTime() const
{
    return mCinematic ? mCurrentTime - mCinematic->startTime : 0;
}

float Player::GetFrameRate() const
{
    return mCinematic ? float(mCinematic->framesPerSecond) : 0;
}

void Player::SetRenderState(bool on)
{
    sp::Device* device = sp::Device::Instance();
    if (std::exchange(mHasRenderState, on) != on && device)
    {
        if (on)
        {
            device->SetOption(KeyOf("nis"), KeyOf("on"));
        }
        else
        {
            device->ClearOption(KeyOf("nis"));
        }
    }
}

// Beginning -------------------------------------------------------------------------------------------------

void Player::Begin()
{
    Abandon();
    ClearInstances();
    mState = Idle;
    mIsBegun = true;
    mIsFirstStepDone = false;
    mUnseenFrom.reset();
    mTargetFrameTime = mCurrentTime = mAccumulatedTime = mCinematic ? mCinematic->startTime : 0;
    mCamera.SetCutCameraName(""); // another cinematic's may be the name of one of these cameras
    if (EnvironmentSnapshot* environment = FindPart<EnvironmentSnapshot>())
    {
        environment->Capture();
    }
    CreateInstances();
    SetRenderState(true);
    FindMasterSound();
    for (Entry& entry : mEntries)
    {
        if (entry.executor)
        {
            entry.executor->Stop();
            for (const auto& [id, instance] : entry.instances)
            {
                entry.executor->Start(*instance);
            }
        }
    }
}

void Player::CreateInstances()
{
    if (!mCinematic)
    {
        return;
    }
    for (const auto& [kind, streams] : mCinematic->GetKindGroups())
    {
        const StreamFactory* factory = mFactories.Find(kind);
        for (const Stream* stream : streams)
        {
            if (std::unique_ptr<StreamInstance> instance =
                    factory ? factory->CreateInstance(*this, *stream) : nullptr)
            {
                NeedEntry(kind).instances[stream->GetId()] = std::move(instance);
            }
        }
    }
}

void Player::ResetInstances()
{
    mMaster.isStarted = false;
    for (Entry& entry : mEntries)
    {
        for (const auto& [id, instance] : entry.instances)
        {
            instance->Reset();
        }
    }
}

void Player::ClearInstances()
{
    ResetInstances();
    for (Entry& entry : mEntries)
    {
        entry.instances.clear();
    }
}

void Player::Play()
{
    if (mState == Playing || !mCinematic)
    {
        return;
    }
    if (mState != Paused)
    {
        Begin();
    }
    StartMasterSound();
    mState = Playing;
}

void Player::Pause()
{
    if (mState == Playing)
    {
        mState = Paused;
    }
}

// The master sound ------------------------------------------------------------------------------------------

void Player::FindMasterSound()
{
    mMaster = {};
    for (const Stream* stream :
         mCinematic ? mCinematic->GetStreams(GetSoundKind()) : std::span<Stream* const>())
    {
        std::string group;
        if (!stream->GetInfo().GetParameter("groupname", group) || !StrEqualNoCase(group, "NIS"))
        {
            continue;
        }
        const Channel::Keys sounds = stream->GetInfo().GetEvents(0, EventKind::Sound);
        if (sounds.empty())
        {
            return;
        }
        if (sounds.front()->time == 0)
        {
            mMaster = {stream->GetId(), sounds.front()->id};
            return dbTimeStampedTracefAux("NIS master sound event found.  We will sync to that.");
        }
    }
}

/// Only at the start: a sound that began anew in the middle would stop the clock until it had caught up.
void Player::StartMasterSound()
{
    MasterSoundSource* sounds = FindPart<MasterSoundSource>();
    StreamInstance* instance = GetInstance(GetSoundKind(), mMaster.streamId);
    if (HasMasterSound() && sounds && instance && !mMaster.isStarted && GetElapsedTime() <= 0)
    {
        sounds->StartMasterSound(*instance, mMaster.eventId);
        mMaster.isStarted = true;
    }
}

std::optional<float> Player::GetMasterSoundTime()
{
    MasterSoundSource* sounds = FindPart<MasterSoundSource>();
    StreamInstance* instance = GetInstance(GetSoundKind(), mMaster.streamId);
    return HasMasterSound() && sounds && instance ? sounds->GetMasterSoundTime(*instance, mMaster.eventId)
                                                  : std::nullopt;
}

// Playing ---------------------------------------------------------------------------------------------------

Player::State Player::Update(float seconds)
{
    if (mState != Playing)
    {
        return mState;
    }
    UpdateForcedVisuals(seconds);
    if (!mIsFirstStepDone)
    {
        MakeOpeningStep();
    }
    for (const float frame = 1 / GetFrameRate(); seconds > 0 && mState == Playing; seconds -= frame)
    {
        if (MakeStep(std::min(frame, seconds)))
        {
            MakeClosingStep();
            Stop();
        }
    }
    if (mState == Playing)
    {
        mCamera.Update(mCurrentTime, true);
    }
    StatGraph::ChannelSubmit(mStatChannel, mCurrentTime * 1000);
    return mState;
}

void Player::UpdateForcedVisuals(float seconds)
{
    const AnimatorDispatch* dispatch = AnimatorDispatch::Get();
    for (size_t i = 0; dispatch && i < forcedUpdates.size(); ++i)
    {
        if (auto* visual = dynamic_cast<AnimatorVisual*>(dispatch->GetVisual(forcedUpdates[i])))
        {
            Viz::Manager::Get()->UpdateObject(visual, seconds);
        }
    }
}

/// Jumps to the start, and heads for the frame after it.
void Player::MakeOpeningStep()
{
    const float rate = GetFrameRate(), start = mCinematic->startTime;
    mTargetFrameTime = FrameRoundedTime(start + 1 / rate, rate);
    const float before = GetBeforeAllEvents(*mCinematic);
    Apply({before, start, before, start, rate, 0, true});
    Apply({start, start, start, mTargetFrameTime, rate, 0, true});
    mAccumulatedTime = start;
    mIsFirstStepDone = true;
}

/// Actors play what a frame holds only when it has passed: now also what the last one does.
void Player::MakeClosingStep()
{
    const float end = mTargetFrameTime;
    Apply({end, end, end, end, GetFrameRate(), 0, true});
}

/// True at the end.
bool Player::MakeStep(float seconds)
{
    const float rate = GetFrameRate(), frame = 1 / rate;
    const float start = mCinematic->startTime, end = mCinematic->endTime;
    mAccumulatedTime += seconds;

    Step step{};
    step.framesPerSecond = rate;
    step.newFrame = mAccumulatedTime >= mTargetFrameTime;
    if (step.newFrame)
    {
        // From where the last window ended, which after a jump is between two frames.
        step.previousFrameTime = mTargetFrameTime;
        mTargetFrameTime = FrameRoundedTime(std::max(start, std::min(mTargetFrameTime + frame, end)), rate);
    }
    else
    {
        step.previousFrameTime = FrameRoundedTime(mTargetFrameTime - frame, rate);
    }
    const float frameBefore = mTargetFrameTime - frame;
    step.frameTime = mTargetFrameTime;
    step.fromTime = std::max(start, mCurrentTime);
    step.toTime = std::clamp(mCurrentTime + seconds, frameBefore, mTargetFrameTime);
    step.frameFraction = (step.toTime - frameBefore) / frame;
    if (step.newFrame && !mUnseenFrom)
    {
        mUnseenFrom = step.previousFrameTime;
    }
    if (step.toTime < 0) // nothing is seen yet; what happens meanwhile waits for the first step that is
    {
        mCurrentTime = step.toTime;
        return false;
    }
    if (const std::optional<float> from = std::exchange(mUnseenFrom, {}))
    {
        step.newFrame = true;
        step.previousFrameTime = *from;
    }
    Apply(step);
    return step.newFrame && step.frameTime >= FrameRoundedTime(end, rate);
}

void Player::Apply(const Step& step)
{
    ForAllInstances(
        [&](StreamExecutor& executor, StreamInstance& instance) { executor.Update(step, instance); });
    mCurrentTime = step.toTime;
    mInterpolation.fraction = step.frameFraction;
    if (step.newFrame)
    {
        mInterpolation.CommitPending();
    }
}

void Player::SetTime(float seconds)
{
    if (!mCinematic || std::isnan(seconds))
    {
        return;
    }
    if (!mIsBegun)
    {
        Begin();
    }
    const float time = std::clamp(seconds, mCinematic->startTime, mCinematic->endTime);
    ResetInstances();
    mAccumulatedTime = mTargetFrameTime = mCurrentTime = time;
    mUnseenFrom.reset();
    ForAllInstances([&](StreamExecutor& executor, StreamInstance& instance) {
        executor.UpdateTransform(time, instance, false);
    });
    ForAllInstances(
        [&](StreamExecutor& executor, StreamInstance& instance) { executor.SetTime(time, instance); });
    mInterpolation.fraction = 0;
    mInterpolation.CommitPending();
    mCamera.Update(time, true);
    mIsFirstStepDone = seconds > 0;
    mState = Paused;
}

// Ending ----------------------------------------------------------------------------------------------------

void Player::Skip()
{
    End(true);
}

void Player::Stop()
{
    End(false);
}

void Player::End(bool isSkip)
{
    if (!mCinematic || mState == Ended)
    {
        return;
    }
    if (!mIsBegun)
    {
        Begin(); // the same actors remain, however early it ends
    }
    const float end = mCinematic->endTime;
    if (isSkip)
    {
        const float from =
            mIsFirstStepDone ? mUnseenFrom.value_or(mTargetFrameTime) : GetBeforeAllEvents(*mCinematic);
        const float to = std::max(end, FrameRoundedTime(end, GetFrameRate()));
        ForAllInstances([&](StreamExecutor& executor, StreamInstance& instance) {
            executor.SkipToEnd(from, to, instance);
        });
    }
    ProcessEnd();
    if (isSkip)
    {
        mCamera.Update(end, false);
    }
    if (RemainHandler* actors = FindPart<RemainHandler>())
    {
        actors->ProcessRemain(mCinematic->squadRecords);
    }
    mTargetFrameTime = mCurrentTime = end;
    mState = Ended;
    GiveBack();
}

void Player::ProcessEnd()
{
    ForAllInstances([](StreamExecutor& executor, StreamInstance&) { executor.StartAtEndProcess(); });
    ForAllInstances([&](StreamExecutor& executor, StreamInstance& instance) {
        executor.DoAtEnd(mCinematic->endTime, instance);
    });
}

/// The executors undo their work as at any end, but no actor is handed over to the world.
void Player::Abandon()
{
    if (mIsBegun)
    {
        ProcessEnd();
        GiveBack();
    }
}

void Player::GiveBack()
{
    mIsBegun = mIsFirstStepDone = false;
    SetRenderState(false);
    AllowSoundCommands();
    ResetInstances();
    mMaster = {};
    if (tonekit::VolumeManager* volumes = tonekit::Singleton<tonekit::VolumeManager>::instance())
    {
        volumes->setAll("NIS", 1, 0);
    }
    if (EnvironmentSnapshot* environment = FindPart<EnvironmentSnapshot>())
    {
        environment->Restore();
    }
}
}
