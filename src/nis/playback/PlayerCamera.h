#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "kits/calc/Camera.h"

namespace NIS
{
class Cinematic;
class Player;
class Stream;
class StreamInstance;

/// The channels of a camera stream. The first four are always there.
enum CameraChannel : uint32_t
{
    CameraTransform,
    CameraFov, // degrees
    CameraNear,
    CameraFar,
    NearShadowStart,
    NearShadowEnd,
    FarShadowStart,
    FarShadowEnd,
    CubeShadowDepthBias,
    CubeShadowNormalBias,
    CameraChannelCount
};

/// What a cinematic is seen through: the camera stream that the last cut named, else a model's camera of that
/// name, else the first camera stream.
class PlayerCamera final : public MathPrim::Camera
{
public:
    explicit PlayerCamera(Player& player) : mPlayer(player) {}

    using Camera::Update;

    /// Nothing without a listener, or without any camera. `shadows`: the stream's shadow settings are applied
    /// too.
    void Update(float time, bool shadows);

    void SetCutCameraName(std::string name) { mCutCameraName = std::move(name); }

    std::function<void(const MathPrim::Camera&)> onChange;

private:
    Player& mPlayer;
    std::string mCutCameraName;
};

/// Null when there is none of that name, in any letter case.
StreamInstance* FindCameraInstance(const std::string& name, const Player& player);

/// The shadows are as without a cinematic.
void ReleaseShadowSettings();

// For the transitions: the cameras of the first and of the last cut. False without a stream of cuts.
bool GetStartCamera(const Cinematic& cinematic, MathPrim::Camera& camera);
bool GetEndCamera(const Cinematic& cinematic, MathPrim::Camera& camera);
}
