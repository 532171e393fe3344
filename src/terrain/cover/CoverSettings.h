#pragma once

/// What the player's settings and the device allow on the ground. All are read anew with each call.
namespace Dirt::CoverSettings
{
/// From 0, the best; that too without any settings.
int GetTerrainDetail();

inline bool HasGrass()
{
    return GetTerrainDetail() <= 2;
}

/// Litter and shells need a device that draws many copies at once.
bool CanDrawInstances();
}
