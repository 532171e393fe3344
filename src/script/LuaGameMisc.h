#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "script/ScriptLibrary.h"

/// The library "game_misc": further services for missions.
///
///   Misc_DetectMouseInput(), Misc_DetectKeyboardInput()    within the last second
///   Misc_AIControlLocalPlayer()                            a computer player takes over
///   Misc_AbortToFE()                                       back to the menus
///   Misc_EnablePerformanceTest(on)                         measures second by second
///   Game_GetSPDifficulty()                                 GD_EASY, GD_NORMAL, GD_HARD, GD_EXPERT
///   PlayerProfile_GetVar(key), PlayerProfile_SetVar(key, value)   texts that outlast the match
///
/// The visuals:
///   Misc_ScreenFadeStart(image, from, to, seconds)         over the whole screen, from 0 unseen to 1
///                                                          gives a card; 0: there is no such image
///   Misc_ScreenFadeChange(card, from, to, seconds), Misc_ScreenFadeRemove(card)
///   Game_LoadAtmosphere(file, seconds), Game_TriggerLightning(), RainSplashes_ReLoadConfig()
///   Misc_EnableNightFlares(unused, minimum, maximum)       seconds between two flashes
///   Misc_DisableNightFlares(), Misc_SetAmbientFXVisibility(on)
///   Misc_IsPosOnScreen(place)
///   FOW_Toggle(), FOW_EnableTint(on), FOW_IsTintEnabled()  only campaigns change the fog of war
///   FOW_SetVisibleIntensity(n), Visited, Unknown, Outside  0 clear to 255 black; the same with Get
///
/// For developers:
///   Misc_ReloadUITextures()                                and pointers
///   Misc_SpawnEffect(name, x, y, z)
///   Misc_GetCameraPos(), Misc_SuperScreenshot(), Misc_SetSuperScreenshotSize(tiles)
///   Misc_GetDesignerSplatsVisibility(), Misc_SetDesignerSplatsVisibility(on)
class LuaGameMisc final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    void BindView(LuaConfig& state);
    void BindCards(LuaConfig& state);
    void BindFogOfWar(LuaConfig& state);
    void BindDeveloperView(LuaConfig& state);
    const char* GetProfileVariable(const char* key);
    uint32_t FindCard(unsigned long card) const;

    std::string mVariable;              // the last answer
    std::vector<uint32_t> mSharedCards; // as the script of a shared match counts them, from 1
};
