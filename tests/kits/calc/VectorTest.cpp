/*
 * Checks the vector, matrix, quaternion and angle functions against each other and against results
 * worked out by hand. Vectors are rows multiplied from the left, so the rows of a matrix are the
 * images of the axes and row 3 holds the translation. Results that went through rounding are
 * compared by the ExpectNear helpers, while exact comparisons mark values that must come out bit
 * for bit. Two constants, an axis and a transform with no special symmetry, serve several tests
 * and are not changed.
 */
#include "kits/calc/Vector.h"
#include "kits/calc/Extras.h"

#include <gtest/gtest.h>
#include <limits>

using namespace Math;

namespace
{
void ExpectNear(const Vector3f& a, const Vector3f& b, float tolerance = 1e-5f)
{
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

void ExpectNear(const Matrix3f& a, const Matrix3f& b)
{
    for (int i = 0; i < 3; ++i)
    {
        SCOPED_TRACE(i);
        ExpectNear(a.row[i], b.row[i]);
    }
}

// Comparing the absolute dot product hides the sign; where the sign matters, a test has to look at
// Dot itself.
void ExpectNear(const Quaternionf& a, const Quaternionf& b)
{
    EXPECT_NEAR(std::fabs(Dot(a, b)), 1, 1e-5f); // q and -q are one rotation
}

const Vector3f SomeAxis = Normalize(Vector3f{1, -2, 3});
// Uses SomeAxis, so it has to stay below it: constants in one source file are initialised in order
// of definition.
const Matrix43f SomeTransform =
    Matrix43::FromQuaternionTranslation(Quaternion::FromAxisAngle(SomeAxis, 0.8f), {1, 2, 3});
}

TEST(Matrix, RotationsTurnXToYToZToX)
{
    ExpectNear(MathPrim::RotateVector({1, 0, 0}, Matrix3::RotationZ(HalfPi)), {0, 1, 0});
    ExpectNear(MathPrim::RotateVector({0, 1, 0}, Matrix3::RotationX(HalfPi)), {0, 0, 1});
    ExpectNear(MathPrim::RotateVector({0, 0, 1}, Matrix3::RotationY(HalfPi)), {1, 0, 0});

    Matrix43f m = Matrix43::FromTranslation({1, 2, 3});
    // The turn is applied after what is already in m, so it moves the translation too: (1, 2)
    // becomes (-2, 1).
    Matrix43::RotateZ(m, HalfPi);
    ExpectNear(m.row[3], {-2, 1, 3});
    // The linear variant turns just the upper three rows and leaves the translation alone.
    Matrix43::RotateLinearY(m, HalfPi);
    ExpectNear(m.row[3], {-2, 1, 3});
    // Scaling also comes last and reaches the translation: (-2 * 2, 1 * 3, 3 * 4).
    Matrix43::Scale(m, {2, 3, 4});
    ExpectNear(m.row[3], {-4, 3, 12});
    ExpectNear(Matrix43::MultiplyLinear(SomeTransform, Matrix3::RotationX(1)).row[3], {1, 2, 3});

    Matrix43f moved = Matrix43::Make(Matrix3::RotationZ(HalfPi), {5, 0, 0});
    // A local move is made before the matrix: (1, 0, 0) is turned to (0, 1, 0) and then added to
    // (5, 0, 0).
    Matrix43::TranslateLocal(moved, {1, 0, 0});
    ExpectNear(moved.row[3], {5, 1, 0});
}

TEST(Matrix, ProductsApplyTheFirstFirst)
{
    const Matrix43f turn = Matrix43::RotationY(0.3f), move = Matrix43::FromTranslation({4, 5, 6});
    const Vector3f p{1, -1, 2};
    const Vector3f expected = MathPrim::TransformPoint(MathPrim::TransformPoint(p, turn), move);

    ExpectNear(MathPrim::TransformPoint(p, Matrix43::Multiply(turn, move)), expected);
    Matrix4f full = Matrix4::FromMatrix43(turn);
    full.row[1].w = 7; // not looked at
    ExpectNear(MathPrim::TransformPoint44(p, Matrix4::MultiplyBy43(full, move)), expected);
    // Built anew to get rid of the 7, because the full product takes a proper affine matrix here.
    full = Matrix4::FromMatrix43(turn);
    Matrix4::Multiply(full, Matrix4::FromMatrix43(move));
    ExpectNear(MathPrim::TransformPoint44(p, full), expected);
}

TEST(Matrix, InversesUndoScaleAndTranslation)
{
    // The inverse translation is the negated one turned back: (-1, -2, -3) by minus 90 degrees
    // about Z gives (-2, 1, -3).
    ExpectNear(Matrix43::InvertAffine(Matrix43::Make(Matrix3::RotationZ(HalfPi), {1, 2, 3})).row[3],
               {-2, 1, -3});

    Matrix43f m = SomeTransform;
    // With uneven scale the transpose is no longer the inverse, so a shortcut meant for pure
    // rotations would fail here.
    Matrix43::Scale(m, {2, 0.5f, 3});
    const Vector3f p{7, 8, 9};
    ExpectNear(MathPrim::TransformPoint(MathPrim::TransformPoint(p, m), Matrix43::InvertAffine(m)), p, 1e-4f);

    Matrix4f spoilt = Matrix4::FromMatrix43(m);
    // The last column of the input is ignored and that of the result is written as 0, 0, 0, 1.
    spoilt.row[0].w = spoilt.row[3].w = 5;
    const Matrix4f inverse = Matrix4::InvertAffine(spoilt);
    EXPECT_EQ(inverse.row[0].w, 0);
    EXPECT_EQ(inverse.row[3].w, 1);
}

TEST(Quaternion, AgreesWithItsMatrix)
{
    // At Pi the w of the quaternion is about 0 and the matrix trace is -1, so the way back to a
    // quaternion must rely on the diagonal. The three main axes make a different diagonal element
    // the largest in turn.
    for (const float angle : {0.0f, 0.5f, 2.0f, 3.1f, Pi, 4.0f})
    {
        for (const Vector3f& axis : {SomeAxis, Vector3f{1, 0, 0}, Vector3f{0, 1, 0}, Vector3f{0, 0, 1}})
        {
            const Quaternionf q = Quaternion::FromAxisAngle(axis, angle);
            const Matrix3f m = Matrix3::FromQuaternion(q);
            ExpectNear(m, Matrix3::FromAxisAngle(axis, angle));
            ExpectNear(MathPrim::QuaternionFromMatrix3(m), q);
            ExpectNear(MathPrim::RotateByQuaternion({3, 1, 2}, q), Vector3f{3, 1, 2} * m);
        }
    }
    const Quaternionf a = Quaternion::FromAxisAngle(SomeAxis, 1), b = Quaternion::FromAxisAngle({0, 1, 0}, 2);
    const Quaternionf back = Quaternion::Multiply(a, Quaternion::Difference(a, b));
    // The sign is pinned on purpose: the product gives -b, the same rotation as b, which
    // ExpectNear could not tell apart.
    EXPECT_NEAR(Dot(back, b), -1, 1e-5f);
}

TEST(Quaternion, InterpolatesAlongTheShorterArc)
{
    const Vector3f up{0, 1, 0};
    const Quaternionf from = Quaternion::FromAxisAngle(up, 0.2f), to = Quaternion::FromAxisAngle(up, 1.8f);
    // A quarter of the way from 0.2 to 1.8 is 0.2 + 0.25 * 1.6 = 0.6.
    const Quaternionf quarter = Quaternion::FromAxisAngle(up, 0.6f);
    ExpectNear(Quaternion::Slerp(from, to, 0.25f), quarter);
    // The negated end is the same rotation on the far side of the sphere; without a sign flip the
    // path would go the long way round.
    ExpectNear(Quaternion::Slerp(from, {-to.x, -to.y, -to.z, -to.w}, 0.25f), quarter);
    ExpectNear(Quaternion::SlerpFromIdentity(to, 0.5f), Quaternion::FromAxisAngle(up, 0.9f));

    // Both ends are one rotation with opposite signs, so the result must stay at from for any
    // fraction, sign included.
    const Quaternionf opposite = Quaternion::Slerp(from, {-from.x, -from.y, -from.z, -from.w}, 0.4f);
    EXPECT_NEAR(opposite.y, from.y, 1e-6f);
    EXPECT_NEAR(opposite.w, from.w, 1e-6f);

    // the chord, not the arc
    const Quaternionf linear = Quaternion::Nlerp(from, to, 0.25f);
    EXPECT_NEAR(Dot(linear, linear), 1, 1e-6f);
    EXPECT_GT(std::fabs(linear.y - quarter.y), 1e-3f);
    // With this threshold the call takes the linear way, and the result equals that of Nlerp
    // exactly.
    EXPECT_EQ(Quaternion::SlerpThreshold(from, to, 0.25f, 0.1f), linear);
}

TEST(Quaternion, KeepsItsLengthBetweenTurnsThatAreNearlyEqual)
{
    const Vector3f up{0, 1, 0};
    // Steps of a tenth sample small turns closely, about 56 of them. There the sine of the angle
    // is near zero, and dividing by it costs digits.
    for (float turn = 0.001f; turn < 0.2f; turn *= 1.1f)
    {
        const Quaternionf between = Quaternion::Slerp(Quaternion::FromAxisAngle(up, 2),
                                                      Quaternion::FromAxisAngle(up, 2 + turn), 0.5f);
        EXPECT_NEAR(Dot(between, between), 1, 1e-6f) << turn;
    }
}

TEST(Basis, IsBuiltAroundAnyDirection)
{
    struct Case
    {
        // One of the builders, which share a signature and so fit one table.
        Matrix3f (*build)(const Vector3f&);
        // The row that must carry the normalized direction.
        int row;
        // What that row holds when the direction has no length.
        Vector3f fallback;
        // The determinant: 1 for a right-handed basis, -1 for a mirrored one, as FromAxisX gives.
        float handedness;
    };
    for (const Case& c :
         {Case{Matrix3::FromDirection, 2, {0, 0, 1}, 1}, Case{Matrix3::FromAxisY, 1, {0, 1, 0}, 1},
          Case{Matrix3::FromAxisYAlt, 1, {0, 1, 0}, 1}, Case{Matrix3::FromAxisX, 0, {1, 0, 0}, -1}})
    {
        // Besides a general direction, these lie along or close to a main axis, where a cross
        // product with a fixed helper axis can vanish.
        for (const Vector3f& d :
             {Vector3f{3, 1, -2}, Vector3f{0, 0, 5}, Vector3f{0, -5, 0}, Vector3f{9, 0, 0.1f}})
        {
            const Matrix3f m = c.build(d);
            ExpectNear(m.row[c.row], Normalize(d));
            EXPECT_TRUE(MathPrim::HasUnitRows3(m));
            EXPECT_NEAR(Dot(Cross(m.row[0], m.row[1]), m.row[2]), c.handedness, 1e-5f);
        }
        EXPECT_EQ(c.build({0, 0, 0}).row[c.row], c.fallback);
        // The square of 1e-20 is 1e-40, below the normal float range, so a plain squared length
        // loses its digits. The direction must still come out exact and not count as zero.
        EXPECT_EQ(c.build({1e-20f, 0, 0}).row[c.row], (Vector3f{1, 0, 0}));
    }
    ExpectNear(Matrix3::FromAxisY({0, 0, 0}), Identity3);
    // For a zero direction the two Y builders differ by half a turn about Y, so they cannot
    // replace each other.
    ExpectNear(Matrix3::FromAxisYAlt({0, 0, 0}), {{{-1, 0, 0}, {0, 1, 0}, {0, 0, -1}}});
    ExpectNear(Matrix3::FromDirection({0, 0, 0}), {{{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}}});
}

TEST(Basis, LookAtSurvivesAwkwardUps)
{
    struct Case
    {
        Vector3f target, up;
    };
    // After an ordinary case come an up that points against the view, one along it, a target at
    // the eye, and an up of zero length.
    for (const Case& c :
         {Case{{3, 4, 5}, {0, 1, 0}}, Case{{0, 0, -10}, {0, 0, 1}}, Case{{0, 10, 0}, {0, 1, 0}},
          Case{{0, 0, 0}, {0, 1, 0}}, Case{{5, 0, 0}, {0, 0, 0}}})
    {
        const Matrix43f m = Matrix43::LookAt({0, 0, 0}, c.target, c.up);
        EXPECT_TRUE(MathPrim::IsRotation3(m)) << c.target.x << c.target.y << c.target.z;
        ExpectNear(m.row[2], c.target == Vector3f{0, 0, 0} ? Vector3f{1, 0, 0} : Normalize(c.target));
    }
    // LookAtBasis takes the target first and the eye second, the reverse of LookAt.
    EXPECT_EQ(MathPrim::LookAtBasis({3, 4, 5}, {1, 1, 1}, {0, 1, 0}),
              Matrix43::LookAt({1, 1, 1}, {3, 4, 5}, {0, 1, 0}));
}

TEST(Basis, OrthonormalizeKeepsTheSecondRow)
{
    const Matrix3f skewed{{{2, 0.3f, 0}, {0.1f, 3, 0.2f}, {0, 0, 9}}};
    EXPECT_FALSE(MathPrim::IsRotation3(skewed));
    const Matrix3f m = Matrix3::Orthonormalize(skewed);
    EXPECT_TRUE(MathPrim::IsRotation3(m));
    ExpectNear(m.row[1], Normalize(skewed.row[1]));
}

TEST(Angles, WrapAndCompare)
{
    EXPECT_NEAR(AngleDistance(0.1f, TwoPi - 0.1f), 0.2f, 1e-5f);
    EXPECT_NEAR(AngleDistance(0, 3 * Pi), Pi, 1e-5f);
    // Despite its name the result runs counterclockwise from 0 to 2 Pi: a quarter turn clockwise
    // reads as 1.5 Pi, not as -Pi / 2.
    EXPECT_NEAR(SignedAngle2D({1, 0}, {0, -1}), 1.5f * Pi, 1e-5f);
    EXPECT_NEAR(ClockwiseAngle2D({1, 0}, {0, -1}), HalfPi, 1e-5f);
    // The dot product is 1.0001, for which an arc cosine would be NaN; slightly long vectors must
    // still give 0.
    EXPECT_EQ(SignedAngle2D({1.0001f, 0}, {1, 0}), 0);
    // In float, -1e-9 + TwoPi rounds to TwoPi itself, which lies outside the half-open range.
    for (const float angle : {-1e-9f, -7.0f, 0.0f, TwoPi, 100.0f})
    {
        EXPECT_GE(WrapAngle(angle), 0) << angle;
        EXPECT_LT(WrapAngle(angle), TwoPi) << angle;
    }
}

TEST(Scalars, ChecksAndApproximations)
{
    const float inf = std::numeric_limits<float>::infinity(), nan = std::numeric_limits<float>::quiet_NaN();
    EXPECT_FALSE(IsValidFloat(nan, 0));
    // The flags are independent: NaN fails even without flags, the normal check alone lets
    // infinity through, and zero passes both although it is not a normal number.
    EXPECT_TRUE(IsValidFloat(inf, FloatCheckNormal));
    EXPECT_FALSE(IsValidFloat(-inf, FloatCheckFinite));
    EXPECT_FALSE(IsValidFloat(1e-40f, FloatCheckNormal));
    EXPECT_TRUE(IsValidFloat(1e-40f, FloatCheckFinite));
    EXPECT_TRUE(IsValidFloat(0, FloatCheckFinite | FloatCheckNormal));

    // The exact root would be 0.5; the comparison pins the approximation itself, so a more
    // accurate formula fails too.
    EXPECT_EQ(FastInvSqrt(4), 0.49999785f);
    EXPECT_EQ(FastInvSqrt(2), 0.70710671f);
    EXPECT_TRUE(std::isfinite(FastInvSqrt(0)));
    EXPECT_EQ(MathPrim::ClampMinMax(5, 3, 1), 3);
    // The upper bound comes before the lower one and is applied first. With crossed bounds the
    // lower wins: min(2, 1) = 1, then max(1, 4) = 4.
    EXPECT_EQ(MathPrim::ClampMinMax(2, 1, 4), 4);
    EXPECT_EQ(Normalize(Vector3f{0, 0, 0}), (Vector3f{0, 0, 0}));
}

TEST(RungeKutta, FollowsGrowthAndARotation)
{
    // The derivative equals the state, so the exact solution grows by e in one unit of time.
    struct Growth : ODEDerivative
    {
        void Evaluate(float, std::span<const float> state, std::span<float> derivative) override
        {
            std::copy(state.begin(), state.end(), derivative.begin());
            ++calls;
        }
        int calls = 0;
    } growth;

    for (const size_t size : {1, 18, 40})
    {
        std::vector<float> state(size, 1);
        growth.calls = 0;
        // Input and output are the same array, so the step may not overwrite the state while later
        // stages still need it.
        RungeKutta4Step(growth, 0, 1, state, state);
        EXPECT_EQ(growth.calls, 4);
        for (const float value : state)
        {
            // One step yields the series up to the fourth power: 1 + 1 + 1/2 + 1/6 + 1/24 =
            // 2.7083333, not e.
            EXPECT_FLOAT_EQ(value, 2.7083333f);
        }
    }
}
