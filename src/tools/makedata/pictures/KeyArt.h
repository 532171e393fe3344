#pragma once

#include <memory>
#include <vector>

#include "tools/makedata/pictures/Paint.h"

/// The valley against the light, with a tank and its riflemen on the nearest ridge: behind menus, loading
/// screens and titles. It is 16 to 9; what matters lies where a screen of 4 to 3 still shows it, and the left
/// and the bottom are dark, for texts.
class KeyArt
{
public:
    /// Colours are 0xRRGGBB.
    struct Light
    {
        const char* name;
        uint32_t zenith, sky, horizon, sun, haze, dark;
        Paint::Point sunPlace; // the picture is one unit high
    };
    static const Light Dawn, Noon, Evening, Dusk, Night;

    /// Each variant has other clouds, mountains and woods, and other troops on the ridge.
    KeyArt(const Light& light, int width, int height, uint32_t variant = 0);

    /// Smoke, mist and sparks move with the turn; at 1 they are where they were at 0.
    std::unique_ptr<ColourImage> Draw(float turn = 0) const;

private:
    /// A pixel through which smoke or mist passes.
    struct Veil
    {
        uint32_t index;
        float u, v;    // its place in the clouds' pattern
        float density; // at most
        MathPrim::PackedColour colour;
    };

    void AddVeils(const ColourImage& foreground);
    float GetPattern(float u, float v) const;
    void DrawSparks(ColourImage& image, float turn) const;

    const Light& mLight;
    std::unique_ptr<ColourImage> mStill;
    std::vector<Veil> mSmoke, mMist;
    std::vector<float> mPattern; // a square that repeats
};
