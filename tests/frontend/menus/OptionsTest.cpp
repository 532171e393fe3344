/*
 * Drives the options menu through its real widgets and checks three places a setting can end up
 * in: SystemConfig, the saved configuration file and the restart request. The fixture opens a page
 * from the main menu, changes a combo box there and reads back the data of the selected item. One
 * parameterised test takes a table of settings first through cancelling and then through
 * accepting; the other menu tests cover sliders, linked qualities, the performance test and the
 * profile name. The two tests without the fixture call static functions with values on both sides
 * of their limits.
 */
#include "tests/frontend/core/MenusRun.h"

#include "frontend/core/startup/PerformanceTestPrompt.h"
#include "frontend/menus/OptionsMenu.h"
#include "kits/core/SystemConfig.h"
#include "kits/script/LuaConfig.h"

namespace
{
class OptionsMenuTest : public MenusTest
{
protected:
    static constexpr const char* Screen = "OptionsMenu";

    OptionsMenuTest() : MenusTest({"window", "nomovies"}) {} // what is offered depends on the device

    // The first click needs the main menu on screen, so the options must have been left before
    // this is called again. A test that is already inside the options clicks the page's button
    // directly.
    void Open(const char* page)
    {
        run.Click(Main, "bttn_options");
        run.Click(Screen, page);
    }

    // Reads the data attached to the selected item, not its position: after item 3 of the sound
    // quality is chosen, the frequency list is expected to give 22050, not an index.
    static uint64_t GetValue(const char* list)
    {
        UI::TextComboBox combo(Screen, list);
        return combo->GetItemData(combo->GetSelectedIndex());
    }

    /// What the next start finds when this program is killed.
    static uint32_t GetSaved(const char* setting)
    {
        LuaConfig file;
        // This is what comes back when the file can't be loaded, so a missing file never looks
        // like a stored setting.
        uint32_t value = SystemConfig::NoValue;
        if (LuaConfigSave::LoadLua(file, "userdata:configuration.lua"))
        {
            LCGetULong(file, setting, value);
        }
        return value;
    }

    /// The first item that is not the selected one.
    void Change(const char* list)
    {
        // The comparison serves as the index: with item 0 selected it is true and picks item 1,
        // with another selected it is false and picks item 0. The list needs two items at least.
        run.Choose(Screen, list, UI::TextComboBox(Screen, list)->GetSelectedIndex() == 0);
    }
};

// Shares its name with the fixture's method. Inside the fixture's tests the method hides this
// type, so Change(list) is a call there, while the base clause below and the list of values mean
// the struct.
struct Change
{
    const char *page, *list, *setting;
    int restartMode; // 0: none, 1: with the question about the resolution, 2: without
};

class OptionsChange : public OptionsMenuTest, public testing::WithParamInterface<Change>
{};
}

TEST_P(OptionsChange, IsStoredAndRestartsWhatItMust)
{
    const auto& [page, list, setting, restartMode] = GetParam();
    const uint32_t before = SystemConfig::GetSetting(setting);
    Open(page);
    Change(list);
    // Leaving this way must drop the change. It also leads back to the main menu, where the second
    // Open has to start.
    run.Click(Screen, "bttn_back");
    EXPECT_EQ(SystemConfig::GetSetting(setting), before);

    Open(page);
    Change(list);
    run.Click(Screen, "bttn_accept");
    EXPECT_NE(SystemConfig::GetSetting(setting), before);
    // Both sides are booleans. In modes 0 and 2 the file must already hold the new value; in mode
    // 1 it must still differ from it, because the question about the resolution has not been
    // answered yet.
    EXPECT_EQ(GetSaved(setting) == SystemConfig::GetSetting(setting), restartMode != 1)
        << "a display that shows nothing must not come back";
    ASSERT_EQ(run->app->IsRestartRequested(), restartMode != 0);
    if (restartMode == 0)
    {
        EXPECT_TRUE(run.IsShown(Main));
        return;
    }
    EXPECT_EQ(GameAppData::Get()->restartMode, restartMode);
    if (std::string_view(setting) == "width")
    {
        EXPECT_EQ(SystemConfig::GetSetting("PrevWidth"), before) << "what it falls back to";
    }
}

