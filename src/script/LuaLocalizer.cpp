#include "script/LuaLocalizer.h"

#include "kits/fault/Fault.h"
#include "kits/world/vesk/LuaTraits.h"

namespace
{
constexpr std::uint32_t TextWarnings = dbChannel("VESK");
constexpr int HoursText = 1254, MinutesText = 1272; // how the language writes times

template<class... Arguments> LocString FormatText(int id, const Arguments&... arguments)
{
    LocString text;
    if (!Localizer::FormatText(text, id, arguments...))
    {
        dbWarningfAux(TextWarnings, "Error formatting text");
    }
    return text;
}

/// Without hours only what is left of the last one shows. isPadded: the first number has two digits, too.
LocString FormatTime(int seconds, bool withHours, bool isPadded)
{
    const char* const first = isPadded ? "%02d" : "%d";
    char16_t hour[8], minute[8], second[8];
    LocString text;
    bool isGood =
        Localizer::ConvertNumber2Localized(second, std::size(second), std::int64_t(seconds % 60), "%02d") &&
        Localizer::ConvertNumber2Localized(minute, std::size(minute), std::int64_t(seconds / 60 % 60),
                                           withHours ? "%02d" : first);
    if (withHours)
    {
        isGood =
            Localizer::ConvertNumber2Localized(hour, std::size(hour), std::int64_t(seconds / 3600), first) &&
            isGood;
        isGood = Localizer::FormatText(text, HoursText, hour, minute, second) && isGood;
    }
    else
    {
        isGood = Localizer::FormatText(text, MinutesText, minute, second) && isGood;
    }
    if (!isGood)
    {
        dbWarningfAux(TextWarnings, "Error formatting time");
    }
    return text;
}

LocString ConvertNumber(int number)
{
    char16_t text[24];
    if (!Localizer::ConvertNumber2Localized(text, std::size(text), std::int64_t(number)))
    {
        dbWarningfAux(TextWarnings, "Error converting number");
        return {};
    }
    return text;
}

/// Marks text that has no translation yet.
LocString MarkText(const char* text)
{
    LocString marked;
    Localizer::FormatText(marked, u"LOC: %1TEXT%", Localizer::String2LocString(text));
    return marked;
}
}

bool LuaLocalizer::RegisterFunctions(LuaConfig& state)
{
    using Text = LocString;
    Bind(state, "Loc_FormatText1", [](int id, Text a) { return FormatText(id, a); });
    Bind(state, "Loc_FormatText2", [](int id, Text a, Text b) { return FormatText(id, a, b); });
    Bind(state, "Loc_FormatText3", [](int id, Text a, Text b, Text c) { return FormatText(id, a, b, c); });
    Bind(state, "Loc_FormatText4",
         [](int id, Text a, Text b, Text c, Text d) { return FormatText(id, a, b, c, d); });
    Bind(state, "Loc_FormatTime", FormatTime);
    Bind(state, "Loc_ConvertNumber", ConvertNumber);
    Bind(state, "Loc_Empty", [] { return LocString::EmptyString; });
    Bind(state, "LOC", MarkText);
    Bind(state, "Loc_ToAnsi", [this](int id) { return ToUtf8(Localizer::GetString(id)); });
    Bind(state, "Loc_ToAnsi2", [this](Text text) { return ToUtf8(text); });
    return true;
}

const char* LuaLocalizer::ToUtf8(const LocString& text)
{
    mText = Localizer::LocString2String(text);
    return mText.c_str();
}
