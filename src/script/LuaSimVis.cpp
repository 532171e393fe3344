#include "script/LuaSimVis.h"

#include <map>

#include "fx/FXVizObject.h"
#include "kits/core/LogFile.h"
#include "kits/world/vesk/LuaTraits.h"
#include "physics/game/GameWorld.h"
#include "physics/world/World.h"
#include "renderanim/ViewSwitches.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/MaterialManager.h"
#include "simvis/VisualPhysics.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "simvis/dispatch/TerrainAnimatorImp.h"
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
    BindLocalAction(state, "viewmultithread_enable", 0, [] {
        ViewSwitches::Flip<&ViewSwitches::parallelUpdate>();
        return 0;
    });
    BindLocalAction(state, "set_animator_log_data", 0, SetAnimatorLog);
    Bind(state, "terrain_animator_debug", ToggleTerrainActions);
    Bind(state, "dump_materials", DumpMaterials);
    BindLocalAction(state, "phy_contact_debug", 0, [] { return 0; });
    BindLocalAction(state, "phy_animator_trace", 0, [] { return 0; });

    BindLocalAction(state, "phy_visual_world_snapshot", 0, SavePhysicsSnapshot);
    BindLocalAction(state, "phy_visual_get_system_spec", 0, [] {
        TracePhysicsSpec();
        return 0;
    });
    Bind(state, "phy_set_num_threads", SetPhysicsThreads);

    Bind(state, "viz_toggle_cullsphere", &ViewSwitches::Flip<&ViewSwitches::cullSpheres>);
    Bind(state, "viz_enable_cullsphereobject", [](bool isOn) { ViewSwitches::Get().animatorSpheres = isOn; });
    Bind(state, "viz_toggle_objectslod", &ViewSwitches::Flip<&ViewSwitches::objectLod>);
    Bind(state, "viz_enable_cullspherefx", [](bool isOn) { ViewSwitches::Get().effectBounds = isOn; });
    Bind(state, "viz_dumpobjectlist", [] { DumpObjects<Viz::Object>("VizObjects"); });
    Bind(state, "viz_dumpfxobjectlist", [] { DumpObjects<FXVizObject>("fxvizobjects"); });
    Bind(state, "vehicle_debug", &ViewSwitches::Flip<&ViewSwitches::vehicleSprings>);
    return true;
}
