#include "app/config/UserFolders.h"

#include <cstdio>
#include <string>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/Options.h"
#include "kits/host/Window.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"

namespace
{
struct Folder
{
    const char* alias;
    std::string path;
    int priority;
    bool createNow;
};

/// Relative folders lie in the user's one.
std::string GetFullPath(const std::string& path)
{
    const size_t first = path.size() > 1 && path[1] == ':' ? 2 : 0;
    const bool isAbsolute = first < path.size() && (path[first] == '/' || path[first] == '\\');
    return isAbsolute ? path : Fault::ToNarrow(Plat::File::GetPathUserStorage()) + path;
}
}

bool UserFolders::AddAliases()
{
    std::string logs = "LogFiles";
    Plat::Options::Get("logfiles", logs);
    const std::string screenshots = Plat::Options::Exist("configtest") ? logs : "screenshots";
    const Folder folders[] = {
        {"userdata", "", 100, true},         {"log", logs, 100, true},
        {"screen", screenshots, 100, false}, {"playback", "playback", 100, true},
        {"stats", "stats", 100, false},      {"cache", "Cache", 100, false},
        {"patch", "Patch", 150, false},
    };
    for (const Folder& folder : folders)
    {
        if (!FilePath::AddAlias(
                folder.alias, "hd", folder.priority,
                FilePathHD::Create(GetFullPath(folder.path), StreamReadWrite, folder.createNow, false)))
        {
            return false;
        }
    }
    if (std::string extra; Plat::Options::Get("extradata", extra))
    {
        FilePath::AddAlias("data", "extra", 1, FilePathHD::Create(extra, StreamRead, false, false));
    }
    return true;
}

void UserFolders::RemoveAliases()
{
    for (const char* alias : {"userdata", "screen", "playback", "stats", "cache", "patch"})
    {
        FilePath::RemoveAlias(alias, "hd");
    }
    FilePath::RemoveAlias("data", "extra");
    FilePath::RemoveAlias("load", "hd raw"); // of a saved game named on the command line
}

bool UserFolders::SetAside(std::u16string_view file)
{
    constexpr int titleText = 6188, messageText = 6189;
    const std::string path = Plat::File::ResolvePath(file);
    std::string aside = path + ".damaged";
    for (int number = 2; FilePathHDRaw::UnaliasedFileType(Fault::ToWide(aside)) != FileNone; ++number)
    {
        aside = Fault::Format("%s.damaged%d", path, number);
    }
    if (std::rename(path.c_str(), aside.c_str()) != 0)
    {
        dbTimeStampedTracefAux("GAME -- '%s' can neither be read nor set aside", path);
        return false;
    }
    // The settings are read before the texts.
    const std::u16string message = Localizer::GetString(
        messageText, u"A file could not be read. The game goes on without it and has kept it as:");
    Plat::Window::ShowMessage(Localizer::GetString(titleText, u"Damaged file"),
                              message + u"\n" + Fault::ToWide(aside));
    return true;
}
