#include "kits/calc/MathBox.h"

#include "kits/calc/Exact.h"
#include "kits/calc/FloatState.h"

#include <bit>

namespace MathBox
{
namespace
{
constexpr uint64_t ExpectedDigest = 0x15f971f2864dc897u;

/// Even steps through a range, the same doubles on every machine.
class Steps
{
public:
    explicit Steps(uint64_t seed) : mState(seed) {}

    double Next(double from, double to)
    {
        mState = mState * 6364136223846793005u + 1442695040888963407u;
        return from + (to - from) * (double(mState >> 11) * 0x1p-53);
    }

private:
    uint64_t mState;
};
}

uint64_t ExactFunctionsDigest()
{
    uint64_t digest = 14695981039346656037u;
    const auto add = [&digest](double value) {
        digest = (digest ^ std::bit_cast<uint64_t>(value)) * 1099511628211u;
        digest ^= digest >> 32;
    };
    Steps steps(1);
    for (int i = 0; i < 10000; ++i)
    {
        const double angle = steps.Next(-1e5, 1e5), wide = steps.Next(-700, 700), unit = steps.Next(-1, 1);
        const double positive = steps.Next(0, 1000), power = steps.Next(-60, 60);
        add(Calc::Sin(angle));
        add(Calc::Cos(angle));
        add(Calc::Tan(angle));
        add(Calc::Asin(unit));
        add(Calc::Acos(unit));
        add(Calc::Atan(wide));
        add(Calc::Atan2(unit, wide));
        add(Calc::Exp(wide));
        add(Calc::Log(positive));
        add(Calc::Pow(positive, power));
        add(Calc::Pow(positive, int(power)));
    }
    return digest;
}

bool Initialize(bool, int)
{
    Crt::ClearFp();
    Crt::ControlFp(0, 0x30000); // the frame loop sets the precision
    return ExactFunctionsDigest() == ExpectedDigest;
}

void Shutdown() {}
}