// The setting also names its test, so it must be unique in this list and consist of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Each, OptionsChange,
                         testing::Values(Change{"bttn_controls", "drop_show_paths", "ShowPaths", 0},
                                         Change{"bttn_audio", "drop_frequency", "SoundFrequency", 2},
                                         Change{"bttn_video", "drop_texture_detail", "TextureDetail", 2},
                                         Change{"bttn_video", "drop_model_quality", "ModelQuality", 1},
                                         Change{"bttn_video", "drop_antialiasing", "AntiAliasing", 1},
                                         Change{"bttn_video", "drop_resolution", "width", 1}),
                         [](const auto& info) { return info.param.setting; });

TEST_F(OptionsMenuTest, AcceptingWhatIsSetRestartsNothing)
{
    // This page has settings that ask for a restart in the cases above, so the test shows that a
    // difference is needed and not just the accept button.
    Open("bttn_video");
    run.Click(Screen, "bttn_accept");
    EXPECT_FALSE(run->app->IsRestartRequested());
    EXPECT_TRUE(run.IsShown(Main));
}

TEST_F(OptionsMenuTest, OnlyVolumesActAtOnceAndCancelTakesThemBack)
{
    // The value expected while the thumb is in the middle of its bar: 127 for the music, which
    // follows at once, and for the brightness the value it has before the drag, since that one
    // waits to be accepted.
    const struct
    {
        const char *page, *slider, *setting;
        uint32_t moved;
    } cases[] = {{"bttn_audio", "music_volume", "MusicVolume", 127},
                 {"bttn_video", "brightness", "ScreenGamma", SystemConfig::GetSetting("ScreenGamma")}};
    for (const auto& [page, slider, setting, moved] : cases)
    {
        const uint32_t before = SystemConfig::GetSetting(setting);
        Open(page);
        // Both rectangles are taken before the drag, so the thumb's is where the press must land,
        // whatever the slider does afterwards.
        const UI::Rect2f
            bar = UI::GenericWidget(Screen, Fault::Format("slider_bar_%s", slider).c_str()).GetRect(),
            thumb = UI::GenericWidget(Screen, Fault::Format("slider_bttn_%s", slider).c_str()).GetRect();
        const auto point = [&](Plat::InputEvent::Type type, const UI::Rect2f& at) {
            Plat::Input::Inject({.type = type,
                                 .key = type == Plat::InputEvent::Move ? Plat::Key_None : Plat::Key_MouseLeft,
                                 .x = (at.xmin + at.xmax) / 2,
                                 .y = (at.ymin + at.ymax) / 2});
            // Each event gets a frame of its own, so press, move and release are handled one after
            // the other.
            run->RunFrame();
        };
        point(Plat::InputEvent::Press, thumb);
        point(Plat::InputEvent::Move, bar);
        point(Plat::InputEvent::Release, bar);
        // The tolerance is an integer division: for 127 it is 12, so 115 to 139 pass.
        EXPECT_NEAR(SystemConfig::GetSetting(setting), moved, moved / 10) << setting;
        run.Click(Screen, "bttn_back");
        EXPECT_EQ(SystemConfig::GetSetting(setting), before);
    }
}

TEST_F(OptionsMenuTest, QualitiesSetTheirDetailsAndFollowThem)
{
    Open("bttn_audio");
    run.Choose(Screen, "drop_quality_setting", 3);
    EXPECT_EQ(GetValue("drop_frequency"), 22050u);
    EXPECT_EQ(GetValue("drop_voices"), 32u);
    // The link also works upwards: voices item 1 turns the quality into 2, and item 0 fits no
    // quality, which gives 0.
    run.Choose(Screen, "drop_voices", 1);
    EXPECT_EQ(GetValue("drop_quality_setting"), 2u);
    run.Choose(Screen, "drop_voices", 0);
    EXPECT_EQ(GetValue("drop_quality_setting"), 0u) << "custom";

    run.Click(Screen, "bttn_video");
    run.Click(Screen, "rdo_graphics_auto");
    const uint64_t automatic = GetValue("drop_physics");
    // Touching one detail must switch from automatic to custom, and going back to automatic must
    // restore the value noted before.
    Change("drop_physics");
    EXPECT_TRUE(UI::RadioButton(Screen, "rdo_graphics_custom").GetChecked());
    run.Click(Screen, "rdo_graphics_auto");
    EXPECT_EQ(GetValue("drop_physics"), automatic);

    run.Choose(Screen, "drop_shader_quality", 2);
    EXPECT_EQ(GetValue("drop_shadows"), 0u) << "the simplest shaders cast none";

    // Undoes the shader item 2 chosen above, so that the 0 expected at the end is not just left
    // over from it.
    run.Choose(Screen, "drop_shader_quality", 0);
    run.Choose(Screen, "drop_model_quality", 1);
    run.Choose(Screen, "drop_shader_quality", 1);
    EXPECT_EQ(GetValue("drop_shader_quality"), 0u) << "the simplest models have no other shaders";
}

