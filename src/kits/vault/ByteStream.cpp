#include "kits/vault/ByteStream.h"

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"

static_assert(std::endian::native == std::endian::little, "values are stored as they lie in memory");

namespace
{
constexpr uint32_t WideText = 0x80000000;
}

RamStream::RamStream(size_t blockSize) : mData(&mOwn)
{
    mOwn.reserve(std::min<size_t>(blockSize, 1 << 20));
}

RamStream::RamStream(std::vector<uint8_t>& bytes) : mData(&bytes) {}

size_t RamStream::Read(void* out, size_t n)
{
    if (mPosition >= mData->size())
    {
        return 0;
    }
    n = std::min(n, mData->size() - mPosition);
    std::memcpy(out, mData->data() + mPosition, n);
    mPosition += n;
    return n;
}

size_t RamStream::Write(const void* data, size_t n)
{
    if (n == 0)
    {
        return 0;
    }
    auto* bytes = static_cast<const uint8_t*>(data);
    size_t over = std::min(n, mData->size() - std::min(mPosition, mData->size()));
    if (over > 0)
    {
        std::memcpy(mData->data() + mPosition, bytes, over);
    }
    mData->insert(mData->end(), bytes + over, bytes + n);
    mPosition += n;
    return n;
}

uint64_t RamStream::GetLength() const
{
    return mData->size();
}

uint64_t RamStream::GetPosition() const
{
    return mPosition;
}

bool RamStream::SetPosition(uint64_t fromStart)
{
    if (fromStart > mData->size())
    {
        return false;
    }
    mPosition = size_t(fromStart);
    return true;
}

bool RamStream::IsWritable() const
{
    return true;
}

const std::string& RamStream::GetName() const
{
    static const std::string name = "(memory)";
    return name;
}

const std::vector<uint8_t>& RamStream::GetData() const
{
    return *mData;
}

ByteStreamAdapter::ByteStreamAdapter(ByteStream& stream, ByteStreamConverter* converter)
    : mStream(&stream), mConverter(converter)
{}

ByteStreamAdapter::~ByteStreamAdapter() = default;

template<class T> T ByteStreamAdapter::ReadValue()
{
    T value;
    DoRead(&value, sizeof value);
    if constexpr (sizeof(T) > 1)
    {
        if (mConverter)
        {
            value = mConverter->Convert(value);
        }
    }
    return value;
}

template<class T> void ByteStreamAdapter::WriteValue(T value)
{
    if constexpr (sizeof(T) > 1)
    {
        if (mConverter)
        {
            value = mConverter->Convert(value);
        }
    }
    DoWrite(&value, sizeof value);
}

void ByteStreamAdapter::WriteU8(uint8_t value)
{
    WriteValue(value);
}
void ByteStreamAdapter::WriteU16(uint16_t value)
{
    WriteValue(value);
}
void ByteStreamAdapter::WriteU32(uint32_t value)
{
    WriteValue(value);
}
void ByteStreamAdapter::WriteI32(int32_t value)
{
    WriteValue(uint32_t(value));
}
void ByteStreamAdapter::WriteU64(uint64_t value)
{
    WriteValue(value);
}
void ByteStreamAdapter::WriteF32(float value)
{
    WriteValue(std::bit_cast<uint32_t>(value));
}
void ByteStreamAdapter::WriteBool(bool value)
{
    WriteValue(uint8_t(value));
}

uint8_t ByteStreamAdapter::ReadU8()
{
    return ReadValue<uint8_t>();
}
uint16_t ByteStreamAdapter::ReadU16()
{
    return ReadValue<uint16_t>();
}
uint32_t ByteStreamAdapter::ReadU32()
{
    return ReadValue<uint32_t>();
}
int32_t ByteStreamAdapter::ReadI32()
{
    return int32_t(ReadValue<uint32_t>());
}
uint64_t ByteStreamAdapter::ReadU64()
{
    return ReadValue<uint64_t>();
}
float ByteStreamAdapter::ReadF32()
{
    return std::bit_cast<float>(ReadValue<uint32_t>());
}
bool ByteStreamAdapter::ReadBool()
{
    return ReadValue<uint8_t>() != 0;
}

