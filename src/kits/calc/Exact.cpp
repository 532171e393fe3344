#include "kits/calc/Exact.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

// Only sums, products, quotients and square roots of doubles, in the order written: these are exact to the
// last bit everywhere. The series are plain Taylor series, cut where a term no longer counts.

namespace Calc
{
namespace
{
constexpr double Infinity = std::numeric_limits<double>::infinity();
constexpr double NotANumber = std::numeric_limits<double>::quiet_NaN();

/// The unrounded sum of two doubles, of which the second is at most half a unit in the last place of the
/// first.
struct Pair
{
    double hi, lo;
};

constexpr Pair Pi = {0x1.921fb54442d18p+1, 0x1.1a62633145c07p-53};
constexpr Pair HalfPi = {0x1.921fb54442d18p+0, 0x1.1a62633145c07p-54};

Pair Sum(double a, double b)
{
    const double sum = a + b;
    const double partOfB = sum - a;
    return {sum, (a - (sum - partOfB)) + (b - partOfB)};
}

Pair Sum(Pair a, Pair b)
{
    const Pair high = Sum(a.hi, b.hi);
    return Sum(high.hi, high.lo + (a.lo + b.lo));
}

/// Splits a factor in two halves of 26 bits, whose products are exact.
Pair Halves(double a)
{
    const double shifted = a * 0x1p27;
    const double high = (a + shifted) - shifted;
    return {high, a - high};
}

Pair Product(double a, double b)
{
    const double product = a * b;
    const Pair x = Halves(a), y = Halves(b);
    return {product, ((x.hi * y.hi - product) + x.hi * y.lo + x.lo * y.hi) + x.lo * y.lo};
}

Pair Product(Pair a, Pair b)
{
    const Pair high = Product(a.hi, b.hi);
    return Sum(high.hi, high.lo + (a.hi * b.lo + a.lo * b.hi));
}

/// The nearest whole number, for magnitudes below 2^51.
double Nearest(double x)
{
    constexpr double shift = 0x1.8p52;
    return (x + shift) - shift;
}

/// x * 2^exponent, rounded once, for exponents between -2000 and 2000.
double Scale(double x, int exponent)
{
    const auto power = [](int e) { return std::bit_cast<double>(uint64_t(1023 + e) << 52); };
    const int half = exponent / 2;
    return x * power(half) * power(exponent - half);
}

struct Reduced
{
    double hi, lo; // -pi/4 .. pi/4
    int quadrant;  // 0 .. 3
};

/// Takes away multiples of pi/2. The constant stands in parts so short that their products with the count,
/// of 20 bits at most, are exact.
Reduced ReduceAngle(double x)
{
    constexpr double part1 = 0x1.921fb544p+0, part2 = 0x1.0b4611a6p-34, part3 = 0x1.3198a2e037073p-69;
    constexpr double perQuadrant = 0x1.45f306dc9c883p-1;
    constexpr double largest = 0x1p19;

    Pair rest = {x, 0};
    const auto takeAway = [&rest](double count) {
        const Pair step = Sum(rest.hi - count * part1, -count * part2);
        rest = Sum(step.hi, step.lo + (rest.lo - count * part3));
    };
    while (std::fabs(rest.hi) > largest)
    {
        // whole turns first, counted to 16 bits
        const int exponent = std::ilogb(rest.hi) - 16;
        takeAway(Scale(Nearest(Scale(rest.hi, -exponent) * perQuadrant), exponent));
    }
    const double count = Nearest(rest.hi * perQuadrant);
    takeAway(count);
    return {rest.hi, rest.lo, int(count) & 3};
}

/// Sine of an angle between -pi/4 and pi/4, as a sum that is not rounded yet.
Pair SinKernel(double hi, double lo)
{
    const double z = hi * hi;
    double series = 1 / 355687428096000.0;
    series = -1 / 1307674368000.0 + z * series;
    series = 1 / 6227020800.0 + z * series;
    series = -1 / 39916800.0 + z * series;
    series = 1 / 362880.0 + z * series;
    series = -1 / 5040.0 + z * series;
    series = 1 / 120.0 + z * series;
    series = -1 / 6.0 + z * series;
    return {hi, lo * (1 - 0.5 * z) + hi * (z * series)};
}

Pair CosKernel(double hi, double lo)
{
    const double z = hi * hi;
    double series = -1 / 6402373705728000.0;
    series = 1 / 20922789888000.0 + z * series;
    series = -1 / 87178291200.0 + z * series;
    series = 1 / 479001600.0 + z * series;
    series = -1 / 3628800.0 + z * series;
    series = 1 / 40320.0 + z * series;
    series = -1 / 720.0 + z * series;
    series = 1 / 24.0 + z * series;
    const double half = 0.5 * z;
    const double first = 1 - half;
    return {first, ((1 - first) - half) + (z * (z * series) - hi * lo)};
}

/// Arc tangent of small / large, both finite, 0 <= small <= large, large > 0: a whole eighth's value from a
/// table and the series for the rest. The sum of the two parts is not rounded.
Pair AtanRatio(double small, double large)
{
    static constexpr Pair eighths[] = {
        {0, 0},
        {0x1.fd5ba9aac2f6ep-4, -0x1.cd37686760c17p-59},
        {0x1.f5b75f92c80ddp-3, 0x1.8ab6e3cf7afbdp-57},
        {0x1.6f61941e4def1p-2, -0x1.c63aae6f6e918p-56},
        {0x1.dac670561bb4fp-2, 0x1.a2b7f222f65e2p-56},
        {0x1.1e00babdefeb4p-1, -0x1.928df287a668fp-58},
        {0x1.4978fa3269ee1p-1, 0x1.2419a87f2a458p-56},
        {0x1.700a7c5784634p-1, -0x1.8c34d25aadef6p-56},
        {0x1.921fb54442d18p-1, 0x1.1a62633145c07p-55},
    };
    // away from the ends of the range, where the exact product would overflow or lose bits
    const double scale = large > 0x1p900 ? 0x1p-200 : large < 0x1p-800 ? 0x1p200 : 1;
    small *= scale;
    large *= scale;

    double t = small / large;
    const int index = t < 0.125 ? 0 : int(8 * t + 0.5);
    if (index > 0)
    {
        const double eighth = index / 8.0;
        const Pair near = Product(eighth, large);
        t = ((small - near.hi) - near.lo) / (large + eighth * small);
    }
    const double z = t * t;
    double series = -1 / 19.0;
    series = 1 / 17.0 + z * series;
    series = -1 / 15.0 + z * series;
    series = 1 / 13.0 + z * series;
    series = -1 / 11.0 + z * series;
    series = 1 / 9.0 + z * series;
    series = -1 / 7.0 + z * series;
    series = 1 / 5.0 + z * series;
    series = -1 / 3.0 + z * series;
    return {eighths[index].hi, eighths[index].lo + (t + t * (z * series))};
}

/// e^(hi + lo) for -746 < hi < 710, correct to some 60 bits before the last rounding.
double ExpOfPair(Pair x)
{
    constexpr double ln2Part1 = 0x1.62e42fefa38p-1, ln2Part2 = 0x1.ef35793c76p-45,
                     ln2Part3 = 0x1.cc01f97b57a08p-87;
    const double count = Nearest(x.hi * 0x1.71547652b82fep+0);
    const Pair step = Sum(x.hi - count * ln2Part1, -count * ln2Part2);
    const Pair rest = Sum(step.hi, step.lo + (x.lo - count * ln2Part3));

    const double r = rest.hi;
    double series = 1 / 87178291200.0;
    series = 1 / 6227020800.0 + r * series;
    series = 1 / 479001600.0 + r * series;
    series = 1 / 39916800.0 + r * series;
    series = 1 / 3628800.0 + r * series;
    series = 1 / 362880.0 + r * series;
    series = 1 / 40320.0 + r * series;
    series = 1 / 5040.0 + r * series;
    series = 1 / 720.0 + r * series;
    series = 1 / 120.0 + r * series;
    series = 1 / 24.0 + r * series;
    series = 1 / 6.0 + r * series;

    // 1 + r + r^2/2 without rounding, then everything smaller
    const Pair square = Product(r, r);
    const Pair first = Sum(1, r);
    const Pair second = Sum(first.hi, 0.5 * square.hi);
    const double small = first.lo + 0.5 * square.lo + rest.lo * (1 + r) + r * square.hi * series;
    return Scale(second.hi + (second.lo + small), int(count));
}

/// Natural logarithm of a positive finite number to some 68 bits.
Pair LogToPair(double x)
{
    constexpr double ln2Part1 = 0x1.62e42fefa38p-1, ln2Part2 = 0x1.ef35793c76p-45,
                     ln2Part3 = 0x1.cc01f97b57a08p-87;
    int exponent = 0;
    double m = std::frexp(x, &exponent);
    if (m < 0x1.6a09e667f3bcdp-1)
    {
        m *= 2;
        exponent -= 1;
    }

    // log m = 2 (s + s^3/3 + s^5/5 + ...) with s = (m - 1) / (m + 1)
    const double above = m - 1;
    const Pair below = Sum(m, 1);
    Pair s = {above / below.hi, 0};
    const Pair back = Product(s.hi, below.hi);
    s.lo = (((above - back.hi) - back.lo) - s.hi * below.lo) / below.hi;

    const Pair z = Product(s, s);
    double series = 1 / 29.0;
    series = 1 / 27.0 + z.hi * series;
    series = 1 / 25.0 + z.hi * series;
    series = 1 / 23.0 + z.hi * series;
    series = 1 / 21.0 + z.hi * series;
    series = 1 / 19.0 + z.hi * series;
    series = 1 / 17.0 + z.hi * series;
    series = 1 / 15.0 + z.hi * series;
    series = 1 / 13.0 + z.hi * series;
    series = 1 / 11.0 + z.hi * series;
    series = 1 / 9.0 + z.hi * series;
    series = 1 / 7.0 + z.hi * series;
    const Pair fifth = Sum({0x1.999999999999ap-3, -0x1.999999999999ap-57}, {z.hi * series, 0});
    const Pair third = Sum({0x1.5555555555555p-2, 0x1.5555555555555p-56}, Product(z, fifth));
    const Pair logOfM = Sum(s, Product(s, Product(z, third)));

    const double e = exponent;
    const Pair whole = Sum(e * ln2Part1, e * ln2Part2);
    return Sum({whole.hi, whole.lo + e * ln2Part3}, {2 * logOfM.hi, 2 * logOfM.lo});
}

bool IsWhole(double x)
{
    return std::fabs(x) >= 0x1p52 || Nearest(x) == x;
}

bool IsOdd(double x)
{
    return std::fabs(x) < 0x1p53 && IsWhole(x) && !IsWhole(0.5 * x);
}
}

double Sin(double angle)
{
    if (!std::isfinite(angle))
    {
        return NotANumber;
    }
    if (angle == 0)
    {
        return angle; // keeps the sign of zero
    }
    const Reduced r = ReduceAngle(angle);
    const Pair sum = r.quadrant & 1 ? CosKernel(r.hi, r.lo) : SinKernel(r.hi, r.lo);
    const double value = sum.hi + sum.lo;
    return r.quadrant & 2 ? -value : value;
}

double Cos(double angle)
{
    if (!std::isfinite(angle))
    {
        return NotANumber;
    }
    const Reduced r = ReduceAngle(angle);
    const Pair sum = r.quadrant & 1 ? SinKernel(r.hi, r.lo) : CosKernel(r.hi, r.lo);
    const double value = sum.hi + sum.lo;
    return r.quadrant == 1 || r.quadrant == 2 ? -value : value;
}

double Tan(double angle)
{
    if (!std::isfinite(angle))
    {
        return NotANumber;
    }
    if (angle == 0)
    {
        return angle;
    }
    const Reduced r = ReduceAngle(angle);
    Pair above = SinKernel(r.hi, r.lo), below = CosKernel(r.hi, r.lo);
    if (r.quadrant & 1)
    {
        below = std::exchange(above, {-below.hi, -below.lo});
    }
    // the quotient of the rounded sums, mended by what it leaves of the unrounded ones
    const double divisor = below.hi + below.lo;
    const double quotient = (above.hi + above.lo) / divisor;
    const Pair back = Product(quotient, below.hi);
    const double left = ((above.hi - back.hi) - back.lo) + (above.lo - quotient * below.lo);
    return quotient + left / divisor;
}

double Asin(double value)
{
    if (std::fabs(value) >= 1)
    {
        return std::copysign(HalfPi.hi, value);
    }
    return Atan2(value, std::sqrt((1 - value) * (1 + value)));
}

double Acos(double value)
{
    if (std::fabs(value) >= 1)
    {
        return value > 0 ? 0 : Pi.hi;
    }
    return Atan2(std::sqrt((1 - value) * (1 + value)), value);
}

double Atan(double value)
{
    return Atan2(value, 1);
}

double Atan2(double y, double x)
{
    if (std::isnan(x) || std::isnan(y))
    {
        return NotANumber;
    }
    double height = std::fabs(y), width = std::fabs(x);
    if (height == Infinity || width == Infinity)
    {
        height = height == Infinity ? 1 : 0;
        width = width == Infinity ? 1 : 0;
    }

    const bool steep = height > width;
    const double large = steep ? height : width;
    const Pair a = large == 0 ? Pair{0, 0} : AtanRatio(steep ? width : height, large);

    // the angle from the x axis: a, pi - a, pi/2 - a or pi/2 + a
    const bool left = std::signbit(x);
    const Pair base = steep ? HalfPi : left ? Pi : Pair{0, 0};
    const double sign = steep == left ? 1 : -1;
    const Pair sum = Sum(base.hi, base.hi == 0 ? a.hi : sign * a.hi);
    return std::copysign(sum.hi + (sum.lo + (base.lo + (base.hi == 0 ? a.lo : sign * a.lo))), y);
}

double Exp(double x)
{
    if (std::isnan(x))
    {
        return x;
    }
    if (x > 709.8)
    {
        return Infinity;
    }
    return x < -745.2 ? 0 : ExpOfPair({x, 0});
}

double Log(double x)
{
    if (x == 0)
    {
        return -Infinity;
    }
    if (!(x > 0))
    {
        return NotANumber;
    }
    return x == Infinity ? x : LogToPair(x).hi;
}

double Pow(double x, double y)
{
    if (y == 0 || x == 1)
    {
        return 1;
    }
    if (std::isnan(x) || std::isnan(y))
    {
        return NotANumber;
    }
    if (y == 2)
    {
        return x * x;
    }
    const double size = std::fabs(x);
    if (std::fabs(y) == Infinity)
    {
        if (size == 1)
        {
            return 1;
        }
        if ((size > 1) == (y > 0))
        {
            return Infinity;
        }
        return 0;
    }
    const double sign = std::signbit(x) && IsOdd(y) ? -1 : 1;
    if (size == 0 || size == Infinity)
    {
        return (size == 0) == (y > 0) ? sign * 0.0 : sign * Infinity;
    }
    if (x < 0 && !IsWhole(y))
    {
        return NotANumber;
    }

    const Pair log = LogToPair(size);
    const double estimate = log.hi * y;
    if (estimate > 709.8)
    {
        return sign * Infinity;
    }
    if (estimate < -745.2)
    {
        return sign * 0.0;
    }
    if (std::fabs(estimate) < 0x1p-60)
    {
        return sign;
    }
    const Pair product = Product(log.hi, y);
    return sign * ExpOfPair(Sum(product.hi, product.lo + log.lo * y));
}

float Sinf(float angle)
{
    return float(Sin(angle));
}
float Cosf(float angle)
{
    return float(Cos(angle));
}
float Tanf(float angle)
{
    return float(Tan(angle));
}
float Asinf(float value)
{
    return float(Asin(value));
}
float Acosf(float value)
{
    return float(Acos(value));
}
float Atanf(float value)
{
    return float(Atan(value));
}
float Atan2f(float y, float x)
{
    return float(Atan2(y, x));
}
float Expf(float x)
{
    return float(Exp(x));
}
float Logf(float x)
{
    return float(Log(x));
}
float Powf(float x, float y)
{
    return float(Pow(x, y));
}
}
