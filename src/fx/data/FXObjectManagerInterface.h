#pragma once

#include <cstdint>
#include <memory>

#include "kits/calc/Types.h"

class FXBase;
class FXEnvironment;
class FXObject;
class FXType;

namespace MathPrim
{
class Camera;
struct Frustum;
}

/// Owns the live effects that have no parent: moves them on, draws them and deletes them when they are over.
/// Main thread.
class FXObjectManagerInterface
{
public:
    /// Says whether an effect is worth spawning.
    class SpawnFilterInterface
    {
    public:
        virtual ~SpawnFilterInterface() = default;
        virtual void SetEnabled(bool isEnabled) = 0; // off: everything is
        virtual void NewFrame() = 0;
        virtual uint32_t GetRejectCount() const = 0;
        virtual bool Test(const FXType& type, const Math::Matrix43f& transform, float scale,
                          float length) = 0;
    };

    /// Deletes all effects.
    virtual ~FXObjectManagerInterface() = default;

    /// Takes a new effect, and the environment that moves it, which may be null. Answers its index.
    virtual int Register(FXObject& object, FXEnvironment* environment) = 0;

    /// Once, when the new effect has its place and size.
    virtual void Start(FXObject& object) = 0;

    /// It was moved, shown or hidden from outside.
    virtual void Refresh(FXObject& object) = 0;
    virtual void AddToEveryView(FXObject& object) = 0;

    virtual void Update(float seconds) = 0;
    virtual void StepObject(FXObject& object, float seconds) = 0;
    virtual void Render(const MathPrim::Frustum& frustum, const MathPrim::Camera& camera) = 0;

    /// On: it is moved on in every frame, seen or unseen. Has nothing to do with being drawn.
    virtual void SetVisible(FXObject& object, bool isOn) = 0;

    /// It has been told to stop, and ends in its own time.
    virtual void Kill(FXObject& object) = 0;
    virtual void Destroy(FXObject& object) = 0;
    virtual void DestroyAll() = 0;
    virtual int Count() const = 0;

    virtual void SetSpawnFilter(std::unique_ptr<SpawnFilterInterface> filter) = 0;
    virtual SpawnFilterInterface* GetSpawnFilter() const = 0; // may be null

    // News that a manager may care for.
    virtual void OnTypeLoaded(FXBase&) {}
    virtual void NotifyObjectShown(FXObject&) {}
    virtual void NotifyObjectHidden(FXObject&) {}
    virtual void Trim() {} // there are too many effects

    /// New effects get less detail the farther they are from here.
    const Math::Vector3f& GetCameraPosition() const { return mCameraPosition; }
    void SetCameraPosition(const Math::Vector3f& position) { mCameraPosition = position; }

private:
    Math::Vector3f mCameraPosition{0, 0, 0};
};
