#include "kits/calc/ByteBuffer.h"

#include <algorithm>
#include <bit>
#include <utility>

bool ByteWriter::WriteLittleEndian(std::uint64_t value, int bytes)
{
    for (int i = 0; i < bytes; ++i)
    {
        mTarget.push_back(static_cast<std::uint8_t>(value >> 8 * i));
    }
    return true;
}

bool ByteWriter::WriteCount(std::size_t count)
{
    const bool fits = count <= MaxCount;
    WriteU32(fits ? static_cast<std::uint32_t>(count) : 0);
    return fits;
}

bool ByteWriter::WriteU8(std::uint8_t value)
{
    return WriteLittleEndian(value, 1);
}

bool ByteWriter::WriteU16(std::uint16_t value)
{
    return WriteLittleEndian(value, 2);
}

bool ByteWriter::WriteU32(std::uint32_t value)
{
    return WriteLittleEndian(value, 4);
}

bool ByteWriter::WriteU64(std::uint64_t value)
{
    return WriteLittleEndian(value, 8);
}

bool ByteWriter::WriteFloat(float value)
{
    return WriteU32(std::bit_cast<std::uint32_t>(value));
}

bool ByteWriter::WriteRaw(std::span<const std::uint8_t> bytes)
{
    mTarget.insert(mTarget.end(), bytes.begin(), bytes.end());
    return true;
}

bool ByteWriter::WriteString(std::string_view text)
{
    return WriteBytes({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

bool ByteWriter::WriteBytes(std::span<const std::uint8_t> bytes)
{
    return WriteCount(bytes.size()) && WriteRaw(bytes);
}

bool ByteWriter::WriteU32List(std::span<const std::uint32_t> values)
{
    return WriteCount(values.size()) &&
           std::all_of(values.begin(), values.end(), [this](std::uint32_t value) { return WriteU32(value); });
}

bool ByteWriter::WriteStringList(std::span<const std::string> texts)
{
    return WriteCount(texts.size()) &&
           std::all_of(texts.begin(), texts.end(),
                       [this](const std::string& text) { return WriteString(text); });
}

bool ByteWriter::WriteWideString(std::u16string_view text)
{
    return WriteCount(text.size()) &&
           std::all_of(text.begin(), text.end(), [this](char16_t unit) { return WriteU16(unit); });
}

ByteBuffer::ByteBuffer() : ByteWriter(mBytes)
{
    mBytes.reserve(32767);
}

ByteReader::ByteReader(std::span<const std::uint8_t> bytes, std::size_t position)
    : mBytes(bytes), mPosition(std::min(position, bytes.size()))
{}

template<class T> bool ByteReader::ReadLittleEndian(T& value)
{
    if (GetRemaining() < sizeof(T))
    {
        return false;
    }
    std::uint64_t read = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i)
    {
        read |= static_cast<std::uint64_t>(mBytes[mPosition + i]) << 8 * i;
    }
    value = static_cast<T>(read);
    mPosition += sizeof(T);
    return true;
}

bool ByteReader::ReadCount(std::size_t elementSize, std::size_t& count)
{
    std::uint32_t read = 0;
    const std::size_t start = mPosition;
    if (ReadU32(read) && read <= ByteWriter::MaxCount && read * elementSize <= GetRemaining())
    {
        count = read;
        return true;
    }
    mPosition = start;
    return false;
}

bool ByteReader::ReadBool(bool& value)
{
    std::uint8_t byte = 0;
    if (!ReadU8(byte))
    {
        return false;
    }
    value = byte != 0;
    return true;
}

bool ByteReader::ReadU8(std::uint8_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU16(std::uint16_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU32(std::uint32_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU64(std::uint64_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadFloat(float& value)
{
    std::uint32_t bits = 0;
    if (!ReadU32(bits))
    {
        return false;
    }
    value = std::bit_cast<float>(bits);
    return true;
}

bool ByteReader::ReadRaw(std::span<std::uint8_t> bytes)
{
    if (GetRemaining() < bytes.size())
    {
        return false;
    }
    std::copy_n(mBytes.begin() + static_cast<std::ptrdiff_t>(mPosition), bytes.size(), bytes.begin());
    mPosition += bytes.size();
    return true;
}

bool ByteReader::ReadByte(std::uint32_t& value)
{
    std::uint8_t byte = 0;
    if (!ReadU8(byte))
    {
        return false;
    }
    value = byte;
    return true;
}

bool ByteReader::ReadString(std::string& text)
{
    std::size_t count = 0;
    if (!ReadCount(1, count))
    {
        return false;
    }
    text.assign(reinterpret_cast<const char*>(mBytes.data()) + mPosition, count);
    mPosition += count;
    return true;
}

bool ByteReader::ReadBytes(ByteVector& bytes)
{
    std::size_t count = 0;
    if (!ReadCount(1, count))
    {
        return false;
    }
    bytes.resize(count);
    return ReadRaw(bytes);
}

bool ByteReader::ReadU32List(std::vector<std::uint32_t>& values)
{
    std::size_t count = 0;
    if (!ReadCount(4, count))
    {
        return false;
    }
    values.resize(count);
    return std::all_of(values.begin(), values.end(), [this](std::uint32_t& value) { return ReadU32(value); });
}

bool ByteReader::ReadStringList(std::vector<std::string>& texts)
{
    const std::size_t start = mPosition;
    std::size_t count = 0;
    if (!ReadCount(4, count))
    {
        return false;
    }
    std::vector<std::string> read(count);
    if (!std::all_of(read.begin(), read.end(), [this](std::string& text) { return ReadString(text); }))
    {
        mPosition = start;
        return false;
    }
    texts = std::move(read);
    return true;
}

bool ByteReader::ReadWideString(std::u16string& text)
{
    std::size_t count = 0;
    if (!ReadCount(2, count))
    {
        return false;
    }
    text.resize(count);
    for (char16_t& unit : text)
    {
        std::uint16_t read = 0;
        ReadU16(read);
        unit = read;
    }
    return true;
}
