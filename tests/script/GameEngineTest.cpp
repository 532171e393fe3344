/*
 * Calls console functions of the "GameEngine" library in a bare script state, without a match, and
 * reads their effect from the settings that the renderer shares: ViewSwitches, RenderConfig and
 * ShadowSettings. These outlive a test, so tests that change ViewSwitches put its defaults back.
 * Where a function needs a manager, a list of scenes or a device, the test creates it first and
 * shuts it down at the end.
 */
#include <gtest/gtest.h>

#include "ScriptState.h"
#include "kits/draw/Device.h"
#include "kits/fault/TestLog.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/scars/ScarManager.h"
#include "renderanim/structures/MergedMesh.h"
#include "scene/GameView.h"
#include "scene/OverlayScene.h"
#include "scene/RenderConfig.h"
#include "scene/SceneList.h"
#include "scene/ShadowScene.h"
#include "tests/kits/vault/TempFolder.h"
#include "tests/support/Folders.h"

namespace
{
TEST(GameEngine, SwitchesTheScars)
{
    const Fault::TestLog log;
    ScriptState console({"GameEngine"});
    // Without a manager these must neither fail nor change a switch: a toggle counted here would
    // make the next one turn the scars back on.
    EXPECT_EQ(console.Run("os_togglerender() os_cleardebug()"), ""); // before there are any
    ra::ObjectScar::Manager::Create();
    console.Run("os_togglerender() os_togglegcnotification() os_togglegc() os_togglegc()");
    // Takes a copy for the checks and restores the defaults in one step. Rendering and reports
    // were toggled once, collection twice, so collection is on again.
    const ViewSwitches switches = std::exchange(ViewSwitches::Get(), {});
    EXPECT_TRUE(!switches.scars && switches.scarCollectionReports && switches.scarCollection);
    EXPECT_TRUE(log.Contains("OBJECTSCAR -- Rendering disabled."));
    ra::ObjectScar::Manager::Destroy();
}

TEST(GameEngine, SwitchesTheSplittingOfMergedMeshes)
{
    ScriptState console({"GameEngine"});
    // The first call turns the permission on and the second, below, turns it off, which leaves it
    // as it was. The forced split is toggled once and is therefore reset by the exchange.
    console.Run("ra_mergedMeshAllowSplit()");
    EXPECT_TRUE(ViewSwitches::Get().mergedMeshesMaySplit && !ViewSwitches::Get().mergedMeshesSplit);
    console.Run("ra_mergedMeshAllowSplit() ra_mergedMeshForceSplit()");
    EXPECT_TRUE(!ViewSwitches::Get().mergedMeshesMaySplit &&
                std::exchange(ViewSwitches::Get().mergedMeshesSplit, false));
}

TEST(GameEngine, CommandsToggleWithoutAnArgument)
{
    ScriptState console({"GameEngine"});
    // A reference to the live setting, so each check sees what the last command did.
    bool& reflects = RenderConfig::Get().waterReflection;
    reflects = true;
    EXPECT_EQ(console.Run("water_reflection_toggle()"), "");
    EXPECT_FALSE(reflects);
    // An argument sets the value instead of toggling it. If the number 1 counted as no argument,
    // the second call would turn the reflection off again.
    console.Run("water_reflection_enable(true) water_reflection_enable(1)");
    EXPECT_TRUE(reflects);

    console.Run("shadowmap_toggle()");
    EXPECT_TRUE(ShadowSettings::Get().isOff);
    console.Run("shadowmap_toggle_pcf()");
    EXPECT_EQ(RenderConfig::Get().GetShadowFiltering(), 0u);
    // Sizes beyond the limit are cut to it: 100000 becomes 4096.
    console.Run("shadowmap_resolution(100000) shadowmap_display(true)");
    EXPECT_EQ(ShadowSettings::Get().resolution, 4096u);
    EXPECT_TRUE(ViewSwitches::Get().shadows.isShown);

    const uint32_t shrubs = RenderConfig::Get().GetShrubsDetail();
    console.Run("shrubs_detail_toggle()");
    EXPECT_NE(RenderConfig::Get().GetShrubsDetail(), shrubs);
    console.Run("shrubs_detail_toggle('HIGH') shrubs_detail_toggle()");
    EXPECT_EQ(RenderConfig::Get().GetShrubsDetail(), shrubs);

    console.Run("VIS_Wireframe()");
    EXPECT_TRUE(ViewSwitches::Get().wireframe[0] && ViewSwitches::Get().wireframe[1]);
    console.Run("VIS_Wireframe()");

    // none of these finds anything to work on
    EXPECT_EQ(console.Run("LAO_Dump() LAO_ForceRefresh() Cull_ToggleAggressive() scene_togglestatgraph() "
                          "shadowmap_grid(3) water_reflection_view_distance()"),
              "");
    ViewSwitches::Get() = {};
    RenderConfig::Get().Restore();
}

TEST(GameEngine, EachSceneSwitchesItsOwnGraph)
{
    // The list is a single shared object that must exist before scenes can be added, and it is
    // destroyed again below.
    SceneList::Create();
    SceneList& scenes = *SceneList::Get();
    const auto getShown = [] {
        return std::pair(StatGraph::IsEnabled("Scene_Near"), StatGraph::IsEnabled("Scene_Far"));
    };
    const auto addScenes = [&] {
        scenes.Add(std::make_unique<Scene>("Near"));
        scenes.Add(std::make_unique<Scene>("Far"));
    };
    addScenes();
    StatGraph::SetEnabled("Scene_Near", true);
    // Each graph is flipped by itself. Near was on and Far off, so the result is the reverse and
    // not both on or both off.
    scenes.ToggleStatGraph();
    EXPECT_EQ(getShown(), std::pair(false, true));

    // The choice is kept under the scene's name and outside the scene, so new scenes with the same
    // names find it again. Resetting ViewSwitches at the end forgets it.
    scenes.Clear();
    addScenes(); // as after a new graphics setting
    EXPECT_EQ(getShown(), std::pair(false, true));
    scenes.ToggleStatGraph();
    EXPECT_EQ(getShown(), std::pair(true, false));

    SceneList::Destroy();
    ViewSwitches::Get() = {};
    EXPECT_EQ(getShown(), std::pair(false, false));
}

TEST(GameEngine, TexturesAreSavedUnderTheirFileNames)
{
    const TempFolder folder;
    // The dump goes to the "screen" alias, which this points at the temporary folder.
    const TempAlias screen("screen", "test", folder.path);
    const TempAlias data("data", "game", WrittenDataFolder(), 0, StreamRead);
    sp::Device::InspectDevices({});
    ASSERT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "data:Shaders", {}));
    {
        // The textures are declared inside this block so that they are released before the device
        // is shut down.
        ScriptState console({"GameEngine"});
        Fault::TestLog log;
        console.Run("sp_dumpresources(true)");
        EXPECT_TRUE(log.Contains("Usage: sp_dumpresources"));

        // Only the first name ends in something fit for a file. "dump/.." and "dump:" do not, so
        // those textures are saved under a number, and none may land outside the dump folder.
        sp::Texture first, second, third;
        first.Create({4, 4});
        first.SetName("dump/art/Rock.tga");
        second.Create({4, 4});
        second.SetName("dump/..");
        third.Create({4, 4});
        third.SetName("dump:");
        console.Run("sp_dumpresources('dump*', 'no number')");
        size_t files = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path))
        {
            // Adds 1 for a file and 0 for a folder; three textures match the pattern and each must
            // have a file of its own.
            files += entry.is_regular_file();
            EXPECT_TRUE(entry.is_directory() || entry.path().parent_path().filename() == "TextureDump")
                << entry.path();
        }
        EXPECT_EQ(files, 3u);
        EXPECT_TRUE(log.Contains("Filename unrecoverable, saving as '0000000"));
        EXPECT_TRUE(log.Contains("Rock.tga.txq") || log.Contains("rock.tga.txq"));
    }
    sp::Device::Shutdown();
}
}
