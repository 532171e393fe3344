#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace dca
{
class CommandFunction;

/// Commands that come and go together.
class CommandGroup
{
public:
    /// The database of commands must exist. The name is kept, not copied.
    void Add(const char* name, std::unique_ptr<CommandFunction> function);

    /// The last one first. Harmless once the database has gone.
    void Unregister();

private:
    std::vector<std::pair<const char*, int>> mIds;
};
}
