#include "scene/weather/Atmosphere.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/draw/SphericalLight.h"
#include "renderanim/light/LightManager.h"
#include "scene/weather/AtmosphereFields.h"

namespace ra
{
using Math::Vector3f;

namespace
{
constexpr float Radians = Math::TwoPi / 360;
constexpr uint32_t HazeSteps = 128;                // along the distance
constexpr uint32_t SkyColumns = 128, SkyRows = 32; // all around; from the zenith to the horizon
constexpr float FlashSeconds = 0.4f, ThunderSeconds = 2.5f;

void (*effectsListener)(const Vector3f&, const Vector3f&) = nullptr;

Vector3f Unpack(MathPrim::PackedColour colour)
{
    const MathPrim::Colour c = MathPrim::Colour::FromPackedARGB(colour);
    return {c.r, c.g, c.b};
}

uint32_t Pack(const Vector3f& c)
{
    return MathPrim::Colour::FromFloats(c.x, c.y, c.z, 1);
}

Vector3f GetDirection(float inclination, float declination)
{
    const float up = inclination * Radians, around = declination * Radians;
    return {std::cos(up) * std::sin(around), std::sin(up), std::cos(up) * std::cos(around)};
}

/// What a surface that faces straight up gets of light from all around.
Vector3f GetLightFromAbove(const std::vector<Vector3f>& c)
{
    return c.size() < 9 ? Vector3f{0, 0, 0}
                        : c[0] * 0.28209478f - c[1] * 0.325735f - c[6] * 0.07884789f - c[8] * 0.13656855f;
}

MathPrim::PackedColour Sample(const Atmosphere::Gradient& gradient, float at)
{
    if (gradient.empty())
    {
        return 0;
    }
    for (size_t i = 0; i < gradient.size(); ++i)
    {
        if (at <= gradient[i].first)
        {
            if (i == 0)
            {
                break;
            }
            const auto& [from, colour] = gradient[i - 1];
            const float length = gradient[i].first - from;
            return length > 0 ? MathPrim::Colour::LerpPacked(colour, gradient[i].second, (at - from) / length)
                              : gradient[i].second;
        }
    }
    return at <= gradient.front().first ? gradient.front().second : gradient.back().second;
}

template<class T> void SetVariable(const char* name, sp::ParamType type, const T& value)
{
    sp::Device::Instance()->SetGlobalVariable(Dictionary::Instance().GetKey(name), type, &value);
}

void ShowPixels(const char* variable, std::unique_ptr<sp::Texture>& texture,
                const std::vector<uint32_t>& pixels, uint32_t width)
{
    if (!texture)
    {
        texture.reset(sp::Device::Instance()->CreateTexture());
        texture->SetName(variable);
        texture->Create({width, uint32_t(pixels.size()) / width});
    }
    texture->Upload({}, pixels.data(), int(width * 4));
    sp::Device::Instance()->SetGlobalTexture(Dictionary::Instance().GetKey(variable), texture.get());
}

/// Lists of different length can't be mixed: the new one counts from the middle of the way on.
template<class T>
void Blend(std::vector<T>& out, const std::vector<T>& from, const std::vector<T>& to, float t)
{
    out = t < 0.5f ? from : to;
    if (from.size() != to.size())
    {
        return;
    }
    for (size_t i = 0; i < out.size(); ++i)
    {
        if constexpr (std::is_same_v<T, Vector3f>)
        {
            out[i] = from[i] + (to[i] - from[i]) * t;
        }
        else
        {
            out[i] = {MathPrim::Lerpf(from[i].first, to[i].first, t),
                      MathPrim::Colour::LerpPacked(from[i].second, to[i].second, t)};
        }
    }
}

Atmosphere::Settings Blend(const Atmosphere::Settings& from, const Atmosphere::Settings& to, float t)
{
    Atmosphere::Settings out = to;
    for (const auto& [name, member] : GetAtmosphereNumbers())
    {
        out.*member = MathPrim::Lerpf(from.*member, to.*member, t);
    }
    out.sunlightColour = MathPrim::Colour::LerpPacked(from.sunlightColour, to.sunlightColour, t);
    out.soldierColour = MathPrim::Colour::LerpPacked(from.soldierColour, to.soldierColour, t);
    Blend(out.ambient, from.ambient, to.ambient, t);
    Blend(out.fog1, from.fog1, to.fog1, t);
    Blend(out.fog2, from.fog2, to.fog2, t);
    return out;
}
}

/// A blue sky above, light that the ground throws back below.
Atmosphere::Settings::Settings() : ambient(9, Vector3f{0, 0, 0})
{
    const auto add = [this](const Vector3f& direction, const Vector3f& colour) {
        Vector3f light[9];
        sp::ProjectLight(direction, colour, light);
        for (int i = 0; i < 9; ++i)
        {
            ambient[size_t(i)] += light[i];
        }
    };
    add({0, -1, 0}, {0.16f, 0.21f, 0.30f});
    add({0, 1, 0}, {0.10f, 0.09f, 0.06f});
    ambient[0] += Vector3f{0.26f, 0.28f, 0.32f} / 0.28209478f;
}

Atmosphere::Atmosphere() : presets(1) {}

Atmosphere::~Atmosphere()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->RemoveLight(mSun);
        lights->RemoveLight(mSky);
    }
    if (sp::Device* device = sp::Device::Instance())
    {
        for (const char* variable : {"env_map", "lightscatter_Texture"})
        {
            device->SetGlobalTexture(Dictionary::Instance().GetKey(variable), nullptr);
        }
    }
}

