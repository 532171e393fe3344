/*
 * Draws a river scene in a match and checks its water by counting draws, comparing pixels and
 * counting textures. RiverMatch starts and loads the match, Look places the camera, and from there
 * a frame is either recorded as a list of draws or read back as pixels for Compare. Each test gets
 * the TestGame and makes a Screen before its match. Render settings, debug switches, water
 * settings and the device are reached through globals, so what a test sets there can outlast its
 * match.
 */
#include "SeenMatch.h"
#include "kits/calc/Vector.h"
#include "scene/GameView.h"
#include "scene/RenderConfig.h"
#include "scene/weather/Atmosphere.h"
#include "terrain/DebugSwitches.h"
#include "terrain/WaterSurfaceSettings.h"

namespace
{
constexpr uint32_t Width = 480, Height = 270; // enough for these

/// A skirmish by the river.
class RiverMatch : public SeenMatch
{
public:
    RiverMatch()
    {
        Start();
        Load();
    }

    /// Through the player's camera: angles in degrees, up to the river from the north-east.
    void Look(float x, float z, float distance, float declination, float orbit)
    {
        // Degrees become radians here: a declination of 20 is passed on as about 0.349.
        constexpr float radians = Math::TwoPi / 360;
        CameraMan& camera = MatchCamera::Get()->man;
        camera.GetFocus({x, 0, z});
        camera.SetDistance(distance);
        camera.SetDeclination(declination * radians);
        camera.SetOrbit(orbit * radians);
        camera.SnapToTarget();
        RunFrame();
        RunFrame();
    }

    // Time moves on by the given seconds, so two calls record two successive frames and not the
    // same one twice.
    std::vector<sp::Device::DrawRecord> RecordFrame(float seconds)
    {
        std::vector<sp::Device::DrawRecord> draws;
        sp::Device::Instance()->SetRecorder(&draws);
        RunFrame(seconds);
        // The recorder points at a local vector, so the device must let go of it before the
        // function returns.
        sp::Device::Instance()->SetRecorder(nullptr);
        return draws;
    }

