// The textures of what lies on the ground: blades of grass, shells, and the decal of the supply points.

#include <algorithm>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "kits/core/Random.h"
#include "kits/world/TerrainVis.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
using Paint::Colour;
using Paint::Mix;
using Paint::Path;
using Paint::Rgb;
using Variant = TerrainGrassInterface::Variant;

struct Plant
{
    const char* name;
    int width, height; // texels
    uint32_t root, tip;
    int stalks;
    float thickness, lean;
    std::vector<uint32_t> heads{}; // colours of flowers or ears
    float headWidth = 0, headHeight = 0;
    int stalksPerHead = 1;
};

/// Filters mix in the colour of clear texels: it must not be black.
void Bleed(ColourImage& image, const Colour& colour)
{
    const MathPrim::PackedColour clear = colour.ToPacked() & 0xFFFFFF;
    std::replace_if(
        image.data, image.data + image.count, [](uint32_t texel) { return texel >> 24 < 24; }, clear);
}

/// A stalk that narrows to its tip and bends over.
Path MakeStalk(const Paint::Point& root, const Paint::Point& reach, float thickness)
{
    constexpr int steps = 6;
    std::vector<Paint::Point> outline(2 * steps + 2);
    for (int i = 0; i <= steps; ++i)
    {
        const float t = float(i) / steps, half = thickness / 2 * (1 - 0.85f * t * t);
        const Paint::Point at{root.x + reach.x * t * (0.3f + 0.7f * t),
                              root.y + reach.y * t * (1.35f - 0.35f * t)};
        outline[size_t(i)] = {at.x - half, at.y};
        outline[size_t(2 * steps + 1 - i)] = {at.x + half, at.y};
    }
    return Path::Polygon(std::move(outline));
}

/// The roots lie in the top row, as the tufts are mapped.
std::unique_ptr<ColourImage> PaintBlade(const Plant& plant, Variant variant)
{
    const bool isBurnt = variant == Variant::Burnt, isCrushed = variant == Variant::Crushed;
    const Colour root = isBurnt ? Rgb(0x15120F) : Mix(Rgb(plant.root), Rgb(0x4A4226), isCrushed ? 0.6f : 0);
    const Colour tip = isBurnt ? Rgb(0x3A2C1E) : Mix(Rgb(plant.tip), Rgb(0x85784A), isCrushed ? 0.6f : 0);
    Paint::Picture picture(plant.width, plant.height, 2);
    const float width = picture.GetAspect();
    Random random(uint32_t(plant.stalks));
    const auto spread = [&] { return random.GetUnitInclusive() * 2 - 1; };
    for (int i = 0; i < (isBurnt ? plant.stalks / 2 : plant.stalks); ++i)
    {
        const float aside = (spread() + spread()) / 2, x = width * (0.5f + 0.4f * aside);
        const float tall = (0.66f + 0.22f * spread()) * (1 - 0.45f * aside * aside);
        // most to one side, as wheels leave them
        const float bent = isCrushed ? tall * (0.15f + 0.35f * spread()) : 0;
        const float lean = (aside + 0.6f * spread()) * plant.lean + bent;
        const Paint::Point reach{std::clamp(lean, 0.06f * width - x, 0.94f * width - x),
                                 tall * (isBurnt     ? 0.4f
                                         : isCrushed ? 0.2f + 0.09f * spread()
                                                     : 1)};
        const float light = 1 + 0.22f * spread();
        picture.Fill(MakeStalk({x, 0}, reach, plant.thickness * (isCrushed ? 0.8f : 1)), [&](float, float y) {
            const Colour colour = Mix(root, tip, std::min(y / reach.y, 1.0f));
            return Colour{colour.r * light, colour.g * light, colour.b * light, 1};
        });
        if (variant == Variant::Normal && !plant.heads.empty() && i % plant.stalksPerHead == 0)
        {
            picture.Fill(
                Path::Disc(0, 0, 1).Scaled(plant.headWidth, plant.headHeight).Moved(x + reach.x, reach.y),
                Rgb(plant.heads[size_t(random.GetMax(int(plant.heads.size())))]));
        }
    }
    std::unique_ptr<ColourImage> image = picture.Finish();
    Bleed(*image, Mix(root, tip, 0.6f));
    return image;
}

