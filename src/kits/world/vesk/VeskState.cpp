#include "kits/world/vesk/VeskState.h"

#include <bit>
#include <map>
#include <optional>
#include <unordered_map>

#include <lua.hpp>

#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaClosures.h"
#include "kits/world/vesk/LuaHandles.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "kits/world/vesk/VeskNames.h"
#include "kits/world/vesk/VeskTables.h"

// A saved game holds the rules' functions and then, one after another, what is in each table and function
// that was mentioned before; the globals are the first table. A table or function is described where it is
// first mentioned.
//
// What the files have made is there again when they are loaded. A saved game says what has changed in it
// since, so files that were mended meanwhile keep what is new in them.

namespace
{
using namespace VeskState;

constexpr size_t MostKeys = 60000; // of a table that the files have made: luax_fill would refuse it

class Saver
{
public:
    Saver(lua_State* L, Vesk& vesk, ByteStreamAdapter& out, bool isCompared)
        : L(L), mVesk(vesk), mOut(out), mIsCompared(isCompared)
    {
        lua_newtable(L);
        mObjects = lua_gettop(L);
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        Remember(0);
        lua_pop(L, 1);
    }

    size_t Rules(const std::vector<LuaConfig::RefFunction>& rules)
    {
        size_t lost = 0;
        mOut.WriteU32(uint32_t(rules.size()));
        for (const LuaConfig::RefFunction& rule : rules)
        {
            luax_getref(L, rule);
            lost += !Value();
            lua_pop(L, 1);
        }
        return lost;
    }

    void Objects()
    {
        for (size_t i = 0; i < mLists.size(); ++i)
        {
            lua_rawgeti(L, mObjects, int(i) + 1);
            if (lua_isfunction(L, -1))
            {
                Function();
            }
            else
            {
                Table(mLists[i], i == 0);
            }
            lua_pop(L, 1);
        }
    }

private:
    /// A table may hold one long text a million times.
    void Count(size_t bytes)
    {
        constexpr size_t bytesForValue = 8;
        luax_work(L);
        mSize += bytes + bytesForValue;
        if (mSize > MaxSize)
        {
            RefuseToSave();
        }
    }

    [[noreturn]] static void RefuseToSave()
    {
        throw Chunky::Exception("the mission script holds too much to be saved", Chunky::Exception::BadData);
    }

    void Text(std::string_view text)
    {
        Count(text.size());
        mOut.WriteString(text);
    }

    /// What is on top of the stack; leaves it there. False when it can't be saved.
    bool Value()
    {
        Count(0);
        switch (lua_type(L, -1))
        {
        case LUA_TNIL:
            mOut.WriteU8(NilTag);
            return true;
        case LUA_TNUMBER:
            mOut.WriteU8(NumberTag);
            mOut.WriteU64(std::bit_cast<uint64_t>(lua_tonumber(L, -1)));
            return true;
        case LUA_TSTRING:
        {
            size_t length = 0;
            const char* text = lua_tolstring(L, -1, &length);
            mOut.WriteU8(TextTag);
            Text({text, length});
            return true;
        }
        case LUA_TBOOLEAN:
            mOut.WriteU8(lua_toboolean(L, -1) ? TrueTag : FalseTag);
            return true;
        case LUA_TLIGHTUSERDATA:
            Handle(lua_touserdata(L, -1));
            return true;
        case LUA_TTABLE:
        case LUA_TFUNCTION:
            return Object();
        default:
            mOut.WriteU8(LostTag);
            return false;
        }
    }

    void Handle(const void* handle)
    {
        const uint32_t kind = LuaHandle::GetKind(handle), number = LuaHandle::GetNumber(handle);
        const char* name = nullptr;
        if (kind == LuaHandle::EGroupHandle && mVesk.GetEGroupManager()->GetAt(number - 1))
        {
            name = mVesk.GetEGroupManager()->GetAt(number - 1)->GetName();
        }
        else if (kind == LuaHandle::SGroupHandle && mVesk.GetSGroupManager()->GetAt(number - 1))
        {
            name = mVesk.GetSGroupManager()->GetAt(number - 1)->GetName();
        }
        else if (kind == LuaHandle::MarkerHandle && mVesk.GetMarkerManager()->GetAt(number - 1))
        {
            name = mVesk.GetMarkerManager()->GetAt(number - 1)->GetName();
        }
        mOut.WriteU8(name ? NamedTag : ObjectTag);
        mOut.WriteU8(uint8_t(kind));
        if (name)
        {
            mOut.WriteString(std::string_view(name));
        }
        else
        {
            mOut.WriteU32(number);
        }
    }

