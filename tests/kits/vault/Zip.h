/*
 * Builds a complete ZIP archive in memory from names and texts. Zip goes through the files once
 * and fills two strings side by side: one takes the headers and data, the other the directory
 * entries that point back into the first. Directory, closing record and comment then follow the
 * data.
 */
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include <zlib.h>

inline std::string Deflate(const std::string& text)
{
    z_stream z{};
    // Negative window bits give a raw deflate stream without the zlib header and checksum, which
    // is what a ZIP entry holds.
    deflateInit2(&z, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
    // With room for the worst case, a single call with Z_FINISH completes the stream.
    std::string out(deflateBound(&z, uLong(text.size())), 0);
    z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    z.avail_in = uInt(text.size());
    z.next_out = reinterpret_cast<Bytef*>(out.data());
    z.avail_out = uInt(out.size());
    deflate(&z, Z_FINISH);
    out.resize(z.total_out);
    deflateEnd(&z);
    return out;
}

/// Packs files as any ZIP program does; those longer than 20 bytes are deflated, and so are
/// empty ones, as some do.
inline std::string Zip(const std::vector<std::pair<std::string, std::string>>& files,
                       const std::string& comment)
{
    std::string body, directory;
    auto put = [](std::string& out, std::initializer_list<std::pair<uint32_t, int>> values) {
        for (auto [value, bytes] : values)
        {
            // Takes the low bytes of the number as they lie in memory, which gives ZIP's byte
            // order on a little-endian machine only. A two-byte field drops the upper half, so
            // names and the comment must stay below 65536 bytes.
            out.append(reinterpret_cast<const char*>(&value), size_t(bytes));
        }
    };
    for (const auto& [name, text] : files)
    {
        bool deflated = text.size() > 20 || text.empty();
        std::string packed = deflated ? Deflate(text) : text;
        // Taken before anything of this file is appended, so it is where the file's own header
        // begins.
        uint32_t offset = uint32_t(body.size()), method = deflated ? 8 : 0;
        uint32_t crc = uint32_t(crc32(0, reinterpret_cast<const Bytef*>(text.data()), uInt(text.size())));
        uint32_t packedSize = uint32_t(packed.size()), size = uint32_t(text.size());
        uint32_t nameSize = uint32_t(name.size());
        put(body, {{0x04034B50, 4},
                   {20, 2},
                   {0, 2},
                   {method, 2},
                   {0, 4},
                   {crc, 4},
                   {packedSize, 4},
                   {size, 4},
                   {nameSize, 2},
                   {0, 2}});
        body += name + packed;
        put(directory, {{0x02014B50, 4},
                        {20, 2},
                        {20, 2},
                        {0, 2},
                        {method, 2},
                        {0, 4},
                        {crc, 4},
                        {packedSize, 4},
                        {size, 4},
                        {nameSize, 2},
                        {0, 2},
                        {0, 2},
                        {0, 2},
                        {0, 2},
                        {0, 4},
                        {offset, 4}});
        directory += name;
    }
    std::string all = body + directory;
    uint32_t count = uint32_t(files.size());
    put(all, {{0x06054B50, 4},
              {0, 2},
              {0, 2},
              {count, 2},
              {count, 2},
              {uint32_t(directory.size()), 4},
              {uint32_t(body.size()), 4},
              {uint32_t(comment.size()), 2}});
    return all + comment;
}
