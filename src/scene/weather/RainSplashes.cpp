#include "scene/weather/RainSplashes.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/fault/Rand.h"
#include "kits/world/SimTerrain.h"

namespace
{
constexpr float Lifetime = 0.3f; // seconds
constexpr float Size = 0.12f;    // when it goes
constexpr float BelowAllGround = -10000;

float GetRandom()
{
    return float(Crt::Rand()) / 32767;
}
}

RainSplashMaker::RainSplashMaker()
{
    ReloadConfig();
}

void RainSplashMaker::ReloadConfig()
{
    constexpr int capacities[] = {0, 300, 800};
    const uint32_t detail = SystemConfig::GetSetting("RainDetail");
    mCapacity = capacities[std::min(detail == SystemConfig::NoValue ? 1 : detail, 2u)];
}

void RainSplashMaker::Update(float seconds, float density, float distance, const Math::Vector3f& centre,
                             const SimTerrain* terrain, bool isLifted)
{
    mDensity = mCapacity > 0 ? std::clamp(density, 0.0f, 1.0f) : 0;
    mDistance = distance;
    for (Splash& splash : mSplashes)
    {
        splash.age += seconds;
    }
    std::erase_if(mSplashes, [](const Splash& splash) { return splash.age >= Lifetime; });
    if (!terrain || seconds <= 0)
    {
        return;
    }
    const auto wanted = size_t(mDensity * float(mCapacity));
    const auto births = size_t(std::ceil(float(wanted) * std::min(seconds / Lifetime, 1.0f)));
    for (size_t i = 0; i < births && mSplashes.size() < wanted; ++i)
    {
        Splash splash{};
        splash.position = {centre.x + (GetRandom() * 2 - 1) * distance, 0,
                           centre.z + (GetRandom() * 2 - 1) * distance};
        splash.position.y =
            isLifted ? BelowAllGround
                     : terrain->GetSurfaceHeightNormal(splash.position.x, splash.position.z, splash.normal);
        mSplashes.push_back(splash);
    }
}

void RainSplashMaker::Attach(uint32_t index, const Math::Matrix43f& transform)
{
    Splash& splash = mSplashes[index];
    if (splash.isOnModel)
    {
        splash.position = MathPrim::TransformPoint(splash.seed.position, transform);
        splash.normal = MathPrim::RotateVector(splash.seed.normal, transform);
    }
}

bool RainSplashMaker::SetMaterial(Handle& handle, Dictionary::Key material)
{
    handle.material = material;
    return true;
}

void RainSplashMaker::Spawn(Handle& handle, const Math::Matrix43f& transform)
{
    if (!handle.enabled || handle.surfaces.empty() || mSplashes.size() >= size_t(mCapacity))
    {
        return;
    }
    Splash splash{};
    splash.isOnModel = true;
    splash.seed = handle.surfaces[size_t(Crt::Rand()) % handle.surfaces.size()];
    splash.material = handle.material;
    mSplashes.push_back(splash);
    Attach(uint32_t(mSplashes.size() - 1), transform);
}

/// Rings that widen and pale.
void RainSplashMaker::Draw()
{
    if (mSplashes.empty())
    {
        return;
    }
    mVertices.clear();
    for (const Splash& splash : mSplashes)
    {
        const float share = splash.age / Lifetime, radius = Size * (0.3f + 0.7f * share);
        const MathPrim::PackedColour colour =
            MathPrim::Colour::FromFloats(0.85f, 0.9f, 0.95f, 0.5f * (1 - share));
        const Math::Matrix3f axes = Matrix3::FromDirection(splash.normal);
        const Math::Vector3f right = axes.row[0] * radius, up = axes.row[1] * radius;
        const Math::Vector3f middle = splash.position + splash.normal * 0.02f;
        const auto corner = [&](float u, float v) {
            const Math::Vector3f p = middle + right * (2 * u - 1) + up * (2 * v - 1);
            return MathPrim::Vertex{p.x, p.y, p.z, colour, u, v};
        };
        for (const auto& [u, v] :
             {std::pair{0.0f, 0.0f}, {1.0f, 0.0f}, {0.0f, 1.0f}, {0.0f, 1.0f}, {1.0f, 0.0f}, {1.0f, 1.0f}})
        {
            mVertices.push_back(corner(u, v));
        }
    }
    sp::Device::Instance()->Draw(mShader, sp::DrawTriangles, mVertices.data(), int(mVertices.size()));
}
