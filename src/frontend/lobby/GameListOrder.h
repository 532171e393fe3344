#pragma once

#include <vector>

#include "net/features/MatchInfo.h"

/// By which column the browser sorts its games, and which way.
struct GameListOrder
{
    enum Column : int
    {
        Name,
        Map,
        Players,
        MaxPlayers,
        Performance,
        Ping, // games without a usable one come last, either way
        ColumnCount,
        Unsorted = ColumnCount
    };

    /// The first click on a column sorts upwards, further ones turn the order round.
    void Toggle(Column clicked);

    /// Games that are equal keep their order, so that the list doesn't jump.
    void Sort(std::vector<Net::AdvertisementInfo>& games) const;

    Column column = Unsorted;
    bool isAscending = true;
};
