#pragma once

#include <map>

#include "kits/fault/Fault.h"
#include "tools/service/base/Allowance.h"

namespace Ostra
{

/// What the operator reads. Callers must not be able to write into it: of their words only the names of
/// accounts may appear, never what was typed as a name or a password.
class Log
{
public:
    /// One line about a caller, behind his address. An address that causes many is counted instead, so that
    /// it can't push the others out of the log.
    template<class... A> void Write(std::uint32_t ip, std::string_view format, const A&... values)
    {
        if (mLines.Take(ip))
            WriteLine(ip, Fault::Format(format, values...));
        else
            ++mLeftOut[ip];
    }

    /// Tells once a minute how much was left out.
    void Sweep();

private:
    static void WriteLine(std::uint32_t ip, const std::string& text);

    Allowance mLines{40, 5000};
    std::map<std::uint32_t, int> mLeftOut; // by address
    std::int64_t mNextCount = 0;
};

}
