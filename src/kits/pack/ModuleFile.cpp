#include "kits/pack/ModuleFile.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/world/PropertyBags.h"

namespace
{
LocString ReadText(const LuaConfig& config, const char* key)
{
    std::string text;
    config.GetString(key, text);
    return Localizer::ConvertLocIDToString(Fault::ToWide(text));
}

std::string ReadName(const LuaConfig& config, const char* key)
{
    std::string text;
    config.GetString(key, text);
    return text;
}

/// Calls `read` with each entry of a list of tables as the current table.
template<class F> void ForEachTable(LuaConfig& config, const char* list, F&& read)
{
    if (!config.TableExists(list) || !config.PushTable(list))
    {
        return;
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        if (entry.GetType() != LuaConfig::Table || !config.PushTable(entry.GetName()))
        {
            continue;
        }
        read();
        config.PopTable();
    }
    config.PopTable();
}

template<class F> void ForEachValue(LuaConfig& config, const char* list, F&& read)
{
    if (!config.TableExists(list) || !config.PushTable(list))
    {
        return;
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        read(entry);
    }
    config.PopTable();
}

ModuleFile::Option ReadOption(LuaConfig& config)
{
    ModuleFile::Option option;
    option.id = dbChannel(ReadName(config, "Id"));
    option.name = ReadText(config, "Name");
    ForEachValue(config, "Choices", [&](const LuaConfig::Iterator& entry) {
        std::string text;
        entry.GetString(text);
        const int32_t index = int32_t(option.choices.size());
        option.choices.push_back({Localizer::ConvertLocIDToString(Fault::ToWide(text)), index});
    });
    size_t at = 0;
    ForEachValue(config, "Values", [&](const LuaConfig::Iterator& entry) {
        double number = 0;
        if (entry.GetNumber(number) && at < option.choices.size())
        {
            option.choices[at].amount = int32_t(number);
        }
        ++at;
    });
    LCGetInt(config, "Default", option.defaultChoice);
    if (option.defaultChoice < 0 || size_t(option.defaultChoice) >= option.choices.size())
    {
        option.defaultChoice = 0;
    }
    return option;
}

const RaceBag* FindRaceBag(const std::string& blueprint)
{
    const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(blueprint.c_str());
    const RaceBag* bag = group && group->IsUsable() ? group->FindBag<RaceBag>() : nullptr;
    if (!bag)
    {
        dbWarningfAux(dbChannel("MOD"), "There is no race blueprint '%s'", blueprint);
    }
    return bag;
}
}

bool ModuleFile::Read(const std::string& name)
{
    const std::string path = "Data:Mods\\" + name + ".module";
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        dbWarningfAux(dbChannel("MOD"), "There is no module file '%s'", path);
        return false;
    }
    CRCBlock sum;
    std::string text(size_t(stream->GetLength()), '\0');
    text.resize(stream->Read(text.data(), text.size()));
    std::erase(text, '\r'); // equal files on machines with other line ends
    sum.Add(text);
    PropertyBagGroupManager::Instance()->AddToCRC(sum);
    stream->SetPosition(0);

    LuaConfig config(path);
    if (!LuaConfigSave::LoadLua(config, *stream))
    {
        return false;
    }
    *this = ModuleFile();
    checksum = sum.GetCRC();
    description.name = ReadName(config, "Name");
    description.uiName = ReadText(config, "UIName");
    description.version = ReadName(config, "Version");
    description.libraryFile = ReadName(config, "Library");
    LCGetInt(config, "DropBehavior", description.defaultDropBehavior);
    if (description.name.empty())
    {
        description.name = name;
    }
    if (description.libraryFile.empty())
    {
        description.libraryFile = description.name;
    }
    description.defaultDropBehavior = std::clamp(description.defaultDropBehavior, 0, 2);

    ForEachValue(config, "Aliases", [&](const LuaConfig::Iterator& entry) {
        std::string alias;
        if (entry.GetString(alias))
        {
            aliases.push_back(alias);
        }
    });
    ForEachTable(config, "Races", [&] {
        Race race{ReadName(config, "Name"), ReadName(config, "Blueprint"), nullptr};
        race.bag = FindRaceBag(race.blueprint);
        races.push_back(std::move(race));
    });
    ForEachTable(config, "Options", [&] { options.push_back(ReadOption(config)); });
    ForEachTable(config, "WinConditions", [&] {
        WinCondition condition{ReadName(config, "Name"), ReadText(config, "Text"), 0};
        LCGetULong(config, "Id", condition.id);
        winConditions.push_back(std::move(condition));
    });
    ForEachValue(config, "ScenarioPacks", [&](const LuaConfig::Iterator& entry) {
        std::string pack;
        if (entry.GetString(pack))
        {
            scenarioPacks.push_back({Fault::ToWide(pack)});
        }
    });
    return true;
}

bool ModuleFile::AnswersTo(std::string_view name) const
{
    return StrEqualNoCase(name, description.name) ||
           std::any_of(aliases.begin(), aliases.end(),
                       [&](const std::string& alias) { return StrEqualNoCase(name, alias); });
}
