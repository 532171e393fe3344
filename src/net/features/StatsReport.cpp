#include "net/features/StatsReport.h"

#include <sstream>

namespace Net
{

bool StatsReport::Column::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && writer.WriteString(name) && writer.WriteU8(uint8_t(type)) &&
           writer.WriteU32(table);
}

bool StatsReport::Table::Write(ByteWriter& writer) const
{
    return writer.WriteU32(id) && writer.WriteString(name) && writer.WriteU32(uint32_t(parent)) &&
           writer.WriteU32List(columns);
}

template<class T, StatsInterface::ColumnType type>
bool StatsReport::FieldValueOf<T, type>::Read(ByteReader& reader)
{
    if constexpr (type == StatsInterface::String)
    {
        return reader.ReadString(mValue);
    }
    else if constexpr (type == StatsInterface::Float)
    {
        return reader.ReadFloat(mValue);
    }
    else if constexpr (sizeof(T) == 4)
    {
        return reader.ReadU32(reinterpret_cast<uint32_t&>(mValue));
    }
    else
    {
        return reader.ReadU64(reinterpret_cast<uint64_t&>(mValue));
    }
}

template<class T, StatsInterface::ColumnType type>
void StatsReport::FieldValueOf<T, type>::Write(ByteWriter& writer) const
{
    if constexpr (type == StatsInterface::String)
    {
        writer.WriteString(mValue); // one that is too long goes as an empty one
    }
    else if constexpr (type == StatsInterface::Float)
    {
        writer.WriteFloat(mValue);
    }
    else if constexpr (sizeof(T) == 4)
    {
        writer.WriteU32(uint32_t(mValue));
    }
    else
    {
        writer.WriteU64(uint64_t(mValue));
    }
}

template<class T, StatsInterface::ColumnType type>
std::string StatsReport::FieldValueOf<T, type>::ToString() const
{
    std::ostringstream text;
    text << mValue;
    return text.str();
}

template class StatsReport::FieldValueOf<int32_t, StatsInterface::Int>;
template class StatsReport::FieldValueOf<uint32_t, StatsInterface::UnsignedInt>;
template class StatsReport::FieldValueOf<float, StatsInterface::Float>;
template class StatsReport::FieldValueOf<std::string, StatsInterface::String>;
template class StatsReport::FieldValueOf<int64_t, StatsInterface::Int64>;
template class StatsReport::FieldValueOf<uint64_t, StatsInterface::UnsignedInt64>;

ByteVector StatsReport::EncodeSchema() const
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    if (writer.WriteString(name) && writer.WriteU32(version) && writer.WriteList(columns))
    {
        writer.WriteList(tables);
    }
    return bytes;
}

namespace
{
void WriteRows(ByteWriter& writer, const std::vector<std::unique_ptr<StatsReport::Row>>& rows)
{
    writer.WriteU32(uint32_t(rows.size()));
    for (const auto& row : rows)
    {
        writer.WriteU32(uint32_t(row->table));
        writer.WriteU32(uint32_t(row->values.size()));
        for (const auto& value : row->values)
        {
            writer.WriteU32(value->column);
            value->Write(writer);
        }
        WriteRows(writer, row->children);
    }
}
}

ByteVector StatsReport::EncodeRows() const
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    WriteRows(writer, rows);
    return bytes;
}

}
