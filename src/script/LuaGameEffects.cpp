#include "script/LuaGameEngine.h"

#include "fx/FXManager.h"
#include "kits/script/LuaState.h"

namespace
{
/// An argument that has a value only when the script passed a boolean.
struct StrictSwitch
{
    std::optional<bool> value;
};
}

template<> struct LuaBinding::ParmTraits<StrictSwitch>
{
    static bool Pop(StrictSwitch& out, lua_State* L, int index)
    {
        if (lua_isboolean(L, index))
        {
            out.value = lua_toboolean(L, index) != 0;
        }
        return true;
    }
    static const char* GetTypeName() { return "any"; }
};

void LuaGameEngine::BindEffects(LuaConfig& state)
{
    BindTool(state, "fx_dump", IfThere(FXManager::Instance, [](FXManager& effects) { effects.DumpLog(); }));
    Bind(state, "fx_logenable", IfThere(FXManager::Instance, [](FXManager& effects, StrictSwitch on) {
             effects.EnableLog(on.value.value_or(true));
         }));
    Bind(state, "fx_usedebugshader", IfThere(FXManager::Instance, [](FXManager& effects, StrictSwitch on) {
             effects.SetDebugShader(on.value.value_or(false));
         }));
    Bind(state, "fx_toggle", IfThere(FXManager::Instance, [](FXManager& effects) {
             if (effects.IsSpawningEnabled())
             {
                 effects.GetObjectManager().DestroyAll();
             }
             effects.SetSpawningEnabled(!effects.IsSpawningEnabled());
         }));
    BindTool(state, "fx_refresh", IfThere(FXManager::Instance, [](FXManager& effects) {
                 effects.Reset();
                 effects.TypeGetPrepared("badfx");
             }));
    BindTool(state, "fx_dumpTextures",
             IfThere(FXManager::Instance, [](FXManager& effects) { effects.DumpTextures(); }));
}
