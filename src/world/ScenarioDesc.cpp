#include "world/ScenarioDesc.h"

#include "kits/calc/Text.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"

namespace
{
constexpr size_t KeyUnits = 32;
constexpr size_t NameUnits = 63;
constexpr size_t ModNameBytes = 31;

/// Never leaves half a character at the end.
std::u16string Cut(std::u16string_view text, size_t units)
{
    if (text.size() > units)
    {
        bool splitsPair = text[units - 1] >= 0xD800 && text[units - 1] < 0xDC00;
        text = text.substr(0, splitsPair ? units - 1 : units);
    }
    return std::u16string(text);
}

std::string CutUtf8(std::string_view text, size_t bytes)
{
    if (text.size() > bytes)
    {
        while (bytes > 0 && (text[bytes] & 0xC0) == 0x80)
        {
            --bytes;
        }
        text = text.substr(0, bytes);
    }
    return std::string(text);
}

ScenarioDesc::KeyedText LookUp(std::u16string_view key, size_t units)
{
    return {Cut(Localizer::ConvertLocIDToString(key), units), Cut(key, KeyUnits)};
}

void TakeApart(std::string_view newPath, std::string& path, std::string& folder, std::string& baseName)
{
    fs::PathParts parts;
    if (newPath.size() >= size_t(fs::MaxPath) || !fs::SplitPath(newPath, parts))
    {
        parts = {};
    }
    folder = parts.drive + parts.directory;
    baseName = parts.name;
    path = folder + baseName;
}
}

const ScenarioDesc& ScenarioDesc::Null()
{
    static const ScenarioDesc null;
    return null;
}

bool ScenarioDesc::IsNull() const
{
    const ScenarioDesc& null = Null();
    return scenarioType == null.scenarioType && kind == null.kind &&
           isInScenarioPack == null.isInScenarioPack && packIndex == null.packIndex && path.empty();
}

void ScenarioDesc::SetModName(std::string_view newName)
{
    modName = CutUtf8(newName, ModNameBytes);
}

void ScenarioDesc::SetName(std::u16string_view key)
{
    name = LookUp(key, NameUnits);
}

void ScenarioDesc::SetShortName(std::u16string_view key)
{
    shortName = LookUp(key, NameUnits);
}

void ScenarioDesc::SetDescription(std::u16string_view key)
{
    description = LookUp(key, std::u16string_view::npos);
}

void ScenarioDesc::SetSaveTitle(std::u16string_view title)
{
    saveTitle = Cut(title, KeyUnits);
}

void ScenarioDesc::SetDateText(std::u16string_view date)
{
    dateText = Cut(date, KeyUnits);
}

void ScenarioDesc::SetPackName(std::u16string_view newName)
{
    packName = Cut(newName, KeyUnits);
}

void ScenarioDesc::SetDateNow()
{
    constexpr int DateAndTime = 61121;
    char16_t date[260], time[260];
    Localizer::GetLocalizedDate(date, std::size(date));
    Localizer::GetLocalizedTime(time, std::size(time));
    SetDateText(Localizer::FormatText(DateAndTime, date, time));
}

const std::u16string& ScenarioDesc::GetDisplayShortName() const
{
    return shortName.text.empty() ? name.text : shortName.text;
}

void ScenarioDesc::SetPath(std::string_view newPath)
{
    TakeApart(newPath, path, folder, baseName);
}

void ScenarioDesc::SetReferencedPath(std::string_view newPath)
{
    TakeApart(newPath, referencedPath, referencedFolder, referencedBaseName);
}

const std::string& ScenarioDesc::GetDataPath() const
{
    return referencedPath.empty() ? path : referencedPath;
}

const ScenarioDesc::SlotList* ScenarioDesc::GetTeamSlots(std::string_view team) const
{
    if (StrEqualNoCase(team, "allies"))
    {
        return &alliesSlots;
    }
    if (StrEqualNoCase(team, "axis"))
    {
        return &axisSlots;
    }
    return nullptr;
}

void ScenarioDesc::SetTeamSlots(std::string_view team, SlotList slots)
{
    if (const SlotList* list = GetTeamSlots(team))
    {
        *const_cast<SlotList*>(list) = std::move(slots);
    }
}

uint32_t ScenarioDesc::GetPlayableSlotCount() const
{
    if (operationMapType == 0)
    {
        return maxPlayers;
    }
    if (operationMapType > 4)
    {
        return 0;
    }
    auto isForPeople = [](int32_t slot) { return slot == SlotOpen || slot == SlotHuman; };
    return uint32_t(std::count_if(alliesSlots.begin(), alliesSlots.end(), isForPeople) +
                    std::count_if(axisSlots.begin(), axisSlots.end(), isForPeople));
}

// A scenario that refers to another one may have pictures of its own.

std::string ScenarioDesc::GetScreenshotPath() const
{
    std::string screenshot;
    for (const std::string& base : {path, GetDataPath()})
    {
        for (const char* ending : {"_mm_screenshot.tga", "_ss.tga"})
        {
            screenshot = base + ending;
            if (FilePath::GetFileType(screenshot) == FilePlain)
            {
                return screenshot;
            }
        }
    }
    return screenshot;
}

std::string ScenarioDesc::GetMapSlotsPath(bool withSlots) const
{
    // textures are requested by the name of their .tga image, whatever format they are stored in
    const char* ending = withSlots ? "_map_slots" : "_map_base";
    for (const std::string& base : {path, GetDataPath()})
    {
        if (FileSet found = FilePath::FindFiles(base + ending + ".*", false, 2); found.GetCount() > 0)
        {
            std::string map = found.GetFullPathAt_Char(0);
            fs::SetExtension(map, "tga");
            return map;
        }
    }
    return path + ending + ".tga";
}

void ScenarioDesc::SetChecksum(const Checksum& sum)
{
    checksum = sum;
    isChecksumKnown = true;
}
