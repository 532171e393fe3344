/*
 * Plays small Lua missions in whole test matches and checks what scripts may do, what stops them
 * and what a saved game keeps. A typical test builds a Mission, which runs a script in the world
 * of its own match, then calls StartScript, lets a number of frames pass and reads the script's
 * global variables back. Eight frames make one second of game time, which many of the expected
 * numbers rest on. For saved games a second Mission runs its script first and the saved state is
 * laid over it, after which both must go on alike. The last test leaves scripts aside and looks at
 * groups and markers directly.
 */
#include <ctime>

#include <gtest/gtest.h>
#include <lua.hpp>

#include "TestMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/script/LuaState.h"
#include "kits/world/vesk/LuaTraits.h"
#include "tests/support/Mutator.h"

using namespace TestMatch;

namespace
{
/// A match with a mission script, and what it reports.
struct Mission : Match
{
    // The top level of the script runs while the object is still being built, so markers, handlers
    // or limits that a test sets afterwards are only met by functions that run later.
    explicit Mission(const char* script)
    {
        vesk = world->GetSimManager().GetVesk();
        // The handlers are set before the script runs, so that an error in its top level is caught
        // too. They hold this object's address, so a Mission must stay where it was built.
        vesk->SetOnFatal([this](const char* text) { errors += text; });
        vesk->GetState()->SetOnPrint([this](const char* text) { printed += text; });
        EXPECT_TRUE(vesk->GetState()->RunString(script, false)) << errors;
    }
    // Gives -999 when the variable holds no number, so a test can tell a variable that was never
    // set from one that is 0. Between PushTable and PopTable it reads a field of that table
    // instead of a global.
    double Number(const char* name)
    {
        double value = -999;
        vesk->GetState()->GetNumber(name, value);
        return value;
    }

    // Borrowed from the world's sim manager, so it is good for as long as the match lives and is
    // not deleted here.
    Vesk* vesk;
    // Both are only appended to, so a test compares all that was told since the mission was built.
    std::string errors, printed;
};

// Takes two digits for each byte, so "4441" becomes 0x44, 0x41. The number of digits must be even,
// as the loop moves on by two and looks for the end only there.
std::vector<uint8_t> FromHex(const char* digits)
{
    std::vector<uint8_t> bytes;
    for (; *digits; digits += 2)
    {
        bytes.push_back(uint8_t(std::stoi(std::string(digits, 2), nullptr, 16)));
    }
    return bytes;
}

// Something an event can wait for, whose end the test decides. It holds a reference to the test's
// flag, so the flag must outlive it, and skipping the film sets that same flag.
struct Film : VeskEventSystem::WaitObject
{
    explicit Film(bool& done) : mDone(done) {}
    bool IsDone() override { return mDone; }
    void Skip() override { mDone = true; }
    bool& mDone;
};
}

TEST(MissionScript, AMissionIsPlayedToItsEnd)
{
    Mission mission(R"(
        function OnInit()
            me, foe = World_GetPlayerAt(1), World_GetPlayerAt(2)
            Rule_AddInterval(Wave, 60)
            Rule_AddInterval(Check, 1)
        end
        function Wave()
            waves = (waves or 0) + 1
            local s = Squad_Spawn("sbps\\rifles", foe, Marker_GetPosition(Marker_Find("wave")))
            Cmd_AttackMove(s, Marker_GetPosition(Marker_Find("village")))
        end
        function Check()
            if not Player_IsAlive(me) then World_SetGameOver()
            elseif World_GetGameTime() > 300 or not Player_IsAlive(foe) then
                Player_SetWon(me) World_SetGameOver()
            end
        end)");
    // The script asks for the markers by name only when Wave runs, so it is enough to add them
    // between loading the script and starting it.
    mission.vesk->GetMarkerManager()->AddMarker("wave", {80, 0, 0}, 5);
    mission.vesk->GetMarkerManager()->AddMarker("village", {0, 0, 0}, 10);
    mission.AddSquad("sbps\\tank", 0, 0, 0);
    mission.AddSquad("sbps\\tank", 0, 0, 10);
    EXPECT_TRUE(mission.vesk->StartScript());
    // 4000 frames are 500 seconds, well past the 300 after which Check ends the match.
    mission.Run(4000);
    EXPECT_EQ(mission.errors, "");
    EXPECT_TRUE(mission.world->IsHalted());
    // Waves come at 60, 120, 180, 240 and 300 seconds. Check needs more than 300, so it ends the
    // match about a second after the fifth.
    EXPECT_EQ(mission.Number("waves"), 5);
    EXPECT_EQ(mission.GetPlayer(0)->GetResult(), int(PlayerResult::Won));
    EXPECT_EQ(mission.GetPlayer(1)->GetResult(), int(PlayerResult::Killed));
}

TEST(MissionScript, AnImportThatLeadsNowhereIsTold)
{
    const Fault::TestLog log;
    Mission mission("");
    std::string warnings;
    mission.vesk->SetOnWarning([&](const char* text) { warnings += text; });
    // Both imports run, because the first one gives false and "or" goes on to the second. The
    // script itself does not fail over it.
    EXPECT_TRUE(
        mission.vesk->GetState()->RunString("again = import('gone.vesk') or import('gone.vesk')", false));
    EXPECT_NE(warnings.find("there is no file 'gone.vesk'"), warnings.npos) << warnings;
    EXPECT_TRUE(log.Contains("there is no file 'gone.vesk'"));
    // The default is true, so this also fails when the variable was never set.
    EXPECT_FALSE(mission.vesk->GetState()->GetBoolean("again", true));
}

TEST(MissionScript, RulesComeAndGoWhileTheyRun)
{
    // A removes itself in its third call and adds C from inside a running rule, so the list of
    // rules changes while it is being gone through. B is added three times with different
    // intervals.
    Mission mission(R"(
        a, b, c = 0, 0, 0
        function A() a = a + 1 if a == 3 then Rule_Remove(A) Rule_AddOneShot(C, 1) end end
        function B() b = b + 1 end
        function C() c = c + 1 end
        function OnInit() Rule_Add(A) Rule_AddInterval(B, 0.5) Rule_Add(B) Rule_AddInterval(B, 0.5) end)");
    mission.vesk->StartScript();
    mission.Run(40);
    EXPECT_EQ(mission.Number("a"), 3);
    // Half a second is 4 frames, so 40 frames make 10 calls. Three separate entries would have
    // made 10 + 40 + 10 = 60.
    EXPECT_EQ(mission.Number("b"), 10) << "added again, a rule only changes its interval";
    EXPECT_EQ(mission.Number("c"), 1);
}

