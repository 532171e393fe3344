/*
 * Pins the memory layout of the maths types at compile time, then checks at run time how
 * rectangles refuse reversed bounds and how colours turn into packed bytes and back. The size and
 * offset checks stop the build when a member is added, moved or padded. The tests share nothing.
 */
#include "kits/calc/Types.h"

#include "kits/fault/Crash.h"
#include "kits/fault/TestLog.h"

#include <cstddef>
#include <gtest/gtest.h>

using namespace MathPrim;

// Files, vertex buffers and messages hold these as they stand.
static_assert(sizeof(Math::Matrix3f) == 36 && sizeof(Math::Matrix43f) == 48 && sizeof(Math::Matrix4f) == 64);
static_assert(sizeof(Rect2f) == 16 && sizeof(BoundingBox) == 24 && sizeof(Spheref) == 16);
static_assert(sizeof(OBBf) == 60 && offsetof(OBBf, half) == 12 && offsetof(OBBf, axes) == 24);
static_assert(sizeof(Planef) == 40 && offsetof(Planef, positive) == 16 && offsetof(Planef, negative) == 28);
static_assert(sizeof(Vertex) == 24 && offsetof(Vertex, colour) == 12 && offsetof(Vertex, u) == 16);
static_assert(sizeof(Colour) == 16);

TEST(Rect2f, RefusesReversedBounds)
{
    Fault::TestLog log;
    // The arguments are xmin, xmax, ymin, ymax. Equal bounds pass; just a minimum above its
    // maximum throws.
    EXPECT_NO_THROW(Rect2f(3, 3, -1, -1));
    EXPECT_NO_THROW(Rect2f::Empty());
    EXPECT_THROW(Rect2f(2, 1, 0, 1), dbFatalError);
    EXPECT_TRUE(log.Contains("xmin:2.000000, xmax:1.000000"));
    EXPECT_THROW(Rect2f(0, 1, 5, 4), dbFatalError);
    EXPECT_TRUE(log.Contains("ymin:5.000000, ymax:4.000000"));
}

TEST(Colour, PacksByEqualSharesAndClamps)
{
    // The range is cut into 256 shares: 0.004 * 256 = 1.024 gives 1, 0.0039 * 256 = 0.998 gives 0.
    // 0.5 lies on a border and gives the lower byte, 127.
    EXPECT_EQ(Colour::FromFloats(1, 0.5f, 0, 1), 0xFFFF7F00u);
    struct Case
    {
        float value;
        PackedColour byte;
    };
    for (const Case c : {Case{1, 255}, Case{0.999f, 255}, Case{0.004f, 1}, Case{0.0039f, 0}, Case{-3, 0},
                         Case{7, 255}, Case{0.0f / 0.0f, 0}})
    {
        EXPECT_EQ((Colour{0, 0, c.value, 0}.ToPacked()), c.byte) << c.value;
    }
    const Colour half = Colour::FromPackedARGB(0x80FF0000);
    EXPECT_EQ(half.r, 1);
    EXPECT_EQ(half.g, 0);
    // Unpacking divides by 255, so that byte 255 comes back as exactly 1.
    EXPECT_EQ(half.a, 128 / 255.0f);
}

TEST(Colour, MixesPackedColours)
{
    EXPECT_EQ(Colour::LerpPacked(0x11223344, 0xFF00FF00, 0), 0x11223344u);
    EXPECT_EQ(Colour::LerpPacked(0x11223344, 0xFF00FF00, 1), 0xFF00FF00u);
    EXPECT_EQ(Colour::LerpPacked(0x00000000, 0xFF0000FF, 0.5f), 0x7F00007Fu);
    EXPECT_EQ(Colour::LerpPacked(0x00000000, 0x00FF0000, 2), 0x00FF0000u);
}
