// A step of 400 touching crates on rolling ground: through our layers, in bare Bullet, and asleep.

#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <list>

#include "kits/calc/Vector.h"
#include "physics/game/GameWorld.h"
#include "physics/world/KitEntity.h"
#include "physics/world/KitSystem.h"
#include "physics/world/World.h"
#include "terrain/Terrain.h"
#include "terrain/ground/HeightManager.h"
#include "tests/physics/world/TestBluePrints.h"

namespace
{
// Compares what a physics step costs in three settings that share the ground from MakeGround and
// the crate places from GetPlace. Layers goes through the engine's world, with crates kept awake
// or left to fall asleep; BareBullet builds the same scene directly on Bullet. Each lets the pile
// settle for 600 steps, ten simulated seconds, before it times single steps.
constexpr int Side = 513, Crates = 400, SettlingSteps = 600; // the ground is as large as that of the demo
constexpr float StepSeconds = 1.0f / 60;

std::unique_ptr<Dirt::Terrain> MakeGround()
{
    HavokPhy::InitHavokSystem();
    PhysKit::Make<hkSphereShape>(1.0f); // from now on Bullet's memory is the same for both
    std::unique_ptr<Dirt::Terrain> terrain = Dirt::Terrain::Create(Side, Side, 1, 16, 16);
    for (int i = 0; i < Side * Side; ++i)
    {
        // The index runs along rows: i % Side is the column, i / Side the row. Heights stay within
        // 0.4 of zero, which the bounds in BareBullet rely on.
        terrain->GetParts().heightManager->grid.SetHeightAt(
            i % Side, i / Side, 0.4f * std::sin(float(i % Side) / 9) * std::cos(float(i / Side) / 7));
    }
    return terrain;
}

/// Two layers, side by side.
Math::Vector3f GetPlace(int crate)
{
    // 20 by 10 crates a layer, one unit apart. Crate 237 stands at x 17, y 2, z 1: 237 / 200 is 1,
    // and 237 / 20 is 11, of which 10 is taken off.
    return {float(crate % 20), 1 + float(crate / 200), float(crate / 20 % 10)};
}

void Layers(benchmark::State& state, bool isAwake)
{
    // Declared first so that it outlives the physics world, which is handed a bare pointer to it.
    const std::unique_ptr<Dirt::Terrain> terrain = MakeGround();
    Phy::World& world = GamePhy::CreatePhysicsWorld(false);
    world.SetStepRate(1 / StepSeconds);
    GamePhy::InitTerrainPhysics(terrain.get());
    const Inv::ResourceRef blueprint =
        Inv::Warehouse::AddHiddenResource(new Phy::BluePrint, Phy::BluePrintTypeInfo());
    AddCube(*blueprint.Data<Phy::BluePrint>(), "crate", {0, 0, 0});
    const Dictionary::Key rig =
        AddRig(*blueprint.Data<Phy::BluePrint>(), "loose", {{"crate", Phy::MotionType::Dynamic}});
    // A list, because its elements keep their addresses while it grows: AddRig gets a reference to
    // each, and the same objects go to RemoveAnimatorData at the end.
    std::list<Phy::AnimatorData> crates;
    std::vector<hkRigidBody*> bodies;
    for (int i = 0; i < Crates; ++i)
    {
        world.AddRig(blueprint, rig, Matrix43::FromTranslation(GetPlace(i)), crates.emplace_back(blueprint));
        bodies.push_back(&HavokPhy::Entity::GetBody(**crates.back().GetEntities().begin()));
        if (isAwake)
        {
            bodies.back()->SetDeactivator(nullptr);
        }
    }
    for (int i = 0; i < SettlingSteps; ++i)
    {
        world.Advance(StepSeconds);
    }
    if (!isAwake) // one that never sleeps, far away, or there would be no step at all
    {
        // The pile covers only x 0 to 19 and z 0 to 9, so crate 0 touches nobody here. It came
        // from the lower layer, and what lay on it may drop, hence the second settling.
        bodies[0]->SetPose({{0, 0, 0, 1}, {100, 1, 100}});
        bodies[0]->SetDeactivator(nullptr);
        // It may have fallen asleep during the first settling, and taking its deactivator away is
        // not relied on to wake it.
        bodies[0]->Activate();
        for (int i = 0; i < SettlingSteps; ++i)
        {
            world.Advance(StepSeconds);
        }
    }
    for (auto _ : state)
    {
        world.Advance(StepSeconds);
    }
    // Shows whether the run measured what its name says: 400 when all are awake, 1 when only crate
    // 0 is.
    state.counters["awake"] = double(std::ranges::count_if(bodies, &hkRigidBody::IsActive));
    for (Phy::AnimatorData& crate : crates)
    {
        world.RemoveAnimatorData(crate);
    }
    GamePhy::DestroyPhysicsWorld();
}
BENCHMARK_CAPTURE(Layers, awake, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Layers, asleep, false)->Unit(benchmark::kMicrosecond);

void BareBullet(benchmark::State& state)
{
    const std::unique_ptr<Dirt::Terrain> terrain = MakeGround();
    // Bullet reads the heights in place, so the terrain must outlive the shape. It also centres
    // the field between the two bounds; as they are -1 and 1, height zero stays at y 0.
    btHeightfieldTerrainShape field(Side, Side, terrain->GetParts().heightManager->grid.GetHeights().data(),
                                    -1.0f, 1.0f, 1, true);
    btBoxShape cube({0.5f, 0.5f, 0.5f});
    btVector3 inertia;
    cube.calculateLocalInertia(10, inertia);
    btRigidBody ground(0, nullptr, &field);
    // Bodies are declared before the world, so they are destroyed after it: the world's destructor
    // still visits those it holds. The list keeps their addresses stable.
    std::list<btRigidBody> crates;

    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    // Bullet's default is 10; the time of a step depends on this number.
    world.getSolverInfo().m_numIterations = 4;
    world.addRigidBody(&ground);
    for (int i = 0; i < Crates; ++i)
    {
        btRigidBody& crate = crates.emplace_back(10, nullptr, &cube, inertia);
        crate.translate({GetPlace(i).x, GetPlace(i).y, GetPlace(i).z});
        crate.setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(&crate);
    }
    for (int i = 0; i < SettlingSteps; ++i)
    {
        // With 0 substeps Bullet takes exactly one step of the given length instead of dividing
        // time into fixed ones.
        world.stepSimulation(StepSeconds, 0);
    }
    for (auto _ : state)
    {
        world.stepSimulation(StepSeconds, 0);
    }
}
BENCHMARK(BareBullet)->Unit(benchmark::kMicrosecond);
}
