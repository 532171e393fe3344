#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "kits/calc/Types.h"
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
        std::optional<Math::Vector3f> place; // marked on the ground and the maps

        bool operator==(const Goal&) const = default;
    };

    /// Texts that stand below the result; 0: the game says what it knows. Told as the match ends, so not
    /// saved.
    struct Reason
    {
        int won = 0, lost = 0;
    };

    Goal goal;
    Reason reason;
    bool hidesSupplies = false;          // and what they buy
    bool replacesLosses = false;         // so nobody is beaten while his side fights on
    std::set<uint32_t> restingComputers; // players
    std::map<uint32_t, uint32_t> levels; // of computer players, who save theirs themselves

    /// Bare values, without a chunk of their own.
    void Save(Chunky&) const;
    void Load(Chunky&, uint32_t version);
};

/// What scripts can ask about the rules of the game:
///
///   Player_GetSupplies(p)            Player_GetVictoryPoints(p)
///   Player_CountSupplyPoints(p)      of his side
///   Entity_GetOwner(e)               Player_GetRace(p), counted as in the module file from 0
///   Player_IsHuman(p)                as the match was set up, also when he has left since
///   Player_HasHeadquarters(p)        Player_Sees(p, place), he or somebody of his side
///   Mission_HideSupplies(on)         and the buttons that spend them
///   Mission_ReplaceLosses(on)        the script does so; players are told that help is coming
///   Marker_GetOwner(m)               who holds the supply point there
///   Mission_SetGoal(text, number, count, place)   stays on the screen; count and place may be left out
///   Mission_SetReason(won, lost)     what the winners and the losers read below the result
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
