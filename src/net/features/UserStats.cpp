#include "net/features/UserStats.h"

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
    for (std::uint32_t counter : counters)
    {
        writer.WriteU32(counter);
    }
    return writer.WriteU32(level);
}

bool StatsEntry::Read(ByteReader& reader)
{
    bool isGood = reader.ReadU8(matchType) && reader.ReadU8(army);
    for (std::uint32_t& counter : counters)
    {
        isGood = isGood && reader.ReadU32(counter);
    }
    return isGood && reader.ReadU32(level);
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
