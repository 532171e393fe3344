/*
 * Checks what a Terrain answers about heights, normals, water and rays. The first test raises a
 * single vertex, so that the answers can be worked out by hand; the others ask the hills and the
 * river of TestLand. Rays are compared with GetHeight, which the first test pins to known numbers.
 */
#include <gtest/gtest.h>

#include "TestLand.h"
#include "kits/calc/Vector.h"

using Dirt::HeightManager;

TEST(Heights, FollowTheTwoTrianglesOfEachCell)
{
    const auto terrain = Dirt::Terrain::Create(5, 5, 2, 1, 1);
    // Five vertices 2 apart reach from -4 to 4, so vertex 3 lies at -4 + 3 * 2 = 2. Between (0, 0)
    // and (2, 2) the ground is 2x high in the triangle towards +z and 2z in the other: (1.5, 1) is
    // 2 high, not 3.
    terrain->GetParts().heightManager->grid.SetHeightAt(3, 3, 4); // at (2, 2)
    struct Case
    {
        float x, z, height;
        Math::Vector3f normal; // of any length
    };
    for (const Case& c : {Case{1, 1, 2, {-2, 1, 0}}, // on the diagonal: the triangle towards +z
                          Case{1, 1.5f, 2, {-2, 1, 0}}, Case{1.5f, 1, 2, {0, 1, -2}},
                          Case{-4, -4, 0, {0, 1, 0}}, Case{4, 2, 0, {0, 1, 0}}, // the far border is outside
                          Case{NAN, 0, 0, {0, 1, 0}}, Case{1e30f, -1e30f, 0, {0, 1, 0}}})
    {
        Math::Vector3f normal;
        EXPECT_FLOAT_EQ(terrain->GetHeightNormal(c.x, c.z, normal), c.height) << c.x << ' ' << c.z;
        EXPECT_FLOAT_EQ(terrain->GetHeight(c.x, c.z), c.height);
        EXPECT_NEAR(Math::Dot(normal, Math::Normalize(c.normal)), 1, 1e-5f) << c.x << ' ' << c.z;
    }
}

TEST(Heights, WaterCountsOnlyWhereItIsHigherThanTheGround)
{
    const auto terrain = TestLand::Make();
    uint32_t type;
    Math::Vector3f normal;
    EXPECT_EQ(terrain->GetSurfaceHeightNormal(0, 0, normal, type), TestLand::WaterLevel);
    EXPECT_EQ(type, 2u);
    EXPECT_EQ(normal, (Math::Vector3f{0, 1, 0}));
    EXPECT_EQ(terrain->GetSurfaceHeight(25, 0), terrain->GetHeight(25, 0)); // hills above the water
    EXPECT_EQ(terrain->GetWaterHeight(25, 0), TestLand::WaterLevel);
    EXPECT_EQ(terrain->GetWaterHeight(50, 0), 0); // a dry chunk
    EXPECT_EQ(terrain->GetSurfaceType(25, 0), 1u);

    // Vertex 64 of 129 is the middle of the map, where the ground was 3.5. Now both are 5, and a
    // tie counts as ground.
    terrain->GetParts().heightManager->grid.SetHeightAt(64, 64, TestLand::WaterLevel);
    EXPECT_EQ(terrain->GetSurfaceType(0, 0), 1u) << "as high as the ground";
}

TEST(Heights, RaysHitWhatLiesInTheirWay)
{
    const auto terrain = TestLand::Make();
    const auto isOnSurface = [&](const SimTerrainHit& hit, bool water) {
        const float height = hit.type == 2 ? TestLand::WaterLevel : terrain->GetHeight(hit.hit.x, hit.hit.z);
        return std::abs(hit.hit.y - height) < 0.03f && (!water || hit.hit.y > TestLand::WaterLevel - 0.03f);
    };
    int hits = 0;
    for (int i = 0; i < 2000; ++i)
    {
        // from all around, from on the map and from far beyond it, steep and nearly level
        const float angle = float(i) * 2.4f, distance = float(i % 7) * 30,
                    drop = 0.02f + float(i % 11) * 0.2f;
        // Each ray sinks by drop per unit of ground covered, so it is still 20 up when it has
        // covered distance, near the middle. Nearly level ones may leave the map without a hit.
        const Math::Vector3f from{distance * std::cos(angle), 20 + distance * drop,
                                  distance * std::sin(angle)};
        const Math::Vector3f direction{-std::cos(angle + 0.1f), -drop, -std::sin(angle + 0.1f)};
        const bool water = i % 2 == 0;
        const SimTerrainHit hit = terrain->TraceRayResult(from, direction, water, 0);
        if (!hit.type)
        {
            continue;
        }
        ++hits;
        EXPECT_TRUE(isOnSurface(hit, water)) << i;
        // nothing in between
        for (float t = 0.05f; t < 1; t += 0.05f)
        {
            const Math::Vector3f point = Math::Vector3f::Lerp(from, hit.hit, t);
            EXPECT_GT(point.y, terrain->GetHeight(point.x, point.z) - 0.03f) << i << " at " << t;
        }
    }
    // Misses are skipped above, so a minimum of hits keeps a tracer that finds nothing from
    // passing.
    EXPECT_GT(hits, 1500);

    EXPECT_EQ(terrain->TraceRayResult({30, 50, 0}, {0, -1, 0}, false, 0).type, 1u);
    EXPECT_EQ(terrain->TraceRayResult({0, 50, 0}, {0, -1, 0}, true, 0).type, 2u);
    // The last argument is the square of the reach, with 0 for no limit: from 50 down to the water
    // at 5 is 45.
    EXPECT_EQ(terrain->TraceRayResult({0, 50, 0}, {0, -1, 0}, true, 45 * 45).type, 2u) << "at the very limit";
    EXPECT_EQ(terrain->TraceRayResult({0, 50, 0}, {0, -1, 0}, true, 44 * 44).type, 0u);
    EXPECT_EQ(terrain->TraceRayResult({0, 0, 0}, {0, 1, 0}, true, 0).type, 0u) << "from below";
    EXPECT_EQ(terrain->TraceRayResult({NAN, 50, 0}, {0.1f, -1, 0}, true, 0).type, 0u);
}
