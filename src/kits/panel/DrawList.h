#pragma once
#include "kits/panel/Widget.h"

namespace UI
{
/// What a screen looks like, ready to be handed to the proxy each frame until something changes.
struct DrawList
{
    struct Text
    {
        UITextStyle style;
        Rect2f position, layout;
        LocString text;
        std::vector<UIColourRange> ranges;
        int caret = -1; // -1: none
    };

    struct Step
    {
        enum Type : uint8_t
        {
            Triangles,
            Letters,
            Custom,
            Movie
        } type;
        uint32_t first, end;      // of points or texts
        Inv::ResourceRef texture; // of triangles
        Widget* widget;           // of custom drawing and movies
        Box clip;                 // of custom drawing
    };

    std::vector<UIPoint> points; // three a triangle
    std::vector<Text> texts;
    std::vector<Step> steps;

    void Clear();
    void Play(RenderProxy&, float scale) const;
};

void DrawScreen(const Screen&, DrawList& out);
void DrawTip(const LocString& text, Point pointer, DrawList& out);
}
