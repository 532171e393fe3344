#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Which games the browser hides. Kept in the profile's table "game_filter_info".
struct GameFilterSettings
{
    static constexpr int32_t NoLimit = -1;

    /// Keys that the profile lacks are written with their defaults. Both do nothing without a profile.
    void Load();
    void Save() const;

    bool operator==(const GameFilterSettings&) const = default;

    bool isEnabled = true;
    bool isMinimized = false; // the panel
    bool hidesPassworded = false, hidesFull = false, hidesUnreachable = false, hidesUnfriendly = false;
    std::vector<uint32_t> sidesWithRoom; // each must have an open seat
    std::vector<uint32_t> hiddenWinConditions;
    int32_t maxPing = NoLimit, maxFrameTime = NoLimit; // milliseconds
    int32_t minPlayers = NoLimit, maxPlayers = NoLimit;
    std::u16string gamePrefix, mapPrefix;
};
