#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "kits/calc/ByteBuffer.h"

class ByteStream;

namespace Net
{

/// The network's way to the disk, one file at a time. The application decides with it where the files lie.
class FileAccessor
{
public:
    /// All but Read create a missing file.
    enum class Mode
    {
        Read = 0,
        Write = 1,  // keeps the content; positioned at the start
        Append = 2, // the same at the end
        Replace = 3 // an empty file, which takes the place of the old one when it is closed
    };

    enum class Origin
    {
        Start = 0,
        End = 1, // the offset counts backwards
        Current = 2
    };

    virtual ~FileAccessor() = default;

    /// Closes the file that is open.
    virtual bool Open(const std::string& name, Mode mode) = 0;
    /// False: not all that was written has reached the file.
    virtual bool Close() = 0;

    /// From the position. All of them or none: the answer is the count or 0.
    virtual int64_t Read(ByteVector& bytes, int64_t count) = 0;
    virtual bool Write(std::span<const uint8_t> bytes) = 0;
    virtual int64_t Tell() const = 0;
    virtual bool Seek(Origin origin, int64_t offset) = 0;

    // About the file that was opened last, whether it still is or not.
    virtual bool Delete() = 0;
    virtual bool IsSpaceAvailable(int64_t bytes) const = 0;
    virtual bool GetPath(std::u16string& path) const = 0;

    /// Of the open file. The position stays.
    int64_t GetSize();
};

/// For files below a folder, or below the working folder. It deletes nothing, and always sees room.
class StandardFileAccessor : public FileAccessor
{
public:
    /// `folder` ends in a separator or is an alias.
    explicit StandardFileAccessor(std::string folder = {});
    ~StandardFileAccessor() override;

    bool Open(const std::string& name, Mode mode) override;
    bool Close() override;
    int64_t Read(ByteVector& bytes, int64_t count) override;
    bool Write(std::span<const uint8_t> bytes) override;
    int64_t Tell() const override;
    bool Seek(Origin origin, int64_t offset) override;
    bool Delete() override { return false; }
    bool IsSpaceAvailable(int64_t) const override { return true; }
    bool GetPath(std::u16string& path) const override;

private:
    std::string mFolder;
    std::string mPath; // on the disk
    std::unique_ptr<ByteStream> mStream;
};

}
