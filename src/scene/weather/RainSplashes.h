#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Shader.h"
#include "renderanim/mesh/SplashSeed.h"

class SimTerrain;

namespace ra
{
class Mesh;

/// Where drops of rain burst, for those whose surfaces they fall on: the ground lifts splashes that lie below
/// it, models take those along that lie on them and add their own.
class RainSplashesIntersectionInterface
{
public:
    virtual ~RainSplashesIntersectionInterface() = default;

    /// Above 1 it rains enough for models to bother.
    virtual float GetActivity() const = 0;
    virtual bool IsActive() const = 0;

    virtual uint32_t GetCount() const = 0;
    virtual Math::Vector3f& Position(uint32_t splash) = 0; // in the world
    virtual Math::Vector3f& Normal(uint32_t splash) = 0;

    /// It goes along with something that has moved there.
    virtual void Attach(uint32_t splash, const Math::Matrix43f& transform) = 0;
    virtual void SetMaterialKey(uint32_t splash, Dictionary::Key material) = 0;

    virtual float GetMaximumDistance() const = 0;  // farther models have none
    virtual float GetSurfaceThreshold() const = 0; // how level a surface must be: least y of its normal
    virtual float GetDensity() const = 0;          // splashes for each square unit
    virtual int GetCapacity() const = 0;

    /// What a model in a pose has for drops to land on.
    struct Handle
    {
        std::vector<SplashSeed> surfaces; // in the model's space
        float area = 0;
        bool enabled = true;
        Dictionary::Key material;
    };

    virtual Handle* GetHandle(Mesh* mesh, const void* pose) = 0;
    virtual bool SetMaterial(Handle& handle, Dictionary::Key material) = 0; // false: nothing splashes on that
    virtual void Spawn(Handle& handle, const Math::Matrix43f& transform) = 0; // one splash
};
}

/// The splashes themselves.
class RainSplashMaker : public ra::RainSplashesIntersectionInterface
{
public:
    RainSplashMaker();

    /// Takes the player's choice of detail over: none, half, all.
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
    void Attach(uint32_t splash, const Math::Matrix43f& transform) override;
    void SetMaterialKey(uint32_t splash, Dictionary::Key material) override
    {
        mSplashes[splash].material = material;
    }
    float GetMaximumDistance() const override { return mDistance; }
    float GetSurfaceThreshold() const override { return 0.7f; }
    float GetDensity() const override { return mDensity * 0.5f; }
    int GetCapacity() const override { return mCapacity; }
    Handle* GetHandle(ra::Mesh* mesh, const void* pose) override { return &mHandles[{mesh, pose}]; }
    bool SetMaterial(Handle& handle, Dictionary::Key material) override;
    void Spawn(Handle& handle, const Math::Matrix43f& transform) override;

private:
    struct Splash
    {
        Math::Vector3f position, normal;
        float age = 0; // seconds
        Dictionary::Key material;
        bool isOnModel = false;
        ra::SplashSeed seed{}; // on a model: in its space
    };

    std::vector<Splash> mSplashes;
    std::map<std::pair<const void*, const void*>, Handle> mHandles;
    int mCapacity = 0;
    float mDensity = 0, mDistance = 0;
    sp::SimpleShader mShader{"rainsplashes"};
    std::vector<MathPrim::Vertex> mVertices;
};
