/*
 * Follows debug shapes from the static calls of DebugRender to the device. A shape goes into a
 * display with a name and stays there until it is cleared; DebugRender::Display sends what is
 * there through the registered proxy. Most tests record the draws and compare their numbers of
 * vertices, which needs StartRecording first. The two tests on the place of texts start with real
 * drawing and read colours instead. StatGraphRenderer is tested without DebugRender, with channels
 * handed to it directly.
 */
#include "UIFixture.h"

#include <numeric>
#include <thread>

#include "ui/DebugRenderProxyImp.h"
#include "ui/StatGraphRenderer.h"

class DebugDrawingTest : public UITest
{
protected:
    // The registration lasts beyond a single call, so the destructor has to undo it before the
    // proxy goes.
    DebugDrawingTest() { DebugRender::Register(&proxy); }
    ~DebugDrawingTest() override
    {
        DebugRender::Unregister(&proxy);
        StatGraph::ResetForTest();
    }

    // The device is there only after Start, so the recorder has to come second.
    void StartRecording()
    {
        Start();
        device->SetRecorder(&draws);
    }

    // Gives one number for each draw call, in their order. The shapes stay in their displays, so a
    // second call without a Clear would draw them again.
    std::vector<int> DrawAll()
    {
        draws.clear();
        DebugRender::Display();
        std::vector<int> vertices;
        for (const auto& draw : draws)
        {
            vertices.push_back(draw.vertices);
        }
        return vertices;
    }

    std::vector<sp::Device::DrawRecord> draws;
    DebugRenderProxyImp proxy;
};

TEST_F(DebugDrawingTest, EveryShapeIsMadeOfSoManyVertices)
{
    StartRecording();
    const std::vector<Math::Vector3f> corners(3);
    const std::vector<uint16_t> indices = {0, 1, 2, 0, 1, 9}; // the last corner isn't there
    // The expected number is the sum over a shape's draw calls, so a shape may be split without
    // failing here.
    const struct
    {
        const char* shape;
        std::function<void()> draw;
        int vertices;
    } cases[] = {
        {"point",
         [] {
             DebugRender::Draw(DebugRender::Point{{}, White}, "d");
         },
         1},
        {"line",
         [] {
             DebugRender::Draw(DebugRender::Line{{}, {}, White}, "d");
         },
         2},
        {"triangle",
         [] {
             DebugRender::Draw(DebugRender::Tri{{}, {}, {}, White}, "d");
         },
         3},
        {"box",
         [] {
             // The 12 edges of a box with 2 ends each make 24.
             DebugRender::Draw(DebugRender::Cube{{}, White, false}, "d");
         },
         24},
        {"filled box",
         [] {
             // 6 sides of 2 triangles with 3 corners each make 36.
             DebugRender::Draw(DebugRender::Cube{{}, White, true}, "d");
         },
         36},
        {"sphere",
         [] {
             DebugRender::Draw(DebugRender::Sphere{{}, 1, White}, "d");
         },
         48},
        {"circle",
         [] {
             DebugRender::Draw(DebugRender::Circle{{}, {0, 1, 0}, 1, White}, "d");
         },
         32},
        {"flat circle",
         [] {
             DebugRender::Draw(DebugRender::HorizontalCircle{{}, 1, White}, "d");
         },
         32},
        {"plane",
         [] {
             DebugRender::Draw(DebugRender::Plane{1, {0, 1, 0}, 0, Red, Blue, Math::Identity43}, "d");
         },
         12},
        {"mesh",
         [&] {
             // The six indices name two triangles. The second asks for corner 9 of 3 and is left
             // out, which leaves 3 vertices.
             DebugRender::Draw(DebugRender::Mesh{&corners, &indices, Red, Math::Identity43}, "d");
         },
         3},
        {"2D rectangle",
         [] {
             DebugRender::Draw(DebugRender::Rect2D{0, 0, 1, 1, Red}, "d");
         },
         8},
        {"2D circle",
         [] {
             DebugRender::Draw(DebugRender::Circle2D{0, 0, 1, 1, Red}, "d");
         },
         32},
        {"2D triangle",
         [] {
             DebugRender::Draw(DebugRender::Tri2D{0, 0, 1, 1, 0, 1, Red}, "d");
         },
         3},
        {"text off the screen",
         [] {
             // Places on the screen go from 0 to 1, so 1.5 is beyond the right edge and nothing is
             // drawn.
             DebugRender::Draw(DebugRender::Text2D{1.5f, 0, "x", Red}, "d");
         },
         0},
        {"text without text",
         [] {
             // A null text still shows something: 48 vertices are eight letters at six each.
             DebugRender::Draw(DebugRender::Text2D{0, 0.5f, nullptr, Red}, "d");
         },
         48},
    };
    for (const auto& [shape, draw, vertices] : cases)
    {
        draw();
        const std::vector<int> drawn = DrawAll();
        EXPECT_EQ(std::accumulate(drawn.begin(), drawn.end(), 0), vertices) << shape;
        // Empties the display "d" for the next shape; the other case of the letter shows that
        // Clear ignores it.
        DebugRender::Clear("D");
    }
}

