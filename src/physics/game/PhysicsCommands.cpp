#include "physics/game/PhysicsCommands.h"

#include <cstring>
#include <optional>

#include "dca/CommandDatabase.h"
#include "dca/KeyText.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "physics/game/Animator.h"
#include "physics/game/DcaContext.h"
#include "physics/game/GameWorld.h"
#include "physics/game/OrphanManager.h"
#include "physics/game/PhysicsVisual.h"
#include "physics/world/World.h"
#include "viz/Object.h"

namespace GamePhy
{
namespace
{
using Parameters = dca::CommandParameters;
using Phy::WarningChannel;

constexpr const char* CommandInStep =
    "*** CRITICAL ERROR: Physics command is being triggered while the world is being stepped! *** ";
constexpr const char* ExplosionInStep =
    "*** CRITICAL ERROR: Physics explosion is being triggered while the world is being stepped! *** ";

class PhysicsCommandBase : public dca::CommandFunction
{
public:
    explicit PhysicsCommandBase(std::vector<const char*> parameterNames) : mNames(std::move(parameterNames))
    {}

    unsigned GetParameterCount() const final { return unsigned(mNames.size()); }
    const char* GetParameterName(unsigned index) const final
    {
        return index < mNames.size() ? mNames[index] : "<Invalid parameter>";
    }
    void SetSuppressed(bool isSuppressed) final { mIsDisabled = isSuppressed; }

    void Execute(const Parameters& parameters, float, dca::Context* context, dca::Data*) final
    {
        if (!mIsDisabled && GetWorld())
        {
            Run(parameters, context);
        }
    }

protected:
    virtual void Run(const Parameters& parameters, dca::Context* context) const = 0;

    static std::string GetText(const Parameters& parameters, unsigned index)
    {
        return std::string(dca::GetText(parameters.GetKey(index)));
    }

    /// All parameters from the first on. False when one is missing.
    bool GetNumbers(const Parameters& parameters, unsigned first, float* out) const
    {
        for (unsigned i = first; i < mNames.size(); ++i)
        {
            *out = parameters.GetNumber(i);
            if (GetText(parameters, i).empty() || !std::isfinite(*out++))
            {
                return false;
            }
        }
        return true;
    }

    static const char* GetModelName(const DcaContext* context)
    {
        const char* name = context && context->visual ? context->visual->GetVizObject().GetName() : nullptr;
        return name ? name : "<unknown>";
    }

    /// Null unless it is that of a model with bodies.
    static DcaContext* CheckContext(dca::Context* any)
    {
        auto* context = dynamic_cast<DcaContext*>(any);
        if (!context || !context->world)
        {
            return nullptr;
        }
        if (!context->visual)
        {
            dbWarningfAux(
                WarningChannel,
                "*** Error: triggering physics on a model that doesn't have a physics blueprint! [%s] ***",
                "unknown animator blueprint");
            return nullptr;
        }
        if (!context->animator)
        {
            dbWarningfAux(
                WarningChannel,
                "*** Error: triggering physics on a model that doesn't have a physics animator! [%s] ***",
                context->GetBlueprintName());
            return nullptr;
        }
        return context;
    }

    /// True, with a warning, while the world is stepped.
    static bool IsRefused(bool isStepping, const char* complaint = CommandInStep)
    {
        if (isStepping)
        {
            dbWarningfAux(WarningChannel, complaint);
        }
        return isStepping;
    }

private:
    std::vector<const char*> mNames;
    bool mIsDisabled = false;
};

class PhysicsOrphan final : public PhysicsCommandBase
{
public:
    explicit PhysicsOrphan(bool addsRig)
        : PhysicsCommandBase({"rigName", "actionTriggered"}), mAddsRig(addsRig)
    {}

private:
    void Run(const Parameters& parameters, dca::Context* any) const override
    {
        DcaContext* context = CheckContext(any);
        if (!context)
        {
            dbWarningfAux(
                WarningChannel,
                "ERROR -- Can't process physics orphan command, given context is invalid! [Model: %s]",
                GetModelName(dynamic_cast<DcaContext*>(any)));
            return;
        }
        const std::string rig = GetText(parameters, 0), action = GetText(parameters, 1);
        if (context->animator->IsOrphan() || IsRefused(context->IsWorldStepping()) || rig.empty())
        {
            return;
        }
        const dca::Key event =
            action.empty() || action == "<none>" ? dca::Key::INVALID : parameters.GetKey(1);
        if (!OrphanManager::GetFor(context->animator->GetBlueprint())
                 .Orphan(*context->visual, *context->animator, rig.c_str(), mAddsRig, event))
        {
            dbWarningfAux(WarningChannel, "Unable to do orphaning! -- [%s]", GetModelName(context));
        }
    }

