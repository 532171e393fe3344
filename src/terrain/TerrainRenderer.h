#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "kits/draw/Shader.h"
#include "renderanim/light/LightManager.h"
#include "terrain/TextureInterface.h"
#include "terrain/VisibleAreas.h"

namespace Dirt
{
struct ChunkRenderRecord;
class TerrainMesh;
struct TerrainParts;

/// Draws pieces of ground. DebugSwitches has switches for what it leaves out and how it
/// draws.
class TerrainRenderer
{
public:
    explicit TerrainRenderer(TerrainParts& parts);
    ~TerrainRenderer();
    TerrainRenderer(const TerrainRenderer&) = delete;
    TerrainRenderer& operator=(const TerrainRenderer&) = delete;

    /// Pieces without a texture are left out. Without any textures all are covered with grass.
    void Render(const std::vector<VisibleArea>& areas, const TextureInterface* textures);

private:
    /// A shader and the places of the values that change from piece to piece.
    struct GroundShader
    {
        GroundShader();
        bool SetPicture(const TextureInterface& textures, const ChunkQuadtreeNode& area);

        sp::SimpleShader shader;
        RunTimeStruct::Ref diffuse, specular, offsetScale;
    };

    void Draw(const TerrainMesh& mesh, ChunkRenderRecord& record, sp::SimpleShader& shader);

    TerrainParts& mParts;
    GroundShader mGround;
    LightManager::RequirementsHandle mLights;
};
}
