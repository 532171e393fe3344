/*
 * Looks into the functions of Lua 5.1 by laying its own structs over Lua's memory. GetCode leads
 * from a function on the stack to its code, GetInner from there to the functions nested in it, and
 * GetChecksum sums up what such code does. Push and Share go the other way: they build a function
 * around a given code, then tie its variables to those of other functions.
 */
#include "kits/world/vesk/LuaClosures.h"

#include <string>
#include <string_view>

#include <lua.hpp>

#include "kits/calc/Hash.h"
#include "kits/fault/Assert.h"

// As Lua 5.1 lays them out. All builds of a machine are linked with the same archive of Lua, so the asserts
// of the tests speak for the one that players get, too.
static_assert(LUA_VERSION_NUM == 501);

// Fields that nothing here reads still have to stay, in this order and with these sizes: they put
// the others at the offsets where Lua keeps them.
struct LuaClosures::Code
{
    void* next;
    uint8_t type, mark;
    void* constants;
    const uint32_t* instructions;
    const Code* const* inner;
    void *lines, *locals, *variableNames, *file;
    int variableNameCount, constantCount, instructionCount, lineCount, innerCount, localCount, firstLine,
        lastLine;
    void* queued;
    uint8_t variableCount, parameterCount;
};

namespace
{
struct Constant
{
    union
    {
        double number;
        int truth;
        const struct Text* text;
    };
    int type;
};

struct alignas(8) Text // its letters stand behind it
{
    void* next;
    uint8_t type, mark, isWord;
    uint32_t hash;
    size_t length;
};

uint32_t AddText(uint32_t checksum, const Text* text)
{
    // The length goes first, so that the texts "ab", "c" and "a", "bc" give different input.
    checksum = Crc32Update(checksum, &text->length, sizeof text->length);
    return Crc32Update(checksum, text + 1, text->length);
}

uint32_t AddConstant(uint32_t checksum, const Constant& constant)
{
    // Only the member in use is added. A boolean fills just part of the union, and a text's
    // address changes from run to run, so its letters are taken instead. Nil adds its type alone.
    checksum = Crc32Update(checksum, &constant.type, sizeof constant.type);
    switch (constant.type)
    {
    case LUA_TNUMBER:
        return Crc32Update(checksum, &constant.number, sizeof constant.number);
    case LUA_TBOOLEAN:
        return Crc32Update(checksum, &constant.truth, sizeof constant.truth);
    case LUA_TSTRING:
        return AddText(checksum, constant.text);
    default:
        return checksum;
    }
}

struct Closure
{
    void* next;
    uint8_t type, mark, isOurs, variableCount;
    void *queued, *environment;
    const LuaClosures::Code* code;
    // The first of variableCount pointers; the rest follow in the same block of memory.
    void* variables[1];
};

// Right for Lua functions only, as C functions are laid out differently. The pointer doesn't keep
// the function from being collected.
Closure* GetClosure(lua_State* L, int function)
{
    return static_cast<Closure*>(const_cast<void*>(lua_topointer(L, function)));
}
}

const LuaClosures::Code* LuaClosures::GetCode(lua_State* L, int function)
{
    if (!lua_isfunction(L, function) || lua_iscfunction(L, function))
    {
        return nullptr;
    }
    const Code* code = GetClosure(L, function)->code;
    lua_Debug told;
    // lua_getinfo takes the function off the stack, so it gets a copy. Lua's own answers then have
    // to agree with what the struct shows.
    lua_pushvalue(L, function);
    lua_getinfo(L, ">Su", &told);
    Assert(code->firstLine == told.linedefined && code->variableCount == told.nups);
    return code;
}

const LuaClosures::Code* LuaClosures::GetInner(const Code* code, uint32_t place)
{
    return place < uint32_t(code->innerCount) ? code->inner[place] : nullptr;
}

// Line numbers and the names of locals are left out: moving a function down its file changes
// nothing. The sums of inner functions go in, so a change deep inside shows in all that enclose
// it. The keys in known are addresses and mean nothing once the code has been collected.
uint32_t LuaClosures::GetChecksum(const Code* code, Checksums& known)
{
    if (const auto found = known.find(code); found != known.end())
    {
        return found->second;
    }
    uint32_t checksum = GetOldChecksum(code);
    checksum = Crc32Update(checksum, &code->parameterCount, sizeof code->parameterCount);
    for (int i = 0; i < code->constantCount; ++i)
    {
        checksum = AddConstant(checksum, static_cast<const Constant*>(code->constants)[i]);
    }
    for (int i = 0; i < code->variableNameCount; ++i)
    {
        checksum = AddText(checksum, static_cast<const Text* const*>(code->variableNames)[i]);
    }
    for (int i = 0; i < code->innerCount; ++i)
    {
        const uint32_t inner = GetChecksum(code->inner[i], known);
        checksum = Crc32Update(checksum, &inner, sizeof inner);
    }
    known.emplace(code, checksum);
    return checksum;
}

uint32_t LuaClosures::GetOldChecksum(const Code* code)
{
    return Crc32Update(code->variableCount, code->instructions,
                       size_t(code->instructionCount) * sizeof *code->instructions);
}

const void* LuaClosures::GetVariable(lua_State* L, int function, int place)
{
    return GetClosure(L, function)->variables[place - 1];
}

/// Lua makes a function with as many variables, which then gets the code.
bool LuaClosures::Push(lua_State* L, const Code* code, int makers)
{
    // One maker is kept for each number of variables, under that number plus 1. makers must be an
    // index from the bottom of the stack, since it is used again below with more values on top.
    lua_rawgeti(L, makers, code->variableCount + 1);
    if (lua_isnil(L, -1))
    {
        lua_pop(L, 1);
        std::string names;
        for (int i = 0; i < code->variableCount; ++i)
        {
            names += (i > 0 ? ",v" : "v") + std::to_string(i);
        }
        // For two variables this gives "local v0,v1 return function() return v0,v1 end". Naming
        // them inside is what makes the function hold them, and each call of the maker creates
        // fresh ones.
        const std::string text = names.empty()
                                     ? "return function() end"
                                     : "local " + names + " return function() return " + names + " end";
        if (luaL_loadbuffer(L, text.data(), text.size(), "=variables") != 0)
        {
            lua_pop(L, 1);
            return false;
        }
        lua_pushvalue(L, -1);
        lua_rawseti(L, makers, code->variableCount + 1);
    }
    const lua_Hook hook = lua_gethook(L); // counts a script's steps, and would stop a large one's loading
    const int mask = lua_gethookmask(L), interval = lua_gethookcount(L);
    lua_sethook(L, nullptr, 0, 0);
    const int status = lua_pcall(L, 0, 1, 0);
    // Put back before the status is looked at, so that a failure doesn't leave the script without
    // its hook.
    lua_sethook(L, hook, mask, interval);
    if (status != 0)
    {
        lua_pop(L, 1);
        return false;
    }
    // The new function has room for exactly as many variables as this code expects.
    GetClosure(L, -1)->code = code;
    return true;
}

// Copies the pointer to the variable and not its value, so what one function assigns later, the
// other sees.
void LuaClosures::Share(lua_State* L, int function, int place, int other, int otherPlace)
{
    GetClosure(L, function)->variables[place - 1] = GetClosure(L, other)->variables[otherPlace - 1];
}
