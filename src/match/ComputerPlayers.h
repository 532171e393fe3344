#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/pack/AIInterface.h"

class GameObj;

/// The computer players that this machine runs for a match. They give their orders as people do, so the other
/// machines need not know them.
class ComputerPlayers
{
public:
    explicit ComputerPlayers(GameObj& match) : mMatch(match) {}

    // Those of the setup, in the order of their slots, on which saved games rely.

    void Create();
    void Start();
    void Stop();
    void Destroy();

    // Others, who begin at once.

    void Add(uint32_t simPlayerId, GameAI::StartMode mode);
    void Remove(uint32_t simPlayerId);
    bool Contains(uint32_t simPlayerId) const { return Find(simPlayerId); }

    /// Goes on for a player whose station is gone. mode: TakenOverHuman or TakenOverAI.
    void TakeOver(uint32_t simPlayerId, GameAI::StartMode mode);

    /// After each run of simulated frames. simSeconds: since the match began.
    void Update(float simSeconds);

    // In saved games.

    void Save(Chunky& out) const;
    void Load(Chunky& in);

private:
    GameAI* Find(uint32_t simPlayerId) const; // null: none plays for him
    GameAI& Append();

    GameObj& mMatch;
    std::vector<std::unique_ptr<GameAI>> mPlayers;
};
