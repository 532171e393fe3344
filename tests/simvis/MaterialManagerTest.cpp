/*
 * Checks the event names that a MaterialManager makes from a contact kind and two materials, given
 * by index. The fixture creates the single manager for each test and destroys it afterwards.
 * Ground materials are added to the terrain object instead, which the manager must be given first.
 */
#include "simvis/MaterialManager.h"

#include "dca/KeyText.h"
#include "terrain/ground/TerrainMaterial.h"

namespace
{
class Materials : public testing::Test
{
protected:
    ~Materials() override { MaterialManager::Destroy(); }

    std::string GetContact(int kind, int a, int b, bool isGround = false)
    {
        dca::Key key;
        isGround ? manager.GetTerrainContactKey(key, kind, a, b) : manager.GetContactKey(key, kind, a, b);
        return std::string(dca::GetText(key));
    }

    MaterialManager& manager = (MaterialManager::Create(), *MaterialManager::Get());
};

TEST_F(Materials, TwoThingsMeetUnderOneNameWhicheverComesFirst)
{
    const int wood = manager.AddMaterial(dca::GetKey("wood")),
              hit = manager.AddContactKind(dca::GetKey("hit"));
    EXPECT_EQ(GetContact(hit, wood, wood), "hit_wood_wood");

    const int metal = manager.AddMaterial(dca::GetKey("metal")); // after the table was made
    EXPECT_EQ(manager.AddMaterial(dca::GetKey("wood")), wood);
    // Both orders give one key, so a pair needs only one event.
    EXPECT_EQ(GetContact(hit, wood, metal), "hit_metal_wood");
    EXPECT_EQ(GetContact(hit, metal, wood), "hit_metal_wood");
    // An index below zero or just past the end gives an empty key: 2 follows two materials, 1
    // follows one kind.
    for (const auto& [kind, a, b] :
         {std::array{hit, -1, wood}, {hit, wood, 2}, {hit, 2, wood}, {1, wood, wood}})
    {
        EXPECT_EQ(GetContact(kind, a, b), "");
    }
}

TEST_F(Materials, TheGroundMayGetNewOnesAtAnyTime)
{
    const int wood = manager.AddMaterial(dca::GetKey("wood"));
    // Refused with -1 while no terrain is set.
    EXPECT_EQ(manager.AddTerrainContactKind(dca::GetKey("fall")), -1);

    Dirt::TerrainMaterial ground(20, 20);
    manager.SetTerrain(&ground, nullptr);
    const int fall = manager.AddTerrainContactKind(dca::GetKey("fall"));
    EXPECT_EQ(GetContact(fall, wood, 0, true), "");
    const int grass = ground.AddMaterial("grass");
    EXPECT_EQ(GetContact(fall, wood, grass, true), "fall_wood_grass");
    const uint8_t sand = ground.AddMaterial("sand");
    EXPECT_EQ(GetContact(fall, wood, sand, true), "fall_wood_sand");
    EXPECT_EQ(GetContact(fall, wood, Dirt::TerrainMaterial::None, true), "");

    // Two cells of 10 units each way, centred on the origin, so x = 5, z = 5 lies in cell (1, 1).
    ground.SetGridSize(2, 2);
    ground.SetMaterialAtCell(1, 1, sand);
    dca::Key key;
    manager.GetTerrainMaterialAt(key, {5, 0, 5});
    EXPECT_EQ(key, dca::GetKey("sand"));
}
}
