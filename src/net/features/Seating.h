#pragma once

#include <algorithm>
#include <cstdint>
#include <set>
#include <vector>

#include "kits/fault/Fault.h"
#include "net/core/StationId.h"
#include "net/core/UserId.h"

/// Shared by the lobby of a match and the party, whose records for stations and seats differ but name the
/// same fields alike.
namespace Net
{

/// Games of strangers with more seats than this are no games.
inline constexpr size_t MaxSeats = 64;

// What a station says of itself goes into the description, and that must fit into one message: otherwise one
// station could silence the host.
inline constexpr size_t MaxLobbyName = 128, MaxSeatData = 2048;

template<class Slot> void NumberSeats(std::vector<Slot>& slots)
{
    for (size_t i = 0; i < slots.size(); ++i)
    {
        slots[i].index = uint32_t(i);
    }
}

// Each is null when there is none.

template<class Station> Station* FindStationIn(std::vector<Station>& stations, StationId id)
{
    const auto found = std::ranges::find(stations, id, &Station::id);
    return found == stations.end() ? nullptr : &*found;
}

/// A player among the players, or his seat among the seats.
template<class Record> Record* FindUserIn(std::vector<Record>& records, UserId user)
{
    const auto found = std::ranges::find(records, user, &Record::user);
    return user == UserId::None || found == records.end() ? nullptr : &*found;
}

template<class Station> Station* FindStationOfUserIn(std::vector<Station>& stations, UserId user)
{
    const auto found =
        std::ranges::find_if(stations, [user](Station& one) { return FindUserIn(one.players, user); });
    return found == stations.end() ? nullptr : &*found;
}

/// The invariant of every host, on which the next one relies: stations, players and seated users are unique,
/// and each player has a user id.
template<class Station, class Slot>
bool IsSoundSeating(const std::vector<Station>& stations, const std::vector<Slot>& slots)
{
    std::set<StationId> ids;
    std::set<UserId> players = {UserId::None}, seated;
    const auto isNewPlayer = [&](const auto& player) { return players.insert(player.user).second; };
    const auto isNewStation = [&](const Station& station) {
        return uint64_t(station.id) <= UINT8_MAX && ids.insert(station.id).second &&
               std::ranges::all_of(station.players, isNewPlayer);
    };
    const auto isNewSeat = [&](const Slot& slot) {
        return slot.user == UserId::None || seated.insert(slot.user).second;
    };
    return slots.size() <= MaxSeats && std::ranges::all_of(stations, isNewStation) &&
           std::ranges::all_of(slots, isNewSeat);
}

/// On a host: the requests to swap seats that wait for an answer.
template<class Request> class SwapTable
{
public:
    /// False when the same player has asked the same one already.
    bool AddSwapRequest(const Request& request)
    {
        if (std::ranges::any_of(mRequests, [&](const Request& pending) {
                return pending.sourceUser == request.sourceUser && pending.targetUser == request.targetUser;
            }))
        {
            dbTimeStampedTracefAux("Ignoring duplicate swap request for source = %s, target = %s",
                                   request.sourceName, request.targetName);
            return false;
        }
        mRequests.push_back(request);
        return true;
    }

    /// Null when there is none.
    const Request* FindSwapRequest(uint32_t id) const
    {
        const auto found = std::ranges::find(mRequests, id, &Request::id);
        return found == mRequests.end() ? nullptr : &*found;
    }

    void RemoveSwapRequest(uint32_t id)
    {
        if (std::erase_if(mRequests, [id](const Request& request) { return request.id == id; }) != 0)
        {
            dbTimeStampedTracefAux("Removing obsolete swap request id = %u", id);
        }
    }

    void RemoveSwapRequestsOfUser(UserId user)
    {
        std::erase_if(mRequests, [user](const Request& request) {
            if (request.sourceUser == user)
            {
                dbTimeStampedTracefAux("Removing obsolete swap request for source user = %s",
                                       request.sourceName);
            }
            else if (request.targetUser == user)
            {
                dbTimeStampedTracefAux("Removing obsolete swap request for target user = %s",
                                       request.targetName);
            }
            return request.sourceUser == user || request.targetUser == user;
        });
    }

private:
    std::vector<Request> mRequests;
};

/// Whether an accepted request can still be carried out. The log says what follows.
template<class Slot, class Request> bool CanSwap(const std::vector<Slot>& slots, const Request& request)
{
    const char* obstacle = request.sourceSlot >= slots.size()                     ? "source slot out of range"
                           : request.targetSlot >= slots.size()                   ? "target slot out of range"
                           : slots[request.sourceSlot].user != request.sourceUser ? "source has moved"
                           : slots[request.targetSlot].user != request.targetUser ? "target has moved"
                           : !slots[request.targetSlot].IsAssignable()            ? "targets slot is invalid"
                           : !slots[request.sourceSlot].IsAssignable()            ? "sources slot is invalid"
                                                                                  : nullptr;
    if (obstacle)
    {
        dbTimeStampedTracefAux("Cant swap source = %s, target = %s - %s", request.sourceName,
                               request.targetName, obstacle);
        return false;
    }
    dbTimeStampedTracefAux("Swapping source = %s, target = %s", request.sourceName, request.targetName);
    return true;
}

}
