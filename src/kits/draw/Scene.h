#pragma once

#include "kits/calc/Types.h"

namespace sp
{
/// A view with its own matrices and part of the target. Scenes nest.
class Scene
{
public:
    Scene();

    /// 0: perspective, with the matrix of SetProjection or of SetFov and SetClipRange.
    /// 1: none, the view matrix leads straight to the screen (-1 to 1, y up).
    void SetProjectionMode(int mode) { mMode = mode; }
    void SetViewMatrix(const Math::Matrix43f&);
    void SetViewMatrix(const Math::Matrix4f& matrix) { mView = matrix; }
    void SetProjection(const Math::Matrix4f& matrix) { mProjection = matrix; }
    void SetClipRange(float nearDistance, float farDistance);
    void SetFov(float vertical, float aspect); // radians; width / height

    /// Fractions of the target; all of it at first.
    void SetScissor(const MathPrim::Rect2f& rectangle) { mScissor = rectangle; }
    void SetViewport(const MathPrim::Rect2f& rectangle) { mViewport = rectangle; }

    void Begin();
    /// Everything is as it was before Begin.
    void End();

private:
    void BuildProjection();

    int mMode = 0;
    Math::Matrix4f mView, mProjection;
    float mNear = 1, mFar = 1000, mFov = 1, mAspect = 1;
    MathPrim::Rect2f mScissor, mViewport;
    MathPrim::Rect2f mOldScissor, mOldViewport;
    bool mBegun = false;
};
}
