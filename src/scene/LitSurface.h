#pragma once

#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Shader.h"
#include "renderanim/light/LightManager.h"

namespace sp
{
class IndexSet;
class VertexSet;
}

/// A shader of our own with the lights that it needs, for things that are drawn without a model. Without a
/// light manager they are black.
class LitSurface
{
public:
    /// The sphere holds all that is ever drawn.
    LitSurface(const char* shader, const MathPrim::Spheref& bounds);
    ~LitSurface();
    LitSurface(const LitSurface&) = delete;
    LitSurface& operator=(const LitSurface&) = delete;

    void Draw(sp::VertexSet& vertices, sp::IndexSet& indices);

private:
    sp::Shader mShader;
    RunTimeStruct::Buffer mParameters;
    LightManager::RequirementsHandle mRequirements;
    LightManager::LitObjectHandle mLitObject;
};
