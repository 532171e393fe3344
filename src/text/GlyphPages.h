#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/calc/SkylinePacker.h"

namespace sp
{
class Texture;
}

/// The pictures of all letters of all typefaces, so that a screen full of text needs few changes of texture.
/// A page is one colour channel of a texture; four pages share one. Pictures stay where they are until the
/// last typeface goes.
class GlyphPages
{
public:
    static constexpr int Side = 1024; // pixels of a page, both ways

    /// The one set of pages; it lives as long as somebody holds it.
    static std::shared_ptr<GlyphPages> Acquire();

    GlyphPages();
    ~GlyphPages();

    struct Place
    {
        int page = 0, x = 0, y = 0;
    };

    /// Copies a picture of one byte a pixel to a free place, with an empty border around it. False when it is
    /// larger than a page or there is no device.
    bool Add(int width, int height, const uint8_t* coverage, int pitch, Place& place);

    int GetPageCount() const { return static_cast<int>(mPackers.size()); }
    sp::Texture* GetTexture(int page) const;            // null: no such page
    int GetChannel(int page) const { return page % 4; } // red, green, blue, alpha

private:
    bool FindRoom(int width, int height, Place& place);
    bool AddPage();

    std::vector<SkylinePacker> mPackers; // one a page
    std::vector<std::unique_ptr<sp::Texture>> mTextures;
};
