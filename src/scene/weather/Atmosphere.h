#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "kits/calc/Types.h"
#include "renderanim/light/LightInfo.h"

class Chunky;

namespace sp
{
class Texture;
}

namespace ra
{
/// Light and weather of a world: sun, sky, haze, rain, wind. What it says reaches shaders as global variables
/// and everything else as lights. Angles are in degrees where nothing else is said.
class Atmosphere
{
public:
    static constexpr uint32_t ChunkID = 0x41544D4F; // "ATMO"

    /// Colours along a distance from 0 to 1; their alpha says how much they cover.
    using Gradient = std::vector<std::pair<float, MathPrim::PackedColour>>;

    struct Settings
    {
        struct Ambient
        {
            std::string name;
            uint32_t value;
            float a, b;
            uint32_t d;
        };

        Settings();

        MathPrim::PackedColour sunlightColour = 0xFFFFF2DC;
        float sunlightIntensity = 1;
        float sunInclination = 45; // above the horizon
        float sunDeclination = 30; // from north over east
        float shadowIntensity = 0.75f;
        float skyRotation = 0; // radians
        float skyScale = 1;    // of its brightness
        float desaturation = 0;
        float exposureLow = 0, exposureHigh = 1, exposureBlurThreshold = 1;

        // Haze, on the side of the sun and away from it: distances where it begins and where it is complete.
        float fogTowardsStart = 0, fogTowardsEnd = 0;
        float fogAwayStart = 0, fogAwayEnd = 0;
        Gradient fog1, fog2; // towards the sun, away from it; empty: no haze

        std::vector<Math::Vector3f> ambient; // light from all around, as nine spherical harmonics
        float ambientFactor = 1;
        std::vector<Ambient> ambientEntries;

        // Light on soldiers alone, so that they stand out.
        MathPrim::PackedColour soldierColour = 0xFFFFFFFF;
        float soldierDirection = 0, soldierTimeOfDay = 12;
        float soldierIntensity = 0, soldierDesaturation = 0;

        float rainDensity = 0; // 0 to 1
        float rainSplashDensity = 0, rainSplashDistance = 40;
        float windAngle = 0, windSpeed = 2;
    };

    /// What effects of the weather go by.
    struct Weather
    {
        enum Index : uint32_t
        {
            Sunny = 0,
            LightRain = 1,
            MediumRain = 2,
            HeavyRain = 3,
            Night = 4,
            Dawn = 5
        };

        uint32_t lightningCounter[2] = {}; // flashes; those that have been heard, too
        Math::Vector3f lightningPosition{0, 0, 0};
        uint32_t index = Sunny;
        float hitsPerUpdate = 0;                   // drops that hit something worth an effect
        float areaX = 0, areaZ = 0, areaSize = 60; // where they fall
        bool raining = false;
    };

    /// Sunny, without haze.
    Atmosphere();
    ~Atmosphere();

    /// One chunk of its own. Reading throws when the data can't be.
    static std::unique_ptr<Atmosphere> Read(Chunky& in);
    void Write(Chunky& out) const;

    /// Goes over to other settings within some seconds. The file has a global variable for each member of
    /// Settings that it changes, with the member's name; colours are numbers 0xAARRGGBB, gradients tables of
    /// {distance, colour}. False, and nothing changes, when it can't be read.
    bool Load(const char* luaFile, float blendSeconds);

    /// Has the last word about how dense the rain and how strong the wind is. Either may be empty.
    void SetQueries(std::function<float(float)> rain, std::function<float(float)> wind);

    void Update(float seconds);

    /// Makes what was changed visible. Update does it, too.
    void ApplyCurrentSettings();

    Settings current;

    /// The first one is what `current` goes back to. Every setter writes both; code that writes `current`
    /// directly calls ApplyCurrentSettings.
    std::vector<Settings> presets;

    /// What is set from now on, TakeBack undoes, as for a cinematic. Meanwhile the time of day stands still.
    /// The real weather goes on changing, Load changes it, and Write saves it.
    void Lend();
    void TakeBack();

    void SetSunlightColour(MathPrim::PackedColour colour);
    void SetSunlightIntensity(float intensity);
    void SetSunDirection(float inclination, float declination);
    void SetShadowIntensity(float intensity);
    void SetSkyRotation(float degrees);
    void SetSkyScale(float scale);
    void SetDesaturation(float share);
    void SetExposureLow(float value);
    void SetExposureHigh(float value);
    void SetExposureBlurThreshold(float value);
    void SetFogTowardsStart(float distance);
    void SetFogTowardsEnd(float distance);
    void SetFogAwayStart(float distance);
    void SetFogAwayEnd(float distance);
    void SetFirstFogGradient(const Gradient& gradient);
    void SetSecondFogGradient(const Gradient& gradient);
    void SetAmbientCoefficients(const std::vector<Math::Vector3f>& coefficients);
    void SetAmbientFactor(float factor);
    void SetSoldierLightColour(MathPrim::PackedColour colour);
    void SetSoldierLightIntensity(float intensity);
    void SetSoldierLightDirection(float direction, float timeOfDay);
    void SetSoldierLightDesaturation(float share);
    void SetRainDensity(float density);
    void SetRainSplashDensity(float density);
    void SetRainSplashDistance(float distance);

    uint32_t AddAmbientEntry(const char* name); // the caller then writes its value, a and b
    void RemoveLastAmbientEntry();

    bool timeOfDayRuns = false;       // an hour a minute
    bool sunFollowsTimeOfDay = false; // colour, strength and direction of the sun
    float timeOfDay = 12;             // hours
    const Settings& TimeOfDayResult() const { return mTimeOfDayResult; }

    // What the ground's actions choose by.
    int StateA() const;   // 0 dry to 3 heavy rain
    int StateB() const;   // 0 night, 1 dawn, 2 day, 3 dusk
    float StateC() const; // wetness, 0 to 1

    Weather weather;
    bool lightningTrigger = false; // the next Update flashes

    /// From where the light of the sun comes; of unit length.
    Math::Vector3f GetDirectionToSun() const;
    Math::Vector3f GetWind() const; // units a second
    float GetRain() const;          // density, 0 to 1
    LightHandle GetSunLight() const { return mSun; }

    /// Told whenever settings are applied: wind and the way to the sun, for effects. One for the program.
    static void SetEffectsListener(void (*listener)(const Math::Vector3f& wind, const Math::Vector3f& toSun));

private:
    struct Real
    {
        Settings from, to; // alike when nothing is changing
        bool timeOfDayRuns;
    };

    template<class T> void Set(T Settings::*member, const T& value);
    Settings GetBetween(const Settings& from, const Settings& to) const;
    void UpdateTimeOfDay(float seconds);
    void UpdateWeather(float seconds);
    void ApplyLights();
    void ApplyShaderVariables();
    void PaintHaze();
    void PaintSky();

    Settings mFrom, mTo; // while one goes over to the other
    float mBlendSeconds = 0, mBlendLeft = 0;
    std::optional<Real> mReal; // while it is lent
    Settings mTimeOfDayResult;
    float mWetness = 0, mFlash = 0;
    float mGustPhase = 0; // radians; leaves sway with whole multiples of it
    float mThunderIn = 0; // seconds; 0: none comes
    std::function<float(float)> mRainQuery, mWindQuery;

    LightHandle mSun, mSky;
    std::unique_ptr<sp::Texture> mHazeTexture, mSkyTexture;
    Gradient mShownFog1, mShownFog2; // what the textures were painted from
    std::array<Math::Vector3f, 5> mShownSky{};
};
}
