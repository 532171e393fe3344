#include "kits/core/SystemConfig.h"

#include "kits/fault/Assert.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>

namespace
{
struct StartValue
{
    const char* name;
    uint32_t value;
};

constexpr StartValue StartValues[] = {
    {"MasterVolume", 255}, {"MusicVolume", 255}, {"SpeechVolume", 255},  {"SfxVolume", 255},
    {"ScreenGamma", 3},    {"MouseScroll", 127}, {"SquadEventCues", 1},  {"ShowPaths", 1},
    {"ShowSubtitles", 1},  {"SquadControl", 0},  {"StickySelection", 0}, {"PlayerColour", 0},
};

/// KB by position in the list of the options screen.
struct MemoryEstimate
{
    const char* name;
    uint32_t kilobytes[4];
};

constexpr MemoryEstimate MemoryEstimates[] = {
    {"TextureDetail", {260000, 150000, 90000, 60000}},
    {"ModelQuality", {90000, 45000, 0, 0}},
    {"Shadows", {40000, 20000, 8000, 0}},
    {"ShaderQuality", {30000, 20000, 8000, 0}},
    {"TerrainDetail", {60000, 40000, 25000, 12000}},
    {"EffectsFidelity", {40000, 25000, 12000, 5000}},
    {"ObjectScarring", {20000, 0, 0, 0}},
    {"ribbons", {15000, 0, 0, 0}},
    {"Physics", {20000, 12000, 6000, 0}},
    {"Reflections", {16000, 4000, 0, 0}},
    {"RainDetail", {4000, 2000, 0, 0}},
};
constexpr uint32_t ModelDetailStep = 60; // KB for each position of a long slider

struct Setting
{
    std::string name; // as first written
    uint32_t value = SystemConfig::NoValue;
};

struct Change
{
    const Setting* setting;
    uint32_t oldValue;
    uint32_t newValue;
};

struct Registration
{
    int handle;
    SystemConfig::Callback* callback; // null once unregistered
    std::vector<std::pair<Dictionary::Key, const Setting*>> keys;
};

class Store
{
public:
    Store()
    {
        for (const StartValue& start : StartValues)
        {
            Find(start.name).value = start.value;
        }
    }

    Setting& Find(std::string_view name)
    {
        std::string key(name);
        Crt::StrLower(key);
        const auto [found, added] = mSettings.try_emplace(key);
        if (added)
        {
            found->second.name = name;
        }
        return found->second;
    }

    Setting& Find(Dictionary::Key key)
    {
        Setting*& setting = mByKey[key];
        if (!setting)
        {
            setting = &Find(Dictionary::Instance().GetString(key));
        }
        return *setting;
    }

    std::vector<Change> Set(const std::vector<std::pair<Setting*, uint32_t>>& values)
    {
        std::vector<Change> changes;
        for (const auto& [setting, value] : values)
        {
            if (setting->value != value)
            {
                changes.push_back({setting, setting->value, value});
                setting->value = value;
            }
        }
        return changes;
    }

    void Tell(const std::vector<Change>& changes)
    {
        ++mTelling;
        for (const Change& change : changes)
        {
            const size_t count = mCallbacks.size(); // later ones are not meant
            for (size_t i = 0; i < count; ++i)
            {
                const std::shared_ptr<Registration> registration = mCallbacks[i];
                for (const auto& [key, setting] : registration->keys)
                {
                    if (setting == change.setting && registration->callback)
                    {
                        registration->callback->OnSettingChanged(key, change.oldValue, change.newValue);
                        break;
                    }
                }
            }
        }
        if (--mTelling == 0)
        {
            std::erase_if(mCallbacks, [](const auto& registration) { return !registration->callback; });
        }
    }

    int Register(SystemConfig::Callback* callback, const std::vector<Dictionary::Key>& keys)
    {
        auto registration = std::make_shared<Registration>(Registration{mNextHandle++, callback, {}});
        for (Dictionary::Key key : keys)
        {
            registration->keys.emplace_back(key, &Find(key));
        }
        mCallbacks.push_back(registration);
        return registration->handle;
    }

    void Unregister(int handle)
    {
        for (const std::shared_ptr<Registration>& registration : mCallbacks)
        {
            if (registration->handle == handle)
            {
                registration->callback = nullptr;
            }
        }
        Tell({});
    }

