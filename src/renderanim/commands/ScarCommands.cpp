/*
 * Gives the command system two commands, one that puts a scar on a model at a marker and one that
 * clears the scars of an instance, and starts and ends the scar manager with them. To make a scar,
 * the command's parameters become a request, the marker's transform supplies the placement, and
 * the instance receives both together. The reading and placing functions stand apart from the
 * command, so other commands with the same parameter layout can use them.
 */
#include "renderanim/commands/ScarCommands.h"

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/scars/ScarManager.h"

namespace ra
{
namespace
{
// Indices into LocalScarParameters, so both must keep the same order. ReadScarParameters uses
// those from ScarName to ScarRandomVFlip directly; the last one is handed to it.
enum ScarParameter : unsigned
{
    ScarMarker,
    ScarScale,
    ScarName,
    ScarProjectionRadius,
    ScarBackface,
    ScarRandomRotation,
    ScarRandomUFlip,
    ScarRandomVFlip,
    LocalScarProjectionBackface
};

constexpr const char* LocalScarParameters[] = {
    "marker",       "scale",     "scar",      "projCalcRadius",        "backfaceThreashold",
    "randRotation", "randUFlip", "randVFlip", "projBackfaceThreashold"};

dca::CommandGroup scarCommands;

// An empty parameter counts as absent, but a written 0 stays 0.
float GetNumberOr(const dca::CommandParameters& parameters, unsigned index, float absent)
{
    return dca::GetText(parameters.GetKey(index)).empty() ? absent : parameters.GetNumber(index);
}

class CreateLocalScarCommand : public dca::CommandFunction
{
public:
    unsigned GetParameterCount() const override { return std::size(LocalScarParameters); }

    const char* GetParameterName(unsigned index) const override
    {
        if (index >= GetParameterCount())
        {
            dbFatal(__FILE__, __LINE__, "Invalid parameter index [%d] for 'OS_CreateLocalScar'", index);
        }
        return LocalScarParameters[index];
    }

    void SetSuppressed(bool isSuppressed) override { mIsSuppressed = isSuppressed; }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        RenderModelInstance* instance = DCAContext::FindInstance(context);
        // Without the name of a scar there is nothing to make, so this ends silently; a missing
        // marker below gets a warning.
        if (mIsSuppressed || !instance || dca::GetText(parameters.GetKey(ScarName)).empty())
        {
            return;
        }
        const char* markerName = dca::GetText(parameters.GetKey(ScarMarker)).data();
        const int marker = instance->GetMarkerIndex(markerName);
        if (marker == -1)
        {
            dbWarningfAux(ArtChannel, "OS_CreateLocalScar -- Marker '%s' not found on object '%s'.",
                          markerName, instance->GetModel().GetName());
            return;
        }
        // The marker moves with the pose, so the pose must be current before the marker's
        // transform is read.
        instance->UpdatePose();
        Math::Matrix43f place = Math::Identity43;
        instance->GetMarkerTransform(marker, place);
        AddScarAtMarker(*instance, ReadScarParameters(parameters, LocalScarProjectionBackface), place,
                        context->GetTransform(), GetNumberOr(parameters, ScarScale, 1));
    }

private:
    bool mIsSuppressed = false;
};

class ClearScarsCommand : public dca::CommandFunction
{
public:
    unsigned GetParameterCount() const override { return 0; }
    const char* GetParameterName(unsigned) const override { return nullptr; }

    void Execute(const dca::CommandParameters&, float, dca::Context* context, dca::Data*) override
    {
        const RenderModelInstance* instance = DCAContext::FindInstance(context);
        ObjectScar::Manager* manager = ObjectScar::Manager::Instance();
        // The manager exists only between Setup and Shutdown, and an instance may have no record
        // yet, so both are tested.
        if (manager && instance && instance->GetScarRecord())
        {
            manager->ClearRecord(*instance->GetScarRecord());
        }
    }
};
}

bool ObjectScarCommands_Register()
{
    // Tested before anything is added, so a failure leaves the group as it was.
    if (!dca::CommandBPDatabase::Instance())
    {
        return false;
    }
    scarCommands.Add("OS_CreateLocalScar", std::make_unique<CreateLocalScarCommand>());
    scarCommands.Add("OS_ClearScars", std::make_unique<ClearScarsCommand>());
    return true;
}

void ObjectScarCommands_Unregister()
{
    scarCommands.Unregister();
}

// The index of the last threshold is an argument because its position may differ between commands.
// A missing radius becomes 1. A flag is on only for "true"; an empty value leaves it off.
ObjectScar::Request ReadScarParameters(const dca::CommandParameters& parameters, unsigned projBackfaceIndex)
{
    const auto isTrue = [&](unsigned index) { return parameters.GetKey(index) == dca::GetKey("true"); };
    return {.name = std::string(dca::GetText(parameters.GetKey(ScarName))),
            .projection = {.radius = GetNumberOr(parameters, ScarProjectionRadius, 1),
                           .backfaceThreshold = parameters.GetNumber(ScarBackface),
                           .projectionBackfaceThreshold = parameters.GetNumber(projBackfaceIndex),
                           .randomRotation = isTrue(ScarRandomRotation),
                           .randomUFlip = isTrue(ScarRandomUFlip),
                           .randomVFlip = isTrue(ScarRandomVFlip)}};
}

void AddScarAtMarker(RenderModelInstance& instance, ObjectScar::Request request,
                     const Math::Matrix43f& marker, const Math::Matrix43f& world, float radius)
{
    constexpr float shortestDirectionSq = 0.000001f;
    // From the marker to the origin: a marker at (0, 3, 4) gives (0, -3, -4), normalised to (0,
    // -0.6, -0.8). Nearer to the origin than 0.001 the vector stays as it is, since normalising
    // would divide by almost nothing.
    const Math::Vector3f inwards = -marker.row[3];
    request.placement = {
        .object = world,
        .marker = marker,
        .direction = Math::LengthSquared(inwards) >= shortestDirectionSq ? Math::Normalize(inwards) : inwards,
        .scale = radius};
    instance.AddScar(request);
}

bool ObjectScar::Setup()
{
    // The order matters: without a database no manager is created, and without a manager no
    // command is registered that would need it.
    return dca::CommandBPDatabase::Instance() && Manager::Create() && ObjectScarCommands_Register();
}

void ObjectScar::Shutdown()
{
    // The commands go first, so none can run while the manager is being destroyed.
    ObjectScarCommands_Unregister();
    Manager::Destroy();
}
}
