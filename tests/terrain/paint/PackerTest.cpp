/*
 * Checks how Packer shares out the room on two targets, how ChunkSizer picks sizes, and how
 * VertexRangePool gives out ranges. The fixture's packer remembers its last layout, so the calls
 * to Pack within a test build on each other: what can stay where it stood comes back in kept, the
 * rest in toDraw.
 */
#include "PaintedGround.h"
#include "terrain/paint/pages/ChunkSizer.h"

class PackerTest : public PaintedGround
{
protected:
    struct Layout
    {
        CompositeJobList toDraw, kept;
    };

    /// Chunks by their number, each with the side that it asks for.
    Layout Pack(const std::vector<std::pair<int, uint32_t>>& chunksAndSides, int secondary = 128)
    {
        RenderTargetList targets;
        targets.AddTargetPair(512, 512);
        targets.AddTargetPair(secondary, secondary);
        std::vector<AreaRequest> requests;
        for (const auto& [chunk, side] : chunksAndSides)
        {
            // Chunks are counted in rows of 8: number 10 is column 2 in row 1.
            requests.push_back(
                {ground->chunks.quadtree.FindLeaf(chunk % 8, chunk / 8), 0.1f, 10, side, side});
        }
        Layout layout;
        packer.Pack(requests, targets, layout.toDraw, layout.kept);
        return layout;
    }

    Packer packer;
};

TEST_F(PackerTest, FirstFourGetQuartersAndTheOthersShare)
{
    // The first four get a quarter of the 512 target even when they ask for 256; the two of 64
    // then fit side by side in the one of 128.
    const Layout first = Pack({{0, 512}, {1, 512}, {2, 256}, {3, 256}, {4, 64}, {5, 64}});
    ASSERT_EQ(first.toDraw.GetSize(), 6u);
    constexpr float corners[][2] = {{0, 0}, {0.5f, 0}, {0, 0.5f}, {0.5f, 0.5f}, {0, 0}, {0.5f, 0}};
    for (uint32_t i = 0; i < 6; ++i)
    {
        const auto [x, y] = corners[i];
        EXPECT_EQ(first.toDraw[i].target, int(i / 4));
        EXPECT_EQ(first.toDraw[i].placed, MathPrim::Rect2f(x, x + 0.5f, y, y + 0.5f)) << i;
    }
    EXPECT_EQ(Pack({{0, 512}, {1, 512}, {2, 256}, {3, 256}, {4, 64}, {5, 64}}).kept.GetSize(), 6u);
    EXPECT_EQ(Pack({{0, 512}, {1, 512}, {2, 256}, {3, 256}, {5, 64}, {4, 64}}).toDraw.GetSize(), 2u)
        << "the same rectangles with other occupants";
}

TEST_F(PackerTest, WhoStaysAmongTheFirstKeepsItsPlace)
{
    Pack({{0, 512}, {1, 512}, {2, 512}, {3, 512}});
    // The order may change: only 7 is new, and it gets the quarter that 1 left.
    const Layout next = Pack({{7, 512}, {3, 512}, {0, 512}, {2, 512}});
    EXPECT_EQ(next.kept.GetSize(), 3u);
    ASSERT_EQ(next.toDraw.GetSize(), 1u);
    EXPECT_EQ(next.toDraw[0].area->chunks.xmin, 7);
    EXPECT_EQ(next.toDraw[0].placed, MathPrim::Rect2f(0.5f, 1, 0, 0.5f)) << "where chunk 1 was";
    // An empty list makes the packer forget, so 7 has to be drawn again.
    Pack({});
    EXPECT_EQ(Pack({{7, 512}}).toDraw.GetSize(), 1u);
}

TEST_F(PackerTest, AllShrinkAlikeUntilTheyFit)
{
    std::vector<std::pair<int, uint32_t>> areas;
    // After the first four, six areas of 64 and fourteen of 32 ask for 38912 texels, but the
    // target has 128 * 128 = 16384.
    for (int i = 0; i < 24; ++i)
    {
        areas.push_back({i, i < 10 ? 64 : 32});
    }
    const Layout layout = Pack(areas);
    ASSERT_EQ(layout.toDraw.GetSize(), 24u);
    const float large = std::sqrt(layout.toDraw[4].placedSize);
    EXPECT_LT(large, 64);
    std::vector<int> texels(128 * 128);
    for (uint32_t i = 4; i < 24; ++i)
    {
        const MathPrim::Rect2f& at = layout.toDraw[i].placed;
        EXPECT_NEAR((at.xmax - at.xmin) * 128, i < 10 ? large : large / 2, 0.6f);
        ForEachCell({int(at.xmin * 128), int(at.xmax * 128) - 1, int(at.ymin * 128), int(at.ymax * 128) - 1},
                    [&](int x, int y) { EXPECT_EQ(texels.at(size_t(y * 128 + x))++, 0); });
    }
    EXPECT_EQ(Pack(areas, 0).toDraw.GetSize(), 0u) << "no room for the others";
    // The first four are kept; the other 20 lost their places when there was no room.
    EXPECT_EQ(Pack(areas).toDraw.GetSize(), 20u);
}

TEST_F(PackerTest, SizesAreTheNearestPowerOfTwo)
{
    // a chunk has 1024 texels at full detail, which it wants up to a distance of 32
    const MathPrim::Camera& camera = ground->camera;
    const float height = 1024 * 2 * camera.tanHalfFov * camera.aspect;
    // At 10 the formula gives 32 * 1024 / 10 = 3276 texels, but the chunk has only 1024. The step
    // from 64 to 128 lies between 85.5 and 86.5 texels, and far away 1 is left.
    const std::pair<float, uint32_t> cases[] = {
        {0, 2048}, {10, 1024}, {32 * 1024 / 85.5f, 64}, {32 * 1024 / 86.5f, 128}, {1e9f, 1}};
    for (const auto& [distance, size] : cases)
    {
        const Dirt::VisibleArea area{ground->chunks.quadtree.FindLeaf(0, 0), distance, 1};
        AreaRequestList requests;
        ChunkSizer::ComputeSizes(camera, height, {256, 8192, 2048, 8}, {&area, 1}, requests);
        EXPECT_EQ(requests[0].width, size) << distance;
    }
}

TEST(VertexRangePool, TakesTheBestFitAndNeverRepeatsAnIndex)
{
    VertexRangePool pool;
    pool.Init({});
    const auto getFirst = [&](int range) {
        int first = -1, count;
        pool.GetRange(range, first, count);
        return first;
    };
    // The ranges start at 0, 10 and 12 and get the numbers 0 to 2. Number 2 is not used again
    // after Free: the next is 3, in the same hole at 12.
    const int ten = pool.Allocate(10), between = pool.Allocate(2), four = pool.Allocate(4);
    EXPECT_TRUE(pool.Free(ten) && pool.Free(four));
    EXPECT_FALSE(pool.Free(four));
    EXPECT_EQ(pool.Allocate(4), 3);
    EXPECT_EQ(getFirst(3), 12);
    EXPECT_EQ(getFirst(pool.Allocate(7)), 0);
    EXPECT_EQ(getFirst(between), 10);
    EXPECT_EQ(getFirst(pool.Allocate(VertexRangePool::Capacity)), 0) << "in a new block";
    EXPECT_EQ(pool.Allocate(VertexRangePool::Capacity + 1), -1);
}