Atmosphere::Settings Atmosphere::GetBetween(const Settings& from, const Settings& to) const
{
    return mBlendLeft > 0 ? Blend(from, to, 1 - mBlendLeft / mBlendSeconds) : to;
}

void Atmosphere::Lend()
{
    if (!mReal)
    {
        const bool isChanging = mBlendLeft > 0;
        mReal = {isChanging ? mFrom : current, isChanging ? mTo : current,
                 std::exchange(timeOfDayRuns, false)};
    }
}

void Atmosphere::TakeBack()
{
    if (!mReal)
    {
        return;
    }
    mFrom = mReal->from;
    mTo = mReal->to;
    timeOfDayRuns = mReal->timeOfDayRuns;
    mReal.reset();
    current = GetBetween(mFrom, mTo);
    if (!presets.empty())
    {
        presets.front() = mTo;
    }
    ApplyCurrentSettings();
}

void Atmosphere::SetQueries(std::function<float(float)> rain, std::function<float(float)> wind)
{
    mRainQuery = std::move(rain);
    mWindQuery = std::move(wind);
}

void Atmosphere::SetEffectsListener(void (*listener)(const Vector3f&, const Vector3f&))
{
    effectsListener = listener;
}

// Setters ---------------------------------------------------------------------------------------------------

template<class T> void Atmosphere::Set(T Settings::*member, const T& value)
{
    current.*member = value;
    if (!presets.empty())
    {
        presets.front().*member = value;
    }
    if (mBlendLeft > 0)
    {
        mFrom.*member = mTo.*member = value;
    }
}

