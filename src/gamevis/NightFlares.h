#pragma once

#include <vector>

#include "kits/calc/Types.h"

namespace ra
{
class Atmosphere;
}

/// Flashes of light over the battlefield, at random times.
class NightFlares
{
public:
    /// The atmosphere outlives this.
    explicit NightFlares(ra::Atmosphere& atmosphere);

    /// Seconds from one to the next.
    void SetInterval(float minimum, float maximum);
    void Update(float seconds);
    void Extinguish(); // all of them, at once

private:
    struct Flare
    {
        float left = 0, duration = 0; // seconds; none left: it is free
        Math::Vector3f light[9];
    };

    void Light();

    ra::Atmosphere& mAtmosphere;
    std::vector<Math::Vector3f> mBase; // the light without flares
    Flare mFlares[2];
    float mMinimum = 0, mMaximum = 0, mCountdown = 0;
};
