#include "scene/weather/RainParticles.h"

#include <algorithm>
#include <vector>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "renderanim/RenderParams.h"

namespace
{
constexpr int TwoTriangles[] = {0, 1, 2, 2, 1, 3};
constexpr int IndicesOfParticle = std::size(TwoTriangles);

std::unique_ptr<sp::Texture> PaintParticle(RainParticles::Opacity opacity)
{
    constexpr uint32_t side = 32;
    std::vector<uint32_t> pixels(side * side);
    for (uint32_t i = 0; i < pixels.size(); ++i)
    {
        const float u = (float(i % side) + 0.5f) / side, v = (float(i / side) + 0.5f) / side;
        pixels[i] = MathPrim::Colour::FromFloats(1, 1, 1, opacity(u, v));
    }
    auto texture = std::make_unique<sp::Texture>();
    texture->SetName("Rain");
    texture->Create({.width = side, .height = side, .levels = 0});
    texture->Upload({}, pixels.data(), side * sizeof(uint32_t));
    texture->GenerateMips();
    return texture;
}

void SetCorners(RunTimeStruct::Buffer& parameters, const char* name,
                const Math::Vector2f (&corners)[RainParticles::CornerCount])
{
    const RunTimeStruct::Ref member{KeyOf(name), RainParticles::CornerCount,
                                    RunTimeStruct::GetTypeInfo_Math_Vector2f()};
    if (auto* place = static_cast<Math::Vector2f*>(parameters.GetVoidPtr(member)))
    {
        std::ranges::copy(corners, place);
    }
}
}

RainParticles::RainParticles(const char* shader, const Math::Vector2f (&offsets)[CornerCount],
                             Opacity opacity, int capacity)
    : mTexture(PaintParticle(opacity)), mIndices(std::make_unique<sp::IndexSet>())
{
    Assert(capacity * CornerCount <= 0x10000); // indices have 16 bits
    mShader.SetShaderName(shader);
    mShader.SetupBuffer(0, mParameters);
    RenderParams::SetTexture(KeyOf("diffuseTex"), mParameters, mTexture.get());
    SetCorners(mParameters, "RainParticleOffsets", offsets);
    SetCorners(mParameters, "RainParticleUVs", {{0, 0}, {1, 0}, {0, 1}, {1, 1}});

    mIndices->Create(sp::UsageStatic, capacity * IndicesOfParticle);
    uint16_t* index = mIndices->Lock(sp::LockWrite);
    for (int particle = 0; particle < capacity; ++particle)
    {
        for (const int corner : TwoTriangles)
        {
            *index++ = uint16_t(particle * CornerCount + corner);
        }
    }
    mIndices->Unlock();
}

RainParticles::~RainParticles() = default;

void RainParticles::Draw(sp::VertexSet& corners, int count)
{
    Assert(count * IndicesOfParticle <= mIndices->GetCount());
    mIndices->SetRange(0, count * IndicesOfParticle);
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(&corners, mIndices.get(), &mShader, mParameters, 0, 0, sp::DrawTriangles);
    device.SubmitDrawItem(item);
}