TEST(MissionScript, EventsWaitForTimeAndForFilms)
{
    // Each step is set just before the event goes to sleep or right after it wakes, so the number
    // tells where the event stands.
    Mission mission(R"(
        step = 0
        function OnInit() Event_Start(function()
            step = 1 Wait(1) step = 2 PlayFilm() step = 3 PlayFilm() step = 4
        end) end)");
    bool done = false;
    VeskEventSystem* events = mission.vesk->GetEventSystem();
    // Every call clears the flag before it adds a new film. Without that, the second film would
    // find the flag still set from the first and be over at once.
    const LuaBinding::Obj play = LuaBinding::MakeObj(*mission.vesk->GetState(), "PlayFilm", [&]() {
        done = false;
        events->AddWaitObject(new Film(done));
    });
    events->SetWaitingAllowed(true);
    mission.vesk->StartScript();
    EXPECT_TRUE(events->IsStarted());
    // Wait(1) lasts 8 frames, so the event is still asleep after these and wakes in the ninth.
    mission.Run(8);
    EXPECT_EQ(mission.Number("step"), 1);
    mission.Run(1);
    EXPECT_EQ(mission.Number("step"), 2);
    mission.Run(100);
    EXPECT_EQ(mission.Number("step"), 2) << "the film still runs";
    done = true;
    // The first film is over, so within this one frame the event sets step to 3 and starts the
    // second film, which clears the flag again.
    mission.Run(1);
    EXPECT_EQ(mission.Number("step"), 3);
    // Skip reaches Film::Skip, which sets the flag, so the second film ends without the test
    // touching it.
    events->Skip();
    mission.Run(1);
    EXPECT_EQ(mission.Number("step"), 4);
    EXPECT_FALSE(events->IsStarted());

    // In a match with other machines nobody may wait for a film.
    Fault::TestLog log;
    // From here PlayFilm returns to the script without a wait, so step reaches 5 within one frame,
    // and the log gets a single entry about it.
    events->SetWaitingAllowed(false);
    mission.vesk->GetState()->RunString("Event_Start(function() PlayFilm() step = 5 end)", false);
    mission.Run(1);
    EXPECT_EQ(mission.Number("step"), 5);
    EXPECT_EQ(log.Count(dbChannel("VESK")), 1);
}

TEST(MissionScript, ErrorsNameTheLineAndStopNothing)
{
    Mission mission(R"(
        function Good() good = (good or 0) + 1 end
        function Bad() bad = (bad or 0) + 1 if bad ~= 2 then Entity_GetHealth("x") end end
        Rule_Add(Bad) Rule_Add(Good)
        Event_Start(function() local t = nil t.x = 1 end))");
    mission.Run(9);
    EXPECT_NE(mission.errors.find(":3:"), std::string::npos) << mission.errors;
    EXPECT_NE(mission.errors.find("type expected=Entity, received=string"), std::string::npos)
        << mission.errors;
    EXPECT_NE(mission.errors.find("index local 't'"), std::string::npos) << mission.errors;
    // Good was added after Bad and still runs in all 9 frames, so an error in one rule does not
    // cost the others their turn.
    EXPECT_EQ(mission.Number("good"), 9);
    // Bad fails in its first call, succeeds in its second, and fails in its third and fourth. Only
    // the last two follow each other, so the rule is dropped after 4 calls.
    EXPECT_EQ(mission.Number("bad"), 4) << "twice in a row is once too often";
}

TEST(MissionScript, AnEndlessLoopIsStopped)
{
    // The inner loop sits in a pcall and the outer loop calls it again, so an error that a script
    // could catch would never end it. The same function runs once as a rule and once as an event.
    Mission mission(R"(
        function Loop() while true do pcall(function() while true do end end) end end
        Rule_AddOneShot(Loop, 0) Event_Start(Loop)
        Rule_Add(function() after = 1 end))");
    mission.Run(2);
    EXPECT_NE(mission.errors.find("runs too long"), std::string::npos) << mission.errors;
    // The last rule still gets its turn, so the loop costs its own rule or event and not the whole
    // mission.
    EXPECT_EQ(mission.Number("after"), 1);
    EXPECT_FALSE(mission.vesk->GetEventSystem()->IsStarted());
}

TEST(MissionScript, NoScriptEndsOrHangsTheProgram)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "so slow that the clock ends what would run out of steps";
#endif
    // Each script has a part of the error it must end with. Some burn time inside one library
    // call, where no Lua instructions are counted: 30 times 'a*' followed by 'b' tries a vast
    // number of ways to split 60 letters. Others catch each error and carry on, or fill the
    // memory.
    const struct
    {
        const char *code, *message;
    } attacks[] = {
        {"while true do end", "runs too long"},
        {"while true do coroutine.resume(coroutine.create(function() while true do end end)) end",
         "runs too long"},
        {"local w = coroutine.wrap function f(n) if n > 0 then w(f)(n - 1) w(f)(n - 1) end end f(60)",
         "runs too long"},
        {"local function f() while true do end end xpcall(f, f)", "runs too long"},
        {"Event_Start(function() while true do pcall(function() Wait(1) x = 1 end) end end)",
         "runs too long"},
        {"('a'):rep(60):find(('a*'):rep(30) .. 'b')", "runs too long"},
        {"for x in ('a'):rep(60):gmatch(('[%a_]-'):rep(30) .. 'b') do end", "runs too long"},
        {"('a'):rep(1e5):gsub(('a?'):rep(1e5), '')", "too long"},
        {"(''):rep(2e9)", "runs too long"},
        {"table.insert({}, -2e9, 1)", "runs too long"},
        {"local s = 'x' while true do pcall(function() s = s .. s end) end", "too much memory"},
        {"Rule_Add(function() local kept = {} for i = 1, 1e9 do kept[{}] = kept kept = { kept } end end)",
         "too much memory"},
        {"while true do Event_Start(function() end) end", "too many events"},
    };
    for (const auto& attack : attacks)
    {
        // Reading an unknown global raises an error in this mission, so whatever looks up names in
        // the program has to get past that. Next uses rawset for its own variable, so that no
        // metatable has a say in it.
        Mission mission("setmetatable(_G, { __index = function(_, name) error('no ' .. name) end })"
                        "function Next() rawset(_G, 'after', 1) end");
        mission.vesk->GetState()->RunString(attack.code, false);
        // Some of the scripts only add a rule or an event, and these come to their limit in the
        // frames that follow.
        mission.Run(10);
        EXPECT_NE(mission.errors.find(attack.message), std::string::npos)
            << attack.code << ": " << mission.errors;
        // A function that doesn't exist is no failure, even though the metatable of _G raises an
        // error for its name.
        EXPECT_TRUE(mission.vesk->DoGameSetup("NoSuchFunction"));
        // The state must still run ordinary functions after the script was stopped, also when it
        // was stopped for want of memory.
        EXPECT_TRUE(mission.vesk->DoGameSetup("Next"));
        EXPECT_EQ(mission.Number("after"), 1) << attack.code;
    }
}

