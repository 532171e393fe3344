// What a mission's script is told on machines that differ in all that a script could ask for.

#include "MatchRun.h"

#include <gtest/gtest.h>

#include "kits/phrase/LateText.h"
#include "kits/tone/Tone.h"
#include "kits/world/vesk/LuaTraits.h"
#include "match/GameVis.h"
#include "scene/FogOfWar.h"
#include "scene/ScreenFade.h"
#include "scene/camera/CameraMan.h"

namespace
{
// The expressions, put to the mission's script in this order, one a frame. An index here is also
// an index into Course::answers. Each must get differing answers from the two campaign runs, so a
// new question needs something in PlayMatch or MakeStrange that changes its answer. The doubled
// escapes leave one backslash in the string that Lua sees.
constexpr const char* questions[] = {
    "FOW_IsTintEnabled()",
    "FOW_GetVisibleIntensity()",
    "FOW_GetVisitedIntensity()",
    "FOW_GetUnknownIntensity()",
    "FOW_GetOutsideIntensity()",
    "Misc_ScreenFadeStart('art/ui/missingui', 0, 1, 9)",
    "Loc_FormatText1(5239, 'x')",
    "Loc_FormatText2(5239, 5240, 'x')",
    "Loc_FormatTime(65, false, false)",
    "Loc_ToAnsi(5240)",
    "Loc_ToAnsi2(5240)",
    "Loc_ToAnsi2('$5240') == 'Day'",
    "#Loc_ToAnsi(5239)",
    "Vesk_GetMedalName('medalbps\\\\village')",
    "Vesk_PlayerHasMedal('medalbps\\\\village')",
    "Sound_Play2D('signals/horn')",
    "Camera_GetTargetPos()",
    "Camera_GetZoomDist()",
    "Camera_GetOrbit()",
    "Camera_GetDeclination()",
    "Camera_GetTuningValue(TV_DistMax)",
    "Camera_IsDefault()",
    "Misc_IsPosOnScreen({ -50, 0, 50 })",
    "Game_GetRenderFrameCount()",
    "Game_CurrentSystemTime()",
    "Misc_DetectMouseInput()",
    "Misc_DetectKeyboardInput()",
    "Misc_IsDevMode()",
    "Misc_SuperScreenshot ~= nil",
    "Misc_IsCommandLineOptionSet('strange')",
    "Misc_GetCommandLineString('locale')",
    "PlayerProfile_GetVar('tips')",
    "pcall(PlayerProfile_SetVar, 'new', '')",
    "pcall(Game_LoadAtmosphere, 'data:mine.lua', 0)",
};

/// Asks one question a frame. What it hears decides how often it asks for chance, too.
std::string MakeScript()
{
    // The length of answers is the counter: question #answers + 1 comes next, and past the last
    // one the lookup gives nil and the rule does nothing. Describe takes a single value, so the
    // pcall questions answer with whether the call succeeded. The draws make a differing answer
    // matter to the simulation: "65" has the bytes 54 and 53 and costs 107 draws.
    std::string code = R"(
        answers, questions = {}, {}
        local function Describe(value)
            return type(value) == 'table' and table.concat(value, ' ') or tostring(value)
        end
        function OnInit()
            Rule_Add(Ask)
        end
        function Ask()
            local question = questions[#answers + 1]
            if question and World_GetGameTime() > 1 then
                local answer = Describe(question())
                table.insert(answers, answer)
                for i = 1, #answer do
                    for n = 1, answer:byte(i) do World_GetRand(0, 1) end
                end
            end
        end
)";
    for (const char* question : questions)
    {
        // Wrapped in a function, so that the expression is worked out in its own frame and not
        // when the script is loaded.
        code += std::string("table.insert(questions, function() return ") + question + " end)\n";
    }
    return code;
}

struct Course
{
    // Same order as the questions, with "not asked" where the script stored nothing.
    std::vector<std::string> answers;
    std::vector<uint32_t> checksums; // of each frame
};

/// A player with another language who has been in the menus for a while, and has looked around.
void MakeStrange(MatchRun& run)
{
    GameAppData& app = *GameAppData::Get();
    app.mouseIdleTime = app.keyboardIdleTime = -1000; // never lets the keys go
    FogOfWarSettings::Get() = {false, 1, 2, 3, 4};
    run.GetMatch().GetVis()->GetScreenFade()->AddCard({.texture = "art/ui/missingui", .seconds = 9});
    CameraMan& camera = *run.GetMatch().GetView().gameCamera->GetCameraMan();
    camera.values[CameraOperator::DistMax] = 200;
    camera.GetFocus({-50, 0, 50});
    camera.SnapToTarget();
    camera.SetDistance(60);
    camera.SetOrbit(2);
    camera.SetDeclination(0.6f);

    LuaConfig& profile = PlayerProfileMan::Get()->GetCurrent()->config;
    // A fatal assertion needs a function that returns void, and it leaves only this function: the
    // match in PlayMatch goes on.
    ASSERT_TRUE(profile.PushTable("VESK"));
    profile.SetString("tips", "seen");
    // The question that sets 'new' then meets a profile with a thousand variables more than on the
    // ordinary machine.
    for (int i = 0; i < 1000; ++i)
    {
        profile.SetString("v" + std::to_string(i), "");
    }
    profile.PopTable();
}

// Plays one short match, on an ordinary machine or a strange one, and collects what the script
// heard and the checksums. It returns a value, so it can use EXPECT but not ASSERT.
Course PlayMatch(bool isCampaign, bool isStrange)
{
    TempFolder files;
    files.Write("scenarios/curious.vesk", MakeScript());
    files.Write("text/german/all.txt",
                "5040 Das Dorf\n5239 Orden: %1MEDAL%\n5240 Tag\n1272 %1M% min %2S% s\n");
    if (isStrange)
    {
        // The file that the question with Game_LoadAtmosphere names exists on the strange machine
        // alone.
        files.Write("mine.lua", "");
    }
    // Locals go in reverse order: the match first, then the alias, then the folder it points to.
    const TempAlias data("data", "test", files.path);
    MatchRun run(isStrange ? std::initializer_list<const char*>{"dev", "strange", "locale=german"}
                           : std::initializer_list<const char*>{"locale=english"});
    Plat::Options::Set("vesk", "curious");
    if (isStrange)
    {
        // Time passes and frames are played before the match begins, so the system's clock and the
        // count of frames differ from its first frame on.
        run->clock.now += 600'000'000;
        run.Play(100);
        CampaignState::Get()->SetCampaignForScenario(WorldManager::Get()->GetScenarioDesc("m1", false, -1));
        PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup("medalbps\\village");
        EXPECT_EQ(CampaignState::Get()->AwardMedal(medal, true), CampaignState::Award::Awarded);
        EXPECT_TRUE(tonekit::init({}));
    }
    Course course;
    EXPECT_TRUE(isCampaign ? run.StartMission("m1") : run.StartSkirmish());
    if (isStrange)
    {
        // Comes after the start, as it reaches into the view and the camera of the running match.
        MakeStrange(run);
    }
    // The 34 questions begin once the game time has passed 1, and the ten frames more make room
    // for that wait. The run grows with the list.
    for (size_t frame = 0; frame < std::size(questions) + 10; ++frame)
    {
        run.Play(1);
        course.checksums.push_back(World::Current()->ComputeChecksum());
    }
    LuaConfig& script = run.GetMissionScript();
    EXPECT_TRUE(script.PushTable("answers"));
    for (size_t i = 1; i <= std::size(questions); ++i)
    {
        // Lua counts from 1. The placeholder goes in first, and GetString writes over it if there
        // is an answer.
        script.GetString(std::to_string(i), course.answers.emplace_back("not asked"));
    }
    script.PopTable();
    run.GetMatch().ShutdownGameObj(false); // before its data go
    if (isStrange)
    {
        tonekit::shutdown();
        // These settings are shared by the program, and the next match must find them as they were
        // by default.
        FogOfWarSettings::Get() = {};
    }
    return course;
}
}

