#include "net/features/UserStats.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "net/core/Text.h"
#include "net/features/Fields.h"

namespace Net
{

bool NamedUserID::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, id) && writer.WriteWideString(name);
}

bool NamedUserID::Read(ByteReader& reader)
{
    return ReadEnum(reader, id) && reader.ReadWideString(name);
}

bool StatsEntry::Write(ByteWriter& writer) const
{
    writer.WriteU8(matchType);
    writer.WriteU8(army);
    for (const uint32_t counter : {wins, losses, uint32_t(streak), drops, rating, position, games})
    {
        writer.WriteU32(counter);
    }
    return writer.WriteU32(level);
}

bool StatsEntry::Read(ByteReader& reader)
{
    uint32_t streakBits = 0;
    const bool isGood = reader.ReadU8(matchType) && reader.ReadU8(army) && reader.ReadU32(wins) &&
                        reader.ReadU32(losses) && reader.ReadU32(streakBits) && reader.ReadU32(drops) &&
                        reader.ReadU32(rating) && reader.ReadU32(position) && reader.ReadU32(games) &&
                        reader.ReadU32(level);
    streak = int32_t(streakBits);
    return isGood;
}

bool UserStats::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, user) && writer.WriteWideString(name) && WriteEnum(writer, kind) &&
           writer.WriteList(entries);
}

bool UserStats::Read(ByteReader& reader)
{
    return ReadEnum(reader, user) && reader.ReadWideString(name) && ReadEnum(reader, kind) &&
           reader.ReadList(entries);
}

void UserStats::FindEntryByRace(uint8_t army, uint8_t& level, uint8_t& matchType) const
{
    const auto found = std::ranges::find(entries, army, &StatsEntry::army);
    level = found == entries.end() ? 0 : uint8_t(found->level);
    matchType = found == entries.end() ? StatsEntry::Any : found->matchType;
}

namespace
{
constexpr size_t StatsTextCapacity = 4096; // of the text with a zero behind it, and of its bytes
}

bool UserStats::ToString(std::string& text) const
{
    ByteBuffer bytes;
    text = Write(bytes) ? Base64Encode(bytes.GetBytes()) : std::string();
    if (text.size() >= StatsTextCapacity)
    {
        text.clear();
    }
    return !text.empty();
}

bool UserStats::FromString(std::string_view text)
{
    *this = {};
    ByteVector bytes;
    if (!Base64Decode(text, bytes, StatsTextCapacity))
    {
        return false;
    }
    ByteReader reader(bytes);
    if (!Read(reader))
    {
        dbTimeStampedTracefAux("UserStats::FromString - corrupt data stream skipping");
        *this = {};
        return false;
    }
    return true;
}

std::string FormatPartyKey(const PartyStats& party)
{
    std::u16string names;
    for (const NamedUserID& member : party.members)
    {
        names += (names.empty() ? u"" : u", ") + member.name;
    }
    return Fault::Format("[%u:%u %s]", uint32_t(party.party >> 32), uint32_t(party.party), names);
}

bool PartyStats::Write(ByteWriter& writer) const
{
    return writer.WriteU64(party) && writer.WriteList(members) && writer.WriteList(entries) &&
           WriteEnum(writer, kind);
}

bool PartyStats::Read(ByteReader& reader)
{
    return reader.ReadU64(party) && reader.ReadList(members) && reader.ReadList(entries) &&
           ReadEnum(reader, kind);
}

}
