#include "kits/calc/ByteBuffer.h"

#include <algorithm>
#include <bit>
#include <utility>

bool ByteWriter::WriteLittleEndian(uint64_t value, int bytes)
{
    for (int i = 0; i < bytes; ++i)
    {
        mTarget.push_back(uint8_t(value >> 8 * i));
    }
    return true;
}

bool ByteWriter::WriteCount(size_t count)
{
    const bool fits = count <= MaxCount;
    WriteU32(fits ? uint32_t(count) : 0);
    return fits;
}

bool ByteWriter::WriteU8(uint8_t value)
{
    return WriteLittleEndian(value, 1);
}

bool ByteWriter::WriteU16(uint16_t value)
{
    return WriteLittleEndian(value, 2);
}

bool ByteWriter::WriteU32(uint32_t value)
{
    return WriteLittleEndian(value, 4);
}

bool ByteWriter::WriteU64(uint64_t value)
{
    return WriteLittleEndian(value, 8);
}

bool ByteWriter::WriteFloat(float value)
{
    return WriteU32(std::bit_cast<uint32_t>(value));
}

bool ByteWriter::WriteRaw(std::span<const uint8_t> bytes)
{
    mTarget.insert(mTarget.end(), bytes.begin(), bytes.end());
    return true;
}

bool ByteWriter::WriteString(std::string_view text)
{
    return WriteBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

bool ByteWriter::WriteBytes(std::span<const uint8_t> bytes)
{
    return WriteCount(bytes.size()) && WriteRaw(bytes);
}

bool ByteWriter::WriteU32List(std::span<const uint32_t> values)
{
    return WriteCount(values.size()) &&
           std::all_of(values.begin(), values.end(), [this](uint32_t value) { return WriteU32(value); });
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

ByteReader::ByteReader(std::span<const uint8_t> bytes, size_t position)
    : mBytes(bytes), mPosition(std::min(position, bytes.size()))
{}

template<class T> bool ByteReader::ReadLittleEndian(T& value)
{
    if (GetRemaining() < sizeof(T))
    {
        return false;
    }
    uint64_t read = 0;
    for (size_t i = 0; i < sizeof(T); ++i)
    {
        read |= uint64_t(mBytes[mPosition + i]) << 8 * i;
    }
    value = static_cast<T>(read);
    mPosition += sizeof(T);
    return true;
}

bool ByteReader::ReadCount(size_t elementSize, size_t& count)
{
    uint32_t read = 0;
    const size_t start = mPosition;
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
    uint8_t byte = 0;
    if (!ReadU8(byte))
    {
        return false;
    }
    value = byte != 0;
    return true;
}

bool ByteReader::ReadU8(uint8_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU16(uint16_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU32(uint32_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadU64(uint64_t& value)
{
    return ReadLittleEndian(value);
}

bool ByteReader::ReadFloat(float& value)
{
    uint32_t bits = 0;
    if (!ReadU32(bits))
    {
        return false;
    }
    value = std::bit_cast<float>(bits);
    return true;
}

bool ByteReader::ReadRaw(std::span<uint8_t> bytes)
{
    if (GetRemaining() < bytes.size())
    {
        return false;
    }
    std::copy_n(mBytes.begin() + ptrdiff_t(mPosition), bytes.size(), bytes.begin());
    mPosition += bytes.size();
    return true;
}

bool ByteReader::ReadByte(uint32_t& value)
{
    uint8_t byte = 0;
    if (!ReadU8(byte))
    {
        return false;
    }
    value = byte;
    return true;
}

bool ByteReader::ReadString(std::string& text)
{
    size_t count = 0;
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
    size_t count = 0;
    if (!ReadCount(1, count))
    {
        return false;
    }
    bytes.resize(count);
    return ReadRaw(bytes);
}

bool ByteReader::ReadU32List(std::vector<uint32_t>& values)
{
    size_t count = 0;
    if (!ReadCount(4, count))
    {
        return false;
    }
    values.resize(count);
    return std::all_of(values.begin(), values.end(), [this](uint32_t& value) { return ReadU32(value); });
}

bool ByteReader::ReadStringList(std::vector<std::string>& texts)
{
    const size_t start = mPosition;
    size_t count = 0;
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
    size_t count = 0;
    if (!ReadCount(2, count))
    {
        return false;
    }
    text.resize(count);
    for (char16_t& unit : text)
    {
        uint16_t read = 0;
        ReadU16(read);
        unit = read;
    }
    return true;
}