// Each of these held a frame for minutes, or the memory it took grew with every frame.
TEST(MissionScript, KeepsNoFrameForLong)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "so slow that the clock ends what would run out of steps";
#endif
#ifdef __SANITIZE_ADDRESS__
    const double longest = 5; // seconds of processor time, most of which the sanitizer takes
#else
    // Processor time rather than time on the wall, so other programs on a busy machine don't make
    // the test fail.
    const double longest = 0.5;
#endif
    // These stay below the limit for a single call, or hide their cost in library calls, so the
    // frame as a whole has to be limited. The first one alone asks for 1000 * 100000 = 100 million
    // rounds of a loop in each frame.
    const struct
    {
        const char *code, *message;
    } attacks[] = {
        // Thousand rules that all stay within what a frame allows
        {"for i = 1, 1000 do Rule_Add(function() for j = 1, 1e5 do local x = i end end) end",
         "runs too long"},
        {"for i = 1, 900 do Event_Start(function() while true do for j = 1, 1e5 do local x = i end Wait(0) "
         "end end) "
         "end",
         "runs too long"},
        // What the hook raises that puts an event to sleep is handled inside the hook
        {"Event_Start(function() xpcall(function() Wait(1) local x = 1 x = 2 end, function() while true do "
         "end end) "
         "while true do end end)",
         "runs too long"},
        {"Rule_Add(function() local s = ('x'):rep(1e6) local t = {[s .. 'a'] = 1, [s .. 'b'] = 1, [s .. 'c'] "
         "= 1} "
         "while true do pairs(t) end end)",
         "runs too long"},
        {"Rule_Add(function() local f, t = pairs({1}) while true do f(t) end end)", "runs too long"},
        {"Rule_Add(function() while true do Squad_Spawn('sbps\\\\rifles', World_GetPlayerAt(1), {0, 0, 0}) "
         "end end)",
         "runs too long"},
        {"Rule_Add(function() for i = 1, 100 do Squad_Spawn('sbps\\\\rifles', World_GetPlayerAt(1), {0, 0, "
         "0}) end end)",
         "too many squads"},
        {"n = 0 Rule_Add(function() while true do n = n + 1 SGroup_Create('g' .. n) end end)",
         "too many groups"},
        {"t = {} for i = 1, 200 do Squad_Spawn('sbps\\\\rifles', World_GetPlayerAt(1), {0, 0, 0}) end "
         "Rule_Add(function() while true do t[#t + 1] = Player_GetSquads(World_GetPlayerAt(1)) end end)",
         "keeps too much memory"},
        {"SGroup_Create(('x'):rep(1e6))", "a text of more than 10000 letters"},
        {"local squads = {} for i = 1, 1e5 do squads[i] = Squad_Spawn('sbps\\\\rifles', "
         "World_GetPlayerAt(1), "
         "{0, 0, 0}) end",
         "runs too long"},
    };
    for (const auto& attack : attacks)
    {
        Mission mission("");
        // The code's own top level is not timed here; the clock starts with the frames that
        // follow.
        mission.vesk->GetState()->RunString(attack.code, false);
        // Each frame is timed for itself, as a rule that was stopped once may come back in the
        // next frame, and things that scripts keep or create pile up from frame to frame.
        for (int frame = 0; frame < 8; ++frame)
        {
            const std::clock_t start = std::clock();
            mission.Run(1);
            EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, longest) << attack.code;
        }
        EXPECT_NE(mission.errors.find(attack.message), std::string::npos)
            << attack.code << ": " << mission.errors;
    }
}

// What single instructions can take is not counted, so it differs between machines.
TEST(MissionScript, NoScriptRunsOnAfterTheClockHasStoppedOne)
{
    // Search empties a table of 131072 entries and then asks for its first key again and again.
    // Each call walks over all the empty places but counts as a few steps, so only the clock can
    // notice it. The pcall would catch an ordinary error.
    Mission mission(R"(
        function Search() for i = 1, 2 ^ 17 do t[i] = nil end while true do pcall(next, t) end end
        t = {} for i = 1, 2 ^ 17 do t[i] = i end
        Rule_Add(Search) Rule_Add(function() after = 1 end))");
    std::string reason;
    // Running out of time is told through this handler and not through the one for errors, which
    // is why errors stays empty below.
    mission.vesk->SetOnHalt([&](const char* text) { reason += text; });
    mission.Run(3);
    EXPECT_NE(reason.find(":2: this takes too long"), std::string::npos) << reason;
    // The first and the last place of the text are the same, so it appears once although three
    // frames were run.
    EXPECT_EQ(reason.find(":2:"), reason.rfind(":2:")) << "told once";
    EXPECT_EQ(mission.errors, "");
    EXPECT_TRUE(mission.vesk->IsHalted());
    // The second rule was added behind Search and still never ran. A script that runs out of steps
    // lets the others go on, but a stop by the clock could come at another place on another
    // machine, so here all scripts end.
    EXPECT_EQ(mission.Number("after"), -999);
}

TEST(MissionScript, LongNamesOfVariablesHoldNothingUp)
{
    // Makes 49 names of 100000 letters each, which differ only in the digits at their end.
    std::string names = "v1";
    for (int i = 2; i <= 50; ++i)
    {
        names += "," + std::string(100'000, 'v') + std::to_string(i);
    }
    // Each of the 20000 functions returns all 50 variables and so holds on to each of them. Going
    // through them by name means a million names, nearly all of them 100000 letters long.
    Mission mission(("-- mission\nlocal " + names +
                     " functions = {} for i = 1, 20000 do functions[i] = function() return " + names +
                     " end end")
                        .c_str());
    std::string reason;
    mission.vesk->SetOnHalt([&](const char* text) { reason += text; });
    // Set after the script was loaded, so the short limit applies to StartScript and not to
    // reading the long text.
    mission.vesk->GetState()->GetData().timeForCall = std::chrono::milliseconds(100);
    const std::clock_t start = std::clock();
    mission.vesk->StartScript();
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 1);
    EXPECT_NE(reason.find("takes too long"), reason.npos) << reason;
}

