#include "physics/game/DcaContext.h"

#include "physics/game/Animator.h"
#include "physics/world/World.h"

namespace GamePhy
{
const char* DcaContext::GetBlueprintName() const
{
    return animator ? animator->GetBodies().GetBlueprintName() : "<unknown>";
}

bool DcaContext::IsWorldStepping() const
{
    return world && world->IsStepping();
}
}
