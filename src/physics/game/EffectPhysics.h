#pragma once

#include <cstdint>

#include "fx/FXVizObjectManager.h"

/// Gives the pieces that effects throw real bodies: each particle of an "FXPhyWorldEnv" whose mesh has a
/// ".phq" beside it, with one body in its default rig. Those beyond the allowance of the quality move by the
/// fallback.
namespace GamePhy::FXSystemToPhyIntegration
{
/// Makes it, idle.
void Create();

/// Between Create and Shutdown, with the world there; effects that are loaded from now on take part. False
/// without a manager of effects.
bool Init();

/// Takes the bodies of all effects out of the world, and deletes it.
void Shutdown();

// 0 while it is idle.
int32_t GetMaxMeshAnimators();
int32_t GetLiveMeshAnimators();
}

/// Loads the physics blueprint of a mesh effect with its type, rather than at the first explosion.
class FXPhysicsObjectManager final : public FXVizObjectManager
{
public:
    void OnTypeLoaded(FXBase& type) override;
};
