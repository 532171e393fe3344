#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/core/UserId.h"

namespace Net
{

struct NamedUserID
{
    UserId id = UserId::None;
    std::u16string name;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// The record of a user or a team in one type of match with one army.
struct StatsEntry
{
    static constexpr uint8_t Any = 255;

    uint8_t matchType = Any;
    uint8_t army = Any;
    uint32_t wins = 0, losses = 0;
    int32_t streak = 0; // below 0: of losses
    uint32_t drops = 0, rating = 0, position = 0, games = 0;
    uint32_t level = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

enum class StatsKind : uint8_t
{
    Best = 0, // one entry, to join those that are known
    Full = 1,
    None = 2
};

struct UserStats
{
    UserId user = UserId::None;
    std::u16string name;
    StatsKind kind = StatsKind::None;
    std::vector<StatsEntry> entries;

    /// Of the first entry with this army; 0 and Any without one.
    void FindEntryByRace(uint8_t army, uint8_t& level, uint8_t& matchType) const;

    /// As one line of text, which others get when the user joins their chat channel. False, and an empty
    /// text, when it would be too long.
    bool ToString(std::string& text) const;
    /// False, and an empty record, when it isn't such a text.
    bool FromString(std::string_view text);

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// Of a team that plays together again and again.
struct PartyStats
{
    static constexpr uint64_t NoParty = ~uint64_t(0);

    uint64_t party = NoParty;
    std::vector<NamedUserID> members;
    std::vector<StatsEntry> entries;
    StatsKind kind = StatsKind::None;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// The team and its members, for the log.
std::string FormatPartyKey(const PartyStats& party);

}
