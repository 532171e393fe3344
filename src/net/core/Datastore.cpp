#include "net/core/Datastore.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"

namespace Net
{

namespace
{
constexpr const char* FileNames[] = {"login_cache.bin", "global_cache.bin", "ping_cache.bin"};

std::vector<Datastore::Block> ReadStore(FileAccessor& files, const char* path)
{
    std::vector<Datastore::Block> blocks;
    if (!files.Open(path, FileAccessor::Mode::Read))
    {
        dbTimeStampedTracefAux("Skipping empty datastore %s", path);
        return blocks;
    }
    ByteVector bytes;
    files.Read(bytes, files.GetSize());
    files.Close();
    dbTimeStampedTracefAux("Read %u bytes from network datastore %s", bytes.size(), path);

    ByteReader reader(bytes);
    uint32_t count = 0;
    if (!reader.ReadU32(count) || count > ByteWriter::MaxCount)
    {
        return blocks;
    }
    Datastore::Block block;
    for (; count > 0 && block.Read(reader); --count)
    {
        blocks.push_back(std::move(block));
    }
    return blocks;
}

bool WriteStore(FileAccessor& files, const char* path, const std::vector<Datastore::Block>& blocks)
{
    ByteVector bytes;
    const char* error = !ByteWriter(bytes).WriteList(blocks)             ? "too many blocks"
                        : !files.Open(path, FileAccessor::Mode::Replace) ? "can't be opened"
                        : !files.Write(bytes) || !files.Close()          ? "can't be written"
                                                                         : nullptr;
    if (error)
    {
        dbTimeStampedTracefAux("Datastore::Write -- Failed to Save to file: '%s', error: '%s'", path, error);
        return false;
    }
    dbTimeStampedTracefAux("Wrote %u bytes to network datastore %s", bytes.size(), path);
    return true;
}
}

bool Datastore::Block::Write(ByteWriter& writer) const
{
    writer.WriteU64(key);
    writer.WriteU32(kind);
    writer.WriteU32(version);
    writer.WriteU32(uint32_t(bytes.size()));
    return writer.WriteRaw(bytes);
}

bool Datastore::Block::Read(ByteReader& reader)
{
    uint32_t size = 0;
    if (!reader.ReadU64(key) || !reader.ReadU32(kind) || !reader.ReadU32(version) || !reader.ReadU32(size) ||
        size > reader.GetRemaining())
    {
        return false;
    }
    bytes.resize(size);
    return reader.ReadRaw(bytes);
}

Datastore::Datastore(std::unique_ptr<FileAccessor> files) : mFiles(std::move(files))
{
    for (size_t i = 0; i < mStores.size(); ++i)
    {
        mStores[i] = ReadStore(*mFiles, FileNames[i]);
    }
}

bool Datastore::Save() const
{
    bool isAllSaved = true;
    for (size_t i = 0; i < mStores.size(); ++i)
    {
        if (!mStores[i].empty() && !WriteStore(*mFiles, FileNames[i], mStores[i]))
        {
            isAllSaved = false;
        }
    }
    return isAllSaved;
}

void Datastore::Uninitialize()
{
    Save();
    dbTimeStampedTracefAux("Datastore -- uninitialize complete");
}

void Datastore::PutBlock(Store store, Block block)
{
    AssertMainThread();
    auto& blocks = mStores[size_t(store)];
    const auto old = std::find_if(blocks.begin(), blocks.end(), [&](const Block& one) {
        return one.key == block.key && one.kind == block.kind;
    });
    if (old != blocks.end())
    {
        *old = std::move(block);
    }
    else
    {
        blocks.push_back(std::move(block));
    }
}

const Datastore::Block* Datastore::GetBlock(Store store, uint64_t key, uint32_t kind) const
{
    for (const Block& block : GetBlocks(store))
    {
        if (block.key == key && block.kind == kind)
        {
            return &block;
        }
    }
    return nullptr;
}

}
