#include "kits/draw/Device.h"
#include "kits/fault/Format.h"
#include "kits/script/LuaBinding.h"

namespace
{
std::vector<LuaBinding::Obj>& GetFunctions()
{
    static std::vector<LuaBinding::Obj> functions;
    return functions;
}

void ReloadShaders()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->ReloadShaders();
    }
}

void PrintStats()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    sp::FrameStats stats;
    device->GetFrameStats(stats);
    luax_print(LuaBinding::GetContext(), "%s", device->GetCrashInfo());
    luax_print(LuaBinding::GetContext(),
               "%d triangles, %d vertices, %d draws, %d texture changes, %d KB of textures", stats.triangles,
               stats.vertices, stats.calls, stats.textureChanges,
               device->Query(sp::QueryTextureMemory) / 1024);
}
}

void LuaDrawKit::Initialize(LuaConfig& state)
{
    GetFunctions() = {LuaBinding::MakeObj(state, "shaderreload", ReloadShaders),
                      LuaBinding::MakeObj(state, "devicestats", PrintStats)};
}

void LuaDrawKit::Shutdown()
{
    GetFunctions().clear();
}