    bool mAddsRig;
};

class PhysicsOrphansSink final : public PhysicsCommandBase
{
public:
    PhysicsOrphansSink() : PhysicsCommandBase({"seconds"}) {}

private:
    void Run(const Parameters& parameters, dca::Context* any) const override
    {
        const DcaContext* context = CheckContext(any);
        if (float seconds = 0; context && GetNumbers(parameters, 0, &seconds))
        {
            OrphanManager::GetFor(context->animator->GetBlueprint()).Sink(*context->visual, seconds);
        }
    }
};

class PhysicsRigCommand : public PhysicsCommandBase
{
public:
    PhysicsRigCommand() : PhysicsCommandBase({"rigName"}) {}

private:
    virtual void Change(Animator& animator, Dictionary::Key rig, const Math::Matrix43f& transform) const = 0;

    void Run(const Parameters& parameters, dca::Context* any) const final
    {
        DcaContext* context = CheckContext(any);
        if (!context || !context->animator->allowsRigCommands || IsRefused(context->IsWorldStepping()))
        {
            return;
        }
        if (const Dictionary::Key rig = FindRig(*context, GetText(parameters, 0)))
        {
            Change(*context->animator, rig, context->GetTransform());
            context->visual->UpdateActionReasons();
        }
    }

    static Dictionary::Key FindRig(const DcaContext& context, const std::string& name)
    {
        const auto* blueprint = context.visual->GetPhysicsBlueprint().Data<Phy::BluePrint>();
        if (!blueprint)
        {
            dbWarningfAux(
                WarningChannel,
                "Physics blue print unavailable for model [%s] while executing a physics rig command",
                GetModelName(&context));
        }
        if (!blueprint || name.empty())
        {
            return {};
        }
        const Dictionary::Key rig =
            blueprint->FindRigKey(StrEqualNoCase(name, "<default rig>") ? nullptr : name.c_str());
        if (!blueprint->FindRig(rig)) // the name may be one that only other blueprints have
        {
            dbWarningfAux(WarningChannel, "Invalid rig name [%s] was given in rig command for model [%s]",
                          name, context.GetBlueprintName());
            return {};
        }
        return rig;
    }
};

class PhysicsRigTransition final : public PhysicsRigCommand
{
    void Change(Animator& animator, Dictionary::Key rig, const Math::Matrix43f& transform) const override
    {
        animator.Transition(rig, transform);
    }
};

class PhysicsRigAdd final : public PhysicsRigCommand
{
    void Change(Animator& animator, Dictionary::Key rig, const Math::Matrix43f& transform) const override
    {
        animator.RigAdd(rig, transform, true);
    }
};

class PhysicsRigSubtract final : public PhysicsRigCommand
{
    void Change(Animator& animator, Dictionary::Key rig, const Math::Matrix43f&) const override
    {
        animator.RigSubtract(rig);
    }
};

/// Works on any model, with bodies or without, and on the ground.
class PhysicsExplosion : public PhysicsCommandBase
{
protected:
    using PhysicsCommandBase::PhysicsCommandBase;

    /// Of the model; on the ground, of the action.
    static Math::Matrix43f GetFrame(dca::Context* context)
    {
        Math::Matrix43f frame = Math::Identity43;
        if (dynamic_cast<ra::DCAContext*>(context))
        {
            return context->GetTransform();
        }
        return context && context->GetMarkerTransform(-1, frame) ? frame : Math::Identity43;
    }

    /// Of the model itself, wherever the action was started. Empty without a name.
    static std::optional<Math::Vector3f> FindMarker(dca::Context* context, const std::string& name)
    {
        Math::Matrix43f marker;
        if (name.empty())
        {
            return std::nullopt;
        }
        const auto* model = dynamic_cast<DcaContext*>(context);
        const bool isFound =
            model && model->visual
                ? model->visual->GetMarkerTransform(model->visual->GetMarkerIndex(name.c_str()), marker)
                : context && context->GetMarkerTransform(context->GetMarkerIndex(name.c_str()), marker);
        return (isFound ? marker : GetFrame(context)).row[3];
    }