    bool Object()
    {
        if (const auto known = mNumbers.find(lua_topointer(L, -1)); known != mNumbers.end())
        {
            mOut.WriteU8(KnownTag);
            mOut.WriteU32(known->second);
            return true;
        }
        const std::string name = VeskNames::Find(L);
        const bool isTable = lua_istable(L, -1);
        if (!name.empty() && (isTable ? IsUnchangedOwn() : lua_iscfunction(L, -1)))
        {
            mOut.WriteU8(OwnTag);
            Text(name);
            return true;
        }
        if (!name.empty())
        {
            mOut.WriteU8(isTable ? NamedTableTag : NamedFunctionTag);
            Text(name);
            Remember(0);
            return true;
        }
        return isTable ? NewTable() : NewFunction();
    }

    /// The table on top of the stack is the program's, and no script has changed what it holds.
    bool IsUnchangedOwn()
    {
        if (!VeskNames::IsOwn(L))
        {
            return false;
        }
        const void* const table = lua_topointer(L, -1);
        if (mUnchanged.emplace(table, true).second) // true for one that holds itself
        {
            mUnchanged[table] = HasOwnEntriesOnly();
        }
        return mUnchanged[table];
    }

    bool HasOwnEntriesOnly()
    {
        const LuaStackGuard guard(L);
        const int table = lua_gettop(L);
        if (lua_getmetatable(L, table))
        {
            return false;
        }
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
            if (!IsUntouched(table))
            {
                return false;
            }
        }
        VeskNames::PushFirstKeys(L, table);
        for (lua_pushnil(L); luax_next(L, table + 1); lua_pop(L, 1))
        {
            if (IsGone(table))
            {
                return false;
            }
        }
        return true;
    }

    /// The table has no longer the key under the value on top of the stack.
    bool IsGone(int table)
    {
        lua_pushvalue(L, -2);
        lua_rawget(L, table);
        const bool isGone = lua_isnil(L, -1);
        lua_pop(L, 1);
        return isGone;
    }

    /// The entry of the program whose key and value are on top of the stack needs no saving, and neither does
    /// what it leads to.
    bool IsUntouched(int table)
    {
        return VeskNames::IsAsBefore(L, table) &&
               (lua_istable(L, -1) ? lua_rawequal(L, -1, LUA_GLOBALSINDEX) || IsUnchangedOwn()
                                   : !LuaClosures::GetCode(L, -1) || VeskNames::IsOwn(L));
    }

