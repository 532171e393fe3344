/*
 * Compares curves, effect properties and random shapes with results worked out by hand. Curves are
 * filled key by key, then evaluated, rebuilt through SetList or integrated. Properties are written
 * through variants and must change the variable they stand for. The sampling tests also read the
 * index of the shared random generator, which tells how many numbers a call has drawn.
 */
#include <gtest/gtest.h>

#include "fx/data/FXProperty.h"
#include "fx/data/FXSampling.h"
#include "kits/calc/Vector.h"
#include "kits/core/Random.h"
#include "kits/fault/TestLog.h"

namespace
{
using Keys = std::vector<std::pair<float, float>>;

// Writes the keys straight into the arrays, past the selection that SetList makes, so repeated or
// backward times stay in.
TimeVaryingFloat MakeCurve(const Keys& keys, int mode = FXCurveLinear)
{
    TimeVaryingFloat curve;
    curve.Allocate(int(keys.size()), uint8_t(mode));
    for (size_t i = 0; i < keys.size(); ++i)
    {
        std::tie(curve.times[i], curve.values[i]) = keys[i];
    }
    return curve;
}
}

TEST(Curve, GivesItsValueAtAnyTime)
{
    // Hill in mode 1 at 0.125 is a quarter into its first segment: 3/16 - 2/64 = 0.15625. The
    // spline's values are Bezier points: (0 + 3 * 8 + 3 * 16 + 8) / 8 = 10 at 0.5. With times 0,
    // 0, 0, 1 the time is the cube of the parameter; 0.0703125 lies midway between the cubes of
    // 0.25 and 0.5, so 0.375 is taken and gives 64 * 0.052734375 = 3.375.
    const Keys hill{{0, 0}, {0.5f, 1}, {1, 0}}, spline{{0, 0}, {1 / 3.0f, 8}, {2 / 3.0f, 16}, {1, 8}};
    const struct
    {
        Keys keys;
        int mode;
        float t, value;
    } cases[] = {
        {{}, 0, 0.5f, 0},
        {{{0, 7}}, 0, -3, 7},
        {{{0.4f, 0}, {0.6f, 10}}, 0, 0.25f, 2.5f}, // two straight keys ignore their times
        {{{0, 0}, {1, 10}}, 0, 2, 10},
        {hill, 0, 0.875f, 0.25f},
        {hill, 0, -1, 0},
        {hill, 0, 9, 0},
        {hill, 1, 0.125f, 0.15625f},
        {hill, 3, 0.5f, 0},
        {spline, 2, 0.5f, 10},
        {{{0, 0}, {0, 0}, {0, 0}, {1, 64}}, 2, 0.0703125f, 3.375f}, // half-way between two samples of time
        {{{0, 1}, {0, 2}, {1, 3}}, 0, 0, 2},                        // no span to divide by
    };
    for (const auto& [keys, mode, t, value] : cases)
    {
        EXPECT_NEAR(MakeCurve(keys, mode).Evaluate(t), value, 1e-5f) << keys.size() << " keys at " << t;
    }

    TimeVaryingColour colour;
    colour.SetRange(0x00FF0010, 0xFFFF0000);
    // Channels are mixed one by one and rounded down: alpha 127.5 becomes 7F, blue 10 becomes 08.
    EXPECT_EQ(colour.Evaluate(0.5f), 0x7FFF0008u);
}

TEST(Curve, IsBuiltFromKeysThatMoveOn)
{
    // A key that does not come later than the last one kept is dropped, the first moves to 0, and
    // a last one before 1 moves to 1. Two keys of equal value come down to one.
    const std::pair<Keys, Keys> cases[] = {
        {{{0.1f, 5}, {0.3f, 6}, {0.2f, 7}, {0.8f, 8}}, {{0, 5}, {0.3f, 6}, {1, 8}}},
        {{{0, 5}, {0.5f, 6}, {1.2f, 7}, {0.9f, 8}}, {{0, 5}, {0.5f, 6}, {1.2f, 7}}},
        {{{0, 5}, {1, 5}}, {{0, 5}}},
        {{{0.5f, 5}}, {{0, 5}}},
    };
    for (const auto& [given, kept] : cases)
    {
        const TimeVaryingFloat list = MakeCurve(given);
        TimeVaryingFloat curve;
        curve.SetList(0, {list.times, given.size()}, {list.values, given.size()});
        Keys keys;
        for (int i = 0; i < curve.count; ++i)
        {
            keys.emplace_back(curve.times[i], curve.values[i]);
        }
        EXPECT_EQ(keys, kept);
    }
}

