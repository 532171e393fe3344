#pragma once

#include "script/ScriptLibrary.h"

/// The library "luacameralib": the player's camera. Distances are in world units, angles in radians unless
/// something else is said. Where no match is drawn nothing happens, and the answer is 0.
///
///   Camera_SetTuningValue(TV_DistMax, 80), Camera_GetTuningValue(TV_DistMax)
///                                                 by the names of data:camera.lua
///   Camera_Reload()                               reads that file again
///   Camera_FocusOnTargetPos(place)                looks there at once
///   Camera_SetZoomDist(distance), Camera_SetOrbit(angle), Camera_SetDeclination(angle)
///   Camera_GetZoomDist(), Camera_GetOrbit(), Camera_GetDeclination(), Camera_GetTargetPos()
///   Camera_ResetToDefault(), Camera_IsDefault()
///   Camera_ValidatePos(on)                        keeps to the map and above the ground
///   Camera_ClampToMarker(marker), Camera_Unclamp()      stays within the marker's area
///   Camera_AutoRotate(centre, distance, degrees a second, degrees in all), Camera_StopAutoRotating()
///   Camera_LockOnEntity(entity, degrees, distance), Camera_ReleaseEntityLock()
///                                                 seen from that side, 0 from behind; -1: as the player
///                                                 likes
///   Camera_SetSlideTargetRate(rate)               how fast the view follows
///   Camera_Dump()
class LuaCameraLib final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    void BindTuning(LuaConfig& state);
    void BindView(LuaConfig& state);
    void BindGuidance(LuaConfig& state);
};
