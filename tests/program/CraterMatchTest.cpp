/*
 * Plays a short staged battle without a window and with little detail, then watches its replay in
 * a window with much detail. If anything drawn had a say in the match, the replay would drift from
 * the recording and report that it is out of sync. Both runs use the same program folder, so the
 * second finds what the first has left. The scene must be staged before the first start.
 */
#include "tests/support/ProgramRun.h"

#include <gtest/gtest.h>

namespace
{
/// Tanks shell riflemen who walk through the craters, from the first frame on.
void StageShelling(const ProgramRun& program)
{
    const std::string scenarios = program.GetPath("Data/Scenarios");
    // The folder is a link to the built data. It gives way to a real copy, so that the script
    // written below does not end up in the data that it pointed to.
    const std::filesystem::path built = std::filesystem::read_symlink(scenarios);
    std::filesystem::remove(scenarios);
    std::filesystem::copy(built, scenarios, std::filesystem::copy_options::recursive);
    std::ofstream(scenarios + "/MP/2p_demo.vesk") << R"(
        function OnInit()
            local me, foe = World_GetPlayerAt(1), World_GetPlayerAt(2)
            for i = 1, 3 do
                Squad_Spawn("sbps\\halvorn\\tank", me, { -95 + i * 6, 0, -25 })
                Cmd_Move(Squad_Spawn("sbps\\halvorn\\rifles_axis", foe, { -95 + i * 6, 0, 2 }), { -84, 0, -20 })
            end
        end)";
    std::filesystem::copy(ProgramRun::GetProgramFolder() + "demo_replay.lua",
                          program.GetPath("demo_replay.lua"));
}

void SetQuality(const ProgramRun& program, const char* settings)
{
    // Before the first start the user's folder may not exist yet. The file is written anew each
    // time, so no setting of the previous run remains.
    std::filesystem::create_directories(program.GetUserPath(""));
    std::ofstream(program.GetUserPath("configuration.lua")) << "ShaderQuality = 2 Shadows = 0 " << settings;
}
}

TEST(Craters, AReplayWithAllDetailAgreesWithAMatchWithoutVisuals)
{
    ProgramRun program;
    StageShelling(program);
    std::ofstream(program.GetPath("play.lua")) << "app_fixedframerate(8) frame = 0 timer_addframe('frame = "
                                                  "frame + 1 if frame == 170 then quit() end')";
    SetQuality(program, "TerrainDetail = 3 ModelDetail = 0 EffectsDensity = 0");
    program.Start({"noappwindow", "nulldevice", "nosound", "forceactive", "dev", "pressanykey",
                   "multiple_instances", "-Init", "demo_skirmish.lua", "-exec", "play.lua"});
    ASSERT_EQ(program.End(), 0) << program.GetOutput();

    std::ofstream(program.GetPath("watch.lua")) // few frames: each costs much without a graphics card
        << "app_fixedframerate(8) frame = 0 Camera_FocusOnTargetPos({ -84, 10, -8 })\n"
           "timer_addframe('frame = frame + 1 if frame % 24 < 2 then render() end')\n"
           "timer_addframe('if not app_isgamealive() then quit() end')";
    SetQuality(program, "TerrainDetail = 0 ModelDetail = 511 EffectsDensity = 3");
    program.Start({"window", "nosound", "nomovies", "forceactive", "dev", "pressanykey", "multiple_instances",
                   "-Init", "demo_replay.lua", "-exec", "watch.lua"});
    ASSERT_EQ(program.End(), 0) << program.GetOutput();
    // Shows that the replay came to its end. Without this, a replay that never ran would pass the
    // two checks below.
    EXPECT_NE(program.GetOutput().find("Ending mission"), std::string::npos) << program.GetOutput();
    EXPECT_EQ(program.GetOutput().find("out of sync"), std::string::npos);
    EXPECT_EQ(program.GetOutput().find("does not compile"), std::string::npos);
}
