#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kits/script/LuaConfig.h"

// For code that came with somebody else's map. Two bounds hold it:
//
// - What an honest script may meet is counted, never timed, and so alike on every machine: a step for each
//   instruction, a few for each call, and what functions of the game and a few of Lua's own cost; and the
//   memory that it keeps.
// - For what single instructions can be made to take there is a clock. It stops a script earlier on one
//   machine than on another, so it must not go on after that.

/// Processor time of the thread that made it. What other programs take, a debugger and a sleeping machine
/// don't count.
class LuaClock
{
public:
    explicit LuaClock(std::chrono::milliseconds limit);
    double GetSeconds() const;
    bool IsOver() const;

private:
    std::chrono::duration<double> mLimit;
    double mBegin;
    mutable std::chrono::steady_clock::time_point mEarliestEnd; // much cheaper to compare with
};

/// From now on each call into the state has an allowance of steps and time, and all that the state keeps is
/// bounded. A call that goes beyond any of them ends in an error which no pcall catches. After the standard
/// libraries are registered.
void LuaConfine(LuaConfig& state, std::chrono::milliseconds time);

/// The clock has stopped code of this state.
bool LuaIsOverdue(const LuaConfig& state);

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

    /// Processor time since it was made.
    double GetSeconds() const;

private:
    LuaConfig::Data& mData;
    lua_State* mOuterThread;
    std::optional<LuaClock> mClock; // of the outermost one
};

/// lua_resume with an allowance. error: with file and line, when the thread failed.
int luax_resume(lua_State* thread, int arguments, std::string& error);

/// Counts work that the C++ function in progress does for the script that called it, 20,000 steps for a
/// millisecond. The script is stopped soon after, not in here. Each call of a bound function costs some steps
/// anyway.
void luax_spend(int64_t steps);

/// As lua_next, for all our loops over a script's tables: keys can be chosen so that one step from entry to
/// entry takes a thousandth of a second. Each call spends a step. When the time of the allowance is over, it
/// throws LuaBinding::Exception, also without a protected call around it, and so does each later call:
///
///     const LuaAllowance allowance(L); // where no script has called; one for the whole work, such as saving
///     const LuaStackGuard guard(L);
///     for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
///
/// A bound function lets the exception pass: the script ends, whatever it catches. Others catch it where
/// nothing is left half done.
bool luax_next(lua_State* L, int table);

/// The same look at the clock for other work on a script's values, such as reading them from a file.
void luax_work(lua_State* L, int64_t steps = 1);

/// As lua_rawset, for tables that are filled from a file; `keys` begins at 0 for each. Throws as luax_next
/// does, and when the table gets more keys than a script may give it: with too many, chosen by an enemy, one
/// more can take minutes.
void luax_fill(lua_State* L, int table, size_t& keys);

/// The thread yields before its next instruction, or ends with an error where it can't yield.
void luax_yieldsoon(lua_State* thread);

/// Runs code in a confined state of its own, from where it can call the global functions of `host`. Only nil,
/// truth values, numbers and plain words are handed to them, so never a path or more code. Output and errors
/// go to the host's hooks.
bool LuaRunSandboxed(LuaConfig& host, std::string_view code);
