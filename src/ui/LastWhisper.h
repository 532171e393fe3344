#pragma once

#include <string>

/// The player who gets a reply, in the menus and in a match. Whatever shows a whisper sets it.
inline std::u16string& LastWhisperPartner()
{
    static std::u16string name;
    return name;
}
