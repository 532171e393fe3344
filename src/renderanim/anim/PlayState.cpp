#include "renderanim/anim/PlayState.h"

#include <algorithm>
#include <cmath>

namespace ra
{
MemPoolHandle GetPlayStatePool()
{
    static const MemPoolHandle pool = MemPoolShared("ra::PlayState");
    return pool;
}

float PlayState::GetSpan() const
{
    return anim ? anim->GetDuration() * std::fabs(end - start) : 0;
}

bool PlayState::SetTime(float playTime)
{
    if (!anim || !std::isfinite(playTime))
    {
        return state != Done;
    }
    const float span = GetSpan();
    if (mode != PlayLoop)
    {
        time = std::clamp(playTime, 0.f, span);
    }
    else if (playTime >= 0 && playTime < span)
    {
        time = playTime;
    }
    else
    {
        time = span > 0 ? std::fmod(playTime, span) + (playTime < 0 ? span : 0) : 0;
    }
    position = start * anim->GetDuration() + (end < start ? -time : time);

    if (mode != PlayLoop && mode != PlayClamp && playTime >= span && state != Stopping)
    {
        state = Done;
    }
    return state != Done;
}

void PlayState::AddModifier(std::unique_ptr<Modifier> modifier)
{
    modifier->next = std::move(modifiers);
    modifiers = std::move(modifier);
}

void PlayState::FadeIn(float seconds)
{
    fade = seconds > 0 ? 0 : 1;
    fadeRate = seconds > 0 ? 1 / seconds : 0;
}

void PlayState::FadeOut(float seconds)
{
    if (seconds > 0 && fade > 0)
    {
        fadeRate = -fade / seconds;
        return;
    }
    fade = 0;
    fadeRate = 0;
    if (state != Done)
    {
        state = Stopping;
    }
}

float GetPlayStateDuration(const PlayState& state)
{
    return state.speed == 0 ? 0 : state.GetSpan() / state.speed;
}

const char* GetPlayStateAnimName(const PlayParams& params)
{
    return params.anim ? params.anim->GetName() : Dictionary::Instance().GetString(params.name);
}

void SetPlayStateAnimKey(PlayParams& params, const char* name)
{
    params.name = KeyOf(name ? name : "");
}
}
