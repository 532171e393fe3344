/*
 * Feeds cell flags to the fog texture frame by frame and checks how the shown values approach
 * their goals.
 */
#include "scene/FogOfWar.h"

#include <gtest/gtest.h>

namespace
{
TEST(FogOfWar, CellsGoOverInSteps)
{
    ASSERT_TRUE(FoWTexture::Setup());
    EXPECT_FALSE(FoWTexture::Setup());
    FoWTexture& fog = *FoWTexture::Get();
    fog.Resize(3, 2);
    EXPECT_EQ(fog.GetShown(1, 1), 64) << "as beyond the border";

    constexpr uint32_t seenByUs = 1 << 20, seenOnce = 1 << 28, byOthers = 4;
    const uint32_t flags[6] = {seenByUs | seenOnce, seenOnce, 0, byOthers, seenByUs, 0};
    const auto update = [&](int frames) {
        for (int i = 0; i < frames; ++i)
        {
            // Values move by up to 32 a frame: from 64, a cell in sight goes to 32 and then 0, and
            // one never seen reaches 255 after six frames.
            fog.Update(flags, 3, 2, seenByUs, seenOnce);
        }
    };
    update(1);
    EXPECT_EQ(fog.GetShown(0, 0), 32);
    EXPECT_EQ(fog.GetShown(2, 0), 96);
    update(7);
    EXPECT_EQ(fog.GetShown(0, 0), 0);
    EXPECT_EQ(fog.GetShown(1, 0), 128);
    EXPECT_EQ(fog.GetShown(0, 1), 255);
    EXPECT_EQ(fog.GetShown(-2, -2), 64);
    EXPECT_EQ(fog.GetShown(4, 3), 64);

    FogOfWarSettings::Get().tint = false;
    update(8);
    EXPECT_EQ(fog.GetShown(0, 1), 0);
    FogOfWarSettings::Get() = {};

    // The cell count matches but the shape does not, so nothing may change; an accepted update
    // would have raised the 0.
    fog.Update(flags, 2, 3, seenByUs, seenOnce); // another map's
    fog.Resize(0, 5);
    EXPECT_EQ(fog.GetShown(0, 1), 0);
    FoWTexture::Shutdown();
    EXPECT_EQ(FoWTexture::Get(), nullptr);
}
}
