#include "dca/CommandDatabase.h"

#include <algorithm>

#include "dca/Action.h"
#include "dca/Context.h"
#include "dca/DataCommands.h"
#include "dca/KeyText.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaConfig.h"

namespace dca
{
namespace
{
constexpr uint32_t art = dbChannel("ART");
constexpr const char* tableName = "CommandBPDatabase";

std::unique_ptr<CommandBPDatabase> theDatabase;
int theUsers = 0;

/// Gives a function its parameters by name when the declaration has other ones, or another order.
class FunctionRemap : public CommandFunction
{
public:
    FunctionRemap(std::shared_ptr<const CommandBP> blueprint, std::unique_ptr<CommandFunction> function)
        : mBlueprint(std::move(blueprint)), mFunction(std::move(function))
    {
        const auto& declared = mBlueprint->parameters;
        for (unsigned i = 0; i < mFunction->GetParameterCount(); ++i)
        {
            const std::string_view name = mFunction->GetParameterName(i);
            const auto found = std::find_if(declared.begin(), declared.end(),
                                            [&](const CommandParameterBP& p) { return p.name == name; });
            mPositions.push_back(found == declared.end() ? -1 : int(found - declared.begin()));
        }
    }

    unsigned GetParameterCount() const override { return unsigned(mBlueprint->parameters.size()); }
    const char* GetParameterName(unsigned index) const override
    {
        return index < GetParameterCount() ? mBlueprint->parameters[index].name.c_str() : nullptr;
    }
    void Execute(const CommandParameters& parameters, float lateness, Context* context, Data* data) override
    {
        mFunction->Execute({parameters.GetCommand(), context, &mPositions}, lateness, context, data);
    }

private:
    std::shared_ptr<const CommandBP> mBlueprint;
    std::unique_ptr<CommandFunction> mFunction;
    std::vector<int> mPositions; // in the declaration, for each parameter of the function
};

std::string ReadText(const LuaConfig& config, const char* name)
{
    std::string text;
    config.GetString(name, text);
    return text;
}

CommandParameterBP ReadParameter(LuaConfig& config)
{
    CommandParameterBP parameter;
    parameter.name = ReadText(config, "name");
    parameter.help = ReadText(config, "help");
    parameter.defaultValue = ReadText(config, "default");
    if (config.TableExists("values") && config.PushTable("values"))
    {
        for (auto value = config.IterateBegin(); value != config.IterateEnd(); ++value)
        {
            value.GetString(parameter.values.emplace_back());
        }
        config.PopTable();
    }
    parameter.valueType = ReadText(config, "value_type");
    parameter.browsePath = ReadText(config, "value_browsepath");
    parameter.finalBrowsePath = ReadText(config, "value_browsepath_final");
    return parameter;
}

/// An entry without a name declares nothing, but keeps its place.
CommandBP ReadBlueprint(LuaConfig& config)
{
    CommandBP blueprint;
    if (!config.GetString("name", blueprint.name))
    {
        return blueprint;
    }
    blueprint.help = ReadText(config, "help");
    if (config.TableExists("parameters") && config.PushTable("parameters"))
    {
        for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
        {
            CommandParameterBP& parameter = blueprint.parameters.emplace_back();
            if (entry.GetType() == LuaConfig::Table && config.PushTable(entry.GetName()))
            {
                parameter = ReadParameter(config);
                config.PopTable();
            }
        }
        config.PopTable();
    }
    return blueprint;
}

/// The first parameter of the function that is not the declared one at its place, -1 when all are.
int FindMismatch(const CommandFunction& function, const CommandBP& blueprint)
{
    for (unsigned i = 0; i < function.GetParameterCount(); ++i)
    {
        if (blueprint.parameters[i].name != function.GetParameterName(i))
        {
            return int(i);
        }
    }
    return -1;
}
}

Key CommandParameters::GetKey(unsigned index) const
{
    if (mRemap)
    {
        if (index >= mRemap->size() || (*mRemap)[index] < 0)
        {
            return Key::INVALID;
        }
        index = unsigned((*mRemap)[index]);
    }
    if (index >= mCommand.values.size())
    {
        return Key::INVALID;
    }
    const Command::Value& value = mCommand.values[index];
    return value.reference != Key::INVALID && mContext ? mContext->GetAlias(value.reference) : value.literal;
}

float CommandParameters::GetNumber(unsigned index) const
{
    return float(Crt::Atof(GetText(GetKey(index))));
}

CommandBPDatabase::~CommandBPDatabase() = default;

bool CommandBPDatabase::Setup(std::string_view root)
{
    if (!theDatabase)
    {
        std::unique_ptr<CommandBPDatabase> database(new CommandBPDatabase);
        if (!database->Load(std::string(root) + "CommandBPDatabase.lua"))
        {
            return false;
        }
        theDatabase = std::move(database);
        RegisterDataCommands(*theDatabase);
    }
    ++theUsers;
    return true;
}

void CommandBPDatabase::Shutdown()
{
    if (theUsers > 0 && --theUsers == 0)
    {
        theDatabase.reset();
    }
}

CommandBPDatabase* CommandBPDatabase::Instance()
{
    return theDatabase.get();
}

bool CommandBPDatabase::Load(const std::string& path)
{
    DataFile config(path);
    if (!config.IsLoaded())
    {
        dbTracef("CommandBPDatabase : [%s] is not a proper .lua file.", path);
        return false;
    }
    if (!config.TableExists(tableName) || !config.PushTable(tableName))
    {
        dbTracef("CommandBPDatabase : [%s] does not contain [%s].", path, tableName);
        return false;
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        if (entry.GetType() != LuaConfig::Table || !config.PushTable(entry.GetName()))
        {
            dbTracef("CommandBPDatabase : [%s] has an invalid section called '%s'.", path, entry.GetName());
            continue;
        }
        mBlueprints.push_back(std::make_shared<CommandBP>(ReadBlueprint(config)));
        config.PopTable();
    }
    config.PopTable();
    config.TellUnread();
    return true;
}

std::shared_ptr<const CommandBP> CommandBPDatabase::FindCommandBP(std::string_view name) const
{
    const std::lock_guard lock(mBlueprintLock);
    const auto found = std::find_if(mBlueprints.begin(), mBlueprints.end(),
                                    [&](const auto& blueprint) { return blueprint->name == name; });
    return found == mBlueprints.end() ? nullptr : *found;
}

std::shared_ptr<const CommandBP> CommandBPDatabase::AddDummyCommand(std::string_view name,
                                                                    uint32_t parameterCount)
{
    CommandBP dummy;
    dummy.name = name;
    dummy.help = "Dummy : command is missing from CommandBPDatabase.lua file.";
    dummy.parameters.resize(parameterCount);
    for (uint32_t i = 0; i < parameterCount; ++i)
    {
        dummy.parameters[i].name = "Parameter " + std::to_string(i);
    }
    const std::lock_guard lock(mBlueprintLock);
    return mBlueprints.emplace_back(std::make_shared<CommandBP>(std::move(dummy)));
}

int CommandBPDatabase::RegisterFunction(const char* name, std::unique_ptr<CommandFunction> function)
{
    const std::shared_ptr<const CommandBP> blueprint = FindCommandBP(name);
    if (!blueprint)
    {
        dbTracef("CommandBPDatabase - Unable to register function [%s] due to missing CommandBP.", name);
        return 0;
    }
    const unsigned count = function->GetParameterCount(), declared = unsigned(blueprint->parameters.size());
    if (count != declared)
    {
        dbWarningfAux(
            art, "CommandBPDatabase - Remapping function [%s] due to mismatched parameter count [%d != %d].",
            name, count, declared);
        function = std::make_unique<FunctionRemap>(blueprint, std::move(function));
    }
    else if (const int i = FindMismatch(*function, *blueprint); i >= 0)
    {
        dbWarningfAux(art,
                      "CommandBPDatabase - Remapping function [%s] due to mismatched parameter #[%d] : [%s].",
                      name, i, function->GetParameterName(unsigned(i)));
        function = std::make_unique<FunctionRemap>(blueprint, std::move(function));
    }

    auto found = std::find_if(mRegistrations.begin(), mRegistrations.end(),
                              [&](const Registration& registration) { return registration.name == name; });
    if (found == mRegistrations.end())
    {
        found = mRegistrations.insert(found, {name, nullptr, 0});
    }
    found->function = std::move(function);
    found->id = mNextId++;
    return found->id;
}

void CommandBPDatabase::UnregisterFunction(const char* name, int id)
{
    std::erase_if(mRegistrations, [&](const Registration& registration) {
        return registration.id == id && registration.name == name;
    });
}

CommandFunction* CommandBPDatabase::FindFunction(std::string_view name) const
{
    const auto found =
        std::find_if(mRegistrations.begin(), mRegistrations.end(),
                     [&](const Registration& registration) { return registration.name == name; });
    return found == mRegistrations.end() ? nullptr : found->function.get();
}

void CommandBPDatabase::ExecuteFunction(const Command& command, float lateness, Context* context,
                                        Data* data) const
{
    if (CommandFunction* function = FindFunction(command.GetName()))
    {
        function->Execute({command, context}, lateness, context, data);
    }
}

bool CommandBPDatabase::PrecacheFunction(const Command& command, const char* source) const
{
    CommandFunction* function = FindFunction(command.GetName());
    return !function || function->Precache(command, source);
}

void CommandBPDatabase::SetFunctionSuppressed(std::string_view name, bool isSuppressed) const
{
    if (CommandFunction* function = FindFunction(name))
    {
        function->SetSuppressed(isSuppressed);
    }
}

bool CommandBPDatabase::FunctionIsImmediate(std::string_view name) const
{
    const CommandFunction* function = FindFunction(name);
    return !function || function->IsImmediate();
}
}
