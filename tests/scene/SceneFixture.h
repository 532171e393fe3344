/*
 * Gives tests a game together with everything that shows it: device, models, lights, scenery and
 * view. A test calls StartDevice, then StartMatch, points the camera with Look, and from then on
 * DrawFrame moves the visuals along and ReadFrame fetches the pixels. The destructor takes the
 * layers down again, with the device last. TestScenery lets a test swap the scenario's terrain for
 * hills given by a formula.
 */
#pragma once

#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "renderanim/image/Image.h"
#include "renderanim/light/LightManager.h"
#include "scene/GameView.h"
#include "scene/PlainGround.h"
#include "scene/SceneList.h"
#include "scene/SceneScenery.h"
#include "scene/WorldScene.h"
#include "scene/weather/Atmosphere.h"
#include "simvis/SimVis.h"
#include "simvis/dispatch/AnimatorFactoryImp.h"
#include "tests/kits/draw/TestDevice.h"
#include "tests/simvis/ModelsAndActions.h"
#include "tests/support/Folders.h"
#include "tests/world/TestGame.h"
#include "viz/Manager.h"

/// Gentle hills, which units stand on.
class HillyGround : public FlatGround
{
public:
    HillyGround() : FlatGround(256, 256) {}

    static float At(float x, float z)
    {
        // The two waves add up to at most 5 + 4 = 9 either way, and GetBounds promises just that.
        // Change these factors and the bounds must follow.
        return 5 * std::sin(x * 0.045f) + 4 * std::cos(z * 0.06f + x * 0.02f);
    }

    float GetHeight(float x, float z) const override { return At(x, z); }
    float GetSurfaceHeight(float x, float z) const override { return At(x, z); }
    float GetSurfaceHeight(float x, float z, uint32_t& type) const override
    {
        type = 1;
        return At(x, z);
    }
    float GetHeightNormal(float x, float z, Math::Vector3f& normal) const override
    {
        // Heights one unit to either side give the slope, and 2 is the distance between the
        // samples. With 1 on the left and 3 on the right the vector is (-2, 2, 0), leaning 45
        // degrees away from the rise.
        normal = Math::Normalize(Math::Vector3f{At(x - 1, z) - At(x + 1, z), 2, At(x, z - 1) - At(x, z + 1)});
        return At(x, z);
    }
    void GetBounds(SimTerrainBounds& out) const override { out = {-128, -9, -128, 128, 9, 128}; }
};

/// The game's scenery, over ground that a test chooses.
class TestScenery : public SceneScenery
{
public:
    std::unique_ptr<SimTerrain> LoadTerrain(Chunky& in, GEWorld& world) override
    {
        return hilly ? std::make_unique<HillyGround>() : SceneScenery::LoadTerrain(in, world);
    }
    bool hilly = false;
};

/// The game with everything that draws a world. The null device, unless the test looks at frames.
class SceneGame : public Game
{
protected:
    static constexpr int Width = 640, Height = 360;

    SceneGame()
    {
        FilePath::AddAlias("data", "demo", -1, FilePathHD::Create(DemoDataFolder(), 1, false, false));
    }
    ~SceneGame() override
    {
        // Reset by hand, since members would otherwise be destroyed only after this body, when the
        // device is already shut down. The view goes before the match whose scene it points to,
        // and the scenery and animator factory are taken out only when no match uses them.
        view.reset();
        match.reset();
        WorldScenery::Install(nullptr);
        SimInterfaceImp::Instance().SetAnimatorFactory(nullptr);
        SceneList::Destroy();
        SimVis_Shutdown();
        models.reset();
        Inv::Shutdown();
        LightManager::Destroy();
        FilePath::RemoveAlias("data", "demo");
        sp::Device::Shutdown();
    }

    void StartDevice(bool draws)
    {
        device = StartTestDevice(draws, Width, Height);
        ASSERT_TRUE(device);
    }

    /// A world with a battle in it, seen through `camera`.
    void StartMatch()
    {
        models.emplace();
        LightManager::Create();
        ASSERT_TRUE(SimVis_Setup(false));
        SceneList::Create();
        Viz::Manager::Get()->RegisterFactory(new PlainGroundFactory, PlainGround::Name);
        // The scenery and the animator factory must be in place before Load, which makes the
        // terrain and the entities through them.
        WorldScenery::Install(&scenery);
        const ScenarioDesc scenario = WriteScenario();
        SimInterfaceImp::Instance().SetAnimatorFactory(AnimatorFactoryImp::Get());
        match = Load(scenario);
        ASSERT_TRUE(match);
        view = std::make_unique<GameView>(match->scene.get());
        view->currentCamera = &camera;
        // Height over width, 360 / 640 = 0.5625, not the more usual width over height.
        camera.SetAspect(float(Height) / Width);
        view->CreateScenes(false);
        ASSERT_TRUE(match->scene->GetAtmosphere()->Load("data:art/scenarios/presets/atmosphere/day", 0));
    }

    /// Looks from the eye to the target.
    void Look(const Math::Vector3f& eye, const Math::Vector3f& target)
    {
        // Up is the y axis, so the eye must not be straight above or below the target: the view
        // would have no sideways direction.
        camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, target, {0, 1, 0})));
    }

    void DrawFrame(float seconds = 0.02f)
    {
        AnimatorUpdateContext& visuals = AnimatorFactoryImp::Get()->GetUpdateContext();
        visuals.CommitPending();
        visuals.fraction = 1;
        Viz::Manager::Get()->Traverse(seconds);
        LightManager::Instance()->NextFrame();
        // The lights get this frame's frustum before the pending ones are processed, so Look has
        // to be called before the frame.
        LightManager::Instance()->SetViewFrustum(camera.frustum);
        LightManager::Instance()->ProcessPendingLights();
        // Only the drawing depends on the device. All the updates above happen even if no frame
        // can begin.
        if (device->BeginFrame())
        {
            SceneList::Get()->RenderScenes();
            device->EndFrame();
        }
    }

    std::vector<uint32_t> ReadFrame()
    {
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(device->ReadBackBuffer(pixels, width, height));
        if (const char* folder = std::getenv("HVN_PICTURES"))
        {
            ColourImage image{uint32_t(width), uint32_t(height)};
            std::copy(pixels.begin(), pixels.end(), image.data);
            const auto* test = testing::UnitTest::GetInstance()->current_test_info();
            // Counts through the whole run rather than per test, so several reads in one test get
            // files of their own, ending in _00, _01 and so on.
            static int number = 0;
            FilePath::AddAlias("pictures", "out", 0, FilePathHD::Create(folder, 0, true, false));
            Image::Save(Fault::Format("pictures:%s_%02d.tga", test->name(), number++).c_str(), image);
        }
        return pixels;
    }

    sp::Device* device = nullptr;
    MathPrim::Camera camera;
    std::optional<ModelsAndActions> models;
    // Installed by address in StartMatch, so it has to outlive the match; the destructor
    // uninstalls it.
    TestScenery scenery;
    std::unique_ptr<Match> match;
    std::unique_ptr<GameView> view;
};
