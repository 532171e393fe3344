#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "kits/core/Dictionary.h"

namespace dca
{
class Context;
class Data;
struct Command;

/// One parameter of a command. Only name and default matter to the game, the rest helps editors.
struct CommandParameterBP
{
    std::string name, help, defaultValue;
    std::vector<std::string> values; // the sensible ones
    std::string valueType, browsePath, finalBrowsePath;
};

/// What a command is called and which parameters action files may give it.
struct CommandBP
{
    std::string name, help;
    std::vector<CommandParameterBP> parameters;
};

/// How a running command reads its parameters, in the numbering of its function.
class CommandParameters
{
public:
    /// remap: for each parameter of the function its position in the command, -1 for none.
    CommandParameters(const Command& command, const Context* context, const std::vector<int>* remap = nullptr)
        : mCommand(command), mContext(context), mRemap(remap)
    {}

    /// A value "%name" is what the context's alias of that name says, and "" when there is none. INVALID: the
    /// command has no such parameter.
    Key GetKey(unsigned index) const;

    /// Text that is no number, and a parameter that is not there, give 0.
    float GetNumber(unsigned index) const;

    const Command& GetCommand() const { return mCommand; }

private:
    const Command& mCommand;
    const Context* mContext;
    const std::vector<int>* mRemap;
};

/// What a command does. Derive from it and register an object under the command's name.
class CommandFunction
{
public:
    virtual ~CommandFunction() = default;

    virtual unsigned GetParameterCount() const = 0;
    virtual const char* GetParameterName(unsigned index) const = 0;

    /// lateness: seconds since the moment at which the command was due.
    virtual void Execute(const CommandParameters& parameters, float lateness, Context* context,
                         Data* data) = 0;

    /// Loads ahead of time what the command will need. The source is for messages.
    virtual bool Precache(const Command&, const char* /*source*/) { return true; }

    /// Leave out what does not last, while a film jumps in time.
    virtual void SetSuppressed(bool) {}

    /// Whether it may run while its context defers, which may be on a worker thread.
    virtual bool IsImmediate() const { return false; }
};

/// All commands that actions are made of: what the data file declares, and the functions that carry them out.
///
/// Functions are registered and removed on the main thread while no object is being updated. The rest may be
/// called from any thread.
class CommandBPDatabase
{
public:
    /// Loads "CommandBPDatabase.lua" below the root and registers the data commands. Further calls only
    /// count; the database goes with the last Shutdown.
    static bool Setup(std::string_view root);
    static void Shutdown();

    /// Null before Setup and after the last Shutdown.
    static CommandBPDatabase* Instance();

    /// Null when no such command is declared.
    std::shared_ptr<const CommandBP> FindCommandBP(std::string_view name) const;

    /// Declares a command that an action names and the data file lacks.
    std::shared_ptr<const CommandBP> AddDummyCommand(std::string_view name, uint32_t parameterCount);

    /// Replaces an earlier function of that name. A function whose parameters are not those of the
    /// declaration gets them by name. The answer is for UnregisterFunction; 0: no such command is declared.
    int RegisterFunction(const char* name, std::unique_ptr<CommandFunction> function);

    /// Without effect when the name was registered anew since.
    void UnregisterFunction(const char* name, int id);

    /// Null for a command without function.
    CommandFunction* FindFunction(std::string_view name) const;

    /// These do nothing, or answer true, for a command without function.
    void ExecuteFunction(const Command& command, float lateness, Context* context, Data* data) const;
    bool PrecacheFunction(const Command& command, const char* source) const;
    void SetFunctionSuppressed(std::string_view name, bool isSuppressed) const;
    bool FunctionIsImmediate(std::string_view name) const;

    CommandBPDatabase(const CommandBPDatabase&) = delete;
    CommandBPDatabase& operator=(const CommandBPDatabase&) = delete;
    ~CommandBPDatabase();

private:
    struct Registration
    {
        std::string name;
        std::unique_ptr<CommandFunction> function;
        int id;
    };

    CommandBPDatabase() = default;
    bool Load(const std::string& path);

    mutable std::mutex mBlueprintLock; // actions that are loaded on demand add dummies
    std::vector<std::shared_ptr<const CommandBP>> mBlueprints;
    std::vector<Registration> mRegistrations;
    int mNextId = 1;
};
}
