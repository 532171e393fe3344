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
    /// One line about a caller, behind his address; 0 is the service itself. Repetitions, and the lines of an
    /// address that causes too many, are only counted, so that nobody can push the others out of the log.
    template<class... A> void Write(uint32_t ip, std::string_view format, const A&... values)
    {
        WriteLine(ip, Fault::Format(format, values...));
    }

    /// Tells once a minute how much was left out.
    void Sweep();

private:
    struct Caller
    {
        std::string lastLine;
        int leftOut = 0;
    };

    void WriteLine(uint32_t ip, const std::string& text);

    Allowance mLines{100, 5000};
    std::map<uint32_t, Caller> mCallers; // by address; those of the last minute
    int64_t mNextCount = 0;
};

}
