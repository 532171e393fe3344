#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/model/RenderModelInstance.h"
#include "scene/weather/RainSplashes.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/MaterialManager.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
using RainSplashes = ra::RainSplashesIntersectionInterface;

/// Collects the surfaces on which drops land, in the model's space. False when there are none.
bool FindSplashSurfaces(RainSplashes& rain, RainSplashes::Handle& handle, ra::RenderModelInstance& instance,
                        const char* material)
{
    ra::RenderModel& model = instance.GetModel();
    if (handle.surfaces.empty())
    {
        const float threshold = rain.GetSurfaceThreshold();
        if (!rain.SetMaterial(handle, KeyOf(material)))
        {
            return false;
        }
        // One that is too small for any has no area then, and is not searched again in every frame.
        if (!model.HasSplashSeedsFor(threshold))
        {
            model.BuildSplashSeeds(threshold);
        }
        handle.area = model.GetSplashSeeds(instance.GetPose(), instance.GetVisibleParts(),
                                           instance.GetMeshInstance(), Math::Identity43, handle.surfaces);
    }
    handle.enabled = handle.area > 0 && !handle.surfaces.empty();
    return handle.enabled;
}

/// Takes the splashes along that lie within the bounds, and counts them.
int CarrySplashes(RainSplashes& rain, const RainSplashes::Handle& handle, const MathPrim::BoundingBox& bounds,
                  const Math::Matrix43f& transform)
{
    int count = 0;
    for (uint32_t i = 0; i < rain.GetCount(); ++i)
    {
        const Math::Vector3f& place = rain.Position(i);
        if (place.x >= bounds.min.x && place.x <= bounds.max.x && place.z >= bounds.min.z &&
            place.z <= bounds.max.z)
        {
            rain.Attach(i, handle, transform);
            ++count;
        }
    }
    return count;
}
}

void AnimatorVisual::OnEnterView()
{
    mIsInView = true;
    SwitchBodies();
    mAreLightsSelected = false;
    mInstance->MarkScarActive();
    if (mVehicle)
    {
        mVehicle->ResetBody();
    }
}

void AnimatorVisual::OnLeaveView()
{
    mIsInView = false;
    SwitchBodies();
    mInstance->ClearScarActive();
    mInstance->RemoveModelLights();
}

void AnimatorVisual::Render(const Viz::View& view)
{
    const int viewClass = view.GetViewClassification();
    if (viewClass == Viz::View::Shadow || viewClass == Viz::View::Water)
    {
        return; // those call RenderCaster
    }
    if (viewClass == Viz::View::World)
    {
        mInstance->UpdateModelLights(GetTransform());
        UpdateRainSplashes();
        if (ViewSwitches::Get().cullSpheres && ViewSwitches::Get().animatorSpheres)
        {
            const MathPrim::OBBf shape = GetShape();
            DebugRender::Draw(DebugRender::Sphere{shape.centre, Math::Length(shape.half), 0xFF40C0FF},
                              DebugRender::GlobalFrame);
        }
    }
    Draw(true);
}

void AnimatorVisual::RenderCaster(const Viz::View& view)
{
    Draw(view.GetViewClassification() != Viz::View::Shadow);
}

void AnimatorVisual::FetchForDraw(int drawsBefore) const
{
    mInstance->FetchForDraw(drawsBefore);
}

void AnimatorVisual::Draw(bool isLit)
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    if (isLit)
    {
        // The first lights after it came into view are there at once.
        mInstance->UpdateLitObject(GetTransform(), std::exchange(mAreLightsSelected, true));
    }
    const sp::TransformScope place(*device, sp::WorldTransform, Matrix4::FromMatrix43(GetTransform()));
    const bool isSimplified = mSingleBoneSkinningDistance > 0 && mSingleBoneSkinningDistance < lodDistance;
    const sp::RenderStateScope singleBone(device, sp::SingleBone, 1, isSimplified);
    mInstance->Render();
}

void AnimatorVisual::UpdateRainSplashes()
{
    if (!mRainSplashes || mRainSplashes->GetActivity() <= 1 ||
        mRainSplashes->GetMaximumDistance() <= mInstance->GetLODValue() || IsPhysicsOrphan())
    {
        return;
    }
    const char* material =
        MaterialManager::Get() ? MaterialManager::Get()->GetMaterialName(mMaterialIndex) : nullptr;
    if (!material)
    {
        return;
    }
    RainSplashes& rain = *mRainSplashes;
    RainSplashes::Handle* handle = rain.GetHandle(mInstance->GetModel().GetRootMesh(), &mInstance->GetPose());
    if (!handle || !handle->enabled || !FindSplashSurfaces(rain, *handle, *mInstance, material))
    {
        return;
    }
    const MathPrim::OBBf shape = GetShape();
    const float wanted = rain.GetDensity() * shape.half.x * shape.half.z;
    int count = CarrySplashes(rain, *handle, MathPrim::BoundingBox::FromObb(shape), GetTransform());
    if (float(count) >= wanted)
    {
        return;
    }
    if (mSplashCooldown > 0)
    {
        --mSplashCooldown;
        return;
    }
    for (; float(count) < wanted && count < rain.GetCapacity(); ++count)
    {
        rain.Spawn(*handle, GetTransform());
    }
    mSplashCooldown = std::max(rain.GetCapacity() - int(handle->surfaces.size()), 0);
}
