#include "fx/render/FXDisplacementPass.h"

#include <cmath>

#include "fx/render/FXRender.h"
#include "fx/render/FXShader.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "renderanim/texture/TextureSet.h"

FXDisplacementPass::Item::~Item()
{
    if (mPlace >= 0)
    {
        sInstance->mQueue[size_t(mPlace)] = nullptr;
    }
}

void FXDisplacementPass::Create()
{
    if (!sInstance)
    {
        sInstance = new FXDisplacementPass;
    }
}

void FXDisplacementPass::Destroy()
{
    delete std::exchange(sInstance, nullptr);
}

FXDisplacementPass::FXDisplacementPass() : mIsAllowed(!Plat::Options::Exist("nodisplacement"))
{
    ra::LoadTextureSet("Data:Art\\FX\\heatnoise", mNoise);
}

FXDisplacementPass::~FXDisplacementPass()
{
    EmptyQueue();
}

void FXDisplacementPass::Advance(float seconds)
{
    constexpr float framesPerSecond = 60, frames = 301; // the shader's noise comes round in so many
    mNoiseFrame = std::fmod(mNoiseFrame + seconds * framesPerSecond, frames);
}

void FXDisplacementPass::Queue(Item& item)
{
    if (item.mPlace >= 0)
    {
        return;
    }
    item.mPlace = int(mQueue.size());
    mQueue.push_back(&item);
}

void FXDisplacementPass::EmptyQueue()
{
    for (Item* item : mQueue)
    {
        if (item)
        {
            item->mPlace = -1;
        }
    }
    mQueue.clear();
}

void FXDisplacementPass::Render(const MathPrim::Camera& camera)
{
    AssertMainThread();
    std::erase(mQueue, nullptr);
    if (FXRender* renderer = FXRender::Instance(); renderer && mIsAllowed && mFidelity > 1 && !mQueue.empty())
    {
        DrawQueue(*renderer, camera);
    }
    EmptyQueue();
}

void FXDisplacementPass::DrawQueue(FXRender& renderer, const MathPrim::Camera& camera)
{
    FXShader* shader = mQueue.front()->GetShader();
    if (!shader)
    {
        dbTimeStampedTracefAux("There's a displacement FX without a shader.");
        return;
    }
    const ra::TextureSet* noise = mNoise.Data<ra::TextureSet>();
    CopyScreen();
    shader->SetVariable(KeyOf("noiseTex"), noise ? noise->GetTexture() : nullptr);
    shader->SetVariable(KeyOf("frameNum"), int(mNoiseFrame) + 1);
    shader->SetVariable(KeyOf("srcTex"), mScreenCopy.get());

    renderer.SetShader(shader);
    renderer.BeginScreenSpace(FXRender::ScreenFog::ByNormal);
    for (const Item* item : mQueue)
    {
        item->Draw(renderer, shader->GetFragment(), camera);
    }
    renderer.EndScreenSpace();
    renderer.EndBatch();
}

void FXDisplacementPass::CopyScreen()
{
    sp::Device& device = *sp::Device::Instance();
    const sp::DisplayMode& mode = device.GetMode();
    if (!mScreenCopy || mScreenCopy->GetWidth() != int(mode.width) ||
        mScreenCopy->GetHeight() != int(mode.height))
    {
        mScreenCopy.reset(device.CreateTexture());
        mScreenCopy->SetName("FX screen copy");
        mScreenCopy->Create({.width = mode.width, .height = mode.height, .renderTarget = true});
    }
    device.CopyBackBuffer(*mScreenCopy, {}, {});
}
