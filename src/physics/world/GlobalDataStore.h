#pragma once

#include <array>
#include <cstdint>
#include <map>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

class LuaConfig;

namespace Phy
{
/// Of a kind of ground.
struct PhysicsMaterial
{
    Dictionary::Key name;
    float restitution, friction;
};

/// What one level of quality allows.
struct SystemSpecLimits
{
    int32_t numAllowedOrphans = 100, numAllowedOrphansAlt1 = 15;
    int32_t numAllowedPhyFX = 100, numAllowedPhantoms = 100;
    float desiredStepFrequency = 60; // Hz
};

/// Which contacts of an object are worth an event. In m/s and seconds.
struct ImpactLimits
{
    float minImpactNormVelocity = 0.05f, impactTimeout = 0.33f;
    int32_t maxNumScrapes = 4;
    float minScrapeTangentVelocity = 4.25f, maxScrapeInactiveTimer = 0.5f;
    float minScrapeStartTimer = 0.0667f, maxScrapeStaleContactInfo = 0.0667f;
    int32_t maxNumImpacts = 4;
};

/// What tunes a physics world.
struct GlobalDataStore
{
    static constexpr const char* SpecNames[] = {"NoPhysicsSpec", "MinSpec", "MidSpec", "HighSpec"};
    static constexpr int MidSpec = 2;

    // The default material for one that is unknown.
    const PhysicsMaterial& FindMaterial(const char* name) const;
    const PhysicsMaterial& FindMaterialByKey(Dictionary::Key key) const;

    Dictionary::Key defaultMaterial = KeyOf("<default>");
    std::map<Dictionary::Key, PhysicsMaterial> materials{{defaultMaterial, {defaultMaterial, 0.4f, 0.5f}}};
    Math::Vector3f gravity{0, -9.8f, 0};
    float maxWorldSize = 1000;
    bool isLoaded = false;
    std::array<SystemSpecLimits, std::size(SpecNames)> specs;
    ImpactLimits impacts;
};

/// From "data:game/physics_globals.lua". False, and nothing changes, when that can't be run.
bool LoadPhysicsGlobals(GlobalDataStore& store);

namespace GlobalDataStoreIO
{
/// What is missing or no finite number is warned of and keeps its value. Always true.
bool Load(LuaConfig& config, GlobalDataStore& store);
}
}
