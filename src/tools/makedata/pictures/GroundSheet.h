#pragma once

#include <functional>

#include "tools/makedata/pictures/Paint.h"

/// A square of ground seen from above that fits to itself at all sides. Things lie on it in the order in
/// which they are added, so what comes later lies higher.
class GroundSheet
{
public:
    static constexpr int Side = 1024; // texels, 32 a world unit

    explicit GroundSheet(uint32_t seed) : mSeed(seed), mSpots(size_t(Side) * Side) {}

    struct Spot
    {
        Paint::Colour colour{0, 0, 0, 1};
        float height = 0; // 0 to 1
        float gloss = 0;
    };

    /// From 0 to 1, with that many hills along a side; each octave doubles them.
    float Noise(float x, float y, int hills, int octaves, uint32_t salt) const;

    /// x, y: texels.
    void Fill(const std::function<Spot(float x, float y)>& soil);

    struct Blades
    {
        int count;
        float length, width;       // texels, on average
        uint32_t dark, light, dry; // colours: of the low ones, of the high ones, of some in between
        float dryShare;
        float low, high; // heights
        float cover = 1; // of the sheet: less leaves bare spots
    };
    void AddBlades(const Blades& blades, uint32_t salt);

    struct Stones
    {
        int count;
        float smallest, largest; // radius in texels; most are small
        uint32_t dark, light;
        float rise; // height of a stone by its radius, for the largest one
        float gloss;
    };
    void AddStones(const Stones& stones, uint32_t salt);

    std::unique_ptr<ColourImage> GetColours() const;              // alpha: height
    std::unique_ptr<ColourImage> GetBumps(float steepness) const; // alpha: height
    std::unique_ptr<ColourImage> GetGloss() const;

private:
    Spot& At(int x, int y) { return mSpots[size_t(y & (Side - 1)) * Side + size_t(x & (Side - 1))]; }
    const Spot& At(int x, int y) const { return const_cast<GroundSheet*>(this)->At(x, y); }
    float Random(uint32_t a, uint32_t b) const;
    static void Cover(Spot& spot, const Paint::Colour& colour, float height, float gloss, float share);
    void AddStone(float x, float y, float radius, const Paint::Colour& colour, float rise, float gloss,
                  uint32_t salt);

    uint32_t mSeed;
    std::vector<Spot> mSpots;
};
