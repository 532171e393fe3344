#include "kits/host/Gdi.h"

#include "kits/fault/Utf.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#ifdef __SANITIZE_ADDRESS__
// fontconfig loses a few bytes while it reads its settings, D-Bus when SDL has opened a window, and Mesa's
// driver its textures when it is told to draw nothing. Weak: a test may have a list of its own.
extern "C" [[gnu::weak]] const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libdbus-1\nleak:_dri.so";
}
#endif

namespace Gdi
{

namespace
{
constexpr int kDefaultHeight = 12;
constexpr int kLargestHeight = 1000;

/// 26.6 fixed point to whole pixels.
int Round(FT_Pos value)
{
    return int((value + 32) >> 6);
}

FT_Library GetLibrary()
{
    static FT_Library library = [] {
        FT_Library made = nullptr;
        return FT_Init_FreeType(&made) == 0 ? made : nullptr;
    }();
    return library;
}

void SetHeight(FT_Face face, int height)
{
    FT_Size_RequestRec request{FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, height * 64, 0, 0};
    FT_Request_Size(face, &request);
}

class Face final : public Font
{
public:
    Face(FT_Face face, int height) : mFace(face)
    {
        SetHeight(mFace, height);
        mMetrics.height = height;
        const FT_Size_Metrics& size = mFace->size->metrics;
        mMetrics.externalLeading = std::max(0, Round(size.height) - Round(size.ascender - size.descender));
        mBaseline = Round(size.ascender);
    }
    ~Face() override
    {
        FT_Done_Face(mFace);
        for (const FT_Face other : mOthers)
        {
            FT_Done_Face(other);
        }
    }

    Face(const Face&) = delete;
    Face& operator=(const Face&) = delete;

    const TextMetrics& GetMetrics() const { return mMetrics; }
    int GetBaseline() const { return mBaseline; }

    int GetWidth(char16_t character) const
    {
        if (character == '\t')
        {
            character = ' ';
        }
        if (character < ' ' || (character >= 0x7F && character < 0xA0))
        {
            return 0;
        }
        const FT_GlyphSlot glyph = Load(character, FT_LOAD_DEFAULT);
        return glyph ? Round(glyph->advance.x) : 0;
    }

    /// The image of a character, or null. Good until the next call.
    FT_GlyphSlot Draw(char16_t character) const { return Load(character, FT_LOAD_RENDER); }

private:
    FT_GlyphSlot Load(char16_t character, FT_Int32 flags) const
    {
        const FT_Face face = FindFace(character);
        const FT_UInt index = FT_Get_Char_Index(face, character);
        return FT_Load_Glyph(face, index, flags | FT_LOAD_NO_BITMAP) == 0 ? face->glyph : nullptr;
    }

    /// This face, or an installed one that has what it lacks.
    FT_Face FindFace(char16_t character) const
    {
        if (FT_Get_Char_Index(mFace, character) || mNowhere.count(character))
        {
            return mFace;
        }
        for (const FT_Face other : mOthers)
        {
            if (FT_Get_Char_Index(other, character))
            {
                return other;
            }
        }

        std::string file;
        int index = 0;
        FT_Face other = nullptr;
        if (!FindFaceFile(character, mFace->style_flags & FT_STYLE_FLAG_BOLD, file, index) ||
            FT_New_Face(GetLibrary(), file.c_str(), index, &other) != 0)
        {
            mNowhere.insert(character);
            return mFace;
        }
        SetHeight(other, mMetrics.height);
        return mOthers.emplace_back(other);
    }

    FT_Face mFace;
    mutable std::vector<FT_Face> mOthers; // that stand in
    mutable std::set<char16_t> mNowhere;  // characters that no face has
    TextMetrics mMetrics{};
    int mBaseline = 0; // pixels below the cell's top
};

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

/// The installed face that comes nearest to the pattern. False without any face.
bool Match(const Pattern& wanted, bool bold, std::string& file, int& index, Pattern& found)
{
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    found.reset(FcFontMatch(nullptr, wanted.get(), &result));
    FcChar8* path = nullptr;
    if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &path) != FcResultMatch)
    {
        return false;
    }
    file = reinterpret_cast<const char*>(path);
    index = 0;
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &index);
    return true;
}
}