// clang-format off
void Atmosphere::SetSunlightColour(MathPrim::PackedColour colour) { Set(&Settings::sunlightColour, colour); }
void Atmosphere::SetSunlightIntensity(float intensity) { Set(&Settings::sunlightIntensity, intensity); }
void Atmosphere::SetShadowIntensity(float intensity) { Set(&Settings::shadowIntensity, intensity); }
void Atmosphere::SetSkyRotation(float degrees) { Set(&Settings::skyRotation, degrees * Radians); }
void Atmosphere::SetSkyScale(float scale) { Set(&Settings::skyScale, scale); }
void Atmosphere::SetDesaturation(float share) { Set(&Settings::desaturation, share); }
void Atmosphere::SetExposureLow(float value) { Set(&Settings::exposureLow, value); }
void Atmosphere::SetExposureHigh(float value) { Set(&Settings::exposureHigh, value); }
void Atmosphere::SetExposureBlurThreshold(float value) { Set(&Settings::exposureBlurThreshold, value); }
void Atmosphere::SetFogTowardsStart(float distance) { Set(&Settings::fogTowardsStart, distance); }
void Atmosphere::SetFogTowardsEnd(float distance) { Set(&Settings::fogTowardsEnd, distance); }
void Atmosphere::SetFogAwayStart(float distance) { Set(&Settings::fogAwayStart, distance); }
void Atmosphere::SetFogAwayEnd(float distance) { Set(&Settings::fogAwayEnd, distance); }
void Atmosphere::SetFirstFogGradient(const Gradient& gradient) { Set(&Settings::fog1, gradient); }
void Atmosphere::SetSecondFogGradient(const Gradient& gradient) { Set(&Settings::fog2, gradient); }
void Atmosphere::SetAmbientCoefficients(const std::vector<Vector3f>& coefficients) { Set(&Settings::ambient, coefficients); }
void Atmosphere::SetAmbientFactor(float factor) { Set(&Settings::ambientFactor, factor); }
void Atmosphere::SetSoldierLightColour(MathPrim::PackedColour colour) { Set(&Settings::soldierColour, colour); }
void Atmosphere::SetSoldierLightIntensity(float intensity) { Set(&Settings::soldierIntensity, intensity); }
void Atmosphere::SetSoldierLightDesaturation(float share) { Set(&Settings::soldierDesaturation, share); }
void Atmosphere::SetRainDensity(float density) { Set(&Settings::rainDensity, density); }
void Atmosphere::SetRainSplashDensity(float density) { Set(&Settings::rainSplashDensity, density); }
void Atmosphere::SetRainSplashDistance(float distance) { Set(&Settings::rainSplashDistance, distance); }
// clang-format on

void Atmosphere::SetSunDirection(float inclination, float declination)
{
    Set(&Settings::sunInclination, inclination);
    Set(&Settings::sunDeclination, declination);
}

void Atmosphere::SetSoldierLightDirection(float direction, float hour)
{
    Set(&Settings::soldierDirection, direction);
    Set(&Settings::soldierTimeOfDay, hour);
}

uint32_t Atmosphere::AddAmbientEntry(const char* name)
{
    const Settings::Ambient entry{name, ~0u, Math::Pi, Math::Pi, 1};
    current.ambientEntries.push_back(entry);
    if (!presets.empty())
    {
        presets.front().ambientEntries.push_back(entry);
    }
    return uint32_t(current.ambientEntries.size() - 1);
}

void Atmosphere::RemoveLastAmbientEntry()
{
    for (Settings* settings : {&current, presets.empty() ? nullptr : &presets.front()})
    {
        if (settings && !settings->ambientEntries.empty())
        {
            settings->ambientEntries.pop_back();
        }
    }
}

// The frame -------------------------------------------------------------------------------------------------

void Atmosphere::Update(float seconds)
{
    if (mBlendLeft > 0)
    {
        mBlendLeft = std::max(mBlendLeft - seconds, 0.0f);
        current = GetBetween(mFrom, mTo);
    }
    UpdateTimeOfDay(seconds);
    UpdateWeather(seconds);
    mGustPhase = std::fmod(mGustPhase + seconds, Math::TwoPi);
    ApplyCurrentSettings();
}

