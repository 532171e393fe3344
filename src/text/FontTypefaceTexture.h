#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kits/fault/Assert.h"
#include "text/FontTypeface.h"
#include "text/GlyphPage.h"

/// A typeface whose letters are bitmaps on texture pages of its own, which it opens as it needs them.
class FontTypefaceTexture : public FontTypeface
{
public:
    /// How a kind of typeface keeps its bitmaps. In pixels.
    struct PageFormat
    {
        int side;
        int inset; // of a bitmap from the corner of its cell, which is two pixels larger both ways
    };

    FontTypefaceTexture(const char* name, const char* source, const PageFormat& pages);

    const Letter* GetLetter(char16_t character) final;
    const char* GetSource() const final { return mSource.c_str(); }
    bool IsValid() override;
    char16_t GetSpecialChar(SpecialChar which) const final { return mSpecialChars[which]; }
    void SetSpecialChar(SpecialChar which, char16_t character) final { mSpecialChars[which] = character; }

    /// The colour channel, 0 to 3, holds the coverage of the page's letters. The page must be a letter's.
    sp::Texture* GetPageTexture(int page) const { return GetPage(page).texture.get(); }
    int GetPageChannel(int page) const { return GetPage(page).channel; }

protected:
    /// One byte a pixel; good until the next letter is drawn.
    struct Bitmap
    {
        const uint8_t* coverage = nullptr;
        int pitch = 0;
    };

    /// Gives the letter with its metrics, and the bitmap when they say that there is one. Null: there is no
    /// such letter.
    virtual std::unique_ptr<Letter> CreateLetter(char16_t character, Bitmap& bitmap) = 0;

    virtual std::optional<GlyphPage> AddTexturePage(int side) = 0;

    /// Line ends and other signs that are obeyed, not drawn.
    static bool IsControl(char16_t character);

private:
    struct Slot
    {
        std::unique_ptr<Letter> letter;
        bool tried = false;
    };
    using Block = std::array<Slot, 256>;

    struct Cell
    {
        size_t page = 0;
        uint32_t x = 0, y = 0;
    };

    const GlyphPage& GetPage(int page) const
    {
        Assert(size_t(page) < mPages.size());
        return mPages[size_t(page)];
    }

    std::optional<Cell> AllocateGlyph(int width, int height);
    bool CopyToPage(Letter& letter, const Bitmap& bitmap);

    std::string mSource;
    PageFormat mPageFormat;
    std::array<char16_t, 2> mSpecialChars{u'?', u' '};
    std::array<std::unique_ptr<Block>, 256> mBlocks; // by the high byte of the character
    std::vector<GlyphPage> mPages;
};
