// Maps come from anybody, and their scripts with them.

#include "MatchRun.h"

#include <set>

#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

TEST(MutatedScripts, OfMissionsAreRefusedOrPlayed)
{
    TempFolder files;
    Mutator mutator;
    int played = 0;
    // The remainder goes through the four missions in turn, so round 5 changes m2 again, each time
    // with other mutations.
    for (int round = 0; round < Mutator::Rounds(12); ++round)
    {
        const std::string mission = std::array{"m1", "m2", "m3", "k1"}[round % 4],
                          file = "Scenarios/SP/" + mission + ".vesk";
        // The changed script keeps its relative path in a folder of its own, and the alias below
        // offers that folder to the program. The sample itself stays as it was.
        files.Write(file, mutator.MutateText(ReadSample(WrittenDataFolder() + "/" + file)));
        MatchRun run;
        // Declared after the run, so it is taken away before the program ends.
        const TempAlias data("data", "test", files.path);
        ASSERT_TRUE(run.StartMission(mission.c_str()));
        for (int i = 0; i < 30 && !run.GetMatch().IsMatchOver(); ++i)
        {
            run.GetMatch().SetPaused(false, true); // as errors have it
            run.Play(10);
        }
        // Counts the rounds that got beyond frame 100. At least one must, or the test would pass
        // with scripts that are all refused.
        played += run.GetMatch().GetCurrentFrame() > 100;
        run.GetMatch().ShutdownGameObj(false); // before its data go
    }
    EXPECT_GT(played, 0);
}

TEST(MutatedScripts, CallAnyFunctionWithAnything)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "the thread sanitizer keeps memory for each Lua error: 20 GB here";
#endif
    // Try begins without arguments and learns from each error which parameter was wrong. It puts
    // the next value there and calls again, up to 60 times, until the call succeeds or fails for
    // another reason. Starting from 5, the first value tried is number 6, -1e30; after number 29
    // it begins again at 1. Six arguments are always passed, with nil for those not yet filled.
    constexpr const char* values = R"(
        odd = { 0, 1, -1, 2.5, 1e9, -1e30, 0/0, 1/0, '', 'village', '../x', '%s%n', 'sbps\\halvorn\\tank',
            'ebps\\halvorn\\tank', 'medalbps\\village', true, false, {}, { 1, 2, 3 }, { 0/0, 1e30, 0 }, { {} }, print,
            me, foe, Marker_Find('village'), Player_GetSquads(me), Player_GetSquads(foe)[1], SGroup_Create('men'),
            EGroup_Create('things') }
        function Try(call, number) -- where a value has the wrong type, others are tried
            local arguments = {}
            for i = 1, 60 do
                local isGood, problem = pcall(call, unpack(arguments, 1, 6))
                local wrong = tostring(problem):match('Invalid parameter (%d+)')
                if isGood or not wrong then return end
                number = number % #odd + 1
                arguments[tonumber(wrong)] = odd[number]
            end
        end)";
    // Left out because they would end the match and cut the round short.
    const std::set<std::string> endTheMatch = {"Misc_AbortToFE", "World_SetGameOver", "Player_Kill",
                                               "Mission_Win"};
    MatchRun run;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(4); ++round)
    {
        ASSERT_TRUE(run.StartMission("m2"));
        run.Play(2);
        // Gathered before the values are loaded, so Try itself isn't among the functions called.
        std::vector<std::string> functions;
        LuaConfig& script = run.GetMissionScript();
        for (auto entry = script.IterateBegin(); entry != script.IterateEnd(); ++entry)
        {
            if (entry.GetType() == LuaConfig::Function && !endTheMatch.contains(entry.GetName()))
            {
                functions.push_back(entry.GetName());
            }
        }
        ASSERT_GT(functions.size(), 100u);
        for (int call = 0; call < 3000 && !run.GetMatch().IsMatchOver(); ++call)
        {
            // Renewed every 50 calls, beginning with the first, as the calls may overwrite these
            // globals or remove the squads and groups in them.
            if (call % 50 == 0)
            {
                run.GetMatch().SetPaused(false, true); // as errors have it
                run.Play(1);
                EXPECT_TRUE(run.GetMissionScript().RunString(values, false));
            }
            // The second number is where Try starts in the list, which has 29 values.
            const std::string code = "Try(" + functions[mutator.Pick(functions.size())] + ", " +
                                     std::to_string(mutator.Pick(29)) + ")";
            run.Run("Vesk_DoString([[" + code + "]])");
        }
    }
}
