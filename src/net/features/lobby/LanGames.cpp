#include "net/features/lobby/LanGames.h"

#include <algorithm>

#include "kits/host/Time.h"
#include "net/features/lobby/MatchMessage.h"
#include "net/session/SessionEvent.h"

namespace Net
{

namespace
{
constexpr int64_t LanGameLifetime = 10; // seconds

// Anybody on the network can announce anything, and each change copies the list.
constexpr size_t MaxLanGames = 256;
}

bool LanGames::Add(const SessionFoundEvent& found)
{
    Record record{{}, found.sessionData, found.foundTime};
    AdvertisementInfo& game = record.game;
    ByteReader reader(record.bytes);
    if (!game.Read(reader) || game.version != AdvertisementInfo::Version || game.slots.size() > MaxSeats)
    {
        return false;
    }
    game.matchId = found.sessionId;
    game.url = found.address;
    game.service = AdvertisementInfo::Service::LocalNetwork;

    const auto old =
        std::ranges::find(mRecords, game.matchId, [](const Record& one) { return one.game.matchId; });
    if (old != mRecords.end())
    {
        const bool hasChanged = old->bytes != record.bytes || old->game.url != game.url;
        *old = std::move(record);
        return hasChanged;
    }
    if (mRecords.size() == MaxLanGames)
    {
        return false;
    }
    mRecords.push_back(std::move(record));
    return true;
}

bool LanGames::ExpireOne()
{
    const int64_t now = Plat::Time::GetSeconds();
    const auto silent = std::ranges::find_if(
        mRecords, [now](const Record& record) { return now - record.arrival > LanGameLifetime; });
    if (silent == mRecords.end())
    {
        return false;
    }
    mRecords.erase(silent);
    return true;
}

std::vector<AdvertisementInfo> LanGames::GetGames() const
{
    std::vector<AdvertisementInfo> games;
    for (const Record& record : mRecords)
    {
        games.push_back(record.game);
    }
    return games;
}

}
