/*
 * Compresses 32-bit pixels into blocks of 4 by 4. The image is cut into blocks, with edge pixels
 * repeated where a block hangs over, and the format decides how alpha is stored: as holes among
 * the colours, in 16 fixed steps, or between two ends. Colours are stored as two 565 ends and a
 * two-bit index per pixel. To find the ends, the encoder takes the extremes along the main
 * direction of the colours, refits them once, and tries a pair around the mean if the colours are
 * close together; the smallest squared error wins.
 */
#include "renderanim/image/BlockEncoder.h"

#include "kits/draw/BlockImage.h"

namespace ra
{
namespace
{
struct Colour
{
    float c[3]; // red, green, blue, 0 to 255
};

// The top byte, alpha, is left out; the callers look at it themselves.
Colour Unpack(uint32_t pixel)
{
    return {{float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)}};
}

uint32_t To565(const Colour& colour)
{
    const auto quantise = [](float value, int steps) {
        // Rounds to the nearest step: 128 in 31 steps is 15.56 and becomes 16. The clamp is needed
        // because FitEnds can return ends outside 0 to 255.
        return uint32_t(std::clamp(value, 0.0f, 255.0f) * float(steps) / 255 + 0.5f);
    };
    return quantise(colour.c[0], 31) << 11 | quantise(colour.c[1], 63) << 5 | quantise(colour.c[2], 31);
}

Colour From565(uint32_t packed)
{
    const uint32_t r = packed >> 11, g = packed >> 5 & 63, b = packed & 31;
    // The top bits are repeated at the bottom so that the full range is reached: 31 becomes 255,
    // not 248, and 16 becomes 132.
    return {{float(r << 3 | r >> 2), float(g << 2 | g >> 4), float(b << 3 | b >> 2)}};
}

/// For each value of a channel with one colour, the two ends whose first mixed colour comes nearest to it.
struct FlatTable
{
    uint8_t first5[256], second5[256], first6[256], second6[256];

    FlatTable()
    {
        Fill(5, first5, second5);
        Fill(6, first6, second6);
    }