    /// How often something is drawn in a frame.
    int CountDraws(const char* shader, float seconds = 0.02f)
    {
        return int(std::ranges::count(RecordFrame(seconds), shader, &sp::Device::DrawRecord::shader));
    }
};

/// Share of pixels that clearly differ.
float Compare(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
{
    EXPECT_EQ(a.size(), b.size());
    size_t different = 0;
    for (size_t i = 0; i < a.size(); ++i)
    {
        int difference = 0;
        for (const int shift : {0, 8, 16})
        {
            difference += std::abs(int(a[i] >> shift & 255) - int(b[i] >> shift & 255));
        }
        // The three low bytes are summed and the top one is ignored. Off by 10 in each gives 30
        // and still counts as equal; 11, 10 and 10 count as different.
        different += difference > 30;
    }
    return float(different) / float(a.size());
}

size_t CountTextures()
{
    return sp::Device::Instance()->FindObjects("*", 1).size();
}

TEST(River, MirrorsTheLandAndTheSky)
{
    TestGame::Get();
    const Screen screen(Width, Height);
    RiverMatch match;
    for (const auto& v : {std::array{-30, 30, 28, 35, 45}, {30, -25, 45, 20, -45}, {0, 0, 60, 50, 45}})
    {
        match.Look(float(v[0]), float(v[1]), float(v[2]), float(v[3]), float(v[4]));
        match.ReadFrame();
    }
    match.Look(30, -25, 45, 20, 135);
    // Read before the counts, because each CountDraws runs a frame of its own.
    const std::vector<uint32_t> mirrored = match.ReadFrame();
    EXPECT_EQ(match.CountDraws("sky"), 2);
    const int models = match.CountDraws("model");

    RenderConfig::Get().waterReflection = false;
    EXPECT_EQ(match.CountDraws("sky"), 1);
    EXPECT_LT(match.CountDraws("model"), models);
    const float difference = Compare(mirrored, match.ReadFrame());
    // Of the 129600 pixels, the reflection has to change more than 648 and fewer than 38880.
    EXPECT_GT(difference, 0.005f) << "hills and their shapes";
    EXPECT_LT(difference, 0.3f) << "on the water alone";
    // The setting is global, and the count below says something about views without water only
    // while reflections are on.
    RenderConfig::Get().waterReflection = true;

    match.Look(-88, -88, 20, 60, 225);
    EXPECT_EQ(match.CountDraws("sky"), 1) << "no water, no cost";
}

TEST(River, DrawsReflectionsAndShadowsInEveryFrame)
{
    TestGame::Get();
    const Screen screen(Width, Height);
    RiverMatch match;
    match.Look(30, -25, 45, 20, 135);
    // Ten frames make about 0.156 s. Both passes are needed in the frames without a simulation
    // step too, or they would flicker.
    for (int i = 0; i < 10; ++i) // the simulation runs in one of them
    {
        const std::vector<sp::Device::DrawRecord> draws = match.RecordFrame(1 / 64.0f);
        EXPECT_EQ(std::ranges::count(draws, "sky", &sp::Device::DrawRecord::shader), 2) << i;
        EXPECT_TRUE(std::ranges::any_of(draws, [](const sp::Device::DrawRecord& draw) {
            return std::ranges::count(draw.techniques, KeyOf("shadowcaster")) > 0;
        })) << i;
    }
}

TEST(River, LooksTheSameAtTheSameTime)
{
    TestGame::Get();
    const Screen screen(Width, Height);
    std::vector<uint32_t> frames[2];
    // Each round builds its own match and drops it before the next one starts.
    for (std::vector<uint32_t>& frame : frames)
    {
        RiverMatch match;
        Dirt::DebugSwitches::SetSwitch("nograss", true); // its tufts are turned by chance
        match.game.GetVis()->GetView()->GetAtmosphere()->SetExposureBlurThreshold(0.8f);
        // Twenty frames of 0.1 s bring both matches to 2 s before the camera moves.
        for (int i = 0; i < 20; ++i)
        {
            match.RunFrame(0.1f);
        }
        match.Look(30, -25, 45, 20, 135);
        frame = match.ReadFrame();
    }
    // Zero means that no pixel exceeds Compare's tolerance, not that all bits are equal.
    EXPECT_EQ(Compare(frames[0], frames[1]), 0);
}

/// The offsets of both layers of waves start anew at 1; nobody may see that.
TEST(River, FlowsWithoutJumps)
{
    TestGame::Get();
    const Screen screen(Width, Height);
    RiverMatch match;
    match.game.GetVis()->GetView()->GetAtmosphere()->current.windAngle = 0;
    match.Look(-60, 65, 30, 50, 135);
    // Held by value, so it outlives the settings destroyed on the next line.
    const WaterSurfaceSettings::Look look = WaterSurfaceSettings::Get()->GetLook();
    WaterSurfaceSettings::Destroy();
    WaterSurfaceSettings::Create(); // the layers stand at -0.5 and 0
    WaterSurfaceSettings::Get()->SetLook(look);
    const auto flow = [&match](float distance) {
        WaterSurfaceSettings::Get()->SetSurfaceSpeed(distance);
        WaterSurfaceSettings::Get()->Update(1, 0, 1);
        // The whole distance is covered by the one update above; without speed, the frame that
        // follows adds nothing to it.
        WaterSurfaceSettings::Get()->SetSurfaceSpeed(0);
        match.RunFrame(0);
        return match.ReadFrame();
    };
    constexpr float step = 0.0002f;
    const std::vector<uint32_t> start = flow(0);
    // The first layer goes from -0.5 to 0.9999, then over its restart to 1.0001, so the two
    // pictures lie on either side of it.
    const std::vector<uint32_t> beforeFirst = flow(1.5f - step / 2), afterFirst = flow(step);
    // Water that stood still would pass both checks for jumps; this one rules it out.
    EXPECT_GT(Compare(start, beforeFirst), 0.01f);
    EXPECT_LT(Compare(beforeFirst, afterFirst), 0.001f);
    // The second layer has come 1.5001 so far. It goes on to 1.9999 and then to 2.0001, across a
    // restart of its own.
    const std::vector<uint32_t> beforeSecond = flow(0.5f - step), afterSecond = flow(step);
    EXPECT_LT(Compare(beforeSecond, afterSecond), 0.001f);
}

TEST(River, LeavesNothingBehind)
{
    TestGame::Get();
    const Screen screen(Width, Height);
    sp::Device& device = *sp::Device::Instance();
    size_t before = 0;
    for (int i = 0; i < 2; ++i)
    {
        {
            RiverMatch match;
            match.game.GetVis()->GetView()->GetAtmosphere()->SetExposureBlurThreshold(0.8f);
            match.Look(30, -25, 45, 20, 135);
            const size_t drawn = CountTextures();
            // The list ends with Width, so the device is back at the size of the screen for the
            // next round.
            for (const uint32_t width : {400u, 320u, Width})
            {
                device.SetMode({.width = width, .height = Height});
                match.RunFrame();
                EXPECT_EQ(CountTextures(), drawn) << width;
            }
            match.game.GetVis()->GetView()->CreateScenes(false); // lost and made anew
            match.RunFrame();
            EXPECT_LT(CountTextures(), drawn);
        }
        if (i == 0)
        {
            // Taken after the first match is gone, so textures that stay loaded for good belong to
            // the baseline. The second round must not add to them.
            before = CountTextures();
        }
    }
    EXPECT_EQ(CountTextures(), before);
}
}
