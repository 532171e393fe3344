/*
 * Feeds made-up events to the input code and checks what a game would see of them. Input::Inject
 * only stores an event; Input::Poll brings it into effect, after which IsKeyPressed and
 * GetCursorPos show the new state and PopEvent hands out the events of that poll. Events not taken
 * by then are dropped at the next poll. Key names, the cursor's visibility count and its image are
 * checked without injected events.
 */
#include "kits/host/Input.h"
#include "kits/host/TestHost.h"
#include "kits/host/WindowEvents.h"

#include <gtest/gtest.h>

using namespace Plat;

static InputEvent Event(int type, int key)
{
    InputEvent event;
    event.type = type;
    // Mouse buttons are numbered from Key_MouseLeft upwards and belong to device 0; lower keys
    // count as device 1.
    event.device = key >= Key_MouseLeft ? 0 : 1;
    event.key = static_cast<InputKey>(key);
    return event;
}

static void Press(int key)
{
    Input::Inject(Event(InputEvent::Press, key));
}

static void Release(int key)
{
    Input::Inject(Event(InputEvent::Release, key));
}

class InjectedInput : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetForTest();
        Input::Setup(false);
    }

    /// How often a combination is seen in what happened since the last poll.
    static int CountCombo(const char* name, bool repeats = false)
    {
        const ComboKey combo = Input::GetComboKeyFromName(name);
        // A count of zero means that the name could not be read, and such a combination would make
        // the result meaningless.
        EXPECT_GT(combo.count, 0) << name;
        Input::Poll();
        int count = 0;
        // Empties the queue, so what one call has counted cannot be counted by the next.
        for (InputEvent event; Input::PopEvent(event);)
        {
            count += Input::IsComboKeyPressed(event, combo, repeats);
        }
        return count;
    }
};

TEST_F(InjectedInput, HoldsKeysFromPressToRelease)
{
    Press(Key_Alt);
    EXPECT_FALSE(Input::IsKeyPressed(Key_Alt)) << "nothing happens between two polls";
    Input::Poll();
    EXPECT_TRUE(Input::IsKeyPressed(Key_Alt));
    // Alt went down in an earlier poll and is still held, which has to be enough for the
    // combination.
    Press(Key_F4);
    EXPECT_EQ(CountCombo("Alt+F4"), 1);
    Release(Key_F4);
    Release(Key_Alt);
    Input::Poll();
    EXPECT_FALSE(Input::IsKeyPressed(Key_Alt));

    InputEvent event;
    // Both releases are queued, F4 first. Only that one is taken, so the release of Alt is what
    // the next poll throws away.
    ASSERT_TRUE(Input::PopEvent(event));
    EXPECT_EQ(event.key, Key_F4);
    Input::Poll();
    EXPECT_FALSE(Input::PopEvent(event)) << "what nobody took is gone";
    // Numbers outside the range of keys answer false.
    EXPECT_FALSE(Input::IsKeyPressed(-1));
    EXPECT_FALSE(Input::IsKeyPressed(100000));
}

TEST_F(InjectedInput, TogglesTheConsoleOnceWhileItsKeyIsHeld)
{
    // Presses without a release between them are repeats, and only the first counts. The fourth
    // one below is a repeat too and counts because the caller asks for repeats.
    Press('`');
    Press('`');
    Press('`');
    EXPECT_EQ(CountCombo("`"), 1);
    Press('`');
    EXPECT_EQ(CountCombo("`", true), 1);
}

TEST_F(InjectedInput, TellsCombinationsApart)
{
    // All within one frame: what counts is what was held when the key went down.
    const auto tap = [] {
        Press(Key_Control);
        Press('A');
        Release('A');
        Release(Key_Control);
    };
    tap();
    EXPECT_EQ(CountCombo("Control+A"), 1);
    tap();
    // The match is exact: Control was held when A went down, so plain "A" does not fit, just as a
    // missing Shift spoils the next one.
    EXPECT_EQ(CountCombo("A"), 0);
    tap();
    EXPECT_EQ(CountCombo("Control+Shift+A"), 0);
    tap();
    EXPECT_EQ(CountCombo("Control"), 1);
    // Control was released by the last tap, so this A stands alone.
    Press('A');
    EXPECT_EQ(CountCombo("Control+A"), 0);
}

