#pragma once

#include <vector>

#include "kits/calc/Observable.h"
#include "kits/host/Input.h"
#include "kits/pack/HostInterfaces.h"
#include "scene/camera/CameraOperator.h"
#include "scene/camera/OrbitTarget.h"

struct CameraKeyHandler;

namespace Viz
{
class Object;
}

/// Hears which objects the HUD's camera watches.
struct VisualListObserver : ast::Observer<VisualListObserver>
{
    virtual void OnVisualAdded(Viz::Object& object) = 0;
    virtual void OnVisualRemoved(Viz::Object& object) = 0;
};

/// The player's camera in a match. It hovers over the ground, whose heights it follows smoothly and which it
/// never touches, and stays within the map.
class CameraMan : public CameraOperator, public Camera_OrbitTarget
{
public:
    CameraMan();

    /// Once a frame, and again with 0 when what it follows has moved.
    void Update(float seconds);

    /// From now on it knows ground and border of that world. Null: no limits.
    void FitWorld(const SimTerrain* terrain);

    void SetDistance(float value) override;
    void SetOrbit(float radians) override;
    void SetDeclination(float radians) override;
    void ResetToDefault(bool onlyDeclination = false);

    /// Moves the camera's target there. In mode 1 the camera itself goes there.
    void GetFocus(const Math::Vector3f& position);

    /// The target, distance and angles that look like this; row 2 is forward. At once.
    void PlaceFromTransform(const Math::Matrix43f& transform);

    // Saved views, the last one first. A fatal error in an unknown mode.
    void PushState();
    void PopState();

    // Where the target may be. The later limit replaces the earlier one.
    void FocusOnEntity(const CameraCircle& circle);
    void FocusOnPosition(const MathPrim::OBB2f& area);
    void Unclamp();

    /// Goes along with them until the player scrolls.
    void FollowEntities(const EntityGroupTemp& entities);
    void ResetFollowGroup() { mFollowed.clear(); }

    /// Keeps the entity in the middle. Angle: seen from there, 0 from behind; distance: from so far away; -1
    /// leaves either to the player.
    void LockOnEntity(Entity* entity, float angle, float lockDistance);
    void ReleaseLock();

    // Keys and mouse.

    /// True when the event steered the camera.
    bool HandleKey(const Plat::InputEvent& event, CameraKeyHandler& keys);

    /// Back to Idle, whatever is still held.
    void EndKeyMode(CameraKeyHandler& keys);

    /// Each frame in which held keys and the borders of the screen may scroll.
    void UpdateKeyScroll() { mMayScroll = true; }
    void StopKeyScroll();
    void ClearPendingFlags() { mScrollKeys = 0; }

    /// Units at the start, and how long it takes to calm down.
    void Shake(float strength, float seconds);

    struct SlideOverride
    {
        bool on = false;
        float factor = 1; // of how fast the view follows the target
    };

    struct AutoRotation
    {
        bool on = false;
        Math::Vector3f centre{0, 0, 0};
        float a = 0;     // distance; 0: as it is
        float b = 0;     // radians a second
        float c = 0;     // radians in all; 0: without end
        float start = 0; // orbit
    };

    int mode = 0;          // 1: the place of the camera is what moves; 0 and 2 to 4: its target
    bool autozoom = false; // those who are followed all stay in view
    bool zoom = true, canRotate = true, canDeclinate = true;
    bool validatePosition = true; // keeps to map and ground
    bool controllerFlag = true;   // cinematics clear it while the camera is theirs
    Math::Vector3f eye{0, 0, 0};
    SlideOverride slideOverride;
    AutoRotation autoRotate;
    float valueA = 0, valueB = 0; // the HUD's
    ast::Observable<VisualListObserver> watched;
    std::vector<Viz::Object*> watchedObjects; // what its observers were told

private:
    enum ScrollKey : uint8_t
    {
        ScrollLeft = 1,
        ScrollRight = 2,
        ScrollForward = 4,
        ScrollBack = 8
    };

    struct State
    {
        Math::Vector3f place;
        float distance, orbit, declination;
    };

    /// What moves: the target, or the camera itself.
    Math::Vector3f& GetMoved();
    void MoveOnGround(float right, float forward);
    void Zoom(float notches);
    void HandleWheel(const Plat::InputEvent& event);
    bool HandleMove(const Plat::InputEvent& event, const CameraKeyHandler& keys);
    bool HandleScrollKey(const Plat::InputEvent& event, CameraKeyHandler& keys);
    bool HandleModeKey(const Plat::InputEvent& event, CameraKeyHandler& keys);
    bool HandleSingleKey(const Plat::InputEvent& event, const CameraKeyHandler& keys);
    int GetRestingMode() const;
    float GetPanScale(Value atDefault, Value atMinimum) const;

    void Follow(float seconds);
    void Rotate(float seconds);
    void Scroll(float seconds);
    void KeepInside(Math::Vector3f& place) const;
    float GetMeanHeight(const Math::Vector3f& place) const;
    float GetHighestGround(const Math::Vector3f& place) const;
    void Slide(float seconds);
    void Place(float seconds);

    const SimTerrain* mTerrain = nullptr;
    std::vector<State> mStates;
    std::vector<EntityPointer> mFollowed, mLocked;
    float mLockAngle = -1, mLockDistance = -1;
    bool mHasCircle = false, mHasArea = false;
    CameraCircle mCircle{};
    MathPrim::OBB2f mArea{};

    uint8_t mScrollKeys = 0;
    bool mMayScroll = false;
    float mScrollSeconds = 0; // for how long it has been scrolling
    float mLift = 0;          // above where the orbit would be, to clear the ground
    float mShakeStrength = 0, mShakeSeconds = 0, mShakeLeft = 0;
};
