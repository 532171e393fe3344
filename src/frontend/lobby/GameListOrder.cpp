#include "frontend/lobby/GameListOrder.h"

#include "frontend/setup/Lobby.h"

namespace
{
using Game = Net::AdvertisementInfo;

template<class Key> void SortGamesBy(std::vector<Game>& games, bool isAscending, Key key)
{
    std::stable_sort(games.begin(), games.end(), [&](const Game& a, const Game& b) {
        return isAscending ? key(a) < key(b) : key(b) < key(a);
    });
}

// The keys.

std::u16string_view SortGamesName(const Game& game)
{
    return game.name;
}

std::u16string_view SortGamesMap(const Game& game)
{
    return game.mapName;
}

ptrdiff_t SortGamesPlayers(const Game& game)
{
    return std::ranges::count_if(game.slots, Lobby::HoldsHuman);
}

int32_t SortGamesMaxPlayers(const Game& game)
{
    return int32_t(game.maxPlayers);
}

uint16_t SortGamesPerf(const Game& game)
{
    return Net::GetHighestSlotReportedValue(game.slots);
}

/// Of equal pings a measured one is the smaller.
std::pair<uint16_t, bool> SortGamesPing(const Game& game)
{
    bool isEstimated = false;
    const uint16_t ping = Net::GetHighestSlotPing(game.slots, isEstimated);
    return {ping, isEstimated};
}

bool HasUsablePing(const Game& game)
{
    const uint16_t ping = SortGamesPing(game).first;
    return ping != 0 && ping != Net::SlotInfo::Unreachable;
}
}

void GameListOrder::Toggle(Column clicked)
{
    isAscending = column != clicked || !isAscending;
    column = clicked;
}

void GameListOrder::Sort(std::vector<Game>& games) const
{
    switch (column)
    {
    case Name:
        SortGamesBy(games, isAscending, SortGamesName);
        break;
    case Map:
        SortGamesBy(games, isAscending, SortGamesMap);
        break;
    case Players:
        SortGamesBy(games, isAscending, SortGamesPlayers);
        break;
    case MaxPlayers:
        SortGamesBy(games, isAscending, SortGamesMaxPlayers);
        break;
    case Performance:
        SortGamesBy(games, isAscending, SortGamesPerf);
        break;
    case Ping:
        SortGamesBy(games, isAscending, SortGamesPing);
        std::stable_partition(games.begin(), games.end(), HasUsablePing);
        break;
    case Unsorted:
        break;
    }
}
