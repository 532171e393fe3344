#include "scene/camera/CameraOperator.h"

#include <algorithm>

#include "kits/calc/ViewRange.h"
#include "kits/core/DataFile.h"

const CameraOperator::Setting CameraOperator::Settings[ValueCount] = {
    {"FieldOfView", 60, 120, 90},
    {"ClipNear", 0.1f, 15, 0.1f},
    {"ClipFar", 15, 100000, 100000},
    {"SlideTargetRate", 0.1f, 50, 20},
    {"SlideTargetBase", 1, 50, 4},
    {"SlideTargetThreshold", 1, 50, 1},
    {"SlideDistRate", 0, 100, 20},
    {"SlideDistBase", 0, 10, 4},
    {"SlideDistThreshold", 1, 50, 1},
    {"SlideOrbitRate", 0, 100, 20},
    {"SlideOrbitBase", 0, 10, 4},
    {"SlideOrbitThreshold", 1, 50, 1},
    {"SlideDeclRate", 0, 100, 20},
    {"SlideDeclBase", 0, 10, 4},
    {"SlideDeclThreshold", 1, 50, 4},
    {"DistMin", 0, 1000, 0},
    {"DistMax", 0, 50000, 25000},
    {"DistMinDead", 0, 1000, 0},
    {"DistMaxDead", 0, 50000, 0},
    {"DistScale", 0, 100, 1},
    {"DistExp", 0, 100, 1},
    {"DistGroundMin", 0, 100, 0},
    {"DistGroundTargetHeight", 0, 10, 1},
    {"DistMinGround", 1, 100, 1},
    {"DistRateMouse", 0, 100, 10},
    {"DistRateWheelZoomIn", 0, 100, 6},
    {"DistRateWheelZoomOut", 0, 100, 6},
    {"DistExpMouse", 0, 10, 1.5f},
    {"DistExpWheel", 0, 10, 1.5f},
    {"TrackElastic", 0, 100, 1},
    {"TrackBoundScale", 0.5f, 3, 2},
    {"DeclBelow", -90, 0, -45},
    {"DeclBelowClose", -90, 0, -45},
    {"DeclAbove", 0, 90, 80},
    {"DeclRateMouse", 0.005f, 10, -0.01f},
    {"OrbitRateMouse", 0.005f, 10, -0.01f},
    {"PanScaleMouseDefZ", 0.5f, 10, 3},
    {"PanScaleKeyboardDefZ", 0.5f, 10, 3},
    {"PanScaleScreenDefZ", 0.5f, 10, 3},
    {"PanScaleMouseMinZ", 0.5f, 10, 3},
    {"PanScaleKeyboardMinZ", 0.5f, 10, 3},
    {"PanScaleScreenMinZ", 0.5f, 10, 3},
    {"EntityMinViewAngle", 0, 10, 0.01f},
    {"DefaultHeight", 0, 500, 30},
    {"DefaultDeclination", 0, 500, 30},
    {"DefaultAngle", 0, 500, 30},
    {"NearPlaneShifter", 0, 1000, 0.035f},
    {"CameraMode", 0, 500, 30},
    {"RotationEnabled", 0, 500, 30},
    {"DeclinationEnabled", 0, 500, 30},
    {"ZoomLocked", 0, 500, 30},
    {"NISletDistMin", 0, 1000, 0},
    {"NISletDistMax", 0, 50000, 25000},
    {"NISletDistGroundMin", 0, 100, 0},
    {"NISletDistMinGround", 1, 100, 1},
    {"NISletDeclBelow", -90, 0, -45},
    {"NISletDeclAbove", 0, 90, 80},
    {"PanAccelerate", 0, 20, 0},
    {"PanStartSpeedScalar", 0, 20, 1},
    {"PanMaxSpeedScalar", 0, 20, 2},
};

CameraOperator::CameraOperator()
{
    std::transform(std::begin(Settings), std::end(Settings), values,
                   [](const Setting& setting) { return setting.initial; });
}

bool CameraOperator::LoadSettings(const char* path)
{
    DataFile lua(path);
    if (!lua.IsLoaded())
    {
        return false;
    }
    for (int i = 0; i < ValueCount; ++i)
    {
        double value = 0;
        if (lua.GetNumber(Settings[i].name, value))
        {
            values[i] = ViewRange::Hold(value);
        }
    }
    lua.TellUnread();
    return true;
}
