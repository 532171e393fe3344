#include "kits/vault/Services.h"

#include "kits/host/System.h"
#include "kits/vault/FilePath.h"

#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

namespace
{
constexpr size_t BlockSize = 64 * 1024;
constexpr int CompressionLevel = 6;

std::atomic<bool> readAhead = false;

template<class Visit> void ReadWhole(ByteStream& stream, Visit visit)
{
    std::vector<uint8_t> block(BlockSize);
    stream.SetPosition(0);
    while (size_t got = stream.Read(block.data(), block.size()))
    {
        visit(block.data(), got);
    }
}

/// zlib counts in 32 bits: hands it the next part of a long input.
void Feed(z_stream& stream, size_t& left)
{
    if (stream.avail_in > 0)
    {
        return;
    }
    stream.avail_in = uInt(std::min<size_t>(left, 1u << 30));
    left -= stream.avail_in;
}
}

namespace LoadScheduler
{
bool Startup()
{
    readAhead = true;
    return true;
}

void Shutdown()
{
    readAhead = false;
}

void AddFileToSharedBatch(std::string_view path, void (*)())
{
    std::string disk(path);
    if (!readAhead || !FilePath::ConvertFromAlias(disk))
    {
        return;
    }
    int file = open(disk.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0)
    {
        return;
    }
    posix_fadvise(file, 0, 0, POSIX_FADV_WILLNEED);
    close(file);
}
}

void CRCAddStream(CRCAccumulator& crc, ByteStream& stream)
{
    ReadWhole(stream, [&](const void* data, size_t n) { crc.Add(data, n); });
}

std::array<uint8_t, 16> MD5Digest(ByteStream& stream)
{
    Plat::Md5Stream md5;
    ReadWhole(stream, [&](const void* data, size_t n) { md5.Add(data, n); });
    return md5.Finish();
}

struct Compressor::Stream
{
    z_stream z{};
    size_t left = 0; // input that zlib doesn't know of yet
    bool good = false, ended = false;
};

Compressor::Compressor(const void* data, size_t n) : mStream(std::make_unique<Stream>())
{
    mStream->z.next_in = static_cast<Bytef*>(const_cast<void*>(data));
    mStream->left = n;
    mStream->good = deflateInit(&mStream->z, CompressionLevel) == Z_OK;
}

Compressor::~Compressor()
{
    if (mStream->good)
    {
        deflateEnd(&mStream->z);
    }
}

Compressor::Status Compressor::Read(void* out, size_t capacity, size_t& got)
{
    got = 0;
    if (!mStream->good)
    {
        return Error;
    }
    z_stream& z = mStream->z;
    z.next_out = static_cast<Bytef*>(out);
    while (!mStream->ended && got < capacity)
    {
        Feed(z, mStream->left);
        uInt room = z.avail_out = uInt(std::min<size_t>(capacity - got, 1u << 30));
        int result = deflate(&z, mStream->left > 0 ? Z_NO_FLUSH : Z_FINISH);
        got += room - z.avail_out;
        if (result == Z_STREAM_END)
        {
            mStream->ended = true;
        }
        else if (result != Z_OK)
        {
            return Error;
        }
    }
    return mStream->ended ? End : More;
}

bool Expander::Expand(const void* data, size_t n, void* out, size_t exactSize)
{
    z_stream z{};
    if (inflateInit(&z) != Z_OK)
    {
        return false;
    }
    z.next_in = static_cast<Bytef*>(const_cast<void*>(data));
    z.next_out = static_cast<Bytef*>(out);
    size_t left = n, done = 0;
    int result = Z_OK;
    uint8_t surplus; // shows that more would come out
    while (result == Z_OK)
    {
        Feed(z, left);
        bool full = done == exactSize;
        if (full)
        {
            z.next_out = &surplus;
        }
        uInt room = z.avail_out = full ? 1 : uInt(std::min<size_t>(exactSize - done, 1u << 30));
        result = inflate(&z, Z_NO_FLUSH);
        if (full && z.avail_out == 0)
        {
            result = Z_DATA_ERROR;
        }
        else
        {
            done += room - z.avail_out;
        }
    }
    inflateEnd(&z);
    return result == Z_STREAM_END && done == exactSize;
}
