#include "text/GlyphPage.h"

#include "kits/draw/Types.h"
#include "renderanim/texture/TextureBuilder.h"

std::optional<GlyphPage> GlyphPage::Create(int side, const char* name, int channel)
{
    const auto texels = uint32_t(side);
    std::shared_ptr<sp::Texture> texture(
        TextureBuilder::CreateTexture(sp::Texture::MakeFormat("glyph", texels, texels)));
    if (!texture)
    {
        return std::nullopt;
    }
    texture->SetName(name);
    return GlyphPage{std::move(texture), SkylinePacker(texels, texels), channel};
}

bool GlyphPage::BlitGlyph(int x, int y, int width, int height, const uint8_t* coverage, int pitch) const
{
    if (width <= 0 || height <= 0)
    {
        return true;
    }
    sp::Texture::Locked locked;
    if (!texture->LockRegion({.x = x, .y = y, .width = width, .height = height}, sp::LockReadWrite, locked))
    {
        return false;
    }
    const int shift = sp::Texture::GetPixelLayout(texture->GetDescription().format).shift[channel];
    for (int row = 0; row < height; ++row)
    {
        uint8_t* to = locked.data + ptrdiff_t(row) * locked.pitch + shift / 8;
        const uint8_t* from = coverage + ptrdiff_t(row) * pitch;
        for (int column = 0; column < width; ++column)
        {
            to[column * 4] = from[column];
        }
    }
    texture->Unlock();
    return true;
}

std::shared_ptr<FT2PagePool> FT2PagePool::Acquire()
{
    static std::weak_ptr<FT2PagePool> shared;
    std::shared_ptr<FT2PagePool> pool = shared.lock();
    if (!pool)
    {
        shared = pool = std::make_shared<FT2PagePool>();
    }
    return pool;
}

std::optional<GlyphPage> FT2PagePool::GetPage(int side)
{
    constexpr int lastChannel = 3;
    for (GlyphPage& page : mLatest)
    {
        if (page.GetSide() == side && page.channel < lastChannel)
        {
            ++page.channel;
            return page;
        }
    }
    const std::optional<GlyphPage> page = GlyphPage::Create(side, "Font Typeface Texture Page", 0);
    if (page)
    {
        mLatest.push_back(*page);
    }
    return page;
}
