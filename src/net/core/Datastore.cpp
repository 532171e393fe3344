#include "net/core/Datastore.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "kits/vault/FilePath.h"

namespace Net
{

static constexpr const char* FileNames[] = {"login_cache.bin", "global_cache.bin", "ping_cache.bin"};

bool Datastore::Block::Write(ByteWriter& writer) const
{
    writer.WriteU64(key);
    writer.WriteU32(kind);
    writer.WriteU32(version);
    writer.WriteU32(static_cast<std::uint32_t>(bytes.size()));
    return writer.WriteRaw(bytes);
}

bool Datastore::Block::Read(ByteReader& reader)
{
    std::uint32_t size = 0;
    if (!reader.ReadU64(key) || !reader.ReadU32(kind) || !reader.ReadU32(version) || !reader.ReadU32(size) ||
        size > reader.GetRemaining())
    {
        return false;
    }
    bytes.resize(size);
    return reader.ReadRaw(bytes);
}

static std::vector<Datastore::Block> ReadStore(const std::string& path)
{
    std::vector<Datastore::Block> blocks;
    const auto stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        dbTimeStampedTracefAux("Skipping empty datastore %s", path);
        return blocks;
    }
    ByteVector bytes(stream->GetLength());
    bytes.resize(stream->Read(bytes.data(), bytes.size()));
    dbTimeStampedTracefAux("Read %u bytes from network datastore %s", bytes.size(), path);

    ByteReader reader(bytes);
    std::uint32_t count = 0;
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

Datastore::Datastore(std::string folder) : mFolder(std::move(folder))
{
    for (std::size_t i = 0; i < mStores.size(); ++i)
    {
        mStores[i] = ReadStore(mFolder + FileNames[i]);
    }
}

static bool WriteStore(const std::string& path, const std::vector<Datastore::Block>& blocks)
{
    ByteVector bytes;
    const auto stream =
        ByteWriter(bytes).WriteList(blocks) ? FilePath::OpenStream(path, StreamWrite) : nullptr;
    if (!stream || stream->Write(bytes.data(), bytes.size()) != bytes.size() || !stream->Close())
    {
        dbTimeStampedTracefAux("Datastore::Write -- Failed to Save to file: '%s'", path);
        return false;
    }
    dbTimeStampedTracefAux("Wrote %u bytes to network datastore %s", bytes.size(), path);
    return true;
}

bool Datastore::Save() const
{
    bool isAllSaved = true;
    for (std::size_t i = 0; i < mStores.size(); ++i)
    {
        if (!mStores[i].empty() && !WriteStore(mFolder + FileNames[i], mStores[i]))
        {
            isAllSaved = false;
        }
    }
    return isAllSaved;
}

void Datastore::PutBlock(Store store, Block block)
{
    auto& blocks = mStores[static_cast<std::size_t>(store)];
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

const Datastore::Block* Datastore::FindBlock(Store store, std::uint64_t key, std::uint32_t kind) const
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