TEST(SharedScripts, AreToldTheSameOnEveryMachine)
{
    const Course here = PlayMatch(false, false), there = PlayMatch(false, true);
    EXPECT_EQ(here.checksums, there.checksums);
    for (size_t i = 0; i < std::size(questions); ++i)
    {
        EXPECT_EQ(here.answers[i], there.answers[i]) << questions[i];
        // Two runs that asked nothing would agree as well, so the equality above isn't enough.
        EXPECT_NE(here.answers[i], "not asked") << questions[i];
    }
}

// If this fails, the test above proves nothing.
TEST(SharedScripts, WouldHearSomethingElseInACampaign)
{
    const Course here = PlayMatch(true, false), there = PlayMatch(true, true);
    EXPECT_NE(here.checksums, there.checksums);
    for (size_t i = 0; i < std::size(questions); ++i)
    {
        EXPECT_NE(here.answers[i], there.answers[i]) << questions[i];
    }
}

TEST(SharedScripts, ShowTextsInThePlayersLanguage)
{
    // The left side is worked out by the script and handed to Show, the right side is how the
    // shown text must begin. The first pair leaves the name of the medal open. 3725 seconds are 1
    // hour, 2 minutes and 5 seconds, hence 1:02:05.
    const std::pair<const char*, const char*> texts[] = {
        {"Loc_FormatText1(5239, Vesk_GetMedalName('medalbps\\\\village'))", "You have earned a medal: "},
        {"Loc_FormatText1(5239, 5240)", "You have earned a medal: Day"},
        {"Loc_FormatText1(5239, Loc_FormatTime(3725, true, false))", "You have earned a medal: 1:02:05"},
        {"Loc_ToAnsi(5240) .. ' ' .. Loc_ConvertNumber(3)", "Day 3"},
        {"LOC('soon')", "LOC: soon"},
        {"5240", "Day"},
        {"'$5240'", "Day"},
    };
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish());
    LocString shown;
    // The function writes into shown by reference, and the object has to be kept as long as the
    // script calls it.
    const LuaBinding::Obj show =
        LuaBinding::MakeObj(run.GetMissionScript(), "Show", [&](LocString text) { shown = text; });
    for (const auto& [call, text] : texts)
    {
        EXPECT_TRUE(run.GetMissionScript().RunString(std::string("Show(") + call + ")", false));
        EXPECT_TRUE(Fault::ToNarrow(shown.str()).starts_with(text)) << Fault::ToNarrow(shown.str());
    }
}
