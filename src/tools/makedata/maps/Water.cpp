/*
 * Computes the three textures of the water, writes them to files and hands out their names in a
 * look. The images are built texel by texel from whole waves or from noise blended with itself, so
 * that opposite borders match and the water can be tiled. MakeTextures has to run before a look
 * can find its files; both use the same name constants, which keeps them in step.
 */
#include "tools/makedata/maps/Water.h"

#include <cmath>
#include <random>

#include "kits/calc/Vector.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
constexpr const char *WavesName = "Data:Art/Textures/water_waves",
                     *ColourName = "Data:Art/Textures/water_colour",
                     *FoamName = "Data:Art/Textures/water_foam";
constexpr int Size = 256;

void SaveTexture(const char* name, const std::unique_ptr<ColourImage>& image, int format)
{
    const std::unique_ptr<sp::Texture> texture(TextureBuilder::CreateFromImage(*image, uint32_t(format)));
    ra::SaveTextureToFile(texture.get(), (std::string(name) + ".txq").c_str());
    // Loading the file at once makes a failed write or a wrong width stop the tool here, not later
    // in whatever uses the texture.
    const std::unique_ptr<sp::Texture> back(ra::LoadTexture(name, ra::LoadAsStored));
    if (!back || back->GetWidth() != Size)
    {
        throw std::runtime_error(std::string(name) + " does not read back as it was written");
    }
}

/// Waves that run along y, with smaller ones at slants: slopes in alpha (across) and green (along).
std::unique_ptr<ColourImage> DrawWaves()
{
    struct Wave
    {
        float x, y, height, start; // whole waves across the image
    };
    std::vector<Wave> waves;
    // The fixed seed gives the same waves on each run.
    std::minstd_rand random(7);
    const auto draw = [&random] { return float(random() % 10000) / 10000; };
    for (int y = 1; y <= 30; ++y)
    {
        // Whole numbers of waves in both directions make the image continue at its borders. As x
        // stays within -y to y, no crest slants by more than 45 degrees.
        for (int x = -y; x <= y; ++x)
        {
            const float length = std::hypot(float(x), float(y)), along = float(y) / length;
            // The chance falls as waves get shorter: up to a length of 4 they are certain, at 20
            // one in five is taken.
            if (length >= 3 && draw() < 4 / length)
            {
                waves.push_back({float(x), float(y), along * along * std::pow(length, -1.9f), draw()});
            }
        }
    }
    std::vector<Math::Vector2f> slopes(Size * Size);
    float sum = 0;
    for (int i = 0; i < Size * Size; ++i)
    {
        const float x = float(i % Size) / Size, y = float(i / Size) / Size;
        for (const Wave& wave : waves)
        {
            // The slope of a sine is a cosine times its wave numbers. The factor of two pi is left
            // out, because the scale below evens out the strength anyway.
            const float slope = wave.height * std::cos(Math::TwoPi * (wave.x * x + wave.y * y + wave.start));
            slopes[size_t(i)] += Math::Vector2f{wave.x, wave.y} * slope;
        }
        sum += slopes[size_t(i)].x * slopes[size_t(i)].x + slopes[size_t(i)].y * slopes[size_t(i)].y;
    }
    // Brings the root mean square of the slopes to 0.4, however many waves were drawn; the few
    // beyond 1 are clamped when packed.
    const float scale = 0.4f / std::sqrt(sum / (Size * Size));
    auto image = std::make_unique<ColourImage>(Size, Size);
    for (int i = 0; i < Size * Size; ++i)
    {
        const Math::Vector2f slope = slopes[size_t(i)] * scale;
        const auto pack = [](float value) { return 0.5f + 0.5f * std::clamp(value, -1.0f, 1.0f); };
        image->data[i] = MathPrim::Colour::FromFloats(0, pack(slope.y), 0, pack(slope.x));
    }
    return image;
}

/// Noise that continues at the borders.
float GetNoise(float x, float y, int hills, uint32_t seed)
{
    const float size = float(hills);
    const auto at = [&](float fromX, float fromY) {
        return Paint::Noise((x - fromX) * size + 40, (y - fromY) * size + 40, seed, 3);
    };
    // Each sample is weighted by its nearness to its own corner. At x = 0 only at(0, y) counts and
    // at x = 1 only at(1, y), which both read the noise at the same point, so the borders join.
    return (at(0, 0) * (1 - x) + at(1, 0) * x) * (1 - y) + (at(0, 1) * (1 - x) + at(1, 1) * x) * y;
}

/// Green and murky, with streaks of the wind.
std::unique_ptr<ColourImage> DrawColour()
{
    auto image = std::make_unique<ColourImage>(Size, Size);
    for (int i = 0; i < Size * Size; ++i)
    {
        const float x = float(i % Size) / Size, y = float(i / Size) / Size;
        const Paint::Colour colour =
            Paint::Mix(Paint::Rgb(0x33443A), Paint::Rgb(0x46523C), GetNoise(x, y, 5, 3));
        image->data[i] = MathPrim::Colour::FromFloats(colour.r, colour.g, colour.b, 1);
    }
    return image;
}

/// Threads of foam around holes.
std::unique_ptr<ColourImage> DrawFoam()
{
    auto image = std::make_unique<ColourImage>(Size, Size);
    for (int i = 0; i < Size * Size; ++i)
    {
        const float x = float(i % Size) / Size, y = float(i / Size) / Size;
        // Brightest where the noise crosses 0.5, and gone 1/9 away from it: noise of 0.55 gives 1
        // - 0.05 * 9 = 0.55. The crossings form closed lines, hence the threads.
        const float thread = 1 - std::abs(GetNoise(x, y, 12, 5) - 0.5f) * 9;
        const float grain = GetNoise(x, y, 40, 9);
        const float white = std::clamp(std::max(thread, 0.0f) * 0.9f + (grain - 0.5f), 0.0f, 1.0f);
        image->data[i] = MathPrim::Colour::FromFloats(white, white, white, 1);
    }
    return image;
}
}

void Water::MakeTextures()
{
    SaveTexture(WavesName, DrawWaves(), sp::Texture::FormatDxt5);
    SaveTexture(ColourName, DrawColour(), sp::Texture::FormatDxt1);
    SaveTexture(FoamName, DrawFoam(), sp::Texture::FormatDxt1);
}

WaterSurfaceSettings::Look Water::GetLook()
{
    WaterSurfaceSettings::Look look;
    look.normalMap = WavesName;
    look.windColourTexture = ColourName;
    look.foamMap = FoamName;
    return look;
}
