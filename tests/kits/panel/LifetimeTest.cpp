/*
 * Lets handlers delete proxies, rows and whole screens while the toolkit is still in the middle of
 * calling them, and checks proxies that exist before or after their widgets. A proxy is a handle
 * bound by screen and widget name, and several can share one widget. The logs show which callbacks
 * still ran, and the updates and draws at the end of some tests touch whatever the handlers left
 * behind.
 */
#include "PanelFixture.h"

// Callbacks may destroy what they came from.
namespace UI
{
namespace
{
struct LifetimeTest : PanelTest
{
    const char* const chat = "screen{ rows('l', {0,0, 1,1}){ item('Entry', 0.1){ button('b', {0,0, 0.5,1}),"
                             " text('t', {0.5,0, 0.5,1}) } }, button('top', {0.1,0.8, 0.2,0.1}) }";
};

struct Row : CustomListBoxItem
{
    Button b;
    TextLabel t;
    Row()
    {
        // Both orders of the arguments are in use. The names also differ in case from the 'b' in
        // the file, which must not matter.
        RegisterProxy(b, "B");
        RegisterProxy("t", t);
    }
};
}

TEST_F(LifetimeTest, HandlerRefillsTheListAndUnloadsTheScreenItWasCalledFrom)
{
    Load("s", chat);
    CustomListBox list("s", "l");
    auto row = std::make_unique<Row>();
    list.AddItem("Entry");
    ASSERT_TRUE(list.BindCustomItem(0, *row));
    row->b.BindButtonClicked([&](Button* b) {
        const std::string keep(100, 'x'); // on the handler's own stack and heap
        // Replaces the callback that is running. The captures are needed until the last line, so
        // the toolkit must keep the callable alive until it returns.
        b->BindButtonClicked({});
        list.DeleteAllItems();
        list.AddItem("Entry");
        // Destroys the button that was handed in; b must not be used after this.
        row.reset();
        manager.UnloadScreen("s");
        manager.Flush();
        EXPECT_EQ(manager.FindScreen("s"), nullptr);
        EXPECT_FALSE(list.IsBound());
        Note("done" + std::to_string(keep.size()));
    });
    Click(row->b.GetRect());
    EXPECT_EQ(Log(), "done100");
    // Passes over the manager once more, to meet any leftover of the unloaded screen.
    manager.Update(0.1f);
    manager.Draw(0.1f);
}

TEST_F(LifetimeTest, SelectionHandlerDeletesItsListsProxyAndItems)
{
    Load("s", "screen{ list('l') }");
    auto first = std::make_unique<TextListBox>("s", "l");
    TextListBox second("s", "l");
    first->AddItem("a", LocString(u"a"));
    // Deletes the rows and then the proxy that owns this callback, and still logs afterwards. The
    // second proxy is told after that, and sees 0 rows because both share one list.
    first->BindListBoxSelChanged([&](ListBox* l, int) {
        l->DeleteAllItems();
        first.reset();
        Note("first");
    });
    second.BindListBoxSelChanged([&](ListBox* l, int) { Note("second" + std::to_string(l->GetCount())); });
    second.BindListBoxSelChgdByUser([&](ListBox*, int) { Note("user"); });
    Click(second.GetItemRect(0));
    EXPECT_EQ(Log(), "first second0 user");
}

TEST_F(LifetimeTest, TwoProxiesOnOneButtonOneGoesInsideTheClick)
{
    Load("s", chat);
    auto one = std::make_unique<Button>("s", "top");
    auto two = std::make_unique<Button>("s", "top");
    Button three("s", "top");
    // Callbacks run in the order of binding. The second proxy is destroyed before its turn and
    // must be skipped, without losing the third.
    one->BindButtonClicked([&](Button*) {
        Note("one");
        two.reset();
    });
    two->BindButtonClicked([&](Button*) { Note("two"); });
    three.BindButtonClicked([&](Button*) { Note("three"); });
    Click(three.GetRect());
    EXPECT_EQ(Log(), "one three");

    // The binding moves to the new object, so handlers must get its address and not the old one.
    // The old proxy is unbound, and setting its text does nothing.
    Button moved = std::move(three);
    moved.BindButtonClicked([&](Button* b) { Note(b == &moved ? "moved" : "?"); });
    EXPECT_FALSE(three.IsBound());
    three.SetText(LocString(u"harmless"));
    Click(moved.GetRect());
    EXPECT_EQ(Log(), "one moved");
}

TEST_F(LifetimeTest, ProxyRemembersWhatWasSetBeforeBinding)
{
    TextLabel label("s", "t");
    CheckButton check("s", "c");
    EXPECT_FALSE(label.IsBound());
    // Nothing is bound yet, so these calls are kept in the proxies and applied by Bind, where they
    // win over the file's text. Until then the getter returns an empty text.
    label.SetText(LocString(u"early"));
    label.SetVisible(false);
    label.SetTextColour(0xFF112233);
    check.SetChecked(true);
    check.SetEnabled(false);
    check.BindCheckButtonClicked([&](CheckButton*, bool) { Note("clicked"); });
    EXPECT_EQ(label.GetText().str(), u"");

    Load("s", "screen{ text('T', 'from the file'), check('c') }");
    EXPECT_TRUE(label.Bind("s", "t"));
    // Applying the stored tick must not look like a click, hence the empty log below.
    EXPECT_TRUE(check.Bind("s", "c"));
    EXPECT_EQ(label.GetText().str(), u"early");
    EXPECT_FALSE(label.IsVisible());
    EXPECT_EQ(label.GetTextColour(), 0xFF112233u);
    EXPECT_TRUE(check.GetChecked());
    EXPECT_FALSE(check.IsEnabled());
    EXPECT_EQ(Log(), "");
    EXPECT_FALSE(EditText("s", "t").IsBound()) << "another kind of widget";
}

TEST_F(LifetimeTest, RowItemsUnbindAndTheRowKeepsItsLook)
{
    Load("s", chat);
    CustomListBox list("s", "l");
    // An unknown template still gives a row, and one with a 't' in it, as the text read back below
    // shows.
    const int index = list.AddItem("nobody knows this template");
    {
        // The proxies unbind at the end of this block, but the text was written to the row, where
        // the next proxy finds it.
        Row temporary;
        list.BindCustomItem(temporary, index);
        temporary.t.SetText(LocString(u"kept"));
    }
    Row again;
    list.BindCustomItem(index, again);
    EXPECT_EQ(again.t.GetText().str(), u"kept");
    list.DeleteItem(index);
    EXPECT_FALSE(again.t.IsBound());
    // The only row is gone, so index 0 is out of range and the binding is refused.
    EXPECT_FALSE(list.BindCustomItem(0, again));
}

TEST_F(LifetimeTest, ScreenUnloadsItselfFromEachNotification)
{
    const auto unload = [this](Screen* s) {
        Note(s->GetName());
        manager.UnloadScreen(s);
        // Unloading twice must do no more than once.
        manager.UnloadScreen(s);
    };
    manager.LoadNewScreen()->SetName("input");
    manager.FindScreen("input")->BindInput([&](Screen* s, const Plat::InputEvent&) {
        unload(s);
        return false;
    });
    manager.LoadNewScreen()->SetName("update");
    manager.FindScreen("update")->BindUpdate([&](Screen* s, float, bool, bool) { unload(s); });
    manager.LoadNewScreen()->SetName("activate");
    // Unloading an active screen deactivates it, which calls this again; that is why "activate" is
    // logged twice.
    manager.FindScreen("activate")->BindActivate([&](Screen* s, bool) { unload(s); });
    manager.ActivateScreen("input");
    manager.ActivateScreen("update");
    manager.ActivateScreen("activate");
    manager.Update(0.1f);
    // The press unloads the screen, so the release does not reach it and "input" is logged once.
    Key(Plat::Key_Escape);
    EXPECT_EQ(Log(), "activate activate update input");
    EXPECT_EQ(manager.FindScreen("update"), nullptr);
    manager.Update(0.1f);
}

TEST_F(LifetimeTest, CustomDrawingMayUnloadItsScreen)
{
    Load("s", "screen{ custom('world'), text('after', 'x') }");
    CustomWidget world("s", "world");
    // Runs in the middle of drawing, while the text behind it in the same screen is still to come.
    world.BindDraw([&](CustomWidget*, RenderProxy&) { manager.UnloadScreen("s"); });
    manager.Draw(0.1f);
    manager.Update(0.1f);
    EXPECT_FALSE(world.IsBound());
}
}
