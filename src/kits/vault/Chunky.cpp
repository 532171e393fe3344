#include "kits/vault/Chunky.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"

namespace
{
constexpr size_t HeadSize = 20;             // without the name
constexpr size_t SizeFieldAt = 12;          // of the body size in the head
constexpr uint32_t MaxName = 4095;          // bytes
constexpr size_t MaxDepth = 256;            // readers call themselves for nested folders
constexpr uint32_t FolderMark = 0x444C4F46; // "FOLD" as the bytes lie in memory
constexpr uint32_t DataMark = 0x41544144;   // "DATA"

uint32_t Swap(uint32_t id)
{
    return __builtin_bswap32(id);
}

struct Head
{
    uint32_t mark, id, version, size, nameLength;
};
static_assert(sizeof(Head) == HeadSize);

/// Stands in where no file could be opened.
class NoStream : public ByteStream
{
public:
    size_t Read(void*, size_t) override { return 0; }
    size_t Write(const void*, size_t) override { return 0; }
    uint64_t GetLength() const override { return 0; }
    uint64_t GetPosition() const override { return 0; }
    bool SetPosition(uint64_t fromStart) override { return fromStart == 0; }
    bool IsWritable() const override { return false; }
    const std::string& GetName() const override { return mName; }

private:
    std::string mName = "(no file)";
};

ByteStream& StreamOrStandIn(ByteStream* stream)
{
    static NoStream none;
    return stream ? *stream : none;
}

uint64_t NextSerial()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

std::string Describe(Chunky::ChunkType type, uint32_t id)
{
    return Fault::Format("%s chunk '%s'", type == Chunky::FolderChunk ? "folder" : "data",
                         dbDecode4Letters(id));
}
}

Chunky::Exception::Exception(const std::string& text, int type) : fs::StreamException(text), type(type) {}

Chunky::Chunky(ByteStream& stream, int, VersionRule rule)
    : ByteStreamAdapter(stream), mSerial(NextSerial()), mRule(rule)
{}

Chunky::Chunky(std::unique_ptr<ByteStream> stream, int, VersionRule rule)
    : ByteStreamAdapter(StreamOrStandIn(stream.get())), mOwned(std::move(stream)), mSerial(NextSerial()),
      mRule(rule), mMissing(!mOwned)
{}

Chunky::~Chunky()
{
    if (!mOpen.empty() && mOpen.back().writing && std::uncaught_exceptions() == 0)
    {
        dbTimeStampedTracefAux("VAULT -- chunk '%s' of '%s' was never closed",
                               dbDecode4Letters(mOpen.back().id), GetStreamName());
    }
}

void Chunky::Fail(const std::string& reason) const
{
    throw Exception(Fault::Format("%s: %s", GetStreamName(), reason), Exception::BadData);
}

void Chunky::CheckStream() const
{
    if (mMissing)
    {
        Fail("the file could not be opened");
    }
}

void Chunky::MoveTo(uint64_t position)
{
    if (!mStream->SetPosition(position))
    {
        Fail("the file became shorter");
    }
}

/// Reads the head at a position and comes back from there. False when no chunk begins there; a chunk that is
/// longer than what surrounds it is an error.
bool Chunky::ReadHead(uint64_t at, NextChunk& next)
{
    uint64_t limit = mOpen.empty() ? mStream->GetLength() : mOpen.back().end;
    if (limit < at || limit - at < HeadSize)
    {
        return false;
    }

    uint64_t back = mStream->GetPosition();
    MoveTo(at);
    Head head;
    bool complete = mStream->Read(&head, HeadSize) == HeadSize;
    if (!complete || (head.mark != FolderMark && head.mark != DataMark))
    {
        MoveTo(back);
        return false;
    }

    uint64_t left = limit - at - HeadSize;
    next.header.mId = Swap(head.id);
    if (head.nameLength > MaxName || head.nameLength > left || head.size > left - head.nameLength)
    {
        MoveTo(back);
        Fail(Fault::Format("chunk '%s' is longer than what holds it", dbDecode4Letters(next.header.mId)));
    }
    next.header.mVersion = head.version;
    next.header.mSize = head.size;
    next.header.mType = head.mark == FolderMark ? FolderChunk : DataChunk;
    next.header.mName.resize(head.nameLength);
    complete = mStream->Read(next.header.mName.data(), head.nameLength) == head.nameLength;
    MoveTo(back);
    if (!complete)
    {
        Fail("the file became shorter");
    }

    next.start = at;
    next.body = at + HeadSize + head.nameLength;
    next.end = next.body + head.size;
    return true;
}

bool Chunky::FindNext(NextChunk& next)
{
    CheckStream();
    if (!mOpen.empty() && (mOpen.back().type != FolderChunk || mOpen.back().writing))
    {
        return false;
    }
    return ReadHead(mStream->GetPosition(), next);
}

Chunky::ChunkHeader Chunky::Enter(ChunkType type, uint32_t id, uint32_t newestVersion)
{
    NextChunk next;
    bool found = FindNext(next);
    while (found && mOpen.empty() && next.header.mId != id)
    {
        found = ReadHead(next.end, next);
    }

    if (!found)
    {
        Fail(Describe(type, id) + " is missing");
    }
    if (next.header.mId != id || next.header.mType != type)
    {
        Fail(Describe(type, id) + " expected, found " + Describe(next.header.mType, next.header.mId));
    }
    if (next.header.mVersion > newestVersion && mRule == RefuseNewer)
    {
        Fail(Fault::Format("%s has version %u, newer than %u", Describe(type, id), next.header.mVersion,
                           newestVersion));
    }
    if (mOpen.size() >= MaxDepth)
    {
        Fail("too many chunks inside each other");
    }

    MoveTo(next.body);
    mOpen.push_back({next.body, next.end, 0, id, type, false});
    return next.header;
}