TEST(Curve, IsIntegratedOverSegmentsAndAroundTheEnd)
{
    // Each piece counts as its width times the mean of its end values, even on a smooth curve:
    // from 0.125 to 0.5 that is 0.125 * 3 + 0.25 * 4 = 1.375. A start after the end goes round
    // through 1.
    const TimeVaryingFloat curve = MakeCurve({{0, 0}, {0.25f, 4}, {0.75f, 4}, {1, 0}}, FXCurveSmooth);
    EXPECT_FLOAT_EQ(FXIntegrate(curve, 0, 1), 3);
    EXPECT_FLOAT_EQ(FXIntegrate(curve, 0.125f, 0.5f), 1.375f);
    EXPECT_FLOAT_EQ(FXIntegrate(curve, 0.875f, 0.125f), 0.25f);
}

TEST(Property, TakesOnlyItsOwnTypeAndCopiesCurves)
{
    const Fault::TestLog log;
    bool flag = false;
    FXMappedProperty<bool> property(FXBoolMetaProperty("Loop"), flag);
    EXPECT_FALSE(property.SetValue(FXVariant(1.0f)));
    EXPECT_FALSE(flag);
    EXPECT_TRUE(property.SetValue(FXVariant(true)) && flag);
    EXPECT_FALSE(property.SetNode(nullptr));
    EXPECT_TRUE(log.Contains("SetNode is not allowed on not node properties."));

    TimeVaryingFloat curve = MakeCurve(Keys(256, {0, 3}));
    const float* keys = curve.values;
    FXMappedProperty<TimeVaryingFloat> mapped(FXFloatMetaProperty("Radius", 0, 1), curve);
    // The curve is given its own value, so the source must outlive the copying. Afterwards the old
    // address is only compared, not read.
    ASSERT_TRUE(mapped.SetValue(mapped.GetValue()));
    EXPECT_NE(curve.values, keys);
    ASSERT_EQ(curve.count, 256);
    EXPECT_EQ(curve.values[255], 3);

    FXVariant text(std::string("smoke"));
    EXPECT_EQ(FXVariantProperty(KeyOf("any"), text).GetValue().GetType(), FXVariant::Text);
    EXPECT_EQ(text.GetType(), FXVariant::Empty);
}

TEST(Sampling, DirectionsLieBetweenTheCones)
{
    const Math::Vector3f axis = Math::Normalize(Math::Vector3f{1, 2, 3});
    for (const auto& [inner, outer] : {std::pair{0.4f, 1.0f}, {2.0f, 1.0f}, {3.0f, 5.0f}})
    {
        for (int i = 0; i < 200; ++i)
        {
            // The cone angles are full openings, hence twice the angle to the axis. An inner cone
            // wider than the outer one leaves just the outer cone itself.
            const float angle = 2 * std::acos(Math::Dot(axis, FXRandomConeDirection(axis, inner, outer)));
            ASSERT_GT(angle, std::min(inner, outer) - 1e-3f);
            ASSERT_LT(angle, outer + 1e-3f);
        }
    }
    const uint32_t drawn = FXRandom().GetIndex();
    EXPECT_EQ(FXRandomConeDirection(axis, 0, 0.009f), axis);
    EXPECT_EQ(FXRandom().GetIndex(), drawn);
}

TEST(Sampling, ShapesLieAroundTheEmitter)
{
    using enum FXEmitterShape;
    const Math::Matrix43f emitter = Matrix43::FromTranslation({10, 0, 0});
    const auto point = [&](FXEmitterShape shape, const Math::Vector3f& direction) {
        return FXEmitterShapePoint(shape, emitter, {2, 2, 2}, direction) - emitter.row[3];
    };
    const uint32_t drawn = FXRandom().GetIndex();
    // The direction is stretched until it meets the surface: here by 4, as y reaches 2 first; for
    // the cylinder by 0.5.
    EXPECT_EQ(point(BoxSurface, {0.25f, 0.5f, 0}), (Math::Vector3f{1, 2, 0}));
    EXPECT_EQ(point(CylinderSurface, {3, 4, 0}), (Math::Vector3f{1.5f, 2, 0}));
    EXPECT_LT(Math::Length(point(Ellipsoid, {1, 0, 0})), 2);
    EXPECT_EQ(FXRandom().GetIndex() - drawn, 3u + 3 + 4);
    for (const float y : {1.0f, -1.0f})
    {
        EXPECT_NEAR(Math::Length(point(CirclePerimeter, {0, y, 0})), 2, 1e-4f);
    }
}
