#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "kits/online/Endpoint.h"

namespace Quazal
{

/// A text on the wire. One that was never given a value has no buffer, and travels differently from u"".
class String
{
public:
    String() = default;
    String(const char16_t* text) : mText(text ? text : u""), mHasBuffer(text != nullptr) {}
    String(const std::u16string& text) : mText(text), mHasBuffer(true) {}

    const std::u16string& GetText() const { return mText; }
    bool HasBuffer() const { return mHasBuffer; }
    bool operator==(const String& other) const { return mText == other.mText; }

private:
    std::u16string mText;
    bool mHasBuffer = false;
};

class qBuffer
{
public:
    explicit qBuffer(size_t capacity = 1024) { data.reserve(capacity); }

    std::vector<uint8_t> data;
};

}

namespace OnlineKit
{

/// Bytes that are written at their end and read from their start. Little-endian, without padding.
class Message
{
public:
    /// With room for the length, which `Seal` fills in.
    static Message Request();
    static Message FromBytes(const uint8_t* bytes, size_t size);

    void Append(const void* bytes, size_t size);
    /// Past the end it fills what there is, leaves the rest as it is, and sets the error flag, which stays.
    void Take(void* bytes, size_t size);
    /// The next bytes as a message of their own. Messages within messages end in an error at some depth.
    Message TakePart(size_t size);

    void SetError() { mHasError = true; }
    bool HasError() const { return mHasError; }
    size_t GetRemaining() const { return mBytes.size() - mPosition; }
    std::span<const uint8_t> GetBytes() const { return mBytes; }

    /// Of a message that began as a `Request`: all its bytes, with the length of the rest in the first four.
    std::span<const uint8_t> Seal();

private:
    std::vector<uint8_t> mBytes;
    size_t mPosition = 0;
    int mDepth = 0;
    bool mHasError = false;
};

static_assert(std::endian::native == std::endian::little);

template<class T>
concept Number = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;

/// Names its fields once, in their order on the wire: `static auto Fields(auto& r) { return std::tie(...); }`
template<class T>
concept Record = requires(T& record) { T::Fields(record); };

/// A text of more than 65534 units is cut, a buffer of more than 65535 bytes likewise.
void Write(Message& message, const Quazal::String& text);
void Write(Message& message, const Quazal::qBuffer& buffer);
void Write(Message& message, const std::vector<uint8_t>& bytes);
/// A text without a buffer leaves `text` as it is.
void Read(Message& message, Quazal::String& text);
void Read(Message& message, Quazal::qBuffer& buffer);
void Read(Message& message, std::vector<uint8_t>& bytes);
void Read(Message& message, bool& flag);

/// A template, so that no pointer or number passes for a flag.
void Write(Message& message, std::same_as<bool> auto flag)
{
    message.Append(&flag, 1);
}

void Write(Message& message, Number auto number)
{
    message.Append(&number, sizeof number);
}

void Read(Message& message, Number auto& number)
{
    message.Take(&number, sizeof number);
}

void WriteAll(Message& message, const auto&... values)
{
    (Write(message, values), ...);
}

void ReadAll(Message& message, auto&... values)
{
    (Read(message, values), ...);
}

template<Record T> void Write(Message& message, const T& record)
{
    std::apply([&](const auto&... fields) { WriteAll(message, fields...); }, T::Fields(record));
}

template<Record T> void Read(Message& message, T& record)
{
    std::apply([&](auto&... fields) { ReadAll(message, fields...); }, T::Fields(record));
}

template<class T> void Write(Message& message, const std::vector<T>& list)
{
    Write(message, uint32_t(list.size()));
    for (const T& element : list)
    {
        Write(message, element);
    }
}

/// Replaces. A count beyond the bytes that are left is an error and gives an empty list.
template<class T> void Read(Message& message, std::vector<T>& list)
{
    list.clear();
    uint32_t count = 0;
    Read(message, count);
    if (count > message.GetRemaining())
    {
        message.SetError();
    }
    while (list.size() < count && !message.HasError())
    {
        Read(message, list.emplace_back());
    }
}

/// Cuts a stream of bytes into frames, each of which begins with the length of its rest.
class FrameReader
{
public:
    void Add(std::span<const uint8_t> bytes);

    /// The next whole frame, without its length. False when there is none yet, or the stream is broken.
    bool Take(Message& frame);
    /// A frame was announced that is longer than `limit`.
    bool IsBroken() const { return mIsBroken; }
    size_t GetWaiting() const { return mBytes.size() - mTaken; }

    size_t limit = MaxFrameSize;

private:
    std::vector<uint8_t> mBytes;
    size_t mTaken = 0;
    bool mIsBroken = false;
};

}