    // Tries pairs of ends at most four steps apart and notes each for the values within 8 of its
    // mix. For value 4 in five bits, the ends 0 and 2 widen to 0 and 16 and mix to 5, an error of
    // 1, where a single end could only give 0 or 8.
    static void Fill(int bits, uint8_t (&first)[256], uint8_t (&second)[256])
    {
        int errors[256];
        // Larger than any possible error, so the first pair that comes near a value is taken.
        std::fill_n(errors, 256, 1000);
        const auto widen = [&](int v) { return bits == 5 ? v << 3 | v >> 2 : v << 2 | v >> 4; };
        for (int a = 0; a < 1 << bits; ++a)
        {
            for (int b = std::max(a - 4, 0); b <= std::min(a + 4, (1 << bits) - 1); ++b)
            {
                const int mixed = (widen(a) * 2 + widen(b)) / 3;
                for (int value = std::max(mixed - 8, 0); value <= std::min(mixed + 8, 255); ++value)
                {
                    if (std::abs(value - mixed) < errors[value])
                    {
                        errors[value] = std::abs(value - mixed);
                        first[value] = uint8_t(a);
                        second[value] = uint8_t(b);
                    }
                }
            }
        }
    }
};

void PutColours(uint32_t first, uint32_t second, uint32_t indices, uint8_t* block)
{
    // Pixel 0 has the lowest two bits of the indices. The words are copied in the machine's byte
    // order, so the layout relies on a little-endian one; the block itself needs no alignment.
    const uint32_t words[2] = {first | second << 16, indices};
    std::memcpy(block, words, 8);
}

/// Two ends whose first mixed colour is nearly the given one.
std::pair<uint32_t, uint32_t> FindEndsAround(uint32_t r, uint32_t g, uint32_t b)
{
    // Built once, on the first call. The arguments are used as indices and must lie within 0 to
    // 255. Red and blue share the five-bit half.
    static const FlatTable table;
    return {uint32_t(table.first5[r] << 11 | table.first6[g] << 5 | table.first5[b]),
            uint32_t(table.second5[r] << 11 | table.second6[g] << 5 | table.second5[b])};
}

/// A block of one colour is hit better between two ends than by one.
void EncodeFlat(uint32_t pixel, uint8_t* block)
{
    const auto [first, second] = FindEndsAround(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
    if (first > second)
    {
        PutColours(first, second, 0xAAAAAAAA, block); // two thirds of the first end
    }
    else if (first < second)
    {
        // The higher end must come first to get four colours, so the ends trade places. Index 3 is
        // then one third of the new first end and two thirds of the new second, the same mix as
        // before.
        PutColours(second, first, 0xFFFFFFFF, block);
    }
    else
    {
        // Equal ends leave nothing to mix, and index 0 is that colour in either mode.
        PutColours(first, second, 0, block);
    }
}

/// The direction in which the colours differ most.
Colour FindAxis(const Colour (&colours)[16], const Colour& mean)
{
    float products[6] = {}; // rr rg rb gg gb bb
    for (const Colour& colour : colours)
    {
        const float r = colour.c[0] - mean.c[0], g = colour.c[1] - mean.c[1], b = colour.c[2] - mean.c[2];
        products[0] += r * r;
        products[1] += r * g;
        products[2] += r * b;
        products[3] += g * g;
        products[4] += g * b;
        products[5] += b * b;
    }
    // the longest row of the matrix is already near it
    const float* p = products;
    const Colour rows[3] = {{{p[0], p[1], p[2]}}, {{p[1], p[3], p[4]}}, {{p[2], p[4], p[5]}}};
    Colour axis = p[0] >= p[3] && p[0] >= p[5] ? rows[0] : p[3] >= p[5] ? rows[1] : rows[2];
    for (int i = 0; i < 3; ++i)
    {
        const float r = axis.c[0], g = axis.c[1], b = axis.c[2];
        axis = {
            {r * p[0] + g * p[1] + b * p[2], r * p[1] + g * p[3] + b * p[4], r * p[2] + g * p[4] + b * p[5]}};
        // Scaling the largest part to 1 keeps the numbers from growing with each round, and lets
        // distances along the axis be compared with a fixed limit later.
        const float largest = std::max({std::abs(axis.c[0]), std::abs(axis.c[1]), std::abs(axis.c[2])});
        if (largest <= 0)
        {
            break;
        }
        for (float& c : axis.c)
        {
            c /= largest;
        }
    }
    return axis;
}

/// Chooses the nearest of the four colours for each pixel; returns the sum of the squared errors.
float ChooseIndices(const Colour (&colours)[16], uint32_t first, uint32_t second, uint32_t& indices)
{
    // The ends are widened back from 565, so the error includes the loss from packing. Four
    // colours are assumed whatever the order of the ends; EncodeColours puts them in order at the
    // end.
    const Colour a = From565(first), b = From565(second);
    Colour palette[4] = {a, b, {}, {}};
    for (int c = 0; c < 3; ++c)
    {
        palette[2].c[c] = (a.c[c] * 2 + b.c[c]) / 3;
        palette[3].c[c] = (a.c[c] + b.c[c] * 2) / 3;
    }
    indices = 0;
    float total = 0;
    for (uint32_t i = 0; i < 16; ++i)
    {
        float best = 1e9f;
        uint32_t index = 0;
        for (uint32_t k = 0; k < 4; ++k)
        {
            const float r = colours[i].c[0] - palette[k].c[0], g = colours[i].c[1] - palette[k].c[1],
                        d = colours[i].c[2] - palette[k].c[2], error = r * r + g * g + d * d;
            // On a tie the lower index stays, so an end is preferred to an equal mix.
            if (error < best)
            {
                best = error;
                index = k;
            }
        }
        indices |= index << (2 * i);
        total += best;
    }
    return total;
}

/// The two ends that fit the chosen indices best. False when all pixels have the same one.
bool FitEnds(const Colour (&colours)[16], uint32_t indices, Colour& first, Colour& second)
{
    // The first end's part in the colours of index 0 to 3; must match the palette in
    // ChooseIndices.
    constexpr float shares[4] = {1, 0, 2.0f / 3, 1.0f / 3};
    float aa = 0, ab = 0, bb = 0;
    Colour a{}, b{};
    for (uint32_t i = 0; i < 16; ++i)
    {
        const float share = shares[indices >> (2 * i) & 3], rest = 1 - share;
        aa += share * share;
        ab += share * rest;
        bb += rest * rest;
        for (int c = 0; c < 3; ++c)
        {
            a.c[c] += share * colours[i].c[c];
            b.c[c] += rest * colours[i].c[c];
        }
    }
    const float determinant = aa * bb - ab * ab;
    // With one index throughout, the equations depend on each other: for index 0, aa is 16 and
    // both others are 0. Dividing would then be meaningless.
    if (std::abs(determinant) < 1e-3f)
    {
        return false;
    }
    for (int c = 0; c < 3; ++c)
    {
        first.c[c] = (a.c[c] * bb - b.c[c] * ab) / determinant;
        second.c[c] = (b.c[c] * aa - a.c[c] * ab) / determinant;
    }
    return true;
}

void EncodeColours(const uint32_t (&pixels)[16], uint8_t* block)
{
    bool flat = true;
    Colour colours[16], mean{};
    for (int i = 0; i < 16; ++i)
    {
        // Alpha is masked out, so pixels that differ only there still count as one colour.
        flat = flat && ((pixels[i] ^ pixels[0]) & 0xFFFFFF) == 0;
        colours[i] = Unpack(pixels[i]);
        for (int c = 0; c < 3; ++c)
        {
            mean.c[c] += colours[i].c[c] / 16;
        }
    }
    if (flat)
    {
        return EncodeFlat(pixels[0], block);
    }

    const Colour axis = FindAxis(colours, mean);
    float low = 1e9f, high = -1e9f;
    Colour first{}, second{};
    for (const Colour& colour : colours)
    {
        // The position along the axis; the pixels at its two extremes become the first guess for
        // the ends.
        const float along = colour.c[0] * axis.c[0] + colour.c[1] * axis.c[1] + colour.c[2] * axis.c[2];
        if (along > high)
        {
            high = along;
            first = colour;
        }
        if (along < low)
        {
            low = along;
            second = colour;
        }
    }

    uint32_t bestFirst = To565(first), bestSecond = To565(second), bestIndices;
    float bestError = ChooseIndices(colours, bestFirst, bestSecond, bestIndices);
    if (FitEnds(colours, bestIndices, first, second))
    {
        uint32_t indices;
        const float error = ChooseIndices(colours, To565(first), To565(second), indices);
        // The fit is made before rounding to 565 and for the old indices, so it can turn out
        // worse; then the first guess stays.
        if (error < bestError)
        {
            bestFirst = To565(first);
            bestSecond = To565(second);
            bestIndices = indices;
        }
    }
    constexpr float evenEnough = 12; // wider apart, the colours have ends of their own
    if (high - low < evenEnough)
    {
        const auto round = [&](int c) { return uint32_t(mean.c[c] + 0.5f); };
        // The rounded mean cannot exceed 255, so it is a valid index into the tables.
        const auto [around, other] = FindEndsAround(round(0), round(1), round(2));
        uint32_t indices;
        if (ChooseIndices(colours, around, other, indices) < bestError)
        {
            bestFirst = around;
            bestSecond = other;
            bestIndices = indices;
        }
    }
    if (bestFirst < bestSecond)
    {
        std::swap(bestFirst, bestSecond); // the higher end first means four colours
        // Flips the low bit of each index, 0 with 1 and 2 with 3, so that every pixel keeps its
        // colour after the swap.
        bestIndices ^= 0x55555555;
    }
    else if (bestFirst == bestSecond)
    {
        // Equal ends can be read as three colours and a hole, where index 3 would be the hole.
        // Index 0 gives the one colour there is.
        bestIndices = 0;
    }
    PutColours(bestFirst, bestSecond, bestIndices, block);
}

/// Three colours and holes.
void EncodeHoles(const uint32_t (&pixels)[16], uint8_t* block)
{
    uint32_t darkest = 0, brightest = 0;
    // Starts below 0 so that black, whose light is 0, can still be the brightest.
    float low = 1e9f, high = -1;
    for (const uint32_t pixel : pixels)
    {
        const Colour colour = Unpack(pixel);
        const float light = colour.c[0] + colour.c[1] * 2 + colour.c[2];
        // The top bit is set from alpha 128 up; pixels below that are holes and have no say in the
        // ends.
        if (pixel >> 31 && light < low)
        {
            low = light;
            darkest = To565(colour);
        }
        if (pixel >> 31 && light > high)
        {
            high = light;
            brightest = To565(colour);
        }
    }
    // Ordered by packed value, not by light, because a first end not above the second is what
    // selects three colours and holes. If every pixel is a hole, both ends are 0, which still
    // does.
    const uint32_t first = std::min(darkest, brightest), second = std::max(darkest, brightest);
    const Colour a = From565(first), b = From565(second);
    uint32_t indices = 0;
    for (uint32_t i = 0; i < 16; ++i)
    {
        float best = 1e9f;
        // Index 3 is the hole. The loop does not run for a transparent pixel, so it keeps this
        // value; a solid one gets 0, 1 or the halfway mix 2.
        uint32_t index = 3;
        for (uint32_t k = 0; pixels[i] >> 31 && k < 3; ++k)
        {
            const float share = k == 0 ? 1 : k == 1 ? 0 : 0.5f;
            const Colour colour = Unpack(pixels[i]);
            float error = 0;
            for (int c = 0; c < 3; ++c)
            {
                const float d = colour.c[c] - (a.c[c] * share + b.c[c] * (1 - share));
                error += d * d;
            }
            if (error < best)
            {
                best = error;
                index = k;
            }
        }
        indices |= index << (2 * i);
    }
    PutColours(first, second, indices, block);
}

void EncodeSmoothAlpha(const uint32_t (&pixels)[16], uint8_t* block)
{
    // Ends for all pixels, or only for those between empty and full, which have places of their own then.
    uint32_t low = 255, high = 0, innerLow = 255, innerHigh = 0;
    for (const uint32_t pixel : pixels)
    {
        const uint32_t alpha = pixel >> 24;
        low = std::min(low, alpha);
        high = std::max(high, alpha);
        if (alpha != 0 && alpha != 255)
        {
            innerLow = std::min(innerLow, alpha);
            innerHigh = std::max(innerHigh, alpha);
        }
    }
    // A block of one alpha does not need this: both ends are that value and index 0 hits it
    // exactly.
    const bool six = (low == 0 || high == 255) && low != high;
    const uint32_t steps = six ? 5 : 7;
    // The order of the ends tells the reader which palette is meant: first above second is eight
    // mixed values, otherwise six plus 0 and 255. If the block holds nothing but 0 and 255,
    // innerLow is still 255 and innerHigh 0, and min and max turn them into 0 and 255, which keeps
    // the order right.
    const uint32_t a = six ? std::min(innerLow, innerHigh) : high,
                   b = six ? std::max(innerLow, innerHigh) : low;
    uint32_t palette[8] = {a, b, 0, 0, 0, 0, 0, 255};
    for (uint32_t i = 1; i < steps; ++i)
    {
        // With ends 100 and 200 and five steps, entries 2 to 5 become 120, 140, 160 and 180, and
        // entries 6 and 7 keep 0 and 255. With seven steps those two are overwritten as well.
        palette[i + 1] = (a * (steps - i) + b * i) / steps;
    }
    uint64_t indices = 0;
    for (int i = 0; i < 16; ++i)
    {
        const int alpha = int(pixels[i] >> 24);
        uint64_t index = 0;
        int best = 256;
        for (uint64_t k = 0; k < 8; ++k)
        {
            const int error = std::abs(int(palette[k]) - alpha);
            if (error < best)
            {
                best = error;
                index = k;
            }
        }
        // Three bits for each of 16 pixels make 48, hence the 64-bit type.
        indices |= index << (3 * i);
    }
    block[0] = uint8_t(a);
    block[1] = uint8_t(b);
    for (int i = 0; i < 6; ++i)
    {
        // Taken out by shifting, lowest byte first, so the result does not depend on the machine's
        // byte order.
        block[2 + i] = uint8_t(indices >> (8 * i));
    }
}

void EncodeSteppedAlpha(const uint32_t (&pixels)[16], uint8_t* block)
{
    for (int i = 0; i < 8; ++i)
    {
        // Rounds to the nearest of 15 steps: 128 gives 2047 / 255, which is 8. The even pixel goes
        // into the low half of the byte.
        const uint32_t low = ((pixels[2 * i] >> 24) * 15 + 127) / 255;
        const uint32_t high = ((pixels[2 * i + 1] >> 24) * 15 + 127) / 255;
        block[i] = uint8_t(low | high << 4);
    }
}
}

// Writes eight bytes for format 13 and sixteen for others, where alpha comes first and the colours
// follow. Any format besides 13 and 14 gets smooth alpha.
void EncodeBlock(int format, const uint32_t (&pixels)[16], uint8_t* block)
{
    if (format == 13)
    {
        // One pixel below alpha 128 is enough to give up the fourth colour for the whole block.
        const bool holes = std::any_of(pixels, pixels + 16, [](uint32_t pixel) { return pixel >> 31 == 0; });
        return holes ? EncodeHoles(pixels, block) : EncodeColours(pixels, block);
    }
    if (format == 14)
    {
        EncodeSteppedAlpha(pixels, block);
    }
    else
    {
        EncodeSmoothAlpha(pixels, block);
    }
    EncodeColours(pixels, block + 8);
}

// Both pitches are in bytes, blockPitch for a whole row of blocks. Sizes are rounded up to full
// blocks, so the target needs room for the partial ones too.
void EncodeBlocks(int format, const uint8_t* pixels, int pitch, int width, int height, uint8_t* blocks,
                  int blockPitch)
{
    const int blockBytes = sp::GetBlockBytes(format);
    for (int y = 0; y < height; y += 4)
    {
        uint8_t* block = blocks + size_t(y / 4) * size_t(blockPitch);
        for (int x = 0; x < width; x += 4, block += blockBytes)
        {
            uint32_t source[16];
            for (int i = 0; i < 16; ++i)
            {
                // Repeats the last column and row beyond the edge. At width 6 the second block
                // reads columns 4, 5, 5 and 5, so no foreign colour affects its ends.
                const int column = std::min(x + i % 4, width - 1), row = std::min(y + i / 4, height - 1);
                std::memcpy(source + i, pixels + size_t(row) * size_t(pitch) + size_t(column) * 4, 4);
            }
            EncodeBlock(format, source, block);
        }
    }
}
}
