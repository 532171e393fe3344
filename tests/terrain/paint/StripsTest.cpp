/*
 * Checks strips from their mathematics up to the painted result. The first two tests need no
 * ground: they measure and walk the spline, then look at the vertices built along it. The others
 * lay strips on the fixture's terrain and check batching, order, searching, flags and repainting.
 * Paint's return value tells whether a change was noticed, so a Paint with the same areas comes
 * before each change that is measured.
 */
#include "PaintedGround.h"
#include "kits/calc/Romberg.h"

using StripsTest = PaintedGround;

TEST(Curves, AreMeasuredAndWalked)
{
    RombergState state{.levels = 5};
    int calls = 0;
    EXPECT_NEAR(RombergIntegrate(state, 0, 2, [&](float x) { return ++calls, x * x * x; }), 4, 1e-5f);
    // Five levels halve the interval four times, which gives 16 steps and 17 points. More calls
    // would mean that points of earlier levels are evaluated again.
    EXPECT_EQ(calls, 17);

    // The points crowd at the start, so equal steps of the parameter are far from equal lengths.
    // As the line is straight along x, a length can be compared with x directly.
    const Math::Vector2f uneven[] = {{0, 0}, {1, 0}, {2, 0}, {30, 0}};
    const StripSpline line(uneven, 3, 0);
    EXPECT_NEAR(line.curve.Length(), 30, 1e-3f);
    // The end of 2 lies beyond the curve and is taken as its end, so the result is the rest of the
    // 30 units.
    EXPECT_NEAR(line.curve.ArcLength(0.7f, 2), 30 - line.curve.EvaluatePoint(0.7f).x, 1e-3f);
    EXPECT_NEAR(line.curve.EvaluatePoint(line.ParameterAtLength(12)).x, 12, 0.1f);
    EXPECT_NEAR(line.curve.EvaluatePoint(line.curve.ParameterAtLength(2, 0.01f)).x, 2, 0.01f);
    EXPECT_EQ(line.ParameterAtLength(-1), 0);
    EXPECT_EQ(line.ParameterAtLength(31), 1);
    // A tolerance of 0 can't be met, and the search has to give up with NotFound rather than go
    // on.
    EXPECT_EQ(line.curve.ParameterAtLength(12, 0), BSplineCurve::NotFound);
    EXPECT_NEAR(line.GetWidth(0.4f), 3, 1e-5f);
}

TEST(StripGeometry, KeepsSamplesWhereSomethingChanges)
{
    const Math::Vector2f points[] = {{0, 0}, {25 / 3.0f, 0}, {50 / 3.0f, 0}, {25, 0}};
    StripDescription strip{0, "", StripSpline(points, 4, 0)};
    const std::vector<LayerVertex> vertices = BuildStripVertices(strip, 8, 10);
    // Pairs of x and v. The texture repeats after 10 units, so x = 10 and 20 appear twice, once
    // ending a tile and once starting the next. Half a texel of 10 stays free at both ends, 0.05
    // to 0.95; the last 5 units are half a tile, 0.05 + 0.9 / 2 = 0.5.
    constexpr float expected[][2] = {{0, 0.05f},  {10, 0.95f}, {10, 0.05f},
                                     {20, 0.95f}, {20, 0.05f}, {25, 0.5f}};
    ASSERT_EQ(vertices.size(), 12u);
    for (size_t i = 0; i < 12; ++i)
    {
        EXPECT_NEAR(vertices[i].position.x, expected[i / 2][0], 0.1f);
        EXPECT_NEAR(vertices[i].position.y, i % 2 ? -2 : 2, 1e-4f);
        EXPECT_NEAR(vertices[i].uv.x, i % 2 ? 15 / 16.0f : 1 / 16.0f, 1e-4f);
        EXPECT_NEAR(vertices[i].uv.y, expected[i / 2][1], 1e-4f);
    }

    strip.colours = {{0, 0x00FFFFFF}, {0.16f, 0xFFFFFFFF}};
    EXPECT_GT(BuildStripVertices(strip, 8, 10).size(), 12u);
    // Halfway to the key at 0.16 the alpha is 127.5, cut to 127. Behind the last key its colour
    // goes on.
    EXPECT_EQ(ColourAt(strip.colours, 0.08f) >> 24, 127u);
    EXPECT_EQ(ColourAt(strip.colours, 0.9f), 0xFFFFFFFF);
    strip.flipAlong = true;
    EXPECT_EQ(BuildStripVertices(strip, 8, 10).size(), 32u);
    // None of these can serve as the length of a tile, but the vertices must stay finite and their
    // number bounded.
    for (const float tiling : {0.0f, -3.0f, 1e30f, NAN})
    {
        strip.tiling = tiling;
        const std::vector<LayerVertex> odd = BuildStripVertices(strip, 8, 10);
        EXPECT_LT(odd.size(), 10000u);
        EXPECT_TRUE(std::isfinite(odd.back().uv.y) && std::isfinite(odd[2].position.x)) << tiling;
    }
}

