#include <numbers>

#include "kits/movie/MovieReader.h"
#include "kits/movie/MovieWriter.h"
#include "kits/vault/FilePath.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Scenery.h"

namespace
{
constexpr int Width = 960, Height = 540, Rate = 25, Seconds = 10;
constexpr int Margin = 40; // pixels, in which the camera sways

/// A colour between four pixels, as blue, green, red.
std::array<float, 3> Sample(const ColourImage& image, float x, float y)
{
    const auto left = uint32_t(x), top = uint32_t(y);
    const float right = x - float(left), bottom = y - float(top);
    const MathPrim::PackedColour* pixel = image.data + top * image.width + left;
    std::array<float, 3> colour;
    for (int i = 0; i < 3; ++i)
    {
        const auto get = [&](uint32_t at) { return float(pixel[at] >> (8 * i) & 255); };
        colour[size_t(i)] = std::lerp(std::lerp(get(0), get(1), right),
                                      std::lerp(get(image.width), get(image.width + 1), right), bottom);
    }
    return colour;
}

/// Clouds pass before a low sun while the camera sways once round. The end meets the beginning.
std::vector<uint8_t> DrawFrame(const ColourImage& view, float turn)
{
    const float angle = turn * 2 * std::numbers::pi_v<float>;
    const float x0 = float(Margin) * (1 + 0.9f * std::sin(angle));
    const float y0 = float(Margin) * (1 - 0.5f * std::cos(angle)) * 0.5f;
    const float shade = 0.5f - 0.35f * std::cos(angle) - 0.15f * std::cos(3 * angle);
    const float light[] = {1 - 0.34f * shade, 1 - 0.24f * shade, 1 - 0.16f * shade}; // blue, green, red
    std::vector<uint8_t> pixels;
    pixels.reserve(size_t(Width * Height * 4));
    for (int y = 0; y < Height; ++y)
    {
        for (int x = 0; x < Width; ++x)
        {
            const auto colour = Sample(view, x0 + float(x), y0 + float(y));
            for (size_t i = 0; i < 3; ++i)
            {
                pixels.push_back(uint8_t(colour[i] * light[i]));
            }
            pixels.push_back(255);
        }
    }
    return pixels;
}
}

void MakeMovies(Arguments)
{
    std::string path = "Data:Movies/FEMovie.avi";
    if (!FilePath::ConvertFromAlias(path))
    {
        throw std::runtime_error(path + " has no place on the disk");
    }
    const Scenery scenery(MapRecipe::GetAll()[1]);
    const auto view = scenery.DrawBackdrop(Width + 2 * Margin, Height + Margin, 19, {1, 1, 1, 1});

    MovieWriter writer(Width, Height, Rate);
    writer.SetQuality(5'000'000, Rate);
    bool isWritten = writer.Open(path);
    for (int i = 0; i < Seconds * Rate && isWritten; ++i)
    {
        isWritten = writer.Add(DrawFrame(*view, float(i) / (Seconds * Rate)));
    }
    isWritten = isWritten && writer.Finish();

    MovieError error;
    const std::unique_ptr<MovieReader> movie = isWritten ? MovieReader::Open(path.c_str(), error) : nullptr;
    std::vector<uint8_t> pixels(size_t(Width * Height * 4));
    if (!movie || movie->GetFrameCount() != Seconds * Rate || movie->GetWidth() != Width ||
        !movie->ReadFrame(Seconds * Rate - 1, pixels.data()))
    {
        throw std::runtime_error(path + " does not read back as it was written");
    }
}
