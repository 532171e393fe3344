#pragma once

#include <vector>

#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"

class AnimatorVisual;

/// A command that does something to the animator visual in whose context it runs, and nothing in any other.
class VisualCommand : public dca::CommandFunction
{
public:
    using Names = std::vector<const char*>;
    using Action = void (*)(AnimatorVisual& visual, const dca::CommandParameters& parameters);

    VisualCommand(const char* name, Names parameters, Action action);

    unsigned GetParameterCount() const override { return unsigned(mParameters.size()); }

    /// Fatal for an index that it doesn't have.
    const char* GetParameterName(unsigned index) const override;
    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override;

    /// Whether the parameter is exactly this text.
    static bool Is(const dca::CommandParameters& parameters, unsigned index, const char* text);

private:
    const char* mName;
    Names mParameters;
    Action mAction;
};

/// One without parameters, which answers null when it is asked for the name of one.
class BareVisualCommand final : public VisualCommand
{
public:
    explicit BareVisualCommand(Action action) : VisualCommand("", {}, action) {}
    const char* GetParameterName(unsigned) const override { return nullptr; }
};

void AddVisualCommand(dca::CommandGroup& commands, const char* name, VisualCommand::Names parameters,
                      VisualCommand::Action action);

// The commands of the visuals. The database of commands must exist.

/// Welding, gliding, borrowed skeletons, highlight, camouflage and what the view manager is told.
void AddAnimatorCommands(dca::CommandGroup& commands);
void AddVehicleCommands(dca::CommandGroup& commands);

/// Outlines behind things, and showing in the fog of war.
void AddRevealingCommands(dca::CommandGroup& commands);
void AddAreaScarCommand(dca::CommandGroup& commands);
