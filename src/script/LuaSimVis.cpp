#include "script/LuaSimVis.h"

#include <map>

#include "fx/FXVizObject.h"
#include "kits/core/LogFile.h"
#include "kits/world/vesk/LuaTraits.h"
#include "physics/game/GameWorld.h"
#include "physics/world/World.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/MaterialManager.h"
#include "simvis/VisualPhysics.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "simvis/dispatch/TerrainAnimatorImp.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "viz/Manager.h"

namespace
{
int SavePhysicsSnapshot(const char* fileName)
{
    if (Phy::World* world = GamePhy::GetWorld())
    {
        world->SaveSnapshot(fileName);
    }
    return 0;
}

void SetPhysicsThreads(int count)
{
    if (Phy::World* world = GamePhy::GetWorld(); world && count >= 0)
    {
        world->SetNumThreads(count);
    }
}

int SetAnimatorLog(Entity* entity, bool isOn)
{
    if (!entity)
    {
        return 1;
    }
    if (auto* visual = dynamic_cast<AnimatorVisual*>(AnimatorImp::GetVisual(entity->GetAnimator())))
    {
        visual->logsData = isOn;
    }
    return 0;
}

void ToggleTerrainActions()
{
    if (TerrainAnimatorImp* animator = TerrainAnimatorImp::Get())
    {
        animator->showActions = !animator->showActions;
    }
}

void DumpMaterials()
{
    if (const MaterialManager* materials = MaterialManager::Get())
    {
        materials->Dump();
    }
}

/// Writes the visual objects of that class to a file.
template<class Kind> void DumpObjects(const char* fileName)
{
    const Viz::Manager* manager = Viz::Manager::Get();
    std::map<std::string, int> counts;
    for (const Viz::Object* object : manager ? manager->GetObjects() : std::vector<Viz::Object*>())
    {
        if (const char* name = object->GetName(); name && *name && dynamic_cast<const Kind*>(object))
        {
            ++counts[name];
        }
    }
    LogFile file;
    file.Create(fileName, "csv", true, false);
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
    bind("set_animator_log_data", SetAnimatorLog);
    bind("terrain_animator_debug", ToggleTerrainActions);
    bind("dump_materials", DumpMaterials);
    bind("phy_contact_debug", [] { return 0; });
    bind("phy_animator_trace", [] { return 0; });

    bind("phy_visual_world_snapshot", SavePhysicsSnapshot);
    bind("phy_visual_get_system_spec", [] {
        TracePhysicsSpec();
        return 0;
    });
    bind("phy_set_num_threads", SetPhysicsThreads);

    bind("viz_toggle_cullsphere", [] { Manager::cullSphere = !Manager::cullSphere; });
    bind("viz_enable_cullsphereobject", [](bool isOn) { Manager::drawCullSpheres = isOn; });
    bind("viz_toggle_objectslod", [] { Manager::objectLod = !Manager::objectLod; });
    bind("viz_enable_cullspherefx", [](bool isOn) { FXVizObject::drawsBounds = isOn; });
    bind("viz_dumpobjectlist", [] { DumpObjects<Viz::Object>("VizObjects"); });
    bind("viz_dumpfxobjectlist", [] { DumpObjects<FXVizObject>("fxvizobjects"); });
    bind("vehicle_debug", [] { VehiclePhysics::debugAll = !VehiclePhysics::debugAll; });
    return true;
}
