#include "gamevis/NightFlares.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/draw/SphericalLight.h"
#include "kits/fault/Rand.h"
#include "scene/weather/Atmosphere.h"

namespace
{
float GetRandom(float from, float to)
{
    return from + (to - from) * float(Crt::Rand()) / 32767;
}
}

NightFlares::NightFlares(ra::Atmosphere& atmosphere)
    : mAtmosphere(atmosphere), mBase(atmosphere.current.ambient)
{
    mBase.resize(9, Math::Vector3f{0, 0, 0});
}

void NightFlares::SetInterval(float minimum, float maximum)
{
    mMinimum = minimum;
    mMaximum = maximum;
}

void NightFlares::Update(float seconds)
{
    std::vector<Math::Vector3f> light = mBase;
    for (Flare& flare : mFlares)
    {
        if (flare.left <= 0)
        {
            continue;
        }
        flare.left = std::max(flare.left - seconds, 0.0f);
        if (flare.left > 0)
        {
            // up slowly, down fast
            const float share = flare.left / flare.duration,
                        strength = std::sin(std::pow(share, 4.0f) * Math::Pi);
            for (size_t i = 0; i < 9; ++i)
            {
                light[i] += flare.light[i] * strength;
            }
        }
    }
    mAtmosphere.SetAmbientCoefficients(light); // shown with its next update

    mCountdown -= seconds;
    if (mCountdown <= 0)
    {
        Light();
        mCountdown = GetRandom(mMinimum, mMaximum);
    }
}

void NightFlares::Extinguish()
{
    std::fill(std::begin(mFlares), std::end(mFlares), Flare());
    mAtmosphere.SetAmbientCoefficients(mBase);
    mAtmosphere.ApplyCurrentSettings();
}

void NightFlares::Light()
{
    Flare* flare =
        std::find_if(std::begin(mFlares), std::end(mFlares), [](const Flare& f) { return f.left <= 0; });
    if (flare != std::end(mFlares))
    {
        sp::ProjectLight({0, -1, 0}, {1, 1, 1}, flare->light);
        flare->left = flare->duration = GetRandom(0.1f, 1);
    }
}
