#include "kits/draw/DrawItem.h"

#include "kits/draw/IndexSet.h"
#include "kits/draw/Shader.h"
#include "kits/draw/VertexSet.h"

namespace sp
{
void DrawItem::Setup(VertexSet* vertices, IndexSet* indices, Shader* shader,
                     const RunTimeStruct::Buffer& parameters, int, int, int primitive)
{
    mVertices = vertices;
    mIndices = indices;
    mShader = shader;
    mParameters = &parameters;
    mChangeable = nullptr;
    mMemory = nullptr;
    mPrimitive = primitive;
    mSecond = mInstances = nullptr;
}

void DrawItem::SetupInPlace(VertexSet* vertices, IndexSet* indices, Shader* shader,
                            RunTimeStruct::Buffer& parameters, DrawMemory& memory, int primitive)
{
    Setup(vertices, indices, shader, parameters, 0, 0, primitive);
    mChangeable = &parameters;
    mMemory = &memory;
}

RunTimeStruct::Buffer& DrawItem::GetParameterBuffer()
{
    if (!mChangeable)
    {
        mCopy = *mParameters;
        mParameters = mChangeable = &mCopy;
    }
    return *mChangeable;
}

void DrawItem::SetStream(VertexSet* stream)
{
    bool ofInstances = stream != nullptr;
    for (int i = 0; stream && i < 14; ++i)
    {
        ofInstances &= !stream->GetComponentList().IsUsed(VertexComponent(i));
    }
    (ofInstances ? mInstances : mSecond) = stream;
}

uint32_t DrawItem::GetShaderId() const
{
    return mShader ? mShader->GetPassId(0) : 0;
}

int DrawItem::GetPrimitive() const
{
    return mIndices && mIndices->GetPrimitive() < DrawTriangles ? mIndices->GetPrimitive() : mPrimitive;
}
}
