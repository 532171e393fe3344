/*
 * Tests three separate helpers: cubic spline weights, a triangle rasterizer and a rectangle
 * packer. The spline is checked against known weights and numeric slopes. The rasterizer draws
 * into a canvas that counts the plots of each cell, which exposes holes and doubles. The packer is
 * followed through short sequences of requests, since each result depends on those before it.
 */
#include "kits/calc/BSpline.h"
#include "kits/calc/Rasterizer.h"
#include "kits/calc/SkylinePacker.h"

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <random>

TEST(BSpline, WeighsControlPoints)
{
    struct Case
    {
        float t, taken;
        float weights[4];
    };
    BSpline spline;
    // Four control points need 4 + 4 knots.
    EXPECT_EQ(spline.SetUniformKnots(4), 8u);
    for (const Case& c : {Case{0, 0, {1, 0, 0, 0}}, Case{1, 1, {0, 0, 0, 1}}, Case{-0.2f, 0, {1, 0, 0, 0}},
                          Case{1.7f, 1, {0, 0, 0, 1}}, Case{0.5f, 0.5f, {0.125f, 0.375f, 0.375f, 0.125f}}})
    {
        float t = c.t;
        uint32_t first = 9, last = 9;
        ASSERT_TRUE(spline.EvaluateBasis(t, 0, first, last));
        // EvaluateBasis writes the clamped parameter back, so 1.7 comes back as 1.
        EXPECT_EQ(t, c.taken);
        for (uint32_t i = 0; i < 4; ++i)
        {
            EXPECT_FLOAT_EQ(spline.GetValue(i), c.weights[i]) << c.t;
        }
    }

    float t = 0.5f;
    uint32_t first = 0, last = 0;
    spline.SetUniformKnots(6);
    // Six points leave inner knots at 1/3 and 2/3, numbers 4 and 5, and 0.5 lies between them.
    EXPECT_EQ(spline.FindSpan(t), 4u);
    EXPECT_FLOAT_EQ(spline.GetKnot(4), 1 / 3.0f);
    spline.SetUniformKnots(3);
    // Three points are too few for a cubic.
    EXPECT_FALSE(spline.EvaluateBasis(t, 1, first, last));
}

TEST(BSpline, DerivativesAreTheSlopesOfTheWeights)
{
    // Each spline keeps the results of its last evaluation, so comparing three parameters takes
    // three objects.
    BSpline spline, ahead, behind;
    for (BSpline* each : {&spline, &ahead, &behind})
    {
        each->SetUniformKnots(7);
    }
    const float step = 1e-3f;
    // With seven points the inner knots are 0.25, 0.5 and 0.75. These steps pass them at a
    // distance of 0.02, so no difference spans a knot, where the third derivative may jump.
    for (float t = 0.03f; t < 0.98f; t += 0.05f)
    {
        float before = t - step, after = t + step;
        uint32_t first = 0, last = 0;
        behind.EvaluateBasis(before, 2, first, last);
        ahead.EvaluateBasis(after, 2, first, last);
        spline.EvaluateBasis(t, 3, first, last);
        float sum = 0;
        for (uint32_t i = 0; i < 7; ++i)
        {
            sum += spline.GetValue(i);
            for (int order = 1; order <= 3; ++order)
            {
                const float slope =
                    (ahead.GetDerivative(order - 1, i) - behind.GetDerivative(order - 1, i)) / (2 * step);
                // Derivatives grow quickly with their order; the scale lets one tolerance serve
                // all three.
                const float scale = std::pow(10.0f, float(order));
                ASSERT_NEAR(spline.GetDerivative(order, i) / scale, slope / scale, 0.03f)
                    << t << " " << order;
            }
        }
        EXPECT_NEAR(sum, 1, 1e-5f);
    }
}

namespace
{
struct Canvas : MathAlgo::Rasterizer
{
    Canvas()
    {
        // Both limits are inclusive, which makes 21 cells each way.
        xMin = yMin = 0;
        xMax = yMax = 20;
    }

    void Plot(int32_t x, int32_t y, float a, float b) override
    {
        ++count[{x, y}];
        values[{x, y}] = {a, b};
    }

    std::map<std::pair<int, int>, int> count;
    std::map<std::pair<int, int>, std::pair<float, float>> values;
};
}

TEST(Rasterizer, CoversCellCentresOnce)
{
    Canvas canvas;
    canvas.RasterizeTriangle({{0, 0, 1, 0, 0}, {4, 0, 1, 4, 0}, {0, 4, 1, 0, 4}});
    // Cells are sampled at whole coordinates. Those on the two straight edges count and those on
    // the slanted one do not: 4 + 3 + 2 + 1 = 10.
    EXPECT_EQ(canvas.count.size(), 10u);
    for (const auto& [cell, value] : canvas.values)
    {
        EXPECT_LT(cell.first + cell.second, 4);
        EXPECT_NEAR(value.first, float(cell.first), 1e-5f);
        EXPECT_NEAR(value.second, float(cell.second), 1e-5f);
    }

    // a fan around a point fills its square without holes or doubles
    Canvas fan;
    std::mt19937 random(2);
    std::uniform_real_distribution<float> inner(3, 17);
    const float x = inner(random), y = inner(random);
    const float corners[][2] = {{0, 0}, {20, 0}, {20, 20}, {0, 20}};
    for (int i = 0; i < 4; ++i)
    {
        const auto &from = corners[i], &to = corners[(i + 1) % 4];
        fan.RasterizeTriangle({{x, y, 1, 0, 0}, {from[0], from[1], 1, 0, 0}, {to[0], to[1], 1, 0, 0}});
    }
    // 20 x 20, not 21 x 21: cells on the far edges x = 20 and y = 20 are left out.
    EXPECT_EQ(fan.count.size(), 400u);
    for (const auto& [cell, count] : fan.count)
    {
        EXPECT_EQ(count, 1) << cell.first << " " << cell.second;
    }
}

