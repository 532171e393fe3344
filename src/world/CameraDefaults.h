#pragma once

#include <cstdint>

#include "kits/vault/Chunky.h"

/// Where the camera begins in a scenario.
struct CameraDefaults
{
    uint32_t isSet = 0; // the scenario has values of its own
    float distance = 35, height = 38;
    float declination = -45; // degrees

    void Save(Chunky& out) const;

    /// Keeps the values when none were saved.
    void Load(Chunky& in);
};
