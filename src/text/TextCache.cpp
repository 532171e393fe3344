#include "text/TextCache.h"

#include <bit>

#include "text/FontTypefaceTexture.h"

namespace
{
constexpr size_t MostEntries = 2000, MostGlyphs = 200'000; // about 20 MB

/// What texts on one screen usually differ in. The rest is compared.
uint64_t ComputeKey(std::u16string_view text, const TextLayoutStyle& style)
{
    uint64_t key = std::hash<std::u16string_view>()(text);
    const auto mix = [&key](uint64_t value) {
        key = (key ^ value) * 0x9E3779B97F4A7C15;
        key ^= key >> 32;
    };
    const auto mixFloats = [&mix](float a, float b) {
        mix(uint64_t(std::bit_cast<uint32_t>(a)) << 32 | std::bit_cast<uint32_t>(b));
    };
    mix(std::hash<std::string_view>()(style.fontName));
    mixFloats(style.positionBox.xmin, style.positionBox.ymin);
    mixFloats(style.positionBox.xmax, style.positionBox.ymax);
    mixFloats(style.layoutBox.xmin, style.layoutBox.ymin);
    mixFloats(style.layoutBox.xmax, style.layoutBox.ymax);
    mixFloats(style.scrollX, style.scrollY);
    mix(uint64_t(style.textTop) << 32 | uint32_t(style.wrap) << 8 | uint32_t(style.align) << 4 |
        uint32_t(style.caret) << 2 | uint32_t(style.selection) << 1 | uint32_t(style.shadow));
    return key;
}
}

FontTypefaceTexture* TextCache::Entry::GetTypeface() const
{
    return typeface.Data<FontTypefaceTexture>();
}

void TextCache::Clear()
{
    mByKey.clear();
    mEntries.clear();
    mGlyphCount = 0;
}

/// An entry at the front, with the memory of one that was not used for long when there are many.
TextCache::Entry& TextCache::MakeRoom(uint64_t key)
{
    while (mEntries.size() > 1 && mGlyphCount > MostGlyphs)
    {
        mGlyphCount -= mEntries.back().layout.GetGlyphCount();
        mByKey.erase(mEntries.back().key);
        mEntries.pop_back();
    }
    if (mEntries.size() < MostEntries)
    {
        mEntries.emplace_front();
    }
    else
    {
        mByKey.erase(mEntries.back().key);
        mEntries.splice(mEntries.begin(), mEntries, std::prev(mEntries.end()));
    }
    mEntries.front().key = key;
    mByKey[key] = mEntries.begin();
    return mEntries.front();
}

TextCache::Entry& TextCache::Find(std::u16string_view text, const TextLayoutStyle& style,
                                  const Inv::ResourceRef& typeface, int pixelWidth, int pixelHeight)
{
    const uint64_t key = ComputeKey(text, style);
    const auto found = mByKey.find(key);
    if (found != mByKey.end())
    {
        mEntries.splice(mEntries.begin(), mEntries, found->second);
    }
    Entry& entry = found != mByKey.end() ? *found->second : MakeRoom(key);
    if (entry.typeface == typeface && entry.pixelWidth == pixelWidth && entry.pixelHeight == pixelHeight &&
        entry.text == text && entry.style == style)
    {
        return entry;
    }
    mGlyphCount -= entry.layout.GetGlyphCount();
    entry.text = text;
    entry.style = style;
    entry.typeface = typeface;
    entry.pixelWidth = pixelWidth;
    entry.pixelHeight = pixelHeight;
    entry.layout.PrepareLayout(text, style, *entry.GetTypeface(), pixelWidth, pixelHeight);
    mGlyphCount += entry.layout.GetGlyphCount();
    return entry;
}
