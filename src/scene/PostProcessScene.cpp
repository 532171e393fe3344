#include "scene/PostProcessScene.h"

#include <algorithm>

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "scene/GameView.h"
#include "scene/ScreenQuad.h"
#include "scene/weather/Atmosphere.h"

namespace
{
constexpr int GlowShare = 4; // the glow is that much coarser than the screen

std::unique_ptr<sp::Texture> MakeTarget(const char* name, int width, int height)
{
    std::unique_ptr<sp::Texture> texture(sp::Device::Instance()->CreateTexture());
    texture->SetName(name);
    const bool isMade =
        texture->Create({.width = uint32_t(width), .height = uint32_t(height), .renderTarget = true});
    return isMade ? std::move(texture) : nullptr;
}

void SetTexture(sp::SimpleShader& shader, const char* parameter, const sp::Texture* texture)
{
    const RunTimeStruct::Ref place(KeyOf(parameter), 1, RunTimeStruct::GetTypeInfo_sp_Texture());
    if (void* value = shader.GetDataBuffer().GetVoidPtr(place))
    {
        *static_cast<uint64_t*>(value) = texture ? texture->GetHandle() : 0;
    }
}

/// Over all of the target.
void Fill(sp::SimpleShader& shader)
{
    sp::Device& device = *sp::Device::Instance();
    const FlatView flat(device);
    constexpr uint32_t white = 0xFFFFFFFF;
    // one triangle, so that no pixel is worked on twice
    const MathPrim::Vertex corners[3] = {
        {0, 0, 0, white, 0, 0}, {2, 0, 0, white, 2, 0}, {0, 2, 0, white, 0, 2}};
    device.Draw(shader, sp::DrawTriangles, corners, 3);
}
}

PostProcessScene::PostProcessScene(GameView& owner)
    : Scene("PostProcessScene"), mOwner(owner), mBright("post_bright"), mBlur("post_blur"), mFinish("post")
{}

PostProcessScene::~PostProcessScene() = default;

bool PostProcessScene::MakeTextures(int width, int height)
{
    if (!mFrame || mFrame->GetWidth() != width || mFrame->GetHeight() != height)
    {
        mFrame = MakeTarget("Picture of the world", width, height);
        for (std::unique_ptr<sp::Texture>& glow : mGlow)
        {
            glow = MakeTarget("Glow", std::max(width / GlowShare, 1), std::max(height / GlowShare, 1));
        }
    }
    return mFrame && mGlow[0] && mGlow[1];
}

void PostProcessScene::Render()
{
    sp::Device* device = sp::Device::Instance();
    const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere();
    if (!device || device->IsNull() || !atmosphere)
    {
        return;
    }
    const ra::Atmosphere::Settings& s = atmosphere->current;
    const bool glows = s.exposureBlurThreshold < 1;
    if (!glows && s.exposureLow == 0 && s.exposureHigh == 1 && s.desaturation == 0 &&
        device->GetGlobalFloat(KeyOf("postprocess_sepia")) == 0)
    {
        return;
    }
    int width = 0, height = 0;
    device->GetTargetSize(width, height);
    if (!MakeTextures(width, height) || !device->CopyBackBuffer(*mFrame, {}, {}))
    {
        return;
    }
    if (glows)
    {
        DrawGlow();
    }
    SetTexture(mFinish, "source", mFrame.get());
    SetTexture(mFinish, "glow", glows ? mGlow[0].get() : nullptr);
    Fill(mFinish);
}

/// What is bright, drawn small and blurred: first along rows, then along columns.
void PostProcessScene::DrawGlow()
{
    sp::Device& device = *sp::Device::Instance();
    const sp::Device::TargetState before = device.SaveTargets();
    const auto draw = [&device](sp::SimpleShader& shader, const sp::Texture& source, sp::Texture& to) {
        SetTexture(shader, "source", &source);
        sp::RenderTarget target;
        target.AddTarget(&to);
        if (device.BeginTarget(target))
        {
            Fill(shader);
        }
    };
    draw(mBright, *mFrame, *mGlow[0]);
    const RunTimeStruct::Ref step(KeyOf("blurStep"), 1, RunTimeStruct::GetTypeInfo_Math_Vector2f());
    for (const bool isRow : {true, false})
    {
        const Math::Vector2f size{isRow ? 1.0f / float(mGlow[0]->GetWidth()) : 0,
                                  isRow ? 0 : 1.0f / float(mGlow[0]->GetHeight())};
        RunTimeStruct::Write(step, mBlur.GetDataBuffer(), size);
        draw(mBlur, *mGlow[isRow ? 0 : 1], *mGlow[isRow ? 1 : 0]);
    }
    device.RestoreTargets(before);
}