/// The sun rises at 6, stands highest at 12 and sets at 18.
void Atmosphere::UpdateTimeOfDay(float seconds)
{
    constexpr float hoursPerSecond = 1 / 60.0f, highest = 60;
    if (timeOfDayRuns)
    {
        timeOfDay = std::fmod(timeOfDay + seconds * hoursPerSecond, 24.0f);
    }
    mTimeOfDayResult = current;
    const float height = std::sin((timeOfDay - 6) / 12 * Math::Pi);
    mTimeOfDayResult.sunInclination = std::max(height * highest, 5.0f); // at night the moon stands low
    mTimeOfDayResult.sunDeclination = 90 + (timeOfDay - 6) * 15;
    mTimeOfDayResult.sunlightIntensity = current.sunlightIntensity * std::clamp(height * 3, 0.15f, 1.0f);
    mTimeOfDayResult.sunlightColour = MathPrim::Colour::LerpPacked(
        height > 0 ? 0xFFFF9A50 : 0xFF8FA8E0, current.sunlightColour, std::clamp(height * 2, 0.0f, 1.0f));
}

void Atmosphere::UpdateWeather(float seconds)
{
    constexpr float secondsToSoak = 20, secondsToDry = 90;
    const float rain = GetRain();
    mWetness = rain > 0 ? std::min(mWetness + rain * seconds / secondsToSoak, 1.0f)
                        : std::max(mWetness - seconds / secondsToDry, 0.0f);

    static constexpr uint32_t byTime[] = {Weather::Night, Weather::Dawn, Weather::Sunny, Weather::Sunny};
    weather.raining = rain > 0;
    weather.index = weather.raining ? uint32_t(StateA()) : byTime[StateB()];
    weather.hitsPerUpdate = rain * 4;

    mFlash = std::max(mFlash - seconds, 0.0f);
    if (mThunderIn > 0)
    {
        mThunderIn -= seconds;
        if (mThunderIn <= 0)
        {
            weather.lightningCounter[1] = weather.lightningCounter[0];
        }
    }
    if (lightningTrigger)
    {
        lightningTrigger = false;
        mFlash = FlashSeconds;
        mThunderIn = mThunderIn > 0 ? mThunderIn : ThunderSeconds; // flashes in a row have one thunder
        ++weather.lightningCounter[0];
        weather.lightningPosition = {weather.areaX, 100, weather.areaZ};
    }
}

int Atmosphere::StateA() const
{
    const float rain = current.rainDensity;
    if (rain <= 0)
    {
        return 0;
    }
    if (rain < 0.34f)
    {
        return 1;
    }
    if (rain < 0.67f)
    {
        return 2;
    }
    return 3;
}

int Atmosphere::StateB() const
{
    if (timeOfDay < 5 || timeOfDay >= 20)
    {
        return 0;
    }
    if (timeOfDay < 8)
    {
        return 1;
    }
    if (timeOfDay < 18)
    {
        return 2;
    }
    return 3;
}

float Atmosphere::StateC() const
{
    return mWetness;
}

Vector3f Atmosphere::GetDirectionToSun() const
{
    const Settings& sun = sunFollowsTimeOfDay ? mTimeOfDayResult : current;
    return GetDirection(sun.sunInclination, sun.sunDeclination);
}

float Atmosphere::GetRain() const
{
    return mRainQuery ? mRainQuery(current.rainDensity) : current.rainDensity;
}

Vector3f Atmosphere::GetWind() const
{
    const float speed = mWindQuery ? mWindQuery(current.windSpeed) : current.windSpeed;
    return GetDirection(0, current.windAngle) * speed;
}

void Atmosphere::ApplyCurrentSettings()
{
    ApplyLights();
    if (sp::Device::Instance())
    {
        ApplyShaderVariables();
    }
    if (effectsListener)
    {
        effectsListener(GetWind(), GetDirectionToSun());
    }
}