    void Burst(const std::optional<Math::Vector3f>& centre, const Parameters& parameters) const
    {
        if (float values[3]; centre && GetNumbers(parameters, 1, values))
        {
            ApplySphereImpulse(*centre, values[0], values[1], values[2]);
        }
    }
};

class PhysicsSphereExplosion final : public PhysicsExplosion
{
public:
    PhysicsSphereExplosion() : PhysicsExplosion({"center", "radius", "innerMagnitude", "outerMagnitude"}) {}

private:
    void Run(const Parameters& parameters, dca::Context* context) const override
    {
        constexpr size_t longest = 255;
        if (IsRefused(GetWorld()->IsStepping()))
        {
            return;
        }
        std::string text = GetText(parameters, 0).substr(0, longest);
        std::ranges::replace(text, ',', ' ');
        if (Math::Vector3f point; std::sscanf(text.c_str(), "%f %f %f", &point.x, &point.y, &point.z) == 3)
        {
            Burst(MathPrim::TransformPoint(point, GetFrame(context)), parameters);
        }
    }
};

class PhysicsSphereExplosionMarker final : public PhysicsExplosion
{
public:
    PhysicsSphereExplosionMarker()
        : PhysicsExplosion({"centerMarker", "radius", "innerMagnitude", "outerMagnitude"})
    {}

private:
    void Run(const Parameters& parameters, dca::Context* context) const override
    {
        if (!IsRefused(GetWorld()->IsStepping()))
        {
            Burst(FindMarker(context, GetText(parameters, 0)), parameters);
        }
    }
};

class PhysicsCubeExplosionMarker final : public PhysicsExplosion
{
public:
    PhysicsCubeExplosionMarker()
        : PhysicsExplosion({"fromMarker", "toMarker", "impulseFromX", "impulseFromY", "impulseFromZ",
                            "impulseToX", "impulseToY", "impulseToZ"})
    {}

private:
    void Run(const Parameters& parameters, dca::Context* context) const override
    {
        const std::optional<Math::Vector3f> from = FindMarker(context, GetText(parameters, 0)),
                                            to = FindMarker(context, GetText(parameters, 1));
        if (float v[6]; !IsRefused(GetWorld()->IsStepping()) && from && to && GetNumbers(parameters, 2, v))
        {
            GetWorld()->QueueImpulse(std::make_unique<Phy::AabbImpulse>(
                *from, *to, Math::Vector3f{v[0], v[1], v[2]}, Math::Vector3f{v[3], v[4], v[5]}));
        }
    }
};

class PhysicsSetBuildingPanelState final : public PhysicsCommandBase
{
public:
    PhysicsSetBuildingPanelState() : PhysicsCommandBase({"panelID", "damaged"}) {}

private:
    void Run(const Parameters& parameters, dca::Context* any) const override
    {
        DcaContext* context = CheckContext(any);
        const std::string panel = GetText(parameters, 0);
        if (!context || IsRefused(context->IsWorldStepping(), ExplosionInStep) || panel.empty())
        {
            return;
        }
        const long index = std::strtol(panel.c_str(), nullptr, 10);
        if (index < -1)
        {
            dbWarningfAux(WarningChannel,
                          "*** Error: Physics set building panel state --> Invalid panel ID given! [%s] ***",
                          GetModelName(context));
            return;
        }
        const std::string rig = Fault::Format("Panel_%03u", unsigned(index) + 1);
        const Phy::BluePrint& blueprint = context->animator->GetBlueprint();
        if (!blueprint.FindRig(rig.c_str()))
        {
            dbWarningfAux(WarningChannel,
                          "*** Error: Physics set building panel state --> Can't find rig for destructible "
                          "building panel '%s'! [%s] ***",
                          rig, GetModelName(context));
            return;
        }
        context->animator->RigSubtract(blueprint.FindRigKey(rig.c_str()));
    }
};

class PhysicsBuildingCollapse final : public PhysicsCommandBase
{
public:
    PhysicsBuildingCollapse() : PhysicsCommandBase({}) {}

private:
    void Run(const Parameters&, dca::Context* any) const override
    {
        if (DcaContext* context = CheckContext(any);
            context && !IsRefused(context->IsWorldStepping(), ExplosionInStep))
        {
            context->animator->ReleaseBodies();
        }
    }
};
}

bool RegisterPhysicsCommands()
{
    dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance();
    if (!commands)
    {
        return false;
    }
    commands->RegisterFunction("physics_orphan", std::make_unique<PhysicsOrphan>(true));
    commands->RegisterFunction("physics_rig_orphan_no_add", std::make_unique<PhysicsOrphan>(false));
    commands->RegisterFunction("physics_orphans_sink", std::make_unique<PhysicsOrphansSink>());
    commands->RegisterFunction("physics_rig_transition", std::make_unique<PhysicsRigTransition>());
    commands->RegisterFunction("physics_rig_add", std::make_unique<PhysicsRigAdd>());
    commands->RegisterFunction("physics_rig_subtract", std::make_unique<PhysicsRigSubtract>());
    commands->RegisterFunction("physics_sphere_explosion", std::make_unique<PhysicsSphereExplosion>());
    commands->RegisterFunction("physics_sphere_explosion_marker",
                               std::make_unique<PhysicsSphereExplosionMarker>());
    commands->RegisterFunction("physics_cube_explosion_marker",
                               std::make_unique<PhysicsCubeExplosionMarker>());
    commands->RegisterFunction("physics_set_building_panel_state",
                               std::make_unique<PhysicsSetBuildingPanelState>());
    commands->RegisterFunction("physics_building_collapse", std::make_unique<PhysicsBuildingCollapse>());
    return true;
}
}
