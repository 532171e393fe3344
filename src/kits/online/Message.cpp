#include "kits/online/Message.h"

#include <algorithm>
#include <cstring>

namespace OnlineKit
{

Message Message::Request()
{
    Message message;
    Write(message, uint32_t(0));
    return message;
}

Message Message::FromBytes(const uint8_t* bytes, size_t size)
{
    Message message;
    message.Append(bytes, size);
    return message;
}

void Message::Append(const void* bytes, size_t size)
{
    const auto* first = static_cast<const uint8_t*>(bytes);
    mBytes.insert(mBytes.end(), first, first + size);
}

void Message::Take(void* bytes, size_t size)
{
    const size_t present = mHasError ? 0 : std::min(size, GetRemaining());
    std::copy_n(mBytes.data() + mPosition, present, static_cast<uint8_t*>(bytes));
    mPosition += present;
    mHasError |= present < size;
}

Message Message::TakePart(size_t size)
{
    constexpr int deepest = 4;
    mHasError |= size > GetRemaining() || mDepth == deepest;
    Message part;
    part.mDepth = mDepth + 1;
    part.mHasError = mHasError;
    if (!mHasError)
    {
        part.Append(mBytes.data() + mPosition, size);
        mPosition += size;
    }
    return part;
}

std::span<const uint8_t> Message::Seal()
{
    const auto length = uint32_t(mBytes.size() - sizeof(uint32_t));
    std::memcpy(mBytes.data(), &length, sizeof length);
    return mBytes;
}

void Write(Message& message, const Quazal::String& text)
{
    if (!text.HasBuffer())
    {
        return Write(message, uint16_t(0));
    }
    const size_t length = std::min<size_t>(text.GetText().size(), 0xFFFE);
    Write(message, uint16_t(length + 1));
    message.Append(text.GetText().data(), length * sizeof(char16_t));
    Write(message, char16_t(0));
}

void Read(Message& message, Quazal::String& text)
{
    uint16_t count = 0;
    Read(message, count);
    if (count == 0)
    {
        return;
    }
    std::u16string units(std::min<size_t>(count, message.GetRemaining() / 2 + 1), 0);
    message.Take(units.data(), units.size() * sizeof(char16_t));
    text = units.c_str();
}

void Write(Message& message, const Quazal::qBuffer& buffer)
{
    const auto size = uint16_t(std::min<size_t>(buffer.data.size(), 0xFFFF));
    Write(message, size);
    message.Append(buffer.data.data(), size);
}

namespace
{
void TakeBytes(Message& message, size_t count, std::vector<uint8_t>& bytes)
{
    if (count > message.GetRemaining())
    {
        message.SetError();
    }
    bytes.assign(message.HasError() ? 0 : count, 0);
    message.Take(bytes.data(), bytes.size());
}
}

void Read(Message& message, Quazal::qBuffer& buffer)
{
    uint16_t count = 0;
    Read(message, count);
    TakeBytes(message, count, buffer.data);
}

void Write(Message& message, const std::vector<uint8_t>& bytes)
{
    Write(message, uint32_t(bytes.size()));
    message.Append(bytes.data(), bytes.size());
}

void Read(Message& message, std::vector<uint8_t>& bytes)
{
    uint32_t count = 0;
    Read(message, count);
    TakeBytes(message, count, bytes);
}

void Read(Message& message, bool& flag)
{
    uint8_t byte = flag;
    Read(message, byte);
    flag = byte != 0;
}

void FrameReader::Add(std::span<const uint8_t> bytes)
{
    mBytes.erase(mBytes.begin(), mBytes.begin() + std::exchange(mTaken, 0));
    if (!mIsBroken)
    {
        mBytes.insert(mBytes.end(), bytes.begin(), bytes.end());
    }
}

bool FrameReader::Take(Message& frame)
{
    uint32_t length = 0;
    if (GetWaiting() < sizeof length)
    {
        return false;
    }
    std::memcpy(&length, &mBytes[mTaken], sizeof length);
    mIsBroken |= length > limit;
    if (mIsBroken || GetWaiting() - sizeof length < length)
    {
        return false;
    }
    frame = Message::FromBytes(mBytes.data() + mTaken + sizeof length, length);
    mTaken += sizeof length + length;
    if (GetWaiting() == 0) // one long frame must not keep its room for the life of the connection
    {
        mBytes = std::vector<uint8_t>();
        mTaken = 0;
    }
    return true;
}

}