TEST(MissionScript, OrdinaryPatternsStillMatch)
{
    // Calls in the middle of a list of arguments are cut to their first value: match gives only
    // the quote, and find only where the match begins. For gsub, select picks the number of
    // replacements, one for each of the 2000 repeats.
    Mission mission(R"lua(
        local list = ("12,34,56;"):rep(2000)
        print(select(2, list:gsub("(%d+),(%d+),(%d+);", "%3")), ("f(a(b)c) x"):match("%b()"), ("a.b"):find(".", 1, true),
              ("say 'hi' now"):match("(['\"])(.-)%1"), ("THE (quick)"):find("%f[%l]%l+"), (pcall(string.find, "a", "[a"))))lua");
    // In "THE (quick)" the first small letter after something else is the sixth, and the
    // unfinished set "[a" makes find fail, hence false.
    EXPECT_EQ(mission.printed, "2000\t(a(b)c)\t2\t'\t6\tfalse");
}

TEST(MissionScript, MayCallTheStepOfPairsItself)
{
    Mission mission("");
    World::SetCurrent(mission.world);
    // The extra brackets keep only the step function out of what pairs returns. Called without a
    // table it must fail in an orderly way; called with a table other than the one given to pairs,
    // it gives that table's first key.
    EXPECT_TRUE(mission.vesk->GetState()->RunString(
        "print(tostring(pcall((pairs({ 1 })))), (pairs({ 1 })({ 'one' })))", false));
    EXPECT_EQ(mission.printed, "false\t1");
}

// What scripts could learn from memory addresses, table layout or the clock would differ between peers.
TEST(MissionScript, SeesTheSameWorldOnEveryPeer)
{
    // Goes through what could tell two machines apart: the order of keys, the text of tables and
    // functions, random numbers, and the length of lists with holes, for which Lua may give any of
    // several answers depending on how the table has grown.
    const char* const script = R"(
        local t = { [3] = 1, zebra = 1, apple = 1, [1] = 1, [true] = 1, [2.5] = 1 }
        t[World_GetPlayerAt(2)] = 1 t[World_GetPlayerAt(1)] = 1
        for k in pairs(t) do print(type(k) == "userdata" and "player" or tostring(k), " ") end
        for k in pairs(t) do t[k] = nil end
        print(tostring(next(t)), " ", tostring({}), " ", tostring(print), " ")
        print(math.random(1000), " ", math.random(5, 6) >= 5, " ", tostring(os), tostring(io))
        print(" ", pcall(function() for k in pairs({ [{}] = 1 }) do end end))
        print(tostring(setmetatable({}, { __metatable = { __tostring = true } })))
        for i = 1, 40 do -- lists with holes, which other keys make grow or not
            local t = { a = 1, b = 1, c = 1, d = 1, e = 1, f = 1, g = 1, h = 1, i = 1, j = 1, k = 1, l = 1 }
            t[1], t[2], t[4], t[8] = 1, 1, 1, 1
            for _, key in ipairs { "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l" } do t[key] = nil end
            t[{}] = 1
            print(#t)
        end)";
    // The second mission first makes 1000 tables, so later ones lie at other addresses. Whatever
    // depends on an address would then show up as a difference in the printed text.
    Mission a(""), b("filler = {} for i = 1, 1000 do filler[i] = { i } end");
    a.world->GetSimManager().UnLockRandom();
    b.world->GetSimManager().UnLockRandom();
    // Two worlds exist at the same time, so each is made the current one before its script asks
    // for players or random numbers.
    World::SetCurrent(a.world);
    EXPECT_TRUE(a.vesk->GetState()->RunString(script, false)) << a.errors;
    World::SetCurrent(b.world);
    EXPECT_TRUE(b.vesk->GetState()->RunString(script, false)) << b.errors;
    EXPECT_EQ(a.printed, b.printed);
    std::string text;
    for (const char c : a.printed)
    {
        // Leaves only the spaces that the script prints itself, so the expected texts below don't
        // depend on how print separates its arguments and lines.
        if (c != '\t' && c != '\n')
        {
            text += c;
        }
    }
    // Numbers come first by size, then strings by alphabet, then booleans, and players last,
    // whatever order the keys were put in.
    EXPECT_EQ(text.substr(0, text.find("player")), "1 2.5 3 apple zebra true ") << a.printed;
    // After the loop has cleared the table, next gives nil. A table and a function are written as
    // their bare type, without an address.
    EXPECT_NE(text.find("nil table function "), std::string::npos) << a.printed;
    // os and io don't exist for scripts. The false comes from pairs over a table that has a table
    // as key: there is no order for it that all machines would share, so it is an error.
    EXPECT_NE(text.find("nilnil false"), std::string::npos) << a.printed;
}

TEST(MissionScript, ALoadedScriptGoesOnAsTheSavedOne)
{
    // Covers what is easily lost on the way: a variable only local functions know, two names for
    // one table, a table that contains itself, and a function that is a field and a rule at once.
    const char* const script = R"(
        local hidden, list = 0, { "x" }
        gone = 5
        state = { count = 0, Tick = function() state.count = state.count + 1 end }
        alias = state
        local function Secret() hidden = hidden + 1 sum = hidden end
        function OnInit()
            inits = (inits or 0) + 1
            Rule_Add(state.Tick) Rule_AddInterval(Secret, 1)
            hero = Squad_Spawn("sbps\\rifles", World_GetPlayerAt(1), {0, 0, 0})
            group = SGroup_Create("heroes") SGroup_Add(group, hero)
            state.self = state state.where = {1, {2}} list[2] = "y" gone = 1
        end
        function OnGameRestore()
            restored = SGroup_Count(group) + #list + state.where[2][1]
            same = alias == state and state.self == state and #Player_GetSquads(World_GetPlayerAt(1)) == 1
        end)";
    Mission original(script);
    original.vesk->StartScript();
    original.Run(20);
    // The script sets this variable to 5 at its top level, so the loaded mission has it before the
    // saved game comes. Loading must take it away again and not just write the values that were
    // saved.
    original.vesk->GetState()->RunString("gone = nil", false);
    const std::vector<uint8_t> saved = Save(original);

    Mission loaded(script);
    Load(loaded, saved);
    // Calls OnGameRestore after the saved values are in place, as that function counts the group
    // and compares the tables.
    loaded.vesk->DoGameRestore();
    // Called as for a new mission, but the saved state says that OnInit has already run, so inits
    // stays 1.
    loaded.vesk->StartScript();
    original.Run(20);
    loaded.Run(20);
    EXPECT_EQ(loaded.errors, "");
    EXPECT_EQ(loaded.Number("inits"), 1) << "a restored mission does not begin again";
    // One squad in the group, two entries in the list, and the 2 from the inner table of
    // state.where.
    EXPECT_EQ(loaded.Number("restored"), 1 + 2 + 2);
    EXPECT_TRUE(loaded.vesk->GetState()->GetBoolean("same", false));
    EXPECT_EQ(loaded.vesk->GetState()->GetType("gone"), LuaConfig::Nil);
    EXPECT_EQ(loaded.Number("sum"), original.Number("sum"));
    // Secret runs once in 8 frames, and 20 frames before the save plus 20 after it make 5 calls.
    // Its interval must go on from where it was: two halves of 20 frames, each counted from zero,
    // would give only 4.
    EXPECT_EQ(loaded.Number("sum"), 5);
    EXPECT_EQ(loaded.GetChecksum(), original.GetChecksum());
    // Makes Number read the fields of state until PopTable. Tick runs every frame, so 40 frames
    // have raised count to 40.
    loaded.vesk->GetState()->PushTable("state");
    EXPECT_EQ(loaded.Number("count"), 40);
    loaded.vesk->GetState()->PopTable();
}

