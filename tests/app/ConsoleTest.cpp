/*
 * Works the console as a user does, with keys and typed text, and looks for the results in the Lua
 * state, the edit line or the output. The fixture starts the program and opens the console, so
 * each test begins with it open. Press runs a frame after the key so that the program takes it in,
 * and Enter types a line and sends it off in the same way. Some tests also call the console
 * directly, for modifiers or for commands that come from elsewhere.
 */
#include "RunningApp.h"

#include "app/console/Console.h"
#include "app/console/LuaWatcher.h"
#include "kits/host/System.h"
#include "kits/script/LuaState.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <thread>

namespace
{
class ConsoleTest : public testing::Test
{
protected:
    // A fatal assertion returns from its function, which a constructor doesn't allow, so the
    // result is kept for SetUp. A failure there keeps the body of the test from running.
    ConsoleTest() { mIsRunning = mRun.Start(); }

    void SetUp() override
    {
        ASSERT_TRUE(mIsRunning);
        mRun.Press(ConsoleKey, '`');
        mRun.RunFrame();
    }

    void Press(Plat::InputKey key)
    {
        mRun.Press(key);
        mRun.RunFrame();
    }

    void Enter(const char* line)
    {
        mRun.Type(line);
        Press(Plat::Key_Enter);
    }

    static std::string GetLine() { return Fault::ToNarrow(Console::Get()->GetEditLine().GetText()); }

    /// Whether the newest lines, between line ends, hold the text. Others trace among them whenever they
    /// like, such as the program that downloads.
    static bool Shows(const std::string& text)
    {
        // The line end in front lets a search such as "\n42\n" match the oldest of the ten lines
        // too. The lines are added oldest first, and an empty output adds none.
        std::string newest = "\n";
        for (int line = std::min(Console::Get()->GetOutput().GetCount(), 10) - 1; line >= 0; --line)
        {
            newest += GetOutput(line) + "\n";
        }
        return newest.find(text) != std::string::npos;
    }

    /// 0 is the newest line of the output.
    static std::string GetOutput(int line)
    {
        return Fault::ToNarrow(Console::Get()->GetOutput().GetFromEnd(line));
    }

    static double GetNumber(const char* name)
    {
        // The -1 stays when the state has no number of that name, so a test can tell a missing
        // variable from one that was set.
        double number = -1;
        GlobalLua::GetState()->GetNumber(name, number);
        return number;
    }

    static constexpr auto ConsoleKey = Plat::InputKey('`');
    RunningApp mRun;
    bool mIsRunning;
};
}

TEST_F(ConsoleTest, RunsLuaAndKeepsTheKeyboardToItself)
{
    Enter("x=2*21 print(x)");
    EXPECT_EQ(GetNumber("x"), 42);
    EXPECT_TRUE(Shows("\n42\n"));
    EXPECT_TRUE(Shows("\n]x=2*21 print(x)\n"));
    Enter("x=");
    EXPECT_TRUE(Shows("unexpected"));
    // The command has 505 characters. If the edit line cut its end off, the closing quote would be
    // lost and x would keep the 42 from above.
    Enter(("x=#'" + std::string(500, 'a') + "'").c_str());
    EXPECT_EQ(GetNumber("x"), 500);

    EXPECT_TRUE(Console::Get()->IsVisible());
    Press(ConsoleKey);
    mRun.RunFrame();
    mRun.Type("x=1");
    mRun.RunFrame();
    EXPECT_EQ(GetLine(), "");
}

TEST_F(ConsoleTest, CompletesNamesInTurn)
{
    Enter("addkeyword('qalpha') addkeyword('Qalpine') addkeyword('qbeta')");
    mRun.Type("qal");
    // Tab goes round the names that begin with the typed text, whatever their case. There are two
    // here, so the third press is back at the first.
    for (const char* expected : {"qalpha", "Qalpine", "qalpha"})
    {
        Press(Plat::Key_Tab);
        EXPECT_EQ(GetLine(), expected);
    }
    Press(Plat::Key_Escape);
    mRun.Type("bind_l");
    Press(Plat::Key_Tab);
    EXPECT_EQ(GetLine(), "bind_list");
}

TEST_F(ConsoleTest, RemembersCommands)
{
    Press(Plat::Key_Up);
    EXPECT_EQ(GetLine(), "");
    // The repeated b=1 is remembered once, so three steps up reach a=1. At either end a further
    // step stays where it is.
    for (const char* line : {"a=1", "b=1", "b=1", "c=1"})
    {
        Enter(line);
    }
    const std::pair<Plat::InputKey, const char*> steps[] = {
        {Plat::Key_Up, "c=1"},   {Plat::Key_Up, "b=1"},   {Plat::Key_Up, "a=1"},  {Plat::Key_Up, "a=1"},
        {Plat::Key_Down, "b=1"}, {Plat::Key_Down, "c=1"}, {Plat::Key_Down, "c=1"}};
    for (const auto& [key, expected] : steps)
    {
        Press(key);
        EXPECT_EQ(GetLine(), expected);
    }
}

