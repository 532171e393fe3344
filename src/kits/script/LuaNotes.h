#pragma once

#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "kits/script/LuaState.h"
#include "kits/script/LuaUnread.h"

/// What has been asked of a state, table by table.
struct LuaUnread::Notes
{
    struct Value
    {
        bool isRead = false;
        unsigned wanted = 0; // a bit for each type that it was asked for and didn't have
    };
    struct Table
    {
        std::map<std::string, Value, std::less<>> values;
        bool isWalked = false; // by an iterator, which takes everything
    };

    /// Somebody asks for a value, which lies on top of its table on the stack. Nil as type: for any.
    void Ask(lua_State* L, std::string_view name, LuaConfig::Kind wanted);

    /// The script asks for a global that isn't there.
    static int NoteUndefined(lua_State* L);

    std::unordered_map<const void*, Table> tables;              // those that were entered
    std::set<std::string, std::less<>> names;                   // that readers know
    std::set<std::string> before;                               // globals that aren't the file's
    std::vector<std::pair<std::string, std::string>> undefined; // file and line, name
};
