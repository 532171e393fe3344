#include <cmath>

#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/paint/SplatStamper.h"
#include "terrain/paint/pages/TextureMaterial.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/pictures/Paint.h"

namespace SplatArt
{
using Paint::Lit;
using Paint::Mix;
using Paint::Noise;
using Paint::Rgb;

struct Texel
{
    Paint::Colour colour;
    float cover;  // of what lies below
    float height; // world units
    float gloss = 0.05f;
};

struct Recipe
{
    const char* name;
    int width, height;               // texels
    float unitsWide;                 // at its usual size: gives the bumps their slopes
    bool hasMask;                    // tells the game what the ground is made of there
    Texel (*draw)(float x, float y); // -1 to 1
};

float Ease(float from, float to, float value)
{
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

/// Noise that fits to itself at y = -1 and y = 1.
float Looped(float x, float y, float hillsX, float hillsY, uint32_t seed, int octaves)
{
    const float t = Ease(0.5f, 1, y);
    return Noise(x * hillsX, y * hillsY, seed, octaves) * (1 - t) +
           Noise(x * hillsX, (y - 2) * hillsY, seed, octaves) * t;
}

/// 1 in the middle, with a frayed rim, 0 at the picture's border.
float Blot(float x, float y, uint32_t seed, float softness)
{
    const float radius = std::hypot(x, y);
    const float frayed = radius + (Noise(x * 2.2f, y * 2.2f, seed, 2) - 0.5f) * 0.55f +
                         (Noise(x * 22, y * 22, seed + 1, 3) - 0.5f) * 0.42f;
    return Ease(0.68f + softness, 0.68f - softness, frayed) * Ease(1, 0.88f, radius);
}

/// Pebbles on a grid of that many cells: 0 beside them, up to 1 on top. shade: 0 to 1, one for each.
float Pebble(float x, float y, float cells, float share, uint32_t seed, float& shade)
{
    const float column = std::floor(x * cells), row = std::floor(y * cells);
    const auto random = [&](uint32_t part) { return Noise(column, row, seed + part); };
    const float radius = 0.18f + 0.24f * random(1), room = 1 - 2 * radius;
    const float distance = std::hypot(x * cells - column - radius - room * random(2),
                                      y * cells - row - radius - room * random(3)) /
                           radius;
    shade = random(4);
    return random(0) < share && distance < 1 ? std::sqrt(1 - distance * distance) : 0;
}

Texel DrawRuts(float x, float y)
{
    const float lumps = Looped(x, y, 5, 12, 1, 4), crumbs = Looped(x, y, 50, 110, 2, 2);
    const float streaks = Looped(x, y, 26, 3, 3, 3), wander = (Looped(x, y, 1, 2, 4, 2) - 0.5f) * 0.16f;
    const float rut = Ease(0.2f, 0.03f, std::abs(std::abs(x + wander) - 0.34f)) * (0.6f + 0.8f * streaks);
    const float edge = std::abs(x) + (lumps - 0.5f) * 0.45f + (crumbs - 0.5f) * 0.3f;
    const float weeds =
        Ease(0.16f, 0, std::abs(x + wander)) * Ease(0.45f, 0.7f, lumps * 0.6f + crumbs * 0.5f);
    float shade;
    const float stone = Pebble(x, y * 2, 26, 0.22f * (1 - rut), 5, shade);
    Paint::Colour colour =
        Mix(Rgb(0x62533D), Rgb(0x93805F), lumps * 0.5f + crumbs * 0.5f + streaks * 0.3f - 0.15f);
    colour = Mix(Mix(colour, Rgb(0x463929), std::min(rut * 0.62f, 1.0f)), Rgb(0x555A2E), weeds * 0.8f);
    return {stone > 0 ? Mix(Rgb(0x665C4C), Rgb(0x9F9480), shade) : colour,
            Ease(0.86f, 0.62f, edge) * Ease(1, 0.92f, std::abs(x)),
            0.05f * lumps + 0.015f * crumbs + 0.03f * streaks - 0.09f * rut + 0.03f * stone,
            0.05f + 0.14f * rut};
}

Texel DrawPatch(float x, float y)
{
    const float lumps = Noise(x * 7, y * 7, 11, 4), crumbs = Noise(x * 60, y * 60, 12, 2);
    float shade;
    const float stone = Pebble(x, y, 24, 0.12f, 13, shade);
    return {stone > 0 ? Mix(Rgb(0x554B3C), Rgb(0x8C7F68), shade)
                      : Mix(Rgb(0x413524), Rgb(0x6F5D41), lumps * 0.8f + crumbs * 0.7f - 0.25f),
            Blot(x, y, 18, 0.2f), 0.1f * lumps + 0.03f * crumbs + 0.05f * stone};
}

/// Grit with a rim that one sees, and stones that have rolled out of it.
Texel DrawScree(float x, float y)
{
    const float blot = Blot(x, y, 21, 0.3f), crumbs = Noise(x * 50, y * 50, 23, 2);
    const float lobes = Noise(x * 3, y * 3, 22, 2) - 0.5f;
    Texel texel{Mix(Rgb(0x4E4533), Rgb(0x7C7058), crumbs),
                Ease(0.5f, 0.64f, blot + lobes * 0.9f) * Ease(0, 0.3f, blot) * 0.9f, 0.02f * crumbs};
    for (const float cells : {41.0f, 29.0f, 17.0f}) // the large ones on top
    {
        float shade;
        if (const float stone = Pebble(x, y, cells, blot * cells / 45, 24 + uint32_t(cells) * 5, shade))
        {
            texel = {Lit(Mix(Rgb(0x6E685A), Rgb(0xABA28C), shade), stone * 0.25f - 0.2f), 1,
                     0.03f + stone * 1.6f / cells, 0.2f};
        }
    }
    return texel;
}

Texel DrawPuddle(float x, float y)
{
    const float radius = std::hypot(x * 1.9f, y);
    const float shore = radius + (Noise(x * 2.5f, y * 2.5f, 31, 3) - 0.5f) * 0.6f;
    const float water = Ease(0.62f, 0.42f, shore), crumbs = Noise(x * 25, y * 25, 32, 2);
    return {Mix(Mix(Rgb(0x3A2F20), Rgb(0x4E402C), crumbs), Rgb(0x4A4433), water),
            Ease(1.05f, 0.5f, shore) * Ease(1, 0.8f, std::hypot(x, y)), 0.012f * crumbs * (1 - water),
            0.25f + 0.55f * water};
}

/// Soot in the middle, and rays of it where the earth flew.
Texel DrawScorch(float x, float y)
{
    const float radius = std::hypot(x, y), scale = 1 / std::max(radius, 0.01f);
    const float rays = Noise(x * scale * 7, y * scale * 7, 41, 3), crumbs = Noise(x * 30, y * 30, 42, 3);
    const float reach = radius + (0.5f - rays) * radius * 1.1f + (crumbs - 0.5f) * 0.35f;
    const float rim = Ease(0.2f, 0, std::abs(radius - 0.34f));
    const Paint::Colour earth = Mix(Rgb(0x2B2218), Rgb(0x54442F), crumbs);
    return {
        Mix(Mix(Rgb(0x0F0D0B), Rgb(0x221D17), crumbs), earth, Ease(0.15f, 0.75f, reach) * 0.7f + rim * 0.25f),
        Ease(0.9f, 0.38f, reach) * Ease(1, 0.8f, radius) * 0.94f,
        0.07f * crumbs + 0.08f * rim - 0.16f * Ease(0.34f, 0, radius), 0};
}

/// Both tracks of a tank. The ends fade, so that pieces overlap.
Texel DrawTreads(float x, float y)
{
    const float crumbs = Noise(x * 30, y * 30, 51, 2);
    const float across = std::abs(std::abs(x) - 0.58f) + (crumbs - 0.5f) * 0.07f;
    const float band = Ease(0.17f, 0.11f, across), cleat = Ease(-0.5f, 0.5f, std::sin(y * 44));
    return {Mix(Rgb(0x261E14), Rgb(0x4B3E2A), cleat * 0.6f + crumbs * 0.4f),
            band * (0.5f + 0.4f * crumbs) * Ease(1, 0.45f, std::abs(y)), band * (0.025f * cleat - 0.04f)};
}

/// Stands in for what is missing.
Texel DrawDefault(float x, float y)
{
    return {Mix(Rgb(0x4A3D2B), Rgb(0x7A6749), Noise(x * 8, y * 8, 61, 3)), Blot(x, y, 62, 0.2f), 0};
}

constexpr Recipe Recipes[] = {
    {"road/ruts", 256, 512, 6.4f, false, DrawRuts},  {"road/puddle", 128, 128, 3, true, DrawPuddle},
    {"dirt/patch", 256, 256, 9, true, DrawPatch},    {"gravel/scree", 256, 256, 8, true, DrawScree},
    {"dirt/scorch", 256, 256, 5, true, DrawScorch},  {"nm_treads", 128, 128, 4, false, DrawTreads},
    {"default_splat", 64, 64, 2, false, DrawDefault}};

void SaveTexture(const std::string& path, const ColourImage& image, uint32_t format)
{
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(image, format));
    ra::SaveTextureToFile(texture.get(), (path + ".txq").c_str());
    if (!std::unique_ptr<sp::Texture>(ra::LoadTexture(path.c_str(), ra::LoadAsStored)))
    {
        throw std::runtime_error(path + " does not read back");
    }
}

/// A bit for every fourth texel each way.
void SaveMask(const Recipe& recipe, const std::vector<Texel>& texels)
{
    MathAlgo::BitGrid mask;
    mask.Resize(uint32_t(recipe.width / 4), uint32_t(recipe.height / 4));
    for (uint32_t i = 0; i < mask.GetWidth() * mask.GetHeight(); ++i)
    {
        const uint32_t x = i % mask.GetWidth(), y = i / mask.GetWidth();
        const bool covers = texels[(y * uint32_t(recipe.width) + x) * 4].cover >= 0.5f;
        mask.GetWords()[y * mask.GetWordsPerRow() + x / 32] |= uint32_t(covers) << x % 32;
    }
    const std::string path = Dirt::TT::MakeSplatPath(recipe.name, "tmm");
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (stream)
    {
        Chunky out(*stream);
        Dirt::TT::SplatStamper::SaveMask(out, mask);
    }
    if (!stream || !stream->Close())
    {
        throw std::runtime_error("can't write " + path);
    }
}

void Write(const Recipe& recipe)
{
    const int width = recipe.width, height = recipe.height;
    std::vector<Texel> texels;
    for (int i = 0; i < width * height; ++i)
    {
        texels.push_back(recipe.draw((float(i % width) + 0.5f) * 2 / float(width) - 1,
                                     (float(i / width) + 0.5f) * 2 / float(height) - 1));
    }
    const auto heightAt = [&](int x, int y) {
        return texels[size_t((y + height) % height * width + (x + width) % width)].height;
    };
    ColourImage colours{uint32_t(width), uint32_t(height)}, gloss{uint32_t(width), uint32_t(height)},
        bumps{uint32_t(width), uint32_t(height)};
    const float perSlope = float(width) / (2 * recipe.unitsWide);
    for (int i = 0; i < width * height; ++i)
    {
        const Texel& texel = texels[size_t(i)];
        const int x = i % width, y = i / width;
        const float dx = (heightAt(x - 1, y) - heightAt(x + 1, y)) * perSlope;
        const float dy = (heightAt(x, y - 1) - heightAt(x, y + 1)) * perSlope;
        const float half = 0.5f / std::sqrt(dx * dx + dy * dy + 1);
        colours.data[i] =
            Paint::Colour::FromFloats(texel.colour.r, texel.colour.g, texel.colour.b, texel.cover);
        gloss.data[i] = Paint::Colour::FromFloats(texel.gloss, texel.gloss, texel.gloss, 1);
        bumps.data[i] = Paint::Colour::FromFloats(dx * half + 0.5f, dy * half + 0.5f, half + 0.5f, 1);
    }
    const std::string path = Dirt::TT::MakeSplatPath(recipe.name);
    SaveTexture(path, colours, sp::Texture::FormatDxt5); // the formats of the packs' pages
    SaveTexture(Dirt::SpecularName(path), gloss, sp::Texture::FormatDxt1);
    SaveTexture(Dirt::NormalName(path), bumps, sp::Texture::FormatDxt1);
    if (recipe.hasMask)
    {
        SaveMask(recipe, texels);
    }
}
}

void MakeSplats(Arguments)
{
    std::ranges::for_each(SplatArt::Recipes, SplatArt::Write);
}
