#include "script/LuaLocalizer.h"

#include "kits/fault/Fault.h"
#include "kits/phrase/LateText.h"
#include "kits/world/vesk/LuaTraits.h"

namespace
{
using Text = VeskLateText;

constexpr int HoursText = 1254, MinutesText = 1272; // how the language writes times

template<class... Texts> LocString FormatText(int id, Texts... arguments)
{
    return LateText::Make(id, {arguments.text...});
}

/// The same in every language.
std::u16string ConvertNumber(int number, const char* pattern = "%d")
{
    char16_t text[24];
    Localizer::ConvertNumber2Localized(text, std::size(text), int64_t(number), pattern);
    return text;
}

/// Without hours only what is left of the last one shows. isPadded: the first number has two digits, too.
LocString FormatTime(int seconds, bool withHours, bool isPadded)
{
    const char* const first = isPadded ? "%02d" : "%d";
    const std::u16string second = ConvertNumber(seconds % 60, "%02d"),
                         minute = ConvertNumber(seconds / 60 % 60, withHours ? "%02d" : first);
    return withHours ? LateText::Make(HoursText, {ConvertNumber(seconds / 3600, first), minute, second})
                     : LateText::Make(MinutesText, {minute, second});
}

/// Marks text that has no translation yet.
LocString MarkText(const char* text)
{
    return u"LOC: " + Localizer::String2LocString(text);
}
}

bool LuaLocalizer::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&]<class... A>(const char* name, LocString (*function)(A...),
                                      const char* complaint = "Error formatting text") {
        BindShared(state, name, [=](A... arguments) { return Read(function(arguments...), complaint); });
    };
    bind("Loc_FormatText1", FormatText<Text>);
    bind("Loc_FormatText2", FormatText<Text, Text>);
    bind("Loc_FormatText3", FormatText<Text, Text, Text>);
    bind("Loc_FormatText4", FormatText<Text, Text, Text, Text>);
    bind("Loc_FormatTime", FormatTime, "Error formatting time");
    BindShared(state, "Loc_ConvertNumber", [](int number) { return LocString(ConvertNumber(number)); });
    BindShared(state, "Loc_Empty", [] { return LocString::EmptyString; });
    BindShared(state, "LOC", MarkText);
    bind(
        "Loc_ToAnsi", +[](int id) { return LateText::Make(id); });
    bind(
        "Loc_ToAnsi2", +[](Text text) { return text.text; });
    return true;
}

LocString LuaLocalizer::Read(const LocString& late, const char* complaint)
{
    LocString text;
    if (!LateText::Read(late, text))
    {
        dbWarningfAux(dbChannel("VESK"), "%s", complaint);
    }
    return IsCallerShared() ? late : text;
}
