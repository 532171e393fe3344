#include "scene/weather/RainRenderer.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/core/Random.h"
#include "kits/draw/Device.h"

namespace
{
constexpr int DropCount = 3000;
constexpr float Speed = 18;                 // units a second
constexpr Math::Vector3f Space{40, 24, 40}; // around the eye, filled with drops again and again
}

RainRenderer::RainRenderer()
{
    mShader.SetShaderName("rain");
    mShader.SetupBuffer(0, mParameters);
}

RainRenderer::~RainRenderer() = default;

void RainRenderer::Update(float seconds, const Math::Vector3f& wind)
{
    mVelocity = {wind.x, -Speed, wind.z};
    mFallen += mVelocity * seconds;
    mFallen = {std::fmod(mFallen.x, Space.x), std::fmod(mFallen.y, Space.y), std::fmod(mFallen.z, Space.z)};
}

/// Each drop is a thin rectangle: its place in the space, from 0 to 1, and which corner.
void RainRenderer::MakeDrops()
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
    mDrops.reset(sp::Device::Instance()->CreateVertexSet());
    mDrops->Create(list, sp::UsageStatic, DropCount * 4);
    mIndices.reset(sp::Device::Instance()->CreateIndexSet());
    mIndices->Create(sp::UsageStatic, DropCount * 6);

    Random random;
    auto* value = static_cast<float*>(mDrops->Lock(sp::LockWrite));
    uint16_t* index = mIndices->Lock(sp::LockWrite);
    for (int drop = 0; drop < DropCount; ++drop)
    {
        const float place[3] = {random.GetUnitInclusive(), random.GetUnitInclusive(),
                                random.GetUnitInclusive()};
        for (int corner = 0; corner < 4; ++corner)
        {
            value = std::copy_n(place, 3, value);
            *value++ = float(corner & 1) * 2 - 1;
            *value++ = float(corner / 2);
        }
        for (const int corner : {0, 1, 2, 2, 1, 3})
        {
            *index++ = uint16_t(drop * 4 + corner);
        }
    }
    mIndices->Unlock();
    mDrops->Unlock();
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
    const auto set = [this](const char* name, const Math::Vector3f& value) {
        RunTimeStruct::Write(
            {Dictionary::Instance().GetKey(name), 1, RunTimeStruct::GetTypeInfo_Math_Vector3f()}, mParameters,
            value);
    };
    set("space", Space);
    set("fallen", mFallen);
    set("velocity", mVelocity);
    mIndices->SetRange(0, drops * 6);
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(mDrops.get(), mIndices.get(), &mShader, mParameters, 0, 0, sp::DrawTriangles);
    device.SubmitDrawItem(item);
}
