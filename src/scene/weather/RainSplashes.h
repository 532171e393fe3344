#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "renderanim/mesh/SplashSeed.h"

class RainParticles;
class SimTerrain;

namespace sp
{
class VertexSet;
}

namespace ra
{
class Mesh;

/// Where drops of rain burst, for those whose surfaces they fall on: the ground lifts splashes that lie below
/// it, models take those along that lie on them and add their own.
class RainSplashesIntersectionInterface
{
public:
    /// What a model in a pose has for drops to land on.
    struct Handle
    {
        std::vector<SplashSeed> surfaces; // in the model's space; emptied now and then, for the pose changes
        float area = 0;
        bool enabled = true;
        Dictionary::Key material;
    };

    virtual ~RainSplashesIntersectionInterface() = default;

    /// Above 1 it rains enough for models to bother.
    virtual float GetActivity() const = 0;
    virtual bool IsActive() const = 0;

    virtual uint32_t GetCount() const = 0;
    virtual Math::Vector3f& Position(uint32_t splash) = 0; // in the world
    virtual Math::Vector3f& Normal(uint32_t splash) = 0;

    /// It goes along with the model that has moved there, if it lies on that one.
    virtual void Attach(uint32_t splash, const Handle& model, const Math::Matrix43f& transform) = 0;
    virtual void SetMaterialKey(uint32_t splash, Dictionary::Key material) = 0;

    virtual float GetMaximumDistance() const = 0;  // farther models have none
    virtual float GetSurfaceThreshold() const = 0; // seeds that a model spreads on each square unit
    virtual float GetDensity() const = 0;          // splashes on a model, by the half sides of its box

    /// The most splashes on one model. One with fewer seeds waits a frame for each that it lacks.
    virtual int GetCapacity() const = 0;

    /// Good until the next frame.
    virtual Handle* GetHandle(Mesh* mesh, const void* pose) = 0;
    virtual bool SetMaterial(Handle& handle, Dictionary::Key material) = 0; // false: nothing splashes on that
    virtual void Spawn(Handle& handle, const Math::Matrix43f& transform) = 0; // one splash
};
}

/// The splashes themselves.
class RainSplashMaker final : public ra::RainSplashesIntersectionInterface, private SystemConfig::Callback
{
public:
    RainSplashMaker();
    ~RainSplashMaker() override;

    /// Takes the player's choice of detail over: none, half, all. Also by itself, when that changes.
    void ReloadConfig();

    /// density: 0 to 1 of what is possible. New ones fall on the terrain around the centre. isLifted: they
    /// begin far below it, since the terrain lifts them itself.
    void Update(float seconds, float density, float distance, const Math::Vector3f& centre,
                const SimTerrain* terrain, bool isLifted);
    void Draw(); // with the matrices of the view in place

    float GetActivity() const override { return mDensity * 4; }
    bool IsActive() const override { return !mSplashes.empty(); }
    uint32_t GetCount() const override { return uint32_t(mSplashes.size()); }
    Math::Vector3f& Position(uint32_t splash) override { return mSplashes[splash].position; }
    Math::Vector3f& Normal(uint32_t splash) override { return mSplashes[splash].normal; }
    void Attach(uint32_t splash, const Handle& model, const Math::Matrix43f& transform) override;
    void SetMaterialKey(uint32_t splash, Dictionary::Key material) override
    {
        mSplashes[splash].material = material;
    }
    float GetMaximumDistance() const override { return mDistance; }
    float GetSurfaceThreshold() const override { return 4; } // below 1 no small triangle would get a seed
    float GetDensity() const override { return mDensity * 3; }
    int GetCapacity() const override { return 24; }
    Handle* GetHandle(ra::Mesh* mesh, const void* pose) override;
    bool SetMaterial(Handle& handle, Dictionary::Key material) override;
    void Spawn(Handle& handle, const Math::Matrix43f& transform) override;

private:
    struct Splash
    {
        Math::Vector3f position{}, normal{0, 1, 0};
        float age = 0; // seconds
        Dictionary::Key material{};
        const Handle* model = nullptr; // null: on the ground
        ra::SplashSeed seed{};         // in the model's space
    };

    struct Model
    {
        Handle handle;
        float sinceUse = 0, sincePose = 0; // seconds
    };

    void OnSettingChanged(Dictionary::Key, uint32_t, uint32_t) override { ReloadConfig(); }
    void Age(float seconds);

    std::vector<Splash> mSplashes;
    std::map<std::pair<const void*, const void*>, Model> mModels; // by mesh and pose
    size_t mMostOnGround = 0;                                     // as many again may lie on models
    float mDensity = 0, mDistance = 0;
    const int mCallbackId;

    // Made when it first rains.
    std::unique_ptr<RainParticles> mParticles;
    std::unique_ptr<sp::VertexSet> mCorners;
};
