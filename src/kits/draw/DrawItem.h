#pragma once

#include <cstdint>

#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Types.h"

namespace sp
{
class IndexSet;
class Shader;
class VertexSet;

/// Kept beside a buffer of parameters that is drawn again and again: what need not be done for each draw. To
/// be made anew when somebody else than the draws has changed the buffer.
struct DrawMemory
{
    void SetLights(uint64_t which)
    {
        lights = which;
        lightGeneration = 0;
    }

    uint32_t pose = 0, poseGeneration = 0;        // where the card has "blendMatrix"
    uint32_t lightPlace = 0, lightGeneration = 0; // where it has the lights
    uint64_t lights = 0;                          // which are in the buffer; 0: none that anybody knows
};

/// One draw with vertex sets: acquired from the device, filled, submitted, and good until then.
class DrawItem
{
public:
    /// Without indices all vertices are drawn. The buffer must stay as it is until the item is submitted. An
    /// index set of lines or points wins over the primitive.
    void Setup(VertexSet*, IndexSet*, Shader*, const RunTimeStruct::Buffer&, int bones, int morphs,
               int primitive);

    /// The same, but what the item is given goes into the buffer itself.
    void SetupInPlace(VertexSet*, IndexSet*, Shader*, RunTimeStruct::Buffer&, DrawMemory&, int primitive);

    /// Further components of the vertices. A stream that begins with component 14 or a later one belongs to
    /// the instances instead.
    void SetStream(VertexSet*);
    /// Draws a copy for each used vertex of the stream.
    void SetInstanceStream(VertexSet* instances) { mInstances = instances; }

    /// For changes.
    RunTimeStruct::Buffer& GetParameterBuffer();
    DrawMemory* GetMemory() const { return mMemory; } // may be null
    uint32_t GetShaderId() const;
    Shader* GetShader() const { return mShader; }

private:
    friend class Device;

    int GetPrimitive() const;

    VertexSet* mVertices = nullptr;
    VertexSet* mSecond = nullptr;
    VertexSet* mInstances = nullptr;
    IndexSet* mIndices = nullptr;
    Shader* mShader = nullptr;
    const RunTimeStruct::Buffer* mParameters = nullptr;
    RunTimeStruct::Buffer* mChangeable = nullptr; // the same, once it may be changed
    DrawMemory* mMemory = nullptr;
    RunTimeStruct::Buffer mCopy;
    int mPrimitive = DrawTriangles;
};
}
