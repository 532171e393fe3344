/*
 * Pins the frame times at which a segment is lost, such as from 61 to 62, and the ping of 1000
 * that leaves none even at frame time 10.
 */
#include "ui/players/PlayerPerformanceMetrePanel.h"

#include <gtest/gtest.h>

TEST(PerformanceMetre, RatesFrameTimeUnlessThePingIsHopeless)
{
    const struct
    {
        uint16_t frameTime, ping;
        int segments;
    } cases[] = {{61, 999, 5}, {62, 0, 4},  {71, 0, 4},    {72, 0, 3},    {84, 0, 2},
                 {99, 0, 2},   {100, 0, 1}, {60000, 0, 1}, {10, 1000, 0}, {10, 65535, 0}};
    for (const auto& [frameTime, ping, segments] : cases)
    {
        EXPECT_EQ(PlayerPerformanceMetrePanel::CountSegments(frameTime, ping), segments)
            << frameTime << " " << ping;
    }
}