TEST(Options, WarnBeforeTheMemoryIsUsedUp)
{
    using enum OptionsMenu::MemoryClass;
    // Neighbours on both sides of a limit: with 2048 of physical memory 2304 still fits and 2305
    // is tight, 5120 is tight and 5121 too much. In the last case physical memory is plentiful,
    // but 8193 is one more than the address space.
    const std::tuple<uint64_t, uint64_t, uint64_t, OptionsMenu::MemoryClass> cases[] = {
        {2304, 2048, 8192, Fits}, // some of it can be swapped out
        {2305, 2048, 8192, Tight},
        {5120, 2048, 8192, Tight},
        {5121, 2048, 8192, TooMuch},
        {8193, 16384, 8192, TooMuch}};
    for (const auto& [needed, physical, addressSpace, expected] : cases)
    {
        EXPECT_EQ(OptionsMenu::ClassifyMemory(needed, physical, addressSpace), expected) << needed;
    }
}

TEST(Options, RateTheFrameRate)
{
    // A limit belongs to the faster side: 14.9 gives text 2978 and 15 gives 2977, 44.9 still gives
    // 2976 and 45 gives 2975.
    const std::pair<float, int> cases[] = {{14.9f, 2978}, {15, 2977}, {30, 2976}, {44.9f, 2976}, {45, 2975}};
    for (const auto& [rate, text] : cases)
    {
        EXPECT_EQ(PerformanceTestPrompt::GetRatingId(rate), text) << rate;
    }
}

TEST_F(OptionsMenuTest, ThePerformanceTestWantsChangesAcceptedFirst)
{
    Open("bttn_video");
    Change("drop_physics");
    run.Click(Screen, "bttn_performance_test");
    EXPECT_TRUE(run.IsShown("prompt_generic"));
    EXPECT_NE(run.GetMenus().GetRoute(), UIFrontEnd::ToPerformanceTest);
    // Accepting here must store the change and close the options, as the next Open starts from the
    // main menu. With nothing pending the test is then routed to without a question.
    run.Click("prompt_generic", "btn_accept");
    Open("bttn_video");
    run.Click(Screen, "bttn_performance_test");
    EXPECT_EQ(run.GetMenus().GetRoute(), UIFrontEnd::ToPerformanceTest);
}

TEST_F(OptionsMenuTest, ThePlayerCanTakeAnotherName)
{
    run.Click(Main, "bttn_options"); // the field has the keyboard
    UI::EditText name(Screen, "edit_profile_entry");
    name.SetText(u"");
    EXPECT_FALSE(UI::Button(Screen, "bttn_rename_profile_settings").IsEnabled());
    run->Type("ann");
    run.Settle();
    run.Click(Screen, "bttn_rename_profile_settings");
    EXPECT_EQ(PlayerProfileMan::Get()->GetCurrent()->name, u"ann");

    // It counts without that button, too.
    for (const char* end : {"bttn_back", "bttn_accept"})
    {
        name.SetText(u"bea");
        // Switching pages twice checks that the typed name outlasts the page with its field until
        // the options are left.
        run.Click(Screen, "bttn_audio");
        run.Click(Screen, "bttn_controls");
        run.Click(Screen, end);
        const bool isAccepted = std::string_view(end) == "bttn_accept";
        EXPECT_EQ(PlayerProfileMan::Get()->GetCurrent()->name, isAccepted ? u"bea" : u"ann");
        run.Click(Main, "bttn_options");
    }

    const std::u16string longer = u"twenty letters, aye!"; // than the field
    // Renamed while the options are open; they are then left and opened again to fill the field
    // from the long name. Accepting without typing must not write back what the field could hold
    // of it.
    PlayerProfileMan::Get()->RenameProfile(longer, ModInterface::i()->ActiveMod()->name);
    run.Click(Screen, "bttn_back");
    run.Click(Main, "bttn_options");
    run.Click(Screen, "bttn_accept");
    EXPECT_EQ(PlayerProfileMan::Get()->GetCurrent()->name, longer);
}
