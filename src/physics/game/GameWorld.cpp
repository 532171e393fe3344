#include "physics/game/GameWorld.h"

#include "kits/fault/Assert.h"
#include "kits/world/SimTerrain.h"
#include "physics/world/TerrainInit.h"
#include "physics/world/WorldImp.h"

namespace GamePhy
{
namespace
{
/// A sleeping body would hang over a crater for ever.
class CraterWatch final : public SimTerrainDeformationInterface::DeformationObserver
{
public:
    CraterWatch(Phy::World& world, SimTerrainDeformationInterface& ground) : mWorld(world), mGround(ground)
    {
        ground.AddObserver(this);
    }
    ~CraterWatch() override { mGround.RemoveObserver(this); }

    void OnDeform(const Math::Vector2f&, const Math::Vector2f&, float, const float bounds[4]) override
    {
        Wake(bounds);
    }
    void OnUndo(const float bounds[4]) override { Wake(bounds); }

private:
    void Wake(const float bounds[4])
    {
        constexpr float margin = 2; // the triangles around a vertex tilt with it
        constexpr float anyHeight = 1000;
        mWorld.WakeBodiesIn({{bounds[0] - margin, -anyHeight, bounds[2] - margin},
                             {bounds[1] + margin, anyHeight, bounds[3] + margin}});
    }

    Phy::World& mWorld;
    SimTerrainDeformationInterface& mGround;
};

// Plain pointers: a program that ends in the middle of a match leaves them alone.
HavokPhy::WorldImp* gameWorld = nullptr;
CraterWatch* craterWatch = nullptr;
const Dirt::TerrainMaterial* terrainMaterials = nullptr;

void RemoveGround()
{
    delete std::exchange(craterWatch, nullptr);
    if (const std::unique_ptr<Phy::Entity> ground = std::move(gameWorld->ground))
    {
        gameWorld->RemoveEntityNow(*ground);
    }
}

std::unique_ptr<Phy::Entity> MakeGround(const SimTerrain* terrain)
{
    constexpr float floorHeight = -0.5f;
    if (!terrain)
    {
        return HavokPhy::FloorTerrainInitImp(floorHeight).CreateBody(*gameWorld);
    }
    return terrain->GetHeightField()
               ? HavokPhy::SimpleHeightFieldInitImp(*terrain, terrainMaterials).CreateBody(*gameWorld)
               : HavokPhy::TerrainInitImp(*terrain, terrainMaterials).CreateBody(*gameWorld);
}
}

Phy::World& CreatePhysicsWorld(bool isMultithreaded)
{
    Assert(!gameWorld);
    auto globals = std::make_unique<Phy::GlobalDataStore>();
    if (!Phy::LoadPhysicsGlobals(*globals))
    {
        dbTimeStampedTracefAux("GAME PHYSICS -- Can't load 'physics_global.lua!' (assuming defaults)");
    }
    gameWorld = HavokPhy::CreateWorld(std::move(globals), isMultithreaded).release();
    gameWorld->InstallCollisionFilter(gameWorld->GetCollisionGroups());
    return *gameWorld;
}

void DestroyPhysicsWorld()
{
    if (gameWorld)
    {
        RemoveGround();
        gameWorld->DestroyAllPhantoms();
        gameWorld->BeginImmediate();
        delete std::exchange(gameWorld, nullptr);
    }
    terrainMaterials = nullptr;
}

Phy::World* GetWorld()
{
    return gameWorld;
}

void InitTerrainPhysics(SimTerrain* terrain)
{
    if (!gameWorld)
    {
        return;
    }
    RemoveGround();
    gameWorld->ground = MakeGround(terrain);
    gameWorld->ground->SetFlag(Phy::Entity::TouchesAlways, true);
    if (SimTerrainDeformationInterface* deformation = terrain ? terrain->GetDeformationInterface() : nullptr)
    {
        craterWatch = new CraterWatch(*gameWorld, *deformation);
    }
}

void SetTerrainMaterialSource(const Dirt::TerrainMaterial* materials)
{
    terrainMaterials = materials;
}

const Dirt::TerrainMaterial* GetTerrainMaterialSource()
{
    return terrainMaterials;
}

void StepWorld(float seconds)
{
    if (gameWorld)
    {
        gameWorld->Advance(seconds);
    }
}

void SetMaxPhantoms(size_t count)
{
    if (gameWorld)
    {
        gameWorld->SetMaxPhantoms(count);
    }
}

void ApplySphereImpulse(const Math::Vector3f& centre, float radius, float strengthAtCentre,
                        float strengthAtRim)
{
    if (gameWorld)
    {
        gameWorld->QueueImpulse(
            std::make_unique<Phy::SphereImpulse>(centre, radius, strengthAtCentre, strengthAtRim));
    }
}
}