    bool NewTable()
    {
        uint32_t list = 0, all = 0;
        for (bool isFilled = true; isFilled; list += isFilled)
        {
            luax_work(L);
            lua_rawgeti(L, -1, int(list) + 1);
            isFilled = !lua_isnil(L, -1);
            lua_pop(L, 1);
        }
        const int table = lua_gettop(L);
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
            ++all;
        }
        mOut.WriteU8(TableTag);
        mOut.WriteU32(list);
        mOut.WriteU32(all - list);
        Remember(list);
        return true;
    }

    bool NewFunction()
    {
        if (!mPlaces)
        {
            mPlaces.emplace(L);
        }
        const LuaClosures::Code* code = LuaClosures::GetCode(L, -1);
        const std::optional<VeskNames::Place> place = mPlaces->Find(code);
        if (!place)
        {
            mOut.WriteU8(LostTag);
            return false;
        }
        mOut.WriteU8(FunctionTag);
        Text(place->outer);
        mOut.WriteU32(uint32_t(place->way.size()));
        mOut.WriteArray(place->way.data(), place->way.size());
        mOut.WriteU32(LuaClosures::GetChecksum(code, mChecksums));
        Remember(0);
        return true;
    }

    void Remember(uint32_t list)
    {
        mNumbers.emplace(lua_topointer(L, -1), uint32_t(mLists.size()));
        mLists.push_back(list);
        lua_pushvalue(L, -1);
        lua_rawseti(L, mObjects, int(mLists.size()));
    }

    /// Its first entries are a list, without keys.
    void Table(uint32_t list, bool isGlobals)
    {
        const int table = lua_gettop(L);
        if (!lua_getmetatable(L, table))
        {
            lua_pushnil(L);
        }
        Value();
        lua_pop(L, 1);
        for (uint32_t i = 1; i <= list; ++i)
        {
            lua_rawgeti(L, table, int(i));
            Value();
            lua_pop(L, 1);
        }

        const bool isOwn = !isGlobals && VeskNames::IsOwn(L);
        const auto isUntouched = [&](const VeskKey& key) {
            if (!isOwn && !(isGlobals && key.rank == VeskKey::Text && VeskNames::IsOwnGlobal(L, key.text)))
            {
                return false;
            }
            const LuaStackGuard guard(L);
            key.Push(L);
            lua_pushvalue(L, -1);
            lua_rawget(L, table);
            return IsUntouched(table);
        };
        std::vector<VeskKey> keys;
        ReadKeys(L, table, keys, KeysWithoutOrder::LeftOut);
        if (keys.size() > MostKeys && (isGlobals || !VeskNames::Find(L).empty()))
        {
            RefuseToSave();
        }
        for (const VeskKey& key : keys)
        {
            const bool isInList = key.rank == VeskKey::Number && key.number >= 1 && key.number <= list &&
                                  key.number == uint32_t(key.number);
            if (!isInList && !isUntouched(key))
            {
                Entry(table, key);
            }
        }
        for (lua_pushnil(L); luax_next(L, table); lua_pop(L, 1))
        {
            if (!mIsCompared &&
                !VeskKey::HasOrder(L, -2)) // no script can walk over these, so any order will do
            {
                lua_pushvalue(L, -2);
                Value();
                lua_pop(L, 1);
                Value();
            }
        }

        VeskNames::PushFirstKeys(L, table);
        const int firstKeys = lua_gettop(L);
        ReadKeys(L, firstKeys, keys, KeysWithoutOrder::LeftOut);
        for (const VeskKey& key : keys)
        {
            key.Push(L);
            lua_rawget(L, table);
            const bool isGone = lua_isnil(L, -1);
            lua_pop(L, 1);
            if (isGone)
            {
                Entry(table, key);
            }
        }
        for (lua_pushnil(L); luax_next(L, firstKeys); lua_pop(L, 1))
        {
            if (!mIsCompared && !VeskKey::HasOrder(L, -2) && IsGone(table))
            {
                lua_pushvalue(L, -2);
                const bool hasName = !VeskNames::Find(L).empty(); // others are made anew
                if (hasName)
                {
                    Value();
                    mOut.WriteU8(NilTag);
                }
                lua_pop(L, 1);
            }
        }
        lua_pop(L, 1);
        mOut.WriteU8(EndTag);
    }

    void Entry(int table, const VeskKey& key)
    {
        key.Push(L);
        Value();
        lua_rawget(L, table);
        Value();
        lua_pop(L, 1);
    }

    /// The local variables that it uses. Several functions may share one.
    void Function()
    {
        const int function = lua_gettop(L);
        for (int i = 1; const char* name = lua_getupvalue(L, function, i); ++i)
        {
            Text(name);
            const auto [known, isNew] =
                mVariables.emplace(LuaClosures::GetVariable(L, function, i), uint32_t(mVariables.size()));
            mOut.WriteU32(known->second);
            if (isNew)
            {
                Value();
            }
            lua_pop(L, 1);
        }
        mOut.WriteString(std::string_view());
        lua_getfenv(L, function);
        Value();
        lua_pop(L, 1);
    }

    lua_State* L;
    Vesk& mVesk;
    ByteStreamAdapter& mOut;
    bool mIsCompared;
    int mObjects;                 // on the stack: all tables and functions in the order of their numbers
    std::vector<uint32_t> mLists; // for each of them, how many entries it has as a list
    std::unordered_map<const void*, uint32_t> mNumbers, mVariables;
    std::unordered_map<const void*, bool> mUnchanged; // tables of the program
    std::optional<VeskNames::Places> mPlaces;         // made for the first function that has no name
    LuaClosures::Checksums mChecksums;
    size_t mSize = 0;
};

