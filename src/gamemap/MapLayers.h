#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/draw/Texture.h"
#include "renderanim/image/Image.h"

/// An image that covers the ground on a map. Its rows run north, like the cells of the simulation.
struct MapLayer
{
    uint32_t key;
    bool isImage;                         // false: cells that the HUD colours
    std::unique_ptr<sp::Texture> texture; // null without a device
    std::unique_ptr<ColourImage> cells;   // null for images
    bool isVisible = true;
    bool isChanged = true; // the cells have not reached the texture yet
};

/// The layers of one map, the lowest first. Keys are never used again, on no map.
class MapLayers
{
public:
    uint32_t AddImage(std::unique_ptr<sp::Texture> texture);
    uint32_t AddCells(uint32_t width, uint32_t height); // transparent
    void Remove(uint32_t key);
    void Clear();
    MapLayer* Find(uint32_t key);
    const std::vector<MapLayer>& GetAll() const { return mLayers; }

    /// Brings changed cells to the screen.
    void UpdateTextures();

private:
    MapLayer& Add(bool isImage);

    std::vector<MapLayer> mLayers;
};
