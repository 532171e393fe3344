#pragma once

#include "kits/core/Random.h"

namespace tonekit
{
/// Chooses clips and pitches. Sounds have their own, so that what is heard never changes what is seen.
inline Random& GetSoundRandom()
{
    static Random random;
    return random;
}
}
