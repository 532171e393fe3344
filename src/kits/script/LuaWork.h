#pragma once

#include <cstdint>

extern "C"
{
    struct lua_State;
}

/// What Lua's own C code does between two looks at the script. One instruction may compare texts of megabytes
/// or search a table of a million places, so the linker puts counting functions (LuaWork.cpp) before those
/// that can: CMakeLists.txt names them. They count the same on every machine, whatever the garbage collector
/// does meanwhile.
struct LuaWork
{
    int64_t steps = 0;        // as many instructions would take as long
    int64_t spent = 0;        // by functions of the game, see luax_spend
    int64_t allocated = 0;    // bytes that the script asked for, also where Lua had the text already
    uint32_t blocks = 0;      // that the allocator gave
    uint32_t jumps = 0;       // in the source text that is being compiled
    int64_t longestChain = 0; // of keys that share a place in a table; each is looked at to find the last
    lua_State* allocating = nullptr; // the Lua thread that asked for memory last
};

extern constinit thread_local LuaWork luaWork;

/// What a function of the game does in other Lua states, the player's profile for one, differs between
/// machines. It doesn't count for the script that called, as long as this lives.
class UncountedWork
{
public:
    UncountedWork() : mBefore(luaWork) {}
    ~UncountedWork()
    {
        mBefore.spent = luaWork.spent;
        luaWork = mBefore;
    }
    UncountedWork(const UncountedWork&) = delete;

private:
    LuaWork mBefore;
};
