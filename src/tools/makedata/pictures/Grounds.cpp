#include "tools/makedata/Commands.h"
#include "tools/makedata/maps/Water.h"

#include <future>

#include "kits/fault/Format.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/paint/pages/TextureMaterial.h"
#include "tools/makedata/pictures/GroundSheet.h"

using Paint::Mix;
using Paint::Rgb;
using Spot = GroundSheet::Spot;

namespace
{
constexpr uint32_t EarthDark = 0x4A3D2B, EarthLight = 0x7A6749;

/// Crumbs of earth, with low places that stay damp.
Spot GetEarth(const GroundSheet& sheet, float x, float y, uint32_t dark, uint32_t light)
{
    const float lumps = sheet.Noise(x, y, 22, 5, 1), crumbs = sheet.Noise(x, y, 128, 3, 2);
    const float height = 0.1f + 0.25f * lumps + 0.16f * crumbs;
    return {Mix(Rgb(dark), Rgb(light), lumps * 0.8f + crumbs * 0.7f - 0.25f), height, 0.18f * (1 - lumps)};
}

GroundSheet DrawGrass()
{
    GroundSheet sheet(11);
    sheet.Fill([&](float x, float y) { return GetEarth(sheet, x, y, 0x2E3018, 0x4A4A2A); });
    sheet.AddBlades({.count = 170000,
                     .length = 10,
                     .width = 1.7f,
                     .dark = 0x2D3519,
                     .light = 0x6C7640,
                     .dry = 0x9A9152,
                     .dryShare = 0.08f,
                     .low = 0.3f,
                     .high = 1},
                    3);
    return sheet;
}

GroundSheet DrawDryGrass()
{
    GroundSheet sheet(12);
    sheet.Fill([&](float x, float y) { return GetEarth(sheet, x, y, 0x4A4028, 0x75653F); });
    sheet.AddBlades({.count = 130000,
                     .length = 9,
                     .width = 1.6f,
                     .dark = 0x4C4A24,
                     .light = 0x9C9556,
                     .dry = 0xB9A468,
                     .dryShare = 0.4f,
                     .low = 0.3f,
                     .high = 0.95f,
                     .cover = 0.72f},
                    3);
    return sheet;
}

GroundSheet DrawDirt()
{
    GroundSheet sheet(13);
    sheet.Fill([&](float x, float y) { return GetEarth(sheet, x, y, EarthDark, EarthLight); });
    sheet.AddStones({.count = 1500,
                     .smallest = 1,
                     .largest = 7,
                     .dark = 0x5A4E3C,
                     .light = 0x948468,
                     .rise = 0.3f,
                     .gloss = 0.15f},
                    4);
    sheet.AddBlades({.count = 15000,
                     .length = 8,
                     .width = 1.5f,
                     .dark = 0x4C4A28,
                     .light = 0x8A844C,
                     .dry = 0xA8966A,
                     .dryShare = 0.5f,
                     .low = 0.4f,
                     .high = 0.8f,
                     .cover = 0.45f},
                    5);
    return sheet;
}

/// Trodden and driven flat.
GroundSheet DrawRoad()
{
    GroundSheet sheet(14);
    sheet.Fill([&](float x, float y) {
        Spot spot = GetEarth(sheet, x, y, 0x554633, 0x88755A);
        const float worn = sheet.Noise(x, y, 14, 4, 6);
        spot.height = 0.35f + (spot.height - 0.35f) * 0.45f - 0.12f * worn;
        spot.gloss += 0.25f * std::max(worn - 0.5f, 0.0f);
        return spot;
    });
    sheet.AddStones({.count = 2600,
                     .smallest = 0.8f,
                     .largest = 5,
                     .dark = 0x66594A,
                     .light = 0xA2937A,
                     .rise = 0.15f,
                     .gloss = 0.2f},
                    7);
    return sheet;
}

GroundSheet DrawSand()
{
    GroundSheet sheet(15);
    sheet.Fill([&](float x, float y) {
        const float drift = sheet.Noise(x, y, 5, 4, 1), grain = sheet.Noise(x, y, 512, 1, 2);
        const float ripple = 0.5f + 0.5f * std::sin((y * 28 / GroundSheet::Side + drift * 3.2f) * 6.2832f);
        const float height =
            0.25f + 0.2f * drift + 0.07f * ripple * sheet.Noise(x, y, 7, 2, 3) + 0.05f * grain;
        return Spot{Mix(Rgb(0x877556), Rgb(0xB9A680), drift * 0.7f + ripple * 0.14f + grain * 0.3f - 0.05f),
                    height, 0.12f + 0.12f * grain};
    });
    sheet.AddStones({.count = 500,
                     .smallest = 0.8f,
                     .largest = 5,
                     .dark = 0x7A6C56,
                     .light = 0xB0A288,
                     .rise = 0.2f,
                     .gloss = 0.25f},
                    4);
    return sheet;
}

GroundSheet DrawGravel()
{
    GroundSheet sheet(16);
    sheet.Fill([&](float x, float y) { return GetEarth(sheet, x, y, 0x4E463A, 0x7C705C); });
    for (uint32_t layer = 0; layer < 3; ++layer) // each on top of the other
    {
        sheet.AddStones({.count = 9000,
                         .smallest = 2,
                         .largest = 9,
                         .dark = 0x5C574E,
                         .light = 0xA39B8B,
                         .rise = 0.3f,
                         .gloss = 0.35f},
                        8 + layer);
    }
    return sheet;
}

/// A steep bank: boulders and what has broken off them, with earth between.
GroundSheet DrawRock()
{
    GroundSheet sheet(17);
    sheet.Fill([&](float x, float y) { return GetEarth(sheet, x, y, 0x453B2E, 0x6F624E); });
    sheet.AddStones({.count = 700,
                     .smallest = 14,
                     .largest = 62,
                     .dark = 0x514C3F,
                     .light = 0x767060,
                     .rise = 0.75f,
                     .gloss = 0.15f},
                    5);
    sheet.AddStones({.count = 2200,
                     .smallest = 2,
                     .largest = 16,
                     .dark = 0x4C473B,
                     .light = 0x827B69,
                     .rise = 0.25f,
                     .gloss = 0.15f},
                    6);
    return sheet;
}

void Save(const std::string& path, const ColourImage& image, int32_t format)
{
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, uint32_t(format)));
    ra::SaveTextureToFile(texture.get(), (path + ".txq").c_str());
    const std::unique_ptr<sp::Texture> back(ra::LoadTexture(path.c_str(), ra::LoadAsStored));
    if (!back || back->GetWidth() != int(image.Width()))
    {
        throw std::runtime_error(path + " does not read back as it was written");
    }
}

