#include "simvis/VisualPhysics.h"

#include "kits/core/SystemConfig.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "physics/game/EffectPhysics.h"
#include "physics/game/GameWorld.h"
#include "physics/game/OrphanManager.h"
#include "physics/game/SystemSpecManager.h"
#include "physics/world/World.h"
#include "simvis/AnimatorVisual.h"
#include "viz/Manager.h"

namespace
{
using GamePhy::OrphanManager;

class SpecObserver final : private SystemConfig::Callback
{
public:
    SpecObserver() : mHandle(SystemConfig::RegisterCallback(this, {KeyOf("Physics")})) { OnChange(); }
    ~SpecObserver() override { SystemConfig::UnregisterCallback(mHandle); }

    bool IsStepping() const { return level != 0; }

    uint32_t level = NoPhysicsSpecLevel;
    bool isLocked = false;

private:
    void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override { OnChange(); }

    void OnChange()
    {
        const uint32_t setting = SystemConfig::GetSetting("Physics");
        const bool isFirst = level == NoPhysicsSpecLevel, isUnset = setting == SystemConfig::NoValue;
        const uint32_t wanted = isUnset ? 0 : std::min(setting, NoPhysicsSpecLevel - 1);
        if ((isUnset && !isFirst) || isLocked || wanted == level)
        {
            return;
        }
        isLocked = isFirst && wanted == 0;

        Phy::World& world = *GamePhy::GetWorld();
        const Phy::SystemSpecLimits& limits = world.GetGlobals().specs[wanted];
        GamePhy::SetMaxPhantoms(size_t(limits.numAllowedPhantoms));
        world.SetStepRate(limits.desiredStepFrequency);
        OrphanManager::GetGeneral().SetMaxOrphans(uint32_t(limits.numAllowedOrphans));
        OrphanManager::GetAlternate().SetMaxOrphans(uint32_t(limits.numAllowedOrphansAlt1));
        GamePhy::SystemSpecManager::Get().SetSystemSpec(wanted);
        level = wanted;
    }

    const int mHandle;
};

SpecObserver* specObserver = nullptr;

class VisualPhysicsUpdate final : public Viz::Observer
{
    void OnObjectAdded(Viz::Object&) override {}

    void OnObjectRemoved(Viz::Object& object) override
    {
        if (const auto* visual = dynamic_cast<AnimatorVisual*>(&object);
            visual && visual->GetPhysicsAnimator())
        {
            OrphanManager::GetAlternate().Remove(*visual);
            OrphanManager::GetGeneral().Remove(*visual);
        }
    }

    void Update(float seconds) override
    {
        if (specObserver->IsStepping())
        {
            GamePhy::StepWorld(seconds);
            OrphanManager::GetGeneral().Update(seconds);
            OrphanManager::GetAlternate().Update(seconds);
        }
        else
        {
            GamePhy::GetWorld()->FlushBatches(); // or the bodies of what has gone would pile up
        }
    }
};

VisualPhysicsUpdate* physicsUpdate = nullptr;

void EnableOrphans(bool isEnabled)
{
    OrphanManager::GetGeneral().SetEnabled(isEnabled);
    OrphanManager::GetAlternate().SetEnabled(isEnabled);
}
}

void VisualPhysics_Start()
{
    const int processors = int(Plat::GetLogicalProcessorCount());
    dbTimeStampedTracefAux("PHYSICS: detected processor(s) capable of handling %d threads.", processors);
    GamePhy::CreatePhysicsWorld(processors > 1 && !Plat::Options::Exist("nophysicsthreads"))
        .SetNumThreads(processors);
    specObserver = new SpecObserver;
    GamePhy::FXSystemToPhyIntegration::Create();
    if (!IsPhysicsOffBySpec())
    {
        GamePhy::FXSystemToPhyIntegration::Init();
    }
    EnableOrphans(false);
    physicsUpdate = new VisualPhysicsUpdate;
    Viz::Manager::Get()->AddObserver(physicsUpdate);
}

void VisualPhysics_LeaveViews()
{
    EnableOrphans(false);
    delete std::exchange(physicsUpdate, nullptr);
}

void VisualPhysics_Stop()
{
    GamePhy::FXSystemToPhyIntegration::Shutdown();
    delete std::exchange(specObserver, nullptr);
    GamePhy::DestroyPhysicsWorld();
}

uint32_t GetPhysicsSpecLevel()
{
    return specObserver ? specObserver->level : NoPhysicsSpecLevel;
}

bool IsPhysicsOffBySpec()
{
    return specObserver && specObserver->isLocked;
}

void ScalePhysicsStepRate(float factor)
{
    if (specObserver)
    {
        Phy::World& world = *GamePhy::GetWorld();
        world.SetStepRate(factor * world.GetGlobals().specs[specObserver->level].desiredStepFrequency);
    }
}

void SyncOrphans()
{
    EnableOrphans(true);
}

void TracePhysicsSpec()
{
    if (const Phy::World* world = GamePhy::GetWorld())
    {
        dbTimeStampedTracefAux("Current visual physics spec: [id: %u | orph: %u | orphAlt1: %u | fx: %u | "
                               "phantoms: %u | freq: %.2f]",
                               GetPhysicsSpecLevel(), OrphanManager::GetGeneral().GetMaxOrphans(),
                               OrphanManager::GetAlternate().GetMaxOrphans(),
                               unsigned(GamePhy::FXSystemToPhyIntegration::GetMaxMeshAnimators()),
                               unsigned(world->GetMaxPhantoms()), world->GetStepRate());
    }
}
