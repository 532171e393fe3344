/*
 * Loads small screens from script text, binds callbacks that each note a short word, and compares
 * the words after every step. Log returns what was noted since it was last asked, joined by
 * spaces, and empties itself, so an empty string proves that nothing ran. The steps build on each
 * other: selection, focus and pointer carry over from one to the next, and moving a line changes
 * what the later ones expect.
 */
#include "PanelFixture.h"

// Which callbacks run, in which order, by the program and by the player. The menus and the lobby build on it.
namespace UI
{
namespace
{
std::string Narrow(const std::u16string& text)
{
    return {text.begin(), text.end()};
}

struct EventsTest : PanelTest
{
    void Listen(ListBox& list, const std::string& name = "")
    {
        // Builds one handler for each event. The name is captured by value, because the handlers
        // live on after this method has returned. The index is added to the word, so clearing the
        // selection reads as "changed-1".
        const auto note = [this, name](const char* event) {
            return [this, name, event](ListBox*, int i) { Note(name + event + std::to_string(i)); };
        };
        list.BindListBoxSelChanged(note("changed"));
        list.BindListBoxSelChgdByUser(note("user"));
        list.BindListBoxSelChangedRepeat(note("repeat"));
        list.BindListBoxSelChangedRepeatByUser(note("userRepeat"));
        list.BindListBoxItemActivated(note("activated"));
    }

