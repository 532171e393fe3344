#pragma once

#include <cstdint>

#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Types.h"

namespace sp
{
class IndexSet;
class Shader;
class VertexSet;

/// One draw with vertex sets: acquired from the device, filled, submitted, and good until then.
class DrawItem
{
public:
    /// Without indices all vertices are drawn. The buffer is copied. An index set of lines or points wins
    /// over the primitive.
    void Setup(VertexSet*, IndexSet*, Shader*, const RunTimeStruct::Buffer&, int bones, int morphs,
               int primitive);

    /// Further components of the vertices. A stream that begins with component 14 or a later one belongs to
    /// the instances instead.
    void SetStream(VertexSet*);
    /// Draws a copy for each used vertex of the stream.
    void SetInstanceStream(VertexSet* instances) { mInstances = instances; }

    RunTimeStruct::Buffer& GetParameterBuffer() { return mParameters; }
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
    RunTimeStruct::Buffer mParameters;
    int mPrimitive = DrawTriangles;
};
}
