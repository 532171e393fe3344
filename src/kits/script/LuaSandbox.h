#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kits/script/LuaConfig.h"
#include "kits/script/LuaWork.h"

// For code that came with somebody else's map. Work is counted, never timed, so that a script is stopped at
// the same place on every machine. A step is what a usual instruction does, or less than 50 ns.

/// From now on each call into the state has an allowance of steps, and all that the state keeps is bounded. A
/// call that goes beyond either ends in an error which no pcall catches. After the standard libraries are
/// registered.
void LuaConfine(LuaConfig& state);

/// One allowance for everything that the state does as long as this lives. Calls through LuaConfig make their
/// own. Does nothing inside another one, or in a state that is not confined.
class LuaAllowance
{
public:
    /// always: also for a state that is not confined.
    explicit LuaAllowance(lua_State* thread, bool always = false);
    ~LuaAllowance();
    LuaAllowance(const LuaAllowance&) = delete;

    /// Whatever runs now ends at once.
    bool IsUsedUp() const;

private:
    LuaConfig::Data* mData = nullptr; // of the outermost one
    LuaWork mOuterWork;               // of the state whose function brought us here
};

/// lua_resume with an allowance. error: with file and line, when the thread failed.
int luax_resume(lua_State* thread, int arguments, std::string& error);

/// Counts work that a C++ function does for a script, 20,000 steps for a millisecond. The script is stopped
/// soon after, not in here. Each call of a bound function costs some steps anyway.
void luax_spend(int64_t steps);

/// The thread yields before its next instruction, or ends with an error where it can't yield.
void luax_yieldsoon(lua_State* thread);

/// Runs code in a confined state of its own, from where it can call the global functions of `host`. Only nil,
/// truth values, numbers and plain words are handed to them, so never a path or more code. Output and errors
/// go to the host's hooks.
bool LuaRunSandboxed(LuaConfig& host, std::string_view code);
