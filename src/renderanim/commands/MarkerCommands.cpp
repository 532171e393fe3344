/*
 * Adds commands to the command system that name markers, start other actions and place markers
 * where an event happened. The register functions first insist on a database and then hand the
 * command objects to a group; the matching unregister function withdraws that group. When a
 * command runs, it takes its arguments by position, in the order of the names it declares, and
 * acts on the context or on the model instance found through it. Without a context or an instance
 * it does nothing.
 */
#include "renderanim/commands/MarkerCommands.h"

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/model/RenderModelInstance.h"

namespace ra
{
namespace
{
// One group for each pair of register and unregister functions, so that one set of commands can go
// while the others stay.
dca::CommandGroup markerCommands, actionCommands, dynamicMarkerCommands;

/// Knows its name and those of its parameters.
class NamedCommand : public dca::CommandFunction
{
public:
    // The pointers are kept, not the text, so the names must outlive the command; string literals
    // do.
    NamedCommand(const char* name, std::initializer_list<const char*> parameters)
        : mName(name), mParameters(parameters)
    {}

    const char* GetName() const { return mName; }
    unsigned GetParameterCount() const override { return unsigned(mParameters.size()); }

    const char* GetParameterName(unsigned index) const override
    {
        if (index >= mParameters.size())
        {
            dbFatal(__FILE__, __LINE__, "Invalid parameter index in %s::GetParameterName()", mName);
        }
        return mParameters[index];
    }

private:
    const char* mName;
    std::vector<const char*> mParameters;
};

class MarkerRememberCommand : public NamedCommand
{
public:
    MarkerRememberCommand() : NamedCommand("marker_remember", {"remember", "marker"}) {}

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        if (RenderModelInstance* instance = DCAContext::FindInstance(context))
        {
            // Parameter 1 is the marker to look up, parameter 0 the name under which it is
            // remembered.
            instance->RememberMarker(instance->GetMarkerIndex(dca::GetString(parameters.GetKey(1))),
                                     dca::GetString(parameters.GetKey(0)));
        }
    }
};

/// What it starts is on its own: nothing stops it, so nothing in it may loop.
class ActionCallCommand : public NamedCommand
{
public:
    using NamedCommand::NamedCommand;

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        if (context)
        {
            // None is handed on as none: for the visuals a transform takes the place of every marker.
            const Math::Matrix43f transform = context->GetCurrentTransform();
            // One class serves both commands: action_call declares a single parameter, so its
            // delay is 0 and index 1 is never read.
            const float delay = GetParameterCount() > 1 ? parameters.GetNumber(1) : 0;
            // The transform is a local, so the pointer is good only during this call.
            context->TriggerEvent(parameters.GetKey(0), false, delay,
                                  context->GetCurrentHasTransform() ? &transform : nullptr);
        }
    }
};

class DynamicMarkerCommand : public NamedCommand
{
public:
    DynamicMarkerCommand() : NamedCommand("dynamic_marker", {"name", "intersect", "parent"}) {}

    void SetSuppressed(bool isSuppressed) override { mIsSuppressed = isSuppressed; }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        RenderModelInstance* instance = DCAContext::FindInstance(context);
        if (mIsSuppressed || !instance)
        {
            return;
        }
        // The ray below is cast against the instance, so pose and mesh are brought up to date
        // first, in that order.
        instance->UpdatePose();
        instance->UpdateMeshInstance();

        Math::Matrix43f event = Math::Identity43;
        if (!context->GetMarkerTransform(-1, event))
        {
            dbWarningfAux(
                ArtChannel,
                "DYNMARKER CREATE -- Could not get transform from SIM, dynamic marker cannot be created!");
            return;
        }
        // Turns the axis from facing the source of the hit to running along it: (0, 1, 0) becomes
        // (0, -1, 0).
        event.row[1] = -event.row[1];
        // From the world into the model's space. Row 3 is the position, row 1 the direction of the
        // hit.
        Math::Matrix43f local = event * Matrix43::InvertAffine(context->GetTransform());
        // The ray starts one axis length before the place, so a surface right at the place is
        // still ahead of it. With the place at (0, 5, 0) and the axis (0, -1, 0) it starts at (0,
        // 6, 0) and runs down. Without a hit the marker stays at the event's own place.
        if (Math::Vector3f hit; parameters.GetKey(1) == dca::GetKey("true") &&
                                instance->IntersectRay({local.row[3] - local.row[1], local.row[1]}, hit))
        {
            local.row[3] = hit;
        }

        const std::string_view name = dca::GetText(parameters.GetKey(0)),
                               parent = dca::GetText(parameters.GetKey(2));
        instance->AddDynamicMarker({KeyOf(name.empty() ? "dynamic" : name),
                                    parent.empty() ? Dictionary::Key::INVALID : KeyOf(parent), local});
    }

private:
    bool mIsSuppressed = false;
};

void AddNamedCommand(dca::CommandGroup& group, std::unique_ptr<NamedCommand> command)
{
    // Read before the move: within a single call the pointer might be emptied before GetName()
    // runs.
    const char* name = command->GetName();
    group.Add(name, std::move(command));
}

void RequireCommandDatabase(const char* command)
{
    if (!dca::CommandBPDatabase::Instance())
    {
        dbFatal(__FILE__, __LINE__, "CommandBPDatabase not initialized for '%s'", command);
    }
}
}

void MarkerCommands_Register()
{
    RequireCommandDatabase("marker_remember");
    AddNamedCommand(markerCommands, std::make_unique<MarkerRememberCommand>());
}

void MarkerCommands_Unregister()
{
    markerCommands.Unregister();
}

void ActionCommands_Register()
{
    using Names = std::initializer_list<const char*>;
    // One check covers both commands; the name only goes into the message.
    RequireCommandDatabase("action_delaycall");
    AddNamedCommand(actionCommands, std::make_unique<ActionCallCommand>("action_call", Names{"ActionName"}));
    AddNamedCommand(actionCommands, std::make_unique<ActionCallCommand>("action_delaycall",
                                                                        Names{"ActionName", "DelaySeconds"}));
}

void ActionCommands_Unregister()
{
    actionCommands.Unregister();
}

void DynamicMarkerCommands_Register()
{
    RequireCommandDatabase("dynamic_marker");
    AddNamedCommand(dynamicMarkerCommands, std::make_unique<DynamicMarkerCommand>());
}

void DynamicMarkerCommands_Unregister()
{
    dynamicMarkerCommands.Unregister();
}
}
