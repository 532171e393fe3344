#include "kits/vault/FilePath.h"

#include "kits/vault/DiskStream.h"
#include "kits/vault/Mounts.h"
#include "kits/vault/Path.h"

#include "kits/fault/Utf.h"

namespace
{
/// Listeners may come and go while one of them is called.
struct Listeners
{
    std::recursive_mutex mutex;
    std::vector<std::pair<std::string, FilePath::IListener*>> list;
    std::atomic<bool> any = false;
};

Listeners& GetListeners()
{
    static Listeners& listeners = *new Listeners;
    return listeners;
}

void TellListeners(std::string_view path, std::string_view sourceName, bool found)
{
    Listeners& all = GetListeners();
    if (!all.any)
    {
        return;
    }
    std::lock_guard lock(all.mutex);
    for (const auto& entry : std::vector(all.list))
    {
        if (std::find(all.list.begin(), all.list.end(), entry) != all.list.end())
        {
            entry.second->OnFileOpened(path, sourceName, found);
        }
    }
}

/// The first source that has something at this path.
const Mount* FindHolder(const Mounts::List& mounts, std::string_view rest)
{
    for (const Mount& mount : mounts)
    {
        if (mount.source->GetType(rest) != FileNone)
        {
            return &mount;
        }
    }
    return nullptr;
}
}

bool FilePath::AddAlias(std::string_view alias, std::string_view sourceName, int priority,
                        std::unique_ptr<FilePathSource> source)
{
    return Mounts::Add(alias, sourceName, priority, std::move(source));
}

bool FilePath::RemoveAlias(std::string_view alias, std::string_view sourceName)
{
    return Mounts::Remove(alias, sourceName);
}

std::unique_ptr<ByteStream> FilePath::OpenStream(std::string_view path, int mode)
{
    if (mode < StreamRead || mode > StreamReadWrite)
    {
        return nullptr;
    }

    std::string_view alias, rest;
    std::unique_ptr<ByteStream> stream;
    std::string_view sourceName;
    if (!Mounts::Split(path, alias, rest))
    {
        stream = FilePathHDRaw::UnaliasedFileOpen(path, mode);
        TellListeners(path, sourceName, stream != nullptr);
        return stream;
    }

    Mounts::List mounts = Mounts::Find(alias);
    for (const Mount& mount : mounts)
    {
        if (mode != StreamRead && !mount.source->CanWrite())
        {
            continue;
        }
        stream = mount.source->Open(rest, mode);
        if (stream || mode != StreamRead)
        {
            sourceName = mount.name;
            break;
        }
    }
    if (auto* named = dynamic_cast<NamedStream*>(stream.get()))
    {
        named->SetName(std::string(path));
    }
    TellListeners(path, sourceName, stream != nullptr);
    return stream;
}

FileType FilePath::GetFileType(std::string_view path)
{
    std::string_view alias, rest;
    if (!Mounts::Split(path, alias, rest))
    {
        return FilePathHDRaw::UnaliasedFileType(path);
    }
    for (const Mount& mount : Mounts::Find(alias))
    {
        if (FileType type = mount.source->GetType(rest); type != FileNone)
        {
            return type;
        }
    }
    return FileNone;
}

uint64_t FilePath::GetFileModTime(std::string_view path)
{
    std::string_view alias, rest;
    if (!Mounts::Split(path, alias, rest))
    {
        return FilePathHDRaw::UnaliasedFileTime(path);
    }
    for (const Mount& mount : Mounts::Find(alias))
    {
        if (uint64_t time = mount.source->GetTime(rest))
        {
            return time;
        }
    }
    return 0;
}

bool FilePath::RemoveFile(std::string_view path)
{
    std::string_view alias, rest;
    if (!Mounts::Split(path, alias, rest))
    {
        return FilePathHDRaw().Remove(path);
    }
    Mounts::List mounts = Mounts::Find(alias);
    const Mount* holder = FindHolder(mounts, rest);
    return holder && holder->source->Remove(rest);
}

