#pragma once

#include <cstdint>
#include <vector>

#include "net/features/MatchInfo.h"

namespace Net
{

struct SessionFoundEvent;

/// The games that have made themselves heard on the local network, in that order.
class LanGames
{
public:
    /// True when the list has changed. What is no game is dropped.
    bool Add(const SessionFoundEvent& found);
    /// Removes one game that has fallen silent. False: there is none.
    bool ExpireOne();

    std::vector<AdvertisementInfo> GetGames() const;

private:
    struct Record
    {
        AdvertisementInfo game;
        ByteVector bytes;
        int64_t arrival; // seconds since 1970
    };

    std::vector<Record> mRecords;
};

}
