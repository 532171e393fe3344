#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace Ostra
{

/// Players who wait for a match and stay together.
struct Group
{
    size_t size;
    std::optional<int> side; // 0 or 1; none: either
    uint64_t maps;           // a bit for each that they would play
};

struct Pairing
{
    struct Seat
    {
        size_t group;
        int side;
    };

    std::vector<Seat> seats; // the oldest group first
    uint64_t maps;           // those that all would play
};

/// Fills as many matches as it can from groups that are given oldest first, and prefers the old ones.
std::vector<Pairing> FindPairings(std::span<const Group> groups, size_t playersPerSide);

}
