#pragma once

#include "kits/calc/Camera.h"

/// A camera with the values by which the player's camera is tuned.
class CameraOperator : public MathPrim::Camera
{
public:
    // clang-format off
    /// Angles are in degrees. Slide: how the view follows what is wanted. Rate: the share of the way in a
    /// second; Base: the least speed; Threshold: from how near on it lands softly.
    enum Value : int
    {
        FieldOfView, ClipNear, ClipFar,
        SlideTargetRate, SlideTargetBase, SlideTargetThreshold,
        SlideDistRate, SlideDistBase, SlideDistThreshold,
        SlideOrbitRate, SlideOrbitBase, SlideOrbitThreshold,
        SlideDeclRate, SlideDeclBase, SlideDeclThreshold,
        DistMin, DistMax, DistMinDead, DistMaxDead, DistScale, DistExp,
        DistGroundMin, DistGroundTargetHeight, DistMinGround,
        DistRateMouse, DistRateWheelZoomIn, DistRateWheelZoomOut, DistExpMouse, DistExpWheel,
        TrackElastic, TrackBoundScale,
        DeclBelow, DeclBelowClose, DeclAbove, DeclRateMouse, OrbitRateMouse,
        PanScaleMouseDefZ, PanScaleKeyboardDefZ, PanScaleScreenDefZ,
        PanScaleMouseMinZ, PanScaleKeyboardMinZ, PanScaleScreenMinZ,
        EntityMinViewAngle, DefaultHeight, DefaultDeclination, DefaultAngle, NearPlaneShifter,
        CameraMode, RotationEnabled, DeclinationEnabled, ZoomLocked,
        NISletDistMin, NISletDistMax, NISletDistGroundMin, NISletDistMinGround, NISletDeclBelow, NISletDeclAbove,
        PanAccelerate, PanStartSpeedScalar, PanMaxSpeedScalar,
        ValueCount
    };
    // clang-format on

    struct Setting
    {
        const char* name; // in the settings file; scripts put "TV_" in front
        float minimum, maximum, initial;
    };
    static const Setting Settings[ValueCount];

    CameraOperator();

    /// A Lua file that gives some of the values by their names. False, and nothing changes, when it can't be
    /// read.
    bool LoadSettings(const char* path);

    float values[ValueCount];
};
