#pragma once

#include <array>
#include <cstdint>
#include <string>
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

/// What a user or a team has reached in one kind of match with one army.
struct StatsEntry
{
    static constexpr std::uint8_t Any = 255;

    std::uint8_t matchType = Any;
    std::uint8_t army = Any;
    std::array<std::uint32_t, 7> counters{}; // as the online service counts
    std::uint32_t level = 0;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

enum class StatsKind : std::uint8_t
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

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

/// Of a team that plays together again and again.
struct PartyStats
{
    static constexpr std::uint64_t NoParty = ~std::uint64_t(0);

    std::uint64_t party = NoParty;
    std::vector<NamedUserID> members;
    std::vector<StatsEntry> entries;
    StatsKind kind = StatsKind::None;

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
};

}
