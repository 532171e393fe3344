#pragma once

#include <array>
#include <memory>
#include <string>

#include "text/FontTypeface.h"
#include "text/GlyphPages.h"

/// A typeface whose letters are pictures on the pages that all typefaces share.
class FontTypefaceTexture : public FontTypeface
{
public:
    FontTypefaceTexture(const char* name, const char* source);

    const Letter* GetLetter(char16_t character) final;
    const char* GetSource() const final { return mSource.c_str(); }
    bool IsValid() override;
    char16_t GetSpecialChar(SpecialChar which) const final { return mSpecialChars[which]; }
    void SetSpecialChar(SpecialChar which, char16_t character) final { mSpecialChars[which] = character; }

    /// The colour channel, 0 to 3, holds the coverage of the page's letters.
    sp::Texture* GetPageTexture(int page) const { return mPages->GetTexture(page); }
    int GetPageChannel(int page) const { return mPages->GetChannel(page); }

protected:
    /// One byte a pixel; good until the next letter is drawn.
    struct Picture
    {
        const uint8_t* coverage = nullptr;
        int pitch = 0;
    };

    /// Gives the letter with its metrics, and the picture when they say that there is one. Null: there is no
    /// such letter.
    virtual std::unique_ptr<Letter> DrawLetter(char16_t character, Picture& picture) = 0;

    /// Line ends and other signs that are obeyed, not drawn.
    static bool IsControl(char16_t character);

private:
    struct Slot
    {
        std::unique_ptr<Letter> letter;
        bool tried = false;
    };
    using Block = std::array<Slot, 256>;

    std::string mSource;
    std::array<char16_t, 2> mSpecialChars{u'?', u' '};
    std::array<std::unique_ptr<Block>, 256> mBlocks; // by the high byte of the character
    std::shared_ptr<GlyphPages> mPages;
};
