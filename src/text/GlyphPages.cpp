#include "text/GlyphPages.h"

#include "kits/draw/Types.h"
#include "renderanim/texture/TextureBuilder.h"

std::shared_ptr<GlyphPages> GlyphPages::Acquire()
{
    static std::weak_ptr<GlyphPages> shared;
    std::shared_ptr<GlyphPages> pages = shared.lock();
    if (!pages)
    {
        shared = pages = std::make_shared<GlyphPages>();
    }
    return pages;
}

GlyphPages::GlyphPages() = default;
GlyphPages::~GlyphPages() = default;

sp::Texture* GlyphPages::GetTexture(int page) const
{
    return page >= 0 && page < GetPageCount() ? mTextures[size_t(page / 4)].get() : nullptr;
}

bool GlyphPages::AddPage()
{
    if (GetPageCount() % 4 == 0)
    {
        std::unique_ptr<sp::Texture> texture(
            TextureBuilder::CreateTexture(sp::Texture::MakeFormat("glyph", Side, Side)));
        if (!texture)
        {
            return false;
        }
        texture->SetName("Font Typeface Texture Page");
        mTextures.push_back(std::move(texture));
    }
    mPackers.emplace_back(Side, Side);
    return true;
}

bool GlyphPages::FindRoom(int width, int height, Place& place)
{
    if (width > Side || height > Side)
    {
        return false;
    }
    uint32_t x = 0, y = 0;
    for (place.page = 0; place.page < GetPageCount() || AddPage(); ++place.page)
    {
        if (mPackers[size_t(place.page)].Allocate(uint32_t(width), uint32_t(height), x, y))
        {
            place.x = int(x);
            place.y = int(y);
            return true;
        }
    }
    return false;
}

bool GlyphPages::Add(int width, int height, const uint8_t* coverage, int pitch, Place& place)
{
    // letters are drawn with smoothing, which must not reach the neighbours
    constexpr int Border = 1;
    if (!FindRoom(width + 2 * Border, height + 2 * Border, place))
    {
        return false;
    }
    place.x += Border;
    place.y += Border;

    sp::Texture& texture = *GetTexture(place.page);
    sp::Texture::Locked locked;
    if (!texture.LockRegion({.x = place.x, .y = place.y, .width = width, .height = height}, sp::LockReadWrite,
                            locked))
    {
        return false;
    }
    const int shift =
        sp::Texture::GetPixelLayout(texture.GetDescription().format).shift[GetChannel(place.page)];
    for (int row = 0; row < height; ++row)
    {
        uint8_t* to = locked.data + ptrdiff_t(row) * locked.pitch + shift / 8;
        const uint8_t* from = coverage + ptrdiff_t(row) * pitch;
        for (int column = 0; column < width; ++column)
        {
            to[column * 4] = from[column];
        }
    }
    texture.Unlock();
    return true;
}