TEST_F(ConsoleTest, EditsTheLine)
{
    mRun.Type("abcd");
    // Two steps left put the cursor between b and c. Backspace then takes the b and Delete the c.
    Press(Plat::Key_Left);
    Press(Plat::Key_Left);
    Press(Plat::Key_Backspace);
    Press(Plat::Key_Delete);
    EXPECT_EQ(GetLine(), "ad");

    Plat::InputEvent event;
    event.type = Plat::InputEvent::Press;
    event.device = 1;
    event.key = Plat::Key_Home;
    event.modifiers = Plat::InputEvent::Shift;
    EXPECT_EQ(Console::Get()->HandleInput(event, false), Console::Taken);
    EXPECT_TRUE(Console::Get()->GetEditLine().HasSelection());

    // The selection is the "a" before the cursor. Pasting replaces it and turns the line end into
    // a space, so "ad" becomes "one twod".
    Plat::System::SetClipboardText("one\ntwo");
    event.key = Plat::InputKey('V');
    event.character = 'v';
    event.modifiers = Plat::InputEvent::Control;
    Console::Get()->HandleInput(event, false);
    EXPECT_EQ(GetLine(), "one twod");
}

TEST_F(ConsoleTest, BoundKeysWorkWhileItIsClosed)
{
    Enter("n=0 bind('F5','n=n+1')");
    EXPECT_TRUE(Shows("\n'F5' has been bound to 'n=n+1'\n"));
    Enter("bind('NoSuchKey','n=n+1')");
    EXPECT_TRUE(Shows("\ninvalid bind key 'NoSuchKey'\n"));
    Press(Plat::Key_F1);
    // Key_F1 + 4 is the F5 bound above, but an open console keeps it from running its command.
    Press(Plat::InputKey(Plat::Key_F1 + 4));
    EXPECT_EQ(GetNumber("n"), 0);
    Press(ConsoleKey);
    Press(Plat::InputKey(Plat::Key_F1 + 4));
    EXPECT_EQ(GetNumber("n"), 1);

    Plat::InputEvent typed; // into a field of a screen
    typed.type = Plat::InputEvent::Press;
    typed.device = 1;
    typed.key = Plat::InputKey(Plat::Key_F1 + 4);
    EXPECT_EQ(Console::Get()->HandleInput(typed, true), Console::NotHandled);
    EXPECT_EQ(GetNumber("n"), 1);
}

TEST_F(ConsoleTest, OthersRunCommandsToo)
{
    EXPECT_TRUE(Console::Get()->Execute("x=1 --" + std::string(600, 'x'), true));
    EXPECT_EQ(GetNumber("x"), 1);
    // 508 characters of the echo remain before the dots. Five full lines of 95 take 475 of them,
    // which leaves 33 for the newest line.
    EXPECT_EQ(GetOutput(0), std::string(508 % 95, 'x') + "..."); // the echo is cut

    lua_State* L = GlobalLua::GetState()->GetLuaState();
    const int count = Console::Get()->GetOutput().GetCount();
    lua_pushnumber(L, 7); // as long as a function of its own runs, the state's table isn't on top
    // A refused command leaves no trace: x keeps its value and not even an echo is added to the
    // output.
    EXPECT_FALSE(Console::Get()->Execute("x=2", true));
    lua_pop(L, 1);
    EXPECT_EQ(GetNumber("x"), 1);
    EXPECT_EQ(Console::Get()->GetOutput().GetCount(), count);
}

TEST_F(ConsoleTest, ShowsLinesOfEveryThreadInPieces)
{
    dbEnableQueuedMessages(true);
    // The join makes sure that the message is waiting in the queue before the frame that shows it.
    std::thread([] { dbTracef("from afar"); }).join();
    mRun.RunFrame();
    EXPECT_TRUE(Shows("\nfrom afar\n"));
    dbEnableQueuedMessages(false);

    Console::Get()->Print(std::string(200, 'x'));
    // 200 characters make two lines of 95 and a rest of 10, and the rest is the newest line.
    EXPECT_EQ(GetOutput(0).size(), 10u);
    EXPECT_EQ(GetOutput(1).size(), 95u);
    EXPECT_EQ(GetOutput(2).size(), 95u);

    for (int i = 0; i < 5000; ++i)
    {
        Console::Get()->Print(Fault::Format("line %d", i));
    }
    const int count = Console::Get()->GetOutput().GetCount();
    EXPECT_LT(count, 2000);
    EXPECT_EQ(GetOutput(count - 1), Fault::Format("line %d", 5000 - count));
}