class Loader
{
public:
    Loader(lua_State* L, Vesk& vesk, ByteStreamAdapter& in, uint32_t version)
        : L(L), mVesk(vesk), mIn(in), mVersion(version)
    {
        lua_newtable(L);
        mObjects = lua_gettop(L);
        lua_newtable(L);
        mValues = lua_gettop(L);
        lua_newtable(L);
        mMakers = lua_gettop(L);
        lua_pushvalue(L, LUA_GLOBALSINDEX);
        Remember({.isFromFiles = true});
        lua_pop(L, 1);
    }

    std::vector<LuaConfig::RefFunction> Rules()
    {
        const size_t count = mIn.ReadCount(1);
        if (count > MaxRules)
        {
            Refuse();
        }
        std::vector<LuaConfig::RefFunction> rules(count);
        for (LuaConfig::RefFunction& rule : rules)
        {
            Value();
            rule = LuaConfig::CreateRefFunction(L, lua_gettop(L));
            lua_pop(L, 1);
        }
        return rules;
    }

    void Objects()
    {
        for (size_t i = 0; i < mDescriptions.size(); ++i)
        {
            const Description object = mDescriptions[i];
            lua_rawgeti(L, mObjects, int(i) + 1);
            if (object.isFunction)
            {
                Function(uint32_t(i));
            }
            else
            {
                Table(object);
            }
            lua_pop(L, 1);
        }
        Variables();
    }

private:
    struct Description
    {
        bool isFunction = false;
        bool isFromFiles = false;
        uint32_t list = 0, others = 0; // entries of a new table
    };

    /// A function's local variable, by the number that all functions share which use it.
    struct Use
    {
        uint32_t function;
        int place;
        uint32_t variable;
    };

    bool Value() { return Value(mIn.ReadU8()); }

    /// Pushes what it reads. False when it is lost: nil stands in its place.
    bool Value(uint8_t tag)
    {
        luax_work(L);
        if (PushPlainValue(L, mVesk, mIn, tag))
        {
            return true;
        }
        switch (tag)
        {
        case NilTag:
        case LostTag:
            lua_pushnil(L);
            return tag == NilTag;
        case OwnTag:
            return VeskNames::Push(L, Text());
        case KnownTag:
            return Known(mIn.ReadU32());
        case TableTag:
            NewTable();
            return true;
        case NamedTableTag:
            NamedTable(Text());
            return true;
        case NamedFunctionTag:
        {
            VeskNames::Push(L, Text());
            const bool isThere = LuaClosures::GetCode(L, -1);
            return Remember(isThere, true);
        }
        case FunctionTag:
            return Remember(NewFunction(), false);
        default:
            Refuse();
        }
    }

    std::string Text()
    {
        std::string text;
        mIn.ReadString(text);
        return text;
    }

    bool Known(uint32_t number)
    {
        if (number >= mDescriptions.size())
        {
            Refuse();
        }
        lua_rawgeti(L, mObjects, int(number) + 1);
        if (lua_toboolean(L, -1))
        {
            return true;
        }
        lua_pop(L, 1);
        lua_pushnil(L);
        return false;
    }

    /// With room for all entries from the beginning: a table that grows can be made to take minutes.
    void NewTable()
    {
        constexpr uint64_t bytesForPlace = 16, bytesForOther = 40;
        const uint32_t list = mIn.ReadU32(), others = mIn.ReadU32();
        mExpected += uint64_t(list) + others;
        const uint64_t memory = LuaConfig::FromState(L)->GetData().memory;
        if (mExpected > mIn.GetRemaining() ||
            memory + bytesForPlace * list + bytesForOther * others > 2 * MaxSize)
        {
            Refuse();
        }
        lua_createtable(L, int(list), int(others));
        Remember({.list = list, .others = others});
    }

