#include "scene/LitSurface.h"

#include "kits/draw/Device.h"

LitSurface::LitSurface(const char* shader, const MathPrim::Spheref& bounds)
{
    mShader.SetShaderName(shader);
    mShader.SetupBuffer(0, mParameters);
    if (LightManager* lights = LightManager::Instance())
    {
        mRequirements = lights->AllocateLightRequirements();
        lights->BeginLightRequirements(mRequirements);
        lights->PrepareShaderLights(mShader);
        lights->EndLightRequirements();
        mLitObject = lights->AddLitObject(mRequirements, bounds);
    }
}

LitSurface::~LitSurface()
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->RemoveLitObject(mLitObject);
        lights->ReleaseLightRequirements(mRequirements);
    }
}

void LitSurface::Draw(sp::VertexSet& vertices, sp::IndexSet& indices)
{
    sp::Device& device = *sp::Device::Instance();
    sp::DrawItem& item = device.AcquireDrawItem();
    item.Setup(&vertices, &indices, &mShader, mParameters, 0, 0, sp::DrawTriangles);
    if (LightManager* lights = LightManager::Instance())
    {
        lights->UpdateLitObject(Math::Identity43, false, mLitObject);
        lights->SetCurrentLitObject(mLitObject);
        lights->BindLightsToShader(item);
        lights->ClearCurrentLitObject();
    }
    device.SubmitDrawItem(item);
}
