#include <algorithm>
#include <set>

#include <lua.hpp>

#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/vault/Chunky.h"
#include "kits/world/vesk/LuaClosures.h"
#include "kits/world/vesk/VeskNames.h"
#include "kits/world/vesk/VeskState.h"

// Reads what saved games held before version 3. There, tables stand inside each other, and local variables
// follow by the names of their functions.

namespace
{
using namespace VeskState;

enum OldTag : uint8_t
{
    AnyTableTag = 5, // it has the functions of the table that the files have put there
    KnownTableTag,
    GlobalsTag,
    OriginTag = 10, // a function of the files, by name
    OriginTableTag,
    OtherTableTag, // that has no name
    MetatableTag   // the next value
};

class OldLoader
{
public:
    OldLoader(lua_State* L, Vesk& vesk, ByteStreamAdapter& in) : L(L), mVesk(vesk), mIn(in)
    {
        lua_newtable(L); // all tables in order of reading
        mTables = lua_gettop(L);
    }

    void Globals()
    {
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        Entries(true);
        lua_pop(L, 1);
    }

    void Upvalues()
    {
        for (;;)
        {
            std::string path, name;
            mIn.ReadString(path);
            if (path.empty())
            {
                return;
            }
            const uint32_t place = std::min(mIn.ReadU32(), 255u);
            mIn.ReadString(name);
            const bool isFound = VeskNames::PushFunctionAt(L, path) && LuaClosures::GetCode(L, -1);
            const char* present = isFound ? lua_getupvalue(L, -1, int(place)) : nullptr;
            const bool isSame = present && name == present;
            if (!present)
            {
                lua_pushnil(L);
            }
            Value(mIn.ReadU8()); // takes the old value's place
            if (!isSame || !lua_setupvalue(L, -2, int(place)))
            {
                lua_pop(L, 1);
            }
            lua_pop(L, 1);
        }
    }

private:
    /// Replaces the old value on top of the stack.
    void Value(uint8_t tag)
    {
        luax_work(L);
        if (tag == OtherTableTag && !VeskNames::Find(L).empty())
        {
            lua_pop(L, 1);
            lua_pushnil(L);
        }
        if (tag == AnyTableTag || tag == OtherTableTag)
        {
            return Table();
        }
        if (tag == OriginTag)
        {
            Origin();
            return lua_remove(L, lua_isfunction(L, -1) ? -2 : -1); // these may be other files
        }
        lua_pop(L, 1);
        if (PushPlainValue(L, mVesk, mIn, tag))
        {
            return;
        }
        switch (tag)
        {
        case OriginTableTag:
            Origin();
            Table();
            break;
        case KnownTableTag:
            lua_rawgeti(L, mTables, int(std::min(mIn.ReadU32(), 0x7FFFFFFEu)) + 1);
            if (!lua_istable(L, -1))
            {
                Refuse();
            }
            break;
        case GlobalsTag:
            lua_pushvalue(L, LUA_GLOBALSINDEX);
            break;
        default:
            Refuse();
        }
    }

    void Origin()
    {
        std::string name;
        mIn.ReadString(name);
        if (name.starts_with('^')) // of the program
        {
            Refuse();
        }
        VeskNames::Push(L, name);
    }

    /// Into the table on top of the stack, unless another one has been read into it.
    void Table()
    {
        constexpr int maxDepth = 100;
        if (++mDepth > maxDepth || LuaConfig::FromState(L)->GetData().memory > 2 * MaxSize)
        {
            Refuse();
        }
        if (!lua_istable(L, -1) || !mTaken.insert(lua_topointer(L, -1)).second)
        {
            lua_pop(L, 1);
            lua_newtable(L);
            mTaken.insert(lua_topointer(L, -1));
        }
        lua_pushvalue(L, -1);
        lua_rawseti(L, mTables, ++mTableCount);
        Entries(false);
        --mDepth;
    }

    /// Fills the table on top of the stack.
    void Entries(bool isGlobals)
    {
        luaL_checkstack(L, LUA_MINSTACK, "too many nested tables");
        const int table = lua_gettop(L);
        lua_newtable(L); // what was there, for the tables in it
        const int old = lua_gettop(L);
        Empty(table, old, isGlobals);
        size_t keys = 0;
        for (uint8_t tag = mIn.ReadU8(); tag != EndTag; tag = mIn.ReadU8())
        {
            lua_pushnil(L);
            if (tag == MetatableTag)
            {
                Value(mIn.ReadU8());
                Metatable(table);
                continue;
            }
            Value(tag);
            const bool isUsable = !lua_isnil(L, -1) && lua_rawequal(L, -1, -1); // not what is no number
            if (!isUsable)
            {
                lua_pushnil(L);
            }
            else
            {
                lua_pushvalue(L, -1);
                lua_rawget(L, old);
            }
            Value(mIn.ReadU8());
            if (isUsable && !lua_isnil(L, -1) && !(isGlobals && IsOwnGlobal(-2)))
            {
                luax_fill(L, table, keys);
            }
            else
            {
                lua_pop(L, 2);
            }
        }
        lua_pop(L, 1);
    }

    /// Takes it from the stack. A table that the files have given one keeps that.
    void Metatable(int table)
    {
        if (lua_getmetatable(L, table))
        {
            lua_pop(L, 2);
        }
        else if (lua_istable(L, -1))
        {
            lua_setmetatable(L, table);
        }
        else
        {
            lua_pop(L, 1);
        }
    }

    /// Moves all data out; functions stay.
    void Empty(int table, int old, bool isGlobals)
    {
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
            if (!lua_isfunction(L, -1) && !(isGlobals && IsOwnGlobal(-2)))
            {
                lua_pushvalue(L, -2);
                lua_pushvalue(L, -2);
                lua_rawset(L, old);
                lua_pushvalue(L, -2);
                lua_pushnil(L);
                lua_rawset(L, table); // allowed during a walk: the entry exists
            }
        }
    }

    /// Of a library or the system, or no name at all.
    bool IsOwnGlobal(int key) const
    {
        return lua_type(L, key) != LUA_TSTRING || VeskNames::IsOwnGlobal(L, lua_tostring(L, key));
    }

    lua_State* L;
    Vesk& mVesk;
    ByteStreamAdapter& mIn;
    int mTables;
    int mTableCount = 0;
    int mDepth = 0;
    std::set<const void*> mTaken;
};
}

void VeskState::LoadOld(lua_State* L, Vesk& vesk, ByteStreamAdapter& in)
{
    const LuaStackGuard guard(L);
    OldLoader loader(L, vesk, in);
    loader.Globals();
    loader.Upvalues();
}