    /// One that only another mission's files have made is made anew.
    void NamedTable(const std::string& name)
    {
        if (!VeskNames::Push(L, name) || !lua_istable(L, -1))
        {
            lua_pop(L, 1);
            lua_newtable(L);
        }
        Remember({.isFromFiles = true});
    }

    /// Pushes it, or nil and false.
    bool NewFunction()
    {
        VeskNames::Place place{Text(), {}};
        place.way.resize(mIn.ReadCount(sizeof(uint32_t)));
        mIn.ReadArray(place.way.data(), place.way.size());
        const uint32_t checksum = mIn.ReadU32();
        const LuaClosures::Code* code = VeskNames::FindCode(L, place);
        if (code && GetChecksum(code) == checksum && LuaClosures::Push(L, code, mMakers))
        {
            return true;
        }
        lua_pushnil(L);
        return false;
    }

    uint32_t GetChecksum(const LuaClosures::Code* code)
    {
        return mVersion > 3 ? LuaClosures::GetChecksum(code, mChecksums) : LuaClosures::GetOldChecksum(code);
    }

    /// Remembers what is on top of the stack. False and nil when it is no function that can take variables.
    bool Remember(bool isThere, bool isFromFiles)
    {
        if (!isThere)
        {
            lua_pop(L, 1);
            lua_pushboolean(L, 0);
        }
        Remember({.isFunction = true, .isFromFiles = isFromFiles});
        if (!isThere)
        {
            lua_pop(L, 1);
            lua_pushnil(L);
        }
        return isThere;
    }

    void Remember(const Description& object)
    {
        if (LuaConfig::FromState(L)->GetData().memory > 2 * MaxSize)
        {
            Refuse();
        }
        mDescriptions.push_back(object);
        lua_pushvalue(L, -1);
        lua_rawseti(L, mObjects, int(mDescriptions.size()));
    }

    /// What was lost leaves the table of a file as it is.
    void Table(const Description& object)
    {
        const int table = lua_gettop(L);
        mExpected -= uint64_t(object.list) + object.others;
        if (Value() && (lua_istable(L, -1) || lua_isnil(L, -1)))
        {
            lua_setmetatable(L, table);
        }
        else
        {
            lua_pop(L, 1);
        }
        for (uint32_t i = 1; i <= object.list; ++i)
        {
            Value();
            lua_rawseti(L, table, int(i));
        }
        size_t keys = 0;
        for (uint8_t tag = mIn.ReadU8(); tag != EndTag; tag = mIn.ReadU8())
        {
            // not a number's opposite
            const bool hasKey = Value(tag) && !lua_isnil(L, -1) && lua_rawequal(L, -1, -1);
            const bool hasValue = Value();
            if (!hasKey || !hasValue)
            {
                lua_pop(L, 2);
            }
            else if (object.isFromFiles)
            {
                luax_fill(L, table, keys);
            }
            else if (++keys > object.others)
            {
                Refuse();
            }
            else
            {
                lua_rawset(L, table);
            }
        }
    }

    void Function(uint32_t number)
    {
        const int function = lua_gettop(L);
        const bool isThere = lua_isfunction(L, function);
        std::map<std::string, int> met; // an inner variable may bear the name of an outer one
        for (std::string name = Text(); !name.empty(); name = Text())
        {
            luax_work(L);
            const uint32_t variable = mIn.ReadU32();
            if (variable == mIsFound.size())
            {
                mIsFound.push_back(Value());
                lua_rawseti(L, mValues, int(variable) + 1);
            }
            else if (variable > mIsFound.size())
            {
                Refuse();
            }
            if (const int place = isThere ? VeskNames::FindVariable(L, function, name, ++met[name]) : 0)
            {
                mUses.push_back({number, place, variable});
            }
        }
        if (Value() && lua_istable(L, -1) && isThere)
        {
            lua_setfenv(L, function);
        }
        lua_settop(L, function);
    }

