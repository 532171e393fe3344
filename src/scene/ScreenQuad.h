#pragma once

#include "kits/calc/Types.h"
#include "kits/draw/Scopes.h"

/// While it lives, one draws in fractions of the target, from the top left, over all that is there.
class FlatView
{
public:
    explicit FlatView(sp::Device& device);

private:
    const sp::FlatScope mMatrices;
    const sp::TechniqueScope mTechnique;
};

/// Within a FlatView. Without a texture it is a plain colour.
void DrawScreenQuad(sp::Device& device, sp::Texture* texture, const MathPrim::Rect2f& place,
                    MathPrim::PackedColour colour);

/// The same with a shader that has its texture already.
void DrawScreenQuad(sp::Device& device, sp::SimpleShader& shader, const MathPrim::Rect2f& place);
