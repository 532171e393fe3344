#pragma once

#include <functional>
#include <map>

#include "kits/core/Dictionary.h"
#include "scene/weather/Atmosphere.h"

class SimTerrain;
class TerrainAnimatorInterface;

/// What the weather's effects remember from frame to frame.
struct FXHitEffectList
{
    std::map<dca::Key, dca::Key> actions; // by material, for one kind of weather
    uint32_t weather = 0;
    bool hasStartedWeatherAction = true; // for the last flash; there was none yet
};

/// Starts actions of the ground for the weather:
///
///   weather\lightning_WEATHER              when the thunder comes
///   terrain\weather\hit_WEATHER_MATERIAL   where a drop falls; "water" counts as a material
///   terrain\weather\hit_rain_grass         where there is no such action
namespace FXWeatherEffects
{
/// The material of the ground at x and z; INVALID for none.
using MaterialLookup = std::function<dca::Key(float x, float z)>;

/// Once a frame.
void Update(TerrainAnimatorInterface& animator, FXHitEffectList& record,
            const ra::Atmosphere::Weather& weather, const SimTerrain& terrain,
            const MaterialLookup& findMaterial);
}