TEST(MissionScript, MayDrawRandomNumbersWhenItGoesOn)
{
    // The range holds a single number, so the result is known without knowing the random numbers.
    Mission mission("function OnGameRestore() number = World_GetRand(5, 5) end");
    mission.world->SetDeveloperChecks(true); // which end the program when they come at a wrong time
    mission.vesk->DoGameRestore();
    EXPECT_EQ(mission.Number("number"), 5);
}

TEST(MissionScript, SavesTablesAsKeysAndCallsNoMetatables)
{
    // The field of holder has a zero byte in its name, and the metatable leaves a mark and raises
    // an error as soon as somebody reads a missing field the ordinary way.
    const char* const script = R"(
        town, seen = { name = "town" }, {}
        function IsSeen(t) return seen[t] end
        holder = setmetatable({ ["a\0b"] = {} }, { __index = function() called = true error("called") end }))";
    Mission original(script);
    // The table { 5 } can be reached only as a key of seen, so saving must follow keys as well as
    // values.
    original.vesk->GetState()->RunString("seen[town] = 1 seen[print] = 1 seen[{ 5 }] = town", false);
    const std::vector<uint8_t> saved = Save(original);
    // Saving has read holder without asking its metatable, or the variable would be set by now.
    EXPECT_EQ(original.vesk->GetState()->GetType("called"), LuaConfig::Nil);

    Mission loaded(script);
    Load(loaded, saved);
    // Finds the entry only if the key in seen and the global town are one and the same table after
    // loading, not two equal ones.
    loaded.vesk->GetState()->RunString("number = IsSeen(town)", false);
    EXPECT_EQ(loaded.Number("number"), 1) << loaded.errors;
}

// One key leads to the next, so names take a look at everything for each of them.
TEST(MissionScript, ManyTablesAsKeysDontCostTheImportsOfTheMatch)
{
    // Each table of the chain is found only through the one before it, so 64 rounds are needed to
    // name them all, and the 10000 other tables make every round dear.
    const char* const script = R"(
        first, links, others = {}, {}, {}
        local key = first
        for i = 1, 64 do links[key] = {} key = links[key] end
        for i = 1, 10000 do others[i] = {} end
        function OnInit() import("more.vesk") end)";
    Mission original(script), loaded(script);
    for (const Mission* mission : {&original, &loaded})
    {
        // Both need the directory before anything else happens: the original imports in OnInit,
        // and the loaded mission imports the same file while it loads.
        mission->vesk->SetScriptDirectory("DATA:Scripts", "");
        mission->vesk->GetState()->GetData().timeForCall = std::chrono::minutes(1); // steps are counted here
    }
    original.vesk->StartScript();
    Load(loaded, Save(original));
    // StartScript is not called on this one, so the function and the running rule of the imported
    // file can only come from loading.
    loaded.Run(5);
    EXPECT_EQ(loaded.errors, "");
    EXPECT_EQ(loaded.vesk->GetState()->GetType("K"), LuaConfig::Function);
    EXPECT_GE(loaded.Number("d"), 0) << "the rule of the imported file goes on";
}

// Dumps of two machines are compared, whose tables lie at other addresses.
TEST(MissionScript, TwoMachinesWriteTheSame)
{
    // Builds the same tables after a different past and returns the bytes of what peers compare.
    // The script given first changes only where in memory the later tables lie.
    const auto write = [](const char* before) {
        Mission mission(before);
        // Twenty tables and three of the program's functions serve as keys, so the order in which
        // they are written must not come from their addresses. Setting waste to nil makes the
        // variables of both missions equal.
        mission.vesk->GetState()->RunString("towns, seen, waste = {}, {}, nil "
                                            "for i = 1, 20 do towns[i] = { i } seen[towns[i]] = i end "
                                            "seen[pairs] = 1 seen[print] = 2 seen[next] = 3",
                                            false);
        std::vector<uint8_t> bytes;
        RamStream stream(bytes);
        Chunky out(stream);
        mission.vesk->WriteComparedState(out);
        return bytes;
    };
    // The second run leaves 999 tables behind, 333 of them dropped one by one so that there are
    // gaps between the others.
    EXPECT_EQ(write(""), write("waste = {} for i = 1, 999 do waste[i] = { i } end "
                               "for i = 1, 999, 3 do waste[i] = nil end"));
}

