/*
 * Drives the panel toolkit with injected mouse, wheel and keyboard events and checks who receives
 * them and in what order. Each test loads screens from Lua text, binds callbacks that write into
 * the fixture's log, plays a few events and compares the log. Log() empties what it returns, so an
 * expectation covers just the events since the one before it. The positions in the events are
 * chosen against the rectangles in the Lua text, which are x, y, width, height, while Rect2f lists
 * xmin, xmax, ymin, ymax.
 */
#include "PanelFixture.h"

namespace UI
{
namespace
{
struct RoutingTest : PanelTest
{
    // Notes the screen's name on presses alone, so a click gives one entry rather than one for
    // each of its events. Returning false leaves the event to whoever comes next.
    void Listen(Screen* s)
    {
        s->BindInput([this](Screen* which, const Plat::InputEvent& e) {
            if (e.type == Plat::InputEvent::Press)
            {
                Note(which->GetName());
            }
            return false;
        });
    }
};
}

TEST_F(RoutingTest, HandlersScreensAndModalScreensInTheirOrder)
{
    Listen(Load("below", "screen{ button('b', {0,0, 0.5,1}) }"));
    Listen(Load("above", "screen{ button('b', {0.4,0, 0.2,1}) }"));
    bool consume = false;
    // The last argument decides the place: "App" with 1 is called before the screens, "HUD" with 0
    // after them. The lambda reads consume by reference, so the test can switch it later.
    manager.BindInput(
        "App",
        [&](const Plat::InputEvent& e, bool handled) {
            if (e.type == Plat::InputEvent::Press)
            {
                // The application comes first, so it should not see an event that is already
                // handled; a "?" in the log would show that it did.
                Note(handled ? "?" : "app");
            }
            return consume;
        },
        1);
    manager.BindInput(
        "HUD",
        [&](const Plat::InputEvent& e, bool handled) {
            if (e.type == Plat::InputEvent::Press)
            {
                Note(handled ? "hud:taken" : "hud:free");
            }
            return false;
        },
        0);
    // x = 0.5 lies on the button of "above", which spans 0.4 to 0.6. That takes the press, so
    // "below" is not asked, but the HUD is still called and told so.
    Click({0.5f, 0.5f, 0.5f, 0.5f});
    EXPECT_EQ(Log(), "app above hud:taken");
    // x = 0.1 misses the button of "above" and hits that of "below", which spans 0 to 0.5. Both
    // screens are heard, the upper one first.
    Click({0.1f, 0.1f, 0.5f, 0.5f});
    EXPECT_EQ(Log(), "app above below hud:taken");
    Click({0.9f, 0.9f, 0.5f, 0.5f});
    EXPECT_EQ(Log(), "app above below hud:free");
    Key(Plat::Key_F1);
    EXPECT_EQ(Log(), "app above below hud:free") << "keys go to all until one takes them";
    Listen(Load("box", "screen{ modal=true, button('ok', {0.8,0, 0.1,1}) }"));
    // The click is beside the box's own button, which starts at 0.8. A modal screen still keeps it
    // from the screens below, and the HUD sees it as handled.
    Click({0.1f, 0.1f, 0.5f, 0.5f});
    EXPECT_EQ(Log(), "app box hud:taken");
    manager.FindScreen("box")->hidden = 1;
    Click({0.1f, 0.1f, 0.5f, 0.5f});
    EXPECT_EQ(Log(), "app above below hud:taken");
    // From here the screens get no keys, while the handlers bound to the manager still do.
    manager.SetTopMost(false);
    Key(Plat::Key_F1);
    EXPECT_EQ(Log(), "app hud:free") << "the console has the keyboard";
    // A handler of the manager that returns true ends the journey: the HUD is not called at all,
    // unlike after a widget took the event, when it is called with handled set.
    consume = true;
    Key(Plat::Key_F1);
    EXPECT_EQ(Log(), "app");
}

TEST_F(RoutingTest, TypedKeysStayWithTheFieldTheirReleaseToo)
{
    Load("s", "screen{ edit('e', {0,0, 0.5,0.1}) }");
    EditText e("s", "e");
    // Logs the key number of each event, with "!" when nobody took it. Whatever is not a press is
    // logged as a release, so this test must not move the pointer.
    manager.BindInput(
        "HUD",
        [&](const Plat::InputEvent& event, bool handled) {
            Note((event.type == Plat::InputEvent::Press ? "press" : "release") + std::to_string(event.key) +
                 (handled ? "" : "!"));
            return false;
        },
        0);
    e.StartCapturing();
    // The first Escape ends the capturing. Its release comes when the field no longer captures,
    // yet must count as handled too; the second Escape passes untouched.
    Key(Plat::Key_Escape);
    Key(Plat::Key_Escape);
    EXPECT_EQ(Log(), "press27 release27 press27! release27!") << "the first one must not open the pause menu";
    e.StartCapturing();
    // The field captures again but has no use for F10, so both events go on unhandled.
    Key(Plat::Key_F10);
    EXPECT_EQ(Log(), "press153! release153!");
    manager.FindScreen("s")->hidden = 1;
    Key(static_cast<Plat::InputKey>('A'));
    EXPECT_EQ(Log(), "press65! release65!") << "a hidden field types nothing";
}

TEST_F(RoutingTest, AFieldBelowAModalScreenWaitsUntilThatIsGone)
{
    Load("s", "screen{ edit('e', {0,0, 0.5,0.1}) }");
    EditText e("s", "e");
    e.StartCapturing();
    // Only the press of Escape is logged, because characters are not presses. The box keeps both
    // the "a" and the Escape from the field, which therefore goes on capturing.
    Listen(Load("box", "screen{ modal=true }"));
    Type(U"a");
    Key(Plat::Key_Escape);
    EXPECT_EQ(Log(), "box");
    // The point is outside the field, but the click belongs to the box and must not end the
    // field's capturing. Otherwise the "b" below would be lost.
    Click({0.8f, 0.9f, 0.8f, 0.9f}); // on the box, as on its button
    manager.DeactivateScreen("box");
    Type(U"b");
    EXPECT_EQ(e.GetText(), u"b");
}

TEST_F(RoutingTest, EditingKeepsSurrogatePairsWhole)
{
    Load("s", "screen{ edit('e', {0,0, 0.5,0.1}) }");
    EditText e("s", "e");
    e.StartCapturing();
    // The face needs two UTF-16 units. The bell and the line feed are control characters and are
    // dropped.
    Type(U"a\U0001F600b\x7\n");
    EXPECT_EQ(e.GetText(), u"a\U0001F600b");
    // One step passes the "b", the next passes both units of the face, so the "x" lands directly
    // after the "a".
    Key(Plat::Key_Left);
    Key(Plat::Key_Left);
    Type(U"x");
    EXPECT_EQ(e.GetText(), u"ax\U0001F600b");
    Key(Plat::Key_Delete);
    EXPECT_EQ(e.GetText(), u"axb");
    // Typed behind the "x", where the cursor still stands. Backspace has to remove both units at
    // once.
    Type(U"\U0001F600");
    Key(Plat::Key_Backspace);
    EXPECT_EQ(e.GetText(), u"axb");
    // The limit counts UTF-16 units: "axb" has three, so one is free, and the face needs two.
    e.SetMaxCharacters(4);
    Type(U"\U0001F600");
    EXPECT_EQ(e.GetText(), u"axb") << "no half of it fits";
    Plat::System::SetClipboardText("p\nq");
    // Control stays down while V is pressed, which makes it a paste. The cursor is between "x" and
    // "b" and one unit is free: "p" fits, the line feed is dropped and "q" finds no room.
    Press(Plat::Key_Control);
    Key(static_cast<Plat::InputKey>('V'));
    EXPECT_EQ(e.GetText(), u"axpb");
}

TEST_F(RoutingTest, SliderDragsThroughTheMouseLock)
{
    Load("s", "screen{ custom('bar', {0.2,0.2, 0.4,0.1}), button('b', {0.8,0.2, 0.2,0.1}) }");
    CustomWidget bar("s", "bar");
    bar.BindInput([&](CustomWidget* w, const Plat::InputEvent& e) {
        if (e.type == Plat::InputEvent::Press)
        {
            w->RequestMouseLock();
        }
        if (e.type == Plat::InputEvent::Release)
        {
            w->ReleaseMouseLock();
        }
        // The result is relative to the widget and not limited to it. The bar spans 0.2 to 0.6, so
        // 0.3 gives (0.3 - 0.2) / 0.4 = 25 percent and 0.9 gives 175.
        Note(std::to_string(std::lround(w->ConvertToWidgetCoords(e.x, e.y).x * 100)));
        // The release is reported as not taken. It must still not reach the bar a second time by
        // the ordinary way.
        return e.type != Plat::InputEvent::Release;
    });
    Point(0.3f, 0.25f);
    Press();
    // This is over the button, far outside the bar; only the lock brings the move and the release
    // to the bar.
    Point(0.9f, 0.25f);
    Release();
    EXPECT_EQ(Log(), "25 25 175 175") << "each event once";
    Point(0.9f, 0.25f);
    EXPECT_EQ(Log(), "");
    Point(0.3f, 0.25f);
    Press();
    bar.Hide();
    // Throws away the entries of the move and the press, so that the check sees only what comes
    // after hiding.
    Log();
    Point(0.9f, 0.25f);
    EXPECT_EQ(Log(), "") << "hiding ends the lock";
}

TEST_F(RoutingTest, NothingStaysPressedWhenTheLockTakesTheRelease)
{
    Load("s", "screen{ custom('world', {0,0, 0.5,1}), button('b', {0.5,0, 0.5,1}) }");
    CustomWidget world("s", "world");
    world.BindInput([&](CustomWidget* w, const Plat::InputEvent& e) {
        if (e.type == Plat::InputEvent::Press)
        {
            w->RequestMouseLock();
        }
        if (e.type == Plat::InputEvent::Release)
        {
            w->ReleaseMouseLock();
        }
        return true;
    });
    Button b("s", "b");
    b.BindButtonClicked([&](Button*) { Note("clicked"); });
    Point(0.1f, 0.1f);
    Press();
    // The release happens over the button, but the lock gives it to the world. The button never
    // saw a press, so it must not report a click, and the click after this must work normally.
    Point(0.7f, 0.1f);
    Release();
    EXPECT_EQ(Log(), "") << "a box drawn over the button";
    Click(b.GetRect());
    EXPECT_EQ(Log(), "clicked");
}

TEST_F(RoutingTest, DisabledWidgetsCoverWhatLiesBelow)
{
    Load("s", "screen{ custom('world'), button('b', {0,0, 0.5,0.5}) }");
    CustomWidget world("s", "world");
    world.BindInput([&](CustomWidget*, const Plat::InputEvent& e) {
        Note("world" + std::to_string(e.type));
        return true;
    });
    Button b("s", "b");
    // A disabled button still takes the events at its place. The world would log the move as well,
    // so the empty log covers all three events.
    b.SetEnabled(false);
    Point(0.1f, 0.1f);
    EXPECT_TRUE(Press());
    Release();
    EXPECT_EQ(Log(), "");
    b.Hide();
    // The pointer has not moved since, so the press is the only new event; with the button hidden
    // it reaches the world.
    Press();
    EXPECT_EQ(Log(), "world3");
}

TEST_F(RoutingTest, ComboOpensSelectsAndCloses)
{
    Load("s",
         "screen{ combo('c', {0.1,0.9, 0.3,0.04}, {item_h=0.05, drop=3}), button('b', {0.1,0.8, 0.3,0.04}),"
         " button('far', {0.7,0.1, 0.1,0.1}) }");
    TextComboBox combo("s", "c");
    Button b("s", "b"), far("s", "far");
    b.BindButtonClicked([&](Button*) { Note("below"); });
    far.BindButtonClicked([&](Button*) { Note("far"); });
    // The callback must be given the combo's own list proxy; another address would be logged as
    // "?".
    combo->BindListBoxSelChgdByUser(
        [&](ListBox* l, int i) { Note((l == combo.GetTextListBox() ? "chosen" : "?") + std::to_string(i)); });
    Click(combo.GetRect());
    EXPECT_FALSE(combo.IsExpanded()) << "nothing to choose";
    for (int i = 0; i < 5; ++i)
    {
        combo->AddItem("", LocString(u"x"), i);
    }

    // The list is three rows of 0.05 high. Below the combo it would reach 0.94 + 0.15 = 1.09, past
    // the window, so it opens upwards and ends at the combo's top, 0.9.
    Click(combo.GetRect());
    ASSERT_TRUE(combo.IsExpanded());
    EXPECT_NEAR(combo->GetRect().ymax, 0.9f, 1e-4) << "above, there is no room below";
    // With the list from 0.75 to 0.9, row 1 has its middle at 0.825, on the button 'b' that spans
    // 0.8 to 0.84. The list must win.
    Click(combo->GetItemRect(1));
    EXPECT_EQ(Log(), "chosen1") << "not the button that the list covers";
    EXPECT_FALSE(combo.IsExpanded());
    Click(combo.GetRect());
    Click(far.GetRect());
    EXPECT_FALSE(combo.IsExpanded());
    EXPECT_EQ(Log(), "") << "the click only closed the list";
    Click(combo.GetRect());
    // Down moves the choice from 1 to 2 and counts as made by the user. Escape then closes the
    // list and keeps that choice.
    Key(Plat::Key_Down);
    Key(Plat::Key_Escape);
    EXPECT_EQ(Log(), "chosen2");
    EXPECT_FALSE(combo.IsExpanded());
    Click(combo.GetRect());
    combo.SetEnabled(false);
    // The open list is checked after an update, since disabling the combo goes through its proxy
    // and not through an input event.
    manager.Update(0.1f);
    EXPECT_FALSE(combo.IsExpanded());
}

TEST_F(RoutingTest, AnOpenListTakesItsKeysBeforeAFieldThatHasTheKeyboard)
{
    Load("s", "screen{ combo('c', {0,0, 0.5,0.05}), edit('e', {0,0.8, 0.5,0.1}) }");
    TextComboBox combo("s", "c");
    EditText chat("s", "e");
    combo->AddItem("", LocString(u"x"));
    Click(combo.GetRect());
    // Now the list is open and the field captures at the same time. Down and Escape go to the
    // list, the characters to the field, and the Escape that closes the list must not end the
    // capturing.
    chat.StartCapturing();
    Key(Plat::Key_Down);
    Type(U"hi");
    Key(Plat::Key_Escape);
    EXPECT_FALSE(combo.IsExpanded());
    EXPECT_EQ(combo->GetSelectedIndex(), 0);
    EXPECT_TRUE(chat.IsCapturing());
    EXPECT_EQ(chat.GetText(), u"hi");
}

TEST_F(RoutingTest, ListsScrollByWheelAndBar)
{
    Load("s", "screen{ list('l', {0,0, 0.5,0.2}, {item_h=0.05}) }");
    TextListBox l("s", "l");
    for (int i = 0; i < 20; ++i)
    {
        l.AddItem("", LocString(u"x"));
    }
    // Twenty rows of 0.05 are 1 high in a list of 0.2, which leaves 0.8 to scroll.
    EXPECT_NEAR(l.GetScrollRange().y, 0.8f, 1e-4);
    Point(0.1f, 0.1f);
    EXPECT_TRUE(manager.InjectInput({.type = Plat::InputEvent::Wheel, .x = 0.1f, .y = 0.1f, .wheel = -1}));
    const float step = l.GetScrollPos();
    EXPECT_GT(step, 0);
    EXPECT_NEAR(l.GetItemRect(0).ymin, -step, 1e-5);
    l.ScrollToEnd();
    EXPECT_NEAR(l.GetItemRect(19).ymax, 0.2f, 1e-4);
    // This is on the bar at the list's right edge, near its lower end. The drag leaves the list
    // sideways and upwards, still scrolls to the top and selects no row.
    Point(0.497f, 0.19f);
    Press();
    Point(0.9f, -1);
    Release();
    EXPECT_EQ(l.GetScrollPos(), 0);
    EXPECT_EQ(l.GetSelectedIndex(), ListBox::LBI_Null);

    l.SetItemHeight(1, 0.1f);
    // Row 0 ends at 0.05 and row 1 is now 0.1 high, so row 2 begins at 0.15, without an update in
    // between.
    EXPECT_NEAR(l.GetItemRect(2).ymin, 0.15f, 1e-5) << "later items move at once";
    // Far beyond the range. After the deletions two rows of 0.05 remain, which fit into 0.2, so
    // the position must return to 0; resizing then shrinks the list to their 0.1.
    l.SetScrollPos(5);
    for (int i = 0; i < 18; ++i)
    {
        l.DeleteItem(0);
    }
    EXPECT_EQ(l.GetScrollPos(), 0) << "all fits again";
    l.ResizeListBox();
    EXPECT_NEAR(l.GetRect().ymax, 0.1f, 1e-5);
}

TEST_F(RoutingTest, NestedListsAndLinks)
{
    Load("s", "screen{ rows('outer', {0.1,0.1, 0.8,0.8}){ item('group', 0.4){"
              "  rows('inner', {0,0.25, 1,0.5}){ item('entry', 0.1){ linktext('body') } } } } }");
    CustomListBox outer("s", "outer"), inner;
    AttributedTextLabel body;
    CustomListBoxItem group, entry;
    group.RegisterProxy(inner, "inner");
    entry.RegisterProxy(body, "body");
    outer.AddItem("group");
    outer.AddItem("group");
    outer.BindCustomItem(1, group);
    inner.AddItem("entry");
    inner.AddItem("entry");
    inner.BindCustomItem(1, entry);
    // The list's top, the first group, the inner list's offset of 0.25 * 0.4 and the first entry
    // add up to 0.7. Row heights are not scaled by the list around them.
    EXPECT_NEAR(body.GetRect().ymin, 0.1f + 0.4f + 0.1f + 0.1f, 1e-4);

    body.SetText(LocString(u"see https://example.org/a, now"));
    body.BindTextClicked([&](AttributedTextLabel*, const std::u16string& link) {
        Note({link.begin(), link.end()});
    });
    inner.BindListBoxSelChgdByUser([&](ListBox*, int i) { Note("inner" + std::to_string(i)); });
    outer.BindListBoxSelChgdByUser([&](ListBox*, int i) { Note("outer" + std::to_string(i)); });
    const Rect2f r = body.GetRect();
    // Letters are 0.01 wide, so the link starts 0.04 from the left, behind "see ". A click at 0.1
    // hits it, gives the link without the comma and selects no row.
    Click({r.xmin + 0.1f, r.xmin + 0.1f, r.ymin, r.ymax});
    EXPECT_EQ(Log(), "https://example.org/a");
    // The middle is 0.02 from the left, on "see". The click selects the row of the inner list, and
    // the outer list reports nothing.
    Click({r.xmin + 0.01f, r.xmin + 0.03f, r.ymin, r.ymax});
    EXPECT_EQ(Log(), "inner1") << "beside the link";

    body.SetAutoSize(true);
    body.SetText(LocString(std::u16string(200, u'x')));
    EXPECT_GT(body.GetRect().ymax - body.GetRect().ymin, 0.05f) << "read back at once";
}
}
