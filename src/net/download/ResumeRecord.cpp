#include "net/download/ResumeRecord.h"

#include <algorithm>
#include <array>

#include "net/download/Http.h"

namespace Net
{

using ReservedBytes = std::array<uint8_t, 12>;

ResumeRecord ResumeRecord::FromBytes(ByteVector bytes)
{
    bytes.resize(Size);
    ByteReader reader(bytes);
    ResumeRecord record;
    uint64_t completeSize = 0, position = 0;
    ReservedBytes reserved;
    std::array<uint8_t, HttpServer::MaxUrlLength> url;
    reader.ReadU64(completeSize);
    reader.ReadU32(record.checksum);
    reader.ReadRaw(reserved);
    reader.ReadU64(position);
    reader.ReadU32(record.startCount);
    reader.ReadRaw(url);
    record.completeSize = int64_t(completeSize);
    record.position = int64_t(position);
    record.url.assign(url.begin(), std::ranges::find(url, 0));
    return record;
}

ByteVector ResumeRecord::ToBytes() const
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    writer.WriteU64(uint64_t(completeSize));
    writer.WriteU32(checksum);
    writer.WriteRaw(ReservedBytes{});
    writer.WriteU64(uint64_t(position));
    writer.WriteU32(startCount);
    const std::string kept = url.substr(0, HttpServer::MaxUrlLength);
    bytes.insert(bytes.end(), kept.begin(), kept.end());
    bytes.resize(Size);
    return bytes;
}

}
