#include "fx/FXWeatherEffects.h"

#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"
#include "kits/fault/Rand.h"
#include "kits/world/Animator.h"
#include "kits/world/SimTerrain.h"

namespace
{
using Weather = ra::Atmosphere::Weather;

constexpr const char* WeatherNames[] = {"sunny", "lightrain", "mediumrain", "heavyrain", "night", "dawn"};

bool StartOnGround(TerrainAnimatorInterface& animator, dca::Key action, const Math::Vector3f& place)
{
    const Math::Matrix43f transform = Matrix43::FromTranslation(place);
    return animator.StartAction(action, &transform, 0, 0) != 0;
}

void UpdateLightning(TerrainAnimatorInterface& animator, FXHitEffectList& record, const Weather& weather)
{
    if (weather.lightningCounter[0] != weather.lightningCounter[1])
    {
        record.hasStartedWeatherAction = false;
    }
    else if (!std::exchange(record.hasStartedWeatherAction, true) && weather.index <= Weather::HeavyRain)
    {
        const char* kind = weather.index == Weather::Sunny ? "neutral" : WeatherNames[weather.index];
        StartOnGround(animator, dca::GetKey(Fault::Format("weather\\lightning_%s", kind)),
                      weather.lightningPosition);
    }
}

/// INVALID without a material.
dca::Key GetHitAction(FXHitEffectList& record, uint32_t weather, dca::Key material)
{
    if (std::exchange(record.weather, weather) != weather)
    {
        record.actions.clear();
    }
    dca::Key& action = record.actions[material];
    if (action == dca::Key::INVALID && material != dca::Key::INVALID)
    {
        action = dca::GetKey(
            Fault::Format("terrain\\weather\\hit_%s_%s", WeatherNames[weather], dca::GetString(material)));
    }
    return action;
}
}

void FXWeatherEffects::Update(TerrainAnimatorInterface& animator, FXHitEffectList& record,
                              const Weather& weather, const SimTerrain& terrain,
                              const MaterialLookup& findMaterial)
{
    UpdateLightning(animator, record, weather);
    if (!weather.raining || weather.index == Weather::Sunny || weather.index >= std::size(WeatherNames))
    {
        return;
    }

    constexpr uint32_t waterSurface = 2;
    constexpr float mostHits = 1000;
    const auto around = [&weather](float centre) {
        return centre + (float(Crt::Rand()) / Crt::RandMax - 0.5f) * weather.areaSize;
    };
    for (int i = int(MathPrim::ClampMinMax(weather.hitsPerUpdate, mostHits, 0)); i > 0; --i)
    {
        const float x = around(weather.areaX), z = around(weather.areaZ);
        uint32_t surface = 0;
        const Math::Vector3f place{x, terrain.GetSurfaceHeight(x, z, surface), z};
        const dca::Key action = GetHitAction(
            record, weather.index, surface == waterSurface ? dca::GetKey("water") : findMaterial(x, z));
        if (action == dca::Key::INVALID || !StartOnGround(animator, action, place))
        {
            StartOnGround(animator, dca::GetKey("terrain\\weather\\hit_rain_grass"), place);
        }
    }
}
