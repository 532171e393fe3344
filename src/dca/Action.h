#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dca/CommandDatabase.h"
#include "kits/core/Dictionary.h"

class Chunky;

namespace dca
{
/// One command of an action, with its moment and its parameters.
struct Command
{
    struct Value
    {
        Key literal;   // the text as stored
        Key reference; // what follows a leading '%', else INVALID
    };

    static Value MakeValue(std::string_view text);

    const std::string& GetName() const { return blueprint->name; }

    std::shared_ptr<const CommandBP> blueprint;
    float time = 0;            // seconds after the start of the action
    std::vector<Value> values; // in the order of the blueprint's parameters
};

/// A named row of commands in time. Copies share the commands, which never change: what runs goes on
/// undisturbed while its action is loaded anew or removed.
class Action
{
public:
    Action();
    Action(Key name, std::vector<Command> commands);

    Key GetName() const { return mName; }
    void SetName(Key name) { mName = name; }
    const std::vector<Command>& GetCommands() const { return *mCommands; }
    size_t GetCommandCount() const { return mCommands->size(); }
    const Command& GetCommand(size_t index) const; // fatal out of range

    /// An ACTN chunk. Unknown commands and parameters are warned about; a broken chunk throws and changes
    /// nothing. False: the chunk is too old to be used.
    bool Load(Chunky& chunky);
    void Save(Chunky& chunky) const;

    /// Into the open chunk, with the parameters of its blueprint: values that it lacks are empty.
    static void SaveCommand(const Command& command, Chunky& chunky);

    /// Loads ahead of time what the commands will need. All of them are asked.
    bool Precache(const char* source) const;

private:
    Key mName;
    std::shared_ptr<const std::vector<Command>> mCommands; // never null
};

/// The actions of one model, or of another owner.
class ActionContainer
{
public:
    void AddAction(Action action);
    void SetAction(size_t index, Action action);
    void RemoveAction(size_t index);
    void Clear();

    const std::vector<Action>& GetActions() const { return mActions; }

    /// The first of that name, or null. Valid until the container changes.
    const Action* FindAction(Key name) const;
    Action* FindAction(Key name);

    /// False for unknown names. The offset in seconds delays all commands.
    bool StartAction(Key name, Context& context, Data* data, float timeOffset = 0) const;

    /// The same, and looks into the global actions for what is not here.
    bool TriggerAction(Key name, Context& context, Data* data, float timeOffset = 0) const;

    bool PrecacheAll(const char* source) const;

    /// Adds the actions of an ACTC folder.
    void Load(Chunky& chunky);
    void Save(Chunky& chunky) const;

private:
    void CheckIndex(size_t index) const;

    std::vector<Action> mActions;
};
}
