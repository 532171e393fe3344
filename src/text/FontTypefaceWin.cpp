#include "text/FontTypefaceWin.h"

#include "kits/fault/Fault.h"
#include "kits/host/Gdi.h"
#include "kits/script/LuaConfig.h"
#include "text/FontTypefaceTexture.h"

namespace
{
class FontTypefaceWin final : public FontTypefaceTexture
{
public:
    FontTypefaceWin(const char* name, const char* path, std::unique_ptr<Gdi::Font> font, int height)
        : FontTypefaceTexture(name, path, {.side = 256, .inset = 0}), mFont(std::move(font)),
          mContext(WidestLetter * height, height)
    {
        mContext.Select(mFont.get());
        mContext.GetTextMetrics(mMetrics);
    }

    int GetAdvance(const Letter* left, const Letter*) override { return left ? left->metrics.advance : 0; }
    int GetHeight() const override { return mMetrics.height + mMetrics.externalLeading; }

private:
    static constexpr int WidestLetter = 4; // times its height

    std::unique_ptr<Letter> CreateLetter(char16_t character, Bitmap& bitmap) override
    {
        int width = 0;
        if (!mContext.GetCharWidth(character, width) || width > mContext.GetWidth())
        {
            return nullptr;
        }
        auto letter = std::make_unique<Letter>();
        letter->metrics = {
            .advance = width, .lineHeight = mMetrics.height, .width = width, .height = mMetrics.height};
        const char16_t text[] = {character, u' '};
        if (width > 0 && !mContext.TextOut(0, 0, {text, 2}))
        {
            return nullptr;
        }
        mCoverage.clear();
        for (int y = 0; y < mMetrics.height; ++y)
        {
            for (int x = 0; x < width; ++x)
            {
                mCoverage.push_back(uint8_t(mContext.GetPixel(x, y)));
            }
        }
        bitmap = {mCoverage.data(), width};
        return letter;
    }

    std::optional<GlyphPage> AddTexturePage(int side) override
    {
        constexpr int alpha = 3;
        return GlyphPage::Create(side, "Font texture page", alpha);
    }

    std::unique_ptr<Gdi::Font> mFont;
    Gdi::Context mContext;
    Gdi::TextMetrics mMetrics{};
    std::vector<uint8_t> mCoverage;
};
}

std::unique_ptr<FontTypeface> FontTypefaceFactoryWin::CreateTypeface(const char* name, const char* path,
                                                                     const LuaConfig& description)
{
    std::string face;
    description.GetString("name", face);
    float size = 0;
    if (!ReadFontSize(description, size))
    {
        dbTimeStampedTracefAux("Failed to read font size, %s:%s", name, path);
        return nullptr;
    }
    const int height = std::max(int(size), 1);
    std::unique_ptr<Gdi::Font> font =
        Gdi::Font::Create(height, description.GetBoolean("bold", false), face.c_str());
    if (!font)
    {
        return nullptr;
    }
    auto typeface = std::make_unique<FontTypefaceWin>(name, path, std::move(font), height);
    ReadSpecialChars(description, *typeface);
    return typeface;
}
