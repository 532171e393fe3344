#pragma once

#include "kits/world/Player.h"

namespace Halvorn
{
/// Numbers of what players have.
enum Resource : int
{
    Supplies = 0,
    VictoryPoints = 1 // equal for all players of a team
};

/// A player who has lost when his side has nothing left that could be killed: one who lost all before his
/// allies did watches them, and wins with them. One who never had anything is still to come.
class MatchPlayer final : public Player
{
public:
    explicit MatchPlayer(uint32_t id) : Player(id) {}

    void Update(World&) override;
    void SaveExtra(Chunky&) override;
    void LoadExtra(Chunky&) override;

    /// Gone, but not beaten.
    static bool HasLeft(const Player&);
    /// Squads, buildings, supply points and supplies.
    static void GiveAll(Player& from, Player& to);

private:
    Player* FindArmedAlly(World&) const;

    bool mWasArmed = false;
};
}
