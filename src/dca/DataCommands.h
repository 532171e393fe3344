#pragma once

namespace dca
{
class CommandBPDatabase;

/// Registers the commands that act on the data of the object that runs them: triggerevent, setstate,
/// setvariable, setrandomvariable and addtovariable.
void RegisterDataCommands(CommandBPDatabase& database);
}
