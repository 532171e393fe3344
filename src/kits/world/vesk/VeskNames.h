#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "kits/script/LuaConfig.h"
#include "kits/world/vesk/LuaClosures.h"

// Saved games refer by names to what the files of a mission have made, which is there again when they are
// loaded: functions ("Wave", "Village.OnTick", "Waves#2", "OnInit^Wave" for a local variable that OnInit
// uses) and tables with functions or a metatable. What the program gives to scripts has names, too
// ("^table.sort"), and what stands behind it ("^Cmd_Move^sent" in a function that a script has put there).
//
// All of them throw as luax_next does.

namespace VeskNames
{
/// Names are given once for each start of a mission, before the first function of its script is called.
/// rules: that the files have already added.
void Give(lua_State*, const std::vector<LuaConfig::RefFunction>& rules);

/// Afterwards, for a saved game before version 4, which has other names for some of it.
void AddOldNames(lua_State*, const std::vector<LuaConfig::RefFunction>& rules);

/// Names the code of a file, on top of the stack, that is imported while the match runs. Its functions are
/// found as those are that a script makes.
void AddImport(lua_State*, const std::string& file);

/// Of the value on top of the stack; empty when it has none.
std::string Find(lua_State*);

/// Pushes what bears the name, or nil and false.
bool Push(lua_State*, std::string_view name);

/// Pushes the function to which the steps of a name lead now, or nil and false.
bool PushFunctionAt(lua_State*, const std::string& name);

/// What is on top of the stack was there before any script ran.
bool IsOwn(lua_State*);

/// For an entry of a table of the program, or of a global variable of its. Key and value are on top of the
/// stack: neither the files nor the match have changed it.
bool IsAsBefore(lua_State*, int table);

/// Pushes a table with the keys that the table had when it got its name; else an empty one.
void PushFirstKeys(lua_State*, int table);

/// The place of the function's n-th local variable with that name, as for lua_getupvalue; 0 when it has none.
/// Places change when somebody mends the file.
int FindVariable(lua_State*, int function, std::string_view name, int n);

/// It belongs to the system or a library, not to the scripts: it is never saved.
bool IsOwnGlobal(lua_State*, std::string_view name);

/// Where the code of a function stands that a script has made while it ran: inside a function with a name.
struct Place
{
    std::string outer;
    std::vector<uint32_t> way;
};

/// All code that the files hold.
class Places
{
public:
    explicit Places(lua_State*);

    /// Empty for a function that was made of a text.
    std::optional<Place> Find(const LuaClosures::Code*) const;

private:
    void AddInner(const LuaClosures::Code* outer);

    lua_State* L;
    std::unordered_map<const LuaClosures::Code*, std::string> mNames;
    std::unordered_map<const LuaClosures::Code*, std::pair<const LuaClosures::Code*, uint32_t>> mOuter;
};

/// Null when the files have changed.
const LuaClosures::Code* FindCode(lua_State*, const Place&);
}
