#include "kits/panel/Animations.h"

namespace UI
{
namespace
{
float Between(float a, float b, float t)
{
    return a + (b - a) * t;
}

PackedColour Between(PackedColour a, PackedColour b, float t)
{
    PackedColour mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
    {
        const float channel = Between(float(a >> shift & 255), float(b >> shift & 255), t);
        mixed |= static_cast<PackedColour>(std::lround(channel)) << shift;
    }
    return mixed;
}

void Apply(const AnimationSpec& spec, Widget& target, float t)
{
    target.effect.alpha = Between(spec.from.alpha, spec.to.alpha, t);
    target.effect.tint = Between(spec.from.tint, spec.to.tint, t);
    target.effect.move = {Between(spec.from.move.x, spec.to.move.x, t),
                          Between(spec.from.move.y, spec.to.move.y, t)};
    target.Touch();
}
}

uint32_t Animations::Play(const AnimationSpec& spec, Widget& target)
{
    if (++mLastId == 0)
    {
        mLastId = 1;
    }
    mPlaying.push_back({mLastId, spec, target.effect});
    mPlaying.back().spec.target = &target;
    Apply(spec, target, 0);
    return mLastId;
}

void Animations::Stop(uint32_t id, bool finish)
{
    const auto found =
        std::find_if(mPlaying.begin(), mPlaying.end(), [id](const Playing& p) { return p.id == id; });
    if (found == mPlaying.end())
    {
        return;
    }
    const Playing stopped = *found;
    mPlaying.erase(found);
    if (!stopped.spec.target)
    {
        return;
    }
    if (finish)
    {
        Apply(stopped.spec, *stopped.spec.target, 1);
    }
    else
    {
        stopped.spec.target->effect = stopped.before;
        stopped.spec.target->Touch();
    }
}

bool Animations::IsPlaying(uint32_t id) const
{
    return std::any_of(mPlaying.begin(), mPlaying.end(), [id](const Playing& p) { return p.id == id; });
}

void Animations::Update(float seconds)
{
    for (Playing& p : mPlaying)
    {
        p.elapsed += seconds;
        if (p.spec.loop)
        {
            p.elapsed = std::fmod(p.elapsed, p.spec.time);
        }
        if (p.spec.target)
        {
            Apply(p.spec, *p.spec.target, std::min(p.elapsed / p.spec.time, 1.0f));
        }
    }
    std::erase_if(mPlaying,
                  [](const Playing& p) { return p.spec.loop ? !p.spec.target : p.elapsed >= p.spec.time; });
}

void Animations::Forget(const Widget& widget)
{
    for (Playing& p : mPlaying)
    {
        if (p.spec.target == &widget)
        {
            p.spec.target = nullptr;
        }
    }
}
}
