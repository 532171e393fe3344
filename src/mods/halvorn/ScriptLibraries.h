#pragma once

#include <map>
#include <memory>
#include <set>
#include <vector>

#include "kits/script/LuaBinding.h"

class Chunky;

namespace Halvorn
{
class ComputerPlayer;
class Hud;
class Simulation;

/// What a mission's script has told the HUD and the computer players. It says it only now and then, so a
/// saved game holds all of it.
struct Direction
{
    struct Goal
    {
        int text = 0;   // 0: none
        int number = 0; // the text's first argument as it is, its second as minutes and seconds
        int count = 0;  // its third

        bool operator==(const Goal&) const = default;
    };

    Goal goal;
    bool hidesSupplies = false;          // and what they buy
    bool replacesLosses = false;         // so nobody is beaten while his side fights on
    std::set<uint32_t> restingComputers; // players
    std::map<uint32_t, uint32_t> levels; // of computer players, who save theirs themselves

    /// Bare values, without a chunk of their own.
    void Save(Chunky&) const;
    void Load(Chunky&, bool hasCount, bool hasReplacing);
};

/// What scripts can ask about the rules of the game:
///
///   Player_GetSupplies(p)            Player_GetVictoryPoints(p)
///   Player_CountSupplyPoints(p)      of his side
///   Entity_GetOwner(e)               Player_GetRace(p), counted as in the module file from 0
///   Player_IsHuman(p)                as the match was set up, also when he has left since
///   Player_HasHeadquarters(p)
///   Mission_HideSupplies(on)         and the buttons that spend them
///   Mission_ReplaceLosses(on)        the script does so; players are told that help is coming
///   Mission_SetGoal(text, number, count)   stays on the screen; the count may be left out
///   Mission_RestComputer(p, on)      his squads do what the script says and no more
///   Mission_SetLevel(p, level)       how well a computer plays, from 0 for easy to 3 for expert
///
/// In the console also World_GetPlayerAt(i), which missions have anyway.
class MissionLibrary final : public LuaLibrary
{
public:
    MissionLibrary(const Simulation& simulation, Direction& direction)
        : mSimulation(simulation), mDirection(direction)
    {}
    bool RegisterFunctions(LuaConfig&) override;

private:
    const Simulation& mSimulation;
    Direction& mDirection;
};

/// AI_SetEnabled(p, on): a computer player that is off does nothing.
class AILibrary final : public LuaLibrary
{
public:
    explicit AILibrary(std::shared_ptr<std::vector<ComputerPlayer*>> all) : mAll(std::move(all)) {}
    bool RegisterFunctions(LuaConfig&) override;

private:
    std::shared_ptr<std::vector<ComputerPlayer*>> mAll;
};

/// Hud_SetVisible(on)
class HudLibrary final : public LuaLibrary
{
public:
    explicit HudLibrary(Hud& hud) : mHud(hud) {}
    bool RegisterFunctions(LuaConfig&) override;

private:
    Hud& mHud;
};
}
