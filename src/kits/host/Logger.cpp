#include "kits/host/Logger.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/Time.h"

#include <string>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Plat::Logger
{

namespace
{
constexpr size_t MostBytes = 64u << 20; // or somebody else's map could fill the disk

int gFile = -1;
size_t gWritten = 0;
int gWindow[4] = {};

void WriteLine(const dbRecord& record, void*)
{
    if (gWritten > MostBytes)
    {
        return;
    }
    std::string line;
    if (record.kind != dbRecord::PlainTrace)
    {
        const LocalTime time = Time::ToLocal(int64_t(record.microseconds / 1'000'000));
        Fault::Append(line, "%02d:%02d:%02d.%03d ", time.hour, time.minute, time.second,
                      int(record.microseconds / 1000 % 1000));
    }
    line += record.text;
    line += '\n';
    gWritten += line.size();
    if (gWritten > MostBytes)
    {
        line += "The log is full.\n";
    }
    [[maybe_unused]] const ssize_t written = write(gFile, line.data(), line.size());
}

/// The file, locked for this process and empty, or -1.
int Open(const std::string& path)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file < 0)
    {
        return -1;
    }
    struct stat status;
    // /dev/null, a terminal, a pipe
    const bool isDevice = fstat(file, &status) == 0 && !S_ISREG(status.st_mode);
    if (!isDevice && (flock(file, LOCK_EX | LOCK_NB) != 0 || ftruncate(file, 0) != 0))
    {
        close(file);
        return -1;
    }
    return file;
}
}

bool LogFileCreate(std::u16string_view name)
{
    LogFileClose(0);
    const std::string folder = Fault::ToNarrow(File::GetPathUserStorage());
    if (name.empty())
    {
        const std::string title = File::GetTitle().empty() ? "log" : File::GetTitle();
        gFile = Open(folder + title + ".log");
        if (gFile < 0)
        {
            gFile = Open(folder + title + "-" + std::to_string(getpid()) + ".log");
        }
    }
    else
    {
        const std::string path = Fault::ToNarrow(name);
        gFile = Open(File::ResolvePath(path[0] == '/' ? path : folder + path));
    }
    if (gFile < 0)
    {
        return false;
    }
    gWritten = 0;
    dbSinkAdd(WriteLine);
    return true;
}

void LogFileClose(int)
{
    if (gFile < 0)
    {
        return;
    }
    dbSinkRmv(WriteLine);
    close(gFile);
    gFile = -1;
}

bool DebugWindowCreate(int x, int y, int width, int height)
{
    const int rectangle[4] = {x, y, width, height};
    std::copy_n(rectangle, 4, gWindow);
    dbSetStderr(true);
    return true;
}

void DebugWindowGetPos(int& x, int& y, int& width, int& height)
{
    x = gWindow[0];
    y = gWindow[1];
    width = gWindow[2];
    height = gWindow[3];
}

void DebugWindowClose() {}

}
