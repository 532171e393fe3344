#include "net/download/NetAccessors.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/host/File.h"
#include "kits/host/System.h"

bool NetFileAccessor::IsPlainName(std::string_view name)
{
    return !name.empty() && !name.starts_with('.') && name.find_first_of("/\\:\"") == name.npos &&
           std::ranges::none_of(name, [](unsigned char character) { return character < ' '; });
}

bool NetFileAccessor::Open(const std::string& name, Mode mode)
{
    Close();
    if (IsPlainName(name) && StandardFileAccessor::Open(name, mode))
    {
        return true;
    }
    if (mode != Mode::Read) // that is how one learns whether a file is there
    {
        dbTimeStampedTracefAux("NetFileAccessor::Open - error, unable to open or create file.");
    }
    return false;
}

bool NetFileAccessor::Delete()
{
    Close();
    std::u16string path;
    return GetPath(path) && Plat::File::RemoveFile(path);
}

bool NetFileAccessor::IsSpaceAvailable(int64_t bytes) const
{
    std::u16string folder;
    GetPath(folder);
    const size_t separator = folder.find_last_of(u"/\\");
    if (separator == folder.npos)
    {
        dbTimeStampedTracefAux("DownloadAsync - cannot determine drive name from file path ([%s]).", folder);
        return true;
    }
    folder.resize(separator + 1);
    uint64_t free = 0;
    if (!Plat::System::GetFreeBytesAvailibleToUser(folder, free))
    {
        dbTimeStampedTracefAux("DownloadAsync - warning, unable to determine amount of free disk space.");
        return true;
    }
    dbTimeStampedTracefAux("IsSpaceAvailable - info, disk [%s] has [%I64d] bytes of disk space available to "
                           "user, we need [%I64d].",
                           folder, free, bytes);
    return bytes <= 0 || free >= uint64_t(bytes);
}
