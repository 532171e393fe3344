#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/commands/ScarCommands.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/scars/ScarManager.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/VisualCommands.h"
#include "viz/Manager.h"

namespace
{
class AnimatorOnlyFilter final : public Viz::IntersectionFilter
{
public:
    bool Test(Viz::Object& object) override { return dynamic_cast<AnimatorVisual*>(&object) != nullptr; }
};

/// Scars every animator visual around a marker of any model instance.
class OS_CreateAreaScar final : public VisualCommand
{
public:
    OS_CreateAreaScar()
        : VisualCommand("OS_CreateAreaScar",
                        {"marker", "radiusMin", "scar", "projCalcRadius", "backfaceThreashold",
                         "randRotation", "randUFlip", "randVFlip", "radiusMax", "projBackfaceThreashold"},
                        nullptr)
    {}

    void SetSuppressed(bool isSuppressed) override { mIsSuppressed = isSuppressed; }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        ra::RenderModelInstance* instance = ra::DCAContext::FindInstance(context);
        ra::ObjectScar::Manager* scars = ra::ObjectScar::Manager::Instance();
        if (mIsSuppressed || !instance || !scars || dca::GetText(parameters.GetKey(Scar)).empty())
        {
            return;
        }
        const auto read = [&](Parameter index) {
            return dca::GetText(parameters.GetKey(index)).empty() ? 1 : parameters.GetNumber(index);
        };
        const auto [least, most] = std::minmax({read(RadiusMin), read(RadiusMax)});
        const float radius = least + (most - least) * scars->GetRandom().GetUnitInclusive();

        instance->UpdatePose();
        const char* markerName = dca::GetText(parameters.GetKey(Marker)).data();
        const int marker = instance->GetMarkerIndex(markerName);
        if (marker == -1)
        {
            dbWarningfAux(ArtChannel, "OS_CreateAreaScar -- Marker '%s' not found on object '%s'.",
                          markerName, instance->GetModel().GetName());
            return;
        }
        Math::Matrix43f place;
        instance->GetMarkerTransform(marker, place);
        ScarAround(place * context->GetTransform(), radius,
                   ra::ReadScarParameters(parameters, ProjectionBackface));
    }

private:
    enum Parameter : unsigned
    {
        Marker = 0,
        RadiusMin = 1,
        Scar = 2,
        RadiusMax = 8,
        ProjectionBackface = 9
    };

    static void ScarAround(const Math::Matrix43f& place, float radius, const ra::ObjectScar::Request& request)
    {
        AnimatorOnlyFilter filter;
        std::vector<Viz::Object*> found;
        Viz::Manager::Get()->Intersect(MathPrim::Spheref{place.row[3], radius}, &filter, found);
        for (Viz::Object* object : found)
        {
            const Math::Matrix43f& world = object->GetTransform();
            ra::AddScarAtMarker(*object->GetModelInstance(), request, place * Matrix43::InvertAffine(world),
                                world, radius);
        }
    }

    bool mIsSuppressed = false;
};
}

void AddAreaScarCommand(dca::CommandGroup& commands)
{
    commands.Add("OS_CreateAreaScar", std::make_unique<OS_CreateAreaScar>());
}
