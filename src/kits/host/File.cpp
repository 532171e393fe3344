#include "kits/host/File.h"

#include "kits/fault/Crash.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <unordered_map>

#include <dirent.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Plat::File
{

namespace
{
struct Folders
{
    std::mutex mutex;
    std::string title;
    std::string user = "./";
};

Folders& Get()
{
    static Folders& folders = *new Folders; // log and crash reports still ask while the program ends
    return folders;
}

bool Exists(const std::string& path)
{
    return access(path.c_str(), F_OK) == 0;
}

bool IsFolder(const std::string& path)
{
    struct stat info
    {};
    return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
}

/// With all folders above it.
bool MakeFolder(const std::string& path)
{
    for (size_t slash = path.find('/', 1); slash != path.npos; slash = path.find('/', slash + 1))
    {
        mkdir(path.substr(0, slash).c_str(), 0700);
    }
    mkdir(path.c_str(), 0700);
    return IsFolder(path);
}

bool UseAsUserFolder(std::string path)
{
    if (path.empty())
    {
        return false;
    }
    if (path.back() != '/')
    {
        path += '/';
    }
    if (!MakeFolder(path))
    {
        return false;
    }
    {
        std::lock_guard lock(Get().mutex);
        Get().user = path;
    }
    dbCrashSetFolder(path + "crash");
    return true;
}

std::string HomeFolder()
{
    if (const char* home = std::getenv("HOME"); home && *home)
    {
        return home;
    }
    const passwd* entry = getpwuid(getuid());
    return entry && entry->pw_dir ? entry->pw_dir : "/tmp";
}
}

bool Setup(const char* title)
{
    if (!title || !*title)
    {
        return false;
    }
    {
        std::lock_guard lock(Get().mutex);
        Get().title = title;
    }
    EnterFilesRoot();

    const char* data = std::getenv("XDG_DATA_HOME");
    const std::string base = data && data[0] == '/' ? data : HomeFolder() + "/.local/share";
    const std::string folder = base + "/" + title;
    {
        std::lock_guard lock(Get().mutex);
        Get().user = folder + "/"; // also when it can't be made, so that a message can name it
    }
    return UseAsUserFolder(folder);
}

void Shutdown() {}

void EnterFilesRoot()
{
    const std::string exe = GetPathExe();
    for (const std::string& folder : {std::string("./"), exe, exe + "../"})
    {
        if (!Exists(ResolvePath(folder + "OstraHVN.ini")))
        {
            continue;
        }
        if (folder != "./" && chdir(folder.c_str()) != 0)
        {
            continue;
        }
        return;
    }
}

std::string GetTitle()
{
    std::lock_guard lock(Get().mutex);
    return Get().title;
}

std::string GetPathExe()
{
    char path[4096];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    if (length <= 0)
    {
        return "./";
    }
    const std::string_view whole(path, size_t(length));
    return std::string(whole.substr(0, whole.rfind('/') + 1));
}

namespace
{
std::string UserFolder()
{
    std::lock_guard lock(Get().mutex);
    return Get().user;
}
}

std::u16string GetPathUserStorage()
{
    return Fault::ToWide(UserFolder());
}

bool GetPathUserStorage(char16_t* out, size_t size)
{
    const std::u16string folder = GetPathUserStorage();
    if (folder.size() >= size)
    {
        return false;
    }
    std::copy_n(folder.c_str(), folder.size() + 1, out);
    return true;
}

bool SetPathUserStorage(std::u16string_view folder)
{
    return UseAsUserFolder(ResolvePath(folder));
}

std::string GetCurrentFolder()
{
    char path[4096];
    if (!getcwd(path, sizeof path))
    {
        return "./";
    }
    std::string folder = path;
    if (folder.back() != '/')
    {
        folder += '/';
    }
    return folder;
}

/// The names of one folder by their spelling in lower case.
struct NameTable
{
    timespec changed{}; // of the folder when it was read
    bool settled = false;
    std::unordered_map<std::string, std::string> names;
};

namespace
{
/// A change within this time after another may leave the folder's time as it was.
constexpr int64_t ClockStep = 20'000'000; // nanoseconds

int64_t Nanoseconds(const timespec& time)
{
    return time.tv_sec * 1'000'000'000LL + time.tv_nsec;
}

NameTable ReadNames(const std::string& folder, const struct stat& info)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    NameTable table;
    table.changed = info.st_mtim;
    table.settled = Nanoseconds(now) - Nanoseconds(info.st_mtim) > ClockStep;
    DIR* entries = opendir(folder.c_str());
    if (!entries)
    {
        return table;
    }
    while (const dirent* entry = readdir(entries))
    {
        std::string key = entry->d_name;
        Crt::StrLower(key);
        std::string& name = table.names[key];
        if (name.empty() || entry->d_name < name)
        {
            name = entry->d_name;
        }
    }
    closedir(entries);
    return table;
}

/// The entry of the folder that equals the name but for case; the first in byte order if there are several. A
/// match opens thousands of files by names in any case, so each folder is read once and again after it
/// changed.
std::string FindInAnyCase(const std::string& where, std::string_view name)
{
    static std::mutex& mutex = *new std::mutex;
    static auto& tables = *new std::map<std::pair<dev_t, ino_t>, NameTable>;

    const std::string folder = where.empty() ? "." : where;
    struct stat info
    {};
    if (stat(folder.c_str(), &info) != 0)
    {
        return {};
    }

    std::lock_guard lock(mutex);
    NameTable& table = tables[{info.st_dev, info.st_ino}];
    if (!table.settled || Nanoseconds(table.changed) != Nanoseconds(info.st_mtim))
    {
        table = ReadNames(folder, info);
    }
    std::string key(name);
    Crt::StrLower(key);
    const auto found = table.names.find(key);
    return found == table.names.end() ? std::string() : found->second;
}
}

std::string ResolvePath(std::string_view path)
{
    std::string wanted(path);
    std::replace(wanted.begin(), wanted.end(), '\\', '/');
    if (wanted.empty() || Exists(wanted))
    {
        return wanted;
    }

    std::string found;
    for (size_t start = 0; start < wanted.size();)
    {
        const size_t end = std::min(wanted.find('/', start), wanted.size());
        std::string part = wanted.substr(start, end - start);
        if (!part.empty() && !Exists(found + part))
        {
            part = FindInAnyCase(found, part);
            if (part.empty())
            {
                return found + wanted.substr(start);
            }
        }
        found += part;
        if (end < wanted.size())
        {
            found += '/';
        }
        start = end + 1;
    }
    return found;
}

std::string ResolvePath(std::u16string_view path)
{
    return ResolvePath(Fault::ToNarrow(path));
}

bool RemoveFile(std::u16string_view path)
{
    return unlink(ResolvePath(path).c_str()) == 0;
}

}
