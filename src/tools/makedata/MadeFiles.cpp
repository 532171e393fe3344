#include "tools/makedata/MadeFiles.h"

#include <filesystem>
#include <fstream>
#include <mutex>
#include <set>

#include "tools/makedata/Commands.h"

namespace disk = std::filesystem;

namespace
{
constexpr char GoneMark = '-'; // before a file that the step has made earlier, and makes no more

std::mutex theMutex;
std::set<std::string> theWritten; // as they were opened

class NotedFolder : public FilePathSource
{
public:
    explicit NotedFolder(std::unique_ptr<FilePathSource> folder) : mFolder(std::move(folder)) {}

    std::unique_ptr<ByteStream> Open(std::string_view path, int mode) override
    {
        if (mode & StreamWrite)
        {
            const std::lock_guard lock(theMutex);
            theWritten.emplace(path);
        }
        return mFolder->Open(path, mode);
    }
    FileType GetType(std::string_view path) override { return mFolder->GetType(path); }
    uint64_t GetTime(std::string_view path) override { return mFolder->GetTime(path); }
    bool GetRealPath(std::string_view path, std::string& out) override
    {
        return mFolder->GetRealPath(path, out);
    }
    void List(std::string_view folder, bool subfolders, const Visitor& visit) override
    {
        mFolder->List(folder, subfolders, visit);
    }
    bool Remove(std::string_view path) override { return mFolder->Remove(path); }
    bool CanWrite() const override { return mFolder->CanWrite(); }

private:
    std::unique_ptr<FilePathSource> mFolder;
};

disk::path GetToolFolder()
{
    return disk::read_symlink("/proc/self/exe").parent_path();
}

std::string GetDiskPath(const std::string& below)
{
    std::string path = "Data:" + below;
    FilePath::ConvertFromAlias(path);
    return disk::absolute(path).lexically_normal();
}

std::set<std::string> ReadLines(const disk::path& list)
{
    std::set<std::string> lines;
    std::ifstream file(list);
    for (std::string line; std::getline(file, line);)
    {
        lines.insert(line);
    }
    return lines;
}

/// The build's own data folder, with a slash at the end. Lists and stamps tell about its files only.
std::string GetOwnFolder()
{
    const std::set<std::string> lines = ReadLines(GetToolFolder() / "folder.txt");
    return lines.empty() ? "" : *lines.begin() + '/';
}

void WriteLines(const disk::path& list, const std::set<std::string>& lines)
{
    std::ofstream file(list);
    for (const std::string& line : lines)
    {
        file << line << '\n';
    }
}
}

std::unique_ptr<FilePathSource> MadeFiles::OpenFolder(const char* folder)
{
    std::unique_ptr<FilePathSource> source = FilePathHD::Create(folder, StreamReadWrite, false, false);
    return source ? std::make_unique<NotedFolder>(std::move(source)) : nullptr;
}

bool MadeFiles::IsOwnFolder()
{
    std::error_code ignored;
    return disk::equivalent(GetDiskPath(""), GetOwnFolder(), ignored);
}

void MadeFiles::Record(const std::string& step)
{
    const disk::path list = GetToolFolder() / (step + ".made");
    if (!disk::exists(disk::path(list).replace_extension(".from")))
    {
        return;
    }
    std::set<std::string> files;
    for (const std::string& written : theWritten)
    {
        files.insert(GetDiskPath(written));
    }
    for (const std::string& line : ReadLines(list))
    {
        const std::string before = line.substr(line.starts_with(GoneMark));
        if (!files.contains(before))
        {
            files.insert(GoneMark + before);
        }
    }
    WriteLines(list, files);
}

/// Runs when all other steps are through: a file may have gone from one text to another.
void TidyData(Arguments)
{
    if (!MadeFiles::IsOwnFolder())
    {
        throw std::runtime_error("only the data folder of the tool's own build is tidied");
    }
    const std::string ownFolder = GetOwnFolder();
    std::set<std::string> kept, gone;
    for (const std::string& copied : ReadLines(GetToolFolder() / "copied.txt"))
    {
        kept.insert(GetDiskPath(copied));
    }
    for (const disk::directory_entry& entry : disk::directory_iterator(GetToolFolder()))
    {
        if (entry.path().extension() != ".made")
        {
            continue;
        }
        const bool isStepGone = !disk::exists(disk::path(entry.path()).replace_extension(".from"));
        std::set<std::string> made;
        for (const std::string& line : ReadLines(entry))
        {
            const bool isGone = line.starts_with(GoneMark);
            (isGone || isStepGone ? gone : made).insert(line.substr(isGone));
        }
        if (isStepGone)
        {
            disk::remove(entry);
            continue;
        }
        WriteLines(entry, made);
        kept.merge(made);
    }
    for (const std::string& file : gone)
    {
        if (!kept.contains(file) && file.starts_with(ownFolder))
        {
            disk::remove(file);
        }
    }
}
