#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kits/script/LuaConfig.h"

/// Tells what a data file says in vain: names that nobody asks for, values of another type than the one that
/// is asked for, and words that mean nothing, as a text without its quotes.
///
///     LuaUnread unread(config);    // what the state holds by now isn't the file's
///     LuaConfigSave::LoadLua(config, path);
///     ...                          // the file is read as always
///     for (const std::string& problem : unread.Find())
class LuaUnread
{
public:
    explicit LuaUnread(LuaConfig& config);
    ~LuaUnread();
    LuaUnread(const LuaUnread&) = delete;

    /// One line for each value in the current table and the tables in it that were entered, a few at most:
    /// "HealthBag.helth is unknown, is it 'health'?" Words without a meaning are told once.
    std::vector<std::string> Find();

    /// What LuaConfig notes down.
    struct Notes;

private:
    LuaConfig& mConfig;
    std::unique_ptr<Notes> mNotes;
};
