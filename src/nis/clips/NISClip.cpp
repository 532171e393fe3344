#include "nis/clips/NISClip.h"

#include <algorithm>

#include "simvis/dispatch/AnimatorDispatch.h"

NISClip::NISClip(AnimatorDispatch& dispatch)
    : mCommands(dispatch, [this](uint32_t number) { return FindTrackVisual(number); })
{}

NISClip::~NISClip()
{
    Unbind();
}

bool NISClip::Bind(const std::string& path)
{
    Stop();
    mBindings.clear();
    mClip = ClipFile::Load(path);
    if (!mClip)
    {
        return false;
    }
    for (const auto& track : mClip->tracks)
    {
        mBindings.push_back({track.get(), 0});
    }
    return true;
}

void NISClip::Stop()
{
    mElapsedTime = mStepTime = mInterpolationTime = 0;
    mIsPlaying = false;
    Unbind();
}

void NISClip::Unbind()
{
    for (Binding& binding : mBindings)
    {
        mCommands.GetDispatch().DestroyVisual(std::exchange(binding.visual, 0));
    }
    mCommands.ForgetActions();
}

VisualId NISClip::FindTrackVisual(uint32_t number) const
{
    const auto found = std::ranges::find_if(
        mBindings, [number](const Binding& binding) { return binding.track->id == number; });
    return found == mBindings.end() ? 0 : found->visual;
}

void NISClip::Update(float seconds)
{
    constexpr float shortestUpdate = 0.00001f;
    if (!mIsPlaying || !(seconds >= shortestUpdate))
    {
        return;
    }
    const float step = 1 / float(mClip->framesPerSecond);
    mElapsedTime += seconds;
    const bool isNewFrame = mElapsedTime - mStepTime >= step;
    if (isNewFrame)
    {
        for (Binding& binding : mBindings)
        {
            const bool isFirst = mStepTime == 0;
            PlayFrame(binding, isFirst ? -step : mStepTime, mStepTime + step);
        }
        mStepTime += step;
    }
    mInterpolationTime = std::clamp(mInterpolationTime + seconds, mStepTime - step, mStepTime);
    mInterpolation.fraction = std::min((mInterpolationTime - (mStepTime - step)) / step, 1.0f);
    if (isNewFrame)
    {
        mInterpolation.CommitPending();
    }
}

/// What lies between them, and what lies on the later one: recordings have most on the borders of frames.
void NISClip::PlayFrame(Binding& binding, float from, float to)
{
    const ClipTrack& track = *binding.track;
    if (!binding.visual && to > track.transforms.GetFirstTime())
    {
        binding.visual = mCommands.CreateVisual(track.name, track.transforms.keys.front().transform,
                                                mInterpolation, float(mClip->framesPerSecond));
    }
    if (!binding.visual)
    {
        return;
    }
    for (const TransformKeyList::Key& key : track.transforms.keys)
    {
        if (from < key.time && key.time <= to)
        {
            mCommands.GetDispatch().SetTransform(binding.visual, &key.transform, key.interpolate, 1);
        }
    }
    for (const auto& command : track.commands)
    {
        if (from < command->GetTime() && command->GetTime() <= to)
        {
            mCommands.ApplyCommand(*command, binding.visual);
        }
    }
}
