#include "kits/vault/DiskStream.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"

#include <dirent.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
constexpr uint32_t DiskWarnings = dbChannel("FILE");

bool MakeFolder(const std::string& folder)
{
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return std::filesystem::is_directory(folder, error);
}

FileType TypeOf(const struct stat& info)
{
    if (S_ISDIR(info.st_mode))
    {
        return FileFolder;
    }
    if (S_ISREG(info.st_mode))
    {
        return FilePlain;
    }
    return FileNone;
}

FileType TypeOnDisk(const std::string& path)
{
    struct stat info;
    return stat(path.c_str(), &info) == 0 ? TypeOf(info) : FileNone;
}

uint64_t TimeOnDisk(const std::string& path)
{
    struct stat info;
    if (stat(path.c_str(), &info) != 0)
    {
        return 0;
    }
    return uint64_t(info.st_mtim.tv_sec) * 1000000 + uint64_t(info.st_mtim.tv_nsec) / 1000;
}

std::unique_ptr<ByteStream> OpenOnDisk(const std::string& path, int mode)
{
    if (mode != StreamRead)
    {
        size_t slash = path.rfind('/');
        if (slash != path.npos && slash > 0 && !MakeFolder(path.substr(0, slash)))
        {
            return nullptr;
        }
    }
    return DiskStream::Open(path, mode);
}

bool RemoveOnDisk(const std::string& path)
{
    return TypeOnDisk(path) == FilePlain && unlink(path.c_str()) == 0;
}

/// Walks a folder. `above` holds the folders around it, so that links in a circle end the walk.
class FolderWalk
{
public:
    FolderWalk(bool subfolders, const FilePathSource::Visitor& visit) : mSubfolders(subfolders), mVisit(visit)
    {}

    void Walk(const std::string& folder, const std::string& prefix)
    {
        struct stat info;
        std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
        if (!entries || stat(folder.c_str(), &info) != 0)
        {
            return;
        }
        std::pair<dev_t, ino_t> self(info.st_dev, info.st_ino);
        if (std::find(mAbove.begin(), mAbove.end(), self) != mAbove.end())
        {
            return;
        }

        mAbove.push_back(self);
        while (const dirent* entry = readdir(entries.get()))
        {
            Visit(folder, prefix, *entry);
        }
        mAbove.pop_back();
    }

private:
    void Visit(const std::string& folder, const std::string& prefix, const dirent& entry)
    {
        std::string_view name = entry.d_name;
        if (name == "." || name == ".." || name.ends_with(DiskStream::UnfinishedMark) ||
            name.find('\\') != name.npos)
        {
            return;
        }
        std::string path = folder + "/" + entry.d_name;
        FileType type = entry.d_type == DT_REG   ? FilePlain
                        : entry.d_type == DT_DIR ? FileFolder
                                                 : TypeOnDisk(path);
        if (type == FileNone)
        {
            return;
        }
        mVisit(prefix + entry.d_name, type);
        if (type == FileFolder && mSubfolders)
        {
            Walk(path, prefix + entry.d_name + "\\");
        }
    }

    bool mSubfolders;
    const FilePathSource::Visitor& mVisit;
    std::vector<std::pair<dev_t, ino_t>> mAbove;
};

class DiskFolder : public FilePathSource
{
public:
    DiskFolder(std::string folder, bool writable) : mFolder(std::move(folder)), mWritable(writable) {}

    std::unique_ptr<ByteStream> Open(std::string_view path, int mode) override
    {
        std::string real;
        if ((mode != StreamRead && !mWritable) || !GetRealPath(path, real))
        {
            return nullptr;
        }
        return OpenOnDisk(real, mode);
    }

    FileType GetType(std::string_view path) override
    {
        std::string real;
        return GetRealPath(path, real) ? TypeOnDisk(real) : FileNone;
    }

    uint64_t GetTime(std::string_view path) override
    {
        std::string real;
        return GetRealPath(path, real) ? TimeOnDisk(real) : 0;
    }

    bool GetRealPath(std::string_view path, std::string& out) override
    {
        // The leading folder keeps a ':' in the first name from being taken for the end of an alias, behind
        // which ".." would count anew.
        std::string inside = ".\\";
        inside += path.substr(std::min(path.find_first_not_of("\\/"), path.size()));
        fs::ResolveDots(inside);
        if (inside == ".." || inside.starts_with("..\\") || inside.find('\0') != inside.npos)
        {
            dbWarningfAux(DiskWarnings, "'%s' leads out of its folder", path);
            return false;
        }
        std::string full = mFolder + "/" + inside;
        out = Plat::File::ResolvePath(full);
        while (out.size() > 1 && out.back() == '/')
        {
            out.pop_back();
        }
        return true;
    }

