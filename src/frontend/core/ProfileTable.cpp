#include "frontend/core/ProfileTable.h"

#include "app/config/PlayerProfileMan.h"

namespace
{
template<class Function> void InTable(LuaConfig& config, std::string_view table, Function function)
{
    if (table.empty())
    {
        function();
    }
    else if (config.PushTable(table))
    {
        function();
        config.PopTable();
    }
}
}

ProfileTable::ProfileTable(std::string_view name)
{
    if (LuaConfig* config = GetProfileConfig(); config && config->PushTable(name))
    {
        mConfig = config;
    }
}

ProfileTable::~ProfileTable()
{
    if (mConfig)
    {
        mConfig->PopTable();
    }
}

std::string ProfileTable::GetString(std::string_view key) const
{
    std::string text;
    if (mConfig)
    {
        mConfig->GetString(key, text);
    }
    return text;
}

LuaConfig* GetProfileConfig()
{
    const PlayerProfileMan* profiles = PlayerProfileMan::Get();
    return profiles && profiles->GetCurrent() ? &profiles->GetCurrent()->config : nullptr;
}

void SaveCurrentProfile()
{
    if (GetProfileConfig())
    {
        PlayerProfileMan::Get()->SaveProfile();
    }
}

bool LuaConfigGetBoolInTable(LuaConfig& config, std::string_view table, std::string_view key, bool byDefault)
{
    bool value = byDefault;
    InTable(config, table, [&] {
        if (!LCGetBool(config, key, value))
        {
            config.SetBoolean(key, byDefault);
        }
    });
    return value;
}

void LuaConfigSetBoolInTable(LuaConfig& config, std::string_view table, std::string_view key, bool value)
{
    InTable(config, table, [&] { config.SetBoolean(key, value); });
}

void LuaConfigWriteStringList(std::string_view table, LuaConfig& config,
                              const std::vector<std::string>& texts)
{
    InTable(config, table, [&] {
        for (size_t i = 0; i < texts.size(); ++i)
        {
            config.SetString(std::to_string(i + 1), texts[i]);
        }
    });
}
