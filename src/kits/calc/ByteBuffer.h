#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// The codec of every message between peers: fields one after the other, little-endian, without padding or
/// tags. They are read back in the order in which they were written.

using ByteVector = std::vector<uint8_t>;

/// Appends fields to a byte vector that it does not own.
class ByteWriter
{
public:
    /// The most characters, bytes or elements that one counted field may hold.
    static constexpr size_t MaxCount = 65535;

    explicit ByteWriter(ByteVector& target) : mTarget(target) {}

    // Fixed widths. Always true, so that a message can be written as one chain of &&.
    bool WriteBool(bool value) { return WriteU8(value); }
    bool WriteU8(uint8_t value);
    bool WriteU16(uint16_t value);
    bool WriteU32(uint32_t value);
    bool WriteU64(uint64_t value);
    bool WriteFloat(float value);

    /// The bytes alone, for fields whose length the reader knows.
    bool WriteRaw(std::span<const uint8_t> bytes);

    // A 32-bit count, then the elements. Above MaxCount: an empty field and false.
    bool WriteString(std::string_view text);
    bool WriteBytes(std::span<const uint8_t> bytes);
    bool WriteU32List(std::span<const uint32_t> values);
    bool WriteStringList(std::span<const std::string> texts);
    bool WriteWideString(std::u16string_view text); // counted in units

    /// Of records that have `bool Write(ByteWriter&) const`. Ends at the first one that fails.
    template<class T> bool WriteList(const std::vector<T>& records);

private:
    bool WriteLittleEndian(uint64_t value, int bytes);
    bool WriteCount(size_t count);

    ByteVector& mTarget;
};

/// A writer with its own storage, big enough for a whole message from the start.
class ByteBuffer : public ByteWriter
{
public:
    ByteBuffer();
    ByteBuffer(const ByteBuffer&) = delete;
    ByteBuffer& operator=(const ByteBuffer&) = delete;

    const ByteVector& GetBytes() const { return mBytes; }

private:
    ByteVector mBytes;
};

/// Takes fields off again. A read that fails changes neither the output nor the position.
class ByteReader
{
public:
    /// The bytes must outlive the reader.
    explicit ByteReader(std::span<const uint8_t> bytes, size_t position = 0);
    explicit ByteReader(const ByteBuffer& buffer) : ByteReader(buffer.GetBytes()) {}

    size_t GetPosition() const { return mPosition; }
    size_t GetRemaining() const { return mBytes.size() - mPosition; }

    /// True for every byte but 0.
    bool ReadBool(bool& value);
    bool ReadU8(uint8_t& value);
    bool ReadU16(uint16_t& value);
    bool ReadU32(uint32_t& value);
    bool ReadU64(uint64_t& value);
    bool ReadFloat(float& value);

    /// Fills the whole of `bytes`.
    bool ReadRaw(std::span<uint8_t> bytes);

    /// One byte, for small enumerations.
    bool ReadByte(uint32_t& value);

    bool ReadString(std::string& text);
    bool ReadBytes(ByteVector& bytes);
    bool ReadU32List(std::vector<uint32_t>& values);
    bool ReadStringList(std::vector<std::string>& texts);
    bool ReadWideString(std::u16string& text);

    /// Of records that have `bool Read(ByteReader&)` and take a byte at least. Memory grows with what is
    /// really there, whatever the count says.
    template<class T> bool ReadList(std::vector<T>& records);

private:
    template<class T> bool ReadLittleEndian(T& value);

    /// A count that the remaining bytes can hold.
    bool ReadCount(size_t elementSize, size_t& count);

    std::span<const uint8_t> mBytes;
    size_t mPosition;
};

template<class T> bool ByteWriter::WriteList(const std::vector<T>& records)
{
    if (!WriteCount(records.size()))
    {
        return false;
    }
    for (const T& record : records)
    {
        if (!record.Write(*this))
        {
            return false;
        }
    }
    return true;
}

template<class T> bool ByteReader::ReadList(std::vector<T>& records)
{
    const size_t start = mPosition;
    size_t count = 0;
    if (!ReadCount(1, count))
    {
        return false;
    }
    std::vector<T> read;
    for (; count > 0; --count)
    {
        if (!read.emplace_back().Read(*this))
        {
            mPosition = start;
            return false;
        }
    }
    records = std::move(read);
    return true;
}