    void List(std::string_view folder, bool subfolders, const Visitor& visit) override
    {
        std::string real;
        if (GetRealPath(folder, real))
        {
            FolderWalk(subfolders, visit).Walk(real, "");
        }
    }

    bool Remove(std::string_view path) override
    {
        std::string real;
        return mWritable && GetRealPath(path, real) && RemoveOnDisk(real);
    }

    bool CanWrite() const override { return mWritable; }

private:
    std::string mFolder; // without a separator at its end
    bool mWritable;
};
}

std::unique_ptr<FilePathSource> FilePathHD::Create(std::string_view folder, int mode, bool createNow, bool)
{
    std::string real = Plat::File::ResolvePath(folder);
    while (real.size() > 1 && real.back() == '/')
    {
        real.pop_back();
    }
    if (real.empty())
    {
        real.assign(1, '.');
    }
    if (createNow && !MakeFolder(real))
    {
        return nullptr;
    }
    return std::make_unique<DiskFolder>(std::move(real), mode != StreamRead);
}

std::unique_ptr<FilePathSource> FilePathHD::Create(std::u16string_view folder, int mode, bool createNow,
                                                   bool unused)
{
    return Create(Fault::ToNarrow(folder), mode, createNow, unused);
}

FilePathHDRaw::FilePathHDRaw() = default;

std::unique_ptr<ByteStream> FilePathHDRaw::UnaliasedFileOpen(std::string_view path, int mode)
{
    if (path.empty() || path.find('\0') != path.npos)
    {
        return nullptr;
    }
    std::unique_ptr<ByteStream> stream = OpenOnDisk(Plat::File::ResolvePath(path), mode);
    if (auto* named = dynamic_cast<NamedStream*>(stream.get()))
    {
        named->SetName(std::string(path));
    }
    return stream;
}

FileType FilePathHDRaw::UnaliasedFileType(std::string_view path)
{
    return TypeOnDisk(Plat::File::ResolvePath(path));
}

uint64_t FilePathHDRaw::UnaliasedFileTime(std::string_view path)
{
    return TimeOnDisk(Plat::File::ResolvePath(path));
}

bool FilePathHDRaw::UnaliasedDirCreate(std::string_view path)
{
    return MakeFolder(Plat::File::ResolvePath(path));
}

std::unique_ptr<ByteStream> FilePathHDRaw::UnaliasedFileOpen(std::u16string_view path, int mode)
{
    return UnaliasedFileOpen(Fault::ToNarrow(path), mode);
}

FileType FilePathHDRaw::UnaliasedFileType(std::u16string_view path)
{
    return UnaliasedFileType(Fault::ToNarrow(path));
}

uint64_t FilePathHDRaw::UnaliasedFileTime(std::u16string_view path)
{
    return UnaliasedFileTime(Fault::ToNarrow(path));
}

bool FilePathHDRaw::UnaliasedDirCreate(std::u16string_view path)
{
    return UnaliasedDirCreate(Fault::ToNarrow(path));
}

std::unique_ptr<ByteStream> FilePathHDRaw::Open(std::string_view path, int mode)
{
    return UnaliasedFileOpen(path, mode);
}

FileType FilePathHDRaw::GetType(std::string_view path)
{
    return UnaliasedFileType(path);
}

uint64_t FilePathHDRaw::GetTime(std::string_view path)
{
    return UnaliasedFileTime(path);
}

bool FilePathHDRaw::GetRealPath(std::string_view path, std::string& out)
{
    if (path.empty())
    {
        return false;
    }
    out = Plat::File::ResolvePath(path);
    return true;
}

void FilePathHDRaw::List(std::string_view folder, bool subfolders, const Visitor& visit)
{
    std::string real = Plat::File::ResolvePath(folder);
    FolderWalk(subfolders, visit).Walk(real.empty() ? "." : real, "");
}

bool FilePathHDRaw::Remove(std::string_view path)
{
    return RemoveOnDisk(Plat::File::ResolvePath(path));
}