TEST_F(ConsoleTest, AnotherKeyOpensAnotherState)
{
    LuaConfig mission("mission");
    Console::Get()->AddStateKey("F6", &mission, 0xE1505050);
    Press(Plat::InputKey(Plat::Key_F1 + 5));
    EXPECT_EQ(Console::Get()->GetPrompt(), "VESK]");
    Enter("y=5");
    double y = 0;
    EXPECT_TRUE(mission.GetNumber("y", y));
    EXPECT_EQ(GetNumber("y"), -1);
    // The console was given the address of mission, so its keys are removed before mission goes
    // out of scope. The prompt then falls back to that of the global state.
    Console::Get()->RemoveStateKeys(&mission);
    EXPECT_EQ(Console::Get()->GetPrompt(), "]");
}

TEST_F(ConsoleTest, TimersCatchUpFrameByFrame)
{
    Enter("n=0 m=0 timer_add('n=n+1',0.1) timer_addonce('m=m+1',0) timer_add('n=100',-1)");
    mRun.RunFrame(0.15);
    EXPECT_EQ(GetNumber("n"), 1);
    EXPECT_EQ(GetNumber("m"), 1);
    mRun.RunFrame(1);
    // By now 1.15 seconds have passed, which hold eleven intervals of 0.1. The timer may make up
    // its missed runs over several frames, so twenty frames without time let it catch up.
    for (int i = 0; i < 20; ++i)
    {
        mRun.RunFrame(0);
    }
    EXPECT_EQ(GetNumber("n"), 11);
    EXPECT_EQ(GetNumber("m"), 1);
    Enter("timer_del('n=n+1')");
    mRun.RunFrame(1);
    EXPECT_EQ(GetNumber("n"), 11);

    // The two names differ only in case and have to lead to the same file.
    Enter("logprintto('notes.txt','one') logprintto('NOTES.txt','two')");
    std::ifstream file(Fault::ToNarrow(Plat::File::GetPathUserStorage()) + "LogFiles/notes.txt");
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    EXPECT_EQ(text, "one\ntwo\n");
}

TEST_F(ConsoleTest, ErrorsOfTimersStandInTheLog)
{
    const auto countInLog = [this](std::string_view text) {
        return std::ranges::count_if(
            mRun.log.Lines(), [&](const std::string& line) { return line.find(text) != std::string::npos; });
    };
    Enter("timer_addframe('nothing.there()') timer_addonce('nobody.there()', 0)");
    for (int i = 0; i < 5; ++i)
    {
        mRun.RunFrame(0.1);
    }
    EXPECT_EQ(countInLog("global 'nobody' (a nil value)"), 1);
    // The timer fails again in each frame, but its error may reach the log twice at most.
    EXPECT_LE(countInLog("global 'nothing' (a nil value)"), 2) << "not in every frame";
    EXPECT_GE(countInLog("global 'nothing' (a nil value)"), 1);
    Enter(("timer_addframe('" + std::string(257, 'x') + "')").c_str());
    EXPECT_EQ(countInLog("TIMER -- refused"), 1);
}

TEST_F(ConsoleTest, WatchesVariablesOfAMission)
{
    LuaConfig mission("mission");
    mission.SetNumber("wave", 3);
    // GetNumber reads numbers only, so the boolean is turned into 1 or 0. The state can be
    // selected only after OnVeskStartup.
    Enter("a=LCWatcher_SelectState('VESK') and 1 or 0");
    EXPECT_EQ(GetNumber("a"), 0);
    LuaWatcher::Get()->OnVeskStartup(mission);
    Enter("LCWatcher_Activate(true) a=LCWatcher_SelectState('VESK') and 1 or 0");
    EXPECT_EQ(GetNumber("a"), 1);
    // Twelve filters fit, f0 to f11, and the thirteenth is dropped.
    for (int i = 0; i < 13; ++i)
    {
        LuaWatcher::Get()->AddFilter("VESK", Fault::Format("f%d", i));
    }
    EXPECT_TRUE(LuaWatcher::Get()->FilterExists("VESK", "f11"));
    EXPECT_FALSE(LuaWatcher::Get()->FilterExists("VESK", "f12"));
    LuaWatcher::Get()->OnVeskShutdown();
    EXPECT_FALSE(LuaWatcher::Get()->IsActive());
}
