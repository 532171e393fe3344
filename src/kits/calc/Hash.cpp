#include "kits/calc/Hash.h"

#include <array>

namespace
{
using Table = std::array<std::array<uint32_t, 256>, 16>;

/// Row 0 is the table of the reflected polynomial; row n moves a byte's share n more bytes onwards.
constexpr Table MakeCrcTable()
{
    Table table{};
    for (uint32_t byte = 0; byte < 256; ++byte)
    {
        uint32_t value = byte;
        for (int bit = 0; bit < 8; ++bit)
        {
            value = value >> 1 ^ (value & 1 ? 0xEDB88320u : 0);
        }
        table[0][byte] = value;
    }
    for (size_t row = 1; row < table.size(); ++row)
    {
        for (size_t byte = 0; byte < 256; ++byte)
        {
            const uint32_t before = table[row - 1][byte];
            table[row][byte] = before >> 8 ^ table[0][before & 255];
        }
    }
    return table;
}

constexpr Table CrcTable = MakeCrcTable();

uint32_t LittleEndian32(const unsigned char* bytes)
{
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t(bytes[3]) << 24;
}

/// The share of four bytes that stand `after` bytes before the end of their block.
uint32_t CrcOfWord(uint32_t word, size_t after)
{
    return CrcTable[after + 3][word & 255] ^ CrcTable[after + 2][word >> 8 & 255] ^
           CrcTable[after + 1][word >> 16 & 255] ^ CrcTable[after][word >> 24];
}

void MixLookup2(uint32_t& a, uint32_t& b, uint32_t& c)
{
    a = (a - b - c) ^ c >> 13;
    b = (b - c - a) ^ a << 8;
    c = (c - a - b) ^ b >> 13;
    a = (a - b - c) ^ c >> 12;
    b = (b - c - a) ^ a << 16;
    c = (c - a - b) ^ b >> 5;
    a = (a - b - c) ^ c >> 3;
    b = (b - c - a) ^ a << 10;
    c = (c - a - b) ^ b >> 15;
}
}

uint32_t HashDjb2(std::string_view text)
{
    uint32_t hash = 5381;
    for (const char character : text)
    {
        hash = hash * 33 + uint32_t(static_cast<signed char>(character));
    }
    return hash;
}

uint32_t HashLookup2(const void* bytes, size_t length)
{
    const auto* next = static_cast<const unsigned char*>(bytes);
    uint32_t a = 0x9E3779B9, b = 0x9E3779B9, c = 0;
    size_t left = length;
    for (; left >= 12; left -= 12, next += 12)
    {
        a += LittleEndian32(next);
        b += LittleEndian32(next + 4);
        c += LittleEndian32(next + 8);
        MixLookup2(a, b, c);
    }

    unsigned char rest[12] = {};
    for (size_t i = 0; i < left; ++i)
    {
        rest[i] = next[i];
    }
    a += LittleEndian32(rest);
    b += LittleEndian32(rest + 4);
    // the lowest byte of c belongs to the length
    c += uint32_t(length) + (LittleEndian32(rest + 8) << 8);
    MixLookup2(a, b, c);
    return c;
}

uint32_t HashLookup2String(std::string_view text)
{
    return HashLookup2(text.data(), text.size());
}

uint32_t Crc32Update(uint32_t crc, const void* bytes, size_t length)
{
    if (!bytes)
    {
        return 0;
    }
    const auto* next = static_cast<const unsigned char*>(bytes);
    crc = ~crc;
    for (; length >= 16; length -= 16, next += 16)
    {
        crc = CrcOfWord(LittleEndian32(next) ^ crc, 12) ^ CrcOfWord(LittleEndian32(next + 4), 8) ^
              CrcOfWord(LittleEndian32(next + 8), 4) ^ CrcOfWord(LittleEndian32(next + 12), 0);
    }
    for (; length > 0; --length, ++next)
    {
        crc = crc >> 8 ^ CrcTable[0][(crc ^ *next) & 255];
    }
    return ~crc;
}

void Crc32State::Add(const void* bytes, size_t size)
{
    crc = Crc32Update(crc, bytes, size);
    length += uint32_t(size);
}
