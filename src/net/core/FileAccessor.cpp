#include "net/core/FileAccessor.h"

#include "kits/fault/Utf.h"
#include "kits/vault/FilePath.h"

namespace Net
{

int64_t FileAccessor::GetSize()
{
    const int64_t position = Tell();
    const int64_t size = Seek(Origin::End, 0) ? Tell() : 0;
    Seek(Origin::Start, position);
    return size;
}

StandardFileAccessor::StandardFileAccessor(std::string folder) : mFolder(std::move(folder)) {}
StandardFileAccessor::~StandardFileAccessor() = default;

bool StandardFileAccessor::Open(const std::string& name, Mode mode)
{
    Close();
    const StreamMode streamMode = mode == Mode::Read      ? StreamRead
                                  : mode == Mode::Replace ? StreamWrite
                                                          : StreamReadWrite;
    std::string path = mFolder + name;
    mStream = FilePath::OpenStream(path, streamMode);
    if (!mStream)
    {
        return false;
    }
    FilePath::ConvertFromAlias(path, streamMode);
    mPath = std::move(path);
    return mode != Mode::Append || Seek(Origin::End, 0);
}

bool StandardFileAccessor::Close()
{
    const std::unique_ptr<ByteStream> stream = std::move(mStream);
    return !stream || stream->Close();
}

int64_t StandardFileAccessor::Read(ByteVector& bytes, int64_t count)
{
    bytes.clear();
    if (!mStream || count < 0 || uint64_t(count) > mStream->GetLength() - mStream->GetPosition())
    {
        return 0;
    }
    bytes.resize(size_t(count));
    if (mStream->Read(bytes.data(), bytes.size()) != bytes.size())
    {
        bytes.clear();
    }
    return std::ssize(bytes);
}

bool StandardFileAccessor::Write(std::span<const uint8_t> bytes)
{
    return mStream && mStream->Write(bytes.data(), bytes.size()) == bytes.size();
}

int64_t StandardFileAccessor::Tell() const
{
    return mStream ? int64_t(mStream->GetPosition()) : 0;
}

bool StandardFileAccessor::Seek(Origin origin, int64_t offset)
{
    if (!mStream)
    {
        return false;
    }
    const int64_t target = origin == Origin::End       ? int64_t(mStream->GetLength()) - offset
                           : origin == Origin::Current ? Tell() + offset
                                                       : offset;
    return target >= 0 && mStream->SetPosition(uint64_t(target));
}

bool StandardFileAccessor::GetPath(std::u16string& path) const
{
    path = Fault::ToWide(mPath);
    return !path.empty();
}

}
