#include "kits/world/PropertyBags.h"
#include "kits/calc/Vector.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "kits/calc/NearestName.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/script/LuaUnread.h"
#include "kits/vault/FilePath.h"
#include "kits/world/Entity.h"

namespace
{
constexpr uint32_t WarningChannel = dbChannel("WdSt");
constexpr const char* KindFolders[PropertyGroupKindCount] = {"ebps",   "sbps", "racebps",
                                                             "weapon", "item", "medalbps"};
constexpr int RequiredBags[PropertyGroupKindCount] = {
    PropertyBagTraits<EntityExtInfo>::Index, PropertyBagTraits<SquadBag>::Index,
    PropertyBagTraits<RaceBag>::Index,       PropertyBagTraits<WeaponBag>::Index,
    PropertyBagTraits<ArmyItemBag>::Index,   PropertyBagTraits<MedalBag>::Index};

struct BadFile : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

void Warn(const std::string& group, const std::string& problem)
{
    dbWarningfAux(WarningChannel, "Property group '%s': %s", group, problem);
}

std::string Canonical(std::string_view name)
{
    std::string out;
    for (char c : name)
    {
        if (c == '/')
        {
            c = '\\';
        }
        if (c == '\\' && !out.empty() && out.back() == '\\')
        {
            continue;
        }
        out += ToLowerAscii(c);
    }
    if (out.size() > 4 && out.ends_with(".lua"))
    {
        out.resize(out.size() - 4);
    }
    return out;
}

// Each Read keeps the old value, which is the inherited one, when the file doesn't give the field.
void Read(const LuaConfig& config, const char* field, float& out)
{
    float value;
    if (!LCGetFloat(config, field, value))
    {
        return;
    }
    if (!std::isfinite(value))
    {
        throw BadFile(Fault::Format("%s is not a number", field));
    }
    out = value;
}
void Read(const LuaConfig& config, const char* field, int& out)
{
    LCGetInt(config, field, out);
}
void Read(const LuaConfig& config, const char* field, uint32_t& out)
{
    LCGetULong(config, field, out);
}
void Read(const LuaConfig& config, const char* field, bool& out)
{
    LCGetBool(config, field, out);
}
void Read(const LuaConfig& config, const char* field, std::string& out)
{
    LCGetString(config, field, out);
}
void Read(const LuaConfig& config, const char* field, uint8_t& out)
{
    uint32_t value;
    if (LCGetULong(config, field, value))
    {
        out = uint8_t(std::min(value, 255u));
    }
}
void Read(const LuaConfig& config, const char* field, LocString& out)
{
    std::string text;
    if (LCGetString(config, field, text))
    {
        out = Localizer::ConvertLocIDToString(Fault::ToWide(text));
    }
}

/// Calls `element(key)` for 1, 2, 3 ... of a list; false when the field is no table.
template<class F> bool ReadList(LuaConfig& config, const char* field, F&& element)
{
    if (!config.TableExists(field) || !config.PushTable(field))
    {
        return false;
    }
    for (int i = 1; config.GetType(std::to_string(i)) != LuaConfig::Nil; ++i)
    {
        element(std::to_string(i));
    }
    config.PopTable();
    return true;
}
void Read(LuaConfig& config, const char* field, std::vector<std::string>& out)
{
    std::vector<std::string> list;
    auto element = [&](const std::string& key) {
        std::string text;
        if (!LCGetString(config, key, text))
        {
            throw BadFile(Fault::Format("%s holds something else than texts", field));
        }
        list.push_back(std::move(text));
    };
    if (ReadList(config, field, element))
    {
        out = std::move(list);
    }
}
void Read(LuaConfig& config, const char* field, std::vector<std::pair<std::string, int>>& out)
{
    std::vector<std::pair<std::string, int>> list;
    auto element = [&](const std::string& key) {
        std::pair<std::string, int> member{"", 1};
        if (!config.TableExists(key) || !config.PushTable(key))
        {
            throw BadFile(Fault::Format("%s needs entries like { \"name\", 4 }", field));
        }
        LCGetString(config, "1", member.first);
        LCGetInt(config, "2", member.second);
        config.PopTable();
        if (member.first.empty() || member.second < 1 || member.second > 64)
        {
            throw BadFile(Fault::Format("%s has an entry without a name or with a wrong number", field));
        }
        list.push_back(std::move(member));
    };
    if (ReadList(config, field, element))
    {
        out = std::move(list);
    }
}

/// A name that means nothing costs a warning: the file may be right as soon as another one is there.
void ExpectGroup(const LuaConfig& config, const char* field, const std::string& name, int kind)
{
    PropertyBagGroupManager& manager = *PropertyBagGroupManager::Instance();
    const PropertyBagGroup* const group = manager.GetGroup(name.c_str());
    if (name.empty() || (group && group->GetKind() == kind))
    {
        return;
    }
    NearestName nearest(Canonical(name));
    for (const PropertyBagGroup* known : manager.GetGroups(kind))
    {
        nearest.Offer(known->GetName());
    }
    Warn(config.GetName(), Fault::Format("%s names '%s', which is not in Attrib\\%s%s", field, name,
                                         KindFolders[kind], nearest.Ask()));
}
void ReadGroup(LuaConfig& config, const char* field, std::string& out, int kind)
{
    if (LCGetString(config, field, out))
    {
        ExpectGroup(config, field, out, kind);
    }
}
void ReadGroups(LuaConfig& config, const char* field, std::vector<std::string>& out, int kind)
{
    Read(config, field, out);
    if (config.TableExists(field)) // else they are inherited, and told there
    {
        std::for_each(out.begin(), out.end(),
                      [&](const std::string& name) { ExpectGroup(config, field, name, kind); });
    }
}
void Read(LuaConfig& config, const char* field, Math::Vector3f& out)
{
    float* const values[] = {&out.x, &out.y, &out.z};
    int i = 0;
    ReadList(config, field, [&](const std::string& key) {
        if (i < 3)
        {
            Read(config, key.c_str(), *values[i++]);
        }
    });
}

void ReadBag(LuaConfig& c, EntityExtInfo& b)
{
    Read(c, "modelName", b.modelName);
    Read(c, "scale", b.scale);
    Read(c, "screenName", b.screenName);
    Read(c, "icon", b.icon);
    Read(c, "sight", b.sight);
    Read(c, "height", b.height);
    Read(c, "rider", b.rider);
    Read(c, "deathAction", b.deathAction);
    Read(c, "wreckAction", b.wreckAction);
}
void ReadBag(LuaConfig& c, SimTemplateBag& b)
{
    ReadGroup(c, "requiredItem", b.requiredItem, ItemGroupKind);
    Read(c, "requiredItemPresent", b.requiredItemPresent);
    Read(c, "radius", b.radius);
    Read(c, "category", b.category);
}
void ReadBag(LuaConfig& c, HealthBag& b)
{
    Read(c, "health", b.health);
    Read(c, "armour", b.armour);
    Read(c, "cover", b.cover);
    Read(c, "corpseSeconds", b.corpseSeconds);
    Read(c, "solidCorpse", b.solidCorpse);
    if (b.health <= 0)
    {
        throw BadFile("health must be above 0");
    }
}
void ReadBag(LuaConfig& c, BuildingBag& b)
{
    std::vector<BuildingFace> faces;
    auto element = [&](const std::string& key) {
        if (!c.TableExists(key) || !c.PushTable(key))
        {
            throw BadFile("faces must be tables");
        }
        BuildingFace& face = faces.emplace_back();
        Read(c, "corner", face.corner);
        Read(c, "across", face.across);
        Read(c, "down", face.down);
        Read(c, "columns", face.columns);
        Read(c, "rows", face.rows);
        c.PopTable();
        if (std::min(face.columns, face.rows) < 1 || std::max(face.columns, face.rows) > 32 ||
            !(Math::LengthSquared(Math::Cross(face.across, face.down)) > 0))
        {
            throw BadFile("a face needs an area, and 1 to 32 columns and rows");
        }
    };
    if (ReadList(c, "faces", element))
    {
        b.faces = std::move(faces);
    }
    Read(c, "panelHealth", b.panelHealth);
    Read(c, "wallAction", b.wallAction);
    Read(c, "roofAction", b.roofAction);
    if (b.panelHealth <= 0)
    {
        throw BadFile("panelHealth must be above 0");
    }
}
void ReadBag(LuaConfig& c, MoveBag& b)
{
    Read(c, "speed", b.speed);
    Read(c, "accel", b.accel);
    Read(c, "turnRate", b.turnRate);
    Read(c, "canSwim", b.canSwim);
}
void ReadBag(LuaConfig& c, CombatBag& b)
{
    ReadGroup(c, "weapon", b.weapon, WeaponGroupKind);
    Read(c, "turretTurnRate", b.turretTurnRate);
}
void ReadBag(LuaConfig& c, ProducerBag& b)
{
    ReadGroups(c, "squads", b.squads, SquadGroupKind);
}
void ReadBag(LuaConfig& c, CaptureBag& b)
{
    Read(c, "radius", b.radius);
    Read(c, "seconds", b.seconds);
    Read(c, "income", b.income);
    Read(c, "incomeSeconds", b.incomeSeconds);
}
void ReadBag(LuaConfig& c, SquadBag& b)
{
    Read(c, "members", b.members);
    if (c.TableExists("members"))
    {
        for (const auto& [name, count] : b.members)
        {
            ExpectGroup(c, "members", name, EntityGroupKind);
        }
    }
    Read(c, "spacing", b.spacing);
    Read(c, "screenName", b.screenName);
    Read(c, "icon", b.icon);
    Read(c, "cost", b.cost);
    Read(c, "buildSeconds", b.buildSeconds);
    if (b.cost < 0)
    {
        throw BadFile("cost must not be negative");
    }
}
void ReadBag(LuaConfig& c, RaceBag& b)
{
    Read(c, "name", b.name);
    Read(c, "keyName", b.keyName);
    Read(c, "flagTexture", b.flagTexture);
    Read(c, "iconTexture", b.iconTexture);
    Read(c, "side", b.side);
    ReadGroups(c, "startSquads", b.startSquads, SquadGroupKind);
    ReadGroup(c, "startBuilding", b.startBuilding, EntityGroupKind);
}
void ReadBag(LuaConfig& c, WeaponBag& b)
{
    Read(c, "range", b.range);
    Read(c, "damage", b.damage);
    Read(c, "reload", b.reload);
    Read(c, "accuracy", b.accuracy);
    Read(c, "aimSeconds", b.aimSeconds);
    Read(c, "fireAction", b.fireAction);
    Read(c, "hitAction", b.hitAction);
    Read(c, "armourAction", b.armourAction);
    Read(c, "groundAction", b.groundAction);
    Read(c, "waterAction", b.waterAction);
    Read(c, "panelAction", b.panelAction);
    Read(c, "killAction", b.killAction);
    Read(c, "craterRadius", b.craterRadius);
}
void ReadBag(LuaConfig& c, ArmyItemBag& b)
{
    Read(c, "itemName", b.itemName);
    ReadGroup(c, "armyBlueprint", b.armyBlueprint, RaceGroupKind);
}
void ReadBag(LuaConfig& c, MedalBag& b)
{
    Read(c, "nameKey", b.nameKey);
    Read(c, "name", b.name);
    Read(c, "description", b.description);
    Read(c, "detail", b.detail);
    Read(c, "image", b.image);
    Read(c, "unawardedImage", b.unawardedImage);
    Read(c, "largeImage", b.largeImage);
    Read(c, "campaignName", b.campaignName);
    Read(c, "army", b.army);
    Read(c, "noCampaignDetail", b.noCampaignDetail);
    Read(c, "campaignFree", b.campaignFree);
    Read(c, "reward", b.reward);
}

using BagList = std::array<std::shared_ptr<const void>, PropertyBagGroup::BagCount>;

/// Reads the bag over a copy of the inherited one.
template<class B> void ReadBag(LuaConfig& config, const char* name, int kind, BagList& bags)
{
    if (kind != PropertyBagTraits<B>::Kind || !config.TableExists(name) || !config.PushTable(name))
    {
        return;
    }
    std::shared_ptr<const void>& place = bags[PropertyBagTraits<B>::Index];
    auto bag = place ? std::make_shared<B>(*static_cast<const B*>(place.get())) : std::make_shared<B>();
    ReadBag(config, *bag);
    place = std::move(bag);
    config.PopTable();
}

void ReadBags(LuaConfig& config, int kind, BagList& bags)
{
    if (!config.TableExists("Bags") || !config.PushTable("Bags"))
    {
        return;
    }
    ReadBag<EntityExtInfo>(config, "EntityExtInfo", kind, bags);
    ReadBag<SimTemplateBag>(config, "SimTemplateBag", kind, bags);
    ReadBag<HealthBag>(config, "HealthBag", kind, bags);
    ReadBag<MoveBag>(config, "MoveBag", kind, bags);
    ReadBag<CombatBag>(config, "CombatBag", kind, bags);
    ReadBag<ProducerBag>(config, "ProducerBag", kind, bags);
    ReadBag<CaptureBag>(config, "CaptureBag", kind, bags);
    ReadBag<BuildingBag>(config, "BuildingBag", kind, bags);
    ReadBag<SquadBag>(config, "SquadBag", kind, bags);
    ReadBag<RaceBag>(config, "RaceBag", kind, bags);
    ReadBag<WeaponBag>(config, "WeaponBag", kind, bags);
    // A medal that is a reward brings its own item.
    ReadBag<ArmyItemBag>(config, "ArmyItemBag", kind == MedalGroupKind ? ItemGroupKind : kind, bags);
    ReadBag<MedalBag>(config, "MedalBag", kind, bags);
    config.PopTable();
}

/// Checksum of a text file that doesn't depend on its line ends.
uint32_t TextCRC(ByteStream& file)
{
    std::string text(size_t(file.GetLength()), '\0');
    text.resize(file.Read(text.data(), text.size()));
    std::erase(text, '\r');
    return Crc32Update(0, text.data(), text.size());
}
}