    /// Functions of the files share their variables already, also with functions that no saved game knows.
    /// New ones join them, or the first of their own.
    void Variables()
    {
        std::vector<const Use*> keepers(mIsFound.size());
        const auto isFromFiles = [this](const Use& use) { return mDescriptions[use.function].isFromFiles; };
        for (const Use& use : mUses)
        {
            const Use*& keeper = keepers[use.variable];
            if (!keeper || (isFromFiles(use) && !isFromFiles(*keeper)))
            {
                keeper = &use;
            }
        }
        lua_gc(L, LUA_GCCOLLECT, 0);
        for (const Use& use : mUses)
        {
            const Use& keeper = *keepers[use.variable];
            if (isFromFiles(use) || &use == &keeper)
            {
                continue;
            }
            lua_rawgeti(L, mObjects, int(use.function) + 1);
            lua_rawgeti(L, mObjects, int(keeper.function) + 1);
            LuaClosures::Share(L, -2, use.place, -1, keeper.place);
            lua_pop(L, 2);
        }
        for (const Use& use : mUses)
        {
            if (mIsFound[use.variable] && (isFromFiles(use) || &use == keepers[use.variable]))
            {
                lua_rawgeti(L, mObjects, int(use.function) + 1);
                lua_rawgeti(L, mValues, int(use.variable) + 1);
                lua_setupvalue(L, -2, use.place);
                lua_pop(L, 1);
            }
        }
    }

    lua_State* L;
    Vesk& mVesk;
    ByteStreamAdapter& mIn;
    uint32_t mVersion;
    LuaClosures::Checksums mChecksums;
    // On the stack:
    int mObjects; // tables and functions in the order of their numbers, false for what is lost
    int mValues;  // of variables
    int mMakers;  // for LuaClosures::Push
    std::vector<Description> mDescriptions;
    std::vector<bool> mIsFound; // for each variable
    std::vector<Use> mUses;
    uint64_t mExpected = 0; // entries of tables that were described and not read yet
};

void PushNamed(lua_State* L, Vesk& vesk, uint8_t kind, const std::string& name)
{
    using namespace LuaBinding;
    if (kind == LuaHandle::EGroupHandle)
    {
        ParmTraits<EGroup*>::Push(vesk.GetEGroupManager()->CreateGroup(name.c_str()), L);
    }
    else if (kind == LuaHandle::SGroupHandle)
    {
        ParmTraits<SGroup*>::Push(vesk.GetSGroupManager()->CreateGroup(name.c_str()), L);
    }
    else
    {
        ParmTraits<const MarkerObj*>::Push(vesk.GetMarkerManager()->FindMarker(name.c_str()), L);
    }
}
}

void VeskState::Refuse()
{
    throw Chunky::Exception("the state of the mission script is damaged", Chunky::Exception::BadData);
}

bool VeskState::PushPlainValue(lua_State* L, Vesk& vesk, ByteStreamAdapter& in, uint8_t tag)
{
    switch (tag)
    {
    case NumberTag:
        lua_pushnumber(L, std::bit_cast<double>(in.ReadU64()));
        return true;
    case TextTag:
    {
        std::string text;
        in.ReadString(text);
        lua_pushlstring(L, text.data(), text.size());
        return true;
    }
    case FalseTag:
    case TrueTag:
        lua_pushboolean(L, tag == TrueTag);
        return true;
    case ObjectTag:
    {
        const uint8_t kind = in.ReadU8();
        lua_pushlightuserdata(L, LuaHandle::Make(LuaHandle::Kind(kind), in.ReadU32()));
        return true;
    }
    case NamedTag:
    {
        const uint8_t kind = in.ReadU8();
        std::string name;
        in.ReadString(name);
        PushNamed(L, vesk, kind, name);
        return true;
    }
    default:
        return false;
    }
}

size_t VeskState::Save(lua_State* L, Vesk& vesk, const std::vector<LuaConfig::RefFunction>& rules,
                       ByteStreamAdapter& out, bool isCompared)
{
    const LuaStackGuard guard(L);
    Saver saver(L, vesk, out, isCompared);
    const size_t lost = saver.Rules(rules);
    saver.Objects();
    return lost;
}

std::vector<LuaConfig::RefFunction> VeskState::Load(lua_State* L, Vesk& vesk, ByteStreamAdapter& in,
                                                    uint32_t version)
{
    const LuaStackGuard guard(L);
    Loader loader(L, vesk, in, version);
    std::vector<LuaConfig::RefFunction> rules = loader.Rules();
    loader.Objects();
    return rules;
}
