#include "kits/vault/Archive.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/vault/DiskStream.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"

#include <zlib.h>

namespace
{
constexpr uint32_t ArchiveWarnings = dbChannel("FILE");
constexpr uint32_t MaxFileSize = 1u << 30;
constexpr uint64_t MaxPacking = 1032; // deflate packs no better, so more is a lie
constexpr size_t LocalHeadSize = 30, EntryHeadSize = 46, EndSize = 22, MaxComment = 0xFFFF;
constexpr uint32_t LocalMark = 0x04034B50, EntryMark = 0x02014B50, EndMark = 0x06054B50;

template<class T> T ValueAt(const uint8_t* bytes)
{
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

struct Entry
{
    std::string path; // below the alias, as it was packed, with '\'
    uint32_t crc, packedSize, size, offset;
    bool deflated;
};

/// The files of one alias by their canonical path.
struct Table
{
    std::string alias;
    std::map<std::string, Entry> files;
};

/// An unpacked file.
class UnpackedFile : public NamedStream
{
public:
    explicit UnpackedFile(std::vector<uint8_t> bytes) : mBytes(std::move(bytes)), mStream(mBytes) {}
    size_t Read(void* out, size_t n) override { return mStream.Read(out, n); }
    size_t Write(const void*, size_t) override { return 0; }
    uint64_t GetLength() const override { return mStream.GetLength(); }
    uint64_t GetPosition() const override { return mStream.GetPosition(); }
    bool SetPosition(uint64_t fromStart) override { return mStream.SetPosition(fromStart); }
    bool IsWritable() const override { return false; }

private:
    std::vector<uint8_t> mBytes;
    RamStream mStream;
};

bool Inflate(const std::vector<uint8_t>& packed, std::vector<uint8_t>& out)
{
    z_stream z{};
    if (inflateInit2(&z, -MAX_WBITS) != Z_OK) // raw: ZIP files have heads of their own
    {
        return false;
    }
    z.next_in = const_cast<Bytef*>(packed.data());
    z.avail_in = uInt(packed.size());
    Bytef unused; // zlib wants an address for the empty files, too, that some programs deflate
    z.next_out = out.empty() ? &unused : out.data();
    z.avail_out = uInt(out.size());
    int result = inflate(&z, Z_FINISH);
    inflateEnd(&z);
    return result == Z_STREAM_END && z.avail_out == 0;
}
}

/// What an archive and its mappings share. Nothing changes after loading but the position of the stream.
struct Archive::Data
{
    bool Load(std::u16string_view path);
    bool ReadEntries(const std::vector<uint8_t>& directory, size_t count);
    void AddEntry(std::string name, Entry entry);
    bool ReadAt(uint64_t at, void* out, size_t n) const;
    std::unique_ptr<ByteStream> Open(TOC toc, std::string_view path) const;

    mutable std::mutex mutex; // of the stream
    std::unique_ptr<ByteStream> stream;
    uint64_t time = 0, length = 0;
    std::u16string fileName, displayName;
    std::vector<Table> tables;
};

bool Archive::Data::ReadAt(uint64_t at, void* out, size_t n) const
{
    std::lock_guard lock(mutex);
    return stream->SetPosition(at) && stream->Read(out, n) == n;
}

bool Archive::Data::Load(std::u16string_view path)
{
    stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        return false;
    }
    time = FilePath::GetFileModTime(path);
    fileName = path.substr(path.find_last_of(u"\\/:") + 1);

    // The directory lies behind the files and its place is told at the very end, before a comment.
    length = stream->GetLength();
    std::vector<uint8_t> tail(std::min<uint64_t>(length, EndSize + MaxComment));
    if (tail.size() < EndSize || !ReadAt(length - tail.size(), tail.data(), tail.size()))
    {
        return false;
    }
    size_t at = tail.size() - EndSize;
    while (ValueAt<uint32_t>(&tail[at]) != EndMark ||
           ValueAt<uint16_t>(&tail[at + 20]) != tail.size() - at - EndSize)
    {
        if (at-- == 0)
        {
            return false;
        }
    }