    void Listen(EditText& edit, const std::string& name)
    {
        edit.BindTextChanged([this, name](EditText*, const std::u16string& text, bool byUser) {
            Note(name + (byUser ? ".typed:" : ".set:") + Narrow(text));
        });
        edit.BindEditTextComplete([this, name](EditText*, bool cancelled, const std::u16string& text) {
            Note(name + (cancelled ? ".cancelled:" : ".done:") + Narrow(text));
        });
        // Also checks the order inside the widget: it must already be capturing when this callback
        // runs.
        edit.BindBeginCapture(
            [this, name](EditText* e) { Note(name + (e->IsCapturing() ? ".begin" : ".?")); });
        edit.BindTab(
            [this, name](EditText*, bool backwards) { Note(name + (backwards ? ".back" : ".tab")); });
    }
};
}

TEST_F(EventsTest, Button)
{
    Load("s", "screen{ button('b', {0.1,0.1, 0.2,0.1}), button('other', {0.5,0.1, 0.2,0.1}) }");
    // The script says 'b' and the test says "B", so the case of a name does not count.
    UI::Button b("s", "B");
    b.BindButtonClicked([&](UI::Button* which) { Note(which == &b ? "clicked" : "?"); });
    b.BindButtonAlternateClicked([&](UI::Button*) { Note("alternate"); });
    b.BindButtonDoubleClickedMouse([&](UI::Button*) { Note("double"); });

    Click(b.GetRect());
    EXPECT_EQ(Log(), "clicked");
    ClickAgain(b.GetRect());
    EXPECT_EQ(Log(), "clicked double");
    ClickAgain(b.GetRect());
    EXPECT_EQ(Log(), "clicked") << "a third click begins anew";
    clock.now += 400'000;
    ClickAgain(b.GetRect());
    EXPECT_EQ(Log(), "clicked") << "too late for a double click";
    Click(b.GetRect(), Plat::Key_MouseRight);
    EXPECT_EQ(Log(), "alternate");

    // Pressed inside b, which spans 0.1 to 0.3, and released at 0.6 over the other button.
    Point(0.2f, 0.15f);
    Press();
    Point(0.6f, 0.15f);
    Release();
    EXPECT_EQ(Log(), "") << "released elsewhere";
    Press();
    b.SetEnabled(false);
    Click(b.GetRect());
    EXPECT_EQ(Log(), "");
}

TEST_F(EventsTest, CheckButton)
{
    Load("s", "screen{ check('c', {0.1,0.1, 0.2,0.1}) }");
    CheckButton c("s", "c");
    // The new state must already be set when the callback runs, so a handler may ask the widget
    // itself.
    c.BindCheckButtonClicked(
        [&](CheckButton* which, bool on) { Note(which->GetChecked() == on ? (on ? "on" : "off") : "?"); });
    c.BindCheckButtonClickedByUser([&](CheckButton*, bool on) { Note(on ? "userOn" : "userOff"); });

    c.SetChecked(true);
    EXPECT_EQ(Log(), "on");
    c.SetChecked(true);
    EXPECT_EQ(Log(), "");
    Click(c.GetRect());
    // The general callback runs before the one that is only for the player.
    EXPECT_EQ(Log(), "off userOff");
}

TEST_F(EventsTest, RadioButton)
{
    // The parent makes the group: a, b and c share a row, while z stands in a row of its own.
    Load("s", "screen{ column{ row{ radio('a'), radio('b', {checked=true}), radio('c') }, row{ radio('z', "
              "{checked=true}) } } }");
    RadioButton r[3];
    for (int i = 0; i < 3; ++i)
    {
        const std::string name(1, char('a' + i));
        r[i].Bind("s", name.c_str());
        r[i].BindRadioButtonClicked([this, name](RadioButton*, bool on) { Note(name + (on ? "+" : "-")); });
        r[i].BindRadioButtonClickedByUser(
            [this, name](RadioButton*, bool on) { Note(name + (on ? "user" : "?")); });
    }

    r[0].SetChecked(true);
    // The old one is unchecked before the new one is checked, so a handler never sees two at once.
    EXPECT_EQ(Log(), "b- a+");
    r[0].SetChecked(true);
    EXPECT_EQ(Log(), "");
    Click(r[2].GetRect());
    EXPECT_EQ(Log(), "a- c+ cuser");
    Click(r[2].GetRect());
    EXPECT_EQ(Log(), "") << "the player cannot uncheck";
    r[2].SetChecked(false);
    EXPECT_EQ(Log(), "c-") << "a group may stand without a checked one";
    EXPECT_TRUE(RadioButton("s", "z").GetChecked()) << "another parent, another group";
}

TEST_F(EventsTest, ListByProgram)
{
    Load("s", "screen{ list('l', {0,0, 0.5,0.5}) }");
    TextListBox l("s", "l");
    Listen(l);
    l.SelectItem(0);
    EXPECT_EQ(Log(), "") << "item 0 of an empty list";
    // The null selection is reported as -1. Asking for it again is silent, whereas selecting the
    // same item again gives a repeat.
    l.SelectItem(ListBox::LBI_Null);
    EXPECT_EQ(Log(), "changed-1") << "a fresh list reports its first selection, whatever it is";
    l.SelectItem(ListBox::LBI_Null);
    EXPECT_EQ(Log(), "");

    for (const char* name : {"a", "b", "c"})
    {
        l.AddItem(name, LocString(u"x"));
    }
    EXPECT_EQ(Log(), "");
    l.SelectItem(1);
    EXPECT_EQ(Log(), "changed1");
    l.SelectItem(1);
    EXPECT_EQ(Log(), "repeat1") << "never changed again: handlers publish what was selected";
    l.SelectItem(7);
    EXPECT_EQ(Log(), "");
    // Deleting an item above the selected one moves the index from 1 to 0 without a callback.
    l.DeleteItem(0);
    EXPECT_EQ(l.GetSelectedIndex(), 0) << "the same item";
    // This deletes the selected item, again in silence. The handlers still believe in the old
    // selection, so clearing it afterwards is reported, although the index is already null.
    l.DeleteItem(0);
    EXPECT_EQ(l.GetSelectedIndex(), ListBox::LBI_Null);
    EXPECT_EQ(Log(), "");
    l.SelectItem(ListBox::LBI_Null);
    EXPECT_EQ(Log(), "changed-1");
    l.SelectItem(0);
    l.DeleteAllItems();
    l.AddItem("a", LocString(u"x"));
    // Index 0 was selected before the list was emptied. It counts as a change again, because the
    // item behind it is a new one.
    l.SelectItem(0);
    EXPECT_EQ(Log(), "changed0 changed0") << "refilled and selected again";
    l.SelectItem(ListBox::LBI_Null);
    EXPECT_EQ(Log(), "changed-1");
}

TEST_F(EventsTest, ListByPlayer)
{
    Load("s", "screen{ list('l', {0,0, 0.5,0.5}) }");
    TextListBox l("s", "l");
    for (int i = 0; i < 3; ++i)
    {
        l.AddItem("", LocString(u"x"));
    }
    Listen(l);
    l.SetItemEnabled(2, false);

    Click(l.GetItemRect(1));
    EXPECT_EQ(Log(), "changed1 user1");
    // The second click of a pair activates the item and does not report a repeated selection as
    // well.
    ClickAgain(l.GetItemRect(1));
    EXPECT_EQ(Log(), "activated1");
    Click(l.GetItemRect(1));
    EXPECT_EQ(Log(), "repeat1 userRepeat1");
    Click(l.GetItemRect(2));
    EXPECT_EQ(Log(), "") << "disabled for the player";
    Key(Plat::Key_Enter);
    EXPECT_EQ(Log(), "activated1") << "the list is under the pointer";
    Key(Plat::Key_Up);
    EXPECT_EQ(Log(), "changed0 user0");
    // Disabling an item stops only the player; the program may still select it.
    l.SelectItem(2);
    EXPECT_EQ(Log(), "changed2");
}

TEST_F(EventsTest, EditField)
{
    Load("s", "screen{ edit('a', {0.1,0.1, 0.2,0.1}, {max=4}), edit('b', {0.5,0.1, 0.2,0.1}) }");
    EditText a("s", "a"), b("s", "b");
    Listen(a, "a");
    Listen(b, "b");

    a.SetText(LocString(u"hello"));
    EXPECT_EQ(Log(), "a.set:hell");
    // The text is compared after it is cut to four characters, so u"hello" equals the u"hell"
    // already there.
    a.SetText(LocString(u"hell"));
    a.SetText(LocString(u"hello"));
    EXPECT_EQ(Log(), "") << "the same after cutting";
    a.StartCapturing();
    a.StartCapturing();
    EXPECT_EQ(Log(), "a.begin");
    // When the program moves the capture, the field that loses it hears nothing. When the player
    // does it by a click, the loser is told that it was cancelled.
    b.StartCapturing();
    EXPECT_EQ(Log(), "b.begin") << "the other stops silently";
    Click(a.GetRect());
    EXPECT_EQ(Log(), "b.cancelled: a.begin");
    Click(a.GetRect());
    EXPECT_EQ(Log(), "");

    // Moves the caret behind the last character, so that Backspace takes the second l and leaves
    // "hel".
    Key(Plat::Key_End);
    Key(Plat::Key_Backspace);
    Type(U"pq");
    EXPECT_EQ(Log(), "a.typed:hel a.typed:help") << "no room for the q";
    Key(Plat::Key_Tab);
    Press(Plat::Key_Shift);
    Key(Plat::Key_Tab);
    // Injected directly with no modifiers while Shift is held down. What the event carries decides
    // the direction, not the state of the key at that moment.
    manager.InjectInput({.type = Plat::InputEvent::Press, .device = 1, .key = Plat::Key_Tab, .modifiers = 0});
    Release(Plat::Key_Shift);
    EXPECT_EQ(Log(), "a.tab a.back a.tab") << "the last one came before Shift";
    Key(Plat::Key_Enter);
    EXPECT_EQ(Log(), "a.done:help");
    a.StartCapturing();
    Key(Plat::Key_Escape);
    EXPECT_EQ(Log(), "a.begin a.cancelled:help");
    a.StartCapturing();
    Click({0.8f, 0.9f, 0.8f, 0.9f});
    EXPECT_EQ(Log(), "a.begin a.cancelled:help");

    // Four ways in which the program can end the capture. None of them calls back, and the typed
    // text stays. The screen is not activated again inside the loop, so deactivating it has to
    // remain the last one.
    for (const auto& end : {std::function<void()>([&] { a.StopCapturing(); }),
                            {[&] { a.SetEnabled(false); }},
                            {[&] { a.SetVisible(false); }},
                            {[&] { manager.DeactivateScreen("s"); }}})
    {
        a.StartCapturing();
        // Throws away the note of the beginning, so that only the end is compared.
        Log();
        end();
        EXPECT_FALSE(a.IsCapturing());
        EXPECT_EQ(Log(), "");
        EXPECT_EQ(a.GetText(), u"help");
        a.SetEnabled(true);
        a.SetVisible(true);
    }
}

TEST_F(EventsTest, ActivationAndTopMost)
{
    Screen* screens[2];
    for (int i = 0; i < 2; ++i)
    {
        const std::string name(1, char('a' + i));
        screens[i] = manager.LoadNewScreen();
        screens[i]->SetName(name.c_str());
        screens[i]->BindActivate([this, name](Screen* s, bool on) {
            Note(name + (s->IsActive() == on ? (on ? "+" : "-") : "?"));
        });
        screens[i]->BindTopMost([this, name](Screen*, bool on) { Note(name + (on ? "top" : "under")); });
    }
    manager.ActivateScreen("a");
    EXPECT_EQ(Log(), "a+ atop");
    manager.ActivateScreen("b");
    EXPECT_EQ(Log(), "b+ aunder btop");
    // The screen is active already, so only the top place changes hands: the one below is told
    // first, then the new top.
    manager.ActivateScreen("a");
    EXPECT_EQ(Log(), "bunder atop") << "only raised";
    // Hiding takes effect with the next Update. The screen loses the top place to the one below it
    // but remains active.
    screens[0]->hidden = 1;
    manager.Update(0.1f);
    EXPECT_EQ(Log(), "aunder btop");
    EXPECT_TRUE(manager.IsScreenActive("a"));
    manager.SetTopMost(false);
    EXPECT_EQ(Log(), "bunder");
    manager.SetTopMost(true);
    manager.DeactivateAllScreens();
    // The first word still belongs to SetTopMost. After it both screens are deactivated, and only
    // then does the top one learn that it is under.
    EXPECT_EQ(Log(), "btop a- b- bunder");
    manager.DeactivateScreen("b");
    EXPECT_EQ(Log(), "");
}

TEST_F(EventsTest, Movie)
{
    struct Film : RenderProxy::RPMovie
    {
        float time = 0;
        bool Play() override { return true; }
        bool Stop() override { return true; }
        bool Pause() override { return true; }
        bool Resume() override { return true; }
        void SeekFraction(float) override {}
        float GetTime() override { return time; }
        void SetAlpha(float) override {}
        // The film lasts one second and returns false once that is reached.
        bool Update(float seconds) override { return (time += seconds) < 1; }
        bool IsFinished() override { return time >= 1; }
        bool IsValid() override { return true; }
        void Render() override {}
        void SetRect(const MathPrim::Rect2f&, float) override {}
    };
    struct Cinema : NullRenderProxy
    {
        std::string asked;
        RPMovie* CreateMovie(const char* name) override
        {
            asked = name;
            // Only the name "none" gets the movie of the base class, which does not start. The
            // full path is kept to show that folder and ending were added.
            return asked == "movies:none.lua" ? NullRenderProxy::CreateMovie(name) : new Film;
        }
    } cinema;
    manager.Initialize(&cinema, "DATA:Art\\UI\\", false);
    Load("s", "screen{ movie('m') }");
    MovieWidget m("s", "m");
    m.BindMovieStopped([&] { Note(m.IsPlaying() ? "?" : "stopped"); });

    // Until the next look at the log nothing may be reported: not a start that fails, not a stop
    // with nothing playing, not a start over a running film, and not Stop with false.
    EXPECT_FALSE(m.Start("none"));
    m.Stop(true);
    EXPECT_TRUE(m.Start("intro"));
    EXPECT_EQ(cinema.asked, "movies:intro.lua");
    EXPECT_TRUE(m.Start("movies:other.lua"));
    m.Stop(false);
    EXPECT_EQ(Log(), "");
    m.Start("intro");
    m.Stop(true);
    EXPECT_EQ(Log(), "stopped");
    m.Start("intro");
    manager.Update(0.6f);
    EXPECT_EQ(Log(), "");
    // 0.6 and 0.6 make 1.2, so the film ends in this update. The third one must not report the end
    // a second time.
    manager.Update(0.6f);
    manager.Update(0.6f);
    EXPECT_EQ(Log(), "stopped");
    // The manager was given a pointer to the local cinema, so it is reset while that still exists.
    ScreenManager::ResetForTest();
}
}
