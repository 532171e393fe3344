#include "script/LuaCameraLib.h"

#include <cmath>

#include "gamevis/MatchCamera.h"
#include "kits/calc/Vector.h"
#include "kits/world/vesk/Groups.h"
#include "kits/world/vesk/LuaTraits.h"
#include "match/GameObj.h"

namespace
{
constexpr float Radians = Math::TwoPi / 360;

/// Null without a renderer.
CameraMan* FindCamera(GameObj& match)
{
    GameCameraInterface* camera = match.GetView().gameCamera;
    return camera ? camera->GetCameraMan() : nullptr;
}

/// Checked before the camera is looked up: a script must fail on all machines or on none.
void CheckTuningValue(const char* function, int index)
{
    if (index < 0 || index >= CameraOperator::ValueCount)
    {
        LuaBinding::RaiseError("%s: there is no value %d", function, index);
    }
}

bool IsDefault(const CameraMan& camera)
{
    constexpr float distance = 1, angle = 0.1f; // tolerances
    const float* values = camera.values;
    return std::fabs(camera.distance - values[CameraOperator::DefaultHeight]) <= distance &&
           std::fabs(values[CameraOperator::DefaultDeclination] * Radians - camera.declination) <= angle &&
           AngleDistance(values[CameraOperator::DefaultAngle] * Radians, camera.orbit) <= angle;
}

void Dump(CameraMan& camera)
{
    const auto print = [](const char* format, const auto&... arguments) {
        luax_print(LuaBinding::GetContext(), format, arguments...);
    };
    const auto printPlace = [&](const char* name, float x, float y, float z) {
        print("%s = (%g, %g, %g)", name, x, y, z);
    };
    print("mode=%d", camera.mode);
    print("autozoom=%d", int(camera.autozoom));
    print("zoom=%d", int(camera.zoom));
    print("canrotate=%d", int(camera.canRotate));
    print("candeclinate=%d", int(camera.canDeclinate));
    print("fov=%f", camera.values[CameraOperator::FieldOfView]);
    print("Camera FOV (radians)=%f", camera.fov);
    print("Aspect ratio=%f", camera.aspectBase);
    print("Viewport aspect ratio=%f", camera.aspect);
    print("Declination=%f", camera.declination);
    print("Orbit=%f", camera.orbit);
    print("Distance=%f", camera.distance);
    printPlace("TargetPos", camera.target.x, camera.target.y, camera.target.z);
    printPlace("EyePos", camera.transform.row[3].x, camera.transform.row[3].y, camera.transform.row[3].z);
    print("Near = %g", camera.nearDistance);
    print("Far = %g", camera.farDistance);
}

void ClampToMarker(CameraMan& camera, const MarkerObj* marker)
{
    if (!marker)
    {
        return;
    }
    if (marker->GetProximityType() == MarkerObj::Circle)
    {
        camera.FocusOnEntity({marker->GetPosition(), marker->GetProximityRadius()});
    }
    else if (marker->GetProximityType() == MarkerObj::Rectangle)
    {
        camera.FocusOnPosition(marker->GetProximityRectOBB());
    }
}

void SetSlideRate(CameraMan& camera, float rate)
{
    constexpr float withoutUsualRate = 0.1f;
    const float usual = camera.values[CameraOperator::SlideTargetRate];
    camera.slideOverride = {true, usual != 0 ? ViewRange::Hold(rate / usual) : withoutUsualRate};
}
}

bool LuaCameraLib::RegisterFunctions(LuaConfig& state)
{
    for (int i = 0; i < CameraOperator::ValueCount; ++i)
    {
        state.SetNumber(std::string("TV_") + CameraOperator::Settings[i].name, i);
    }
    BindTuning(state);
    BindView(state);
    BindGuidance(state);
    return true;
}