    size_t count = ValueAt<uint16_t>(&tail[at + 10]);
    uint64_t size = ValueAt<uint32_t>(&tail[at + 12]), start = ValueAt<uint32_t>(&tail[at + 16]);
    std::string_view comment(reinterpret_cast<const char*>(&tail[at + EndSize - 1]) + 1,
                             tail.size() - at - EndSize);
    displayName = comment.empty() ? fileName : Fault::ToWide(comment);
    if (start + size > length)
    {
        return false;
    }
    std::vector<uint8_t> directory(size);
    return ReadAt(start, directory.data(), size) && ReadEntries(directory, count);
}

bool Archive::Data::ReadEntries(const std::vector<uint8_t>& directory, size_t count)
{
    size_t at = 0;
    for (size_t i = 0; i < count; ++i)
    {
        if (directory.size() - at < EntryHeadSize)
        {
            return false;
        }
        const uint8_t* head = &directory[at];
        size_t nameLength = ValueAt<uint16_t>(head + 28);
        size_t whole =
            EntryHeadSize + nameLength + ValueAt<uint16_t>(head + 30) + ValueAt<uint16_t>(head + 32);
        if (ValueAt<uint32_t>(head) != EntryMark || directory.size() - at < whole)
        {
            return false;
        }

        uint16_t flags = ValueAt<uint16_t>(head + 8), method = ValueAt<uint16_t>(head + 10);
        Entry entry{{},
                    ValueAt<uint32_t>(head + 16),
                    ValueAt<uint32_t>(head + 20),
                    ValueAt<uint32_t>(head + 24),
                    ValueAt<uint32_t>(head + 42),
                    method == Z_DEFLATED};
        std::string name(reinterpret_cast<const char*>(head + EntryHeadSize), nameLength);
        bool encrypted = flags & 1;
        if (encrypted || (method != 0 && method != Z_DEFLATED))
        {
            dbWarningfAux(ArchiveWarnings, "%s: '%s' is packed in an unknown way", fileName, name);
        }
        else
        {
            AddEntry(std::move(name), std::move(entry));
        }
        at += whole;
    }
    return true;
}

void Archive::Data::AddEntry(std::string name, Entry entry)
{
    std::string key = name;
    fs::Canonicalize(key);
    size_t slash = key.find('\\');
    if (key.empty() || key.back() == '\\' || slash == key.npos)
    {
        return; // a folder, or a file outside of all aliases
    }
    fs::Normalize(name);
    bool isPlain = name.size() == key.size(); // nothing was resolved
    if (!isPlain || slash == 0 || name.find("..") != name.npos ||
        name.find_first_of(std::string_view(":\0", 2)) != name.npos)
    {
        dbWarningfAux(ArchiveWarnings, "%s: '%s' is no name for a file", fileName, name);
        return;
    }

    entry.path = name.substr(name.find('\\') + 1);
    std::string alias = key.substr(0, slash);
    auto table = std::find_if(tables.begin(), tables.end(), [&](const Table& t) { return t.alias == alias; });
    if (table == tables.end())
    {
        table = tables.insert(table, {alias, {}});
    }
    table->files.insert_or_assign(key.substr(slash + 1), std::move(entry));
}

std::unique_ptr<ByteStream> Archive::Data::Open(TOC toc, std::string_view path) const
{
    if (toc < 0 || size_t(toc) >= tables.size())
    {
        return nullptr;
    }
    std::string key(path.substr(std::min(path.find_first_not_of("\\/"), path.size())));
    fs::Canonicalize(key);
    const auto& files = tables[size_t(toc)].files;
    auto found = files.find(key);
    if (found == files.end())
    {
        return nullptr;
    }

    const Entry& entry = found->second;
    uint8_t head[LocalHeadSize];
    bool good =
        entry.size <= MaxFileSize && entry.packedSize <= length &&
        (entry.deflated ? entry.size <= entry.packedSize * MaxPacking : entry.size == entry.packedSize) &&
        ReadAt(entry.offset, head, sizeof head) && ValueAt<uint32_t>(head) == LocalMark;
    if (good)
    {
        uint64_t start =
            entry.offset + LocalHeadSize + ValueAt<uint16_t>(head + 26) + ValueAt<uint16_t>(head + 28);
        std::vector<uint8_t> packed(entry.packedSize), bytes;
        good = ReadAt(start, packed.data(), packed.size());
        if (good && entry.deflated)
        {
            bytes.resize(entry.size);
            good = Inflate(packed, bytes);
        }
        else
        {
            bytes = std::move(packed);
        }
        if (good && crc32_z(0, bytes.data(), bytes.size()) == entry.crc)
        {
            auto file = std::make_unique<UnpackedFile>(std::move(bytes));
            file->SetName(std::string(path));
            return file;
        }
    }
    dbWarningfAux(ArchiveWarnings, "%s: '%s' is damaged", fileName, entry.path);
    return nullptr;
}

