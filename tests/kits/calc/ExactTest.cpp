/*
 * Checks the Calc functions against the standard library, for closeness, for fixed bits and for
 * edge cases, and then the handling of the floating-point state. Error measures a distance in
 * units of the last place, so one bound fits results of any size. The random tests use fixed seeds
 * and repeat the same arguments in each run.
 */
#include "kits/calc/Exact.h"
#include "kits/calc/FloatState.h"
#include "kits/calc/MathBox.h"

#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>
#include <thread>
#include <xmmintrin.h>

namespace
{
constexpr double Inf = std::numeric_limits<double>::infinity();

/// Difference in units of the last place of the true value.
double Error(double value, long double truth)
{
    // A double has 52 bits after the first, so for a truth of 1 the unit is 2^-52. Below 2^-1022
    // the spacing no longer shrinks, hence the lower limit, which also catches a truth of 0.
    const double unit = std::ldexp(1.0, std::max(std::ilogb(double(truth)), -1022) - 52);
    return double(std::fabs((value - truth) / unit));
}
}

TEST(Exact, StaysNearTheTruth)
{
    struct Case
    {
        const char* name;
        double (*function)(double);
        long double (*truth)(long double);
        double from, to;
    };
    // The function pointer's type picks the long double overload of each std function. The truth
    // is finer than the result only where long double is wider than double. Rows near 1 are on
    // their own because acos and log go to 0 there, which makes the unit small and errors easy to
    // see.
    const Case cases[] = {
        {"sin", Calc::Sin, std::sin, -10, 10},         {"sin, wide", Calc::Sin, std::sin, -1e5, 1e5},
        {"cos", Calc::Cos, std::cos, -10, 10},         {"cos, wide", Calc::Cos, std::cos, -1e12, 1e12},
        {"tan", Calc::Tan, std::tan, -1e5, 1e5},       {"asin", Calc::Asin, std::asin, -1, 1},
        {"acos", Calc::Acos, std::acos, -1, 1},        {"acos near 1", Calc::Acos, std::acos, 0.999999, 1},
        {"atan", Calc::Atan, std::atan, -3, 3},        {"exp", Calc::Exp, std::exp, -700, 700},
        {"exp near 0", Calc::Exp, std::exp, -1, 1},    {"log", Calc::Log, std::log, 0, 1e6},
        {"log near 1", Calc::Log, std::log, 0.9, 1.1},
    };
    for (const Case& c : cases)
    {
        // Seeded anew for each row, so adding or moving a row does not change the arguments of the
        // others.
        std::mt19937_64 random(1);
        std::uniform_real_distribution<double> arguments(c.from, c.to);
        double worst = 0;
        for (int i = 0; i < 50000; ++i)
        {
            const double x = arguments(random);
            worst = std::max(worst, Error(c.function(x), c.truth(x)));
        }
        EXPECT_LT(worst, 2.5) << c.name;
    }

    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> bases(0, 100), exponents(-100, 100);
    for (int i = 0; i < 50000; ++i)
    {
        const double x = bases(random), y = exponents(random);
        // Casting the base makes std::pow work in long double. Pow is held to less than one unit,
        // tighter than the rest.
        ASSERT_LT(Error(Calc::Pow(x, y), std::pow(static_cast<long double>(x), y)), 1) << x << "^" << y;
    }
}

TEST(Exact, GivesTheseBits)
{
    struct Case
    {
        double value;
        uint64_t bits;
    };
    const Case cases[] = {
        {Calc::Sin(1), 0x3feaed548f090ceeu},        {Calc::Sin(-31415.9), 0x3f9b2b68fb05f39fu},
        {Calc::Cos(0.5), 0x3fec1528065b7d50u},      {Calc::Cos(1e9), 0x3feacff8c7364234u},
        {Calc::Tan(1.5), 0x402c33ed50b88777u},      {Calc::Asin(0.3), 0x3fd380159e14f6feu},
        {Calc::Acos(-0.7), 0x4002c501446cd5f2u},    {Calc::Atan(2.5), 0x3ff30b6d796a4da8u},
        {Calc::Atan2(-3, -4), 0xc003fc176b7a8560u}, {Calc::Exp(1), 0x4005bf0a8b145769u},
        {Calc::Exp(-12.25), 0x3ed411fb0da07713u},   {Calc::Log(10), 0x40026bb1bbb55516u},
        {Calc::Log(0.999), 0xbf5064670d979b73u},    {Calc::Pow(1.1, 12.5), 0x400a553862646e6fu},
        {Calc::Pow(3, -7), 0x3f3df75680feb65fu},
    };
    for (const Case& c : cases)
    {
        // Compared as integers, so a change in the last bit fails here even though it would pass
        // the test above.
        EXPECT_EQ(std::bit_cast<uint64_t>(c.value), c.bits) << "case " << &c - cases;
    }
    EXPECT_TRUE(MathBox::Initialize(true, 0));
    MathBox::Shutdown();
    // A second Shutdown in a row has to be harmless.
    MathBox::Shutdown();
}

