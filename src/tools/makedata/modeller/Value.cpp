#include "tools/makedata/modeller/Value.h"

#include <lua.hpp>

#include "kits/calc/Vector.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaSandbox.h"
#include "kits/vault/FilePath.h"

namespace Modeller
{
struct Value::Entries
{
    std::vector<Value> list;
    std::map<std::string, Value> fields;
};

class Value::Copier
{
public:
    explicit Copier(lua_State* L) : L(L) {}

    /// The value on top of the stack.
    Value Copy(const std::string& place)
    {
        Value value;
        value.mPlace = place;
        switch (lua_type(L, -1))
        {
        case LUA_TBOOLEAN:
            value.mKind = Boolean;
            value.mNumber = lua_toboolean(L, -1);
            break;
        case LUA_TNUMBER:
            value.mKind = Number;
            value.mNumber = lua_tonumber(L, -1);
            break;
        case LUA_TSTRING:
            value.mKind = Text;
            value.mText = lua_tostring(L, -1);
            break;
        case LUA_TTABLE:
            value.mKind = Table;
            value.mTable = CopyTable(value);
            break;
        }
        return value;
    }

private:
    std::shared_ptr<Entries> CopyTable(const Value& table)
    {
        const auto [known, isNew] = mTables.try_emplace(lua_topointer(L, -1));
        if (!isNew)
        {
            if (!known->second)
            {
                table.Refuse("holds itself");
            }
            return known->second;
        }
        if (!lua_checkstack(L, 4))
        {
            table.Refuse("lies too deep");
        }
        auto entries = std::make_shared<Entries>();
        for (int i = 1, count = int(lua_objlen(L, -1)); i <= count; ++i)
        {
            lua_rawgeti(L, -1, i);
            entries->list.push_back(Copy(table.mPlace + "[" + std::to_string(i) + "]"));
            lua_pop(L, 1);
        }
        for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1))
        {
            if (lua_type(L, -2) == LUA_TSTRING)
            {
                const std::string name = lua_tostring(L, -2);
                entries->fields[name] = Copy(table.mPlace + "." + name);
            }
        }
        return known->second = entries;
    }

    lua_State* L;
    std::map<const void*, std::shared_ptr<Entries>> mTables; // null while the table is being copied
};

Value Value::FromLua(lua_State* L, int index, const std::string& place)
{
    const LuaStackGuard guard(L);
    lua_pushvalue(L, index);
    return Copier(L).Copy(place);
}

Value Value::operator[](const std::string& name) const
{
    const auto found = GetFields().find(name);
    if (found != GetFields().end())
    {
        return found->second;
    }
    Value missing;
    missing.mPlace = mPlace + "." + name;
    return missing;
}

Value Value::At(size_t index) const
{
    if (index < GetList().size())
    {
        return GetList()[index];
    }
    Value missing;
    missing.mPlace = mPlace + "[" + std::to_string(index + 1) + "]";
    return missing;
}

const std::vector<Value>& Value::GetList() const
{
    static const std::vector<Value> none;
    if (!IsNil() && !IsTable())
    {
        Refuse("must be a list");
    }
    return mTable ? mTable->list : none;
}

const std::map<std::string, Value>& Value::GetFields() const
{
    static const std::map<std::string, Value> none;
    if (!IsNil() && !IsTable())
    {
        Refuse("must be a table");
    }
    return mTable ? mTable->fields : none;
}

float Value::GetNumber() const
{
    if (!IsNumber() || !std::isfinite(float(mNumber)))
    {
        Refuse("must be a number");
    }
    return float(mNumber);
}

int Value::GetCount(int absent, int least) const
{
    constexpr int most = 4096;
    const float count = GetNumber(float(absent));
    if (count < float(least) || count > most)
    {
        Refuse("must lie between " + std::to_string(least) + " and " + std::to_string(most));
    }
    return int(count);
}

const std::string& Value::GetText() const
{
    if (!IsText())
    {
        Refuse("must be a text");
    }
    return mText;
}

Math::Vector2f Value::GetVector2() const
{
    return IsNumber() ? Math::Vector2f{GetNumber(), GetNumber()}
                      : Math::Vector2f{At(0).GetNumber(), At(1).GetNumber()};
}

Math::Vector3f Value::GetVector() const
{
    return IsNumber() ? Math::Vector3f{GetNumber(), GetNumber(), GetNumber()}
                      : Math::Vector3f{At(0).GetNumber(), At(1).GetNumber(), At(2).GetNumber()};
}