TEST(MissionScript, TablesKeepTheirFunctionsWhereverTheyAre)
{
    // OnInit moves things away from where the script first put them: the old towns[1] lives on
    // only as current, and its place is taken by a new table with another function. Town is also
    // kept under odd keys, such as a name with a dot and a number.
    const char* const script = R"(
        local function Two() return 2 end
        local hidden = { { Count = function() return 4 end } }
        Town = { Ask = function(town) return town.number end }
        Town.__index, _G["a.b"], _G[""], _G[7] = Town, { Town }, { Town }, { Town }
        towns = { { name = "ford", Count = function() return 1 end }, { Count = Two } }
        function OnInit()
            current, asked = towns[1], { [towns[2]] = 3 }
            towns[1] = { Count = Two }
            again, first = setmetatable({ number = 5 }, Town), hidden[1]
        end
        function Check()
            return current.Count() .. current.name .. asked[towns[2]] .. towns[1].Count() .. towns[2].Count() ..
                again:Ask() .. first.Count() .. tostring(first == hidden[1] and towns[1].name == nil)
        end)";
    Mission original(script);
    original.vesk->StartScript();
    const std::vector<uint8_t> saved = Save(original);
    Mission loaded(script);
    Load(loaded, saved);
    Mission again(script);
    // Saves the loaded mission once more, as a function could survive the first journey and yet be
    // filed under a wrong name for the second.
    Load(again, Save(loaded));
    for (const Mission* mission : {&original, &loaded, &again})
    {
        mission->vesk->GetState()->RunString("print(Check())", false);
        // Read piece by piece: 1 and ford from current, 3 from asked, 2 and 2 from the two towns,
        // 5 from Ask through the metatable, 4 from the hidden table, and true for the comparison.
        EXPECT_NE(mission->printed.find("1ford32254true"), std::string::npos)
            << mission->printed << mission->errors;
    }
}

// The next mission of a campaign may go on in the world of the last one, and missions are mended.
TEST(MissionScript, ASavedGameLeavesOtherFilesTheirFunctions)
{
    Mission original(R"(
        function Help() return 1 end
        function Wave() end
        local help = Help
        function Check() return help() end
        function OnInit() last = Wave end)");
    original.vesk->StartScript();
    const std::vector<uint8_t> saved = Save(original);
    // Another file with the same names: Help does something else here, and last is a function of
    // its own, while there is no Wave that the saved value of last could lead to.
    Mission loaded(R"(
        local help = function() return 5 end
        function Check() return help() end
        function Help() return 2 end
        function last() return 3 end)");
    Load(loaded, saved);
    loaded.vesk->GetState()->RunString("number = Help() * 10 + last()", false);
    // 2 * 10 + 3, so both names still lead to the functions of this file and not to anything from
    // the saved game.
    EXPECT_EQ(loaded.Number("number"), 23) << loaded.errors;
}

TEST(MissionScript, ASavedGameGoesOnInMendedFiles)
{
    // The two places are filled by Format, so the text may hold no other percent signs.
    const char* const script = R"(
        local count, list = 0, {}
        local function Secret() %s count = count + 1 list[#list + 1] = count end
        function Tell() print(count, #list) end
        %s
        function OnInit() Rule_Add(Secret) end)";
    Mission original(Fault::Format(script, "", "").c_str());
    original.vesk->StartScript();
    original.Run(5);
    const std::vector<uint8_t> saved = Save(original);
    const char* const mended = R"(
        local name = "new"
        %s)";
    // The mended file has a new variable in front, one more variable used inside Secret, and a new
    // function behind it. The saved rule must still find Secret, and its count and list must reach
    // the right variables.
    const std::string inner = Fault::Format(script, "local n = name", "function Begin() Secret() end");
    Mission loaded(Fault::Format(mended, inner).c_str());
    Load(loaded, saved);
    loaded.Run(5);
    loaded.vesk->GetState()->RunString("Tell()", false);
    // Five frames before the save and five after it. If a variable were matched to the wrong one,
    // one of the two numbers would begin again or the script would report an error.
    EXPECT_EQ(loaded.printed + loaded.errors, "10\t10");
}

// A follow-up goes on in the world of the last mission, with its script's data; a saved game of it loads the
// follow-up's files only.
TEST(MissionScript, ASavedFollowUpKeepsWhatTheLastMissionHasLeft)
{
    // After five frames held is 5 and Camp.size is 1 + 5 = 6, and both must reach the next mission
    // along with places.
    const char* const first = R"(
        local waves = 0
        Camp = { size = 1, Grow = function(camp) camp.size = camp.size + 1 end }
        function Wave() waves = waves + 1 held = waves Camp:Grow() end
        function OnInit() places = { 10, 20 } Rule_Add(Wave) end)";
    const char* const next = R"(
        local count = 0
        function Check() count = count + places[1] sum = count + held + Camp.size end
        function OnInit()
            local n = 0
            Rule_Add(Check) Rule_Add(function() n = n + 1 places[1] = n end)
        end)";
    Mission original(first);
    original.vesk->StartScript();
    original.Run(5);
    // Prepares the same world for the follow-up. Wave does not run any more after it, as held and
    // Camp.size keep their values in the sum below.
    original.world->PrepareCounterattack();
    original.vesk->GetState()->RunString(next, false);
    original.vesk->StartScript();
    original.Run(5);
    const std::vector<uint8_t> saved = Save(original);
    // Only the follow-up's script is run here, so the values of the first mission have to come out
    // of the saved game.
    Mission loaded(next);
    Load(loaded, saved);
    original.Run(5);
    loaded.Run(5);
    EXPECT_EQ(original.errors + loaded.errors, "");
    // Check runs before the rule that changes places[1], so in ten frames it adds 10 first and
    // then 1 to 9, which is 55. The 5 is held and the 6 is Camp.size.
    EXPECT_EQ(original.Number("sum"), (10 + 45) + 5 + 6);
    EXPECT_EQ(loaded.Number("sum"), original.Number("sum"));
}