TEST(Exact, EdgesAreAsInC)
{
    struct Case
    {
        const char* text;
        double value, truth;
    };
    const double nan = std::nan(""), huge = std::numeric_limits<double>::max();
    const double tiny = std::numeric_limits<double>::denorm_min();
// Makes one row: the call as text, the result of Calc and that of std. The variable arguments let
// it serve functions of one and of two.
#define EDGE(function, name, ...)                                                                            \
    {                                                                                                        \
        #name "(" #__VA_ARGS__ ")", Calc::function(__VA_ARGS__), std::name(__VA_ARGS__)                      \
    }
    // Several rows stand on both sides of a limit: exp of 709.78 is still finite and 710 is not,
    // exp of -745 still gives the smallest denormal and -746 gives 0. The signs of zeros matter
    // too: atan2(0.0, 0.0) is 0, but atan2(0.0, -0.0) is pi.
    const Case cases[] = {
        EDGE(Sin, sin, 0.0),
        EDGE(Sin, sin, -0.0),
        EDGE(Sin, sin, Inf),
        EDGE(Sin, sin, tiny),
        EDGE(Cos, cos, 0.0),
        EDGE(Cos, cos, -Inf),
        EDGE(Tan, tan, -0.0),
        EDGE(Tan, tan, nan),
        EDGE(Asin, asin, -0.0),
        EDGE(Asin, asin, 1.0),
        EDGE(Asin, asin, nan),
        EDGE(Acos, acos, -1.0),
        EDGE(Acos, acos, 1.0),
        EDGE(Atan, atan, Inf),
        EDGE(Atan, atan, -0.0),
        EDGE(Atan2, atan2, 0.0, 0.0),
        EDGE(Atan2, atan2, -0.0, 0.0),
        EDGE(Atan2, atan2, 0.0, -0.0),
        EDGE(Atan2, atan2, -0.0, -1),
        EDGE(Atan2, atan2, 1, 0.0),
        EDGE(Atan2, atan2, -1, -0.0),
        EDGE(Atan2, atan2, Inf, -Inf),
        EDGE(Atan2, atan2, -Inf, 3),
        EDGE(Atan2, atan2, 3, -Inf),
        EDGE(Atan2, atan2, 3, Inf),
        EDGE(Atan2, atan2, huge, huge),
        EDGE(Atan2, atan2, tiny, -tiny),
        EDGE(Atan2, atan2, nan, 1),
        EDGE(Exp, exp, Inf),
        EDGE(Exp, exp, -Inf),
        EDGE(Exp, exp, 710.0),
        EDGE(Exp, exp, 709.78),
        EDGE(Exp, exp, -745.0),
        EDGE(Exp, exp, -746.0),
        EDGE(Exp, exp, 0.0),
        EDGE(Exp, exp, nan),
        EDGE(Log, log, 0.0),
        EDGE(Log, log, -1.0),
        EDGE(Log, log, 1.0),
        EDGE(Log, log, Inf),
        EDGE(Log, log, tiny),
        EDGE(Log, log, huge),
        EDGE(Pow, pow, 0, 0),
        EDGE(Pow, pow, nan, 0),
        EDGE(Pow, pow, 1, nan),
        EDGE(Pow, pow, -0.0, 3),
        EDGE(Pow, pow, -0.0, -3),
        EDGE(Pow, pow, -0.0, 2.5),
        EDGE(Pow, pow, -0.0, -2),
        EDGE(Pow, pow, -2, 3),
        EDGE(Pow, pow, -2, 0.5),
        EDGE(Pow, pow, -Inf, 3),
        EDGE(Pow, pow, -Inf, -3),
        EDGE(Pow, pow, 0.5, Inf),
        EDGE(Pow, pow, -1, Inf),
        EDGE(Pow, pow, 2, -Inf),
        EDGE(Pow, pow, 10, 400),
        EDGE(Pow, pow, -10, 401),
        EDGE(Pow, pow, 10, -400),
        EDGE(Pow, pow, 2, -1074),
        EDGE(Pow, pow, huge, huge),
        EDGE(Pow, pow, 1.5, 1e-300),
        EDGE(Pow, pow, 9, 0.5),
    };
#undef EDGE
    for (const Case& c : cases)
    {
        // NaN equals nothing, not even itself, so it is asked for separately. 0.0 == -0.0 holds,
        // so the sign is compared as well.
        EXPECT_TRUE(std::isnan(c.truth)
                        ? std::isnan(c.value)
                        : c.value == c.truth && std::signbit(c.value) == std::signbit(c.truth))
            << c.text << " = " << c.value << ", not " << c.truth;
    }
    // Outside the table because C gives NaN here. Calc takes arguments beyond -1 and 1 as the
    // nearest of the two.
    EXPECT_EQ(Calc::Acos(1.0000001), 0);
    EXPECT_EQ(Calc::Asin(-2), -Calc::Asin(1));
    for (const double x : {1e16, 1e22, 1e100, huge})
    {
        // No accuracy is asked for at this size, only the range; NaN would fail too.
        EXPECT_LE(std::fabs(Calc::Sin(x)), 1) << x;
        EXPECT_LE(std::fabs(Calc::Cos(x)), 1) << x;
    }
}

