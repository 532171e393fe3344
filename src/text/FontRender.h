#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kits/draw/Shader.h"

class FontTypefaceTexture;

/// Positions of text drawing are fractions of the viewport, (0, 0) at its top left.
struct TextRect
{
    float x0, x1, y0, y1;
    MathPrim::PackedColour top, bottom;
};

struct GlyphQuad
{
    float x0, x1, y0, y1;
    float u0, u1, v0, v1;
    int page; // of the typeface
    MathPrim::PackedColour top, bottom;
};

/// Draws letters and plain rectangles. Between Begin and End, letters of one page that follow upon each other
/// become one draw call.
class FontRender
{
public:
    class RenderData;

    FontRender();

    /// Sets the device's matrices for text, until End. Brackets nest; the outermost End draws what is left.
    /// Call Flush before drawing anything else in between.
    void Begin();
    void End();
    void Flush();
    bool IsOpen() const { return mDepth > 0; }

    void DrawRects(std::span<const TextRect>);

    /// Page by page, in the order in which the pages first occur.
    void DrawGlyphs(const FontTypefaceTexture&, std::span<const GlyphQuad>);

    /// Render data are put together once and drawn often. They must not outlive the typefaces of their
    /// letters. Lower layers are drawn first; null render data do nothing.
    static std::shared_ptr<RenderData> CreateRenderData();
    static void ClearRenderData(const std::shared_ptr<RenderData>&);
    static void AddRects(const std::shared_ptr<RenderData>&, uint32_t layer, std::span<const TextRect>);
    static void AddGlyphs(const std::shared_ptr<RenderData>&, uint32_t layer, const FontTypefaceTexture&,
                          std::span<const GlyphQuad>);
    void DrawRenderData(const std::shared_ptr<RenderData>&);

    /// The device's, as fractions of its target.
    static MathPrim::Rect2f GetViewport();

private:
    /// What the shader reads: a colour channel of a texture. No texture for rectangles.
    struct Source
    {
        uint64_t texture = 0;
        int channel = 0;

        bool operator==(const Source&) const = default;
    };

    static Source GetSource(const FontTypefaceTexture&, int page);
    void Select(const Source&);
    void EndDraw();

    sp::SimpleShader mShader;
    int mDepth = 0; // of open brackets
    Source mSource; // of the vertices that wait
    std::vector<sp::Vertex> mVertices;
    std::vector<bool> mDrawnPages;
};
