#pragma once

#include <string>

/// Whom a reply goes to, in the menus and in a match. Who shows a whisper sets it.
inline std::u16string& LastWhisperPartner()
{
    static std::u16string name;
    return name;
}
