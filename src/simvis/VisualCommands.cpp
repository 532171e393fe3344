#include "simvis/VisualCommands.h"

#include "kits/fault/Fault.h"
#include "simvis/AnimatorDCAContext.h"

VisualCommand::VisualCommand(const char* name, Names parameters, Action action)
    : mName(name), mParameters(std::move(parameters)), mAction(action)
{}

const char* VisualCommand::GetParameterName(unsigned index) const
{
    if (index >= mParameters.size())
    {
        dbFatalfAux("Invalid parameter index [%d] for '%s'", index, mName);
    }
    return mParameters[index];
}

void VisualCommand::Execute(const dca::CommandParameters& parameters, float, dca::Context* context,
                            dca::Data*)
{
    if (AnimatorVisual* visual = AnimatorDCAContext::FindVisual(context))
    {
        mAction(*visual, parameters);
    }
}

bool VisualCommand::Is(const dca::CommandParameters& parameters, unsigned index, const char* text)
{
    return parameters.GetKey(index) == dca::GetKey(text);
}

void AddVisualCommand(dca::CommandGroup& commands, const char* name, VisualCommand::Names parameters,
                      VisualCommand::Action action)
{
    commands.Add(name, std::make_unique<VisualCommand>(name, std::move(parameters), action));
}
