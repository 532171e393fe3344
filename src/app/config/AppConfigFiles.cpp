#include "app/config/AppConfigFiles.h"

#include <memory>

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/File.h"
#include "kits/host/Options.h"

namespace
{
std::unique_ptr<AppConfigFiles>& TheFiles()
{
    static std::unique_ptr<AppConfigFiles> files;
    return files;
}

bool LoadRequired(ConfigFile& file, const char* path)
{
    if (file.Load(std::string_view(path)))
    {
        return true;
    }
    dbTimeStampedTracefAux("GAME -- Failed to load '%s'", path);
    return false;
}

void MoveUserFolder()
{
    ConfigFile file;
    std::string folder;
    if (file.Load(Plat::File::GetPathUserStorage() + u"userDir.ini") && file.GetString("userdir", folder))
    {
        std::u16string wide;
        Utf8ToWide(folder, wide);
        if (!Plat::File::SetPathUserStorage(wide))
        {
            dbTimeStampedTracefAux("GAME -- The user's folder can't be moved to '%s'", folder);
        }
    }
}
}

AppConfigFiles* AppConfigFiles::Get()
{
    return TheFiles().get();
}

bool AppConfigFiles::Load()
{
    auto files = std::make_unique<AppConfigFiles>();
    MoveUserFolder();

    ConfigFile locale;
    if (!LoadRequired(files->application, "OstraHVN.ini") || !LoadRequired(locale, "Locale.ini"))
    {
        return false;
    }
    locale.SetSection("locale");
    char language[MaxLanguage + 1];
    if (!locale.GetString("lang", language, sizeof(language)))
    {
        return false;
    }
    if (Plat::Options::Get("locale", language, sizeof(language)))
    {
        dbTimeStampedTracefAux("GAME -- Locale override : '%s'", language);
    }
    files->language = language;

    files->user.Load(Plat::File::GetPathUserStorage() + u"Local.ini"); // missing at the first start
    TheFiles() = std::move(files);
    return true;
}

void AppConfigFiles::Unload()
{
    if (AppConfigFiles* files = Get(); files && !files->isReadOnly && !files->user.Save())
    {
        dbTimeStampedTracefAux("GAME -- Failed to save 'Local.ini'");
    }
    TheFiles().reset();
}