void SaveSheet(const std::string& path, const GroundSheet& sheet)
{
    constexpr float steepness = 3; // from shaded heights to slopes that look right
    Save(path, *sheet.GetColours(), sp::Texture::FormatDxt5);
    Save(Dirt::SpecularName(path), *sheet.GetGloss(), sp::Texture::FormatDxt1);
    Save(Dirt::NormalName(path), *sheet.GetBumps(steepness), sp::Texture::FormatDxt5);
}

/// Shows where something has no picture.
void MakeCheckerboard()
{
    ColourImage image(64, 64);
    for (int i = 0; i < 64 * 64; ++i)
    {
        image.data[i] = (i / 8 + i / 64 / 8) % 2 ? 0xFFB0B0B0 : 0xFF606060;
    }
    if (!Image::Save("Data:checkerboard.tga", image))
    {
        throw std::runtime_error("checkerboard.tga can't be written");
    }
}
}

void MakeGrounds(Arguments)
{
    Water::MakeTextures();
    static constexpr struct
    {
        const char* name;
        GroundSheet (*draw)();
    } grounds[] = {{"grass", DrawGrass}, {"drygrass", DrawDryGrass}, {"dirt", DrawDirt}, {"road", DrawRoad},
                   {"sand", DrawSand},   {"gravel", DrawGravel},     {"rock", DrawRock}};
    std::vector<std::future<void>> parts;
    for (const auto& ground : grounds)
    {
        parts.push_back(std::async(std::launch::async, [&ground] {
            const GroundSheet sheet = ground.draw();
            const auto save = [&](const char* name) {
                SaveSheet(Fault::Format("Data:%s/%s", Dirt::TextureMaterial::TileFolder, name), sheet);
            };
            save(ground.name);
            if (ground.draw == DrawDirt) // also what stands in for a missing material
            {
                save("default");
            }
        }));
    }
    for (std::future<void>& part : parts)
    {
        part.get();
    }
    MakeCheckerboard();
}
