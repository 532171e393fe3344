#include "dca/DataCommands.h"

#include "dca/CommandDatabase.h"
#include "dca/Data.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"

namespace dca
{
namespace
{
using Names = std::vector<const char*>;
using Action = void (*)(const CommandParameters& parameters, Data& data, Context* context);

class DataCommand : public CommandFunction
{
public:
    DataCommand(Names names, Action action) : mNames(std::move(names)), mAction(action) {}

    unsigned GetParameterCount() const override { return unsigned(mNames.size()); }
    const char* GetParameterName(unsigned index) const override
    {
        return index < mNames.size() ? mNames[index] : nullptr;
    }
    void Execute(const CommandParameters& parameters, float, Context* context, Data* data) override
    {
        if (data)
        {
            mAction(parameters, *data, context);
        }
    }
    bool IsImmediate() const override { return true; }

private:
    Names mNames;
    Action mAction;
};

void TriggerEvent(const CommandParameters& parameters, Data& data, Context* context)
{
    data.SetEvent(parameters.GetKey(0), context);
}

void SetState(const CommandParameters& parameters, Data& data, Context* context)
{
    data.SetState(parameters.GetKey(0), parameters.GetKey(1), context);
}

void SetVariable(const CommandParameters& parameters, Data& data, Context* context)
{
    data.SetVariable(parameters.GetKey(0), parameters.GetNumber(1), context);
}

void SetRandomVariable(const CommandParameters& parameters, Data& data, Context* context)
{
    const double minimum = parameters.GetNumber(1), maximum = parameters.GetNumber(2);
    if (minimum == maximum)
    {
        dbWarningfAux(
            dbChannel("ART"),
            "'SetRandomVariable' command triggered with the same min/max value [%f].  Use SetVariable().",
            minimum);
    }
    const double value = minimum + double(Crt::Rand()) / Crt::RandMax * (maximum - minimum);
    data.SetVariable(parameters.GetKey(0), float(value), context);
}

void AddToVariable(const CommandParameters& parameters, Data& data, Context* context)
{
    const Key variable = parameters.GetKey(0);
    data.SetVariable(variable, data.GetVariable(variable) + parameters.GetNumber(1), context);
}
}

void RegisterDataCommands(CommandBPDatabase& database)
{
    const auto add = [&](const char* name, Names parameters, Action action) {
        database.RegisterFunction(name, std::make_unique<DataCommand>(std::move(parameters), action));
    };
    add("triggerevent", {"Event"}, TriggerEvent);
    add("setstate", {"StateMachine", "State"}, SetState);
    add("setvariable", {"Variable", "Value"}, SetVariable);
    add("setrandomvariable", {"Variable", "Min", "Max"}, SetRandomVariable);
    add("addtovariable", {"Variable", "Value"}, AddToVariable);
}
}