struct Context::Data
{
    int width, height;
    std::vector<uint8_t> pixels;
    const Face* font = nullptr;
};

bool FindFaceFile(char32_t character, bool bold, std::string& file, int& index)
{
    const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> characters(FcCharSetCreate(),
                                                                             &FcCharSetDestroy);
    FcCharSetAddChar(characters.get(), character);
    const Pattern wanted(FcPatternCreate(), &FcPatternDestroy);
    FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
    FcPatternAddBool(wanted.get(), FC_COLOR, FcFalse);
    Pattern found(nullptr, &FcPatternDestroy);
    FcCharSet* has = nullptr;
    return Match(wanted, bold, file, index, found) &&
           FcPatternGetCharSet(found.get(), FC_CHARSET, 0, &has) == FcResultMatch &&
           FcCharSetHasChar(has, character);
}

std::unique_ptr<Font> Font::Create(int cellHeight, bool bold, const char* faceName)
{
    const Pattern wanted(FcPatternCreate(), &FcPatternDestroy);
    if (faceName && *faceName)
    {
        FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(faceName));
    }
    Pattern found(nullptr, &FcPatternDestroy);
    std::string file;
    int index = 0;
    FT_Face face = nullptr;
    if (!Match(wanted, bold, file, index, found) ||
        FT_New_Face(GetLibrary(), file.c_str(), index, &face) != 0)
    {
        return nullptr;
    }
    return std::make_unique<Face>(face,
                                  cellHeight > 0 ? std::min(cellHeight, kLargestHeight) : kDefaultHeight);
}

Context::Context(int width, int height) : mData(new Data{std::max(width, 0), std::max(height, 0), {}})
{
    mData->pixels.resize(size_t(mData->width) * size_t(mData->height));
}

Context::~Context() = default;

int Context::GetWidth() const
{
    return mData->width;
}

int Context::GetHeight() const
{
    return mData->height;
}

void Context::Select(const Font* font)
{
    mData->font = static_cast<const Face*>(font);
}

bool Context::GetTextMetrics(TextMetrics& metrics)
{
    if (!mData->font)
    {
        return false;
    }
    metrics = mData->font->GetMetrics();
    return true;
}

bool Context::GetCharWidth(char16_t character, int& width)
{
    if (!mData->font)
    {
        return false;
    }
    width = mData->font->GetWidth(character);
    return true;
}

bool Context::TextOut(int x, int y, std::u16string_view text)
{
    Data& data = *mData;
    if (!data.font)
    {
        return false;
    }

    int end = x;
    for (const char16_t character : text)
    {
        end += data.font->GetWidth(character);
    }
    const int left = std::clamp(x, 0, data.width), right = std::clamp(end, 0, data.width);
    const int top = std::max(y, 0), bottom = std::min(y + data.font->GetMetrics().height, data.height);
    for (int row = top; row < bottom; ++row)
    {
        std::fill(&data.pixels[row * data.width + left], &data.pixels[row * data.width] + right, 0);
    }

    for (const char16_t character : text)
    {
        const int width = data.font->GetWidth(character);
        const FT_GlyphSlot glyph = width ? data.font->Draw(character) : nullptr;
        for (int row = 0; glyph && row < int(glyph->bitmap.rows); ++row)
        {
            const int toY = y + data.font->GetBaseline() - glyph->bitmap_top + row;
            for (int column = 0; column < int(glyph->bitmap.width); ++column)
            {
                const int toX = x + glyph->bitmap_left + column;
                if (toX < 0 || toX >= data.width || toY < 0 || toY >= data.height)
                {
                    continue;
                }
                uint8_t& pixel = data.pixels[toY * data.width + toX];
                pixel = std::max(pixel, glyph->bitmap.buffer[row * glyph->bitmap.pitch + column]);
            }
        }
        x += width;
    }
    return true;
}

uint32_t Context::GetPixel(int x, int y) const
{
    if (x < 0 || x >= mData->width || y < 0 || y >= mData->height)
    {
        return 0;
    }
    return mData->pixels[y * mData->width + x] * 0x010101u;
}

}
