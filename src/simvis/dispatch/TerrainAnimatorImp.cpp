#include "simvis/dispatch/TerrainAnimatorImp.h"

#include "dca/ActionDatabase.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "kits/world/SimTerrain.h"
#include "simvis/dispatch/AnimatorImp.h"

namespace
{
std::unique_ptr<TerrainAnimatorImp> theTerrainAnimator;
}

bool TerrainAnimatorImp::Create(const SimTerrain& terrain)
{
    if (theTerrainAnimator)
    {
        return false;
    }
    theTerrainAnimator.reset(new TerrainAnimatorImp(terrain));
    return true;
}

TerrainAnimatorImp* TerrainAnimatorImp::Get()
{
    return theTerrainAnimator.get();
}

void TerrainAnimatorImp::Destroy()
{
    theTerrainAnimator.reset();
}

TerrainAnimatorImp::TerrainAnimatorImp(const SimTerrain& terrain) : mTerrain(terrain)
{
    mTargets.BindContext(&mContext);
}

int TerrainAnimatorImp::StartAction(dca::Key action, const Math::Matrix43f* source, uint8_t option,
                                    float time)
{
    AssertMainThread();
    const int id = ++mLastActionId;
    const dca::Context::TriggerScope trigger(mContext, id, option != 0, source);
    dca::ActionDatabase* actions = dca::ActionDatabase::Instance();
    return actions && actions->StartAction(action, mContext, &mData, time) ? id : 0;
}

void TerrainAnimatorImp::StopAction(int actionId)
{
    AssertMainThread();
    if (actionId != 0)
    {
        mContext.StopAction(actionId);
    }
}

bool TerrainAnimatorImp::IsActionRunning(int actionId) const
{
    return actionId != 0 && mContext.HasAction(actionId);
}

void TerrainAnimatorImp::SetActionTransform(int actionId, const Math::Matrix43f* transform)
{
    if (actionId != 0 && transform)
    {
        mContext.SetActionTransform(actionId, *transform);
    }
}

void TerrainAnimatorImp::SignalAction(int actionId, int value)
{
    if (actionId != 0)
    {
        mContext.NotifyActions(actionId, uint8_t(value));
    }
}

void TerrainAnimatorImp::SetActionParameter(dca::Key parameter, dca::Key value)
{
    mContext.SetAlias(parameter, value);
}

void TerrainAnimatorImp::SetTargetVisual(dca::Key target, EntityAnimator* animator)
{
    mTargets.SetTargetVisual(target, AnimatorImp::GetVisual(animator));
}

void TerrainAnimatorImp::SetTargetTransform(dca::Key target, const Math::Matrix43f* transform)
{
    if (transform)
    {
        mTargets.SetTargetTransform(target, *transform);
    }
}

int TerrainAnimatorImp::TerrainContext::TriggerEvent(dca::Key action, bool allowsLooping, float time,
                                                     const Math::Matrix43f* source)
{
    return mOwner.StartAction(action, source ? source : &GetCurrentTransform(), allowsLooping, time);
}

bool TerrainAnimatorImp::TerrainContext::GetMarkerTransform(int, Math::Matrix43f& out)
{
    out = GetCurrentTransform();
    return true;
}

/// As far as the direction is long.
bool TerrainAnimatorImp::TerrainContext::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    const float reachSquared = Math::LengthSquared(ray.direction);
    if (!(reachSquared > 0))
    {
        return false;
    }
    const SimTerrainHit hit =
        mOwner.mTerrain.TraceRayResult(ray.origin, Math::Normalize(ray.direction), false, reachSquared);
    if (hit.type != 0)
    {
        out = hit.hit;
    }
    return hit.type != 0;
}
