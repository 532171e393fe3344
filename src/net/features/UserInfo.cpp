#include "net/features/UserInfo.h"

#include "net/features/Fields.h"

namespace Net
{

bool UserInfo::Write(ByteWriter& writer) const
{
    return WriteEnum(writer, id) && writer.WriteWideString(name) && stats.Write(writer) &&
           writer.WriteBool(isOffline);
}

bool UserInfo::Read(ByteReader& reader)
{
    return ReadEnum(reader, id) && reader.ReadWideString(name) && stats.Read(reader) &&
           reader.ReadBool(isOffline);
}

bool AccountUsers::Write(ByteWriter& writer) const
{
    return writer.WriteWideString(name) && writer.WriteList(profiles) && writer.WriteBool(isOffline);
}

bool AccountUsers::Read(ByteReader& reader)
{
    return reader.ReadWideString(name) && reader.ReadList(profiles) && reader.ReadBool(isOffline);
}

}
