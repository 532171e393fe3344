#pragma once

namespace dca
{
class CommandGroup;
}

namespace Dirt
{
/// "decal_attach" and "decal_orphan". Nothing happens without a database of commands.
void RegisterDecalCommands(dca::CommandGroup& group);
}
