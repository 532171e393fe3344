#pragma once

#include <memory>

#include "kits/core/Random.h"
#include "kits/world/TerrainVis.h"
#include "terrain/cover/GrassSet.h"
#include "terrain/cover/GrassTufts.h"
#include "terrain/mesh/GrassGrid.h"

class Chunky;

namespace Dirt
{
struct GroundParts;

/// The grass of a map: its types, and the cells of the chunks that name them. Cells are counted across the
/// whole ground; each stands at the corner of its square with the lowest x and z.
class GrassManager final : public TerrainGrassInterface
{
public:
    /// The parts must outlive it, and have their chunks. Without any type at first.
    explicit GrassManager(const GroundParts& parts);

    /// Null when the file says that it has no grass. Throws Chunky::Exception.
    static std::unique_ptr<GrassManager> Load(Chunky& in, const GroundParts& parts);

    /// Null writes that there is no grass.
    static void Save(Chunky& out, const GrassManager* manager);

    /// Takes the types that "newterrain.lua" lists.
    void CreateForNewTerrain();

    // Types. Each operation leaves cells and textures in order.

    bool AddType(std::string_view name);
    void RemoveType(std::string_view name);
    bool ReplaceType(std::string_view oldName, std::string_view newName);

    /// Empties the cells of that number, and lowers the higher numbers.
    void ClearTypeFromCells(int type);

    void ReloadBlades() override;
    void SaveTexturePage() const override;

    // Cells

    void ClearGrass(const Math::Vector2f& position, float radius) override;
    void DamageGrass(const Math::Vector2f& position, float radius, Variant variant) override;

    /// For tools. type: from 1. Nothing happens beside the chunks.
    void Plant(int x, int z, uint8_t type, uint8_t density);

    /// Puts the grass in a rectangle of the world back onto the ground.
    void OnTerrainDeformed(const MathPrim::Rect2f& rect);

    /// Null where no chunk has cells.
    GrassCell* FindCell(int x, int z) const;

    int GetChunkSide() const { return mSide; } // cells
    float GetCellSize() const { return mCellSize; }
    Math::Vector2f CellToWorld(int x, int z) const;
    Math::Vector2f WorldToCells(float x, float z) const;

    const GrassSet& GetSet() const { return mSet; }
    const GrassTufts& GetTufts() const { return mTufts; }

private:
    template<class Work> void ForEachGrid(const Work& work) const;
    template<class Work> void ForEachCellIn(const MathPrim::Rect2f& rect, const Work& work) const;
    void ChooseCellSize();
    void ReadTypes(Chunky& in, uint32_t count, bool isBroken);
    void ConvertOldGrids();
    GrassCell ConvertOldCell(uint8_t oldType, uint32_t oldMask, int x, int z);
    GrassCell MakeEmptyCell();
    void Seat(GrassCell& cell, int x, int z) const;
    void CountVertices();

    const GroundParts& mParts;
    Random mRandom;
    GrassTufts mTufts;
    GrassSet mSet;
    MathPrim::Rect2f mRect; // these three are kept for the files
    uint32_t mChunksX, mChunksY;
    int mSide = 0;
    float mCellSize = 1;
};
}
