#include "dca/Action.h"

#include <algorithm>

#include "dca/ActionDatabase.h"
#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/fault/Fault.h"

namespace dca
{
namespace
{
constexpr uint32_t actionChunk = dbChannel("ACTN"), actionVersion = 3, firstUsableVersion = 2;
constexpr uint32_t containerChunk = dbChannel("ACTC"), containerVersion = 1;
constexpr uint32_t art = dbChannel("ART");

constexpr uint32_t maxParameters = 128;

int FindParameter(const CommandBP& blueprint, std::string_view name, size_t likely)
{
    const auto& parameters = blueprint.parameters;
    if (likely < parameters.size() && parameters[likely].name == name)
    {
        return int(likely);
    }
    const auto found =
        std::find_if(parameters.begin(), parameters.end(), [&](const auto& p) { return p.name == name; });
    return found == parameters.end() ? -1 : int(found - parameters.begin());
}

std::shared_ptr<const CommandBP> FindBlueprint(const std::string& name, uint32_t parameterCount)
{
    CommandBPDatabase* database = CommandBPDatabase::Instance();
    if (!database)
    {
        throw Chunky::Exception("actions can't be read before the commands are known");
    }
    if (std::shared_ptr<const CommandBP> blueprint = database->FindCommandBP(name))
    {
        return blueprint;
    }
    dbWarningfAux(art,
                  "Unable to find command [%s].  Adding dummy in it's place.  Please remove references to "
                  "this command.",
                  name);
    return database->AddDummyCommand(name, parameterCount);
}

Command ReadCommand(Chunky& chunky, uint32_t version)
{
    std::string name, text;
    chunky.ReadString(name);
    const uint32_t count = chunky.ReadCount(8);
    if (count > maxParameters)
    {
        throw Chunky::Exception("command " + name + " has too many parameters", Chunky::Exception::BadData);
    }

    Command command;
    command.blueprint = FindBlueprint(name, count);
    const auto& parameters = command.blueprint->parameters;
    command.values.resize(parameters.size());
    std::vector<bool> isGiven(parameters.size());
    for (uint32_t i = 0; i < count; ++i)
    {
        std::string parameter;
        chunky.ReadString(parameter);
        chunky.ReadString(text);
        const int at =
            FindParameter(*command.blueprint, parameter, count == parameters.size() ? i : maxParameters);
        if (at < 0)
        {
            dbWarningfAux(
                art,
                "Unable to find parameter [%s] in command [%s].  Saving this file will lose the data "
                "from this parameter.",
                parameter, name);
            continue;
        }
        command.values[size_t(at)] = Command::MakeValue(text);
        isGiven[size_t(at)] = true;
    }
    for (size_t i = 0; i < parameters.size(); ++i)
    {
        if (!isGiven[i])
        {
            command.values[i] = Command::MakeValue(parameters[i].defaultValue);
        }
    }
    command.time = version >= 3 ? chunky.ReadF32() : 0;
    return command;
}
}

Command::Value Command::MakeValue(std::string_view text)
{
    return {GetKey(text), text.starts_with('%') ? GetKey(text.substr(1)) : Key::INVALID};
}

Action::Action() : Action(Key::INVALID, {}) {}

Action::Action(Key name, std::vector<Command> commands)
    : mName(name), mCommands(std::make_shared<const std::vector<Command>>(std::move(commands)))
{}

bool Action::Load(Chunky& chunky)
{
    const Chunky::ChunkHeader header = chunky.ReadDataChunk(actionChunk, actionVersion);
    const uint32_t version = header.GetVersion();
    if (version < firstUsableVersion)
    {
        chunky.PopChunk();
        return false;
    }
    std::vector<Command> commands;
    for (uint32_t left = chunky.ReadCount(8); left > 0; --left)
    {
        commands.push_back(ReadCommand(chunky, version));
    }
    chunky.PopChunk();
    *this = Action(GetKey(header.GetName()), std::move(commands));
    return true;
}

void Action::Save(Chunky& chunky) const
{
    chunky.WriteDataChunkName(actionChunk, actionVersion, GetText(mName).data());
    chunky.WriteU32(uint32_t(mCommands->size()));
    for (const Command& command : *mCommands)
    {
        SaveCommand(command, chunky);
    }
    chunky.PopChunk();
}

void Action::SaveCommand(const Command& command, Chunky& chunky)
{
    const std::vector<CommandParameterBP>& parameters = command.blueprint->parameters;
    chunky.WriteString(std::string_view(command.GetName()));
    chunky.WriteU32(uint32_t(parameters.size()));
    for (size_t i = 0; i < parameters.size(); ++i)
    {
        chunky.WriteString(std::string_view(parameters[i].name));
        WriteKey(chunky, i < command.values.size() ? command.values[i].literal : Key::INVALID);
    }
    chunky.WriteF32(command.time);
}

const Command& Action::GetCommand(size_t index) const
{
    if (index >= GetCommandCount())
    {
        dbFatal(__FILE__, __LINE__, "Invalid index [%d] specified for range [%d].", int(index),
                int(GetCommandCount()));
    }
    return (*mCommands)[index];
}

bool Action::Precache(const char* source) const
{
    const CommandBPDatabase* database = CommandBPDatabase::Instance();
    bool succeeded = true;
    for (const Command& command : *mCommands)
    {
        succeeded = (!database || database->PrecacheFunction(command, source)) && succeeded;
    }
    return succeeded;
}

void ActionContainer::CheckIndex(size_t index) const
{
    if (index >= mActions.size())
    {
        dbFatal(__FILE__, __LINE__, "Invalid index for ActionContainer.");
    }
}

void ActionContainer::AddAction(Action action)
{
    mActions.push_back(std::move(action));
}

void ActionContainer::SetAction(size_t index, Action action)
{
    CheckIndex(index);
    mActions[index] = std::move(action);
}

void ActionContainer::RemoveAction(size_t index)
{
    CheckIndex(index);
    mActions.erase(mActions.begin() + ptrdiff_t(index));
}

void ActionContainer::Clear()
{
    mActions.clear();
}

const Action* ActionContainer::FindAction(Key name) const
{
    const auto found =
        std::find_if(mActions.begin(), mActions.end(), [=](const Action& a) { return a.GetName() == name; });
    return found == mActions.end() ? nullptr : &*found;
}

Action* ActionContainer::FindAction(Key name)
{
    return const_cast<Action*>(std::as_const(*this).FindAction(name));
}

bool ActionContainer::StartAction(Key name, Context& context, Data* data, float timeOffset) const
{
    const Action* action = name == Key::INVALID ? nullptr : FindAction(name);
    if (action)
    {
        context.StartAction(*action, data, timeOffset);
    }
    return action;
}

bool ActionContainer::TriggerAction(Key name, Context& context, Data* data, float timeOffset) const
{
    if (name == Key::INVALID || StartAction(name, context, data, timeOffset))
    {
        return name != Key::INVALID;
    }
    ActionDatabase* database = ActionDatabase::Instance();
    return database && database->StartAction(name, context, data, timeOffset);
}

bool ActionContainer::PrecacheAll(const char* source) const
{
    bool succeeded = true;
    for (const Action& action : mActions)
    {
        succeeded = action.Precache(source) && succeeded;
    }
    return succeeded;
}

void ActionContainer::Load(Chunky& chunky)
{
    chunky.ReadFolderChunk(containerChunk, containerVersion);
    for (Chunky::ChunkHeader next; chunky.PeekNextChunk(next);)
    {
        Action action;
        if (next.GetID() == actionChunk && action.Load(chunky))
        {
            AddAction(std::move(action));
        }
    }
    chunky.PopChunk();
}

void ActionContainer::Save(Chunky& chunky) const
{
    chunky.WriteFolderChunk(containerChunk, containerVersion);
    for (const Action& action : mActions)
    {
        action.Save(chunky);
    }
    chunky.PopChunk();
}
}
