#include "kits/draw/Scene.h"

#include "kits/draw/Device.h"

namespace sp
{
Scene::Scene()
    : mView(Math::Identity4), mProjection(Math::Identity4), mScissor(0, 1, 0, 1), mViewport(0, 1, 0, 1)
{}

void Scene::SetViewMatrix(const Math::Matrix43f& matrix)
{
    for (int i = 0; i < 4; ++i)
    {
        mView.row[i] = {matrix.row[i].x, matrix.row[i].y, matrix.row[i].z, i == 3 ? 1.0f : 0.0f};
    }
}

void Scene::SetClipRange(float nearDistance, float farDistance)
{
    mNear = nearDistance;
    mFar = farDistance;
    BuildProjection();
}

void Scene::SetFov(float vertical, float aspect)
{
    mFov = vertical;
    mAspect = aspect;
    BuildProjection();
}

/// Depth 0 at the near plane, 1 at the far one; what lies in front has a growing z.
void Scene::BuildProjection()
{
    const float height = 1 / std::max(std::tan(mFov / 2), 1e-6f);
    const float depth = mFar / std::max(mFar - mNear, 1e-6f);
    mProjection = {{{height / std::max(mAspect, 1e-6f), 0, 0, 0},
                    {0, height, 0, 0},
                    {0, 0, depth, 1},
                    {0, 0, -mNear * depth, 0}}};
}

void Scene::Begin()
{
    Device* device = Device::Instance();
    if (!device || mBegun)
    {
        return;
    }
    mBegun = true;
    device->PushTransforms(mMode == 1 ? Math::Identity4 : mProjection, mView);
    mOldViewport = device->GetViewport();
    mOldScissor = device->GetScissor();
    device->SetViewport(mViewport);
    device->SetScissor(mScissor);
}

void Scene::End()
{
    Device* device = Device::Instance();
    if (!device || !mBegun)
    {
        return;
    }
    mBegun = false;
    device->PopTransforms();
    device->SetViewport(mOldViewport);
    device->SetScissor(mOldScissor);
}
}
