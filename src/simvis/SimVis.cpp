#include "simvis/SimVis.h"

#include "kits/host/Options.h"
#include "renderanim/scars/ScarManager.h"
#include "simvis/AnimatorVisualFactory.h"
#include "simvis/MaterialManager.h"
#include "simvis/TerrainVisual.h"
#include "simvis/VisualCommands.h"
#include "simvis/VisualPhysics.h"
#include "simvis/VisualServices.h"
#include "simvis/blueprint/AnimatorBlueprintIO.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"
#include "simvis/dispatch/SimVisListener.h"
#include "viz/Manager.h"

namespace
{
dca::CommandGroup commandsOfMatch;

void RegisterVisualCommands()
{
    if (!dca::CommandBPDatabase::Instance())
    {
        return;
    }
    AddAnimatorCommands(commandsOfMatch);
    AddVehicleCommands(commandsOfMatch);
    dca::CommandGroup lasting; // never taken out; the next set-up replaces them
    AddRevealingCommands(lasting);
    AddAreaScarCommand(commandsOfMatch);
}
}

bool SimVis_Setup(bool precache)
{
    if (MaterialManager::Get() || Viz::Manager::Get() || AnimatorFactoryImp::Get() || AnimatorDispatch::Get())
    {
        return false;
    }
    MaterialManager::Create();
    Viz::Manager::Create();
    if (!Plat::Options::Exist("nophysics"))
    {
        VisualPhysics_Start();
    }
    AnimatorFactoryImp::Create();
    AnimatorDispatch::Create();
    AnimatorDispatch::Get()->AddListener("SimVis", std::make_unique<SimVisListener>());
    Viz::Manager::Get()->RegisterFactory(new AnimatorVisualFactory, AnimatorVisualFactory::Folder);
    TerrainVisualFactory::RegisterTerrainVisualFactories(Viz::Manager::Get());
    RegisterVisualCommands();
    if (ra::ObjectScar::Manager* scars = ra::ObjectScar::Manager::Instance(); scars && precache)
    {
        scars->Precache();
    }
    return true;
}

void SimVis_Shutdown()
{
    commandsOfMatch.Unregister();
    VisualPhysics_LeaveViews();
    AnimatorDispatch::Destroy();
    Viz::Manager::Destroy();
    TerrainVisualFactory::SetSimTerrain(nullptr);
    AnimatorFactoryImp::Destroy();
    VisualPhysics_Stop();
    MaterialManager::Destroy();
    SimVisAttributes::ForgetFolderDefaults(); // the next match may be one of another mod
}

VisualPhysicsInterface& GetVisualPhysicsInterface()
{
    static VisualPhysicsInterfaceImp physics;
    return physics;
}

VisualDamageInterface& GetVisualDamageInterface()
{
    static VisualDamageManager damage;
    return damage;
}
