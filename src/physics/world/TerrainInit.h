#pragma once

#include <memory>

#include "kits/physics/Shapes.h"
#include "physics/world/Entity.h"

class SimTerrain;
class hkRigidBody;

namespace Dirt
{
class TerrainMaterial;
}

namespace Phy
{
struct GlobalDataStore;
}

namespace HavokPhy
{
class WorldImp;

/// Makes the ground of a world: a fixed body around the origin. It reads its heights when it needs them, so
/// terrain and materials must outlive it.
class TerrainInit
{
public:
    virtual PhysKit::Ref<PhysKit::Shape> CreateShape() const = 0;
    virtual void FinishBody(const Phy::GlobalDataStore& globals, hkRigidBody& body) const = 0;
    virtual ~TerrainInit() = default;

    /// It is in the world at once.
    std::unique_ptr<Phy::Entity> CreateBody(WorldImp& world) const;
};

/// For any terrain. Heights go in steps, from sample to sample. Friction and bounce are those of the
/// material.
class TerrainInitImp : public TerrainInit
{
public:
    /// The materials may be null.
    TerrainInitImp(const SimTerrain& terrain, const Dirt::TerrainMaterial* materials)
        : mTerrain(terrain), mMaterials(materials)
    {}

    PhysKit::Ref<PhysKit::Shape> CreateShape() const override;
    void FinishBody(const Phy::GlobalDataStore& globals, hkRigidBody& body) const override;

protected:
    const SimTerrain& mTerrain;
    const Dirt::TerrainMaterial* mMaterials;
};

/// For a terrain that has a grid of heights: the very triangles that are drawn.
class SimpleHeightFieldInitImp final : public TerrainInitImp
{
public:
    using TerrainInitImp::TerrainInitImp;

    PhysKit::Ref<PhysKit::Shape> CreateShape() const override;
};

/// A level square of 128 metres.
class FloorTerrainInitImp final : public TerrainInit
{
public:
    explicit FloorTerrainInitImp(float height) : mHeight(height) {}

    PhysKit::Ref<PhysKit::Shape> CreateShape() const override;
    void FinishBody(const Phy::GlobalDataStore&, hkRigidBody&) const override {}

private:
    float mHeight;
};
}
