#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "kits/calc/SkylinePacker.h"

namespace sp
{
class Texture;
}

/// Room for the bitmaps of one typeface's letters: one colour channel of a square texture.
struct GlyphPage
{
    /// On a new, empty texture. None without a device.
    static std::optional<GlyphPage> Create(int side, const char* name, int channel);

    int GetSide() const { return int(packer.GetWidth()); }

    /// Copies a bitmap of one byte a pixel; the other channels keep their contents.
    bool BlitGlyph(int x, int y, int width, int height, const uint8_t* coverage, int pitch) const;

    std::shared_ptr<sp::Texture> texture;
    SkylinePacker packer;
    int channel; // red, green, blue, alpha
};

/// Lets four pages, of any typefaces, share one texture. Nothing is given back before the pool goes.
class FT2PagePool
{
public:
    /// The one pool; it lives as long as a typeface holds it.
    static std::shared_ptr<FT2PagePool> Acquire();

    std::optional<GlyphPage> GetPage(int side);

private:
    std::vector<GlyphPage> mLatest; // of each texture the page that was handed out last
};