Math::Vector3f BuildingFace::GetNormal() const
{
    return Math::Normalize(Math::Cross(across, down));
}

struct PropertyBagGroupManager::Data
{
    std::map<std::string, std::unique_ptr<PropertyBagGroup>, std::less<>> groups;
    std::vector<PropertyBagGroup*> byKind[PropertyGroupKindCount];
    uint32_t pass = 0; // counts LoadAll: a parent is read once in each

    /// Bags of groups that were read anew: entities may still look at them.
    std::vector<std::shared_ptr<const void>> retired;
};

const void* PropertyBagGroup::QueryBag(int index, int kind) const
{
    if (kind != mKind)
    {
        dbFatalfAux("SIM -- PropertyBag of kind %d asked from group '%s' of kind %d", kind, mName, mKind);
    }
    if (!mUsable)
    {
        dbFatalfAux("SIM -- PropertyBag asked from group '%s', which could not be loaded", mName);
    }
    if (!mBags[size_t(index)])
    {
        dbFatalfAux("SIM -- Required PropertyBag is missing from group: '%s'", mName);
    }
    return mBags[size_t(index)].get();
}

PropertyBagGroupManager::PropertyBagGroupManager() : mData(std::make_unique<Data>()) {}

PropertyBagGroupManager* PropertyBagGroupManager::Instance()
{
    static PropertyBagGroupManager* const manager = new PropertyBagGroupManager; // outlives its users
    return manager;
}