TEST(Rasterizer, LeavesOutWhatHasNoFaceOrNoPlace)
{
    Canvas canvas;
    canvas.RasterizeTriangle({{4, 0, 1, 0, 0}, {0, 0, 1, 0, 0}, {0, 4, 1, 0, 0}}); // the other way round
    canvas.RasterizeTriangle({{0, 3, 1, 0, 0}, {4, 3, 1, 0, 0}, {9, 3, 1, 0, 0}});
    canvas.RasterizeTriangle({{0, 0, 1, 0, 0}, {4, 4, 1, 0, 0}, {8, 8, 1, 0, 0}});
    canvas.RasterizeTriangle({{0, 0, 1, 0, 0}, {std::nanf(""), 0, 1, 0, 0}, {0, 4, 1, 0, 0}});
    EXPECT_TRUE(canvas.count.empty());

    // 3e9 does not fit an int32_t, so the range has to be limited to the canvas before it is
    // converted.
    canvas.RasterizeTriangle({{-1e9f, -1e9f, 1, 0, 0}, {3e9f, -1e9f, 1, 0, 0}, {-1e9f, 3e9f, 1, 0, 0}});
    EXPECT_EQ(canvas.count.size(), 21u * 21);

    Canvas none;
    // With limits crossed this far, even computing a width would overflow.
    none.xMin = INT32_MAX;
    none.xMax = INT32_MIN;
    none.RasterizeTriangle({{0, 0, 1, 0, 0}, {4, 0, 1, 0, 0}, {0, 4, 1, 0, 0}});
    EXPECT_TRUE(none.count.empty());
}

TEST(Rasterizer, InterpolatesInPerspective)
{
    Canvas canvas;
    canvas.RasterizeTriangle({{0, 0, 1, 0, 0}, {8, 0, 2, 8, 0}, {0, 8, 1, 0, 0}});
    // half way on the screen is a third of the way in depth: (0/1 + 8/2) / (1/1 + 1/2)
    EXPECT_NEAR((canvas.values[{4, 0}].first), 8 / 3.0f, 1e-5f);
}

TEST(SkylinePacker, TakesTheLeftmostPlaceAndTheFirstRow)
{
    SkylinePacker page(10, 4);
    uint32_t x = 99, y = 99;
    struct Case
    {
        uint32_t width, height, x, y;
    };
    // two columns of two, then one that needs both rows level
    for (const Case& c :
         {Case{3, 2, 0, 0}, Case{3, 2, 0, 2}, Case{1, 1, 3, 0}, Case{2, 4, 4, 0}, Case{4, 4, 6, 0}})
    {
        ASSERT_TRUE(page.Allocate(c.width, c.height, x, y));
        EXPECT_EQ(x, c.x);
        EXPECT_EQ(y, c.y);
    }
    // Requests add up to 37 of 40 cells. The 2 x 4 block had to start at column 4, so three cells
    // of column 3 are lost and no longer count as free.
    EXPECT_EQ(page.GetFreeArea(), 0u);
    EXPECT_FALSE(page.Allocate(1, 1, x, y));
    // A width of zero fits even a full page, at its right end.
    EXPECT_TRUE(page.Allocate(0, 3, x, y));
    EXPECT_EQ(x, 10u);
}

TEST(SkylinePacker, RefusalsChangeNothing)
{
    SkylinePacker page(4, 4);
    uint32_t x = 99, y = 99;
    EXPECT_FALSE(page.Allocate(5, 1, x, y));
    EXPECT_FALSE(page.Allocate(1, 5, x, y));
    // The area is 2^32, which wraps to 0 in 32 bits, so a check of the product alone would let it
    // pass.
    EXPECT_FALSE(page.Allocate(0x10000, 0x10000, x, y));
    EXPECT_TRUE(page.Allocate(3, 1, x, y));
    x = 99;
    EXPECT_FALSE(page.Allocate(3, 4, x, y)); // area enough, but no run of rows
    EXPECT_EQ(x, 99u);
    EXPECT_EQ(page.GetFreeArea(), 13u);
    EXPECT_EQ(page.GetUsedWidth(), 3u);
    EXPECT_EQ(page.GetUsedHeight(), 1u);
    // A height of zero takes no cells, yet it still widens the used width to 4.
    EXPECT_TRUE(page.Allocate(4, 0, x, y));
    EXPECT_EQ(page.GetUsedWidth(), 4u);
    EXPECT_EQ(page.GetFreeArea(), 13u);
}
