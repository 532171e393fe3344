#pragma once

#include "mods/halvorn/ComputerPlayer.h"
#include "mods/halvorn/ScriptLibraries.h"

namespace Halvorn
{
/// Makes the computer players of a match.
class ComputerPlayerFactory final : public DLLAIInterface
{
public:
    explicit ComputerPlayerFactory(const Simulation& simulation)
        : mSimulation(simulation), mAll(std::make_shared<ComputerPlayer::List>()), mConsole(mAll)
    {}

    GameAI* CreateAI(CommandInterface* commands) override
    {
        return new ComputerPlayer(mSimulation, commands, mAll);
    }
    void RegisterLibraries(LuaConfig& console) override { mConsole.RegisterFunctions(console); }
    void UnregisterLibraries(LuaConfig& console) override { mConsole.UnregisterFunctions(console); }

private:
    const Simulation& mSimulation;
    std::shared_ptr<ComputerPlayer::List> mAll;
    AILibrary mConsole;
};
}
