#include "kits/script/LuaConfig.h"
#include "kits/tone/Levels.h"
#include "kits/tone/Patch.h"
#include "kits/tone/SoundFile.h"
#include "kits/vault/FilePath.h"
#include "tools/makedata/Check.h"

namespace
{
/// Texts of the file's table are names of sounds.
void CheckList(MissingList& missing, const std::string& path, const char* table)
{
    LuaConfig config;
    if (!LuaConfigSave::LoadLua(config, path) || !config.TableExists(table) || !config.PushTable(table))
    {
        return missing.Add(std::string("the table \"") + table + '"', path);
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        std::string name;
        entry.GetString(name);
        missing.ExpectSound(name, path);
    }
}

/// The file with the ending, and the function that throws SoundError.
template<class Read> void ReadAll(MissingList& missing, const std::string& ending, const Read& read)
{
    for (const std::string& path : FilePath::FindFiles("Data:Sound/*" + ending, true, 2))
    {
        try
        {
            read(path);
        }
        catch (const tonekit::SoundError& error)
        {
            missing.AddFault(error.what());
        }
    }
}
}

void CheckSounds(MissingList& missing)
{
    CheckList(missing, "Data:Art/UI/UISound.lua", "sounds");
    for (const std::string& path : FilePath::FindFiles("Data:Scenarios/*AmbientAudio*.vesk", true, 2))
    {
        CheckList(missing, path, "AmbientAudio");
    }

    tonekit::Levels levels;
    levels.Load("Data:Sound/VoiceGroups/groups.lua");
    const tonekit::Setup setup;
    tonekit::PatchReader reader(setup, [](const auto&, auto&&) {});
    ReadAll(missing, ".bsc", [&](const std::string& path) {
        const std::string group = reader.Read(reader.GetPath(path.c_str()))->group;
        if (levels.Find(group) < 0)
        {
            missing.Add("volume group " + group, path);
        }
    });
    for (const char* ending : {".wav", ".ogg", ".flac"})
    {
        ReadAll(missing, ending, [](const std::string& path) { tonekit::SoundFile file(path); });
    }
}
