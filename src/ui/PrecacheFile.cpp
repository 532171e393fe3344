#include "ui/PrecacheFile.h"

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"

namespace
{
bool ReadText(const AttributesLua& list, int index, std::string& out)
{
    return list.GetString(index, out) && out.size() < size_t(fs::MaxPath);
}

/// False when a value is no text; those that are texts are taken all the same.
bool ReadExcluded(AttributesLua& table, PrecacheEntry& entry)
{
    bool valid = true;
    const int levels = std::min(table.GetCount(), int(entry.exclude.size()));
    for (int level = 0; level < levels; ++level)
    {
        if (!table.Enter(level))
        {
            valid = false;
            continue;
        }
        for (int i = 0; i < table.GetCount(); ++i)
        {
            std::string text;
            if (ReadText(table, i, text))
            {
                entry.exclude[size_t(level)].push_back(ToLowerAscii(text));
            }
            else
            {
                valid = false;
            }
        }
        table.Leave();
    }
    return valid;
}
}

bool LoadPrecacheFile(const char* path, std::vector<PrecacheEntry>& entries)
{
    entries.clear();
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        dbWarningfAux(ArtChannel, "Precache file [%s] does not exist.", path);
        return false;
    }
    LuaConfig file;
    if (!LuaConfigSave::LoadLua(file, *stream))
    {
        dbWarningfAux(ArtChannel, "Precache file [%s] is not a valid lua file.", path);
        return false;
    }
    AttributesLua table(file);
    if (!table.Enter("folders"))
    {
        return true;
    }
    for (int i = 0; i < table.GetCount() && table.Enter(i); ++i)
    {
        PrecacheEntry& entry = entries.emplace_back();
        if (!file.GetString("name", entry.folder) || entry.folder.size() >= size_t(fs::MaxPath))
        {
            entry.folder.clear();
            dbWarningfAux(ArtChannel, "Precache file [%s] has entry without name", path);
            table.Leave();
            continue;
        }
        bool valid = true;
        if (table.Enter("exclude"))
        {
            valid = ReadExcluded(table, entry);
            table.Leave();
        }
        table.Leave();
        if (!valid)
        {
            dbWarningfAux(ArtChannel, "Precache file [%s] has invalid table data for [%s]", path,
                          entry.folder);
            break;
        }
    }
    return true;
}
