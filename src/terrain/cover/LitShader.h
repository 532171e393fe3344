#pragma once

#include "kits/draw/Shader.h"
#include "renderanim/light/LightManager.h"

namespace sp
{
class DrawItem;
class IndexSet;
class Texture;
class VertexSet;
}

namespace Dirt
{
class LightContext;
class TerrainMesh;
struct ChunkRenderRecord;

/// Nothing happens when the buffer has no texture of that name. Null leaves it to the shader's stand-in.
void WriteTexture(RunTimeStruct::Buffer& buffer, const char* name, const sp::Texture* texture);

/// Draws with the lights that reach the mesh; `context` belongs to it.
void SubmitLit(sp::DrawItem& item, LightContext& context, const TerrainMesh& mesh,
               LightManager::RequirementsHandle requirements);

/// A shader with its values, for the ground and what lies on it.
class LitShader
{
public:
    explicit LitShader(const char* name);
    ~LitShader();
    LitShader(const LitShader&) = delete;
    LitShader& operator=(const LitShader&) = delete;

    // Values that the shader lacks, or has with another type, are passed over.
    void SetTexture(const char* name, const sp::Texture* texture)
    {
        WriteTexture(mShader.GetDataBuffer(), name, texture);
    }
    template<class T> void Set(const char* name, const T& value)
    {
        RunTimeStruct::Write({KeyOf(name), 1, RunTimeStruct::TypeOf<T>()}, mShader.GetDataBuffer(), value);
    }

    /// On a piece of ground with a mesh. Nothing is drawn without vertices. instances: one copy for each of
    /// its vertices.
    void Draw(ChunkRenderRecord& ground, sp::VertexSet* vertices, sp::IndexSet* indices,
              sp::VertexSet* instances = nullptr);

    /// The piece's own mesh, without what hangs down from its border.
    void DrawSurface(ChunkRenderRecord& ground, sp::VertexSet* instances = nullptr);

    /// The water on a piece of ground, which must have some.
    void DrawWater(ChunkRenderRecord& ground);

    LightManager::RequirementsHandle GetLightRequirements() const { return mLights; }

private:
    void Draw(LightContext& context, const TerrainMesh& mesh, sp::VertexSet* vertices, sp::IndexSet* indices,
              sp::VertexSet* instances);

    sp::SimpleShader mShader;
    LightManager::RequirementsHandle mLights;
};
}