TEST_F(StripsTest, ManyChunksShareADraw)
{
    for (const float z : {-120.0f, -50.0f})
    {
        ground->AddStraightStrip("wide", -120, 120, z);
    }
    ground->texture.SetCompositorSize(0, 64, 64);
    ground->Paint({{&ground->chunks.quadtree.GetRoot(), 100, 1}});
    // Four rows of 8 columns make 32 pieces, and they go out in 2 batches.
    EXPECT_EQ(ground->texture.GetCounts().strips.pieces[0], 32u); // 1 and 3 rows of chunks
    EXPECT_EQ(ground->texture.GetCounts().strips.batches[0], 2u);
}

TEST_F(StripsTest, AreFoundOrderedAndHidden)
{
    RenderCompositeStrips& strips = ground->strips;
    const Math::Vector2f three[] = {{0, 0}, {1, 0}, {2, 0}};
    EXPECT_FALSE(strips.AddStrip(three, "wide", 1));
    // Ids start at 0, so the clone is strip 1. It lies below its original, which is why the first
    // is still on top at 9.5.
    const StripHandle first = ground->AddStraightStrip("wide", -20, 20, 8), second = strips.CloneStrip(first);
    EXPECT_EQ(strips.FindStrip(1), second);

    std::vector<StripHandle> found;
    const auto getTopAt = [&](float x, float z) {
        strips.StripsAtPoint({x, z}, found);
        return found.empty() ? StripHandle() : found.back();
    };
    EXPECT_EQ(getTopAt(5, 9.5f), first);
    EXPECT_FALSE(getTopAt(5, 10.5f));
    strips.SendToBack(first);
    EXPECT_EQ(getTopAt(5, 9.5f), second);
    strips.BringToFront(first);
    strips.Rebuild();
    EXPECT_EQ(getTopAt(5, 9.5f), first);

    strips.SetFlags(first, MarkHidden);
    strips.PickStrips(
        Ground::GetViewFrom(20, -10), [](float, float) { return 0.0f; }, found);
    EXPECT_EQ(found, std::vector{second});
    strips.PickStrips(
        Ground::GetViewFrom(20, 20), [](float, float) { return 0.0f; }, found);
    EXPECT_TRUE(found.empty());
    const auto areas = ground->Look(4, 4, 0);
    ground->Paint(areas);
    EXPECT_EQ(ground->texture.GetCounts().strips.pieces[0], 1u);
    // Setting what a strip already has must not mark its chunks for painting.
    strips.SetTiling(second, 1);
    strips.SetTexture(second, "wide");
    EXPECT_EQ(ground->Paint(areas), 0u);

    const Math::Vector2f elsewhere[] = {{90, 90}, {93, 90}, {96, 90}, {99, 90}};
    strips.GetSpline(second)->curve.SetControlPoints(elsewhere);
    // The control points were changed behind the back of the strips, so they have to be told. The
    // area that was painted before needs painting again because the strip has left it.
    strips.RefreshStrip(second);
    EXPECT_EQ(ground->Paint(areas), 1u);
    EXPECT_EQ(getTopAt(95, 90), second);
    EXPECT_TRUE(strips.RemoveStrip(second));
    EXPECT_FALSE(getTopAt(95, 90) || strips.SetOrder(second, 1));
}
