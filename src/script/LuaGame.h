#pragma once

#include "script/ScriptLibrary.h"

/// The library "game": what missions and scripts of the interface do with the screen around a match.
///
///   Game_EnableInput(on)                            calls count: off twice needs on twice
///   Game_ShowSystemMessage(text), Game_HideSystemMessage(text)
///   Game_ScreenFade(red, green, blue, alpha, seconds)  each from 0 to 1; an event waits for the end
///   Game_SetTutorialMode(), Game_ShowPauseMenu()
///   Game_GetRenderFrameCount(), Game_CurrentSystemTime()   seconds
///   Game_LockRandom(), Game_UnLockRandom()          the simulation's random numbers
///   Game_ShowNextSandmap(on)                        the campaign map moves on before the next mission
///   Game_IsRTM(), Game_QuitApp()
///   Game_UploadPlayerConfigToLobby(), Game_DownloadPlayerConfigFromLobby(), Game_IsDataTransferActive()
class LuaGame final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
