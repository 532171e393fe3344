#include "kits/calc/FloatState.h"

#include <xmmintrin.h>

namespace Crt
{
namespace
{
constexpr unsigned PrecisionBits = 0x30000;
constexpr unsigned ExceptionFlags = 0x3f;
constexpr unsigned CleanState = 0x1f80; // nearest, denormals kept, exceptions masked

thread_local unsigned tControlWord = 0;
}

void ClearFp()
{
    _mm_setcsr(_mm_getcsr() & ~ExceptionFlags);
}

unsigned ControlFp(unsigned value, unsigned mask)
{
    tControlWord = (tControlWord & ~mask) | (value & mask);
    if (mask & PrecisionBits)
    {
        _mm_setcsr(CleanState | (_mm_getcsr() & ExceptionFlags));
    }
    const bool spoilt = (_mm_getcsr() & ~ExceptionFlags) != CleanState;
    return spoilt ? tControlWord & ~PrecisionBits : tControlWord;
}

void SetSSE2Enable(bool) {}

bool RestoreFloatState()
{
    constexpr unsigned precision24 = 0x20000;
    ClearFp();
    const bool wasIntact = ControlFp(0, 0) & precision24;
    ControlFp(precision24, PrecisionBits);
    SetSSE2Enable(false);
    return wasIntact;
}
}
