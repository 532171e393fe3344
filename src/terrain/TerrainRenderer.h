#pragma once

#include <vector>

#include "kits/calc/Camera.h"
#include "terrain/TextureInterface.h"
#include "terrain/VisibleAreas.h"
#include "terrain/cover/DecalRenderer.h"
#include "terrain/cover/GrassRenderer.h"

namespace Dirt
{
struct TerrainParts;

/// Draws pieces of ground and what lies on them. DebugSwitches has switches for what it leaves out and how it
/// draws. The detail is that of the settings when it was made.
class TerrainRenderer
{
public:
    struct Pass
    {
        const MathPrim::Camera& camera;
        const MathPrim::Frustum& frustum;
        const std::vector<VisibleArea>& areas;
        const TextureInterface* textures; // null: all pieces get one plain look
    };

    explicit TerrainRenderer(TerrainParts& parts);

    /// Grass, ground and litter. Pieces without a texture are left out.
    void Render(const Pass& pass, bool drawGrass);

    void RenderShells(const Pass& pass);
    bool DrawsShells() const;

    // Over what the last Render drew.
    void RenderOverlay(const Pass& pass, const TextureInterface& overlay);
    void RenderDecals(const Pass& pass);

private:
    void CollectGrass(const Pass& pass);
    void DrawGrass(const Pass& pass);
    void DrawAreas(const Pass& pass);
    ChunkRenderRecord* BeginArea(const Pass& pass, const VisibleArea& area);
    void MarkLitter(const Pass& pass, const VisibleArea& area);

    TerrainParts& mParts;
    LitShader mGround;
    GrassRenderer mGrass;
    DecalRenderer mDecals;
    bool mAreShellsEnabled;
    std::vector<ChunkRenderRecord*> mGrassyChunks; // in sight and reach, nearest first
};
}
