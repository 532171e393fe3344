/*
 * Checks that FindWater reports the level and the screen area of water that a camera can see, and
 * nothing when the water is behind it.
 */
#include <gtest/gtest.h>

#include "TestLand.h"
#include "kits/calc/Vector.h"

namespace
{
MathPrim::Camera LookFrom(const Math::Vector3f& eye, const Math::Vector3f& target)
{
    MathPrim::Camera camera;
    camera.SetAspect(0.5f);
    camera.SetClipPlanes(0.5f, 2000);
    camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, target, {0, 1, 0})));
    return camera;
}

TEST(Water, IsFoundWhereItIsSeen)
{
    const auto terrain = TestLand::Make();
    Viz::Ground::WaterInSight water;
    ASSERT_TRUE(terrain->FindWater(LookFrom({-60, 25, -60}, {0, 5, 0}), water));
    EXPECT_EQ(water.level, TestLand::WaterLevel);
    EXPECT_LT(water.onScreen.xmin, water.onScreen.xmax);
    EXPECT_GT(water.onScreen.ymin, 0.05f) << "below the horizon";

    // The river's chunks begin at x = -32, behind an eye at -40 that looks towards -80.
    EXPECT_FALSE(terrain->FindWater(LookFrom({-40, 25, 0}, {-80, 5, 0}), water)) << "the other way";

    // a pond higher up, and close to the eye
    Dirt::TerrainParts& parts = terrain->GetParts();
    const uint32_t verts = uint32_t(parts.layout.chunkVerts);
    parts.heightManager->water.Set(0, 0, std::make_unique<Dirt::HeightGrid>(verts, verts, 1.0f, 20.0f));
    terrain->Rebuild();
    // The pond fills the chunk from -64 to -32, and the camera aims at its middle.
    ASSERT_TRUE(terrain->FindWater(LookFrom({-64, 40, -64}, {-48, 20, -48}), water));
    EXPECT_EQ(water.level, 20);
}
}
