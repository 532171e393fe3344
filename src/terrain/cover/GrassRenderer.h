#pragma once

#include <memory>
#include <span>

#include "kits/calc/Camera.h"
#include "terrain/cover/GrassSpans.h"
#include "terrain/cover/LitShader.h"

namespace Dirt
{
struct GrassCell;
struct GrassGrid;
class GrassManager;
struct GroundParts;

/// Turns the cells near the camera into quads, and keeps them until the camera moves or the grass changes.
class GrassRenderer
{
public:
    /// What is drawn of a chunk's grass.
    struct Patch
    {
        const GrassGrid* grass = nullptr;
        uint32_t revision = 0; // of the grass, when it was filled
        std::unique_ptr<sp::VertexSet> vertices;
    };

    /// With the detail that the settings have now. Too low a one draws nothing.
    GrassRenderer();
    ~GrassRenderer();

    /// From the eye to the middle of a chunk.
    float GetReach() const;

    /// Chunks with grass, within reach. They come nearest first.
    void Draw(const GroundParts& parts, const GrassManager& grass, const MathPrim::Camera& camera,
              std::span<ChunkRenderRecord* const> chunks);

    static void ComputeVisibleSpans(const GroundParts& parts, const GrassManager& grass,
                                    const MathPrim::Camera& camera, GrassSpanList& out);

    /// Writes the quads of a chunk, as many as fit. Gives the number of vertices.
    int Fill(const MathPrim::Camera& camera, const GrassManager& grass, const ChunkRenderRecord& chunk,
             const GrassSpanList& spans, Patch& out);

private:
    struct Writer;

    void CreateIndices();
    int CountQuads(const GrassCell& cell, int distance) const;
    bool WriteCell(Writer& writer, const GrassCell& cell, const Math::Vector2f& place, int quadCount);

    int mCoarseness; // each step halves all distances, and the room for vertices
    LitShader mShader;
    std::unique_ptr<sp::IndexSet> mIndices; // of all patches; null when the detail is too low
    std::vector<Patch> mPatches;            // in the order in which they are drawn
    GrassSpanList mSpans;                   // this and the next: for which the patches were filled
    Math::Vector4f mEye{};
    GrassSpanList mSpansNow;        // of a frame; kept for its memory
    std::vector<bool> mWasReported; // by type number: a fault is traced once, not for each cell and frame
};
}
