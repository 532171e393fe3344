#include "gamemap/MapLayers.h"

#include <algorithm>

#include "renderanim/texture/TextureBuilder.h"

MapLayer& MapLayers::Add(bool isImage)
{
    static uint32_t lastKey = 0;
    mLayers.push_back({++lastKey, isImage, nullptr, nullptr});
    return mLayers.back();
}

uint32_t MapLayers::AddImage(std::unique_ptr<sp::Texture> texture)
{
    MapLayer& layer = Add(true);
    layer.texture = std::move(texture);
    return layer.key;
}

uint32_t MapLayers::AddCells(uint32_t width, uint32_t height)
{
    MapLayer& layer = Add(false);
    layer.cells = std::make_unique<ColourImage>(width, height);
    std::fill_n(layer.cells->data, layer.cells->count, 0);
    layer.texture.reset(TextureBuilder::CreateTexture({width, height}));
    return layer.key;
}

void MapLayers::Remove(uint32_t key)
{
    std::erase_if(mLayers, [key](const MapLayer& layer) { return layer.key == key; });
}

void MapLayers::Clear()
{
    mLayers.clear();
}

MapLayer* MapLayers::Find(uint32_t key)
{
    const auto found = std::ranges::find(mLayers, key, &MapLayer::key);
    return found != mLayers.end() ? &*found : nullptr;
}

void MapLayers::UpdateTextures()
{
    for (MapLayer& layer : mLayers)
    {
        if (layer.cells && layer.isChanged && layer.texture)
        {
            TextureBuilder::WriteMipLevel(*layer.cells, 0, layer.texture.get());
            layer.isChanged = false;
        }
    }
}
