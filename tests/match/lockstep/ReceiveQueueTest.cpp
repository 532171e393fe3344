/*
 * With frame 1 popped, the queue refuses a second 1 and keeps 2 to 502, so 503 and the largest
 * number are dropped.
 */
#include "match/lockstep/ReceiveQueue.h"

#include <gtest/gtest.h>

TEST(ReceiveQueue, KeepsNeitherFramesThatAreOverNorThoseFarAhead)
{
    ReceiveQueue queue(StationId(2), false);
    queue.OnReceive({1, 0, {}});
    queue.PopNext();
    for (const uint32_t frame : {1u, 2u, 502u, 503u, 0xFFFFFFFFu})
    {
        queue.OnReceive({frame, 0, {}});
    }
    ASSERT_TRUE(queue.HasNext());
    EXPECT_EQ(queue.GetNext().frame, 2u);
    EXPECT_EQ(queue.GetCommandsAfter(1).back().frame, 502u);
}
