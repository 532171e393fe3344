/*
 * Supplies the terrain that the tests share: heights from a formula, water in the two middle
 * columns of chunks, and a Rebuild at the end so that the chunks match what was written into the
 * grids.
 */
#pragma once

#include <cmath>
#include <memory>

#include "terrain/Terrain.h"
#include "terrain/mesh/TerrainLod.h"

/// Hills with a river through the middle, 1.5 below its water. The same on every machine.
struct TestLand
{
    static constexpr float WaterLevel = 5;

    static float GetHeight(float x, float z)
    {
        const float hills =
            10 + 4 * std::sin(x * 0.11f) * std::cos(z * 0.07f) + std::sin(x * 0.9f + z * 0.5f) * 0.3f;
        // 0 in the middle of the river, which winds up to 8 to either side, and 1 from 12 units
        // away. At (6, 0) it is 0.5, so the ground is a quarter of the way from 3.5 up to the
        // hills.
        const float bank = std::min(std::abs(x + 8 * std::sin(z * 0.05f)) / 12, 1.0f);
        return WaterLevel - 1.5f + (hills - WaterLevel + 1.5f) * bank * bank;
    }

    static std::unique_ptr<Dirt::Terrain> Make(uint32_t vertsX = 129, uint32_t vertsY = 129,
                                               uint32_t chunksX = 4, uint32_t chunksY = 4)
    {
        std::unique_ptr<Dirt::Terrain> terrain = Dirt::Terrain::Create(vertsX, vertsY, 1, chunksX, chunksY);
        Dirt::TerrainParts& parts = terrain->GetParts();
        Dirt::HeightGrid& grid = parts.heightManager->grid;
        for (int y = 0; y < int(vertsY); ++y)
        {
            for (int x = 0; x < int(vertsX); ++x)
            {
                const Math::Vector2f place = parts.layout.VertexToWorld(x, y);
                grid.SetHeightAt(x, y, GetHeight(place.x, place.y));
            }
        }
        const uint32_t verts = uint32_t(parts.layout.chunkVerts);
        // Needs at least two columns. With the default four they are 1 and 2, from -32 to 32,
        // while the river with its banks ends 20 from the middle.
        for (const int column : {int(chunksX) / 2 - 1, int(chunksX) / 2}) // the river's
        {
            for (int row = 0; row < int(chunksY); ++row)
            {
                auto water = std::make_unique<Dirt::HeightGrid>(verts, verts, 1.0f, WaterLevel);
                Dirt::TerrainLod::ActivateRect(*water, {0, int(verts) - 1, 0, int(verts) - 1});
                parts.heightManager->water.Set(column, row, std::move(water));
            }
        }
        terrain->Rebuild();
        return terrain;
    }
};