Archive::Archive() : mData(std::make_shared<Data>()) {}

Archive::~Archive() = default;

Archive::TOC Archive::FindTOCForAlias(std::string_view alias) const
{
    std::string key(alias.substr(0, alias.find(':')));
    fs::Canonicalize(key);
    for (size_t i = 0; i < mData->tables.size(); ++i)
    {
        if (mData->tables[i].alias == key)
        {
            return TOC(i);
        }
    }
    return TOC_end;
}

std::unique_ptr<ByteStream> Archive::FileOpen(TOC toc, std::string_view path) const
{
    return mData->Open(toc, path);
}

std::vector<std::string> Archive::FileList(TOC toc, std::string_view pattern) const
{
    std::vector<std::string> found;
    if (toc < 0 || size_t(toc) >= mData->tables.size())
    {
        return found;
    }
    size_t cut = pattern.find_last_of("\\/") + 1; // 0 without a folder
    std::string folder(pattern.substr(0, cut));
    fs::Canonicalize(folder);
    if (folder.starts_with('\\'))
    {
        folder.erase(0, 1);
    }

    for (const auto& [key, entry] : mData->tables[size_t(toc)].files)
    {
        if (key.starts_with(folder) &&
            fs::MatchesPattern(key.substr(key.rfind('\\') + 1), pattern.substr(cut)))
        {
            found.push_back(entry.path.substr(folder.size()));
        }
    }
    return found;
}

std::array<uint8_t, 16> Archive::GetMD5Hash() const
{
    std::lock_guard lock(mData->mutex);
    return MD5Digest(*mData->stream);
}

const std::u16string& Archive::GetFilename() const
{
    return mData->fileName;
}

const std::u16string& Archive::GetUIName() const
{
    return mData->displayName;
}

/// One alias of a mapped archive.
class ArchiveSource : public FilePathSource
{
public:
    ArchiveSource(std::shared_ptr<Archive::Data> data, Archive::TOC toc, ArchiveManager::Predicate accepts)
        : mData(std::move(data)), mToc(toc), mAccepts(accepts)
    {}

    std::unique_ptr<ByteStream> Open(std::string_view path, int mode) override
    {
        return mode == StreamRead && GetType(path) == FilePlain ? mData->Open(mToc, path) : nullptr;
    }

    FileType GetType(std::string_view path) override
    {
        std::string key = Key(path);
        auto found = Files().find(key);
        if (found != Files().end())
        {
            return mAccepts(found->second.path) ? FilePlain : FileNone;
        }
        if (!key.empty() && key.back() != '\\')
        {
            key += '\\';
        }
        auto below = Files().lower_bound(key);
        return below != Files().end() && below->first.starts_with(key) ? FileFolder : FileNone;
    }

    uint64_t GetTime(std::string_view path) override { return GetType(path) == FileNone ? 0 : mData->time; }

    bool GetRealPath(std::string_view, std::string&) override { return false; }

    void List(std::string_view folder, bool subfolders, const Visitor& visit) override
    {
        std::string prefix = Key(folder);
        if (!prefix.empty() && prefix.back() != '\\')
        {
            prefix += '\\';
        }
        std::set<std::string> folders;
        for (auto file = Files().lower_bound(prefix);
             file != Files().end() && file->first.starts_with(prefix); ++file)
        {
            std::string_view path = std::string_view(file->second.path).substr(prefix.size());
            size_t slash = path.find('\\');
            bool isVisible = subfolders || slash == path.npos;
            for (; slash != path.npos; slash = path.find('\\', slash + 1))
            {
                if (folders.insert(file->first.substr(prefix.size(), slash)).second)
                {
                    visit(path.substr(0, slash), FileFolder);
                }
                if (!subfolders)
                {
                    break;
                }
            }
            if (isVisible && mAccepts(file->second.path))
            {
                visit(path, FilePlain);
            }
        }
    }

