#pragma once

#include "kits/world/Player.h"

namespace Halvorn
{
/// Numbers of what players have.
enum Resource : int
{
    Supplies = 0,
    VictoryPoints = 1 ///< equal for all players of a team
};

/// A player who has lost when nothing is left that could be killed. One who never had anything is still to
/// come.
class MatchPlayer final : public Player
{
public:
    explicit MatchPlayer(uint32_t id) : Player(id) {}

    void Update(World&) override;
    void SaveExtra(Chunky&) override;
    void LoadExtra(Chunky&) override;

private:
    bool mWasArmed = false;
};
}
