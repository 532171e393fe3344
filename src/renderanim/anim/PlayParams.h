#pragma once

#include <cstdint>

#include "kits/core/Dictionary.h"

namespace ra
{
class Anim;

/// The numbers are stored in files. Others than these play like Once.
enum PlayMode : int32_t
{
    PlayOnce = 0,  // ends with its last frame
    PlayClamp = 1, // stays on its last frame
    PlayLoop = 2
};

/// What (variable + offset) * scale does to a play state. Other numbers do nothing.
enum VariableMode : int32_t
{
    VariableNone = 0,
    VariableTime = 1,  // is its time in seconds
    VariableRate = 2,  // multiplies its rate: a stride that follows the speed
    VariableWeight = 3 // is its weight, from 0 to 1
};

/// How to play one animation.
struct PlayParams
{
    const Anim* anim = nullptr; // its model must outlive the play state
    Dictionary::Key name{};     // in motion trees: names the animation while `anim` is null
    int32_t mode = PlayLoop;
    float start = 0, end = 1; // shares of the duration; backwards when the end lies before the start
    float weight = 1;

    /// So much weight is left for the layers below, whatever this one takes. At 1 the animation is added to
    /// them: recoil on top of aiming.
    float floor = 0;

    float rate = 1;
    int32_t variableMode = VariableNone;
    dca::Key variable{};
    float offset = 0, scale = 1;
};

/// Of the animation, else the name that is kept; "" without both. Null for an animation without a name.
const char* GetPlayStateAnimName(const PlayParams& params);

/// Null counts as "".
void SetPlayStateAnimKey(PlayParams& params, const char* name);
}
