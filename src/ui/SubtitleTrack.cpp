#include "ui/SubtitleTrack.h"

#include <algorithm>

#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"

namespace
{
/// Reads one entry of the table that the file is in.
SubtitleEntry ReadEntry(LuaConfig& file)
{
    constexpr size_t maxId = 16;
    std::u16string id;
    SubtitleEntry entry;
    const auto require = [](bool isRead, const char* name) {
        if (!isRead)
        {
            throw std::runtime_error(name);
        }
    };
    require(LCGetWString(file, "LocID", id) && id.size() <= maxId, "LocID");
    require(LCGetFloat(file, "StartTime", entry.startTime), "StartTime");
    require(LCGetFloat(file, "Length", entry.length), "Length");
    require(LCGetFloat(file, "PositionX", entry.positionX), "PositionX");
    require(LCGetFloat(file, "PositionY", entry.positionY), "PositionY");
    entry.text = Localizer::ConvertLocIDToString(id);
    return entry;
}
}

void SubtitleTrack::Load(std::string_view name)
{
    mEntries.clear();
    if (name.empty())
    {
        return;
    }
    DataFile file("movies:" + std::string(name));
    if (!file.IsLoaded())
    {
        return;
    }
    try
    {
        if (!file.TableExists("Subtitles") || !file.PushTable("Subtitles"))
        {
            throw std::runtime_error("Subtitles");
        }
        for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
        {
            if (entry.GetType() != LuaConfig::Table || !file.PushTable(entry.GetName()))
            {
                throw std::runtime_error(entry.GetName());
            }
            mEntries.push_back(ReadEntry(file));
            file.PopTable();
        }
        file.PopTable();
        file.TellUnread();
    }
    catch (const std::exception& error)
    {
        dbTracef("Unable to load data in timing file %s: %s", name, error.what());
    }
    std::ranges::stable_sort(mEntries, {}, &SubtitleEntry::startTime);
}

LocString SubtitleTrack::GetText(float time) const
{
    const auto shown = std::ranges::find_if(mEntries, [time](const SubtitleEntry& entry) {
        return entry.startTime <= time && time < entry.startTime + entry.length;
    });
    return shown == mEntries.end() ? LocString() : shown->text;
}
