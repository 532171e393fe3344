#pragma once

#include "script/ScriptLibrary.h"

/// The application for the console, the menus' scripts and those of the option "exec".
///
///   loadsavegame_mp(name), loadsavegame_sp(name)   of the skirmishes, of the open campaign
///   restart()                                      the match, or the menus; reads the texts again
///   quit()
///   app_currenttime()                              seconds
///   app_isgamealive()                              a match is played and not decided yet
///   cursor_show(), cursor_hide()
///   statgraph_save(on)                             the statistics graph's channels go to a file
///   crash(code)                                    a fatal error, to try crash reports
///   app_warningscount(), app_warningsat(index)     design warnings, from 0
///   app_artwarningscount(), app_physicswarningscount()
///   app_reloadlocale(), app_toggleLocStrings()     texts: read again; with or without their numbers
///   cmdline_exist(option), cmdline_string(option)  without dash
///   getbuildnumber(), getbuildtype()
///   app_togglePerfRecorderDebug()                  how smoothly the match runs, on the screen
///   app_resetrenderframecount(), app_getrenderframecount()
///   network_show(), network_sessionname(), network_ishost()
///   sound_setMasterMix(dry, wet)
///
/// For developers:
///   app_fixedframerate(fps)                        a frame of the program lasts 1/fps; 0: what it takes
///   app_screenshotext(extension)
///   render(), norenderwithupdate_toggle()          draws nothing, or no screens
class LuaLibraryApp final : public ScriptLibrary
{
public:
    static constexpr const char* Name = "app";

    /// Makes it known by its name, for the whole run of the process.
    static void Register();

    bool RegisterFunctions(LuaConfig& state) override;
    bool UnregisterFunctions(LuaConfig& state) override;
};