void SaveBlades()
{
    const Plant plants[] = {
        {"meadow", 256, 128, 0x364420, 0x647236, 90, 0.034f, 0.4f},
        {"dry", 256, 128, 0x52522E, 0x89824A, 70, 0.03f, 0.45f, {0x9E915A, 0x887848}, 0.014f, 0.06f, 4},
        {"flowers",
         256,
         128,
         0x364420,
         0x5C6E38,
         26,
         0.026f,
         0.3f,
         {0xE4E0CC, 0xD8B838, 0xB83828},
         0.04f,
         0.034f,
         3},
        {"reeds", 128, 128, 0x3A4424, 0x7E8648, 28, 0.026f, 0.2f, {0x4A3020}, 0.016f, 0.06f, 5}};
    constexpr const char* variants[] = {"_", "_crushed_", "_burnt_"};
    for (const Plant& plant : plants)
    {
        for (uint8_t variant = 0; variant < std::size(variants); ++variant)
        {
            const std::string path = std::string("Data:Art/Scenarios/Grass/Blades/Textures/") + plant.name +
                                     variants[variant] + "01.dds";
            const std::unique_ptr<ColourImage> top = PaintBlade(plant, Variant(variant));
            const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(*top));
            ColourImage levels;
            levels.Resize(top->width, top->height, uint32_t(texture->GetLevelCount()));
            for (uint32_t i = 0; i < levels.GetLevelCount(); ++i)
            {
                const Image::Level level = levels.GetLevel(i);
                texture->ReadPixels(int(i), level.bytes, int(level.pitch));
            }
            if (!Image::Save(path.c_str(), *Image::Convert(levels, IT_DXT3)) ||
                !Image::Load(path.c_str(), IT_DXT3))
            {
                throw std::runtime_error("can't write " + path);
            }
        }
    }
}

void SaveCoverTexture(const std::string& name, const ColourImage& image)
{
    const std::string path = "Data:art/scenarios/textures/" + name + ".txq";
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image));
    ra::SaveTextureToFile(texture.get(), path.c_str());
    if (!std::unique_ptr<sp::Texture>(ra::LoadTexture(path.c_str())))
    {
        throw std::runtime_error("can't read back " + path);
    }
}

/// Stalks seen from above, one texel each. Mid grey leaves the colour of the ground as it is.
void SaveShells()
{
    constexpr uint32_t side = 128;
    ColourImage green(side, side), dry(side, side), plain(side, side), heights(side, side);
    Random random;
    for (uint32_t i = 0; i < heights.count; ++i)
    {
        const float chance = random.GetUnitInclusive(), tall = random.GetUnitInclusive();
        heights.data[i] = Colour{tall, tall * tall, tall, tall}.ToPacked();
        green.data[i] = Mix(Rgb(0x78847A), Rgb(0x949C7C), chance).ToPacked();
        dry.data[i] = Mix(Rgb(0x828074), Rgb(0xA49C88), chance).ToPacked();
        plain.data[i] = 0xFF808080;
    }
    SaveCoverTexture("shells/green", green);
    SaveCoverTexture("shells/dry", dry);
    SaveCoverTexture("shells/default_shell", plain);
    SaveCoverTexture("shells/shell_heights", heights);
}

/// Trodden earth inside a ring of whitewashed stones.
void SaveSupplyPoint()
{
    Paint::Picture picture(256, 256, 2);
    picture.Fill([](float x, float y) {
        const float grain = Paint::Noise(x * 60, y * 60, 3, 3), blots = Paint::Noise(x * 9, y * 9, 4, 3);
        const float radius = std::hypot(x - 0.5f, y - 0.5f) + 0.1f * (blots - 0.5f);
        Colour earth = Mix(Rgb(0x4E4434), Rgb(0x857A62), 0.6f * grain + 0.4f * blots);
        earth.a = std::clamp((0.44f - radius) * 12, 0.0f, 0.9f);
        return earth;
    });
    constexpr int stones = 40;
    Random random;
    for (int i = 0; i < stones; ++i)
    {
        const float angle = 360.0f * float(i) / stones, size = 0.017f + 0.007f * random.GetUnitInclusive();
        const float radius = 0.375f + 0.012f * random.GetUnitInclusive();
        picture.Emboss(
            Path::Disc(0, 0, size).Scaled(0.8f, 1.15f).Moved(radius, 0).Turned(angle).Moved(0.5f, 0.5f),
            Mix(Rgb(0xA8A292), Rgb(0xD8D4C4), random.GetUnitInclusive()),
            {0.008f, 0.002f, 0.006f, Rgb(0x2A251C), 0.4f});
    }
    const std::unique_ptr<ColourImage> image = picture.Finish();
    Bleed(*image, Rgb(0x685E4A));
    SaveCoverTexture("splats/supply_point", *image);
}
}

void MakeCoverPictures(Arguments)
{
    SaveBlades();
    SaveShells();
    SaveSupplyPoint();
}
