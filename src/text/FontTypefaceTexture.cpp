#include "text/FontTypefaceTexture.h"

FontTypefaceTexture::FontTypefaceTexture(const char* name, const char* source)
    : mSource(source), mPages(GlyphPages::Acquire())
{
    SetName(name);
}

bool FontTypefaceTexture::IsValid()
{
    return GetLetter(GetSpecialChar(MissingChar)) != nullptr;
}

bool FontTypefaceTexture::IsControl(char16_t character)
{
    return character < 0x20 || (character >= 0x7F && character < 0xA0);
}

const FontTypeface::Letter* FontTypefaceTexture::GetLetter(char16_t character)
{
    std::unique_ptr<Block>& block = mBlocks[character >> 8];
    if (!block)
    {
        block = std::make_unique<Block>();
    }
    Slot& slot = (*block)[character & 0xFF];
    if (slot.tried)
    {
        return slot.letter.get();
    }
    slot.tried = true;

    Picture picture;
    std::unique_ptr<Letter> letter = DrawLetter(character, picture);
    if (!letter)
    {
        return nullptr;
    }
    letter->character = character;
    const int width = letter->metrics.width, height = letter->metrics.height;
    if (width > 0 && height > 0)
    {
        GlyphPages::Place place;
        if (!mPages->Add(width, height, picture.coverage, picture.pitch, place))
        {
            return nullptr;
        }
        constexpr float Scale = 1.0f / GlyphPages::Side;
        letter->page = place.page;
        letter->u0 = float(place.x) * Scale;
        letter->v0 = float(place.y) * Scale;
        letter->du = float(width) * Scale;
        letter->dv = float(height) * Scale;
    }
    slot.letter = std::move(letter);
    return slot.letter.get();
}
