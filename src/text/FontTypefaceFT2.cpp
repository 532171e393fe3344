#include "text/FontTypefaceFT2.h"

#include <climits>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Gdi.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "text/FontTypefaceTexture.h"

/// The library and the font files that its faces read from.
class FontTypefaceFactoryFT2::Files
{
public:
    using Bytes = std::vector<uint8_t>;

    Files()
    {
        if (const FT_Error error = FT_Init_FreeType(&mLibrary))
        {
            dbTimeStampedTracefAux("FT2 -- Initialization failed. Error %d.", error);
            mLibrary = nullptr;
        }
    }

    ~Files()
    {
        if (const FT_Error error = mLibrary ? FT_Done_FreeType(mLibrary) : 0)
        {
            dbTimeStampedTracefAux("FT2 -- FT2 could not shutdown. Error %d.", error);
        }
    }

    Files(const Files&) = delete;
    Files& operator=(const Files&) = delete;

    FT_Library GetLibrary() const { return mLibrary; }

    /// Reads a file once, however many typefaces use it. Null when it cannot be read.
    const Bytes* Load(const std::string& path)
    {
        std::string key = path;
        fs::Canonicalize(key);
        const auto found = mFiles.find(key);
        if (found != mFiles.end())
        {
            return &found->second;
        }
        constexpr uint64_t LargestFile = 256u << 20;
        const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
        if (!stream || stream->GetLength() > LargestFile)
        {
            return nullptr;
        }
        Bytes bytes(size_t(stream->GetLength()));
        if (stream->Read(bytes.data(), bytes.size()) != bytes.size())
        {
            return nullptr;
        }
        return &mFiles.emplace(key, std::move(bytes)).first->second;
    }

private:
    FT_Library mLibrary = nullptr;
    std::map<std::string, Bytes> mFiles;
};

namespace
{
using Face = std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)>;

/// Null, and the error is told, when the face cannot be opened.
Face OpenFace(FT_Library library, FT_Open_Args source, int index, FT_Error& error)
{
    FT_Face opened = nullptr;
    error = FT_Open_Face(library, &source, index, &opened);
    return Face(error ? nullptr : opened, &FT_Done_Face);
}

FT_Error SetPixelSize(FT_Face face, int pixels)
{
    constexpr int DotsPerInch = 72; // one point is one pixel
    return FT_Set_Char_Size(face, 0, pixels * 64, DotsPerInch, DotsPerInch);
}

class FontTypefaceFT2 final : public FontTypefaceTexture
{
public:
    /// The keeper outlives the faces, which read from its memory.
    FontTypefaceFT2(const char* name, const char* path, std::shared_ptr<void> keeper, FT_Library library,
                    Face face, int pixels)
        : FontTypefaceTexture(name, path, {.side = 128, .inset = 1}), mKeeper(std::move(keeper)),
          mLibrary(library), mPixels(pixels), mHeight(int(face->size->metrics.height >> 6))
    {
        mFaces.push_back(std::move(face));
        GetLetter(u' '); // so it has a page from the start
    }

    ~FontTypefaceFT2() override
    {
        for (Face& face : mFaces)
        {
            if (const FT_Error error = FT_Done_Face(face.release()))
            {
                dbTimeStampedTracefAux("FT2 -- Could not delete font %s. Erorr %d.", GetName(), error);
            }
        }
    }

    int GetAdvance(const Letter* left, const Letter* right) override;
    int GetHeight() const override { return mHeight; }

private:
    struct FT2Letter : Letter
    {
        FT_Face face = nullptr; // null: nothing to draw
        FT_UInt glyph = 0;
        int leftDelta = 0, rightDelta = 0; // what hinting moved the edges by, in 1/64 pixel
        mutable std::vector<std::pair<char16_t, int>> kerning; // pixels by right letter, sorted
    };

