#pragma once

#include <string>

#include "kits/phrase/Localizer.h"
#include "script/ScriptLibrary.h"

/// The library "localizer": texts in the player's language. What can't be formatted is warned of, and comes
/// out as far as it went.
class LuaLocalizer final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    const char* ToUtf8(const LocString& text);

    std::string mText; // the last answer
};
