#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kits/script/LuaConfig.h"

/// A table of the current player profile, entered for as long as this lives. Tables lie inside each other as
/// these objects do.
///
///     if (const ProfileTable table("SinglePlayer"); table)
///         LCGetInt(*table, "sp_difficulty", difficulty);
class ProfileTable
{
public:
    /// Makes a missing table.
    explicit ProfileTable(std::string_view name);
    ~ProfileTable();
    ProfileTable(const ProfileTable&) = delete;
    ProfileTable& operator=(const ProfileTable&) = delete;

    /// False without a profile, and when the name holds something else.
    explicit operator bool() const { return mConfig != nullptr; }
    LuaConfig& operator*() const { return *mConfig; }
    LuaConfig* operator->() const { return mConfig; }

    /// Empty when there is none.
    std::string GetString(std::string_view key) const;

private:
    LuaConfig* mConfig = nullptr;
};

/// The settings of the current profile; null without one.
LuaConfig* GetProfileConfig();
void SaveCurrentProfile();

/// A missing value is written with its default. An empty name is the current table.
bool LuaConfigGetBoolInTable(LuaConfig& config, std::string_view table, std::string_view key, bool byDefault);
void LuaConfigSetBoolInTable(LuaConfig& config, std::string_view table, std::string_view key, bool value);

/// Under the keys 1 to n of the table.
void LuaConfigWriteStringList(std::string_view table, LuaConfig& config,
                              const std::vector<std::string>& texts);
