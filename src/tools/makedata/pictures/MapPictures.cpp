#include "tools/makedata/pictures/MapPictures.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/pictures/KeyArt.h"
#include "tools/makedata/pictures/Scenery.h"

void MapPictures::Save(const std::string& path, const std::unique_ptr<ColourImage>& picture)
{
    const std::unique_ptr<Image> back =
        Image::Save(path.c_str(), *picture) ? Image::Load(path.c_str(), 0) : nullptr;
    if (!back)
    {
        throw std::runtime_error(path + " can't be written");
    }
    if (back->Width() != picture->Width() || back->Height() != picture->Height())
    {
        throw std::runtime_error(path + " does not read back as it was written");
    }
}

void MapPictures::Make(const MapRecipe& map)
{
    const Scenery scenery(map);
    const std::string path = "Data:" + map.GetPath();
    Save(path + "_map_base.tga", scenery.DrawMap(256, false));
    Save(path + "_map_slots.tga", scenery.DrawMap(256, true));
    Save(path + "_map.dds", scenery.DrawMinimap(512));

    const KeyArt::Light* const lights[] = {&KeyArt::Noon, &KeyArt::Dusk, &KeyArt::Dawn, &KeyArt::Evening,
                                           &KeyArt::Night};
    const auto light = std::ranges::find_if(
        lights, [&](const KeyArt::Light* one) { return StrEqualNoCase(one->name, map.GetLight()); });
    if (light == std::end(lights))
    {
        throw std::runtime_error(map.GetPath() + ".lua: the light \"" + map.GetLight() +
                                 "\" is none of noon, dusk, dawn, evening and night");
    }
    const uint32_t variant = map.GetSeed();
    Save(path + "_mm_screenshot.tga", KeyArt(**light, 672, 376, variant).Draw());
    Save(path + ".tga", KeyArt(**light, SceneWidth, SceneHeight, variant).Draw()); // while it loads
}
