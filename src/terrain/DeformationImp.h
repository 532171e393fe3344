#pragma once

#include <cstdint>
#include <vector>

#include "kits/world/SimTerrain.h"

class Chunky;

namespace Dirt
{
struct TerrainParts;

/// Lays the simulation's brushes over the ground. The heights that result are the same bits on every machine,
/// whatever its device and settings.
class DeformationImp final : public SimTerrainDeformationInterface
{
public:
    /// The parts must outlive it.
    explicit DeformationImp(TerrainParts& parts) : mParts(parts) {}

    /// Once the measures of the ground are known: nothing has moved yet.
    void ClearOffsets();

    /// Of what clamped brushes may move a vertex in all, up or down.
    void SetMaxOffset(float offset) override { mMaxOffset = offset; }

    /// Null, and nothing happens, for a rectangle without area or beside the ground.
    UndoDesc* Deform(const Math::Vector2f& centre, const Math::Vector2f& size, float angle,
                     const SimDeformationBrush& brush, bool makeUndo) override;
    bool Undo(UndoDesc* description) override;

    // Not owned. They are told in the order of adding.
    void AddObserver(DeformationObserver* observer) override { mObservers.push_back(observer); }
    void RemoveObserver(DeformationObserver* observer) override;

    /// How far the vertices have moved, so that a saved game digs no deeper than the match would have. Writes
    /// nothing for untouched ground; Load then finds nothing. Throws Chunky::Exception.
    void SaveOffsets(Chunky& out) const;
    void LoadOffsets(Chunky& in);

    bool enabled = true;

private:
    static constexpr float DefaultMaxOffset = 2;

    struct Stroke;
    struct UndoDescImp;

    int8_t& GetOffset(int x, int y);
    bool FindVertices(const float (&bounds)[4], MathPrim::Rect2i& out) const;
    void MeasureGround(Stroke& stroke) const;
    void ApplyBrush(const Stroke& stroke, uint32_t pass, int x, int y, UndoDescImp* undo);
    void RebuildChunks(const MathPrim::Rect2i& vertices);

    TerrainParts& mParts;
    float mMaxOffset = DefaultMaxOffset;
    std::vector<int8_t> mOffsets; // of each vertex; 127 is the greatest offset
    std::vector<DeformationObserver*> mObservers;
};
}
