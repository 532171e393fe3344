#pragma once
#include "kits/host/Gdi.h"
#include "kits/panel/NullRenderProxy.h"

/// Draws screens into memory with the processor alone: plain colours and text, no textures.
class PictureProxy : public NullRenderProxy
{
public:
    PictureProxy(int width, int height);
    bool SavePng(const std::string& path) const;

    void BeginFrame() override;
    void PushProjection(float s) override { mScale = s; }
    void DrawTriangle(RPTexture*, const UIPoint&, const UIPoint&, const UIPoint&, uint32_t overlay) override;
    void DrawText(const UITextStyle&, const Rect2f& position, const Rect2f& layout, const std::u16string&,
                  const std::vector<UIColourRange>*, bool caret, uint32_t caretIndex, int, int) override;
    Inv::ResourceRef GetTypeface(const char* name) override;
    Point MeasureText(const UITextStyle&, const std::u16string&, float maxWidth, float s) override;
    Point MeasureTextLine(const UITextStyle&, const std::u16string&, float s) override;
    float GetCaretScroll(const UITextStyle&, const Rect2f&, const Rect2f&, const std::u16string&, int,
                         float) override
    {
        return 0;
    }

private:
    struct Typeface
    {
        std::unique_ptr<Gdi::Font> font;
        int lineHeight; // pixels
    };

    const Typeface& FontOf(const UITextStyle&);
    int WidthOf(const Typeface&, std::u16string_view);
    std::vector<std::u16string> Lines(const UITextStyle&, const std::u16string&, int maxWidth);
    void DrawLine(const Typeface&, const std::u16string&, int x, int y, uint32_t colour, const Rect2f& clip);
    void Blend(int x, int y, uint32_t colour, uint32_t coverage = 255);
    float PixelX(float x) const { return (mScale * x + (1 - mScale) / 2) * static_cast<float>(mWidth); }

    int mWidth, mHeight;
    float mScale = 1;
    std::vector<uint32_t> mPixels; // 0xAARRGGBB
    std::map<std::string, Typeface> mTypefaces;
    Gdi::Context mCanvas;
};
