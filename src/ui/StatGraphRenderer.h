#pragma once

#include "kits/core/StatGraph.h"
#include "kits/draw/Scene.h"
#include "text/TextLayoutStyle.h"

/// Shows the enabled channels as curves in the top right corner, with a legend below them.
class StatGraphRenderer : public StatGraph::Sink
{
public:
    StatGraphRenderer();
    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool visible) override;

private:
    void DrawCurve(const StatGraph::Channel&);
    void DrawLegend(const std::vector<const StatGraph::Channel*>&);

    sp::Scene mScene;
    TextLayoutStyle mStyle;
    std::vector<MathPrim::Vertex> mAxes, mCurve;
    PerfBlock mTimer{"StatGraphDisplay"};
};
