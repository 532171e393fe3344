#pragma once

#include <vector>

#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/pictures/Paint.h"

/// Heights and lit ground colours of a map on a grid that is fine enough for pictures.
class Land
{
public:
    /// With trees, rocks and houses as they look from above, or bare.
    Land(const MapRecipe& map, bool planted);

    float GetHeight(float x, float z) const { return Sample(mHeights, x, z); }
    Paint::Colour GetColour(float x, float z) const { return Sample(mColours, x, z); }

private:
    static constexpr int Cells = 512; // on a side

    float ToWorld(int cell) const;
    template<class T> T Sample(const std::vector<T>& grid, float x, float z) const;
    Paint::Colour GetGround(const MapRecipe& map, float x, float z) const;
    void Plant(const MapRecipe& map);
    void Raise(const MapRecipe& map, const Math::Vector2f& place, float radius, float height, uint32_t colour,
               bool house = false);
    float GetLight(float x, float z) const;

    float mSize; // of the map
    std::vector<float> mHeights;
    std::vector<Paint::Colour> mColours;
};