    bool Remove(std::string_view) override { return false; }

private:
    const std::map<std::string, Entry>& Files() const { return mData->tables[size_t(mToc)].files; }

    static std::string Key(std::string_view path)
    {
        std::string key(path.substr(std::min(path.find_first_not_of("\\/"), path.size())));
        fs::Canonicalize(key);
        return key;
    }

    std::shared_ptr<Archive::Data> mData;
    Archive::TOC mToc;
    ArchiveManager::Predicate mAccepts;
};

namespace
{
struct Loaded
{
    std::unique_ptr<Archive> archive;
    int mappings = 0;
};

struct Archives
{
    std::mutex mutex;
    std::map<ArchiveID, Loaded> loaded;
    ArchiveID next = 0;
};

Archives& GetArchives()
{
    static Archives& archives = *new Archives;
    return archives;
}

std::string SourceName(ArchiveID id)
{
    return "archive " + std::to_string(id);
}
}

void ArchiveManager::Startup() {}

void ArchiveManager::Shutdown()
{
    std::vector<ArchiveID> ids;
    {
        std::lock_guard lock(GetArchives().mutex);
        for (const auto& [id, loaded] : GetArchives().loaded)
        {
            ids.push_back(id);
        }
    }
    for (ArchiveID id : ids)
    {
        UnLoadArchive(id);
    }
}

ArchiveID ArchiveManager::LoadArchive(std::u16string_view path, std::string_view name)
{
    std::unique_ptr<Archive> archive(new Archive);
    if (!archive->mData->Load(path))
    {
        if (archive->mData->stream)
        {
            dbWarningfAux(ArchiveWarnings, "%s: '%s' is no archive", name, path);
        }
        else // the build makes the maps before their pack
        {
            dbTimeStampedTracefAux("%s: there is no '%s'", name, path);
        }
        return InvalidArchiveID;
    }
    std::lock_guard lock(GetArchives().mutex);
    ArchiveID id = GetArchives().next++;
    GetArchives().loaded[id].archive = std::move(archive);
    return id;
}

void ArchiveManager::UnLoadArchive(ArchiveID id)
{
    while (UnMapArchiveFilePath(id))
        ;
    std::lock_guard lock(GetArchives().mutex);
    GetArchives().loaded.erase(id);
}

Archive* ArchiveManager::GetArchive(ArchiveID id)
{
    std::lock_guard lock(GetArchives().mutex);
    auto found = GetArchives().loaded.find(id);
    return found == GetArchives().loaded.end() ? nullptr : found->second.archive.get();
}

bool ArchiveManager::DefaultFPPred(std::string_view)
{
    return true;
}

bool ArchiveManager::MapArchiveFilePath(ArchiveID id, int priority, Predicate predicate)
{
    std::lock_guard lock(GetArchives().mutex);
    auto found = GetArchives().loaded.find(id);
    if (found == GetArchives().loaded.end())
    {
        return false;
    }
    if (found->second.mappings++ > 0)
    {
        return true;
    }
    const std::shared_ptr<Archive::Data>& data = found->second.archive->mData;
    for (size_t toc = 0; toc < data->tables.size(); ++toc)
    {
        FilePath::AddAlias(data->tables[toc].alias, SourceName(id), priority,
                           std::make_unique<ArchiveSource>(data, Archive::TOC(toc), predicate));
    }
    return true;
}

bool ArchiveManager::UnMapArchiveFilePath(ArchiveID id)
{
    std::lock_guard lock(GetArchives().mutex);
    auto found = GetArchives().loaded.find(id);
    if (found == GetArchives().loaded.end() || found->second.mappings == 0)
    {
        return false;
    }
    if (--found->second.mappings == 0)
    {
        for (const Table& table : found->second.archive->mData->tables)
        {
            FilePath::RemoveAlias(table.alias, SourceName(id));
        }
    }
    return true;
}
