/*
 * Runs Lua scripts and checks what they leave behind in C++. The first test makes the core
 * libraries known, registers them in one state by name and calls their functions; the second reads
 * Lua tables into a KeyValueContainer. StatGraph and SystemConfig outlive the Lua state, so the
 * first test resets both at its end.
 */
#include "kits/core/LuaLibraries.h"

#include "TempFolder.h"
#include "kits/core/Attributes.h"
#include "kits/core/StatGraph.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>

TEST(CoreLua, EveryLibraryDoesWhatItsNameSays)
{
    const TempFolder logs("log");
    Fault::TestLog log;
    CoreLua::RegisterLibraries();
    SystemConfig::Initialize();
    const StatGraph::Handle fps = StatGraph::ChannelCreate("fps");

    LuaConfig state;
    std::string printed;
    state.SetOnPrint([&](const char* text) { printed += text; });
    for (const char* name : {LUALIB_STATGRAPH, LUALIB_SYSTEMCONFIG, LUALIB_WARNING, LUALIB_CHEATMENU,
                             LUALIB_DEBUGRENDER, LUALIB_INVENTORY, LUALIB_RENDERSTATS, "VTune"})
    {
        EXPECT_TRUE(state.RegisterLibrary(name)) << name;
    }

    // The list comes out through the print hook set above, with a star behind the channel just
    // enabled.
    EXPECT_TRUE(state.RunString("statgraph_channel('fps', true) statgraph_list()", false));
    EXPECT_TRUE(StatGraph::ChannelEnabled(fps));
    EXPECT_NE(printed.find("fps *"), printed.npos);

    // Setting names ignore case, and a setting without a value reaches Lua as -1.
    EXPECT_TRUE(state.RunString("config_set('Shadows', 2) shadows = config_get('shadows') "
                                "unset = config_get('width')",
                                false));
    double value = 0;
    EXPECT_TRUE(state.GetNumber("shadows", value));
    EXPECT_EQ(value, 2);
    EXPECT_TRUE(state.GetNumber("unset", value));
    EXPECT_EQ(value, -1);

    // The percent sign must arrive unchanged: the text is not used as a format.
    EXPECT_TRUE(state.RunString("warning('ART', '100%s')", false));
    EXPECT_EQ(log.Lines(dbChannel("ART")), std::vector<std::string>{"100%s"});

    EXPECT_TRUE(state.RunString("cheatmenu_add('rich', 'money = 5') assert(cheatmenu_run('rich')) "
                                "assert(not cheatmenu_run('poor'))",
                                false));
    // The global exists only if the cheat's code ran in this same state.
    EXPECT_TRUE(state.GetNumber("money", value));

    EXPECT_TRUE(
        state.RunString("inventory_dump('inventory') inventory_flush() renderstats_show(false) "
                        "debugrender_show('paths', true) debugrender_clear('paths') debugrender_list()",
                        false));
    EXPECT_TRUE(std::filesystem::exists(logs.Path("inventory.txt")));

    StatGraph::ResetForTest();
    SystemConfig::Shutdown();
}

TEST(KeyValueContainer, ALaterTableOverwritesOnlyItsOwnKeys)
{
    LuaConfig state;
    ASSERT_TRUE(state.RunString(
        "base = {turret = true, speed = 2.5, sound = 'diesel'} own = {speed = 3, sound = 4}", false));
    KeyValueContainer options;
    ASSERT_TRUE(KeyValueContainerIO::Load(options, state, "base"));
    // Both tables go into one container: speed becomes 3, turret stays, and the number given for
    // sound does not hide the string "diesel".
    ASSERT_TRUE(KeyValueContainerIO::Load(options, state, "own"));
    EXPECT_FALSE(KeyValueContainerIO::Load(options, state, "missing"));
    EXPECT_FALSE(state.TableExists("missing"));

    EXPECT_EQ(options.Retrieve("turret"), 1);
    EXPECT_EQ(options.Retrieve("speed"), 3);
    EXPECT_EQ(options.RetrieveString("sound"), "diesel");
    // Keys are case-sensitive here, and a number is not turned into a string.
    EXPECT_FALSE(options.Check("Speed"));
    EXPECT_EQ(options.RetrieveString("speed"), "");
}
