#include "dca/CommandGroup.h"

#include "dca/CommandDatabase.h"
#include "kits/fault/Assert.h"

namespace dca
{
void CommandGroup::Add(const char* name, std::unique_ptr<CommandFunction> function)
{
    Assert(CommandBPDatabase::Instance());
    mIds.emplace_back(name, CommandBPDatabase::Instance()->RegisterFunction(name, std::move(function)));
}

void CommandGroup::Unregister()
{
    for (; !mIds.empty(); mIds.pop_back())
    {
        if (CommandBPDatabase* database = CommandBPDatabase::Instance())
        {
            database->UnregisterFunction(mIds.back().first, mIds.back().second);
        }
    }
}
}
