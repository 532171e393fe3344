#pragma once

#include <string>

#include "kits/core/ConfigFile.h"

/// The program's ini files.
///
///   OstraHVN.ini  beside the program: keys of the console, sound mix; never written
///   Locale.ini    beside the program: [locale] lang, the language
///   Local.ini     in the user's folder: what the program remembers between two starts
///   userDir.ini   in the user's folder: "userdir" moves that folder
class AppConfigFiles
{
public:
    static constexpr size_t MaxLanguage = 63;

    /// Reads them all and moves the user's folder. False, with nothing left behind, when the first two can't
    /// be used.
    static bool Load();

    /// Writes Local.ini.
    static void Unload();

    /// Null before Load and after Unload.
    static AppConfigFiles* Get();

    ConfigFile application;
    ConfigFile user;
    std::string language;

    /// What the player has chosen is never written, here and in the settings: they are another program's.
    bool isReadOnly = false;
};
