#include <gtest/gtest.h>

#include "terrain/paint/Packer.h"

using namespace Dirt::TT;

namespace
{
/// Requests for single chunks, numbered along the ground.
std::vector<AreaRequest> Ask(const std::vector<std::pair<int, int>>& chunksAndSides)
{
    std::vector<AreaRequest> requests;
    for (const auto& [chunk, side] : chunksAndSides)
    {
        requests.push_back({{chunk, chunk, 0, 0}, 0.1f, 10, side, side});
    }
    return requests;
}

struct Layout
{
    std::vector<CompositeJob> toDraw, kept;
};

Layout Pack(Packer& packer, const std::vector<AreaRequest>& requests, int secondary = 128)
{
    Layout layout;
    packer.Pack(requests, {512, 512}, {secondary, secondary}, layout.toDraw, layout.kept);
    return layout;
}
}

TEST(Packer, FirstFourGetQuartersAndTheOthersShare)
{
    Packer packer;
    const auto requests = Ask({{0, 512}, {1, 512}, {2, 256}, {3, 256}, {4, 64}, {5, 64}});
    const Layout first = Pack(packer, requests);
    ASSERT_EQ(first.toDraw.size(), 6u);
    constexpr int expected[][4] = {// target, x, y, width
                                   {0, 0, 0, 256},     {0, 256, 0, 256}, {0, 0, 256, 256},
                                   {0, 256, 256, 256}, {1, 0, 0, 64},    {1, 64, 0, 64}};
    for (size_t i = 0; i < 6; ++i)
    {
        const CompositeJob& job = first.toDraw[i];
        EXPECT_TRUE(job.target == expected[i][0] && job.x == expected[i][1] && job.y == expected[i][2] &&
                    job.width == expected[i][3])
            << i;
    }

    const Layout again = Pack(packer, requests);
    EXPECT_EQ(again.kept.size(), 6u);
    EXPECT_TRUE(again.toDraw.empty());
}

TEST(Packer, WhoStaysAmongTheFirstKeepsItsPlace)
{
    Packer packer;
    Pack(packer, Ask({{0, 512}, {1, 512}, {2, 512}, {3, 512}}));
    const Layout next = Pack(packer, Ask({{7, 512}, {3, 512}, {0, 512}, {2, 512}}));
    EXPECT_EQ(next.kept.size(), 3u);
    ASSERT_EQ(next.toDraw.size(), 1u);
    EXPECT_EQ(next.toDraw[0].chunks.xmin, 7);
    EXPECT_EQ(next.toDraw[0].x, 256) << "where chunk 1 was";
    EXPECT_EQ(next.toDraw[0].y, 0);
}

TEST(Packer, AllShrinkAlikeUntilTheyFit)
{
    Packer packer;
    std::vector<std::pair<int, int>> areas;
    for (int i = 0; i < 24; ++i)
    {
        areas.push_back({i, i < 10 ? 64 : 32});
    }
    const Layout layout = Pack(packer, Ask(areas));
    ASSERT_EQ(layout.toDraw.size(), 24u);
    EXPECT_LT(packer.GetScale(), 1);
    std::vector<int> texels(128 * 128);
    for (size_t i = 4; i < 24; ++i)
    {
        const CompositeJob& job = layout.toDraw[i];
        EXPECT_EQ(job.width, int(packer.GetScale() * float(i < 10 ? 64 : 32)) & ~3);
        for (int y = job.y; y < job.y + job.height; ++y)
        {
            for (int x = job.x; x < job.x + job.width; ++x)
            {
                EXPECT_EQ(texels.at(size_t(y * 128 + x))++, 0);
            }
        }
    }
}

TEST(Packer, WithoutRoomTheOthersGetNothing)
{
    Packer packer;
    EXPECT_EQ(Pack(packer, Ask({{0, 64}, {1, 64}, {2, 64}, {3, 64}, {4, 64}}), 0).toDraw.size(), 4u);
    EXPECT_TRUE(Pack(packer, {}).toDraw.empty());
}

/// Chunks share the texels of a job without gap, and show the same spot of ground where two jobs meet,
/// however finely each is painted.
TEST(Patches, LeaveNoSeams)
{
    const GroundGrid grid{{-96, -96}, 32, 6, 6};
    for (const float passScale : {1.0f, 0.5f})
    {
        const float margin = 0.5f / passScale;
        for (const int width : {52, 64, 100, 256})
        {
            const CompositeJob job{{2, 5, 0, 3}, 0, 128, 64, width, width, width};
            int last = int(128 * passScale);
            for (int column = 2; column <= 5; ++column)
            {
                const CompositePatch patch = FindPatch(job, column, 1, grid, passScale, margin);
                EXPECT_EQ(patch.texels.xmin, last);
                last = patch.texels.xmax;
                // how far each texel lies from the left side of the job, in chunks
                const float step = (patch.u1 - patch.u0) / float(patch.texels.xmax - patch.texels.xmin);
                const float inTarget = (float(patch.texels.xmin) + 0.5f) / passScale;
                const CompositeJob::Transform uv = job.GetTransform(1024, 1024, margin);
                const float drawnAt = (inTarget / 1024 - uv.offsetU) / uv.scaleU * 4;
                EXPECT_NEAR(patch.u0 + step / 2 + float(column - 2), drawnAt, 1e-3f);
            }
            EXPECT_EQ(last, int(float(128 + width) * passScale));
        }
    }
}