TEST(Exact, WholePowersAreExact)
{
    for (int base = -12; base <= 12; ++base)
    {
        double product = 1;
        // Up to 2^53 the product is a whole number that a double holds exactly. For 12 that ends
        // after 12^14. Bases -1, 0 and 1 never get that far, so the exponent stops them at 63.
        for (int exponent = 0; std::fabs(product) <= 0x1p53 && exponent < 64; ++exponent, product *= base)
        {
            ASSERT_EQ(Calc::Pow(base, exponent), product) << base << "^" << exponent;
        }
    }
    EXPECT_EQ(Calc::Pow(10, -2), 0.01);
    EXPECT_EQ(Calc::Powf(2, 0.5f), 1.41421356f);
}

TEST(FloatState, ReportsAndRepairsWhatADriverLeftBehind)
{
    // The control register belongs to the thread, so what is changed here cannot reach the other
    // tests.
    std::thread([] {
        // With a mask of 0 nothing is changed and the call only reports.
        EXPECT_EQ(Crt::ControlFp(0, 0) & 0x30000, 0u);
        EXPECT_EQ(Crt::ControlFp(0x20000, 0x30000) & 0x30000, 0x20000u);
        EXPECT_EQ(Crt::ControlFp(0, 0) & 0x30000, 0x20000u);

        _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON);
        _MM_SET_ROUNDING_MODE(_MM_ROUND_UP);
        // The value set before is no longer reported once rounding or flushing was changed behind
        // its back; 0 tells the caller to set it again.
        EXPECT_EQ(Crt::ControlFp(0, 0) & 0x30000, 0u);

        // Setting the same value again also brings back rounding to nearest and turns flushing
        // off.
        EXPECT_EQ(Crt::ControlFp(0x20000, 0x30000) & 0x30000, 0x20000u);
        EXPECT_EQ(_MM_GET_FLUSH_ZERO_MODE(), unsigned(_MM_FLUSH_ZERO_OFF));
        EXPECT_EQ(_MM_GET_ROUNDING_MODE(), unsigned(_MM_ROUND_NEAREST));
    }).join();

    // Exception flags stay until they are cleared, so one raised by hand is enough to see ClearFp
    // work.
    _mm_setcsr(_mm_getcsr() | _MM_EXCEPT_INVALID);
    Crt::ClearFp();
    EXPECT_EQ(_MM_GET_EXCEPTION_STATE(), 0u);
}
