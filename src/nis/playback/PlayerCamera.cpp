#include "nis/playback/PlayerCamera.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "nis/playback/Player.h"
#include "scene/ShadowScene.h"

namespace NIS
{
namespace
{
constexpr float NearestPlayedPlane = 0.001f, NearestTransitionPlane = 1;

StreamKind GetCameraKind()
{
    static const StreamKind kind = GetKeyDictionary().GetKey("Camera");
    return kind;
}

/// False without a transform.
bool EvaluateCameraStream(const Stream& stream, float time, float nearestPlane, MathPrim::Camera& camera)
{
    const TransformController* transform = stream.GetTransformController();
    if (!transform)
    {
        return false;
    }
    const auto value = [&](CameraChannel channel) {
        return stream.GetInfo().GetSlot<FloatController>(channel)->Evaluate(time);
    };
    constexpr int checks = FloatCheckFinite | FloatCheckNormal;
    float nearPlane = value(CameraNear), farPlane = value(CameraFar);
    nearPlane = IsValidFloat(nearPlane, checks) ? std::max(nearPlane, nearestPlane) : nearestPlane;
    farPlane = IsValidFloat(farPlane, checks) && farPlane > nearPlane ? farPlane : nearPlane + 1;

    camera.SetFov(value(CameraFov) * (Math::TwoPi / 360));
    camera.SetClipPlanes(nearPlane, farPlane);
    camera.SetWorldTransform(Matrix4::FromMatrix43(transform->Evaluate(time)));
    return true;
}

void ApplyShadowSettings(const StreamInfo& info, float time)
{
    const auto applyRange = [&](ShadowSettings::Range& range, CameraChannel startChannel,
                                CameraChannel endChannel) {
        const auto *start = info.GetSlot<FloatController>(startChannel),
                   *end = info.GetSlot<FloatController>(endChannel);
        if (start && end)
        {
            range = {true, start->Evaluate(time), end->Evaluate(time)};
        }
    };
    const auto applyBias = [&](float& bias, CameraChannel channel) {
        if (const auto* curve = info.GetSlot<FloatController>(channel))
        {
            bias = curve->Evaluate(time);
        }
    };
    ReleaseShadowSettings();
    ShadowSettings& shadows = ShadowSettings::Get();
    applyRange(shadows.nearMap, NearShadowStart, NearShadowEnd);
    applyRange(shadows.farMap, FarShadowStart, FarShadowEnd);
    applyBias(shadows.cubeDepthBias, CubeShadowDepthBias);
    applyBias(shadows.cubeNormalBias, CubeShadowNormalBias);
}

bool GetOuterCamera(const Cinematic& cinematic, bool atEnd, MathPrim::Camera& camera)
{
    const std::span<Stream* const> cutStreams = cinematic.GetStreams(GetKeyDictionary().GetKey("CameraCut"));
    const std::span<Stream* const> cameras = cinematic.GetStreams(GetCameraKind());
    if (cutStreams.empty() || cameras.empty())
    {
        return false;
    }
    const Channel::Keys cuts = cutStreams.front()->GetInfo().GetEvents(0, EventKind::CameraCut);
    const std::string name = cuts.empty()
                                 ? cameras.front()->GetInfo().GetName()
                                 : (atEnd ? cuts.back() : cuts.front())->As<EventCameraCut>()->cameraName;
    if (name.empty())
    {
        return false;
    }
    const Stream* named = cinematic.FindStreamByName(GetCameraKind(), name);

    // What it looks at or hangs on is in its own cinematic, whichever is being played.
    const TransformSource* played = ControllerTable::GetStreams();
    ControllerTable::SetStreams(&cinematic);
    const bool isSet =
        EvaluateCameraStream(named ? *named : *cameras.front(),
                             atEnd ? cinematic.endTime : cinematic.startTime, NearestTransitionPlane, camera);
    ControllerTable::SetStreams(played);
    return isSet;
}
}

void PlayerCamera::Update(float time, bool shadows)
{
    if (!onChange)
    {
        return;
    }
    const StreamInstance* instance = FindCameraInstance(mCutCameraName, mPlayer);
    if (!instance)
    {
        ModelCameraSource* models = mPlayer.GetModelCameras();
        if (MathPrim::Camera found; models && models->FindModelCamera(time, mCutCameraName, found))
        {
            MathPrim::Camera::operator=(found);
            return onChange(*this);
        }
        std::vector<StreamInstance*> cameras;
        mPlayer.CollectInstances(GetCameraKind(), cameras);
        instance = cameras.empty() ? nullptr : cameras.front();
    }
    if (instance && EvaluateCameraStream(instance->GetStream(), time, NearestPlayedPlane, *this))
    {
        if (shadows)
        {
            ApplyShadowSettings(instance->GetStream().GetInfo(), time);
        }
        onChange(*this);
    }
}

StreamInstance* FindCameraInstance(const std::string& name, const Player& player)
{
    std::vector<StreamInstance*> cameras;
    player.CollectInstances(GetCameraKind(), cameras);
    const auto found = std::ranges::find_if(cameras, [&](const StreamInstance* camera) {
        return StrEqualNoCase(name, camera->GetStream().GetInfo().GetName());
    });
    return name.empty() || found == cameras.end() ? nullptr : *found;
}

void ReleaseShadowSettings()
{
    ShadowSettings& shadows = ShadowSettings::Get();
    shadows.nearMap.override = shadows.farMap.override = false;
    shadows.cubeDepthBias = shadows.cubeNormalBias = -1;
}

bool GetStartCamera(const Cinematic& cinematic, MathPrim::Camera& camera)
{
    return GetOuterCamera(cinematic, false, camera);
}

bool GetEndCamera(const Cinematic& cinematic, MathPrim::Camera& camera)
{
    return GetOuterCamera(cinematic, true, camera);
}
}
