#pragma once

#include <cstdint>
#include <span>

#include "kits/calc/Types.h"
#include "kits/world/SimTerrain.h"

class TerrainActionInterface;
class TerrainDecalInterface;

/// The grass of a map. Places are x and z in the world.
class TerrainGrassInterface
{
public:
    /// Which of its three textures a blade is drawn with.
    enum Variant : uint8_t
    {
        Normal,
        Crushed,
        Burnt,
        VariantCount
    };

    virtual ~TerrainGrassInterface() = default;

    /// The radius counts in whole cells: below one nothing happens.
    virtual void ClearGrass(const Math::Vector2f& position, float radius) = 0;

    /// Grass never recovers: what is burnt can't be crushed.
    virtual void DamageGrass(const Math::Vector2f& position, float radius, Variant variant) = 0;

    /// Reads the files of all types and blades again, and packs their textures anew.
    virtual void ReloadBlades() = 0;
    virtual void SaveTexturePage() const = 0;
};

/// A coloured image laid over the whole ground.
class TerrainOverlayInterface
{
public:
    virtual float GetTexelsPerUnitX() const = 0;
    virtual float GetTexelsPerUnitZ() const = 0;

    /// One byte for each texel of the playable map, in rows that run north. False before it has been built.
    virtual bool Update(std::span<const uint8_t> bytes, uint32_t width, uint32_t height,
                        std::span<const MathPrim::PackedColour> palette) = 0;

    /// Fatal.
    virtual void DrawTerrainTypeOverlay() = 0;

    /// The switch that the console has, too. It outlasts the terrain.
    virtual void SetShown(bool isShown) = 0;

    virtual ~TerrainOverlayInterface() = default;
};

/// Ground that can be seen, too. Nothing that is reached from here may flow back into the simulation: it
/// depends on the settings of the machine.
class TerrainVis : public SimTerrain
{
public:
    virtual TerrainDecalInterface* GetDecalManager() = 0;
    virtual TerrainGrassInterface* GetGrassManager() = 0; // null while the settings leave grass out
    virtual TerrainOverlayInterface* GetTerrainOverlay() = 0;
    virtual TerrainActionInterface* GetTerrainActionManager() = 0;
};
