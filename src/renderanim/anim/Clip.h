#pragma once
class Chunky;
namespace raclip
{
class CmdBase;
CmdBase* ReadCommand(Chunky&); // peeks; no chunk or unknown id: null, nothing read
void RegisterReaders();        // the eight ids, explicit call at start-up
}
