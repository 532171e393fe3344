#pragma once
#include "kits/panel/Widget.h"

namespace UI
{
/// A straight change from the first to the second value.
struct AnimationSpec
{
    std::string name;
    Widget* target = nullptr;
    float time = 1; // seconds, above 0
    bool loop = false;
    Effect from, to;
};

class Animations
{
public:
    uint32_t Play(const AnimationSpec&, Widget& target);
    void Stop(uint32_t id, bool finish);
    bool IsPlaying(uint32_t id) const;
    void Update(float seconds);
    void Forget(const Widget&);
    void Reset() { mPlaying.clear(); }

private:
    struct Playing
    {
        uint32_t id;
        AnimationSpec spec; // target null once the widget is gone
        Effect before;
        float elapsed = 0;
    };

    std::vector<Playing> mPlaying;
    uint32_t mLastId = 0;
};
}
