#include "kits/vault/DiskStream.h"

#include "kits/vault/FilePath.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
constexpr size_t BufferSize = 64 * 1024;

/// Opens the unfinished file for one writer alone; what an interrupted one left there is overwritten. -1 when
/// another writer is at it.
int OpenUnfinished(const std::string& path, mode_t permissions)
{
    for (int attempt = 0; attempt < 10; ++attempt)
    {
        int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, permissions);
        if (file < 0)
        {
            return -1;
        }
        struct stat opened, named;
        if (flock(file, LOCK_EX | LOCK_NB) != 0 || fstat(file, &opened) != 0 || !S_ISREG(opened.st_mode))
        {
            close(file);
            return -1;
        }
        // Another writer may have finished, and renamed this very file, before the lock was ours.
        bool same =
            stat(path.c_str(), &named) == 0 && named.st_ino == opened.st_ino && named.st_dev == opened.st_dev;
        if (same && ftruncate(file, 0) == 0)
        {
            return file;
        }
        close(file);
    }
    return -1;
}
}

DiskStream::DiskStream(int file, uint64_t length, bool writable)
    : mFile(file), mLength(length), mWritable(writable), mExceptions(std::uncaught_exceptions())
{}

std::unique_ptr<DiskStream> DiskStream::Open(const std::string& path, int mode)
{
    struct stat old;
    bool exists = stat(path.c_str(), &old) == 0;
    if (exists && !S_ISREG(old.st_mode))
    {
        return nullptr;
    }

    if (mode == StreamWrite)
    {
        if (exists && access(path.c_str(), W_OK) != 0)
        {
            return nullptr;
        }
        std::string unfinished = path + std::string(UnfinishedMark);
        int file = OpenUnfinished(unfinished, 0666);
        if (file < 0)
        {
            return nullptr;
        }
        if (exists)
        {
            (void)!fchmod(file, old.st_mode & 0777);
        }
        std::unique_ptr<DiskStream> stream(new DiskStream(file, 0, true));
        stream->mTarget = path;
        stream->mUnfinished = std::move(unfinished);
        return stream;
    }

    bool writable = mode == StreamReadWrite;
    int file = open(path.c_str(), (writable ? O_RDWR | O_CREAT : O_RDONLY) | O_CLOEXEC, 0666);
    if (file < 0)
    {
        return nullptr;
    }
    struct stat now;
    uint64_t length = fstat(file, &now) == 0 ? uint64_t(now.st_size) : 0;
    return std::unique_ptr<DiskStream>(new DiskStream(file, length, writable));
}

DiskStream::~DiskStream()
{
    Finish(std::uncaught_exceptions() <= mExceptions);
}

bool DiskStream::Close()
{
    return Finish(true);
}

bool DiskStream::Finish(bool keep)
{
    if (mFile < 0)
    {
        return !mFailed;
    }

    mFailed |= !Flush();
    if (!mTarget.empty())
    {
        // Without the sync a power cut could leave the new name on empty blocks, with the old file gone. The
        // file is closed after it was renamed, since its lock keeps other writers away.
        bool replaces = access(mTarget.c_str(), F_OK) == 0;
        keep = keep && !mFailed && (!replaces || fdatasync(mFile) == 0) &&
               rename(mUnfinished.c_str(), mTarget.c_str()) == 0;
        if (!keep)
        {
            unlink(mUnfinished.c_str());
            mFailed = true;
        }
    }
    mFailed |= close(mFile) != 0;
    mFile = -1;
    return !mFailed;
}

size_t DiskStream::Read(void* out, size_t n)
{
    if (mFile < 0 || (mDirty && !Flush()))
    {
        return 0;
    }

    auto* target = static_cast<uint8_t*>(out);
    size_t got = 0;
    while (got < n)
    {
        if (mPosition >= mBufferAt && mPosition < mBufferAt + mBufferUsed)
        {
            size_t at = size_t(mPosition - mBufferAt);
            size_t part = std::min(n - got, mBufferUsed - at);
            std::memcpy(target + got, mBuffer.get() + at, part);
            got += part;
            mPosition += part;
            continue;
        }

        bool direct = n - got >= BufferSize;
        if (!direct && !mBuffer)
        {
            mBuffer = std::make_unique_for_overwrite<uint8_t[]>(BufferSize);
        }
        ssize_t part = pread(mFile, direct ? target + got : mBuffer.get(), direct ? n - got : BufferSize,
                             off_t(mPosition));
        if (part < 0 && errno == EINTR)
        {
            continue;
        }
        if (part <= 0)
        {
            break;
        }
        if (direct)
        {
            got += size_t(part);
            mPosition += uint64_t(part);
        }
        else
        {
            mBufferAt = mPosition;
            mBufferUsed = size_t(part);
        }
    }
    mLength = std::max(mLength, mPosition);
    return got;
}

size_t DiskStream::Write(const void* data, size_t n)
{
    if (mFile < 0 || !mWritable || mFailed || n == 0)
    {
        return 0;
    }

    bool joins = mDirty && mPosition >= mBufferAt && mPosition <= mBufferAt + mBufferUsed &&
                 mPosition - mBufferAt + n <= BufferSize;
    if (!joins)
    {
        if (!Flush())
        {
            return 0;
        }
        mBufferAt = mPosition;
        mBufferUsed = 0;
    }

    auto* bytes = static_cast<const uint8_t*>(data);
    if (n >= BufferSize)
    {
        if (!WriteThrough(bytes, n, mPosition))
        {
            return 0;
        }
    }
    else
    {
        if (!mBuffer)
        {
            mBuffer = std::make_unique_for_overwrite<uint8_t[]>(BufferSize);
        }
        size_t at = size_t(mPosition - mBufferAt);
        std::memcpy(mBuffer.get() + at, bytes, n);
        mBufferUsed = std::max(mBufferUsed, at + n);
        mDirty = true;
    }
    mPosition += n;
    mLength = std::max(mLength, mPosition);
    return n;
}

bool DiskStream::Flush()
{
    if (!mDirty)
    {
        return true;
    }
    mDirty = false;
    return WriteThrough(mBuffer.get(), mBufferUsed, mBufferAt);
}

bool DiskStream::WriteThrough(const uint8_t* data, size_t n, uint64_t at)
{
    while (n > 0)
    {
        ssize_t part = pwrite(mFile, data, n, off_t(at));
        if (part < 0 && errno == EINTR)
        {
            continue;
        }
        if (part <= 0)
        {
            mFailed = true;
            return false;
        }
        data += part;
        n -= size_t(part);
        at += uint64_t(part);
    }
    return true;
}

uint64_t DiskStream::GetLength() const
{
    return mLength;
}

uint64_t DiskStream::GetPosition() const
{
    return mPosition;
}

bool DiskStream::SetPosition(uint64_t fromStart)
{
    if (fromStart > mLength)
    {
        return false;
    }
    mPosition = fromStart;
    return true;
}

bool DiskStream::IsWritable() const
{
    return mWritable;
}
