#pragma once

#include "kits/draw/Shader.h"

/// Paints the sky of the atmosphere behind everything.
class SkyRenderer
{
public:
    SkyRenderer() : mShader("sky") {}

    /// With the matrices of the view in place.
    void Draw();

private:
    sp::SimpleShader mShader;
};
