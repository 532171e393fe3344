#include "match/peers/PlayerText.h"

#include "match/setup/GameInfo.h"
#include "net/features/MatchInfo.h"

std::string DescribePlayer(const GameInfo& info, StationId station)
{
    const GameInfo::PlayerSlot* slot = info.FindHuman(station);
    if (!slot)
    {
        return {};
    }
    Net::PlayerInfo player;
    player.user = UserId(slot->profileId);
    player.station = station;
    player.name = slot->name;
    return player.ToString();
}
