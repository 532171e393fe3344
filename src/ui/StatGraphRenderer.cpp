#include "ui/StatGraphRenderer.h"

#include "kits/draw/Device.h"
#include "kits/fault/Format.h"
#include "kits/phrase/Localizer.h"
#include "text/Font.h"

namespace
{
constexpr MathPrim::PackedColour White = 0xFFFFFFFF, Shade = 0xC0000000;
constexpr size_t LongestHistory = 50;
constexpr float Right = 0.99f, LegendLeft = 0.75f, LegendTop = 0.26f; // fractions of the viewport

std::vector<MathPrim::Vertex> MakeBox(float x0, float x1, float y0, float y1)
{
    const auto corner = [](float x, float y) { return MathPrim::Vertex{x, y, 0, Shade, 0, 0}; };
    return {corner(x0, y0), corner(x1, y0), corner(x0, y1), corner(x0, y1), corner(x1, y0), corner(x1, y1)};
}

void Draw(int primitive, const std::vector<MathPrim::Vertex>& vertices)
{
    sp::Device::Instance()->Draw(nullptr, primitive, vertices.data(), int(vertices.size()));
}
}

StatGraphRenderer::StatGraphRenderer()
{
    // the unit square of the graph goes to the top right corner
    mScene.SetProjectionMode(1);
    mScene.SetViewMatrix(
        Math::Matrix4f{{{0.4f, 0, 0, 0}, {0, 0.4f, 0, 0}, {0, 0, 1, 0}, {0.5f, 0.5f, 0, 1}}});
    const auto line = [this](float x0, float y0, float x1, float y1) {
        mAxes.push_back({x0, y0, 0, White, 0, 0});
        mAxes.push_back({x1, y1, 0, White, 0, 0});
    };
    line(0, 0, 0, 1);
    line(0, 0, 1, 0);
    for (int tick = 0; tick <= 5; ++tick)
    {
        const float y = float(tick) / 5;
        line(-0.025f, y, 0, y);
    }
    mStyle.fontName = "DebugFixedFont";
    mStyle.align = TextAlign::Right;
}

void StatGraphRenderer::Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool visible)
{
    if (!visible || !sp::Device::Instance())
    {
        return;
    }
    mTimer.Start();
    std::vector<const StatGraph::Channel*> shown;
    for (const StatGraph::Channel* channel = first; channel != end; ++channel)
    {
        if (channel->enabled)
        {
            shown.push_back(channel);
        }
    }
    mScene.Begin();
    Draw(sp::DrawTriangles, MakeBox(0, 1, 0, 1));
    Draw(sp::DrawLines, mAxes);
    for (const StatGraph::Channel* channel : shown)
    {
        DrawCurve(*channel);
    }
    mScene.End();
    DrawLegend(shown);
    mTimer.Stop();
}

void StatGraphRenderer::DrawCurve(const StatGraph::Channel& channel)
{
    const float scale = std::abs(channel.maximum) <= 1e-6f ? 1 : 1 / channel.maximum;
    const size_t count = channel.samples.size(), drawn = std::min(count, LongestHistory);
    mCurve.clear();
    for (size_t i = count - drawn; i < count; ++i)
    {
        const float value = channel.samples[(channel.oldest + i) % count];
        mCurve.push_back({float(mCurve.size()) / float(drawn), value * scale, 0, channel.colour, 0, 0});
    }
    Draw(sp::DrawLineStrip, mCurve);
}

void StatGraphRenderer::DrawLegend(const std::vector<const StatGraph::Channel*>& shown)
{
    Font::BeginRender();
    Draw(sp::DrawTriangles,
         MakeBox(LegendLeft, Right, LegendTop, LegendTop + Font::GetLineHeight(mStyle, float(shown.size()))));
    for (size_t i = 0; i < shown.size(); ++i)
    {
        const float top = LegendTop + Font::GetLineHeight(mStyle, float(i));
        if (top >= Right)
        {
            break; // no room left on the screen
        }
        const StatGraph::Channel& channel = *shown[i];
        const std::string label =
            Fault::Format("%s (%.f/%.f)", channel.name, std::floor(channel.value + 0.5f),
                          std::floor(channel.maximum + 0.5f));
        mStyle.positionBox = mStyle.layoutBox = {0, Right, top, Right};
        mStyle.textTop = mStyle.textBottom = channel.colour;
        Font::DrawLayout(Localizer::String2LocString(label), mStyle);
    }
    Font::EndRender();
}
