#pragma once

#include <memory>
#include <span>

#include "kits/calc/Camera.h"
#include "terrain/cover/GrassSpans.h"
#include "terrain/cover/LitShader.h"

namespace Dirt
{
struct GrassCell;
class GrassManager;
struct GroundParts;

/// A chunk in sight.
struct DrawnChunk
{
    ChunkRenderRecord* record;
    float distanceSquared; // from the eye to the middle of its box
};

/// Turns the cells near the camera into quads, anew for each chunk and each frame.
class GrassRenderer
{
public:
    /// With the detail that the settings have now. Too low a one draws nothing.
    GrassRenderer();
    ~GrassRenderer();

    /// The chunks come nearest first.
    void Draw(const GroundParts& parts, const GrassManager& grass, const MathPrim::Camera& camera,
              std::span<const DrawnChunk> chunks);

    static void ComputeVisibleSpans(const GroundParts& parts, const GrassManager& grass,
                                    const MathPrim::Camera& camera, GrassSpanList& out);

    /// Writes the quads of a chunk, as many as fit. False when there is none.
    bool Fill(const MathPrim::Camera& camera, const GrassManager& grass, const ChunkRenderRecord& chunk,
              const GrassSpanList& spans);

    /// As of the last Fill; null when the detail is too low.
    const sp::VertexSet* GetVertices() const { return mVertices.get(); }

private:
    struct Writer;

    void CreateBuffers();
    int CountQuads(const GrassCell& cell, int distance) const;
    bool WriteCell(Writer& writer, const GrassCell& cell, const Math::Vector2f& place, int quadCount);

    int mCoarseness; // each step halves all distances, and the room for vertices
    LitShader mShader;
    std::unique_ptr<sp::VertexSet> mVertices;
    std::unique_ptr<sp::IndexSet> mIndices;
    GrassSpanList mSpans;
    std::vector<bool> mWasReported; // by type number: a fault is traced once, not for each cell and frame
};
}
