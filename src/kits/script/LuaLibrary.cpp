#include "kits/script/LuaBinding.h"

#include "kits/fault/Fault.h"
#include "kits/script/LuaState.h"

const char* const LuaConfig::STDLIB_STRING = LUA_STRLIBNAME;
const char* const LuaConfig::STDLIB_MATH = LUA_MATHLIBNAME;
const char* const LuaConfig::STDLIB_TABLE = LUA_TABLIBNAME;
const char* const LuaConfig::STDLIB_IO = LUA_IOLIBNAME;
const char* const LuaConfig::STDLIB_OS = LUA_OSLIBNAME;
const char* const LuaConfig::STDLIB_DEBUG = LUA_DBLIBNAME;

namespace
{
/// Libraries come before main and go after its end, so this is never destroyed.
struct Registry
{
    std::vector<std::pair<std::string, LuaLibrary*>> libraries;
    std::vector<std::pair<LuaLibrary*, LuaConfig*>> uses;
};

Registry& GetRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

LuaLibrary* FindLibrary(std::string_view name)
{
    auto& libraries = GetRegistry().libraries;
    auto found = std::find_if(libraries.rbegin(), libraries.rend(),
                              [&](const auto& entry) { return entry.first == name; });
    return found == libraries.rend() ? nullptr : found->second;
}

lua_CFunction FindStandardLibrary(std::string_view name)
{
    static constexpr std::pair<std::string_view, lua_CFunction> table[] = {
        {LUA_STRLIBNAME, luaopen_string}, {LUA_MATHLIBNAME, luaopen_math}, {LUA_TABLIBNAME, luaopen_table},
        {LUA_IOLIBNAME, luaopen_io},      {LUA_OSLIBNAME, luaopen_os},     {LUA_DBLIBNAME, luaopen_debug}};
    for (const auto& [known, open] : table)
    {
        if (known == name)
        {
            return open;
        }
    }
    return nullptr;
}

auto FindRegistered(LuaConfig::Data& data, std::string_view name)
{
    return std::find_if(data.libraries.begin(), data.libraries.end(),
                        [&](const auto& entry) { return entry.first == name; });
}
}

bool LuaConfig::RegisterLibrary(std::string_view name)
{
    if (FindRegistered(*mData, name) != mData->libraries.end())
    {
        return true;
    }
    LuaLibrary* library = FindLibrary(name);
    lua_CFunction open = library ? nullptr : FindStandardLibrary(name);
    if (!library && !open)
    {
        dbTimeStampedTracefAux("SCRIPT -- unknown library '%s' for state '%s'", name, mData->name);
        return false;
    }

    mData->libraries.emplace_back(name, library);
    if (library)
    {
        GetRegistry().uses.emplace_back(library, this);
        const bool outer = std::exchange(mData->isRegistering, true);
        library->RegisterFunctions(*this);
        mData->isRegistering = outer;
        return true;
    }
    lua_State* L = mData->GetStack();
    lua_pushcfunction(L, open);
    lua_pushlstring(L, name.data(), name.size());
    mData->Call(L, 1, 0);
    mData->ownGlobals.emplace(name);
    return true;
}

bool LuaConfig::DeRegisterLibrary(std::string_view name)
{
    auto found = FindRegistered(*mData, name);
    if (found == mData->libraries.end())
    {
        return false;
    }
    auto [known, library] = *found;
    mData->libraries.erase(found);
    if (library)
    {
        std::erase(GetRegistry().uses, std::pair(library, this));
        library->UnregisterFunctions(*this);
        return true;
    }
    lua_State* L = mData->GetStack();
    lua_pushnil(L);
    mData->SetGlobalFromStack(L, known.c_str());
    return true;
}

LuaLibrary::~LuaLibrary() = default;

void LuaLibrary::StoreLuaBindingObj(LuaConfig& state, const LuaBinding::Obj& object)
{
    if (!object.Get())
    {
        return;
    }
    auto of =
        std::find_if(mBound.begin(), mBound.end(), [&](const auto& entry) { return entry.first == &state; });
    if (of == mBound.end())
    {
        of = mBound.insert(of, {&state, {}});
    }
    std::string_view name = object.Get()->FunctionName();
    std::erase_if(of->second, [&](const auto& old) { return old.Get()->FunctionName() == name; });
    of->second.push_back(object);
}

void LuaLibrary::ClearLuaBindingObj(LuaConfig& state)
{
    std::erase_if(mBound, [&](const auto& entry) { return entry.first == &state; });
}

namespace LuaLibMan
{
void AddLibrary(std::string_view name, LuaLibrary* library)
{
    GetRegistry().libraries.emplace_back(name, library);
}

void RemLibrary(std::string_view name, LuaLibrary* library)
{
    Registry& registry = GetRegistry();
    for (const auto& [used, state] : std::vector(registry.uses))
    {
        if (used == library)
        {
            state->DeRegisterLibrary(name);
        }
    }
    std::erase_if(registry.libraries,
                  [&](const auto& entry) { return entry.first == name && entry.second == library; });
}
}

namespace GlobalLua
{
namespace
{
std::unique_ptr<LuaConfig>& GetOwner()
{
    static std::unique_ptr<LuaConfig>& state = *new std::unique_ptr<LuaConfig>;
    return state;
}
}

void Initialize()
{
    if (GetOwner())
    {
        return;
    }
    GetOwner() = std::make_unique<LuaConfig>("GlobalLua");
    for (const char* library : {LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_TABLE})
    {
        GetOwner()->RegisterLibrary(library);
    }
}

LuaConfig* GetState()
{
    return GetOwner().get();
}

void Shutdown()
{
    GetOwner().reset();
}
}
