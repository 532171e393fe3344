#include "mods/halvorn/PropDamage.h"

#include <algorithm>

#include "kits/pack/HostInterfaces.h"
#include "kits/world/World.h"

namespace Halvorn
{
void PropDamage::Start(const World& world, VisualDamageInterface* props)
{
    Stop();
    SimTerrain* terrain = world.GetTerrain();
    mGround = terrain && props ? terrain->GetDeformationInterface() : nullptr;
    if (mGround)
    {
        mTerrain = terrain;
        mProps = props;
        mGround->AddObserver(this);
    }
}

void PropDamage::Stop()
{
    if (mGround)
    {
        mGround->RemoveObserver(this);
        mGround = nullptr;
    }
}

void PropDamage::OnDeform(const Math::Vector2f& centre, const Math::Vector2f& size, float, const float[4])
{
    constexpr int whileHealthy = 1; // a prop dies once
    const float radius = std::max(size.x, size.y) / 2;
    mProps->ApplyDamage({centre.x, mTerrain->GetHeight(centre.x, centre.y), centre.y}, radius, whileHealthy);
}
}