    std::unique_ptr<Letter> CreateLetter(char16_t character, Bitmap& bitmap) override;
    std::optional<GlyphPage> AddTexturePage(int side) override { return mPagePool->GetPage(side); }
    FT_Face FindFace(char16_t character);
    Bitmap GetCoverage(const FT_Bitmap& bitmap);
    static int ComputeKerning(const FT2Letter& left, const FT2Letter& right);

    std::shared_ptr<FT2PagePool> mPagePool = FT2PagePool::Acquire();
    std::shared_ptr<void> mKeeper;
    FT_Library mLibrary;
    int mPixels; // of the em square; also from the top of a line to its baseline
    int mHeight;
    std::vector<Face> mFaces; // its own, then those that had to stand in
    std::vector<uint8_t> mCoverage;
};

/// The face that has the character; its own face when none has.
FT_Face FontTypefaceFT2::FindFace(char16_t character)
{
    for (const Face& face : mFaces)
    {
        if (FT_Get_Char_Index(face.get(), character) != 0)
        {
            return face.get();
        }
    }
    FT_Face own = mFaces.front().get();
    std::string file;
    int index = 0;
    if (Gdi::FindFaceFile(character, own->style_flags & FT_STYLE_FLAG_BOLD, file, index))
    {
        FT_Open_Args source{};
        source.flags = FT_OPEN_PATHNAME;
        source.pathname = file.data();
        FT_Error error = 0;
        Face face = OpenFace(mLibrary, source, index, error);
        if (face && SetPixelSize(face.get(), mPixels) == 0 && FT_Get_Char_Index(face.get(), character) != 0)
        {
            return mFaces.emplace_back(std::move(face)).get();
        }
    }
    return own;
}

FontTypefaceTexture::Bitmap FontTypefaceFT2::GetCoverage(const FT_Bitmap& bitmap)
{
    if (bitmap.pixel_mode == FT_PIXEL_MODE_GRAY)
    {
        return {bitmap.buffer, bitmap.pitch};
    }
    mCoverage.assign(size_t(bitmap.width) * bitmap.rows, 0);
    if (bitmap.pixel_mode == FT_PIXEL_MODE_MONO)
    {
        for (size_t i = 0; i < mCoverage.size(); ++i)
        {
            const size_t x = i % bitmap.width;
            const uint8_t* row = bitmap.buffer + ptrdiff_t(i / bitmap.width) * bitmap.pitch;
            mCoverage[i] = row[x / 8] & 0x80 >> x % 8 ? 0xFF : 0;
        }
    }
    return {mCoverage.data(), int(bitmap.width)};
}

std::unique_ptr<FontTypeface::Letter> FontTypefaceFT2::CreateLetter(char16_t character, Bitmap& bitmap)
{
    auto letter = std::make_unique<FT2Letter>();
    letter->metrics.lineHeight = mHeight;
    // a character beyond 16 bits comes in two halves: the first one shows that something is missing
    const bool isSecondHalf = character >= 0xDC00 && character < 0xE000;
    if (IsControl(character) || isSecondHalf)
    {
        return letter;
    }

    const FT_Face face = FindFace(character);
    const FT_UInt glyph = FT_Get_Char_Index(face, character);
    if (FT_Load_Glyph(face, glyph, FT_LOAD_TARGET_LIGHT) != 0)
    {
        dbTimeStampedTracefAux("FT2 -- Could not load glyph %d for character 0x%04x.", glyph, character);
        return nullptr;
    }
    const FT_GlyphSlot slot = face->glyph;
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_LIGHT) != 0)
    {
        return nullptr;
    }
    letter->face = face;
    letter->glyph = glyph;
    letter->leftDelta = int(slot->lsb_delta);
    letter->rightDelta = int(slot->rsb_delta);
    letter->metrics = {.advance = int(slot->advance.x >> 6),
                       .lineHeight = mHeight,
                       .left = slot->bitmap_left,
                       .top = mPixels - slot->bitmap_top,
                       .width = int(slot->bitmap.width),
                       .height = int(slot->bitmap.rows)};
    bitmap = GetCoverage(slot->bitmap);
    return letter;
}

