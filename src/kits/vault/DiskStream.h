#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kits/vault/ByteStream.h"

/// A stream that is told its name when it is opened.
class NamedStream : public ByteStream
{
public:
    const std::string& GetName() const override { return mName; }
    void SetName(std::string name) { mName = std::move(name); }

private:
    std::string mName;
};

/// A file of the disk. Small reads and writes go through a buffer; the position that callers see never runs
/// ahead.
///
/// Opened with StreamWrite it writes beside the old file and takes its place in Close. It is dropped instead
/// when a write failed or when an exception destroys it: a save that fails half-way must not replace the last
/// good one.
class DiskStream : public NamedStream
{
public:
    /// What the unfinished file is called: its later name and this.
    static constexpr std::string_view UnfinishedMark = ".part~";

    /// The path is a resolved disk path. Null when it can't be opened.
    static std::unique_ptr<DiskStream> Open(const std::string& path, int mode);

    ~DiskStream() override;
    bool Close() override;
    bool Flush() override;
    size_t Read(void* out, size_t n) override;
    size_t Write(const void* data, size_t n) override;
    uint64_t GetLength() const override;
    uint64_t GetPosition() const override;
    bool SetPosition(uint64_t fromStart) override;
    bool IsWritable() const override;

private:
    DiskStream(int file, uint64_t length, bool writable);

    bool Finish(bool keep);
    bool WriteThrough(const uint8_t* data, size_t n, uint64_t at);

    int mFile;
    uint64_t mLength;
    uint64_t mPosition = 0;
    bool mWritable;
    bool mFailed = false;

    // Bytes [mBufferAt, mBufferAt + mBufferUsed) of the file; still to be written when mDirty.
    std::unique_ptr<uint8_t[]> mBuffer;
    uint64_t mBufferAt = 0;
    size_t mBufferUsed = 0;
    bool mDirty = false;

    std::string mTarget, mUnfinished; // empty unless the file replaces another when done
    int mExceptions;                  // in flight when the stream was opened
};
