#pragma once

#include <string>

#include "kits/script/LuaConfig.h"
#include "kits/script/LuaUnread.h"

/// A Lua file of the game's data. What is wrong with it goes to the log, so that its author finds it there.
///
///     DataFile file("data:terrain.lua");
///     if (file.IsLoaded())
///     {
///         ... // read as from any LuaConfig
///         file.TellUnread();
///     }
class DataFile : public LuaConfig
{
public:
    explicit DataFile(const std::string& path);

    /// False: it is missing, without a word, or has an error.
    bool IsLoaded() const { return mIsLoaded; }

    /// When everything has been read and all tables are left: warns of names that nobody has asked for, and
    /// of values of a wrong type.
    void TellUnread();

private:
    LuaUnread mUnread;
    bool mIsLoaded;
};
