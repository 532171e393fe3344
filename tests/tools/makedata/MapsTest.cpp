// The demo's scenarios as the tool has written them.
#include "kits/draw/Device.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainIO.h"
#include "terrain/WaterSurfaceSettings.h"
#include "tests/support/Folders.h"
#include "tests/world/TestGame.h"

namespace
{
// Terrain reading and writing is registered before a test body runs, so it is there for the first
// Load. The demo's data is reachable for reading only.
class DemoMaps : public Game
{
protected:
    DemoMaps() { Dirt::TerrainIO::Register(); }

private:
    TempAlias mDemo{"data", "demo", DemoDataFolder(), 5, StreamRead};
};

/// The ground's file has the water's look, which keeps the names of those textures only that it could load.
struct WaterLook
{
    // The device comes first, and its list must be filled before the last entry is taken. EXPECT
    // is used as ASSERT can't return from a constructor.
    WaterLook()
    {
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "data:Shaders", {}));
        WaterSurfaceSettings::Create();
    }
    // Takes down in reverse order, so the settings are gone before the device is.
    ~WaterLook()
    {
        WaterSurfaceSettings::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }
};
}

// Plays 800, saves, and records what the next 2000 give. The saved match must then give the same
// values over the same stretch, so any state that the save lacks and that affects them shows up as
// a difference.
TEST_F(DemoMaps, ASavedSkirmishGoesOnAsIfNeverLeft)
{
    WorldManager& manager = GetManager();
    const ScenarioDesc scenario = manager.GetScenarioDesc("2p_demo", true, -1);
    ASSERT_FALSE(scenario.IsNull());
    EXPECT_EQ(scenario.name.text, u"Halvorn Ford");

    std::unique_ptr<Match> match = Load(scenario);
    ASSERT_TRUE(match);
    match->Play(800);
    ScenarioDesc saved;
    ASSERT_TRUE(manager.SaveGame(
        u"Ford", scenario, ScenarioDesc::PlayerSave, "save:", *match->scene, {},
        [&](Chunky& out, GEWorld&) { match->SaveState(out); }, saved));
    const std::vector<uint32_t> expected = match->Play(2000);
    // A plain assignment would load the new match while the old one still existed.
    match.reset();

    match = Load(saved);
    ASSERT_TRUE(match);
    EXPECT_EQ(match->Play(2000), expected);
}

TEST_F(DemoMaps, TheGroundWithItsRoadAndPatchesIsSavedAsItWasLoaded)
{
    // Declared before the match, so it is destroyed after it.
    const WaterLook water;
    const ScenarioDesc scenario = GetManager().GetScenarioDesc("2p_demo", true, -1);
    const std::unique_ptr<Match> match = Load(scenario);
    ASSERT_TRUE(match);
    auto& terrain = dynamic_cast<Dirt::Terrain&>(*match->scene->GetTerrain());
    Dirt::TT::RenderComposite& layers = terrain.GetParts().terrainTexture->GetComposite();
    std::vector<Dirt::TT::StripHandle> strips;
    layers.GetStripCompositor().StripsAtPoint({44.4f, 44.4f}, strips);
    // This and the count of patches make sure that there is something to save; a bare ground would
    // pass the comparison below without proving much.
    EXPECT_FALSE(strips.empty()) << "where the road crosses the line between the camps";
    std::vector<Dirt::TT::SplatHandle> splats;
    layers.GetSplatCompositor().Enumerate(splats);
    EXPECT_GT(splats.size(), 50u);

    RamStream again;
    Chunky out(again);
    Dirt::TerrainIO::Save(out, terrain);
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(scenario.path + ".sgb", StreamRead);
    ASSERT_TRUE(file);
    std::vector<uint8_t> written(file->GetLength());
    file->Read(written.data(), written.size());
    // The saved bytes must occur in the scenario's file as one unbroken run, wherever that starts.
    // Should nothing have been saved, the found range is empty as well and the test fails.
    EXPECT_FALSE(std::ranges::search(written, again.GetData()).empty());
}

TEST_F(DemoMaps, MissionsRunToTheirEnd)
{
    for (const char* name : {"m1", "m2", "m3"})
    {
        const ScenarioDesc scenario = GetManager().GetScenarioDesc(name, false, -1);
        ASSERT_FALSE(scenario.IsNull()) << name;
        World& world = StartMatch(DLLSetupInterface::Campaign);
        Match match;
        ASSERT_TRUE(match.Load(scenario)) << name;

        std::string errors;
        Vesk& scripts = *world.GetSimManager().GetVesk();
        // Set before the script is loaded, so that errors while loading are collected too.
        scripts.SetOnFatal([&](const char* text) { errors += text; });
        DLLSimInterface& mod = *ModInterface::i()->SimInterface();
        mod.AttachScriptState(*scripts.GetState());
        EXPECT_TRUE(scripts.LoadScript((scenario.path + ".vesk").c_str(), true));
        mod.StartScriptState(*scripts.GetState());
        for (const char* function :
             {"Vesk_AwardMedal", "Game_EnableInput", "FOW_SetUnknownIntensity", "Sound_Play2D",
              "Camera_AutoRotate", "Camera_StopAutoRotating", "Camera_ResetToDefault",
              "Camera_FocusOnTargetPos", "Vesk_GetMedalName", "Loc_FormatText1", "Loc_ToAnsi",
              "Game_ShowSystemMessage", "Game_ScreenFade"}) // the program's, which isn't here
        {
            // Defined after loading and before the start, so that the script finds them once it
            // runs. They do nothing and return nothing.
            scripts.GetState()->RunString(std::string("function ") + function + "() end", false);
        }
        EXPECT_TRUE(scripts.StartScript());
        // Ends as soon as the mission halts the world, and after 300 * 100 = 30000 at the latest,
        // so a mission that never ends fails instead of hanging.
        for (int i = 0; i < 300 && !world.IsHalted(); ++i)
        {
            match.Play(100);
        }
        EXPECT_TRUE(world.IsHalted()) << name;
        EXPECT_EQ(errors, "") << name;
        // The checks since attaching are all EXPECT, so a failed one doesn't return early and the
        // state is still detached before the next mission.
        mod.DetachScriptState(*scripts.GetState());
    }
}
