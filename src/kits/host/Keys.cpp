// Names of keys and combinations of keys.

#include "kits/host/Crt.h"
#include "kits/host/Input.h"

#include <algorithm>
#include <string_view>

namespace Plat::Input
{

namespace
{
struct KeyName
{
    InputKey key;
    std::string_view name;
};

constexpr InputKey Key(int code)
{
    return static_cast<InputKey>(code);
}

/// The first name of a key is the one that is written.
constexpr KeyName kNames[] = {
    {Key_Backspace, "Backspace"},
    {Key_Tab, "Tab"},
    {Key_Enter, "Enter"},
    {Key_Enter, "Return"},
    {Key_Escape, "Escape"},
    {Key_Escape, "Esc"},
    {Key(' '), "Space"},
    {Key_Up, "Up"},
    {Key_Down, "Down"},
    {Key_Left, "Left"},
    {Key_Right, "Right"},
    {Key_Control, "Control"},
    {Key_Control, "Ctrl"},
    {Key_Shift, "Shift"},
    {Key_Alt, "Alt"},
    {Key_CapsLock, "CapsLock"},
    {Key_System, "System"},
    {Key_Menu, "Menu"},
    {Key_Insert, "Insert"},
    {Key_Delete, "Delete"},
    {Key_Home, "Home"},
    {Key_End, "End"},
    {Key_PageUp, "PageUp"},
    {Key_PageDown, "PageDown"},
    {Key_F1, "F1"},
    {Key(145), "F2"},
    {Key(146), "F3"},
    {Key_F4, "F4"},
    {Key(148), "F5"},
    {Key(149), "F6"},
    {Key(150), "F7"},
    {Key(151), "F8"},
    {Key(152), "F9"},
    {Key_F10, "F10"},
    {Key(154), "F11"},
    {Key_F12, "F12"},
    {Key_PrintScreen, "PrintScreen"},
    {Key_Pause, "Pause"},
    {Key_ScrollLock, "ScrollLock"},
    {Key_NumLock, "NumLock"},
    {Key_Pad0, "Pad0"},
    {Key(161), "Pad1"},
    {Key(162), "Pad2"},
    {Key(163), "Pad3"},
    {Key(164), "Pad4"},
    {Key(165), "Pad5"},
    {Key(166), "Pad6"},
    {Key(167), "Pad7"},
    {Key(168), "Pad8"},
    {Key(169), "Pad9"},
    {Key_PadPoint, "PadPoint"},
    {Key_PadPlus, "PadPlus"},
    {Key_PadMinus, "PadMinus"},
    {Key_PadStar, "PadStar"},
    {Key_MouseLeft, "MouseLeft"},
    {Key_MouseRight, "MouseRight"},
    {Key_MouseMiddle, "MouseMiddle"},
    {Key_Mouse4, "Mouse4"},
    {Key_Mouse5, "Mouse5"},
    {Key_WheelUp, "WheelUp"},
    {Key_WheelDown, "WheelDown"},
    {Key_WheelLeft, "WheelLeft"},
    {Key_WheelRight, "WheelRight"},
};

/// Caps of a US keyboard that carry no letter.
constexpr std::string_view kSigns = "0123456789`-=[]\\;',./";

InputKey FindKey(std::string_view name)
{
    if (name.size() == 1)
    {
        const char c = name[0] == '~' ? '`' : name[0];
        if (kSigns.find(c) != kSigns.npos)
        {
            return Key(c);
        }
        const char small = Crt::ToLower(c);
        return small >= 'a' && small <= 'z' ? Key(small - 'a' + 'A') : Key_None;
    }
    for (const KeyName& entry : kNames)
    {
        if (Crt::StrICmp(entry.name, name) == 0)
        {
            return entry.key;
        }
    }
    return Key_None;
}

std::string GetKeyName(InputKey key)
{
    for (const KeyName& entry : kNames)
    {
        if (entry.key == key)
        {
            return std::string(entry.name);
        }
    }
    return key > ' ' && key < 127 ? std::string(1, char(key)) : std::string();
}
}

ComboKey GetComboKeyFromName(const char* name)
{
    ComboKey combo;
    std::string_view rest = name ? name : "";
    for (bool more = true; more;)
    {
        const size_t plus = rest.find('+');
        more = plus != rest.npos;
        std::string_view part = rest.substr(0, plus);
        rest.remove_prefix(more ? plus + 1 : rest.size());
        part.remove_prefix(std::min(part.find_first_not_of(' '), part.size()));
        part = part.substr(0, part.find_last_not_of(' ') + 1);

        const InputKey key = FindKey(part);
        const bool known = std::find(combo.keys, combo.keys + combo.count, key) != combo.keys + combo.count;
        if (key == Key_None || known || combo.count == 3)
        {
            return {};
        }
        combo.keys[combo.count++] = key;
    }
    return combo;
}

std::string GetComboKeyName(const ComboKey& combo)
{
    std::string name;
    for (int i = 0; i < std::clamp(combo.count, 0, 3); ++i)
    {
        name += (i ? "+" : "") + GetKeyName(combo.keys[i]);
    }
    return name;
}

}
