#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "simvis/DisplayOverrides.h"
#include "simvis/TransformOverrides.h"
#include "simvis/VisBehaviour.h"
#include "simvis/VisualCommands.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "viz/Manager.h"

namespace
{
using Parameters = dca::CommandParameters;

const char* GetParameterText(const Parameters& parameters, unsigned index)
{
    return dca::GetText(parameters.GetKey(index)).data();
}

/// From three parameters in a row: own marker, target, marker of the target.
template<class Override, class... A>
void InstallOverride(AnimatorVisual& visual, const Parameters& parameters, unsigned first, A... arguments)
{
    dca::Context& context = visual.GetContext();
    const dca::Key targetName = parameters.GetKey(first + 1);
    const int target = context.FindTargetIndex(targetName);
    const MarkerLink link{&visual, context.GetMarkerIndex(GetParameterText(parameters, first)), target,
                          context.GetTargetMarkerIndex(target, GetParameterText(parameters, first + 2))};
    auto* behaviour = dynamic_cast<VisBehaviour*>(visual.GetBehaviour());
    visual.SetTransformOverride(std::make_unique<Override>(link, arguments...),
                                behaviour ? behaviour->GetTargets().FindTargetVisual(targetName) : nullptr);
}

void Weld(AnimatorVisual& visual, const Parameters& parameters)
{
    InstallOverride<AnimatorWelder>(visual, parameters, 0);
}

void Unweld(AnimatorVisual& visual, const Parameters&)
{
    visual.SetTransformOverride(nullptr);
}

void InterpolateFrom(AnimatorVisual& visual, const Parameters& parameters)
{
    InstallOverride<AnimatorInterpolator>(visual, parameters, 1, parameters.GetNumber(0));
}

void SetOrphanOnDeath(AnimatorVisual& visual, const Parameters&)
{
    visual.SetOrphanOnDeath();
}

void ForceUpdates(AnimatorVisual& visual, const Parameters& parameters)
{
    Viz::Manager& manager = *Viz::Manager::Get();
    if (VisualCommand::Is(parameters, 0, "true"))
    {
        manager.AddForcedUpdate(&visual);
    }
    else
    {
        manager.RemoveForcedUpdate(&visual);
    }
}

void AttachSkeleton(AnimatorVisual& visual, const Parameters& parameters)
{
    visual.StealSkeleton(parameters.GetKey(0), parameters.GetKey(1), parameters.GetKey(2));
}

void DetachSkeleton(AnimatorVisual& visual, const Parameters&)
{
    visual.ReleaseSkeleton();
}

void SetCullAreaScale(AnimatorVisual& visual, float scale)
{
    if (scale > 0)
    {
        visual.GetRecord().scale = scale;
    }
}

void OverrideCullArea(AnimatorVisual& visual, const Parameters& parameters)
{
    SetCullAreaScale(visual, parameters.GetNumber(0));
}

void RestoreCullArea(AnimatorVisual& visual, const Parameters&)
{
    SetCullAreaScale(visual, visual.GetCullAreaScale());
}

// Vehicles --------------------------------------------------------------------------------------------------

void ToggleVehicle(AnimatorVisual& visual, const Parameters& parameters)
{
    constexpr float fadeSeconds = 0.2f;
    if (VehiclePhysics* vehicle = visual.GetVehiclePhysics())
    {
        vehicle->SetEnabled(VisualCommand::Is(parameters, 0, "true"), fadeSeconds);
    }
}

void SetAccelerationFactor(AnimatorVisual& visual, const Parameters& parameters)
{
    if (const float factor = parameters.GetNumber(0); factor != 0 && visual.GetVehiclePhysics())
    {
        visual.GetVehiclePhysics()->SetAccelerationFactor(factor);
    }
}

void KickVehicle(AnimatorVisual& visual, const Math::Vector3f& from, float strength)
{
    VehiclePhysics* vehicle = visual.GetVehiclePhysics();
    if (!vehicle || !visual.IsInView() || strength == 0)
    {
        return;
    }
    const Math::Vector3f way = visual.GetTransform().row[3] - from;
    if (Math::LengthSquared(way) < 1e-6f)
    {
        dbWarningfAux(
            ArtChannel,
            "ERROR -- Attempt to trigger a vehicle physics recoil from a marker / transform that is too "
            "close to the origin of the model. [model:%s | d^2=%8.2f]",
            visual.GetName(), Math::LengthSquared(way));
        return;
    }
    vehicle->Recoil(Math::Normalize(way), strength);
}

/// From a marker of the visual, or else from the target of that name.
void Recoil(AnimatorVisual& visual, const Parameters& parameters)
{
    dca::Context& context = visual.GetContext();
    const char* name = GetParameterText(parameters, 0);
    const int marker = context.GetMarkerIndex(name);
    const int target = marker == -1 ? context.FindTargetIndex(parameters.GetKey(0)) : -1;
    Math::Matrix43f place;
    if ((marker != -1 || target != -1) && context.GetTargetMarkerTransform(target, marker, place))
    {
        KickVehicle(visual, place.row[3], parameters.GetNumber(1));
    }
    else if (target == -1)
    {
        dbWarningfAux(
            ArtChannel,
            "ERROR -- Can't find marker [%s] when trying to execute vehicle physics recoil command in "
            "model [%s]. Recoil ignored!",
            *name ? name : "<unknown>", visual.GetName());
    }
}
}

void AddAnimatorCommands(dca::CommandGroup& commands)
{
    AddVisualCommand(commands, "animator_attach", {"self_marker", "target", "target_marker"}, &Weld);
    AddVisualCommand(commands, "animator_detach", {}, &Unweld);
    AddVisualCommand(commands, "animator_set_orphan_on_death", {}, &SetOrphanOnDeath);
    AddVisualCommand(commands, "animator_interpolatefrom",
                     {"duration", "self_marker", "target", "target_marker"}, &InterpolateFrom);
    AddVisualCommand(commands, "animator_forceupdate", {"enable"}, &ForceUpdates);
    AddVisualCommand(commands, "skeleton_attach",
                     {"skeleton_attach_Target", "skeleton_attach_Bone", "skeleton_attach_Prefix"},
                     &AttachSkeleton);
    AddVisualCommand(commands, "skeleton_detach", {}, &DetachSkeleton);
    AddVisualCommand(
        commands, "animator_highlight",
        {"enable", "diffuse R", "diffuse G", "diffuse B", "specular R", "specular G", "specular B"},
        &ExecuteHighlight);
    AddVisualCommand(commands, "animator_camouflage", {"enable"}, &ExecuteCamouflage);
    AddVisualCommand(commands, "vehiclephysics_toggle", {"enable"}, &ToggleVehicle);
    commands.Add("animator_cull_area_override_attach",
                 std::make_unique<VisualCommand>("animator_cull_area_override",
                                                 VisualCommand::Names{"cullAreaScale"}, &OverrideCullArea));
    commands.Add("animator_cull_area_override_detach", std::make_unique<BareVisualCommand>(&RestoreCullArea));
}

void AddVehicleCommands(dca::CommandGroup& commands)
{
    AddVisualCommand(commands, "vehiclephysics_recoil", {"marker", "strength"}, &Recoil);
    AddVisualCommand(commands, "vehiclephysics_set_accel_factor", {"acceleration_factor"},
                     &SetAccelerationFactor);
}