// Written by the two programs before version 3, ten frames after the beginning.
TEST(MissionScript, OlderSavedGamesGoOn)
{
    const struct
    {
        const char *name, *bytes;
    } saves[] = {
        {"version 1",
         "4441544144415441010000003001000000000000010204000000546f776e05020400000073697a65010000000000"
         "00264000020500000066697273740501000000000000f03f02010000007801000000000000004006000000000002"
         "04000000686f6d650501000000000000f03f010000000000004e400002020000006d650801e80300000206000000"
         "7461726765740501000000000000f03f010000000000001c400000060000004f6e496e697401000000040000006c"
         "69737406010000000400000054656c6c0100000005000000636f756e7401000000000000f03f0400000054656c6c"
         "02000000040000006c697374060100000004000000576176650100000005000000636f756e7401000000000000f0"
         "3f000000000200000009000000546f776e2e5469636b010000000b00000000040000005761766508000000100000"
         "0000"},
        {"version 2",
         "44415441444154410200000092010000000000000102060000004f6e496e69740a060000004f6e496e6974020400"
         "000054656c6c0a0400000054656c6c0204000000546f776e0b04000000546f776e02040000005469636b0a090000"
         "00546f776e2e5469636b020400000073697a65010000000000002640000204000000576176650a04000000576176"
         "65020500000066697273740c01000000000000f03f02010000007801000000000000004006000000000002040000"
         "00686f6d650c01000000000000f03f010000000000004e400002020000006d650801e80300000206000000746172"
         "6765740c01000000000000f03f010000000000001c400000060000004f6e496e697401000000040000006c697374"
         "06010000000400000054656c6c0100000005000000636f756e7401000000000000f03f0400000054656c6c020000"
         "00040000006c697374060100000004000000576176650100000005000000636f756e7401000000000000f03f0000"
         "000002000000120000004f6e496e69745e6c69737423322e5469636b010000000b00000000040000005761766508"
         "0000001000000000"},
    };
    for (const auto& save : saves)
    {
        std::vector<uint8_t> bytes = FromHex(save.bytes);
        // home and target begin as one table, and OnInit gives target a new one. After loading
        // they must be two, while list and first must still be one.
        Mission loaded(R"(
            local count, list = 0, { "x" }
            Town = { size = 1, Tick = function() Town.size = Town.size + 1 end }
            home = { 60 } target = home
            function Wave() count = count + 1 end
            function Tell() return count, list end
            function OnInit()
                Rule_Add(Town.Tick) Rule_AddInterval(Wave, 1)
                list[2] = Town first = list target = { 7 } me = World_GetPlayerAt(1)
            end)");
        RamStream stream(bytes);
        Chunky in(stream);
        loaded.vesk->Load(in);
        loaded.vesk->StartScript();
        loaded.Run(20); // the rules wait for the frames after the tenth
        loaded.vesk->GetState()->RunString("local count, list = Tell() print(Town.size, count, list == first "
                                           "and list[2] == Town, home[1], target[1], "
                                           "Player_GetTeam(me))",
                                           false);
        // Town.size begins at 1 and grows for ten frames before the save and ten after it, which
        // makes 21. Wave is due every 8 frames, so it has run twice by frame 20.
        EXPECT_EQ(loaded.printed + loaded.errors, "21\t2\ttrue\t60\t7\t0") << save.name;
    }
}

// Version 3 took what stands behind a wrapped function for the program's, and left numbers, names and texts
// out of the checksums of functions that were made in the match.
TEST(MissionScript, SavedGamesOfVersion3GoOn)
{
    // The script puts its own function in place of one of the program's and calls the old one
    // through a local variable, so behind the program's name there is now a function of the script
    // that has variables of its own.
    Mission loaded(R"(
        local waves, kept = 0, { "x" }
        local count = World_GetPlayerCount
        function World_GetPlayerCount() last = kept return count() end
        function Tell() return waves, last end
        function OnInit()
            World_GetPlayerCount()
            Rule_Add(function() waves = waves + 1 end)
        end)");
    std::vector<uint8_t> bytes =
        FromHex("444154414441544103000000c30000000000000001010000001b060000004f6e496e69740100000000000000307f"
                "f2551402060000004f6e496e69741a060000004f6e496e6974020400000054656c6c1a0400000054656c6c020400"
                "00006c617374161a0000005e576f726c645f476574506c61796572436f756e745e6b657074000500000077617665"
                "73000000000100000000000024400000000017000000000500000077617665730000000000000000170000000005"
                "000000776176657300000000000000001700000000010000000b0000000000");
    RamStream stream(bytes);
    Chunky in(stream);
    loaded.vesk->Load(in);
    loaded.Run(20);
    // The call in the middle sets last to kept anew. The comparison then holds only if the loaded
    // last was already the very table that kept holds.
    loaded.vesk->GetState()->RunString("local waves, last = Tell() World_GetPlayerCount() "
                                       "print(waves, last[1], select(2, Tell()) == last)",
                                       false);
    EXPECT_EQ(loaded.printed + loaded.errors, "20\tx\ttrue"); // the rule waits for the frames after the tenth
}

// A saved game may come from somebody else: whatever its bytes are, it is loaded or refused.
TEST(MissionScript, ConstantsOfLibrariesDontTravelInSavedGames)
{
    // Stands for a library whose constants may change from one program to the next, so its number
    // can be altered between the two missions.
    struct Limits : LuaLibrary
    {
        bool RegisterFunctions(LuaConfig& state) override
        {
            state.SetNumber("LIMIT", limit);
            return true;
        }
        double limit = 1;
    } library;
    // The manager is given the address of a local object, so the library has to be taken out again
    // before this test returns.
    LuaLibMan::AddLibrary("limits", &library);
    {
        Mission original("waves = 3");
        original.vesk->GetState()->RegisterLibrary("limits");
        const std::vector<uint8_t> saved = Save(original);

        library.limit = 2;
        Mission restored("");
        restored.vesk->GetState()->RegisterLibrary("limits");
        // The library is registered before loading, so a saved LIMIT of 1 would overwrite the 2 if
        // it were written at all.
        Load(restored, saved);
        EXPECT_EQ(restored.Number("waves"), 3);
        EXPECT_EQ(restored.Number("LIMIT"), 2);
    }
    // Comes after the inner block, when both missions that use the library are gone.
    LuaLibMan::RemLibrary("limits", &library);
}

TEST(MissionScript, AMutatedStateIsRefusedOrRuns)
{
    // Holds a bit of all that can be saved: nested and shared tables, functions that share a
    // variable, a metatable, changes to a library's table, a rule and an imported file. Damage can
    // so reach many ways of reading.
    const char* const script = R"(
        t = { 1, { 2, 'three' }, n = { a = true } } x = t
        function F() return t end
        function OnInit()
            local n, more = 0, function() return F() end
            count, list = function() n = n + 1 return more end, setmetatable({}, { __index = t })
            Rule_Add(function() list[n] = count() end)
            math.kept, math.abs = t, count
            import("more.vesk")
        end)";
    Mission original(script);
    original.vesk->SetScriptDirectory("DATA:Scripts", "");
    original.vesk->StartScript();
    original.Run(3);
    std::vector<uint8_t> bytes;
    {
        RamStream stream(bytes);
        Chunky out(stream);
        original.vesk->Save(out);
    }
    Fault::TestLog log;
    int refused = 0;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(1500); ++round)
    {
        std::vector<uint8_t> damaged = mutator.Mutate(bytes, 20);
        Mission victim(script);
        victim.vesk->SetScriptDirectory("DATA:Scripts", "");
        lua_State* L = victim.vesk->GetState()->GetLuaState();
        // Anything that loading has made but not yet tied to the state is then collected while it
        // is still needed, which would otherwise happen too rarely to show.
        lua_gc(L, LUA_GCSETPAUSE, 0); // it collects all the time: whole rounds, or small steps
        lua_gc(L, LUA_GCSETSTEPMUL, mutator.Pick(2) ? 0 : 50);
        RamStream stream(damaged);
        Chunky in(stream);
        try
        {
            victim.vesk->Load(in);
        }
        catch (const fs::StreamException&)
        {
            // This is the one exception by which loading may refuse. Any other leaves the loop and
            // fails the test.
            ++refused;
        }
        // Runs after a refusal too, as the mission is then left with whatever had been loaded up
        // to that point and must still stand a frame.
        victim.Run(1);
    }
    // Without this the test would also pass if the damage never reached anything that is checked.
    EXPECT_GT(refused, 20);
}