    std::map<std::string, Setting>& GetSettings() { return mSettings; }

private:
    std::map<std::string, Setting> mSettings; // by lower-case name
    std::unordered_map<Dictionary::Key, Setting*> mByKey;
    std::vector<std::shared_ptr<Registration>> mCallbacks;
    int mNextHandle = 1;
    int mTelling = 0; // calls of Tell in progress
};

/// A callback may end in Shutdown: Tell's caller holds the store.
std::shared_ptr<Store>& TheStore()
{
    static std::shared_ptr<Store>& store = *new std::shared_ptr<Store>;
    return store;
}

uint32_t GetStartValue(std::string_view name)
{
    for (const StartValue& start : StartValues)
    {
        if (Crt::StrICmp(start.name, name) == 0)
        {
            return start.value;
        }
    }
    return SystemConfig::NoValue;
}
}

void SystemConfig::Initialize()
{
    AssertMainThread();
    if (!TheStore())
    {
        TheStore() = std::make_shared<Store>();
    }
}

bool SystemConfig::IsInitialized()
{
    return TheStore() != nullptr;
}

SystemConfig* SystemConfig::Instance()
{
    static SystemConfig instance;
    return IsInitialized() ? &instance : nullptr;
}

void SystemConfig::Shutdown()
{
    TheStore().reset();
}

bool SystemConfig::Load(std::string_view path, bool clearFirst)
{
    AssertMainThread();
    const std::shared_ptr<Store> store = TheStore();
    LuaConfig file;
    if (!store || !LuaConfigSave::LoadLua(file, path))
    {
        return false;
    }
    std::map<Setting*, uint32_t> loaded;
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        double value;
        if (entry.GetNumber(value) && value >= 0 && value < NoValue)
        {
            loaded[&store->Find(entry.GetName())] = uint32_t(value);
        }
    }
    std::vector<std::pair<Setting*, uint32_t>> values;
    for (auto& [key, setting] : store->GetSettings()) // by name, so that callbacks come in a known order
    {
        const auto found = loaded.find(&setting);
        if (found != loaded.end())
        {
            values.emplace_back(&setting, found->second);
        }
        else if (clearFirst)
        {
            values.emplace_back(&setting, GetStartValue(key));
        }
    }
    store->Tell(store->Set(values));
    return true;
}

bool SystemConfig::Save(std::string_view path)
{
    AssertMainThread();
    const std::shared_ptr<Store> store = TheStore();
    if (!store)
    {
        return false;
    }
    LuaConfig file;
    for (const auto& [key, setting] : store->GetSettings())
    {
        if (setting.value != NoValue)
        {
            file.SetNumber(setting.name, setting.value);
        }
    }
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (!stream)
    {
        return false;
    }
    const bool written = LuaConfigSave::SaveLua(*stream, file);
    return stream->Close() && written;
}

uint32_t SystemConfig::GetSetting(Dictionary::Key key)
{
    return TheStore() ? TheStore()->Find(key).value : NoValue;
}

uint32_t SystemConfig::GetSetting(std::string_view name)
{
    return TheStore() ? TheStore()->Find(name).value : NoValue;
}

void SystemConfig::SetSetting(Dictionary::Key key, uint32_t value)
{
    AssertMainThread();
    SetSetting({{key, value}});
}

void SystemConfig::SetSetting(const std::vector<std::pair<Dictionary::Key, uint32_t>>& values)
{
    const std::shared_ptr<Store> store = TheStore();
    if (!store)
    {
        return;
    }
    std::vector<std::pair<Setting*, uint32_t>> found;
    for (const auto& [key, value] : values)
    {
        found.emplace_back(&store->Find(key), value);
    }
    store->Tell(store->Set(found));
}

int SystemConfig::RegisterCallback(Callback* callback, const std::vector<Dictionary::Key>& keys)
{
    return TheStore() && callback ? TheStore()->Register(callback, keys) : -1;
}

void SystemConfig::UnregisterCallback(int handle)
{
    if (TheStore())
    {
        TheStore()->Unregister(handle);
    }
}

uint32_t SystemConfig::GetEstimatedMemoryUsage(Dictionary::Key key, int position)
{
    const char* name = Dictionary::Instance().GetString(key);
    if (position < 0)
    {
        return 0;
    }
    if (Crt::StrICmp(name, "ModelDetail") == 0)
    {
        return uint32_t(position) * ModelDetailStep;
    }
    for (const MemoryEstimate& estimate : MemoryEstimates)
    {
        if (Crt::StrICmp(name, estimate.name) == 0)
        {
            return position < 4 ? estimate.kilobytes[position] : 0;
        }
    }
    return 0;
}

uint32_t SystemConfig::GetEstimatedD3D10MemoryUsage()
{
    return 80000;
}

uint32_t SystemConfig::GetEstimatedBaseMemoryUsage()
{
    return 350000;
}

uint32_t SystemConfig::GetAllowableOverflow()
{
    return 262144;
}