void Atmosphere::ApplyLights()
{
    LightManager* lights = LightManager::Instance();
    if (!lights)
    {
        return;
    }
    const Settings& source = sunFollowsTimeOfDay ? mTimeOfDayResult : current;
    LightInfo sun;
    sun.name = Dictionary::Instance().GetKey("sun");
    sun.orientation = MathPrim::QuaternionFromMatrix3(Matrix3::FromDirection(-GetDirectionToSun()));
    const Vector3f colour = Unpack(source.sunlightColour) * source.sunlightIntensity;
    sun.colour = {colour.x, colour.y, colour.z, 1};

    LightInfo sky;
    sky.name = Dictionary::Instance().GetKey("SHLight");
    sky.type = LightInfo::Harmonics;
    sky.harmonics = current.ambient;
    sky.harmonics.resize(9, Vector3f{0, 0, 0});
    const float flash = mFlash / FlashSeconds;
    for (Vector3f& coefficient : sky.harmonics)
    {
        coefficient *= current.ambientFactor * (1 + 2 * flash);
    }
    if (!mSun)
    {
        mSun = lights->AddLight(sun);
        mSky = lights->AddLight(sky);
        lights->ProcessPendingLights();
        return;
    }
    if (const LightInfo* shown = lights->GetLight(mSun))
    {
        std::copy(std::begin(shown->shadowTextures), std::end(shown->shadowTextures), sun.shadowTextures);
    }
    lights->UpdateLight(mSun, sun);
    lights->UpdateLight(mSky, sky);
}

void Atmosphere::ApplyShaderVariables()
{
    const auto inverseRange = [](float start, float end) { return end > start ? 1 / (end - start) : 0; };
    const Settings& s = current;
    SetVariable("fogConstant", sp::ParamVector4f,
                Math::Vector4f{s.fogTowardsStart, inverseRange(s.fogTowardsStart, s.fogTowardsEnd),
                               s.fogAwayStart, inverseRange(s.fogAwayStart, s.fogAwayEnd)});
    SetVariable("fog_light_direction", sp::ParamVector3f, GetDirectionToSun());
    SetVariable("atmosphericSkyBlend", sp::ParamVector2f, Math::Vector2f{s.skyRotation, s.skyScale});
    SetVariable("g_shadow_intensity", sp::ParamFloat, s.shadowIntensity);
    SetVariable("g_desaturation", sp::ParamVector4f, Math::Vector4f{s.desaturation, 0, 0, 0});
    SetVariable("exposure_control", sp::ParamVector4f, Math::Vector4f{s.exposureLow, s.exposureHigh, 0, 0});
    SetVariable("tm_middle_grey", sp::ParamFloat, 0.5f);
    SetVariable("bp_threashold", sp::ParamFloat, s.exposureBlurThreshold);
    SetVariable("bp_offset", sp::ParamFloat, 1.0f);
    SetVariable("blur_threashold", sp::ParamFloat, s.exposureBlurThreshold);
    SetVariable("spec_power", sp::ParamFloat, 20.0f);
    SetVariable("spec_factor", sp::ParamFloat, 0.5f);
    SetVariable("spec_bias", sp::ParamFloat, 0.0f);
    SetVariable("spec_power_bias", sp::ParamFloat, 0.0f);
    SetVariable("terrain_spec_power_bias", sp::ParamFloat, 0.0f);
    SetVariable("spec_power_default", sp::ParamFloat, 20.0f);
    SetVariable("team_emission", sp::ParamFloat, 0.0f);
    SetVariable("terrainWetness", sp::ParamVector4f, Math::Vector4f{mWetness, mWetness, mWetness, mWetness});

    const Vector3f wind = GetWind();
    SetVariable("g_wind", sp::ParamVector4f, Math::Vector4f{wind.x, wind.y, wind.z, mGustPhase});

    // Smoke has no one side to the sky: it gets the mean of the light from all around.
    const Settings& sun = sunFollowsTimeOfDay ? mTimeOfDayResult : current;
    const Vector3f around = s.ambient.empty() ? Vector3f{0, 0, 0} : s.ambient[0] * 0.28209478f;
    const auto paled = [](const Vector3f& light) { // or moonlight would dye it blue
        const float grey = Math::Dot(light, {0.3f, 0.59f, 0.11f});
        return Vector3f::Lerp(light, {grey, grey, grey}, 0.4f);
    };
    SetVariable("fxlight_sunColour", sp::ParamVector3f,
                paled(Unpack(sun.sunlightColour)) * sun.sunlightIntensity);
    SetVariable("fxlight_ambColour", sp::ParamVector3f,
                paled(around) * (s.ambientFactor * (1 + 2 * mFlash / FlashSeconds)));

    const Vector3f soldier = Unpack(s.soldierColour) * s.soldierIntensity;
    const float soldierHeight = std::max(std::sin((s.soldierTimeOfDay - 6) / 12 * Math::Pi), 0.1f) * 60;
    SetVariable("g_solder_light_colour", sp::ParamVector4f,
                Math::Vector4f{soldier.x, soldier.y, soldier.z, 1});
    SetVariable("g_solder_light_direction", sp::ParamVector3f,
                GetDirection(soldierHeight, s.soldierDirection));
    SetVariable("g_soldier_light_desaturation", sp::ParamVector4f,
                Math::Vector4f{s.soldierDesaturation, 0, 0, 0});
    PaintHaze();
    PaintSky();
}

