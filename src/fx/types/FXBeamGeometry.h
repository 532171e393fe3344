#pragma once

#include "fx/render/FXRender.h"

class FXBeamType;

/// A beam as it is in one frame, in the world.
struct FXBeamShape
{
    Math::Vector3f start, end, direction;
    Math::Vector3f arc; // how far the middle is bowed
    float halfWidth;
    float noise; // how far it strays besides
    int pieces;
    float firstU, lastU;
    FXBatchVertex model;
};

/// As a ribbon that faces the viewer, or from far away as a line. Nothing when it would not fit a batch.
void FXDrawBeam(FXRender& renderer, const FXBeamType& type, const FXBeamShape& shape);
