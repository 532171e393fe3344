#include "match/AmbientAudio.h"

#include "kits/calc/Text.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Path.h"
#include "kits/world/vesk/Vesk.h"

AmbientAudio::Source AmbientAudio::Load(const std::string& scenario)
{
    constexpr const char *suffix = "_AmbientAudio", *defaultName = "AmbientAudioDefaultPresets";
    Clear();
    mPresets.clear();
    if (LoadFile(scenario + suffix + "." + Vesk::FILE_EXT))
    {
        return OfScenario;
    }
    fs::PathParts parts;
    fs::SplitPath(scenario, parts);
    std::string folder = parts.directory;
    while (!folder.empty())
    {
        if (LoadFile(parts.drive + folder + defaultName + "." + Vesk::FILE_EXT))
        {
            return Default;
        }
        folder.pop_back(); // the separator
        const size_t parent = folder.find_last_of("\\/") + 1;
        if (StrEqualNoCase(std::string_view(folder).substr(parent), "scenarios"))
        {
            break;
        }
        folder.resize(parent);
    }
    return None;
}

bool AmbientAudio::LoadFile(const std::string& path)
{
    DataFile file(path);
    if (!file.IsLoaded())
    {
        return false;
    }
    if (file.TableExists("AmbientAudio") && file.PushTable("AmbientAudio"))
    {
        for (LuaConfig::Iterator entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
        {
            if (std::string name; entry.GetType() == LuaConfig::String && entry.GetString(name))
            {
                Crt::StrLower(name);
                tonekit::precache(name.c_str());
                mPresets.push_back({name, nullptr});
            }
        }
        file.PopTable();
    }
    file.TellUnread();
    dbTimeStampedTracefAux("GAME -- %d ambient sounds from '%s'", int(mPresets.size()), path);
    return true;
}

void AmbientAudio::Start()
{
    for (Preset& preset : mPresets)
    {
        const bool isDue = !preset.name.empty() && !(preset.sound && preset.sound->active());
        if (isDue && tonekit::initialized() && !tonekit::play(preset.name.c_str(), preset.sound, 3))
        {
            dbWarningfAux(dbChannel("VESK"), "Sound_Play2D unable to play sound file %s", preset.name);
        }
    }
}

void AmbientAudio::Clear()
{
    for (Preset& preset : mPresets)
    {
        tonekit::free(preset.sound);
    }
}