bool PropertyBagGroupManager::LoadAll(const char* folder)
{
    std::string top = folder;
    if (!top.empty() && top.back() != '\\' && top.back() != '/' && top.back() != ':')
    {
        top += '\\';
    }

    std::vector<PropertyBagGroup*> found;
    for (int kind = 0; kind < PropertyGroupKindCount; ++kind)
    {
        const FileSet files = FilePath::FindFiles(top + KindFolders[kind] + "\\*.lua", true, 2);
        for (const std::string& path : files)
        {
            const std::string name = Canonical(std::string_view(path).substr(top.size()));
            std::unique_ptr<PropertyBagGroup>& group = mData->groups[name];
            if (!group)
            {
                group = std::make_unique<PropertyBagGroup>();
                group->mKey = Dictionary::Instance().GetKey(name);
                group->mName = Dictionary::Instance().GetString(group->mKey);
                group->mNameCRC = Crc32Update(0, name.data(), name.size());
                group->mKind = kind;
            }
            group->mPath = path;
            found.push_back(group.get());
        }
    }
    for (auto& list : mData->byKind)
    {
        list.clear();
    }
    for (const auto& [name, group] : mData->groups)
    {
        mData->byKind[group->mKind].push_back(group.get());
    }

    ++mData->pass;
    for (PropertyBagGroup* group : found)
    {
        if (group->mPass != mData->pass)
        {
            LoadGroup(*group);
        }
    }
    return !found.empty();
}