FileSet FilePath::FindFiles(std::string_view pattern, bool subfolders, int searchType)
{
    size_t cut = pattern.find_last_of("\\/");
    if (cut == pattern.npos && fs::HasAlias(pattern))
    {
        cut = pattern.find(':');
    }
    std::string_view folder = pattern.substr(0, cut == pattern.npos ? 0 : cut + 1);
    std::string_view wanted = pattern.substr(folder.size());
    if (wanted.empty() || wanted == "*.*")
    {
        wanted = "*";
    }

    std::map<std::string, std::pair<std::string, FileType>> found; // by the name in lower case
    auto visit = [&](std::string_view path, FileType type) {
        bool isFolder = type == FileFolder;
        std::string_view name = path.substr(path.rfind('\\') + 1);
        if ((searchType == 1 && !isFolder) || (searchType == 2 && isFolder) ||
            !fs::MatchesPattern(name, wanted))
        {
            return;
        }
        std::string key(path);
        fs::Canonicalize(key);
        found.try_emplace(std::move(key), std::string(path), type);
    };

    std::string_view alias, rest;
    if (!Mounts::Split(folder, alias, rest))
    {
        FilePathHDRaw().List(folder, subfolders, visit);
    }
    else
    {
        for (const Mount& mount : Mounts::Find(alias))
        {
            mount.source->List(rest, subfolders, visit);
        }
    }

    FileSet set;
    for (auto& [key, entry] : found)
    {
        set.mPaths.push_back(std::string(folder) + entry.first);
        set.mTypes.push_back(entry.second);
    }
    return set;
}

bool FilePath::ConvertFromAlias(std::string& path, int mode, const char* sourceName)
{
    std::string_view alias, rest;
    if (!Mounts::Split(path, alias, rest))
    {
        return !path.empty() && FilePathHDRaw().GetRealPath(std::string(path), path);
    }

    Mounts::List mounts = Mounts::Find(alias);
    std::erase_if(mounts, [&](const Mount& mount) {
        return (sourceName && mount.name != sourceName) || (mode != StreamRead && !mount.source->CanWrite());
    });
    std::string real;
    if (const Mount* holder = mode == StreamRead ? FindHolder(mounts, rest) : nullptr)
    {
        if (!holder->source->GetRealPath(rest, real))
        {
            return false;
        }
        path = std::move(real);
        return true;
    }
    for (const Mount& mount : mounts)
    {
        if (mount.source->GetRealPath(rest, real))
        {
            path = std::move(real);
            return true;
        }
    }
    return false;
}

bool FilePath::ConvertToAlias(std::string& path)
{
    if (fs::HasAlias(path))
    {
        return true;
    }

    // The innermost source names the file best.
    std::string best;
    size_t bestLength = 0;
    std::string disk;
    FilePathHDRaw().GetRealPath(path, disk);
    std::shared_ptr<const Mounts::List> mounts = Mounts::GetAll();
    for (const Mount& mount : *mounts)
    {
        std::string root, rest = disk;
        if (!mount.source->GetRealPath("", root) || root.size() <= bestLength ||
            !fs::MakeRelative(rest, root))
        {
            continue;
        }
        bestLength = root.size();
        best = mount.alias + ":" + rest;
    }
    if (best.empty())
    {
        return false;
    }
    path = std::move(best);
    return true;
}

bool FilePath::ContainsAlias(std::string_view path)
{
    return fs::HasAlias(path);
}

std::unique_ptr<ByteStream> FilePath::OpenStream(std::u16string_view path, int mode)
{
    return OpenStream(Fault::ToNarrow(path), mode);
}

FileType FilePath::GetFileType(std::u16string_view path)
{
    return GetFileType(Fault::ToNarrow(path));
}

uint64_t FilePath::GetFileModTime(std::u16string_view path)
{
    return GetFileModTime(Fault::ToNarrow(path));
}

bool FilePath::RemoveFile(std::u16string_view path)
{
    return RemoveFile(Fault::ToNarrow(path));
}

bool FilePath::ConvertFromAlias(std::u16string& path, int mode, const char* sourceName)
{
    std::string narrow = Fault::ToNarrow(path);
    if (!ConvertFromAlias(narrow, mode, sourceName))
    {
        return false;
    }
    path = Fault::ToWide(narrow);
    return true;
}

void FilePath::AddListener(std::string_view name, IListener* listener)
{
    Listeners& all = GetListeners();
    std::lock_guard lock(all.mutex);
    std::erase_if(all.list, [&](const auto& entry) { return entry.first == name; });
    if (listener)
    {
        all.list.emplace_back(name, listener);
    }
    all.any = !all.list.empty();
}

void FilePath::RemoveListener(std::string_view name)
{
    AddListener(name, nullptr);
}

int FileSet::GetCount() const
{
    return int(mPaths.size());
}

const char* FileSet::GetFullPathAt_Char(int index) const
{
    return mPaths.at(size_t(index)).c_str();
}

std::u16string FileSet::GetFullPathAt(int index) const
{
    return Fault::ToWide(mPaths.at(size_t(index)));
}

FileType FileSet::GetTypeAt(int index) const
{
    return mTypes.at(size_t(index));
}

std::vector<std::string>::const_iterator FileSet::begin() const
{
    return mPaths.begin();
}

std::vector<std::string>::const_iterator FileSet::end() const
{
    return mPaths.end();
}