void ByteStreamAdapter::WriteArray(const uint8_t* values, size_t count)
{
    DoWrite(values, count);
}
void ByteStreamAdapter::WriteArray(const uint16_t* values, size_t count)
{
    DoWrite(values, count * 2);
}
void ByteStreamAdapter::WriteArray(const uint32_t* values, size_t count)
{
    DoWrite(values, count * 4);
}
void ByteStreamAdapter::WriteArray(const float* values, size_t count)
{
    DoWrite(values, count * 4);
}
void ByteStreamAdapter::ReadArray(uint8_t* out, size_t count)
{
    DoRead(out, count);
}
void ByteStreamAdapter::ReadArray(uint16_t* out, size_t count)
{
    DoRead(out, count * 2);
}
void ByteStreamAdapter::ReadArray(uint32_t* out, size_t count)
{
    DoRead(out, count * 4);
}
void ByteStreamAdapter::ReadArray(float* out, size_t count)
{
    DoRead(out, count * 4);
}
void ByteStreamAdapter::WriteGenericStruct(const void* data, size_t bytes)
{
    DoWrite(data, bytes);
}
void ByteStreamAdapter::ReadGenericStruct(void* out, size_t bytes)
{
    DoRead(out, bytes);
}

void ByteStreamAdapter::WriteString(std::string_view text)
{
    if (text.size() >= WideText)
    {
        throw fs::StreamException("text too long for " + GetStreamName());
    }
    WriteU32(uint32_t(text.size()));
    DoWrite(text.data(), text.size());
}

void ByteStreamAdapter::WriteString(std::u16string_view text)
{
    if (text.size() >= WideText)
    {
        throw fs::StreamException("text too long for " + GetStreamName());
    }
    WriteU32(uint32_t(text.size()) | WideText);
    DoWrite(text.data(), text.size() * 2);
}

template<class Text> void ByteStreamAdapter::ReadText(Text& out)
{
    uint32_t count = ReadU32();
    bool wide = count & WideText;
    count &= ~WideText;
    if (uint64_t(count) * (wide ? 2 : 1) > GetRemaining())
    {
        throw fs::StreamException(
            Fault::Format("text of %u units runs past the end of %s", count, GetStreamName()));
    }

    constexpr bool wantsWide = sizeof(typename Text::value_type) == 2;
    if (wide == wantsWide)
    {
        Text text(count, 0);
        DoRead(text.data(), count * sizeof(text[0]));
        out = std::move(text);
        return;
    }
    using Other = std::conditional_t<wantsWide, std::string, std::u16string>;
    Other text(count, 0);
    DoRead(text.data(), count * sizeof(text[0]));
    if constexpr (wantsWide)
    {
        out = Fault::ToWide(text);
    }
    else
    {
        out = Fault::ToNarrow(text);
    }
}

void ByteStreamAdapter::ReadString(std::string& out)
{
    ReadText(out);
}

void ByteStreamAdapter::ReadString(std::u16string& out)
{
    ReadText(out);
}

void ByteStreamAdapter::ReadString(char* out, size_t size)
{
    std::string text;
    ReadText(text);
    Fault::FormatTo(out, size, "%s", text);
}

void ByteStreamAdapter::ReadString(char16_t* out, size_t size)
{
    std::u16string text;
    ReadText(text);
    const Fault::Arg arg(text);
    Fault::VFormatTo(out, size, u"%s", {&arg, 1});
}

uint32_t ByteStreamAdapter::ReadCount(size_t bytesPerElement)
{
    uint32_t count = ReadU32();
    if (count > GetRemaining() / std::max<size_t>(bytesPerElement, 1))
    {
        throw fs::StreamException(Fault::Format("count %u runs past the end of %s", count, GetStreamName()));
    }
    return count;
}

uint64_t ByteStreamAdapter::GetRemaining() const
{
    uint64_t length = mStream->GetLength(), position = mStream->GetPosition();
    return length > position ? length - position : 0;
}

const std::string& ByteStreamAdapter::GetStreamName() const
{
    return mStream->GetName();
}

ByteStream& ByteStreamAdapter::GetStream()
{
    return *mStream;
}

void ByteStreamAdapter::DoRead(void* out, size_t n)
{
    if (n > 0 && mStream->Read(out, n) != n)
    {
        throw fs::StreamException("unexpected end of " + GetStreamName());
    }
}

void ByteStreamAdapter::DoWrite(const void* data, size_t n)
{
    if (n > 0 && mStream->Write(data, n) != n)
    {
        throw fs::StreamException("can't write to " + GetStreamName());
    }
}

namespace fs
{
ByteStreamAdapterExt::ByteStreamAdapterExt(ByteStream& stream) : mPlain(stream) {}
ByteStreamAdapterExt::~ByteStreamAdapterExt() = default;
void ByteStreamAdapterExt::writeInfo(unsigned) {}
void ByteStreamAdapterExt::readInfo(unsigned) {}
ByteStreamAdapter& ByteStreamAdapterExt::adapter()
{
    return mPlain;
}
}
