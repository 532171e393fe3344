#include "physics/world/GlobalDataStore.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "kits/calc/Text.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaUnread.h"
#include "kits/vault/FilePath.h"
#include "physics/blueprints/BluePrint.h"

namespace Phy
{
namespace
{
constexpr const char* MissingGlobalFormat =
    "Phy::GlobalDataStoreIO: Couldn't load '%s' from '%s' -- using defaults";

class GlobalsReader
{
public:
    GlobalsReader(LuaConfig& config, GlobalDataStore& store) : mConfig(config), mStore(store) {}

    void ReadAll()
    {
        ReadGravity();
        Read("maxWorldSize", mStore.maxWorldSize);
        ReadSpecs();
        if (ReadMaterials() == 0)
        {
            WarnOfMissing("terrain material properties");
        }
        ImpactLimits& limits = mStore.impacts;
        Read("minImpactNormVelocity", limits.minImpactNormVelocity);
        Read("impactTimeout", limits.impactTimeout);
        Read("minScrapeTangentVelocity", limits.minScrapeTangentVelocity);
        Read("maxScrapeInactiveTimer", limits.maxScrapeInactiveTimer);
        Read("minScrapeStartTimer", limits.minScrapeStartTimer);
        Read("maxScrapeStaleContactInfo", limits.maxScrapeStaleContactInfo);
        Read("maxNumImpacts", limits.maxNumImpacts);
        Read("maxNumScrapes", limits.maxNumScrapes);
        mStore.isLoaded = true;
    }

private:
    static constexpr double Most = std::numeric_limits<int32_t>::max();

    void WarnOfMissing(const char* what) const
    {
        dbWarningfAux(WarningChannel, MissingGlobalFormat, what, mConfig.GetName());
    }
    bool Enter(const std::string& table) { return mConfig.TableExists(table) && mConfig.PushTable(table); }
    bool GetFinite(const char* key, float& out) const
    {
        return LCGetFloat(mConfig, key, out) && std::isfinite(out);
    }

    template<class T> void Read(const char* key, T& out, double least = -Most, double most = Most) const
    {
        if (double value; mConfig.GetNumber(key, value) && std::isfinite(value))
        {
            out = T(std::clamp(value, least, most));
            return;
        }
        WarnOfMissing(key);
    }

    void ReadGravity()
    {
        Math::Vector3f gravity{};
        bool isWhole = Enter("gravityVector");
        if (isWhole)
        {
            isWhole = GetFinite("1", gravity.x) && GetFinite("2", gravity.y) && GetFinite("3", gravity.z);
            mConfig.PopTable();
        }
        if (isWhole)
        {
            mStore.gravity = gravity;
        }
        else
        {
            WarnOfMissing("gravityVector");
        }
    }

    void ReadSpecs()
    {
        if (!Enter("SystemSpecs"))
        {
            WarnOfMissing("system spec vector");
            return;
        }
        if (mConfig.IterateBegin() == mConfig.IterateEnd())
        {
            WarnOfMissing("system spec vector");
        }
        for (auto entry = mConfig.IterateBegin(); entry != mConfig.IterateEnd(); ++entry)
        {
            const std::string name = entry.GetName();
            const auto& names = GlobalDataStore::SpecNames;
            const auto found = std::ranges::find_if(
                names, [&name](const char* known) { return StrEqualNoCase(name, known); });
            if (found == std::end(names) || !Enter(name))
            {
                dbWarningfAux(WarningChannel,
                              std::string(MissingGlobalFormat) +
                                  "The following system spec is not recognized: %s",
                              "system spec", mConfig.GetName(), name);
                continue;
            }
            ReadSpec(mStore.specs[size_t(found - names)]);
            mConfig.PopTable();
        }
        mConfig.PopTable();
    }

    void ReadSpec(SystemSpecLimits& spec) const
    {
        constexpr double mostOrphans = 2000;
        Read("numAllowedOrphans", spec.numAllowedOrphans, 0, mostOrphans);
        Read("numAllowedOrphansAlt1", spec.numAllowedOrphansAlt1, 0, mostOrphans);
        Read("numAllowedPhyFX", spec.numAllowedPhyFX, 0);
        Read("numAllowedPhantoms", spec.numAllowedPhantoms, 0);
        Read("desiredStepFrequency", spec.desiredStepFrequency, 0);
    }

    /// Up to the first that is wrong.
    int ReadMaterials()
    {
        if (!Enter("terrainMaterials"))
        {
            return 0;
        }
        const auto getShare = [this](const char* key, float& out) {
            return GetFinite(key, out) && out >= 0 && out <= 1;
        };
        int count = 0;
        while (Enter(std::to_string(count + 1)))
        {
            std::string name;
            PhysicsMaterial material{};
            const bool isValid = mConfig.GetString("name", name) && !name.empty() &&
                                 getShare("restitution", material.restitution) &&
                                 getShare("friction", material.friction);
            mConfig.PopTable();
            if (!isValid)
            {
                dbWarningfAux(
                    WarningChannel,
                    "%s: terrainMaterials[%d] needs a name, and restitution and friction from 0 to 1",
                    mConfig.GetName(), count + 1);
                areMaterialsWhole = false;
                break;
            }
            material.name = KeyOf(name);
            mStore.materials[material.name] = material;
            ++count;
        }
        mConfig.PopTable();
        return count;
    }

    LuaConfig& mConfig;
    GlobalDataStore& mStore;

public:
    bool areMaterialsWhole = true; // else the rest of them is left unread
};
}

const PhysicsMaterial& GlobalDataStore::FindMaterial(const char* name) const
{
    Dictionary::Key key;
    Dictionary::Instance().FindKey(name ? name : "", key);
    return FindMaterialByKey(key);
}

const PhysicsMaterial& GlobalDataStore::FindMaterialByKey(Dictionary::Key key) const
{
    const auto found = materials.find(key);
    return found == materials.end() ? materials.at(defaultMaterial) : found->second;
}

bool GlobalDataStoreIO::Load(LuaConfig& config, GlobalDataStore& store)
{
    GlobalsReader(config, store).ReadAll();
    return true;
}

bool LoadPhysicsGlobals(GlobalDataStore& store)
{
    constexpr const char* path = "data:game/physics_globals.lua";
    LuaConfig config(path);
    LuaUnread unread(config);
    config.SetOnPrint([](const char* line) {
        if (line && *line && *line != '\n')
        {
            dbWarningfAux(WarningChannel, "LUAERROR: [ %s ]", line);
        }
    });
    if (!LuaConfigSave::LoadLua(config, path))
    {
        dbWarningfAux(WarningChannel, "Couldn't load lua file [%s]!", path);
        return false;
    }
    GlobalsReader reader(config, store);
    reader.ReadAll();
    for (const std::string& problem : reader.areMaterialsWhole ? unread.Find() : std::vector<std::string>())
    {
        dbWarningfAux(WarningChannel, "%s: %s", path, problem);
    }
    return true;
}
}
