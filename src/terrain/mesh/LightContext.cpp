#include "terrain/mesh/LightContext.h"

#include "kits/calc/Geometry.h"

namespace Dirt
{
void LightContext::Use(LightManager& lights, LightManager::RequirementsHandle requirements,
                       const MathPrim::BoundingBox& box)
{
    if (!mObject)
    {
        mObject = lights.AddLitObject(requirements, MathPrim::SphereFromBox(box.min, box.max));
    }
    lights.UpdateLitObject(Math::Identity43, false, mObject);
    lights.SetCurrentLitObject(mObject);
}

void LightContext::Reset()
{
    if (LightManager* lights = mObject ? LightManager::Instance() : nullptr)
    {
        lights->RemoveLitObject(mObject);
    }
    mObject = {};
}
}
