#pragma once

#include "kits/script/LuaUnread.h"

#include <chrono>
#include <exception>
#include <lua.hpp>
#include <mutex>
#include <set>
#include <vector>

class LuaClock;
class LuaLibrary;

/// Exists as long as the Lua state does. What may outlive the state holds it weakly.
struct LuaStateAlive
{
    LuaConfig* config;

    /// Gives a registry entry back. Any thread; the state collects them later.
    void Release(int reference);

    std::mutex mutex;
    std::vector<int> released;
};

/// A key of a table, number or text.
struct LuaKey
{
    bool isNumber;
    double number;
    std::string text; // of a number too: "1"

    void Push(lua_State* L) const;
};

/// The keys that are numbers or texts: numbers ascending, then texts in Lua's own order.
std::vector<LuaKey> CollectKeys(lua_State* L, int table);

struct LuaConfig::Data
{
    explicit Data(LuaConfig& config, std::string_view name);
    ~Data();

    void Open();
    void Close();

    /// The Lua thread whose code called us, else the main one.
    lua_State* GetStack() const;
    static Data* Of(lua_State* L);

    void PushCurrentTable(lua_State* L) const;
    void LeaveTables(size_t depth);

    /// Finds or makes the table and remembers it as the current one.
    bool EnterTable(std::string_view name);

    /// While no Lua code runs: the globals and the entered tables, nothing else, lie on the Lua stack.
    void RestoreStack();

    /// Past all metatables that scripts may have given the globals.
    void SetGlobalFromStack(lua_State* L, const char* name);

    void Print(const char* text) const;
    void Alert(const char* text) const;

    /// Calls the function under its arguments; see luax_callalert.
    bool Call(lua_State* L, int nargs, int nresults);

    /// Compiles source text and pushes it as a function on GetStack(). False, with an alert, for an error.
    bool PushCode(std::string_view code, const std::string& chunkName);
    bool PushFile(std::string_view path); // without a word when it is missing

    /// Compiles and runs source text. A state without libraries holds data: it has an allowance, too.
    bool Run(std::string_view code, const std::string& chunkName);
    bool RunExpression(std::string_view code);

    /// Of what failed: the text on top of the Lua stack, or why the script was stopped.
    std::string GetError(lua_State* L) const;

    /// Ends the script for good: no pcall catches the error that must follow.
    void Exhaust(lua_State* L, std::string_view reason);
    static constexpr std::string_view TooLate = "this takes too long"; // by the clock

    void CollectReleased();

    LuaConfig& config;
    std::string name;
    lua_State* L = nullptr;
    std::shared_ptr<LuaStateAlive> alive;
    TextHook onPrint, onAlert, onRegister, onClear;
    bool traceAlerts = false;
    LuaUnread::Notes* notes = nullptr; // only while somebody wants to know what isn't read

    std::vector<int> tables;          // entered tables, as registry entries
    std::set<std::string> ownGlobals; // not data: they belong to the state or to a library
    std::vector<std::pair<std::string, LuaLibrary*>> libraries; // null: one of Lua's own
    bool isRegistering = false; // what becomes global now belongs to a library

    int running = 0;          // calls into Lua inside each other
    std::exception_ptr fatal; // a test's fatal error on its way out

    size_t memory = 0;
    size_t printedLines = 0;
    bool confined = false;  // every call has an allowance, see LuaSandbox.h
    bool isOverdue = false; // the clock has stopped it once
    std::chrono::milliseconds timeForCall{1000};

    // While there is an allowance:
    bool limited = false, exhausted = false;
    bool isYielding = false; // in a hook
    int64_t stepsLeft = 0;
    const LuaClock* clock = nullptr;
    lua_State* thread = nullptr; // what our code called last
    std::string end;             // why and where the script was stopped
};

/// Takes steps from the allowance, if there is one, and stops a script that has gone beyond any of its
/// bounds.
void Spend(lua_State* L, int64_t steps);

/// Before each call of a C++ function. Scripts of maps may not hand it long texts, which it may keep or show.
void CountBoundCall(lua_State* L);

/// "village.vesk:12: ", where the innermost function of a script is.
std::string FindScriptLine(lua_State* L);

/// Runs C++ code that Lua called. An exception ends here: it becomes a Lua error with its text, raised when
/// no C++ object is alive any more.
int RunForLua(lua_State* L, int (*function)(lua_State*, void*), void* argument);

/// The Lua thread of the innermost bound call, and what must be as before when a Lua error skipped some
/// calls.
struct LuaCallMark
{
    explicit LuaCallMark(LuaConfig::Data& data);
    void Restore(LuaConfig::Data& data, bool failed) const;

    static lua_State* context;
    lua_State* before;
    size_t tables;
};
