#pragma once

#include <cstdint>
#include <string_view>

#include "kits/script/LuaConfig.h"

// For code that came with somebody else's map. Work is counted, never timed, so that a script is stopped at
// the same place on every machine.

/// From now on each call into the state has an allowance for instructions, pattern matching and new memory,
/// and all that the state keeps is bounded. A call that goes beyond either ends in an error which no pcall
/// catches. After the standard libraries are registered.
void LuaConfine(LuaConfig& state);

/// The allowance of one call, for as long as this lives. Calls through LuaConfig make their own; this is for
/// resuming a thread by hand. Does nothing inside another one, or in a state that is not confined.
class LuaAllowance
{
public:
    explicit LuaAllowance(lua_State* thread);
    ~LuaAllowance();
    LuaAllowance(const LuaAllowance&) = delete;

private:
    LuaConfig::Data* mData = nullptr; // of the outermost one
};

/// Counts work that a C function does as so many instructions. The script is stopped soon after, not in here.
void luax_spend(lua_State* L, std::int64_t instructions);

/// From a hook of the caller's own, which had replaced the counting one: counts the thread's instructions
/// again.
void luax_resumecounting(lua_State* L);

/// Runs code in a confined state of its own, from where it can call the global functions of `host`. Only nil,
/// truth values, numbers and plain words are handed to them, so never a path or more code. Output and errors
/// go to the host's hooks.
bool LuaRunSandboxed(LuaConfig& host, std::string_view code);