/// Two rows: what the haze looks like towards the sun, and away from it.
void Atmosphere::PaintHaze()
{
    if (mHazeTexture && current.fog1 == mShownFog1 && current.fog2 == mShownFog2)
    {
        return;
    }
    mShownFog1 = current.fog1;
    mShownFog2 = current.fog2;
    std::vector<uint32_t> pixels(2 * HazeSteps);
    for (uint32_t i = 0; i < HazeSteps; ++i)
    {
        const float at = float(i) / (HazeSteps - 1);
        pixels[i] = Sample(current.fog1, at);
        pixels[HazeSteps + i] = Sample(current.fog2, at);
    }
    ShowPixels("lightscatter_Texture", mHazeTexture, pixels, HazeSteps);
}

/// The sky as it follows from the light: its colour from that of the ambient light, at the horizon what the
/// haze ends in, and a glow around the sun.
void Atmosphere::PaintSky()
{
    const Vector3f above = GetLightFromAbove(current.ambient) * current.ambientFactor;
    const Vector3f zenith{above.x * 0.55f, above.y * 0.85f, above.z * 1.2f};
    const auto horizon = [&](const Gradient& haze) {
        return haze.empty() ? zenith * 0.5f + above * 0.9f : Unpack(haze.back().second);
    };
    const Vector3f towards = horizon(current.fog1), away = horizon(current.fog2);
    const Settings& source = sunFollowsTimeOfDay ? mTimeOfDayResult : current;
    const Vector3f sunlight = Unpack(source.sunlightColour) * source.sunlightIntensity,
                   sun = GetDirectionToSun();
    const std::array<Vector3f, 5> look{above, towards, away, sunlight, sun};
    if (mSkyTexture && std::memcmp(&look, &mShownSky, sizeof look) == 0)
    {
        return;
    }
    mShownSky = look;

    std::vector<uint32_t> pixels(SkyColumns * SkyRows);
    for (uint32_t i = 0; i < pixels.size(); ++i)
    {
        const float angle = Math::TwoPi * float(i % SkyColumns) / SkyColumns;
        const float height = 1 - float(i / SkyColumns) / (SkyRows - 1); // 0 at the horizon, 1 at the zenith
        const float up = height * Math::HalfPi;
        const Vector3f way{std::cos(up) * std::sin(angle), std::sin(up), std::cos(up) * std::cos(angle)};
        const float facing = Math::Dot(way, sun);
        const float side = 0.5f + 0.5f * facing, clear = 1 - std::pow(1 - height, 3.0f);
        const Vector3f low = away + (towards - away) * side;
        const float glow = std::pow(std::max(facing, 0.0f), 12.0f) * 0.35f;
        pixels[i] = Pack(low + (zenith - low) * clear + sunlight * glow);
    }
    ShowPixels("env_map", mSkyTexture, pixels, SkyColumns);
}
}