// The program's own functions keep addresses in variables that have no name.
TEST(MissionScript, ASavedGameCantChangeTheProgramsFunctions)
{
    // Written by hand, since the program itself would not save such a state: it claims to know a
    // variable inside the program's own function pairs and gives it a new value.
    RamStream stream;
    Chunky out(stream);
    out.WriteDataChunk(DataChunkId, 1);
    out.WriteBool(true);
    out.WriteU8(0); // no global variables
    out.WriteString(std::string_view("pairs"));
    out.WriteU32(1); // its first variable
    out.WriteString(std::string_view());
    out.WriteU8(8); // a handle of a thing
    out.WriteU8(1);
    out.WriteU32(0x41414141);
    out.WriteString(std::string_view());
    out.WriteU32(0); // no rules
    out.PopChunk();

    Mission mission("function Count() for _ in pairs({ 1, 2 }) do n = (n or 0) + 1 end end");
    stream.SetPosition(0);
    Chunky in(stream);
    mission.vesk->Load(in);
    EXPECT_TRUE(mission.vesk->DoGameSetup("Count")) << mission.errors;
    // pairs still goes through both entries, so the value meant for its variable was not put
    // there.
    EXPECT_EQ(mission.Number("n"), 2);
}

// Each takes memory before it is looked at.
TEST(MissionScript, RefusesTooManyRulesBeforeItReadsThem)
{
    RamStream stream;
    Chunky out(stream);
    out.WriteDataChunk(DataChunkId, 4);
    out.WriteBool(true);
    out.WriteU32(0); // no imports
    out.WriteU32(5000);
    // The 5000 entries really are there, so the refusal can't come from the data ending too early.
    for (int i = 0; i < 5000; ++i)
    {
        out.WriteU8(20); // no function any more
    }
    out.PopChunk();

    Mission mission("");
    stream.SetPosition(0);
    Chunky in(stream);
    EXPECT_THROW(mission.vesk->Load(in), fs::StreamException);
    // Far fewer bytes were read than the 5000 entries take, so it was the number of rules that was
    // refused, before any room was made for them.
    EXPECT_LT(stream.GetPosition(), 100);
}

TEST(MissionScript, SavesNoMoreThanItHolds)
{
    // In memory there is one text of 100000 letters with 2000 references to it. Written out once
    // for each reference it would be 200 million letters, so a small state can make a huge saved
    // game.
    Mission mission("local text = ('x'):rep(1e5) t = {} for i = 1, 2000 do t[i] = text end");
    RamStream stream;
    Chunky out(stream);
    EXPECT_THROW(mission.vesk->Save(out), fs::StreamException);
    EXPECT_TRUE(mission.vesk->IsTooMuchToSave());
}

TEST(Groups, ForgetTheDeadAndSurviveSaving)
{
    Match match;
    Vesk& vesk = *match.world->GetSimManager().GetVesk();
    Squad* squad = match.AddSquad("sbps\\rifles", 0, 0, 0);
    EGroup* group = vesk.GetEGroupManager()->CreateGroup("men");
    // Asking for a name a second time gives the group that exists, while FindGroup makes none and
    // returns null.
    EXPECT_EQ(vesk.GetEGroupManager()->CreateGroup("men"), group);
    EXPECT_EQ(vesk.GetEGroupManager()->FindGroup("others"), nullptr);
    // A copy of the squad's list, so it still names all the men once some of them are dead.
    const std::vector<Entity*> men = squad->GetEntities();
    // Added from last to first, and the first man twice, yet the group must list them in the
    // squad's order and each of them once.
    for (size_t i = men.size(); i-- > 0;)
    {
        group->AddEntity(men[i]);
    }
    group->AddEntity(men[0]);
    EntityGroupTemp members;
    group->GetAllEntities(members);
    EXPECT_EQ(std::vector<Entity*>(members), men);
    men[1]->Kill();
    group->GetAllEntities(members);
    // The same container is filled a second time, so the 3 also shows that the old members are
    // cleared out of it first.
    EXPECT_EQ(members.size(), 3u);
    for (Entity* man : men)
    {
        // The second man is already dead and is killed again here, which must do no harm to the
        // group.
        man->Kill();
    }
    EXPECT_TRUE(group->Empty());

    MarkerObj* marker = vesk.GetMarkerManager()->AddMarker("gate", {10, 0, 10}, 5);
    // 3 and 4 away on the ground make a distance of exactly 5, so the edge still counts, and the
    // height of 99 does not. The next point is 4 and 4 away, about 5.7, and lies outside.
    EXPECT_TRUE(marker->IsNear({13, 99, 14}));
    EXPECT_FALSE(marker->IsNear({14, 0, 14}));
    // A centre, half the length of each side, and the two directions of the sides. From 10 it
    // reaches 8 along x but only 1 along z.
    marker->SetProximityRect({{10, 10}, {8, 1}, {1, 0}, {0, 1}});
    EXPECT_TRUE(marker->IsNear({17, 0, 10}));
    // Only 2 away from the centre and so inside the old radius of 5, which shows that the
    // rectangle has replaced the circle.
    EXPECT_FALSE(marker->IsNear({10, 0, 12}));

    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    vesk.GetMarkerManager()->SaveMarkers(out);
    RamStream again(bytes);
    Chunky in(again);
    // A manager without a world, so everything it knows about the gate must have come from the
    // saved bytes.
    MarkerManager copy;
    copy.LoadMarkers(in, false);
    ASSERT_NE(copy.FindMarker("gate"), nullptr);
    EXPECT_EQ(copy.FindMarker("gate")->GetProximityType(), 1);
    // The same point as before, which tells that the sides of the rectangle were saved too and not
    // only its type.
    EXPECT_FALSE(copy.FindMarker("gate")->IsNear({10, 0, 12}));
}
