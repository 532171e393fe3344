#include "kits/core/DebugRender.h"

#include <mutex>

namespace DebugRender
{
namespace
{
// Recursive: a proxy may draw texts that are counted or measured while it is being called.
struct Front
{
    std::recursive_mutex mutex;
    DebugRenderProxy* proxy = nullptr;
};

Front& TheFront()
{
    static Front& front = *new Front;
    return front;
}

/// Calls the proxy, if there is one, and keeps it alive meanwhile.
template<class Function> void WithProxy(Function function)
{
    Front& front = TheFront();
    std::lock_guard lock(front.mutex);
    if (front.proxy)
    {
        function(*front.proxy);
    }
}

template<class Primitive> using Recorder = void (DebugRenderProxy::*)(const Primitive&, const char*);
}

const char* const GlobalFrame = "GlobalFrame";

Cube MakeCube(const MathPrim::OBBf& box, const Math::Matrix43f& transform, Colour colour)
{
    constexpr float Signs[8][3] = {{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                                   {-1, -1, 1},  {1, -1, 1},  {1, 1, 1},  {-1, 1, 1}};
    Cube cube{{}, colour, false};
    for (int i = 0; i < 8; ++i)
    {
        const float x = box.half.x * Signs[i][0];
        const float y = box.half.y * Signs[i][1];
        const float z = box.half.z * Signs[i][2];
        const V3* axes = box.axes.row;
        const V3 p{box.centre.x + axes[0].x * x + axes[1].x * y + axes[2].x * z,
                   box.centre.y + axes[0].y * x + axes[1].y * y + axes[2].y * z,
                   box.centre.z + axes[0].z * x + axes[1].z * y + axes[2].z * z};
        const V3* rows = transform.row;
        cube.corners[i] = {p.x * rows[0].x + p.y * rows[1].x + p.z * rows[2].x + rows[3].x,
                           p.x * rows[0].y + p.y * rows[1].y + p.z * rows[2].y + rows[3].y,
                           p.x * rows[0].z + p.y * rows[1].z + p.z * rows[2].z + rows[3].z};
    }
    return cube;
}

void Register(DebugRenderProxy* proxy)
{
    Front& front = TheFront();
    std::lock_guard lock(front.mutex);
    front.proxy = proxy;
    if (proxy)
    {
        proxy->SetGlobal(GlobalFrame, true);
    }
}

void Unregister(DebugRenderProxy* proxy)
{
    Front& front = TheFront();
    std::lock_guard lock(front.mutex);
    if (front.proxy == proxy)
    {
        front.proxy = nullptr;
    }
}

bool HasProxy()
{
    bool has = false;
    WithProxy([&](DebugRenderProxy&) { has = true; });
    return has;
}

// clang-format off
template<class P> constexpr Recorder<P> RecorderOf = nullptr;
template<> constexpr Recorder<Line> RecorderOf<Line> = &DebugRenderProxy::DrawLine;
template<> constexpr Recorder<Tri> RecorderOf<Tri> = &DebugRenderProxy::DrawTriangle;
template<> constexpr Recorder<Sphere> RecorderOf<Sphere> = &DebugRenderProxy::DrawSphere;
template<> constexpr Recorder<Text3D> RecorderOf<Text3D> = &DebugRenderProxy::DrawText3D;
template<> constexpr Recorder<Point> RecorderOf<Point> = &DebugRenderProxy::DrawPoint;
template<> constexpr Recorder<Cube> RecorderOf<Cube> = &DebugRenderProxy::DrawBox;
template<> constexpr Recorder<Circle> RecorderOf<Circle> = &DebugRenderProxy::DrawCircle;
template<> constexpr Recorder<HorizontalCircle> RecorderOf<HorizontalCircle> = &DebugRenderProxy::DrawHorizontalCircle;
template<> constexpr Recorder<Plane> RecorderOf<Plane> = &DebugRenderProxy::DrawPlane;
template<> constexpr Recorder<Mesh> RecorderOf<Mesh> = &DebugRenderProxy::DrawMesh;
template<> constexpr Recorder<Line2D> RecorderOf<Line2D> = &DebugRenderProxy::DrawLine2D;
template<> constexpr Recorder<Tri2D> RecorderOf<Tri2D> = &DebugRenderProxy::DrawTriangle2D;
template<> constexpr Recorder<Point2D> RecorderOf<Point2D> = &DebugRenderProxy::DrawPoint2D;
template<> constexpr Recorder<Text2D> RecorderOf<Text2D> = &DebugRenderProxy::DrawText2D;
template<> constexpr Recorder<Rect2D> RecorderOf<Rect2D> = &DebugRenderProxy::DrawRect2D;
template<> constexpr Recorder<Circle2D> RecorderOf<Circle2D> = &DebugRenderProxy::DrawCircle2D;
// clang-format on

template<class Primitive> void Draw(const Primitive& primitive, const char* display)
{
    WithProxy([&](DebugRenderProxy& proxy) { (proxy.*RecorderOf<Primitive>)(primitive, display); });
}

template void Draw(const Line&, const char*);
template void Draw(const Tri&, const char*);
template void Draw(const Sphere&, const char*);
template void Draw(const Text3D&, const char*);
template void Draw(const Point&, const char*);
template void Draw(const Cube&, const char*);
template void Draw(const Circle&, const char*);
template void Draw(const HorizontalCircle&, const char*);
template void Draw(const Plane&, const char*);
template void Draw(const Mesh&, const char*);
template void Draw(const Line2D&, const char*);
template void Draw(const Tri2D&, const char*);
template void Draw(const Point2D&, const char*);
template void Draw(const Text2D&, const char*);
template void Draw(const Rect2D&, const char*);
template void Draw(const Circle2D&, const char*);

void SetDisplay(const char* display, bool shown)
{
    WithProxy([&](DebugRenderProxy& proxy) { proxy.SetDisplay(display, shown); });
}

bool GetDisplay(const char* display)
{
    bool shown = false;
    WithProxy([&](DebugRenderProxy& proxy) { shown = proxy.GetDisplay(display); });
    return shown;
}

std::vector<std::string> GetDisplayNames()
{
    std::vector<std::string> names;
    WithProxy([&](DebugRenderProxy& proxy) { proxy.GetDisplayNames(names); });
    return names;
}

void SetAutoClear(const char* display, bool autoClear)
{
    WithProxy([&](DebugRenderProxy& proxy) { proxy.SetAutoClear(display, autoClear); });
}

void SetAlwaysInFront(const char* display, bool inFront)
{
    WithProxy([&](DebugRenderProxy& proxy) { proxy.SetAlwaysInFront(display, inFront); });
}

void Clear(const char* display)
{
    WithProxy([&](DebugRenderProxy& proxy) { proxy.Clear(display); });
}

void Display()
{
    WithProxy([](DebugRenderProxy& proxy) {
        proxy.Display();
        proxy.AutoClearGlobal();
    });
}

void OnFrame()
{
    WithProxy([](DebugRenderProxy& proxy) { proxy.AutoClear(); });
}
}
