#include "kits/script/LuaBinding.h"

#include "kits/script/LuaState.h"

namespace LuaBinding
{
namespace
{
constexpr size_t MaxErrorText = 1024; // bytes, with the ending zero
constexpr double Epsilon = 2.220446049250313e-16;

bool PopWhole(lua_State* L, int index, double lowest, double highest, double& out)
{
    if (!lua_isnumber(L, index))
    {
        return false;
    }
    double value = lua_tonumber(L, index);
    out = std::trunc(value);
    return out >= lowest && out <= highest && std::fabs(value - out) <= Epsilon;
}

int CallObject(lua_State* L)
{
    CountBoundCall(L);
    auto** self = static_cast<ObjInternalBase**>(lua_touserdata(L, lua_upvalueindex(1)));
    return RunForLua(
        L,
        [](lua_State* L, void* object) {
            if (!object)
            {
                RaiseError("this function is no longer there");
            }
            return static_cast<ObjInternalBase*>(object)->Call(L);
        },
        *self);
}

int CallStatic(lua_State* L)
{
    return RunForLua(
        L, [](lua_State* L, void* function) { return reinterpret_cast<lua_CFunction>(function)(L); },
        lua_touserdata(L, lua_upvalueindex(1)));
}

/// Pops a function and makes it a global.
void EnterFunction(LuaConfig::Data& data, lua_State* L, const char* name)
{
    data.SetGlobalFromStack(L, name);
    if (data.isRegistering)
    {
        data.ownGlobals.emplace(name);
    }
    if (LuaConfig::TextHook hook = data.onRegister)
    {
        hook(name);
    }
}

/// Removes the global if it is the function with this upvalue.
void RemoveFunction(LuaConfig::Data& data, const char* name, const void* upvalue)
{
    lua_State* L = data.GetStack();
    LuaStackGuard guard(L);
    lua_checkstack(L, 4);
    lua_pushstring(L, name);
    lua_rawget(L, LUA_GLOBALSINDEX);
    if (!lua_iscfunction(L, -1) || !lua_getupvalue(L, -1, 1) || lua_touserdata(L, -1) != upvalue)
    {
        return;
    }
    lua_pushnil(L);
    data.SetGlobalFromStack(L, name);
    if (LuaConfig::TextHook hook = data.onClear)
    {
        hook(name);
    }
}
}

void VRaiseError(std::string_view format, Fault::Args args)
{
    char text[MaxErrorText];
    Fault::VFormatTo(text, sizeof text, format, args);
    throw Exception(text);
}

lua_State* GetContext()
{
    return LuaCallMark::context;
}

ObjInternalBase::ObjInternalBase(LuaConfig* state, const char* functionName)
    : mName(functionName), mState(state->GetData().alive)
{
    // The function may be copied inside Lua and called after this object is gone, so it finds the object
    // through memory that belongs to Lua.
    lua_State* L = state->GetData().GetStack();
    lua_checkstack(L, 4);
    mSelf = static_cast<ObjInternalBase**>(lua_newuserdata(L, sizeof(ObjInternalBase*)));
    *mSelf = this;
    lua_pushvalue(L, -1);
    mSelfReference = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_pushcclosure(L, CallObject, 1);
    EnterFunction(state->GetData(), L, functionName);
}

ObjInternalBase::~ObjInternalBase()
{
    auto state = mState.lock();
    if (!state)
    {
        return;
    }
    LuaConfig::Data& data = state->config->GetData();
    RemoveFunction(data, mName.c_str(), mSelf);
    *mSelf = nullptr;
    luaL_unref(data.L, LUA_REGISTRYINDEX, mSelfReference);
}

bool ParmTraits<int>::Pop(int& out, lua_State* L, int index)
{
    double value;
    if (!PopWhole(L, index, std::numeric_limits<int>::min(), std::numeric_limits<int>::max(), value))
    {
        return false;
    }
    out = int(value);
    return true;
}

bool ParmTraits<unsigned>::Pop(unsigned& out, lua_State* L, int index)
{
    double value;
    if (!PopWhole(L, index, 0, std::numeric_limits<uint32_t>::max(), value))
    {
        return false;
    }
    out = unsigned(value);
    return true;
}

bool ParmTraits<unsigned long>::Pop(unsigned long& out, lua_State* L, int index)
{
    unsigned value;
    if (!ParmTraits<unsigned>::Pop(value, L, index))
    {
        return false;
    }
    out = value;
    return true;
}

bool ParmTraits<float>::Pop(float& out, lua_State* L, int index)
{
    if (!lua_isnumber(L, index))
    {
        return false;
    }
    out = float(lua_tonumber(L, index));
    return true;
}

bool ParmTraits<bool>::Pop(bool& out, lua_State* L, int index)
{
    if (lua_isboolean(L, index))
    {
        out = lua_toboolean(L, index) != 0;
    }
    else if (lua_type(L, index) == LUA_TNUMBER)
    {
        out = lua_tonumber(L, index) != 0;
    }
    else
    {
        return false;
    }
    return true;
}

bool ParmTraits<const char*>::Pop(const char*& out, lua_State* L, int index)
{
    if (!lua_isstring(L, index))
    {
        return false;
    }
    out = lua_tostring(L, index);
    return true;
}

bool ParmTraits<LuaConfig::RefFunction>::Pop(LuaConfig::RefFunction& out, lua_State* L, int index)
{
    out = LuaConfig::CreateRefFunction(L, index);
    return !out.IsNil();
}

void ParmTraits<int>::Push(int value, lua_State* L)
{
    lua_pushnumber(L, value);
}
void ParmTraits<unsigned>::Push(unsigned value, lua_State* L)
{
    lua_pushnumber(L, value);
}
void ParmTraits<unsigned long>::Push(unsigned long value, lua_State* L)
{
    lua_pushnumber(L, double(value));
}
void ParmTraits<float>::Push(float value, lua_State* L)
{
    lua_pushnumber(L, value);
}
void ParmTraits<bool>::Push(bool value, lua_State* L)
{
    lua_pushboolean(L, value);
}
void ParmTraits<const char*>::Push(const char* value, lua_State* L)
{
    lua_pushstring(L, value);
}
void ParmTraits<LuaConfig::RefFunction>::Push(const LuaConfig::RefFunction& value, lua_State* L)
{
    luax_getref(L, value);
}

bool IsMissing(lua_State* L, int index)
{
    return lua_isnoneornil(L, index);
}

int GetStackHeight(lua_State* L)
{
    return lua_gettop(L);
}

void CheckStackHeight(lua_State* L, int expected)
{
    if (lua_gettop(L) != expected)
    {
        RaiseError("Invalid Stack");
    }
}

void RaiseInvalidParameter(lua_State* L, int index, const char* expected, const char* functionName)
{
    RaiseError("Invalid parameter %d (type expected=%s, received=%s) in function %s", index, expected,
               lua_typename(L, lua_type(L, index)), functionName);
}

void StaticBind(LuaConfig& state, const StaticBound* functions, size_t count)
{
    lua_State* L = state.GetData().GetStack();
    lua_checkstack(L, 4);
    for (const StaticBound& bound : std::span(functions, count))
    {
        lua_pushlightuserdata(L, reinterpret_cast<void*>(bound.function));
        lua_pushcclosure(L, CallStatic, 1);
        EnterFunction(state.GetData(), L, bound.name);
    }
}

void StaticClear(LuaConfig& state, const StaticBound* functions, size_t count)
{
    for (const StaticBound& bound : std::span(functions, count))
    {
        RemoveFunction(state.GetData(), bound.name, reinterpret_cast<void*>(bound.function));
    }
}
}
