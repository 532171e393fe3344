/*
 * Checks how drawing calls are passed on to the one registered proxy, and the corner order of a
 * cube. ListingProxy stands in for a real renderer and notes the name of each interesting call, so
 * a test can compare the whole sequence. Calls made while no proxy is registered are dropped. A
 * proxy belongs to the test and may be destroyed as soon as Unregister returns, which the threaded
 * test puts under load.
 */
#include "kits/core/DebugRender.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

using namespace DebugRender;

namespace
{
/// Writes down the calls that reach it.
class ListingProxy : public DebugRenderProxy
{
public:
    // Nothing here locks the list, so the test with three drawing threads depends on DebugRender
    // letting in one call at a time.
    std::vector<std::string> calls;

    void Add(std::string call) { calls.push_back(std::move(call)); }

    void Display() override { Add("Display"); }
    void AutoClear() override { Add("AutoClear"); }
    void AutoClearGlobal() override { Add("AutoClearGlobal"); }
    void GetDisplayNames(std::vector<std::string>& names) override { names = {"paths"}; }
    void SetDisplay(N display, bool) override { Add(std::string("SetDisplay ") + display); }
    bool GetDisplay(N) override { return true; }
    void SetAutoClear(N, bool) override {}
    bool GetAutoClear(N) override { return true; }
    void SetAlwaysInFront(N, bool) override {}
    bool GetAlwaysInFront(N) override { return false; }
    void Clear(N display) override { Add(std::string("Clear ") + display); }
    float GetTextHeight() override { return 0; }
    float GetTextWidth(const char*) override { return 0; }
    void DrawPlane(const Plane&, N) override { Add("Plane"); }
    void DrawMesh(const Mesh&, N) override { Add("Mesh"); }
    void DrawText3D(const Text3D&, N) override { Add("Text3D"); }
    void DrawText2D(const Text2D&, N) override { Add("Text2D"); }
    void DrawSphere(const Sphere&, N) override { Add("Sphere"); }
    void DrawCircle(const Circle&, N) override { Add("Circle"); }
    void DrawHorizontalCircle(const HorizontalCircle&, N) override { Add("HorizontalCircle"); }
    void DrawBox(const Cube&, N) override { Add("Box"); }
    void DrawTriangle(const Tri&, N) override { Add("Triangle"); }
    void DrawLine(const Line&, N display) override { Add(std::string("Line ") + display); }
    void DrawPoint(const Point&, N) override { Add("Point"); }
    void DrawCircle2D(const Circle2D&, N) override { Add("Circle2D"); }
    void DrawRect2D(const Rect2D&, N) override { Add("Rect2D"); }
    void DrawTriangle2D(const Tri2D&, N) override { Add("Triangle2D"); }
    void DrawLine2D(const Line2D&, N) override { Add("Line2D"); }
    void DrawPoint2D(const Point2D&, N) override { Add("Point2D"); }
    void SetGlobal(N display, bool) override { Add(std::string("SetGlobal ") + display); }
    bool GetGlobal(N) override { return false; }
};
}

TEST(DebugRender, OnlyTheRegisteredProxyHears)
{
    DebugRender::Draw(Line{}, "paths"); // nobody there
    DebugRender::Display();
    // With no proxy a query gives an empty answer, whereas ListingProxy would name one display.
    EXPECT_TRUE(GetDisplayNames().empty());

    ListingProxy first, second;
    Register(&first);
    // The second registration replaces the first without an Unregister in between.
    Register(&second);
    // The first is no longer the current proxy, so this must not remove the second, which still
    // receives everything below.
    Unregister(&first);
    DebugRender::Draw(Line{}, "paths");
    DebugRender::Display();
    // A frame clears the global displays first and the others after them, as the expected list
    // shows.
    OnFrame();
    Unregister(&second);
    EXPECT_FALSE(HasProxy());
    DebugRender::Draw(Line{}, "paths");

    // Registering itself makes one call, SetGlobal for the global frame display, and the replaced
    // proxy gets nothing more.
    EXPECT_EQ(first.calls, std::vector<std::string>{"SetGlobal GlobalFrame"});
    EXPECT_EQ(second.calls, (std::vector<std::string>{"SetGlobal GlobalFrame", "Line paths", "Display",
                                                      "AutoClearGlobal", "AutoClear"}));
}

TEST(DebugRender, NoCallReachesAProxyThatHasLeft)
{
    std::atomic<bool> stop = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
    {
        threads.emplace_back([&] {
            while (!stop)
            {
                // The workers neither know nor check whether a proxy is present, so their calls
                // fall before, during and after each registration.
                DebugRender::Draw(Sphere{}, "worker");
            }
        });
    }
    for (int i = 0; i < 200; ++i)
    {
        // Each proxy lives for one pass and is destroyed right after Unregister. That call
        // therefore has to wait for a drawing call already inside the proxy; otherwise a worker
        // would use a dead object. No expectation states this: a breach shows as a crash or in a
        // memory or thread checker.
        auto proxy = std::make_unique<ListingProxy>();
        Register(proxy.get());
        // Gives the workers a chance to draw while the proxy is registered.
        std::this_thread::yield();
        Unregister(proxy.get());
    }
    // Must come before the joins, since the workers loop until they see it.
    stop = true;
    for (std::thread& thread : threads)
    {
        thread.join();
    }
}

TEST(DebugRender, ACubeGoesRoundItsFaces)
{
    const MathPrim::OBBf box{{1, 2, 3}, {1, 1, 2}, Math::Identity3};
    Math::Matrix43f moved = Math::Identity43;
    moved.row[3] = {10, 0, 0};
    const Cube cube = MakeCube(box, moved, 0xFF0000FF);
    const auto squaredLength = [&](int a, int b) {
        const V3& p = cube.corners[a];
        const V3& q = cube.corners[b];
        return (p.x - q.x) * (p.x - q.x) + (p.y - q.y) * (p.y - q.y) + (p.z - q.z) * (p.z - q.z);
    };
    // Corners 0 to 3 go round one face and 4 to 7 round the opposite one, with i + 4 facing i. The
    // half sizes 1, 1 and 2 give edges of 2, 2 and 4, hence the squares 4, 4 and 16; a diagonal in
    // place of an edge would give 8.
    for (int i = 0; i < 4; ++i)
    {
        EXPECT_EQ(squaredLength(i, (i + 1) % 4), 4);
        EXPECT_EQ(squaredLength(i + 4, (i + 1) % 4 + 4), 4);
        EXPECT_EQ(squaredLength(i, i + 4), 16);
    }
    // The centre 1, the move 10 and the half size 1 add up to 12; in z it is 3 + 2 = 5.
    EXPECT_EQ(cube.corners[6].x, 12);
    EXPECT_EQ(cube.corners[6].z, 5);
}