Math::Vector3f Value::GetColour() const
{
    if (!IsNumber() || !(mNumber >= 0 && mNumber <= 0xFFFFFF))
    {
        Refuse("must be a colour, 0xRRGGBB");
    }
    const uint32_t rgb = uint32_t(mNumber);
    return Math::Vector3f{float(rgb >> 16), float(rgb >> 8 & 255), float(rgb & 255)} / 255;
}

Math::Matrix43f Value::GetPlacement() const
{
    const Value& self = *this;
    if (self["turn"].IsNumber() && self["turn"].GetNumber() != 0)
    {
        self["turn"].Refuse("must be three angles: nose down, to the right, right side up");
    }
    return Matrix43::Make(Matrix3::FromScale(self["scale"].GetVector({1, 1, 1})) *
                              MakeTurn(self["turn"].GetVector({0, 0, 0})),
                          self["at"].GetVector({0, 0, 0}));
}

void Value::Refuse(const std::string& reason) const
{
    throw std::runtime_error(mPlace + " " + reason);
}

Math::Matrix3f MakeTurn(const Math::Vector3f& degrees)
{
    const Math::Vector3f angles = degrees * (Math::Pi / 180);
    return Matrix3::RotationZ(angles.z) * Matrix3::RotationX(angles.x) * Matrix3::RotationY(angles.y);
}

namespace
{
/// Leaves the compiled file on the stack, or else what is wrong with it.
bool CompileRecipe(lua_State* L, const char* folder, const char* name)
{
    const std::string file = std::string(name) + ".lua";
    const std::unique_ptr<ByteStream> stream =
        FilePath::OpenStream(file.find(':') != file.npos ? file : folder + ("\\" + file), StreamRead);
    std::string text(stream ? size_t(stream->GetLength()) : 0, ' ');
    if (!stream || stream->Read(text.data(), text.size()) != text.size() ||
        text.starts_with(LUA_SIGNATURE[0]))
    {
        lua_pushfstring(L, "there is no recipe %s", file.c_str());
        return false;
    }
    return luaL_loadbuffer(L, text.data(), text.size(), ("@" + file).c_str()) == 0;
}

/// Recipes consist of helpers of other files: an error in one of these also names the recipe's own line.
/// Upvalue: the recipe's file.
int AddRecipeLine(lua_State* L)
{
    const std::string file = lua_tostring(L, lua_upvalueindex(1));
    if (!lua_isstring(L, 1) || std::string_view(lua_tostring(L, 1)).starts_with(file + ":"))
    {
        return 1;
    }
    lua_Debug caller;
    for (int level = 1; lua_getstack(L, level, &caller) == 1; ++level)
    {
        if (lua_getinfo(L, "Sl", &caller) && caller.source == "@" + file)
        {
            lua_pushfstring(L, "%s:%d: %s", file.c_str(), caller.currentline, lua_tostring(L, 1));
            return 1;
        }
    }
    return 1;
}

/// Upvalues: the folder, and the set of files that have run.
int IncludeRecipe(lua_State* L)
{
    const char* name = luaL_checkstring(L, 1);
    lua_getfield(L, lua_upvalueindex(2), name);
    if (lua_toboolean(L, -1))
    {
        return 0;
    }
    lua_pushboolean(L, true);
    lua_setfield(L, lua_upvalueindex(2), name);
    if (!CompileRecipe(L, lua_tostring(L, lua_upvalueindex(1)), name))
    {
        return lua_error(L);
    }
    lua_call(L, 0, 0);
    return 0;
}
}

Value LoadRecipe(const std::string& folder, const std::string& name)
{
    LuaConfig config(name);
    for (const char* library : {LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_TABLE})
    {
        config.RegisterLibrary(library);
    }
    lua_State* L = config.GetLuaState();
    lua_pushstring(L, folder.c_str());
    lua_newtable(L);
    lua_pushcclosure(L, IncludeRecipe, 2);
    lua_setglobal(L, "include");
    lua_pushstring(L, (name + ".lua").c_str());
    lua_pushcclosure(L, AddRecipeLine, 1);
    const int handler = lua_gettop(L);
    LuaConfine(config, std::chrono::seconds(10)); // it ends whatever the text says
    const LuaAllowance allowance(L);
    if (!CompileRecipe(L, folder.c_str(), name.c_str()) || lua_pcall(L, 0, 1, handler) != 0)
    {
        throw std::runtime_error(lua_isstring(L, -1) ? lua_tostring(L, -1) : name + ".lua has failed");
    }
    const Value recipe = Value::FromLua(L, -1, name);
    if (!recipe.IsTable())
    {
        recipe.Refuse("must return a table");
    }
    return recipe;
}
}
