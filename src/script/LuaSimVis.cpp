#include "script/LuaSimVis.h"

#include <map>

#include "kits/core/LogFile.h"
#include "viz/Manager.h"

namespace
{
void DumpObjects()
{
    const Viz::Manager* manager = Viz::Manager::Get();
    std::map<std::string, int> counts;
    for (const Viz::Object* object : manager ? manager->GetObjects() : std::vector<Viz::Object*>())
    {
        if (const char* name = object->GetName(); name && *name)
        {
            ++counts[name];
        }
    }
    LogFile file;
    file.Create("VizObjects", "csv", true, false);
    for (const auto& [name, count] : counts)
    {
        file.Write("%s, %d", name, count);
    }
}
}

bool LuaSimVis::RegisterFunctions(LuaConfig& state)
{
    using Viz::Manager;
    const auto bind = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    bind("viewmultithread_enable", [] {
        Manager::multithreadedUpdate = !Manager::multithreadedUpdate;
        return 0;
    });
    bind("viz_toggle_objectslod", [] { Manager::objectLod = !Manager::objectLod; });
    bind("viz_dumpobjectlist", DumpObjects);
    return true;
}
