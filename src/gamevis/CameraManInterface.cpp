#include "gamevis/CameraManInterface.h"

void CameraMan_GameCameraInterface::GetFocus(V& place, bool throughCamera)
{
    if (throughCamera)
    {
        place = mCamera.target;
    }
    else
    {
        mCamera.GetFocus(place);
    }
}

void CameraMan_GameCameraInterface::FocusOnEntity(const CameraCircle& circle)
{
    ClearPendingFocus();
    mCircle = circle;
    mCamera.FocusOnEntity(circle);
}

void CameraMan_GameCameraInterface::FocusOnPosition(const MathPrim::OBB2f& area)
{
    ClearPendingFocus();
    mArea = area;
    mCamera.FocusOnPosition(area);
}

void CameraMan_GameCameraInterface::ClearPendingFocus()
{
    mCircle.reset();
    mArea.reset();
    mCamera.Unclamp();
}

bool CameraMan_GameCameraInterface::GetPendingPositionTarget(float out[3])
{
    if (!mCircle)
    {
        return false;
    }
    out[0] = mCircle->centre.x;
    out[1] = mCircle->centre.y;
    out[2] = mCircle->centre.z;
    return true;
}

bool CameraMan_GameCameraInterface::GetPendingEntityTarget(MathPrim::OBB2f& out)
{
    if (mArea)
    {
        out = *mArea;
    }
    return mArea.has_value();
}
