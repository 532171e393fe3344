#pragma once

#include <map>
#include <string>
#include <vector>

#include "kits/core/DebugRender.h"

/// Keeps what is drawn through DebugRender, display by display, and draws it on the render device.
///
/// A display comes to be when something is recorded or set under its name, of which 32 letters count.
/// Letter case matters when recording, but not when a display is asked about or cleared.
class DebugRenderProxyImp : public DebugRenderProxy
{
public:
    DebugRenderProxyImp();
    ~DebugRenderProxyImp() override;

    void Display() override;
    void AutoClear() override;
    void AutoClearGlobal() override;
    void GetDisplayNames(std::vector<std::string>& names) override;
    void SetDisplay(N display, bool shown) override;
    bool GetDisplay(N display) override;
    void SetAutoClear(N display, bool autoClear) override;
    bool GetAutoClear(N display) override;
    void SetAlwaysInFront(N display, bool inFront) override;
    bool GetAlwaysInFront(N display) override;
    void Clear(N display) override;
    float GetTextHeight() override;
    float GetTextWidth(const char* text) override;

    void DrawPlane(const DebugRender::Plane&, N display) override;
    void DrawMesh(const DebugRender::Mesh&, N display) override;
    void DrawText3D(const DebugRender::Text3D&, N display) override;
    void DrawText2D(const DebugRender::Text2D&, N display) override;
    void DrawSphere(const DebugRender::Sphere&, N display) override;
    void DrawCircle(const DebugRender::Circle&, N display) override;
    void DrawHorizontalCircle(const DebugRender::HorizontalCircle&, N display) override;
    void DrawBox(const DebugRender::Cube&, N display) override;
    void DrawTriangle(const DebugRender::Tri&, N display) override;
    void DrawLine(const DebugRender::Line&, N display) override;
    void DrawPoint(const DebugRender::Point&, N display) override;
    void DrawCircle2D(const DebugRender::Circle2D&, N display) override;
    void DrawRect2D(const DebugRender::Rect2D&, N display) override;
    void DrawTriangle2D(const DebugRender::Tri2D&, N display) override;
    void DrawLine2D(const DebugRender::Line2D&, N display) override;
    void DrawPoint2D(const DebugRender::Point2D&, N display) override;

    void SetGlobal(N display, bool global) override;
    bool GetGlobal(N display) override;

private:
    struct DebugDisplay;

    DebugDisplay& Get(N display);
    const DebugDisplay* Find(N display) const;

    std::map<std::string, DebugDisplay> mDisplays;
};
