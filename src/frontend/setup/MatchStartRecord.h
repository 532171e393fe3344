#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "kits/host/System.h"
#include "net/core/StationId.h"

/// The host's decisions at a match's start. With the match's description they give every peer the same game.
struct MatchStartRecord
{
    struct Station
    {
        StationId id = StationId::None;
        std::vector<uint32_t> computers; // which it runs: players of GameInfo

        bool Write(ByteWriter& writer) const;
        bool Read(ByteReader& reader);

        bool operator==(const Station&) const = default;
    };

    bool Write(ByteWriter& writer) const;

    /// Stops at the first field that is missing and keeps what came before.
    bool Read(ByteReader& reader);

    uint32_t time = 0; // seconds since 1970; the random seed
    GUID guid{};
    std::vector<Station> stations;
    uint8_t syncLevel = 1;
};
