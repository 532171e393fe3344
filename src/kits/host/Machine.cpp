// What System.h tells about the machine.

#include "kits/host/System.h"

#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <set>
#include <thread>
#include <utility>

#include <pwd.h>
#include <sys/resource.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace Plat
{

namespace
{
struct Processor
{
    uint32_t family = 0, model = 0, stepping = 0, megahertz = 0, cores = 0;
};

Processor ReadProcessor()
{
    Processor processor;
    std::set<std::pair<int, int>> cores; // package and core within it
    int package = 0;

    std::ifstream info("/proc/cpuinfo");
    for (std::string line; std::getline(info, line);)
    {
        const size_t colon = line.find(':');
        if (colon == line.npos)
        {
            continue;
        }
        const std::string name = line.substr(0, line.find_last_not_of(" \t", colon - 1) + 1);
        const double value = Crt::Atof(std::string_view(line).substr(colon + 1));
        const auto number = uint32_t(std::clamp(value, 0.0, 1e9));
        if (name == "cpu family")
        {
            processor.family = number;
        }
        else if (name == "model")
        {
            processor.model = number;
        }
        else if (name == "stepping")
        {
            processor.stepping = number;
        }
        else if (name == "cpu MHz")
        {
            processor.megahertz = std::max(processor.megahertz, number);
        }
        else if (name == "physical id")
        {
            package = int(number);
        }
        else if (name == "core id")
        {
            cores.emplace(package, int(number));
        }
    }
    processor.cores = uint32_t(cores.size());

    uint32_t kilohertz = 0; // of the fastest gear; the value above is the present one
    if (std::ifstream("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq") >> kilohertz)
    {
        processor.megahertz = kilohertz / 1000;
    }
    return processor;
}

const Processor& GetProcessor()
{
    static const Processor processor = ReadProcessor();
    return processor;
}

/// Reads "Name:   1234 kB" from one of the kernel's tables.
bool ReadMegabytes(const char* table, std::string_view name, uint32_t& megabytes)
{
    std::ifstream file(table);
    for (std::string line; std::getline(file, line);)
    {
        if (!line.starts_with(name) || line.size() <= name.size() || line[name.size()] != ':')
        {
            continue;
        }
        megabytes = uint32_t(Crt::Atof(std::string_view(line).substr(name.size() + 1)) / 1024);
        return true;
    }
    return false;
}

bool GetFreeBytes(const std::string& folder, uint64_t& bytes)
{
    struct statvfs info
    {};
    if (statvfs(folder.c_str(), &info) != 0)
    {
        return false;
    }
    bytes = uint64_t{info.f_bavail} * info.f_frsize;
    return true;
}
}

uint32_t GetProcessorArchitecture()
{
#ifdef __aarch64__
    return 12;
#else
    return 9;
#endif
}

uint32_t GetProcessorLevel()
{
    return GetProcessor().family;
}

uint32_t GetProcessorRevision()
{
    return GetProcessor().model << 8 | GetProcessor().stepping;
}

uint32_t GetProcessorSpeed()
{
    return GetProcessor().megahertz;
}

uint32_t GetLogicalProcessorCount()
{
    return std::max(1u, std::thread::hardware_concurrency());
}

uint32_t GetPhysicalProcessorCount()
{
    const uint32_t cores = GetProcessor().cores, logical = GetLogicalProcessorCount();
    return cores ? std::min(cores, logical) : logical;
}

namespace System
{

bool GetPhysicalMemoryTotal(uint32_t& megabytes)
{
    return ReadMegabytes("/proc/meminfo", "MemTotal", megabytes);
}

bool GetPhysicalMemoryAvailable(uint32_t& megabytes)
{
    return ReadMegabytes("/proc/meminfo", "MemAvailable", megabytes);
}

bool GetPagefileMemoryTotal(uint32_t& megabytes)
{
    return ReadMegabytes("/proc/meminfo", "SwapTotal", megabytes);
}

bool GetVirtualAddressSpaceTotal(uint32_t& megabytes)
{
    constexpr uint64_t kUserSpace = 1ull << 47;
    rlimit limit{};
    if (getrlimit(RLIMIT_AS, &limit) != 0)
    {
        return false;
    }
    megabytes = uint32_t(std::min<uint64_t>(limit.rlim_cur, kUserSpace) >> 20);
    return true;
}

bool GetVirtualAddressSpaceAvailable(uint32_t& megabytes)
{
    uint32_t total, used;
    if (!GetVirtualAddressSpaceTotal(total) || !ReadMegabytes("/proc/self/status", "VmSize", used))
    {
        return false;
    }
    megabytes = total > used ? total - used : 0;
    return true;
}

bool GetOSVersion(uint32_t& major, uint32_t& minor)
{
    uint32_t build;
    return GetOSVersion(major, minor, build);
}

bool GetOSVersion(uint32_t& major, uint32_t& minor, uint32_t& build)
{
    major = 10;
    minor = build = 0;
    return true;
}

bool GetUsersLocale(std::string& out)
{
    out = "en-US";
    for (const char* variable : {"LC_ALL", "LANG"})
    {
        const char* value = std::getenv(variable);
        if (!value || !*value)
        {
            continue;
        }
        std::string locale = value;
        locale.resize(std::min(locale.find_first_of(".@"), locale.size()));
        std::replace(locale.begin(), locale.end(), '_', '-');
        if (locale != "C" && locale != "POSIX" && !locale.empty())
        {
            out = locale;
        }
        break;
    }
    return true;
}

bool GetFreeBytesAvailibleToUser(uint64_t& bytes)
{
    return GetFreeBytes(Fault::ToNarrow(File::GetPathUserStorage()), bytes);
}

bool GetFreeBytesAvailibleToUser(std::u16string_view folder, uint64_t& bytes)
{
    return GetFreeBytes(File::ResolvePath(folder), bytes);
}

std::u16string GetComputerName()
{
    char host[256] = {};
    gethostname(host, sizeof host - 1);
    char16_t name[16];
    Fault::ToWide(host, name, std::size(name));
    return *name ? name : u"localhost";
}

std::u16string GetLoginName()
{
    passwd entry{}, *found = nullptr;
    char texts[4096];
    getpwuid_r(getuid(), &entry, texts, sizeof texts, &found);
    char16_t name[16] = {};
    if (found && entry.pw_name)
    {
        Fault::ToWide(entry.pw_name, name, std::size(name));
    }
    return *name ? name : GetComputerName(); // a user id without a name, as in some containers
}

bool InWindowsMediaCenter()
{
    return false;
}

void RelaunchWindowsMediaCenter() {}

bool VerifyParentalAccess()
{
    return true;
}

}

bool Network::GetMacAddress(std::string&)
{
    return false;
}

void Win32::SetHINSTANCE(void*) {}

}
