#pragma once
#include "kits/panel/RenderProxy.h"

/// Draws nothing and counts what is asked of it. For tests and for runs without a device.
/// A letter is 0.01 wide and 0.02 high.
class NullRenderProxy : public RenderProxy
{
public:
    int frames = 0, triangles = 0, texts = 0, flushedTextures = 0;

    void Initialize(const char*) override {}
    void Shutdown() override {}
    void PrecacheTextures(uint32_t) override {}
    void FlushTextures() override { ++flushedTextures; }
    void SetResizeCallback(const UIResizeCallback&) override {}
    void BeginText() override {}
    void EndText() override {}
    void BeginFrame() override { ++frames; }
    void Flush() override {}
    void EndFrame() override {}
    void PushProjection(float) override {}
    void PopProjection() override {}
    void DrawLine(RPTexture*, const UIPoint&, const UIPoint&) override {}
    void DrawTriangle(RPTexture*, const UIPoint&, const UIPoint&, const UIPoint&, uint32_t) override
    {
        ++triangles;
    }
    void DrawThickLine(const UIVertex*, int, float, const Inv::ResourceRef&) override {}
    void DrawLineStrip(const UIVertex*, int) override {}
    void DrawTriangles(const UIVertex*, int count, const Inv::ResourceRef&) override
    {
        triangles += count / 3;
    }
    void DrawText(const UITextStyle&, const Rect2f&, const Rect2f&, const std::u16string&,
                  const std::vector<UIColourRange>*, bool, uint32_t, int, int) override
    {
        ++texts;
    }
    void SetHint(int, int) override {}
    Inv::ResourceRef GetTexture(const char*) override { return {}; }
    Inv::ResourceRef GetTextureIfNamed(const char*) override { return {}; }
    Inv::ResourceRef GetTypeface(const char*) override { return {}; }
    Inv::ResourceRef GetEmptyTexture(int) override { return {}; }
    void ReloadTexture(Inv::ResourceRef) override {}
    void PushClipRect(const Rect2f&) override {}
    void PopClipRect() override {}
    void PushBlendMode(int) override {}
    void PopBlendMode() override {}
    Point MeasureText(const UITextStyle&, const std::u16string&, float maxWidth, float s) override;
    Point MeasureTextLine(const UITextStyle&, const std::u16string&, float s) override;
    bool HitTestTextRange(const std::u16string&, int first, int count, const Rect2f& layout,
                          const Rect2f& position, Point, const UITextStyle&, float pointScale) override;
    float GetCaretScroll(const UITextStyle&, const Rect2f& position, const Rect2f& layout,
                         const std::u16string&, int caret, float s) override;
    int HitTestText(const UITextStyle&, const Rect2f& position, const Rect2f& layout, const std::u16string&,
                    Point, float s) override;
    void GetPixelExactUV(RPTexture*, const Rect2f&, const Rect2f&, Rect2f&) override {}
    void SetDesaturation(float value) override { mDesaturation = value; }
    float GetDesaturation() override { return mDesaturation; }
    RPMovie* CreateMovie(const char*) override;
    void DestroyMovie(RPMovie* movie) override { delete movie; }
    void DumpTexturePages() override {}
    void DumpInventory(const char*) override {}

private:
    float mDesaturation = 0;
};
