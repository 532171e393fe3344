#include "frontend/setup/MatchStartRecord.h"

bool MatchStartRecord::Station::Write(ByteWriter& writer) const
{
    return writer.WriteU64(uint64_t(id)) && writer.WriteU32List(computers);
}

bool MatchStartRecord::Station::Read(ByteReader& reader)
{
    uint64_t key = 0;
    if (!reader.ReadU64(key))
    {
        return false;
    }
    id = StationId(key);
    return reader.ReadU32List(computers);
}

bool MatchStartRecord::Write(ByteWriter& writer) const
{
    return writer.WriteU32(time) && writer.WriteU32(guid.Data1) && writer.WriteU16(guid.Data2) &&
           writer.WriteU16(guid.Data3) && writer.WriteRaw(guid.Data4) && writer.WriteList(stations) &&
           writer.WriteU8(syncLevel);
}

bool MatchStartRecord::Read(ByteReader& reader)
{
    return reader.ReadU32(time) && reader.GetRemaining() >= sizeof(guid) && reader.ReadU32(guid.Data1) &&
           reader.ReadU16(guid.Data2) && reader.ReadU16(guid.Data3) && reader.ReadRaw(guid.Data4) &&
           reader.ReadList(stations) && reader.ReadU8(syncLevel);
}
