#include "scene/weather/RainSplashes.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Rand.h"
#include "kits/world/SimTerrain.h"
#include "scene/weather/RainParticles.h"

namespace
{
constexpr float Lifetime = 0.3f;   // seconds
constexpr float RingSize = 0.22f;  // when it goes
constexpr float DropSize = 0.045f; // that bursts where there is no water to make waves
constexpr float BelowAllGround = -10000;
constexpr size_t MostOnGround[] = {0, 300, 800}; // by the setting

// Seconds. A turret takes the places of its splashes along that late; and no splash outlives its handle.
constexpr float PoseLifetime = 0.25f, HandleLifetime = 2;
static_assert(HandleLifetime > Lifetime);

constexpr Math::Vector2f RingCorners[] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}};

/// As the shader takes it.
struct RingCorner
{
    Math::Vector3f middle, normal;
    MathPrim::PackedColour colour;
    float number, radius;
};

float GetRandom()
{
    return float(Crt::Rand()) / Crt::RandMax;
}

float GetRingOpacity(float u, float v)
{
    constexpr float crest = 0.8f, inner = 0.3f, outer = 0.2f; // shares of the radius
    const float beyond = std::hypot(2 * u - 1, 2 * v - 1) - crest;
    return std::max(1 - (beyond < 0 ? -beyond / inner : beyond / outer), 0.0f);
}
}

RainSplashMaker::RainSplashMaker() : mCallbackId(SystemConfig::RegisterCallback(this, {KeyOf("RainDetail")}))
{
    ReloadConfig();
}

RainSplashMaker::~RainSplashMaker()
{
    SystemConfig::UnregisterCallback(mCallbackId);
}

void RainSplashMaker::ReloadConfig()
{
    const uint32_t detail = SystemConfig::GetSetting("RainDetail");
    mMostOnGround = MostOnGround[std::min(detail == SystemConfig::NoValue ? 1 : detail, 2u)];
}

void RainSplashMaker::Update(float seconds, float density, float distance, const Math::Vector3f& centre,
                             const SimTerrain* terrain, bool isLifted)
{
    mDensity = mMostOnGround > 0 ? std::clamp(density, 0.0f, 1.0f) : 0;
    mDistance = distance;
    Age(seconds);
    if (!terrain || seconds <= 0)
    {
        return;
    }
    const auto wanted = size_t(mDensity * float(mMostOnGround));
    const auto present = size_t(std::ranges::count(mSplashes, nullptr, &Splash::model));
    const auto births = size_t(std::ceil(float(wanted) * std::min(seconds / Lifetime, 1.0f)));
    for (size_t i = 0; i < births && present + i < wanted && mSplashes.size() < 2 * mMostOnGround; ++i)
    {
        Splash splash;
        splash.position = {centre.x + (GetRandom() * 2 - 1) * distance, 0,
                           centre.z + (GetRandom() * 2 - 1) * distance};
        splash.position.y =
            isLifted ? BelowAllGround
                     : terrain->GetSurfaceHeightNormal(splash.position.x, splash.position.z, splash.normal);
        mSplashes.push_back(splash);
    }
}

/// Forgets old splashes, old poses, and the models that are no longer drawn.
void RainSplashMaker::Age(float seconds)
{
    for (Splash& splash : mSplashes)
    {
        splash.age += seconds;
    }
    std::erase_if(mSplashes, [](const Splash& splash) { return splash.age >= Lifetime; });

    for (auto& [key, model] : mModels)
    {
        model.sinceUse += seconds;
        model.sincePose += seconds;
        if (model.sincePose >= PoseLifetime)
        {
            model.sincePose = 0;
            model.handle.surfaces.clear();
        }
    }
    std::erase_if(mModels, [](const auto& entry) { return entry.second.sinceUse >= HandleLifetime; });
}

RainSplashMaker::Handle* RainSplashMaker::GetHandle(ra::Mesh* mesh, const void* pose)
{
    Model& model = mModels[{mesh, pose}];
    model.sinceUse = 0;
    return &model.handle;
}

void RainSplashMaker::Attach(uint32_t index, const Handle& model, const Math::Matrix43f& transform)
{
    Splash& splash = mSplashes[index];
    if (splash.model == &model)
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
    if (!handle.enabled || handle.surfaces.empty() || mSplashes.size() >= 2 * mMostOnGround)
    {
        return;
    }
    // Those that a model gets at once must not all go at once, or it would blink.
    mSplashes.push_back({.age = GetRandom() * Lifetime / 3,
                         .material = handle.material,
                         .model = &handle,
                         .seed = handle.surfaces[size_t(Crt::Rand()) % handle.surfaces.size()]});
    Attach(uint32_t(mSplashes.size() - 1), handle, transform);
}

/// Rings that widen and pale on water, specks elsewhere.
void RainSplashMaker::Draw()
{
    static const Dictionary::Key water = KeyOf("water");
    if (mSplashes.empty())
    {
        return;
    }
    if (!mParticles)
    {
        constexpr int capacity = 2 * int(std::ranges::max(MostOnGround));
        mParticles = std::make_unique<RainParticles>("rainsplashes", RingCorners, GetRingOpacity, capacity);
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentNormal, sp::TypeFloat3);
        list.Add(sp::ComponentDiffuse, sp::TypeByte4);
        list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
        mCorners = std::make_unique<sp::VertexSet>();
        mCorners->Create(list, sp::UsageDynamic, capacity * RainParticles::CornerCount);
    }
    mCorners->SetVertexCount(int(mSplashes.size()) * RainParticles::CornerCount);
    auto* corner = static_cast<RingCorner*>(mCorners->Lock(sp::LockWrite));
    for (const Splash& splash : mSplashes)
    {
        const float share = splash.age / Lifetime,
                    radius = (splash.material == water ? RingSize : DropSize) * (0.3f + 0.7f * share);
        const MathPrim::PackedColour colour =
            MathPrim::Colour::FromFloats(0.85f, 0.9f, 0.95f, 0.7f * (1 - share));
        for (int number = 0; number < RainParticles::CornerCount; ++number)
        {
            *corner++ = {splash.position + splash.normal * 0.02f, splash.normal, colour, float(number),
                         radius};
        }
    }
    mCorners->Unlock();
    mParticles->Draw(*mCorners, int(mSplashes.size()));
}
