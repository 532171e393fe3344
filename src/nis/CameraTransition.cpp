#include "nis/CameraTransition.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "nis/playback/PlayerCamera.h"
#include "scene/camera/CameraMan.h"

namespace NIS
{
void CameraTransition::StartIn(const MathPrim::Camera& gameCamera, const Cinematic& cinematic)
{
    mDuration = mRemaining = times.in;
    mBlend.reset();
    if (MathPrim::Camera first; GetStartCamera(cinematic, first))
    {
        mBlend = Blend{gameCamera, first};
    }
}

void CameraTransition::StartOut(CameraMan& gameCamera, const Cinematic& cinematic)
{
    mDuration = mRemaining = times.out;
    mBlend.reset();
    if (MathPrim::Camera last; GetEndCamera(cinematic, last))
    {
        // The game's camera has limits. The way leads to where it really is, so that there is no jump.
        gameCamera.PlaceFromTransform(Matrix43::FromMatrix4(last.transform));
        gameCamera.SnapToTarget();
        gameCamera.Update(0);
        mBlend = Blend{last, outTarget.value_or(gameCamera)};
    }
}

bool CameraTransition::Update(float seconds, MathPrim::Camera& camera)
{
    mRemaining = mRemaining > seconds ? mRemaining - seconds : 0;
    if (mBlend)
    {
        mBlend->Apply(mRemaining > 0 ? std::clamp(1 - mRemaining / mDuration, 0.0f, 1.0f) : 1, camera);
    }
    return mRemaining <= 0;
}

void CameraTransition::Blend::Apply(float share, MathPrim::Camera& camera) const
{
    const Math::Matrix43f start = Matrix43::FromMatrix4(from.transform),
                          end = Matrix43::FromMatrix4(to.transform);
    Math::Quaternionf orientation =
        Quaternion::Slerp(MathPrim::QuaternionFromMatrix(start), MathPrim::QuaternionFromMatrix(end), share);
    Quaternion::Normalize(orientation);
    camera.SetWorldTransform(Matrix4::FromQuaternionTranslation(
        orientation, Math::Vector3f::Lerp(start.row[3], end.row[3], share)));
    camera.SetFov(MathPrim::Lerpf(from.fov, to.fov, share));
    camera.SetClipPlanes(MathPrim::Lerpf(from.nearDistance, to.nearDistance, share),
                         MathPrim::Lerpf(from.farDistance, to.farDistance, share));
}
}
