#pragma once
#include <cstddef>
#include <cstdint>
#include <unordered_map>

struct lua_State;

/// What Lua's own interface doesn't tell of the functions that scripts make while they run: their code, and
/// which of them share a local variable.
namespace LuaClosures
{
struct Code;

/// Null for a function of the program.
const Code* GetCode(lua_State*, int function);

/// Of the functions that stand inside; null behind the last.
const Code* GetInner(const Code*, uint32_t place);

using Checksums = std::unordered_map<const Code*, uint32_t>;

/// Another number when somebody has changed the function's lines. known: what it has answered before.
uint32_t GetChecksum(const Code*, Checksums& known);

/// The same without names, numbers and texts, as in saved games before version 4.
uint32_t GetOldChecksum(const Code*);

/// The same for all functions that share the variable. Places count from 1, as for lua_getupvalue.
const void* GetVariable(lua_State*, int function, int place);

/// Pushes a function with that code, whose variables are its own and nil. False, and nothing is pushed, when
/// Lua can't make one. makers: a table on the stack, empty at first, that makes the next ones quicker.
bool Push(lua_State*, const Code*, int makers);

/// From now on the function that Push has made shares the other's variable. Between a full collection and the
/// first of these calls, and between all of them, nothing else may be made in the state: the collector
/// doesn't see the change.
void Share(lua_State*, int function, int place, int other, int otherPlace);
}
