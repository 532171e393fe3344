#pragma once

#include <vector>

#include "kits/calc/Types.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/world/WorldCommand.h"

namespace Halvorn
{
/// Writes the commands of one player, for his hands and for computer players.
class PlayerOrders
{
public:
    PlayerOrders(CommandInterface& commands, Player& player) : mCommands(commands), mPlayer(player) {}

    /// append: after what the squads are doing. Without receivers nothing is sent.
    void Move(const std::vector<Squad*>&, Math::Vector2f place, bool append = false);
    void AttackMove(const std::vector<Squad*>&, Math::Vector2f place, bool append = false);
    void Attack(const std::vector<Squad*>&, const Entity& target, bool append = false);
    void Stop(const std::vector<Squad*>&);

    void Produce(Entity& building, uint8_t index);
    void CancelProduction(Entity& building, uint8_t place);
    void SetRallyPoint(Entity& building, Math::Vector2f place);

private:
    void SendToPlace(StandardCommand, std::vector<Squad*>, Math::Vector2f place, bool append);
    void Send(StandardCommand, std::vector<WorldCommandReceiver*>, const std::vector<uint8_t>& data,
              bool append);

    CommandInterface& mCommands;
    Player& mPlayer;
};
}
