/*
 * Tests the cursor manager with images and a list that the tests write into the data folder. One
 * test follows the platform's current handle while cursors are loaded, selected and replaced, one
 * reads a list with broken rows, and one saves and restores the count of hiding. The manager is a
 * single instance made by Cursor::Setup, so the images have to be there before it and the fixture
 * shuts it down after each test.
 */
#include "UIFixture.h"

#include "kits/host/TestHost.h"
#include "renderanim/image/Image.h"
#include "ui/CursorManager.h"

class CursorTest : public UITest
{
protected:
    CursorTest()
    {
        std::filesystem::create_directories(data.Path("art/cursor"));
        SaveImage("default");
        SaveImage("attack");
        SaveImage("zoom");
        // Half as high as the others, so that LoadCursor has something to refuse.
        SaveImage("flat", 32, 16);
    }
    // Setup fails while a manager exists, so one left over would spoil the next test.
    ~CursorTest() override { CursorManager::Shutdown(); }

    static void SaveImage(const char* name, uint32_t width = 32, uint32_t height = 32)
    {
        ColourImage image(width, height);
        std::fill_n(image.data, image.count, White);
        // ASSERT_TRUE returns from its function and can't stand in a constructor, hence this
        // function.
        ASSERT_TRUE(Image::Save(Fault::Format("data:art/cursor/%s.tga", name).c_str(), image));
    }
};

// Handles in order: "default" is first, "attack" +1, the replaced "default" +2, the second
// "default" +3. Replacing the selected cursor shows the new handle at once; loading a namesake or
// replacing another one leaves the current handle alone.
TEST_F(CursorTest, KeepsTheSelectedOneWhileOthersComeAndGo)
{
    ASSERT_TRUE(Cursor::Setup(Cursor::MODE_Platform));
    EXPECT_FALSE(Cursor::Setup(Cursor::MODE_Platform));
    CursorManager& cursors = *CursorManager::Instance();
    const Plat::Input::CursorHandle first = Plat::GetCursorForTest(); // handles count upwards
    ASSERT_TRUE(cursors.LoadCursor("attack", 1, 1));                  // moves "default" to the second place
    EXPECT_TRUE(cursors.SetCursor("ATTACK"));
    EXPECT_EQ(Plat::GetCursorForTest(), first + 1);
    EXPECT_TRUE(cursors.SetCursor("Default"));
    EXPECT_EQ(Plat::GetCursorForTest(), first);
    EXPECT_TRUE(cursors.ReplaceCursor("default", 3, 3));
    EXPECT_EQ(Plat::GetCursorForTest(), first + 2);
    EXPECT_TRUE(cursors.LoadCursor("default", 4, 4)); // hides the other one
    EXPECT_TRUE(cursors.ReplaceCursor("attack", 3, 3));
    EXPECT_EQ(Plat::GetCursorForTest(), first + 2);
    EXPECT_TRUE(cursors.SetCursor("default"));
    EXPECT_EQ(Plat::GetCursorForTest(), first + 3);
    // A name that isn't found, or none, leaves the selection as it was.
    EXPECT_FALSE(cursors.SetCursor("nothing"));
    EXPECT_FALSE(cursors.SetCursor(nullptr));
    EXPECT_EQ(Plat::GetCursorForTest(), first + 3);

    Fault::TestLog log;
    EXPECT_FALSE(cursors.LoadCursor("flat", 0, 0));
    EXPECT_TRUE(log.Contains("Cursor image [flat] not 32x32. Load failed."));
    EXPECT_FALSE(cursors.ReplaceCursor("nothing", 0, 0));
    EXPECT_TRUE(log.Contains("Cursor image [nothing] not found. Load failed."));
}

// Without a file Load fails. With it, the row 'b' lacks its YHotspot and 7 is no table, so two of
// four rows remain and 'c' moves up to index 1.
TEST_F(CursorTest, ReadsTheListWithoutItsBrokenRows)
{
    std::vector<CursorListEntry> entries;
    EXPECT_FALSE(CursorManager::Load(entries));
    data.Write(
        "art/cursor/cursorlist.lua",
        "cursorlist = { { TGAName = 'a', XHotspot = 1, YHotspot = 2 }, { TGAName = 'b', XHotspot = 1 }, 7, "
        "{ TGAName = 'c', XHotspot = 3, YHotspot = 4 } }");
    EXPECT_TRUE(CursorManager::Load(entries));
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[1].name, "c");
    EXPECT_EQ(entries[1].hotspotY, 4);
}

TEST_F(CursorTest, BringsTheCountOfHidingBack)
{
    ASSERT_TRUE(Cursor::Setup(Cursor::MODE_Platform));
    // HideCursor raises the count and ShowCursor lowers it. Whether it was -2 or 3, SaveVisibility
    // leaves it at 1 and SyncVisibility brings the old number back.
    for (const int wanted : {-2, 3})
    {
        Plat::Input::FlushCursorVisibility();
        while (Plat::Input::GetCursorVisibilityCount() < wanted)
        {
            Plat::Input::HideCursor();
        }
        while (Plat::Input::GetCursorVisibilityCount() > wanted)
        {
            Plat::Input::ShowCursor();
        }
        CursorManager::Instance()->SaveVisibility();
        EXPECT_EQ(Plat::Input::GetCursorVisibilityCount(), 1);
        CursorManager::Instance()->SyncVisibility();
        EXPECT_EQ(Plat::Input::GetCursorVisibilityCount(), wanted);
    }
}
