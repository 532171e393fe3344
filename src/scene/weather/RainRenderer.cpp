#include "scene/weather/RainRenderer.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/core/Random.h"
#include "kits/draw/Device.h"
#include "scene/weather/RainParticles.h"

namespace
{
constexpr int DropCount = 3000;
constexpr float Speed = 18;                 // units a second
constexpr Math::Vector3f Space{40, 24, 40}; // around the eye, filled with drops again and again

// A streak: units to the side, and seconds of its fall.
constexpr Math::Vector2f StreakCorners[] = {{-0.008f, 0}, {0.008f, 0}, {-0.008f, 0.03f}, {0.008f, 0.03f}};

float GetStreakOpacity(float u, float v)
{
    return (1 - std::fabs(2 * u - 1)) * (1 - v / 2);
}
}

RainRenderer::RainRenderer() = default;
RainRenderer::~RainRenderer() = default;

void RainRenderer::Update(float seconds, const Math::Vector3f& wind)
{
    mVelocity = {wind.x, -Speed, wind.z};
    mFallen += mVelocity * seconds;
    mFallen = {std::fmod(mFallen.x, Space.x), std::fmod(mFallen.y, Space.y), std::fmod(mFallen.z, Space.z)};
}

/// Each corner of a drop has its place in the space, from 0 to 1, and its number.
void RainRenderer::MakeDrops()
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
    mDrops.reset(sp::Device::Instance()->CreateVertexSet());
    mDrops->Create(list, sp::UsageStatic, DropCount * RainParticles::CornerCount);

    Random random;
    auto* value = static_cast<float*>(mDrops->Lock(sp::LockWrite));
    for (int drop = 0; drop < DropCount; ++drop)
    {
        const float place[3] = {random.GetUnitInclusive(), random.GetUnitInclusive(),
                                random.GetUnitInclusive()};
        for (int corner = 0; corner < RainParticles::CornerCount; ++corner)
        {
            value = std::copy_n(place, 3, value);
            *value++ = float(corner);
            *value++ = 0;
        }
    }
    mDrops->Unlock();
    mParticles = std::make_unique<RainParticles>("rain", StreakCorners, GetStreakOpacity, DropCount);
}

void RainRenderer::Draw(float density)
{
    const int drops = int(std::clamp(density, 0.0f, 1.0f) * DropCount);
    if (drops == 0)
    {
        return;
    }
    if (!mDrops)
    {
        MakeDrops();
    }
    const auto set = [this]<class T>(const char* name, const T& value) {
        RunTimeStruct::Write({KeyOf(name), 1, RunTimeStruct::TypeOf<T>()}, mParticles->GetParameters(),
                             value);
    };
    set("RainEmitterVolumeSize", Space);
    set("RainHalfEmitterVolumeSize", Space / 2);
    set("RainTileFractionalPart", Math::Vector2f{mFallen.x / Space.x, mFallen.z / Space.z});
    set("fallen", mFallen.y / Space.y);
    set("velocity", mVelocity);
    mParticles->Draw(*mDrops, drops);
}