TEST(KeyNames, ReadAnyCaseAndWriteOneSpelling)
{
    // Case and blanks around the plus do not matter, and "~" names the same key as "`". Writing
    // the key back gives one fixed spelling.
    const std::pair<const char*, const char*> cases[] = {{"ctrl + SHIFT+f5", "Control+Shift+F5"},
                                                         {"~", "`"},
                                                         {"up", "Up"},
                                                         {"q", "Q"},
                                                         {"pad7", "Pad7"},
                                                         {"esc", "Escape"},
                                                         {"Alt+;", "Alt+;"}};
    for (const auto& [in, out] : cases)
    {
        EXPECT_EQ(Input::GetComboKeyName(Input::GetComboKeyFromName(in)), out);
    }
    // Refused are empty names or parts, unknown names, a key given twice, four keys at once (three
    // are accepted above) and a character outside ASCII.
    for (const char* wrong : {"", "+", "Control+", "Bogus", "A+A", "Control+Shift+Alt+A", "\xC3\xA9"})
    {
        EXPECT_EQ(Input::GetComboKeyFromName(wrong).count, 0) << wrong;
    }
    // Pins the number itself, which a test of names alone would not notice changing.
    EXPECT_EQ(Input::GetComboKeyFromName("F11").keys[0], 154);
}

TEST_F(InjectedInput, MovesThePointer)
{
    InputEvent move = Event(InputEvent::Move, 0);
    // Event gives key 0 to device 1, but a move belongs to the pointer.
    move.device = 0;
    move.x = 0.25f;
    // Beyond the edge: the pointer stops at 1.0, while x = 0.25 is taken as it is.
    move.y = 2.0f;
    Input::Inject(move);
    Press(Key_MouseLeft);
    Input::Poll();

    float x, y;
    Input::GetCursorPos(x, y);
    EXPECT_EQ(x, 0.25f);
    EXPECT_EQ(y, 1.0f);
    InputEvent event;
    // Discards the move, which comes before the click in the queue.
    Input::PopEvent(event);
    ASSERT_TRUE(Input::PopEvent(event));
    EXPECT_EQ(event.x, 0.25f) << "a click without a position happens at the pointer";

    Input::FreezeCursor(true);
    Input::Inject(move);
    Input::Poll();
    ASSERT_TRUE(Input::PopEvent(event));
    // While the cursor is frozen the event keeps its full 2.0 and the pointer stays where it was.
    EXPECT_EQ(event.y, 2.0f) << "now a difference";
    Input::GetCursorPos(x, y);
    EXPECT_EQ(y, 1.0f);
    Input::FreezeCursor(false);
}

TEST_F(InjectedInput, CountsWhoHidesTheCursor)
{
    // Hiding adds one and showing takes one away, with no lower limit at zero: 1, 0, 1, 0, -1.
    // Flushing returns to 1 from wherever the count stands.
    EXPECT_EQ(Input::GetCursorVisibilityCount(), 1);
    Input::FlushCursorVisibility(); // front end
    Input::ShowCursor();
    EXPECT_EQ(Input::GetCursorVisibilityCount(), 0);
    Input::HideCursor(); // movie
    EXPECT_EQ(Input::GetCursorVisibilityCount(), 1);
    Input::ShowCursor();
    Input::ShowCursor(); // pause menu in a match
    EXPECT_EQ(Input::GetCursorVisibilityCount(), -1);
    Input::FlushCursorVisibility();
    EXPECT_EQ(Input::GetCursorVisibilityCount(), 1);
}

TEST(CursorRows, StandUpright)
{
    Input::CursorDesc cursor{};
    // Pixels are stored column by column from the bottom up, at column * 32 + height. Index 31 is
    // thus the top of column 0 and becomes rows[0]; index 160, the bottom of column 5, becomes row
    // 31, at 31 * 32 + 5 = 997.
    cursor.pixels[0 * 32 + 31] = 1; // first column, from below: the top left pixel
    cursor.pixels[5 * 32 + 0] = 2;  // bottom of column 5
    const std::vector<uint32_t> rows = Input::GetRows(cursor);
    EXPECT_EQ(rows[0], 1u);
    EXPECT_EQ(rows[31 * 32 + 5], 2u);
}