void LuaCameraLib::BindTuning(LuaConfig& state)
{
    Bind(state, "Camera_SetTuningValue", [](GameObj& match, int index, float value) {
        CheckTuningValue("Camera_SetTuningValue", index);
        if (CameraMan* camera = FindCamera(match))
        {
            camera->values[index] = value;
        }
    });
    BindLocal(state, "Camera_GetTuningValue", 0.0f, [](GameObj& match, int index) {
        CheckTuningValue("Camera_GetTuningValue", index);
        const CameraMan* camera = FindCamera(match);
        return camera ? camera->values[index] : 0.0f;
    });
    Bind(state, "Camera_Dump", IfThere(FindCamera, Dump));
    Bind(state, "Camera_Reload", [](GameObj&) {
        if (MatchCamera* camera = MatchCamera::Get())
        {
            camera->LoadSettings();
        }
    });
}

void LuaCameraLib::BindView(LuaConfig& state)
{
    const auto bindQuestion = [&](const char* name, auto Camera_OrbitTarget::*member) {
        using Answer = std::remove_reference_t<decltype(std::declval<Camera_OrbitTarget&>().*member)>;
        BindLocal(state, name, Answer(),
                  IfThere(FindCamera, [=](CameraMan& camera) -> Answer { return camera.*member; }));
    };
    const auto bindChange = [&](const char* name, void (CameraMan::*set)(float)) {
        Bind(state, name, IfThere(FindCamera, [=](CameraMan& camera, float value) { (camera.*set)(value); }));
    };
    Bind(state, "Camera_FocusOnTargetPos", IfThere(FindCamera, [](CameraMan& camera, Math::Vector3f place) {
             camera.GetFocus(place);
             camera.SnapToTarget();
         }));
    bindQuestion("Camera_GetTargetPos", &CameraMan::target);
    bindQuestion("Camera_GetZoomDist", &CameraMan::distance);
    bindChange("Camera_SetZoomDist", &CameraMan::SetDistance);
    Bind(state, "Camera_ResetToDefault",
         IfThere(FindCamera, [](CameraMan& camera) { camera.ResetToDefault(); }));
    bindQuestion("Camera_GetOrbit", &CameraMan::orbit);
    bindChange("Camera_SetOrbit", &CameraMan::SetOrbit);
    bindQuestion("Camera_GetDeclination", &CameraMan::declination);
    bindChange("Camera_SetDeclination", &CameraMan::SetDeclination);
    BindLocal(state, "Camera_IsDefault", true, [] {
        const CameraMan* camera = GameObj::Get() ? FindCamera(*GameObj::Get()) : nullptr;
        return !camera || IsDefault(*camera);
    });
}

void LuaCameraLib::BindGuidance(LuaConfig& state)
{
    Bind(state, "Camera_ValidatePos",
         IfThere(FindCamera, [](CameraMan& camera, bool on) { camera.validatePosition = on; }));
    Bind(state, "Camera_ClampToMarker", IfThere(FindCamera, ClampToMarker));
    Bind(state, "Camera_Unclamp", IfThere(FindCamera, [](CameraMan& camera) { camera.Unclamp(); }));
    Bind(state, "Camera_SetSlideTargetRate", IfThere(FindCamera, SetSlideRate));
    Bind(state, "Camera_AutoRotate",
         IfThere(FindCamera, [](CameraMan& camera, Math::Vector3f centre, float distance, float speed,
                                float way) {
             camera.autoRotate = {true, centre, distance, speed * Radians, way * Radians, camera.orbit};
         }));
    Bind(state, "Camera_StopAutoRotating",
         IfThere(FindCamera, [](CameraMan& camera) { camera.autoRotate.on = false; }));
    Bind(state, "Camera_LockOnEntity",
         IfThere(FindCamera, [](CameraMan& camera, Entity* entity, float angle, float distance) {
             camera.LockOnEntity(entity, angle * Radians, distance);
         }));
    Bind(state, "Camera_ReleaseEntityLock",
         IfThere(FindCamera, [](CameraMan& camera) { camera.ReleaseLock(); }));
}
