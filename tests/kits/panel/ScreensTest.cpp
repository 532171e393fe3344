/*
 * Checks how screens are read from Lua text, laid out, stacked, animated and drawn. Layout is
 * compared through the rectangles that proxies report, and behaviour through the log of callbacks.
 * Where drawing matters, a test puts its own recording proxy into the manager with Initialize;
 * since that is a local object, the test resets the manager before it goes out of scope. The last
 * test feeds damaged versions of the real screens through the same calls.
 */
#include "PanelFixture.h"
#include "kits/tone/Tone.h"
#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

namespace UI
{
namespace
{
struct ScreensTest : PanelTest
{
    // The sequence comes from the manager, which updates from the bottom to the top; the order of
    // the names here has no effect. Binding again replaces the earlier callback, so repeated calls
    // don't log a screen twice.
    std::string Order()
    {
        for (const char* name : {"menu", "tabs", "overlay", "wait", "form"})
        {
            if (Screen* s = manager.FindScreen(name))
            {
                s->BindUpdate([this](Screen* which, float, bool, bool) { Note(which->GetName()); });
            }
        }
        manager.Update(0.01f);
        return Log();
    }
};
}

TEST_F(ScreensTest, LayersKeepOverlaysAboveTheTabs)
{
    // Makes an empty screen on first use, so the same call also serves to activate a known one
    // again.
    const auto activate = [this](const char* name, int type, bool flag) {
        if (!manager.FindScreen(name))
        {
            manager.LoadNewScreen()->SetName(name);
        }
        manager.ActivateScreen(name, type, flag);
    };
    activate("menu", 0, false);
    activate("tabs", 1, false);
    // The flag lifts the overlay above the tabs, and activating it again without the flag does not
    // bring it down. The form has neither type nor flag, so it goes below the tabs although it
    // comes last.
    activate("overlay", 0, true);
    activate("overlay", 0, false);
    activate("wait", 0, true);
    activate("form", 0, false);
    EXPECT_EQ(Order(), "menu form tabs overlay wait");
    // Activated afresh without the flag, the overlay lands in the lowest layer, on top of the form
    // there.
    manager.DeactivateScreen("overlay");
    activate("overlay", 0, false);
    EXPECT_EQ(Order(), "menu form overlay tabs wait") << "deactivation forgets the layer";
}

TEST_F(ScreensTest, MistakesThatDontBreakAFileAreNamed)
{
    // Gives the misspelt style in the second case a near name to suggest.
    Write("skin", "style('menu_button', {})");
    // In the last case the unquoted word is nil in Lua, and a table doesn't store a field that is
    // nil. The warning can therefore name only the line and the word, not the field.
    const std::pair<const char*, const char*> screens[] = {
        {"screen{ row { gpa = 2, button('ok') } }", "row.gpa is unknown, is it 'gap'?"},
        {"screen{ button('ok', { style = 'menu_buton' }) }",
         "ok.style 'menu_buton' doesn't exist, is it 'menu_button'?"},
        {"screen{ button('ok', { enabled = 'no' }) }", "ok.enabled must be true or false"},
        {"screen{ text('title', { align = 'middle' }) }", "title.align 'middle' doesn't exist"},
        {"screen{ art('flag', { texture = flag }) }", "line 1: flag means nothing; texts need quotes"},
    };
    for (const auto& [lua, warning] : screens)
    {
        Write("odd", lua);
        EXPECT_NE(manager.LoadScreen("odd"), nullptr) << lua;
        EXPECT_TRUE(messages.Contains(std::string("Data:UI/odd.lua: ") + warning)) << lua;
        // Without this the next round would get the loaded screen back instead of reading the new
        // text.
        manager.UnloadScreen("odd");
    }
}

TEST_F(ScreensTest, BrokenFilesAreRefusedWithOneWarning)
{
    // Some of these are valid Lua and fail later: one makes no screen, one has a rectangle that is
    // not a number (0/0), one nests a hundred panels. The one with 1e9 buttons must be refused
    // before they are made, and the last reaches for a library that screens don't get.
    const std::pair<const char*, const char*> files[] = {
        {"syntax", "screen{ button('a' }"},
        {"unknown", "screen{ buton('a') }"},
        {"child", "screen{ 'text' }"},
        {"nothing", "x = 1"},
        {"number", "screen{ button('a', {0/0, 0, 1, 1}) }"},
        {"deep", "local w = panel('p') for i = 1, 100 do w = panel('p'){ w } end screen{ w }"},
        {"many", "screen{ many('a%d', 1, 1e9, button) }"},
        {"include", "include('nowhere') screen{}"},
        {"sandbox", "screen{ text('a', os.getenv('HOME')) }"},
    };
    for (const auto& [name, lua] : files)
    {
        // The count below is for one file, so the messages of the file before must go.
        messages.Clear();
        Write(name, lua);
        EXPECT_EQ(manager.LoadScreen(name), nullptr) << name;
        EXPECT_EQ(messages.Count(dbChannel("UI")), 1) << name;
        EXPECT_EQ(manager.FindScreen(name), nullptr) << name;
    }
    EXPECT_EQ(manager.LoadScreen("missing"), nullptr);
}

TEST_F(ScreensTest, LoadingAgainGivesTheSameScreenWithItsBindings)
{
    Screen* s = Load("s", "screen{ text('t', 'old') }");
    TextLabel t("s", "t");
    t.SetText(LocString(u"new"));
    // The new text has no 't'. As the screen is already loaded, the file is not read again, and
    // the proxy stays bound with the text it was given.
    Write("s", "screen{}");
    EXPECT_EQ(manager.LoadScreen("s"), s);
    EXPECT_EQ(t.GetText().str(), u"new");
}

TEST_F(ScreensTest, FlowSharesOutTheRoom)
{
    Load("s", "screen{ column({0,0, 0.5,1}, {gap='30px'}){"
              "  text('a'), text('b', {h=2}), text('c', {h='60px'}), text('free', {0.5,0.5, 0.5,0.5}),"
              "  row{ many('n%d', 1, 4, button, 'Slot %d') } } }");
    const auto rect = [](const char* name) { return WidgetProxy("s", name).GetRect(); };
    // 1 less three gaps of 0.05 and 0.1 is shared by 1 + 2 + 1
    EXPECT_NEAR(rect("a").ymax, 0.1875f, 1e-4);
    // The share is 0.75 / 4 = 0.1875. So 'a' ends there, 'b' begins a gap later and is two shares
    // high: 0.2375 + 0.375 = 0.6125.
    EXPECT_NEAR(rect("b").ymin, 0.2375f, 1e-4);
    EXPECT_NEAR(rect("b").ymax, 0.6125f, 1e-4);
    EXPECT_NEAR(rect("c").ymax - rect("c").ymin, 0.1f, 1e-4);
    EXPECT_NEAR(rect("n4").ymax, 1, 1e-4);
    // The row is 0.5 wide and has no gap of its own, so each of the four buttons gets 0.125 and
    // the last starts at 0.375.
    EXPECT_NEAR(rect("n4").xmin, 0.375f, 1e-4);
    // A child with its own rectangle takes no share and stands relative to the column: half of
    // 0.5.
    EXPECT_NEAR(rect("free").xmin, 0.25f, 1e-4);
    EXPECT_EQ(Button("s", "N3").GetText().str(), u"Slot 3");
}

TEST_F(ScreensTest, GroupsCarryTheirChildren)
{
    Load("s", "screen{ panel('g', {0.2,0.2, 0.4,0.4}){ button('b', {0.5,0.5, 0.5,0.5}) } }");
    GenericWidget group("s", "g");
    Button b("s", "b");
    b.BindButtonClicked([&](Button*) { Note("clicked"); });
    // The panel keeps its size of 0.4, so the button inside starts at 0 + 0.5 * 0.4 = 0.2.
    group.SetPosition(0, 0);
    EXPECT_NEAR(b.GetRect().xmin, 0.2f, 1e-5);
    Click(b.GetRect());
    EXPECT_EQ(Log(), "clicked");
    group.SetEnabled(false);
    Click(b.GetRect());
    group.SetEnabled(true);
    group.Hide();
    Click(b.GetRect());
    EXPECT_EQ(Log(), "");
    // A disabled or hidden group stops the clicks of its children without changing their flags, so
    // they return as they were.
    EXPECT_TRUE(b.IsVisible() && b.IsEnabled()) << "its own flags";
}

TEST_F(ScreensTest, WideWindowsSqueezeCentredScreens)
{
    Screen* s = Load("s", "screen{ fit='centre', custom('bar', {0,0, 0.5,1}) }");
    UIResizeCallback resized{};
    // Catches the callback that the manager hands to its proxy. The pointer has to be set before
    // Initialize, which makes that call.
    struct Resizing : NullRenderProxy
    {
        UIResizeCallback* out;
        void SetResizeCallback(const UIResizeCallback& c) override { *out = c; }
    } resizing;
    resizing.out = &resized;
    manager.Initialize(&resizing, "DATA:Art\\UI\\", false);
    s->BindAspectChange([&](Screen*) { Note("aspect"); });
    // Twice as wide as 16:9, so a centred screen takes half of the window, from 0.25 to 0.75.
    // Hence 0.25 in the window is 0 on the screen, and 1 on the screen is 0.75 in the window.
    resized.function(resized.object, 32.0f / 9.0f);
    EXPECT_EQ(Log(), "aspect");
    EXPECT_FLOAT_EQ(manager.GetAspectConversion(), 0.5f);
    EXPECT_FLOAT_EQ(s->WindowToScreen(0.25f, 0.3f).x, 0);
    EXPECT_FLOAT_EQ(s->ScreenToWindow(1, 0.3f).x, 0.75f);
    CustomWidget bar("s", "bar");
    // The bar is the screen's left half, 0.25 to 0.5 in the window, so 0.75 lies at (0.75 - 0.25)
    // / 0.25 = 2.
    EXPECT_FLOAT_EQ(bar.ConvertToWidgetCoords(0.75f, 0).x, 2) << "not limited";
    // The manager still holds the local proxy, so it is reset before that goes.
    ScreenManager::ResetForTest();
}

TEST_F(ScreensTest, AnimationsEndByTimeAndCanBeUndone)
{
    Write("s",
          "screen{ button('tab', { anim('pop_in', {time=1, alpha={0,1}}) }), anim('flash', {loop=true}) }");
    manager.LoadScreen("s"); // not active: nobody sees it
    // 0 stands for no animation; real ones count from 1.
    EXPECT_EQ(manager.PlayAnimation("nothing"), 0u);
    const uint32_t pop = manager.PlayAnimation("pop_in"), flash = manager.PlayAnimation("flash", "s", "tab");
    EXPECT_GE(pop, 1u);
    manager.Update(0.5f);
    EXPECT_TRUE(manager.IsPlaying(pop));
    // 0.5 + 0.6 is past the one second of 'pop_in', while 'flash' loops and goes on until it is
    // stopped.
    manager.Update(0.6f);
    EXPECT_FALSE(manager.IsPlaying(pop));
    EXPECT_TRUE(manager.IsPlaying(flash));
    manager.StopAnimation(flash, false);
    EXPECT_FALSE(manager.IsPlaying(flash));
    // Passing on the 0 of a failed start must be harmless.
    manager.StopAnimation(0, true);
    const uint32_t last = manager.PlayAnimation("flash");
    // Unloading takes the screen's animations along, so the number is no longer known as playing.
    manager.UnloadScreen("s");
    manager.Update(0.1f);
    EXPECT_FALSE(manager.IsPlaying(last));
}

TEST_F(ScreensTest, FirstUpdateAndClearColour)
{
    Screen* s = Load("s", "screen{}");
    s->BindUpdate([&](Screen*, float, bool first, bool top) {
        Note(std::string(first ? "first" : "next") + (top ? "Top" : ""));
    });
    manager.Update(0.1f);
    manager.Update(0.1f);
    EXPECT_EQ(Log(), "firstTop nextTop");

    manager.SetClearColour(0xFF000000);
    manager.Draw(0);
    EXPECT_EQ(proxy.triangles, 0) << "a screen is active";
    manager.DeactivateAllScreens();
    manager.SetClearColour(0xFF000000);
    manager.Draw(0);
    // One rectangle over the window is two triangles. The proxy adds up over all draws, so the
    // unchanged 2 further down means that nothing more was drawn.
    EXPECT_EQ(proxy.triangles, 2);
    // A short activation is enough to drop the colour; it doesn't come back when the screen goes.
    manager.ActivateScreen(s);
    manager.DeactivateScreen(s);
    manager.Draw(0);
    EXPECT_EQ(proxy.triangles, 2) << "forgotten by the activation";
}

TEST_F(ScreensTest, TooltipsFollowThePointer)
{
    Screen* s =
        Load("s", "screen{ text('TooltipLabel', {0,0.9, 1,0.1}, {visible=false}),"
                  " button('b', {0,0, 0.5,0.5}, {tooltip='from the file', tooltipWidget='TooltipLabel'}) }");
    bool handles = false;
    // On leaving, both names come as empty strings, which gives the lone "/" in the log.
    s->BindTooltip([&](Screen*, const char* widget, const char* label, bool over) {
        Note(std::string(widget) + "/" + label + (over ? "!" : ""));
        return handles;
    });
    TextLabel label("s", "TooltipLabel");
    Point(0.1f, 0.1f);
    manager.Update(0.1f);
    EXPECT_FALSE(label.IsVisible()) << "not at once";
    // 0.1 seconds over the button were too short, 1.1 are enough.
    manager.Update(1);
    EXPECT_TRUE(label.IsVisible());
    EXPECT_EQ(label.GetText().str(), u"from the file");
    Point(0.9f, 0.1f);
    manager.Update(0.1f);
    EXPECT_FALSE(label.IsVisible());
    EXPECT_EQ(Log(), "b/TooltipLabel! /");
    // A handler that returns true takes over the showing, so the label stays hidden after the same
    // wait.
    handles = true;
    Point(0.1f, 0.1f);
    manager.Update(0.1f);
    manager.Update(1);
    EXPECT_FALSE(label.IsVisible()) << "the screen shows it itself";
}

TEST_F(ScreensTest, BoxesAreDrawnTogetherAndStayBelowTheirTexts)
{
    struct Recording : NullRenderProxy
    {
        std::string calls; // one letter for each change between boxes and texts, and each text's first letter
        void DrawTriangle(RPTexture*, const UIPoint&, const UIPoint&, const UIPoint&, uint32_t) override
        {
            // A run of triangles leaves one mark, however many there are, so the string shows only
            // the changes between boxes and texts.
            if (calls.empty() || calls.back() != '#')
            {
                calls += '#';
            }
        }
        void DrawText(const UITextStyle&, const Rect2f&, const Rect2f&, const std::u16string& text,
                      const std::vector<UIColourRange>*, bool, uint32_t, int, int) override
        {
            calls += char(text[0]);
        }
    } recording;
    manager.Initialize(&recording, "DATA:Art\\UI\\", false);
    Load("s", "screen{ grid({0,0, 1,0.5}){ cols=3, many('b%d', 1, 9, button, '%d') },"
              " panel('cover', {0.2,0, 0.2,0.3}){ text('over') } }");
    manager.Draw(0);
    // The boxes of all nine buttons come in one run and their texts after it. The cover lies over
    // some of the buttons, so its box must follow those texts and can't join the first run.
    EXPECT_EQ(recording.calls, "#123456789#");
    // Without the cover nothing has to wait, and a single run of boxes is left.
    WidgetProxy("s", "cover").Hide();
    TextLabel("s", "b5").SetText(LocString(u"x"));
    recording.calls.clear();
    manager.Draw(0);
    EXPECT_EQ(recording.calls, "#1234x6789");
    ScreenManager::ResetForTest();
}

TEST_F(ScreensTest, TextsThatDoNotFitEndWithAMark)
{
    struct Recording : NullRenderProxy // a letter is 0.01 wide and 0.02 high
    {
        std::u16string text;
        void DrawText(const UITextStyle&, const Rect2f&, const Rect2f&, const std::u16string& drawn,
                      const std::vector<UIColourRange>*, bool, uint32_t, int, int) override
        {
            text = drawn;
        }
    } recording;
    // The size is the label's width and height. 0.101 holds ten letters with a little to spare for
    // rounding, and the mark counts as one: nine letters of "more than ten" and the mark.
    // Unwrapped lines are cut one by one. With wrapping the end is cut when the lines don't fit
    // the height, except at the bottom alignment, which shows the end.
    const struct
    {
        const char *size, *fields;
        std::u16string text, shown;
    } cases[] = {
        {"0.101, 0.02", "", u"ten lette", u"ten lette"},
        {"0.101, 0.02", "", u"", u""},
        {"0.101, 0.02", "align='right'", u"more than ten", u"more than…"},
        {"0.101, 0.02", "", u"nobody at home", u"nobody at…"},
        {"0.05, 0.02", "", u"abc\U0001F600defg", u"abc…"}, // keeps no half character
        {"0.101, 0.04", "", u"short\nmuch longer\nend", u"short\nmuch long…\nend"},
        {"0.101, 0.04", "wrap=true", u"two whole lines here", u"two whole lines here"},
        {"0.101, 0.04", "wrap=true", u"two whole lines and more", u"two whole lines and…"},
        {"0.101, 0.04", "wrap=true, valign='bottom'", u"the end of a chat is kept",
         u"the end of a chat is kept"},
    };
    manager.Initialize(&recording, "DATA:Art\\UI\\", false);
    int count = 0;
    for (const auto& c : cases)
    {
        // Each case has its own screen name, since a loaded name would not be read again. The
        // count goes up here, so the failure message numbers the cases from 1.
        const std::string name = "s" + std::to_string(count++);
        Load(name, Fault::Format("screen{ text('t', {0,0, %s}, { inset=0, %s }) }", c.size, c.fields));
        TextLabel label(name.c_str(), "t");
        label.SetText(LocString(c.text));
        // For the empty text the result is then the same whether or not the manager draws it.
        recording.text.clear();
        manager.Draw(0);
        EXPECT_EQ(recording.text, c.shown) << "case " << count;
        // Only what is drawn is shortened; the label keeps the full text.
        EXPECT_EQ(label.GetText().str(), c.text);
        manager.DeactivateScreen(name.c_str());
    }
    ScreenManager::ResetForTest();
}

TEST_F(ScreensTest, ASelectedRowIsAsWideAsWhatStandsInIt)
{
    struct Recording : NullRenderProxy
    {
        std::map<uint32_t, float> rightEdges; // by colour
        void DrawTriangle(RPTexture*, const UIPoint& a, const UIPoint& b, const UIPoint& c, uint32_t) override
        {
            // A new colour starts at 0, and the largest x of any corner is kept.
            float& edge = rightEdges[a.colour];
            edge = std::max({edge, a.x, b.x, c.x});
        }
    } recording;
    manager.Initialize(&recording, "DATA:Art\\UI\\", false);
    Load("s",
         "style('item', { checked = { fill = 0xFF0000FF } }) style('stripe', { fill = 0xFF00FF00 })"
         " screen{ rows('l', {0,0, 1,1}){ item('Row', 0.1){ panel({0,0, 1,1}, { style='stripe' }) } } }");
    CustomListBox list("s", "l");
    list.AddItem("");
    list.SelectItem(0);
    manager.Draw(0);
    // Must come before the comparison: there the brackets would add a missing colour as 0, and two
    // missing ones would be equal.
    ASSERT_TRUE(recording.rightEdges.contains(0xFF0000FF));
    EXPECT_EQ(recording.rightEdges[0xFF0000FF], recording.rightEdges[0xFF00FF00]);
    ScreenManager::ResetForTest();
}

TEST_F(ScreensTest, ClicksAreHeard)
{
    struct : FilePath::IListener
    {
        bool asked = false;
        void OnFileOpened(std::string_view path, std::string_view, bool) override
        {
            asked |= path.find("tick") != path.npos;
        }
    } files;
    const auto write = [](const char* path, const std::string& text) {
        const auto file = FilePath::OpenStream(path, StreamWrite);
        file->Write(text.data(), text.size());
        file->Close();
    };
    // The click sound leads from this file to tick.bsc and from there to tick.wav. No tick.wav is
    // written, because the test asks only whether a file of that name was opened, not whether
    // anything is heard.
    write("data:Art/UI/UISound.lua", "sounds = { click = 'ui/tick' }");
    write("data:sound/ui/tick.bsc", "return { files = { 'tick.wav' } }");
    tonekit::Setup setup;
    setup.soundFolder = "data:sound\\";
    ASSERT_TRUE(tonekit::init(setup));
    // The fixture initialised the manager before these files existed, so it is done again.
    manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
    Load("s", "screen{ button('b') }");
    // Listens only around the click, so earlier openings don't count, and is removed before the
    // local listener goes out of scope.
    FilePath::AddListener("paneltest", &files);
    Click({0.5f, 0.5f, 0.5f, 0.5f});
    FilePath::RemoveListener("paneltest");
    tonekit::shutdown();
    EXPECT_TRUE(files.asked);
}

TEST_F(ScreensTest, AMutatedFileIsRefusedOrCanBeUsed)
{
    const std::string written = WrittenDataFolder() + "/UI/";
    // The real screens share a skin, so the whole folder is copied into the one the manager reads.
    std::filesystem::copy(written, folder / "UI", std::filesystem::copy_options::recursive);
    const std::string skin = ReadSample(written + "skin.lua");
    Mutator mutator;
    int used = 0;
    for (const std::string name :
         {"OptionsMenu", "OnlineGameSetup", "GameHistory", "halvorn_hud", "FE_mm_01"})
    {
        const std::string good = ReadSample(written + name + ".lua");
        for (int round = 0; round < Mutator::Rounds(60); ++round)
        {
            // Damages either the skin or the screen, never both. Writing the skin in each round
            // also repairs it after a damaged one.
            const bool isSkin = mutator.Pick(3) == 0; // which all screens share
            Write("skin", isSkin ? mutator.MutateText(skin) : skin);
            used += Load("bad", isSkin ? good : mutator.MutateText(good)) != nullptr;
            // Random clicks, a character, Tab and an update try out the screen if it was accepted.
            // If it was refused, the same events must pass with no screen there.
            for (int click = 0; click < 8; ++click)
            {
                const float x = float(mutator.Pick(100)) / 100, y = float(mutator.Pick(100)) / 100;
                Click({x, x, y, y});
                Type(U"a");
                Key(Plat::Key_Tab);
                manager.Update(0.2f);
            }
            manager.Draw(0.1f);
            // The name "bad" has to be free again, or the next round would get this screen back
            // unread.
            manager.UnloadAllScreens();
            manager.Flush();
        }
    }
    // Guards the test itself: if nearly all texts were refused, hardly any screen would have been
    // used.
    EXPECT_GT(used, 50);
}
}
