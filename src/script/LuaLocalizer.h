#pragma once

#include "kits/phrase/Localizer.h"
#include "script/ScriptLibrary.h"

/// The library "localizer": texts in the player's language. What can't be formatted is warned of, and comes
/// out as far as it went.
///
///   Loc_FormatText1(id, a) to Loc_FormatText4(id, a, b, c, d)
///   Loc_FormatTime(seconds, withHours, isPadded)   1:02:05 or 02:05
///   Loc_ConvertNumber(n), Loc_Empty()
///   LOC(text)                                      marks text that has no translation yet
///   Loc_ToAnsi(id), Loc_ToAnsi2(text)              as a string of Lua
///
/// Players of one match may have different languages. The scripts that they share get late texts, which are
/// the same for all of them until one is shown.
class LuaLocalizer final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    /// In words, unless the caller is shared.
    static LocString Read(const LocString& late, const char* complaint);
};
