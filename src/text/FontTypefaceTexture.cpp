#include "text/FontTypefaceTexture.h"

#include <algorithm>
#include <bit>

FontTypefaceTexture::FontTypefaceTexture(const char* name, const char* source, const PageFormat& pages)
    : mSource(source), mPageFormat(pages)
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

/// On the first page that has room. Sizes follow the display, so headlines outgrow the usual page on a large
/// one: such a letter opens a page that is as large as it takes.
std::optional<FontTypefaceTexture::Cell> FontTypefaceTexture::AllocateGlyph(int width, int height)
{
    constexpr int border = 2; // letters are drawn with smoothing, which must not reach the neighbours
    constexpr uint32_t largestPage = 1024;
    const auto across = uint32_t(std::max(width, 1) + border), down = uint32_t(std::max(height, 1) + border);
    Cell cell;
    for (; cell.page < mPages.size(); ++cell.page)
    {
        if (mPages[cell.page].packer.Allocate(across, down, cell.x, cell.y))
        {
            return cell;
        }
    }
    const uint32_t side = std::bit_ceil(std::max({across, down, uint32_t(mPageFormat.side)}));
    std::optional<GlyphPage> page = side <= largestPage ? AddTexturePage(int(side)) : std::nullopt;
    if (!page || !page->packer.Allocate(across, down, cell.x, cell.y))
    {
        return std::nullopt;
    }
    mPages.push_back(std::move(*page));
    return cell;
}

bool FontTypefaceTexture::CopyToPage(Letter& letter, const Bitmap& bitmap)
{
    const int width = letter.metrics.width, height = letter.metrics.height;
    const std::optional<Cell> cell = AllocateGlyph(width, height);
    if (!cell)
    {
        return false;
    }
    const GlyphPage& page = mPages[cell->page];
    const int x = int(cell->x) + mPageFormat.inset, y = int(cell->y) + mPageFormat.inset;
    const float scale = 1 / float(page.GetSide());
    letter.page = int(cell->page);
    letter.u0 = float(x) * scale;
    letter.v0 = float(y) * scale;
    letter.du = float(width) * scale;
    letter.dv = float(height) * scale;
    return page.BlitGlyph(x, y, width, height, bitmap.coverage, bitmap.pitch);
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

    Bitmap bitmap;
    std::unique_ptr<Letter> letter = CreateLetter(character, bitmap);
    if (!letter || !CopyToPage(*letter, bitmap))
    {
        return nullptr;
    }
    letter->character = character;
    slot.letter = std::move(letter);
    return slot.letter.get();
}