Chunky::ChunkHeader Chunky::ReadFolderChunk(uint32_t id, uint32_t newestVersion)
{
    return Enter(FolderChunk, id, newestVersion);
}

Chunky::ChunkHeader Chunky::ReadDataChunk(uint32_t id, uint32_t newestVersion)
{
    return Enter(DataChunk, id, newestVersion);
}

bool Chunky::PeekNextChunk(ChunkHeader& inOut, bool)
{
    NextChunk next;
    bool found = FindNext(next);
    if (found && inOut.mPeekedInto == &inOut && inOut.mPeekedBy == mSerial && inOut.mPeekedAt == next.start)
    {
        MoveTo(next.end);
        found = FindNext(next);
    }
    if (!found)
    {
        return false;
    }
    inOut = std::move(next.header);
    inOut.mPeekedInto = &inOut;
    inOut.mPeekedBy = mSerial;
    inOut.mPeekedAt = next.start;
    return true;
}

bool Chunky::ScanNextChunk(ChunkType type, uint32_t id, ChunkHeader* out)
{
    NextChunk next;
    if (!FindNext(next) || next.header.mType != type || next.header.mId != id)
    {
        return false;
    }
    if (out)
    {
        *out = std::move(next.header);
    }
    return true;
}

bool Chunky::SkipNextChunk()
{
    NextChunk next;
    if (!FindNext(next))
    {
        return false;
    }
    MoveTo(next.end);
    return true;
}

std::vector<uint8_t> Chunky::ReadRest()
{
    CheckStream();
    std::vector<uint8_t> bytes(GetRemaining());
    DoRead(bytes.data(), bytes.size());
    return bytes;
}

Chunky::VersionRule Chunky::SetVersionRule(VersionRule rule)
{
    return std::exchange(mRule, rule);
}

void Chunky::Open(ChunkType type, uint32_t id, uint32_t version, std::string_view name)
{
    CheckStream();
    if (!mOpen.empty() && mOpen.back().type != FolderChunk)
    {
        Fail(Fault::Format("data chunk '%s' can't hold chunks", dbDecode4Letters(mOpen.back().id)));
    }
    if (name.size() > MaxName)
    {
        Fail(Fault::Format("the name of chunk '%s' is too long", dbDecode4Letters(id)));
    }

    // The size follows when the chunk is closed.
    Head head{type == FolderChunk ? FolderMark : DataMark, Swap(id), version, 0, uint32_t(name.size())};
    uint64_t start = mStream->GetPosition();
    ByteStreamAdapter::DoWrite(&head, HeadSize);
    ByteStreamAdapter::DoWrite(name.data(), name.size());
    uint64_t body = mStream->GetPosition();
    mOpen.push_back({body, body, start + SizeFieldAt, id, type, true});
}

void Chunky::WriteFolderChunk(uint32_t id, uint32_t version)
{
    Open(FolderChunk, id, version, {});
}

void Chunky::WriteFolderChunkName(uint32_t id, uint32_t version, const char* name)
{
    Open(FolderChunk, id, version, name ? name : "");
}

void Chunky::WriteDataChunk(uint32_t id, uint32_t version, int)
{
    Open(DataChunk, id, version, {});
}

void Chunky::WriteDataChunkName(uint32_t id, uint32_t version, const char* name, int)
{
    Open(DataChunk, id, version, name ? name : "");
}

void Chunky::PopChunk()
{
    CheckStream();
    if (mOpen.empty())
    {
        Fail("no chunk is open");
    }
    OpenChunk chunk = mOpen.back();
    if (!chunk.writing)
    {
        mOpen.pop_back();
        MoveTo(chunk.end);
        return;
    }

    uint64_t end = mStream->GetPosition();
    if (end < chunk.body || end - chunk.body > std::numeric_limits<uint32_t>::max())
    {
        Fail(Fault::Format("chunk '%s' can't have this size", dbDecode4Letters(chunk.id)));
    }
    uint32_t size = uint32_t(end - chunk.body);
    MoveTo(chunk.sizeAt);
    ByteStreamAdapter::DoWrite(&size, sizeof size);
    MoveTo(end);
    mOpen.pop_back();
}

uint64_t Chunky::GetRemaining() const
{
    if (mOpen.empty() || mOpen.back().writing)
    {
        return ByteStreamAdapter::GetRemaining();
    }
    uint64_t position = mStream->GetPosition();
    return position < mOpen.back().end ? mOpen.back().end - position : 0;
}

void Chunky::DoRead(void* out, size_t n)
{
    if (!mOpen.empty() && n > GetRemaining())
    {
        Fail(Fault::Format("read past the end of chunk '%s'", dbDecode4Letters(mOpen.back().id)));
    }
    ByteStreamAdapter::DoRead(out, n);
}

void Chunky::DoWrite(const void* data, size_t n)
{
    if (!mOpen.empty() && mOpen.back().type == FolderChunk)
    {
        Fail(Fault::Format("values can't stand in folder chunk '%s'", dbDecode4Letters(mOpen.back().id)));
    }
    ByteStreamAdapter::DoWrite(data, n);
}