int FontTypefaceFT2::ComputeKerning(const FT2Letter& left, const FT2Letter& right)
{
    // columns of a typeface with equal widths must stay in line
    if (!left.face || left.face != right.face || FT_IS_FIXED_WIDTH(left.face))
    {
        return 0;
    }
    FT_Vector kerning{0, 0};
    FT_Get_Kerning(left.face, left.glyph, right.glyph, FT_KERNING_DEFAULT, &kerning);
    const int gap = left.rightDelta - right.leftDelta;
    const int closer = gap >= 32 ? -64 : gap < -32 ? 64 : 0;
    return (int(kerning.x) + closer) / 64;
}

int FontTypefaceFT2::GetAdvance(const Letter* left, const Letter* right)
{
    if (!left)
    {
        return 0;
    }
    if (!right)
    {
        return left->metrics.advance;
    }
    const auto& from = static_cast<const FT2Letter&>(*left);
    auto known =
        std::lower_bound(from.kerning.begin(), from.kerning.end(), std::pair(right->character, INT_MIN));
    if (known == from.kerning.end() || known->first != right->character)
    {
        const int kerning = ComputeKerning(from, static_cast<const FT2Letter&>(*right));
        known = from.kerning.insert(known, {right->character, kerning});
    }
    return std::max(from.metrics.advance + known->second, 0);
}
}

FontTypefaceFactoryFT2::FontTypefaceFactoryFT2() : mFiles(std::make_shared<Files>()) {}

FontTypefaceFactoryFT2::~FontTypefaceFactoryFT2() = default;

std::unique_ptr<FontTypeface> FontTypefaceFactoryFT2::CreateTypeface(const char* name, const char* path,
                                                                     const LuaConfig& description)
{
    const FT_Library library = mFiles->GetLibrary();
    if (!library)
    {
        dbTimeStampedTracefAux("FT2 -- Cannot create font, FT2 initialization was not successful, %s:%s",
                               name, path);
        return nullptr;
    }
    std::string file;
    if (!description.GetString("file", file))
    {
        dbTimeStampedTracefAux("FT2 -- Failed to read font attributes, %s:%s", name, path);
        return nullptr;
    }
    float size = 0;
    if (!ReadFontSize(description, size))
    {
        dbTimeStampedTracefAux("FT2 -- Failed to read font size, %s:%s", name, path);
        return nullptr;
    }
    std::string filePath = path;
    const Files::Bytes* bytes =
        fs::SetFileName(filePath, ToLowerAscii(file)) ? mFiles->Load(filePath) : nullptr;
    if (!bytes)
    {
        dbTimeStampedTracefAux("FT2 -- Failed to open font file, %s:%s (%s)", name, path, filePath);
        return nullptr;
    }

    // sizes are given for 96 dots an inch, pixels of the em square for 72
    const int pixels = std::max(int(size * 72 / 96), 1);
    FT_Open_Args source{};
    source.flags = FT_OPEN_MEMORY;
    source.memory_base = bytes->data();
    source.memory_size = FT_Long(bytes->size());
    FT_Error error = 0;
    Face face = OpenFace(library, source, 0, error);
    if (!face)
    {
        dbTimeStampedTracefAux("FT2 -- Failed to create typeface, %s:%s (error %d)", name, path, error);
        return nullptr;
    }
    if (error = SetPixelSize(face.get(), pixels); error != 0)
    {
        dbTimeStampedTracefAux("FT2 -- Failed to set size for font file, %s:%s (error %d)", name, path,
                               error);
        return nullptr;
    }
    auto typeface = std::make_unique<FontTypefaceFT2>(name, path, mFiles, library, std::move(face), pixels);
    ReadSpecialChars(description, *typeface);
    return typeface;
}
