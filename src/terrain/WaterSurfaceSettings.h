#pragma once

#include <string>

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"

/// How the water of the present map looks, and how its waves drift. Everything goes to the water shader at
/// once. Main thread.
class WaterSurfaceSettings
{
public:
    /// What a map says about its water. Empty names stand for plain textures.
    struct Look
    {
        std::string normalMap, windColourTexture, foamMap;
        float bumpiness = 3;
        float surfaceSpeed = 0.02f;
        bool ocean = false;
        float reflectionMargin = 10; // around the boxes of the water, for what is mirrored in it
    };

    /// False when there is one already.
    static bool Create();
    static void Destroy();
    static WaterSurfaceSettings* Get(); // null outside matches

    WaterSurfaceSettings();
    ~WaterSurfaceSettings();
    WaterSurfaceSettings(const WaterSurfaceSettings&) = delete;
    WaterSurfaceSettings& operator=(const WaterSurfaceSettings&) = delete;

    // False when there is no such texture: a plain one takes its place and the name is forgotten.
    bool SetNormalMap(const char* name);
    bool SetWindColourTexture(const char* name);
    bool SetFoamMap(const char* name);

    void SetBumpiness(float value);
    void SetSurfaceSpeed(float value) { mLook.surfaceSpeed = value; }
    void SetReflectionMargin(float value) { mLook.reflectionMargin = value; }
    void SetOcean(bool on);

    void SetLook(const Look& look);
    const Look& GetLook() const { return mLook; }

    /// Where on the screen the reflections were drawn, 0 to 1.
    void SetScreenRect(const MathPrim::Rect2f& rect);

    /// Once a frame. The wind's angle is in degrees.
    void Update(float seconds, float windAngle, float windSpeed);

private:
    struct Slot
    {
        const char* parameter;
        const char* plainName;
        MathPrim::PackedColour plainColour;
    };
    static const Slot NormalSlot, WindColourSlot, FoamSlot;

    bool SetTexture(const Slot& slot, const char* name, std::string& storedName, Inv::ResourceRef& texture);

    Look mLook;
    Inv::ResourceRef mNormalMap, mWindColourTexture, mFoamMap;
    Math::Vector2f mOffset{-0.5f, -0.5f}, mSlowOffset{0, 0}; // of the two layers of waves, 0 to 1
    float mLastWindAngle = 0;
    bool mIsOceanOn = false; // the device has been told
    MathPrim::Rect2f mScreenRect{0, 1, 0, 1};
};