void PropertyBagGroupManager::UnloadAll()
{
    *mData = Data();
}

bool PropertyBagGroupManager::LoadGroup(PropertyBagGroup& group)
{
    PropertyBagGroup::Bags bags;
    group.mUsable = false;
    group.mPass = mData->pass; // set first: a group that inherits from itself finds itself not usable
    try
    {
        const std::unique_ptr<ByteStream> file = FilePath::OpenStream(group.mPath, StreamRead);
        if (!file)
        {
            throw BadFile("can't be opened");
        }
        group.mContentCRC = TextCRC(*file);
        file->SetPosition(0);

        LuaConfig config(group.mName);
        LuaUnread unread(config);
        std::string error = "is no valid Lua file";
        config.SetOnAlert([&error](const char* text) { error = text; });
        if (!LuaConfigSave::LoadLua(config, *file))
        {
            throw BadFile(error);
        }
        std::string base;
        if (LCGetString(config, "base", base))
        {
            PropertyBagGroup* parent = GetGroup(base.c_str());
            if (parent && parent->mPass != mData->pass)
            {
                LoadGroup(*parent);
            }
            if (!parent)
            {
                ExpectGroup(config, "base", base, group.mKind);
            }
            if (!parent || parent->mKind != group.mKind || !parent->mUsable)
            {
                throw BadFile(Fault::Format("needs '%s'", base));
            }
            bags = parent->mBags;
        }
        ReadBags(config, group.mKind, bags);
        for (const std::string& problem : unread.Find())
        {
            Warn(group.mName, problem);
        }
        if (!bags[size_t(RequiredBags[group.mKind])])
        {
            throw BadFile("lacks the bag that every group of its kind has");
        }
        group.mUsable = true;
    }
    catch (const std::exception& problem)
    {
        Warn(group.mName, problem.what());
    }
    for (std::shared_ptr<const void>& bag : group.mBags)
    {
        if (bag)
        {
            mData->retired.push_back(std::move(bag));
        }
    }
    group.mBags = std::move(bags);
    return group.mUsable;
}

