/*
 * Builds small height patches from plain functions, so that the right height at each point is
 * known, and checks queries and triangle fans against them. MakePatch samples a function at nine
 * points; QueryHeight then has to interpolate between them and descend into finer children.
 */
#include "kits/calc/PatchTree.h"

#include "kits/calc/Vector.h"

#include <gtest/gtest.h>

using namespace PatchTree;

namespace
{
constexpr HeightFieldLayout Field{9, 9, 2}; // ground from -8 to 8

/// The root patch over a height function of the ground.
template<class F> Patch MakePatch(int centreX, int centreZ, int level, int half, uint8_t split, F heightAt)
{
    Patch patch{centreX, centreZ, uint8_t(level), split, {}, {}, {}};
    const Math::Vector2f centre = Field.GridToWorld(float(centreX), float(centreZ));
    // Grid points lie 2 apart, so a half size of 4 reaches 8 units from the centre.
    const float reach = 2.0f * float(half);
    for (int dx = -1; dx <= 1; ++dx)
    {
        for (int dz = -1; dz <= 1; ++dz)
        {
            // x is the slow index: dx = 1, dz = -1 goes to 6, and the centre to 4. The y of the 2D
            // centre holds the ground's z.
            patch.heights[3 * (dx + 1) + dz + 1] =
                heightAt(centre.x + reach * float(dx), centre.y + reach * float(dz));
        }
    }
    patch.bounds = MathPrim::Rect2f(centre.x - reach, centre.x + reach, centre.y - reach, centre.y + reach);
    return patch;
}

float Slope(float x, float z)
{
    return 3 + x - 2 * z;
}
}

TEST(PatchTree, FollowsASlopeEverywhere)
{
    for (const uint8_t split : {0, 5, 15})
    {
        const Patch patch = MakePatch(4, 4, 0, 4, split, Slope);
        for (float x = -8; x <= 8; x += 1.6f)
        {
            for (float z = -8; z <= 8; z += 1.6f)
            {
                float height = -99;
                Math::Vector3f normal;
                ASSERT_TRUE(QueryHeight(&patch, Field, {x, z}, height, &normal));
                ASSERT_NEAR(height, Slope(x, z), 1e-4f) << x << " " << z << " split " << int(split);
                // The plane y = 3 + x - 2z has the normal (-1, 1, 2). Both sides are normalized,
                // so the length of the returned one is left open.
                ASSERT_NEAR(Math::Length(Math::Normalize(normal) - Math::Normalize(Math::Vector3f{-1, 1, 2})),
                            0, 1e-5f);
            }
        }
    }
}

TEST(PatchTree, PrefersTheFinerPatch)
{
    Patch root = MakePatch(4, 4, 0, 4, 0, [](float, float) { return 1.0f; });
    const Patch child = MakePatch(6, 6, 1, 2, 0, [](float, float) { return 5.0f; });
    // The child is centred on (4, 4) with a reach of 4, so it covers 0 to 8 in x and z.
    root.children[2] = &child;
    float height = 0;
    EXPECT_TRUE(QueryHeight(&root, Field, {4, 4}, height));
    EXPECT_EQ(height, 5);
    EXPECT_TRUE(QueryHeight(&root, Field, {-4, 4}, height));
    EXPECT_EQ(height, 1);
    EXPECT_FALSE(QueryHeight(&root, Field, {8.1f, 0}, height));
    EXPECT_FALSE(QueryHeight(nullptr, Field, {0, 0}, height));
    // Neither failed query may have touched the height.
    EXPECT_EQ(height, 1);

    root.children[0] = &root; // damaged data
    // The root is its own child here, so the descent has to end by itself and still find a height.
    EXPECT_TRUE(QueryHeight(&root, Field, {-4, -4}, height));
}

TEST(PatchTree, BuildsOnlyTheQuadrantsAskedFor)
{
    MathPrim::Trianglef triangles[8];
    EXPECT_EQ(BuildFan(MakePatch(4, 4, 0, 4, 0, Slope), Field, AllQuadrants, triangles), 4);
    EXPECT_EQ(BuildFan(MakePatch(4, 4, 0, 4, 15, Slope), Field, AllQuadrants, triangles), 8);
    // The last argument before the output is a bit mask; one bit gives one quadrant, two triangles
    // when split.
    ASSERT_EQ(BuildFan(MakePatch(4, 4, 0, 4, 15, Slope), Field, 2, triangles), 2);
    for (int i = 0; i < 2; ++i)
    {
        EXPECT_GE(triangles[i].p0.x + triangles[i].e1.x, 0);
        EXPECT_GE(triangles[i].p0.z + triangles[i].e2.z, 0);
    }
}
