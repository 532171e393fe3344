/*
 * Checks that light probes on a grid are blended by distance, and that places off the grid or not
 * a number still get an answer.
 */
#include "renderanim/light/LightProbeGrid.h"

#include <gtest/gtest.h>

TEST(LightProbeGrid, BlendsTheProbesAroundAPlace)
{
    std::vector<ra::LightProbeGrid::Probe> probes;
    for (const float red : {0.f, 1.f, 3.f, 10.f, 11.f, 13.f})
    {
        probes.emplace_back()[8] = {red, 0, 0};
    }
    const ra::LightProbeGrid grid({-10, 10, 0, 4}, 2, 1, probes);
    // Two cells by one need 3 x 2 probes, with x running fastest. At (5, 1) the rows give 2 and
    // 12, and a quarter of the way between them is 4.5. Places outside are pulled to the edge, and
    // NAN counts as the lowest x.
    const struct
    {
        float x, z, red;
    } cases[] = {{-10, 0, 0}, {-5, 0, 0.5f}, {5, 1, 4.5f}, {10, 4, 13}, {99, -99, 3}, {NAN, 4, 10}};
    for (const auto& test : cases)
    {
        Math::Vector3f harmonics[9];
        grid.GetHarmonics({test.x, 7, test.z}, harmonics);
        EXPECT_FLOAT_EQ(harmonics[8].x, test.red) << test.x << ", " << test.z;
    }
}
