#include "simvis/VisualServices.h"

#include "dca/Data.h"
#include "kits/calc/Geometry.h"
#include "physics/game/GameWorld.h"
#include "physics/game/OrphanManager.h"
#include "simvis/AnimatorVisual.h"
#include "viz/Manager.h"

namespace
{
class VisualOnlyFilter final : public Viz::IntersectionFilter
{
public:
    explicit VisualOnlyFilter(const MathPrim::Spheref& sphere) : mSphere(sphere) {}

    bool Test(Viz::Object& object) override
    {
        const auto* visual = dynamic_cast<AnimatorVisual*>(&object);
        return visual && !visual->IsPhysicsOrphan() && !object.GetAnimator() &&
               MathPrim::IntersectSphereBox(mSphere, object.box);
    }

private:
    MathPrim::Spheref mSphere;
};

void DamageVisuals(const MathPrim::Spheref& sphere, dca::Key event, int mode)
{
    static const dca::Key health = dca::GetKey("Health");
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager || (mode != VisualDamageManager::Always && mode != VisualDamageManager::WhileHealthy))
    {
        return;
    }
    VisualOnlyFilter filter(sphere);
    std::vector<Viz::Object*> found;
    manager->Intersect(sphere, &filter, found);
    for (Viz::Object* object : found)
    {
        auto& visual = static_cast<AnimatorVisual&>(*object);
        dca::Data& data = visual.GetData();
        if (mode == VisualDamageManager::WhileHealthy)
        {
            if (data.GetVariable(health) <= 1e-6f)
            {
                continue;
            }
            data.SetVariable(health, 0, &visual.GetContext());
        }
        data.SetEvent(event, &visual.GetContext());
        visual.UpdateActionReasons();
    }
}
}

void VisualDamageManager::ApplyDamageEvent(const Math::Vector3f& place, float radius, const char* event)
{
    DamageVisuals({place, radius}, dca::GetKey(event ? event : ""), Always);
}

void VisualDamageManager::ApplyDamage(const Math::Vector3f& place, float radius, int mode)
{
    DamageVisuals({place, radius}, dca::GetKey("Death"), mode);
}

bool VisualPhysicsInterfaceImp::IsEnabled()
{
    using GamePhy::OrphanManager;
    return GamePhy::GetWorld() &&
           (OrphanManager::GetGeneral().IsEnabled() || OrphanManager::GetAlternate().IsEnabled());
}

void VisualPhysicsInterfaceImp::SetOrphansEnabled(bool isEnabled)
{
    if (GamePhy::GetWorld())
    {
        GamePhy::OrphanManager::GetGeneral().SetEnabled(isEnabled);
        GamePhy::OrphanManager::GetAlternate().SetEnabled(isEnabled);
    }
}

void VisualPhysicsInterfaceImp::ApplyImpulse(const Math::Vector3f& place, float radius, float strength,
                                             float falloff)
{
    GamePhy::ApplySphereImpulse(place, radius, strength, falloff);
}