TEST_F(DebugDrawingTest, DisplaysKeepTheirFlagsAndClearOnTheirOwn)
{
    StartRecording();
    const auto point = [](const char* display) { DebugRender::Draw(DebugRender::Point{{}, White}, display); };
    // The first shape for a name makes its display, and names that differ in case make two.
    // GetDisplay nevertheless finds one for "PATHS", and an unknown name counts as off.
    point("Paths");
    point("paths");
    EXPECT_EQ(DebugRender::GetDisplayNames(), (std::vector<std::string>{"GlobalFrame", "Paths", "paths"}));
    EXPECT_TRUE(DebugRender::GetDisplay("PATHS"));
    EXPECT_FALSE(DebugRender::GetDisplay("other"));
    // Switches off the one with exactly this name, so the point of "paths" is still drawn.
    DebugRender::SetDisplay("Paths", false);
    EXPECT_EQ(DrawAll(), std::vector<int>{1});
    // Clear reaches "paths" too, in spite of the case. It takes the shapes and not the flag:
    // "Paths" is still off afterwards.
    DebugRender::Clear("PATHS");
    EXPECT_EQ(DrawAll(), std::vector<int>());
    EXPECT_FALSE(DebugRender::GetDisplay("Paths"));

    // OnFrame empties the displays that clear themselves. "again" does so by default, "paths" no
    // longer does, so one point remains.
    DebugRender::SetAutoClear("paths", false);
    point("paths");
    point("again");
    DebugRender::OnFrame();
    EXPECT_EQ(DrawAll(), std::vector<int>{1});

    // A long name has to lead Draw and Clear to the same display. The one vertex left is that of
    // "paths".
    const std::string name(40, 'n');
    point(name.c_str());
    DebugRender::Clear(name.c_str());
    EXPECT_EQ(DrawAll(), std::vector<int>{1});
}

TEST_F(DebugDrawingTest, ManyThreadsRecordAndLongListsAreSplit)
{
    StartRecording();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 5; ++i)
    {
        threads.emplace_back([] {
            for (int k = 0; k < 1000; ++k)
            {
                DebugRender::Draw(DebugRender::Point{{}, White}, "d");
            }
        });
    }
    // Destroying a jthread joins it, so the 5 x 1000 points are complete before anything is drawn.
    // One draw takes at most 4095 of them, and 905 are left for the second.
    threads.clear();
    EXPECT_EQ(DrawAll(), (std::vector<int>{4095, 905}));
}

TEST_F(DebugDrawingTest, WorldTextsStandAtTheirPlace)
{
    Start(true);
    ASSERT_TRUE(device->BeginFrame());
    device->Clear(sp::ClearAll, Black, 1, 0);
    // The point (0, 0, 2) becomes (0, 0, 1, 2) and, divided by w, lies in the middle of the
    // screen. The block starts there and reaches to the right and down, so 0.54 and 0.6 hit it,
    // while 0.46 to the left and 0.45 above don't.
    device->SetTransform(sp::ProjectionTransform,
                         {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -1, 0}}}); // w = z
    DebugRender::Draw(DebugRender::Text3D{{0, 0, 2}, "\u2588", Red}, "d");
    DebugRender::Draw(DebugRender::Text3D{{-1, 0, -2}, "\u2588", Red}, "d"); // behind
    DebugRender::Display();
    EXPECT_EQ(GetColour(0.54f, 0.6f), Red);
    EXPECT_EQ(GetColour(0.46f, 0.6f), Black);
    EXPECT_EQ(GetColour(0.54f, 0.45f), Black);
}

TEST_F(DebugDrawingTest, TextsAreWholeInAPartOfTheScreen)
{
    Start(true);
    ASSERT_TRUE(device->BeginFrame());
    device->Clear(sp::ClearAll, Black, 1, 0);
    // The viewport is the upper half, so the text's height of 0.5 is 0.25 of the whole screen. The
    // samples 0.06 above and below it must be red too, or the block would have been cut.
    device->SetViewport({0, 1, 0, 0.5f});
    DebugRender::Draw(DebugRender::Text2D{0, 0.5f, "\u2588", Red}, "d");
    DebugRender::Display();
    for (const float y : {0.19f, 0.25f, 0.31f})
    {
        EXPECT_EQ(GetColour(0.02f, y), Red) << y;
    }
}

TEST_F(DebugDrawingTest, GraphDrawsTheEnabledChannels)
{
    StartRecording();
    StatGraphRenderer graph;
    const auto render = [&](const std::vector<StatGraph::Channel>& channels, bool visible) {
        draws.clear();
        graph.Render(channels.data(), channels.data() + channels.size(), visible);
        return draws.size();
    };
    // The curve shows 50 of these 60 values. The label rounds 59.5 to 60.
    const StatGraph::Channel on{"Frame", true, Green, std::vector<float>(60, 3.0f), 7, 59.5f, 120};
    const StatGraph::Channel off{"Net", false, Red, {1, 2}, 0, 1, 2};
    EXPECT_EQ(render({on}, false), 0u);
    // A graph without enabled channels still takes three draws. An enabled one adds two, its curve
    // being the third draw and its label the last.
    EXPECT_EQ(render({off}, true), 3u);
    EXPECT_EQ(render({on, off}, true), 5u); // a curve and its label
    EXPECT_EQ(draws[2].primitive, sp::DrawLineStrip);
    EXPECT_EQ(draws[2].vertices, 50);
    // The label has 14 characters, but the space needs no vertices: 13 letters at 6 each.
    EXPECT_EQ(draws[4].vertices, 6 * 13) << "Frame (60/120)";
}
