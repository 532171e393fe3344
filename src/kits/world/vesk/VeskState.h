#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "kits/script/LuaConfig.h"
#include "kits/vault/ByteStream.h"
#include "kits/world/Fwd.h"

// What a saved game keeps of a script: all that the globals and the rules lead to. All of these throw as
// luax_next does, or Chunky::Exception.

namespace VeskState
{
/// What stands in front of each value. The numbers are those of saved games.
enum Tag : uint8_t
{
    EndTag,
    NumberTag,
    TextTag,
    FalseTag,
    TrueTag,
    ObjectTag = 8, // player, entity, squad
    NamedTag = 9,  // group, marker
    NilTag = 20,   // those between belong to older saved games
    LostTag,       // couldn't be saved
    OwnTag,        // a function or table of the program, by name
    KnownTag,      // a table or function that came before, by number
    TableTag,
    NamedTableTag,
    NamedFunctionTag,
    FunctionTag // made while the script ran
};

constexpr size_t MaxSize = 64u << 20; // bytes in a saved game, and twice that in memory
constexpr size_t MaxRules = 1000;

/// Answers how many of the functions can't be saved: those that a script has made of a text.
/// isCompared: with what another machine writes. Then it leaves out the entries whose keys are tables or
/// functions, for these lie in another order there.
size_t Save(lua_State*, Vesk&, const std::vector<LuaConfig::RefFunction>& rules, ByteStreamAdapter&,
            bool isCompared);

/// After the files have been loaded. Answers the rules' functions, empty where the files have none any more.
/// From version 3 on.
std::vector<LuaConfig::RefFunction> Load(lua_State*, Vesk&, ByteStreamAdapter&, uint32_t version);

/// What saved games held before version 3. Behind it stand the rules, with the names of their functions.
void LoadOld(lua_State*, Vesk&, ByteStreamAdapter&);

/// Pushes a number, a text, a truth value or a handle. False for the other tags, and nothing is read.
bool PushPlainValue(lua_State*, Vesk&, ByteStreamAdapter&, uint8_t tag);

[[noreturn]] void Refuse();
}
