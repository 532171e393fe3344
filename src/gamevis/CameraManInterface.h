#pragma once

#include <optional>

#include "kits/pack/HostInterfaces.h"
#include "scene/camera/CameraKeyHandler.h"
#include "scene/camera/CameraMan.h"

/// The player's camera as HUD and scripts steer it.
class CameraMan_GameCameraInterface final : public GameCameraInterface, public CameraInterface
{
public:
    /// Both live as long as this.
    CameraMan_GameCameraInterface(CameraMan& camera, CameraKeyHandler& keys) : mCamera(camera), mKeys(keys) {}

    // Both interfaces.
    CameraMan* GetCameraMan() override { return &mCamera; }
    V GetTargetPosition() override { return mCamera.target; }

    /// throughCamera: gives the target. Otherwise the camera is moved there.
    void GetFocus(V& place, bool throughCamera) override;

    void Update(float seconds) override { mCamera.Update(seconds); }

    V GetPosition() override { return GetRow(3); }
    V GetForward() override { return GetRow(2); }
    V GetUp() override { return GetRow(1); }
    V GetRight() override { return GetRow(0); }
    void Reserved8() override {}

    void SnapToTarget() override { mCamera.SnapToTarget(); }
    void ResetToDefault() override { mCamera.ResetToDefault(); }
    void PushState() override { mCamera.PushState(); }
    void PopState() override { mCamera.PopState(); }
    float GetDeclination() override { return mCamera.declination; }
    void SetDeclination(float radians) override { mCamera.SetDeclination(radians); }
    float GetOrbit() override { return mCamera.orbit; }
    void SetOrbit(float radians) override { mCamera.SetOrbit(radians); }
    float GetZoom() override { return mCamera.distance; }
    void SetZoom(float distance) override { mCamera.SetDistance(distance); }
    void Reserved19() override {}
    void FollowEntities(const EntityGroupTemp& entities) override { mCamera.FollowEntities(entities); }
    void ResetFollowGroup() override { mCamera.ResetFollowGroup(); }
    MathPrim::Camera* GetWorldCamera() override { return &mCamera; }

    // Where the camera was sent last. HUDs ask for it, and forget it when they have dealt with it.
    void FocusOnEntity(const CameraCircle& circle) override;
    void FocusOnPosition(const MathPrim::OBB2f& area) override;
    void ClearPendingFocus() override;
    bool GetPendingPositionTarget(float out[3]) override;
    bool GetPendingEntityTarget(MathPrim::OBB2f& out) override;

    bool HandleKey(const Plat::InputEvent& event) override { return mCamera.HandleKey(event, mKeys); }
    bool IsKeyModeIdle() override { return mKeys.mode == CameraKeyHandler::Idle; }
    void EndKeyMode() override { mCamera.EndKeyMode(mKeys); }
    void UpdateKeyScroll() override { mCamera.UpdateKeyScroll(); }
    void StopKeyScroll() override { mCamera.StopKeyScroll(); }
    int GetKeyMode() override { return mKeys.mode; }
    void SetCameraValueA(float value) override { mCamera.valueA = value; }
    float GetCameraValueA() override { return mCamera.valueA; }
    void SetCameraValueB(float value) override { mCamera.valueB = value; }
    float GetCameraValueB() override { return mCamera.valueB; }

private:
    V GetRow(int row) const
    {
        const Math::Vector4f& r = mCamera.transform.row[row];
        return {r.x, r.y, r.z};
    }

    CameraMan& mCamera;
    CameraKeyHandler& mKeys;
    std::optional<CameraCircle> mCircle;
    std::optional<MathPrim::OBB2f> mArea;
};
