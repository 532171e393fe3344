#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <unordered_map>

#include "text/TextLayout.h"

class FontTypefaceTexture;

/// Keeps the layouts of the texts that were asked for last: a text that did not change is not laid out again.
class TextCache
{
public:
    struct Entry
    {
        std::u16string text;
        TextLayoutStyle style;
        int pixelWidth = 0, pixelHeight = 0;
        Inv::ResourceRef typeface;
        uint64_t key = 0;
        TextLayout layout;

        FontTypefaceTexture* GetTypeface() const; // null when it is gone
    };

    /// The typeface is the one that the style names. Good until the next call.
    Entry& Find(std::u16string_view text, const TextLayoutStyle&, const Inv::ResourceRef& typeface,
                int pixelWidth, int pixelHeight);
    void Clear();

private:
    Entry& MakeRoom(uint64_t key);

    std::list<Entry> mEntries; // used last at the front
    std::unordered_map<uint64_t, std::list<Entry>::iterator> mByKey;
    size_t mGlyphCount = 0; // in all entries
};
