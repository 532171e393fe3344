#pragma once

#include "kits/world/SimTerrain.h"

class VisualDamageInterface;
class World;

namespace Halvorn
{
/// A shell that digs a crater also breaks what only the visuals know: crates, fences and the like.
class PropDamage final : SimTerrainDeformationInterface::DeformationObserver
{
public:
    PropDamage() = default;
    PropDamage(const PropDamage&) = delete;
    PropDamage& operator=(const PropDamage&) = delete;
    ~PropDamage() override { Stop(); }

    /// Both outlast it until Stop. Without props nothing happens.
    void Start(const World& world, VisualDamageInterface* props);
    void Stop();

private:
    void OnDeform(const Math::Vector2f& centre, const Math::Vector2f& size, float angle,
                  const float bounds[4]) override;
    void OnUndo(const float[4]) override {}

    const SimTerrain* mTerrain = nullptr;
    SimTerrainDeformationInterface* mGround = nullptr;
    VisualDamageInterface* mProps = nullptr;
};
}
