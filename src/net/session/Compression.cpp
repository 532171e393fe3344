#include "net/session/Compression.h"

#include <zlib.h>

namespace Net
{

namespace
{
constexpr size_t MaxInflatedSize = 256 * 1024;

// zlib's states are big: two of them serve all payloads, and they stay.
z_stream& GetDeflater()
{
    static z_stream& stream = *[] {
        auto* made = new z_stream{};
        deflateInit2(made, 1, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY);
        return made;
    }();
    return stream;
}

z_stream& GetInflater()
{
    static z_stream& stream = *[] {
        auto* made = new z_stream{};
        inflateInit(made);
        return made;
    }();
    return stream;
}

ByteVector& GetScratch()
{
    static auto& scratch = *new ByteVector(MaxInflatedSize);
    return scratch;
}

void SetBuffers(z_stream& stream, ByteVector& payload, size_t room)
{
    stream.next_in = payload.data();
    stream.avail_in = static_cast<uInt>(payload.size());
    stream.next_out = GetScratch().data();
    stream.avail_out = static_cast<uInt>(room);
}

void TakeResult(const z_stream& stream, ByteVector& payload)
{
    payload.assign(GetScratch().data(), GetScratch().data() + stream.total_out);
}
}

bool CompressPayload(ByteVector& payload)
{
    if (payload.size() > MaxInflatedSize || payload.empty())
    {
        return false;
    }
    z_stream& stream = GetDeflater();
    deflateReset(&stream);
    SetBuffers(stream, payload, payload.size() - 1);
    if (deflate(&stream, Z_FINISH) != Z_STREAM_END)
    {
        return false;
    }
    TakeResult(stream, payload);
    return true;
}

bool DecompressPayload(ByteVector& payload)
{
    z_stream& stream = GetInflater();
    inflateReset(&stream);
    SetBuffers(stream, payload, MaxInflatedSize);
    if (inflate(&stream, Z_FINISH) != Z_STREAM_END || stream.avail_in != 0)
    {
        return false;
    }
    TakeResult(stream, payload);
    return true;
}

}
