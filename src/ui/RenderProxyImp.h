#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kits/draw/Shader.h"
#include "kits/panel/RenderProxy.h"
#include "renderanim/texture/TexturePack.h"

struct TextLayoutStyle;

/// How the widget library draws: on the render device, as few calls as can be.
///
/// What is drawn inside a frame waits until something comes that cannot be drawn together with it: another
/// page of textures, text after shapes, another blend mode. Call Flush before drawing past the proxy. Without
/// a device nothing is drawn and everything else works.
class RenderProxyImp : public RenderProxy
{
public:
    class TextureImp;
    class TypefaceImp;
    class MovieImp;

    RenderProxyImp();
    ~RenderProxyImp() override;

    /// All interface textures lie on the pages of one pack. It is made at the first question for it after a
    /// description was given, null before that. A description that comes later than the pack is not used.
    static void SetTexturePackDesc(const ra::TexturePack::Desc&);
    static ra::TexturePack* GetTexturePack();
    static void ReleaseTexturePack();

    void Initialize(const char* name) override;
    void Shutdown() override;
    void PrecacheTextures(uint32_t level) override;
    void FlushTextures() override;
    void SetResizeCallback(const UIResizeCallback&) override;

    void BeginText() override;
    void EndText() override;
    void BeginFrame() override;
    void Flush() override;
    void EndFrame() override;
    void PushProjection(float s) override;
    void PopProjection() override;

    void DrawLine(RPTexture*, const UIPoint&, const UIPoint&) override;
    void DrawTriangle(RPTexture*, const UIPoint&, const UIPoint&, const UIPoint&, uint32_t overlay) override;
    void DrawThickLine(const UIVertex*, int count, float width, const Inv::ResourceRef& texture) override;
    void DrawLineStrip(const UIVertex*, int count) override;
    void DrawTriangles(const UIVertex*, int count, const Inv::ResourceRef& texture) override;
    void DrawText(const UITextStyle&, const Rect2f& position, const Rect2f& layout, const std::u16string&,
                  const std::vector<UIColourRange>*, bool caret, uint32_t caretIndex, int, int) override;
    void SetHint(int, int) override {}

    Inv::ResourceRef GetTexture(const char* name) override;
    Inv::ResourceRef GetTextureIfNamed(const char* name) override;
    Inv::ResourceRef GetTypeface(const char* name) override;
    Inv::ResourceRef GetEmptyTexture(int) override { return {}; }
    void ReloadTexture(Inv::ResourceRef) override;

    void PushClipRect(const Rect2f&) override;
    void PopClipRect() override;
    void PushBlendMode(int mode) override;
    void PopBlendMode() override;

    Point MeasureText(const UITextStyle&, const std::u16string&, float maxWidth, float s) override;
    Point MeasureTextLine(const UITextStyle&, const std::u16string&, float s) override;
    bool HitTestTextRange(const std::u16string&, int first, int count, const Rect2f& layout,
                          const Rect2f& position, Point, const UITextStyle&, float pointScale) override;
    float GetCaretScroll(const UITextStyle&, const Rect2f& position, const Rect2f& layout,
                         const std::u16string&, int caret, float s) override;
    int HitTestText(const UITextStyle&, const Rect2f& position, const Rect2f& layout, const std::u16string&,
                    Point, float s) override;

    void GetPixelExactUV(RPTexture*, const Rect2f& pixel, const Rect2f&, Rect2f& out) override;
    void SetDesaturation(float) override;
    float GetDesaturation() override { return mDesaturation; }
    RPMovie* CreateMovie(const char* name) override;
    void DestroyMovie(RPMovie*) override;
    void DumpTexturePages() override;
    void DumpInventory(const char* logName) override;

private:
    class ResizeCallback;

    /// What vertices must have in common to be drawn together.
    struct Batch
    {
        sp::SimpleShader* shader = nullptr;
        uint64_t texture = 0; // a handle; 0 for plain colours
        int primitive = 0;
    };

    /// A texture's place on its page.
    struct Source
    {
        uint64_t texture = 0;
        float u = 0, v = 0, width = 1, height = 1;
    };

    struct BlendRun
    {
        int count, mode;
    };

    static Source FindSource(RPTexture*);
    void SetBatchState(const Batch&);
    void Append(const Source&, const UIPoint&, float x, float y);
    void FlushOutsideFrame();
    void DrawVertices();
    void ApplyBlendMode();
    void OpenText();
    void CloseText();

    sp::SimpleShader mInterfaceShader, mPlainShader;
    std::unique_ptr<ResizeCallback> mResizeCallback;
    std::string mName;

    bool mInFrame = false, mTextIsOpen = false;
    Batch mBatch; // of the vertices that wait
    std::vector<UIVertex> mVertices;
    std::vector<BlendRun> mBlendModes;
    int mAppliedBlendMode;
    std::vector<Rect2f> mOuterClips; // what PopClipRect brings back
    float mScale = 1;                // of the projection
    float mDesaturation = 0;
};
