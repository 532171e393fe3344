#include "match/BlueprintPrecache.h"

#include <set>

#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaConfig.h"
#include "kits/world/PropertyBags.h"
#include "match/setup/GameInfo.h"
#include "world/EntityFactoryImp.h"

namespace
{
constexpr size_t MaxModels = 10000; // a map's file may name others
constexpr const char* CommonFile = "Data:Game\\precache.lua";

BlueprintPrecache::LoadModel loader = nullptr;

/// The spelling in which all names are compared.
std::string Lower(std::string text)
{
    Crt::StrLower(text);
    std::replace(text.begin(), text.end(), '/', '\\');
    return text;
}

bool HasPrefix(const std::string& name, const std::vector<std::string>& prefixes)
{
    return std::any_of(prefixes.begin(), prefixes.end(),
                       [&](const std::string& prefix) { return name.starts_with(prefix); });
}

void ReadList(LuaConfig& file, const char* name, std::vector<std::string>& out)
{
    if (!file.TableExists(name))
    {
        return;
    }
    file.PushTable(name);
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        std::string text;
        if (entry.GetString(text))
        {
            out.push_back(Lower(text));
        }
    }
    file.PopTable();
}

template<class Function> void InsideTable(LuaConfig& file, const char* name, Function read)
{
    if (file.TableExists(name))
    {
        file.PushTable(name);
        read();
        file.PopTable();
    }
}

void ReadForced(LuaConfig& file, BlueprintPrecache::Request& request)
{
    ReadList(file, "ebpfolders", request.ebpFolders);
    ReadList(file, "abpfiles", request.abpFiles);
}

/// Some things exist only for players who have an item, others only for those who lack it.
bool CanAppear(const PropertyBagGroup& blueprint, const GameInfo& info)
{
    const SimTemplateBag* bag = blueprint.FindBag<SimTemplateBag>();
    const PropertyBagGroup* item =
        bag ? PropertyBagGroupManager::Instance()->GetGroup(bag->requiredItem.c_str()) : nullptr;
    return !item ||
           std::any_of(info.players.begin(), info.players.end(), [&](const GameInfo::PlayerSlot& slot) {
               const bool hasItem = std::find(slot.armyItems.begin(), slot.armyItems.end(), item->GetKey()) !=
                                    slot.armyItems.end();
               return hasItem == bag->requiredItemPresent;
           });
}
}

bool BlueprintPrecache::Request::Read(const std::string& path)
{
    DataFile file(path);
    if (!file.IsLoaded())
    {
        dbTimeStampedTracefAux("Unable to load/parse precache file [%s]", path);
        return false;
    }
    InsideTable(file, "forceprecache", [&] { ReadForced(file, *this); });
    InsideTable(file, "army_forceprecache", [&] {
        for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
        {
            InsideTable(file, entry.GetName(), [&] {
                auto& [name, request] = armies.emplace_back();
                file.GetString("name", name);
                name = Lower(name);
                ReadForced(file, request);
            });
        }
    });
    InsideTable(file, "noprecache", [&] { ReadList(file, "abpfolders", noPrecacheAbpFolders); });
    file.TellUnread();
    return true;
}

std::vector<std::string> BlueprintPrecache::ListModels(Request request, const GameInfo& info)
{
    std::set<std::string> races;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        races.insert(Lower(slot.raceName));
    }
    for (const auto& [name, army] : request.armies)
    {
        if (races.count(name))
        {
            request.ebpFolders.insert(request.ebpFolders.begin(), army.ebpFolders.begin(),
                                      army.ebpFolders.end());
            request.abpFiles.insert(request.abpFiles.begin(), army.abpFiles.begin(), army.abpFiles.end());
        }
    }

    std::vector<std::string> models;
    for (const PropertyBagGroup* blueprint : PropertyBagGroupManager::Instance()->GetGroups(EntityGroupKind))
    {
        if (HasPrefix(Lower(blueprint->GetName()), request.ebpFolders) && CanAppear(*blueprint, info))
        {
            const std::string model = Lower(EntityFactoryImp::ModelPathFor(*blueprint));
            if (!model.empty() && !HasPrefix(model, request.noPrecacheAbpFolders))
            {
                models.push_back(model);
            }
        }
    }
    models.insert(models.end(), request.abpFiles.begin(), request.abpFiles.end());
    std::set<std::string_view> known;
    std::vector<std::string> once;
    for (const std::string& model : models)
    {
        if (once.size() < MaxModels && known.insert(model).second)
        {
            once.push_back(model);
        }
    }
    return once;
}

void BlueprintPrecache::SetLoader(LoadModel load)
{
    loader = load;
}

void BlueprintPrecache::Run(const GameInfo& info)
{
    if (!loader)
    {
        return;
    }
    Request request;
    if (!request.Read(CommonFile))
    {
        dbTimeStampedTracefAux("GameObjLoader - Can't find precache file '%s', preloading nothing",
                               CommonFile);
    }
    request.Read(info.scenario.path + "_precache.lua");
    for (const std::string& model : ListModels(std::move(request), info))
    {
        loader(model);
    }
}