PropertyBagGroup* PropertyBagGroupManager::GetGroup(const char* name)
{
    if (!name)
    {
        return nullptr;
    }
    const auto found = mData->groups.find(Canonical(name));
    return found == mData->groups.end() ? nullptr : found->second.get();
}

PropertyBagGroup* PropertyBagGroupManager::GetGroup(Dictionary::Key key)
{
    return GetGroup(Dictionary::Instance().GetString(key));
}

const std::vector<PropertyBagGroup*>& PropertyBagGroupManager::GetGroups(int kind)
{
    static const std::vector<PropertyBagGroup*> none;
    return kind >= 0 && kind < PropertyGroupKindCount ? mData->byKind[kind] : none;
}

bool PropertyBagGroupManager::ReloadGroup(const char* name)
{
    PropertyBagGroup* group = GetGroup(name);
    return group && LoadGroup(*group);
}

void PropertyBagGroupManager::AddToCRC(CRCBlock& block) const
{
    for (const auto& [name, group] : mData->groups)
    {
        block.Add(std::string_view(name));
        block.Add(&group->mContentCRC, sizeof group->mContentCRC);
    }
}

PropertyBagGroup* GetPropertyBagGroup(const Entity* entity)
{
    return entity ? entity->GetBlueprint() : nullptr;
}
