#pragma once

#include "ui/RenderProxyImp.h"

/// The widget library's hold on a movie. Without one it answers false or 0.
class RenderProxyImp::MovieImp : public RenderProxy::RPMovie
{
public:
    bool Play() override { return false; }
    bool Stop() override { return false; }
    bool Pause() override { return false; }
    bool Resume() override { return false; }
    void SeekFraction(float) override {}
    float GetTime() override { return 0; }
    void SetAlpha(float) override {}
    bool Update(float) override { return false; }
    bool IsFinished() override { return false; }
    bool IsValid() override { return false; }
    void Render() override {}
    void SetRect(const MathPrim::Rect2f&, float) override {}
};
