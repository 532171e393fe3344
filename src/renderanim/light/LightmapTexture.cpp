#include "renderanim/light/LightmapTexture.h"

#include <cmath>

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"

namespace
{
constexpr uint32_t TargetSide = 512, GlowSide = 32; // pixels
}

LightmapTexture::LightmapTexture() = default;

LightmapTexture::~LightmapTexture()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetGlobalTexture(KeyOf("g_texPointLightmap"), nullptr);
    }
}

bool LightmapTexture::Create(float worldWidth, float worldLength)
{
    mWidth = worldWidth;
    mLength = worldLength;
    mIsDark = false;
    sp::Device* device = sp::Device::Instance();
    if (!device || !(worldWidth > 0 && worldLength > 0))
    {
        return false;
    }
    if (!mTarget)
    {
        MakeGlow();
        mShader = std::make_unique<sp::SimpleShader>("pointlightmap");
        void* place =
            mShader->GetDataBuffer().GetVoidPtr({KeyOf("tex0"), 1, RunTimeStruct::GetTypeInfo_sp_Texture()});
        if (place)
        {
            *static_cast<uint64_t*>(place) = mGlow->GetHandle();
        }
        mTarget.reset(device->CreateTexture());
        mTarget->SetName("Point lights");
        mTarget->Create(sp::Texture::MakeFormat("target", TargetSide, TargetSide));
    }
    const Math::Vector2f size{1 / mWidth, 1 / mLength};
    device->SetGlobalVariable(KeyOf("pointLightmapSizeInv"), sp::ParamVector2f, &size);
    device->SetGlobalTexture(KeyOf("g_texPointLightmap"), mTarget.get());
    return true;
}

/// A spot that fades evenly from its middle to its rim.
void LightmapTexture::MakeGlow()
{
    std::vector<uint32_t> pixels(GlowSide * GlowSide);
    const float middle = (GlowSide - 1) / 2.0f;
    for (uint32_t i = 0; i < pixels.size(); ++i)
    {
        const float distance =
            std::hypot(float(i % GlowSide) - middle, float(i / GlowSide) - middle) / middle;
        const auto level = uint32_t(std::lround(255 * std::max(1 - distance, 0.0f)));
        pixels[i] = 0xFF000000 | level << 16 | level << 8 | level;
    }
    mGlow.reset(sp::Device::Instance()->CreateTexture());
    mGlow->Create({GlowSide, GlowSide});
    mGlow->Upload({}, pixels.data(), GlowSide * 4);
}

void LightmapTexture::Render(const std::vector<PointLight>& lights)
{
    sp::Device* device = sp::Device::Instance();
    if (!device || !mTarget || mWidth <= 0 || mLength <= 0 || (mIsDark && lights.empty()))
    {
        return;
    }
    sp::RenderTarget target;
    target.AddTarget(mTarget.get());
    target.SetClearColour(0, 0, 0, 1);
    target.clearFlags = sp::ClearColour;
    const sp::Device::TargetState before = device->SaveTargets();
    if (!device->BeginTarget(target))
    {
        return;
    }
    mIsDark = lights.empty();

    mVertices.clear();
    for (const PointLight& light : lights)
    {
        const float x = light.position.x, z = light.position.z, reach = light.range;
        const MathPrim::PackedColour colour = MathPrim::Colour::FromFloats(light.r, light.g, light.b, 1);
        const MathPrim::Vertex corners[4] = {{x - reach, z - reach, 0, colour, 0, 0},
                                             {x + reach, z - reach, 0, colour, 1, 0},
                                             {x - reach, z + reach, 0, colour, 0, 1},
                                             {x + reach, z + reach, 0, colour, 1, 1}};
        for (const int corner : {0, 1, 2, 2, 1, 3})
        {
            mVertices.push_back(corners[corner]);
        }
    }
    if (!mVertices.empty())
    {
        const sp::FlatScope matrices(
            *device, {{{2 / mWidth, 0, 0, 0}, {0, -2 / mLength, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}});
        const sp::TechniqueScope additive(*device, KeyOf("additive"));
        device->Draw(*mShader, sp::DrawTriangles, mVertices.data(), int(mVertices.size()));
    }
    device->RestoreTargets(before);
}
