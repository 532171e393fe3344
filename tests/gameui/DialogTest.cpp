/*
 * Drives the dialogs of a running match through clicks, keys and typed text, and checks what
 * becomes of the match, the settings and the saved files. The fixture starts a match for each test
 * and opens the pause menu, so a test that needs the match to run presses Escape first. Input goes
 * to the topmost dialog, and closing it uncovers the one below. Loading, restarting and leaving
 * are only requested by a dialog; frames have to run before their result can be checked.
 */
#include "RunningMatch.h"

#include <lua.hpp>

#include "kits/core/SystemConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/replay/GameRecorder.h"
#include "mods/halvorn/Hud.h"

namespace
{
class Dialogs : public testing::Test
{
protected:
    Dialogs()
    {
        match.Start();
        match.Load();
        match.Press(Plat::Key_Escape);
    }

    // Lists what the game itself finds in the folder, so a file written elsewhere or under a
    // foreign name would not be counted.
    std::vector<ScenarioDesc> GetSaves() const
    {
        std::vector<ScenarioDesc> saves;
        WorldManager::Get()->ListSaveGames("Save:Skirmish\\", saves, true);
        return saves;
    }

    // Needs the pause menu to be open and on top. It does not check the outcome, so a test can use
    // it for a save that fails.
    void SaveAs(std::string_view name)
    {
        match.Click("pause_menu", "bttn_save_game");
        match.Type(name);
        match.Press(Plat::Key_Enter);
    }

    RunningMatch match;
};
}

TEST_F(Dialogs, TheMenuStopsTheMatchUntilEscape)
{
    const uint32_t frame = match.GetMatch().GetCurrentFrame();
    // A second of frames passes, yet the match's own frame count must stand still.
    match.Play(1);
    EXPECT_EQ(match.GetMatch().GetCurrentFrame(), frame);

    match.Click("pause_menu", "bttn_options");
    match.Press(Plat::Key_Escape); // only the topmost
    EXPECT_FALSE(match.IsShown("pause_options"));
    EXPECT_TRUE(match.IsShown("pause_menu"));
    match.Press(Plat::Key_Escape);
    EXPECT_FALSE(match.IsShown("pause_menu"));
    match.Play(1);
    EXPECT_GT(match.GetMatch().GetCurrentFrame(), frame);
}

TEST_F(Dialogs, NobodyWaitsForTheMenuOfANetworkedMatch)
{
    // The menu is closed and opened again because pausing and the state of the buttons are settled
    // when it is shown.
    match.Press(Plat::Key_Escape);
    match.GetInfo().gameType = GameInfo::Multiplayer;
    match.GetInfo().players[1].type = GameInfo::RemoteHuman;
    match.GetUI().ShowPauseMenu();
    EXPECT_FALSE(match.GetMatch().IsPaused());
    EXPECT_EQ(UI::TextLabel("pause_menu", "lblTitle").GetText(), Localizer::GetString(5316)); // not "Paused"
    for (const char* button : {"bttn_save_game", "bttn_load_game", "bttn_restart_game"})
    {
        EXPECT_FALSE(UI::Button("pause_menu", button).IsEnabled()) << button;
    }
    // The match really is a skirmish against the computer, so it gets its own settings back before
    // the fixture takes it down.
    match.GetInfo().gameType = GameInfo::Skirmish;
    match.GetInfo().players[1].type = GameInfo::LocalComputer;
}

TEST_F(Dialogs, VolumesAreHeardAtOnceAndGoBackWithCancel)
{
    match.Click("pause_menu", "bttn_options");
    match.Mouse(Plat::InputEvent::Press, "pause_options", "slider_bar_music_volume", 0.5f);
    // Half of 255 is 127; the 2 allows for the width of a pixel on the slider.
    EXPECT_NEAR(SystemConfig::GetSetting("MusicVolume"), 127, 2);
    // While the button is held the slider follows the mouse beyond its edge, and the value stops
    // at 0.
    match.Mouse(Plat::InputEvent::Move, "pause_options", "slider_bar_music_volume", -3); // drags it out
    EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), 0u);
    match.Mouse(Plat::InputEvent::Release, "pause_options", "slider_bar_music_volume", -3);
    // After the release a move over the slider changes nothing, so the 0 stays.
    match.Mouse(Plat::InputEvent::Move, "pause_options", "slider_bar_music_volume", 0.5f);
    EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), 0u);
    match.Click("pause_options", "bttn_pause_options_cancel");
    // Cancel brings back the value from before the dialog was opened, not the one before the last
    // drag.
    EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), 255u);
}

TEST_F(Dialogs, SavingOptionsKeepsWhatWasNotTouched)
{
    const auto key = [](const char* name) { return Dictionary::Instance().GetKey(name); };
    // Numbers set past the dialog. Saving must leave them as they are, since their controls are
    // not used below.
    SystemConfig::SetSetting({{key("ModelDetail"), 100}, {key("MouseScroll"), 77}, {key("ScreenGamma"), 6}});
    match.Click("pause_menu", "bttn_options");
    UI::TextComboBox("pause_options", "drop_effects_density")->SelectItem(2);
    match.Press(Plat::Key_Enter);
    EXPECT_FALSE(match.IsShown("pause_options"));
    // The third item is stored as 1: the place in the list is not the stored number.
    EXPECT_EQ(SystemConfig::GetSetting("EffectsDensity"), 1u);
    EXPECT_EQ(SystemConfig::GetSetting("ModelDetail"), 100u);
    EXPECT_EQ(SystemConfig::GetSetting("MouseScroll"), 77u);
    EXPECT_EQ(SystemConfig::GetSetting("ScreenGamma"), 6u);
}

TEST_F(Dialogs, DefaultsAreStoredOnlyByThePlayer)
{
    const auto key = [](const char* name) { return Dictionary::Instance().GetKey(name); };
    SystemConfig::SetSetting(
        {{key("MouseScroll"), 77}, {key("PlayerColour"), 1}, {key("MusicVolume"), 100}, {key("Shadows"), 2}});
    // Cancelling comes first, because it must leave the player's own values in place for the
    // second round. Once the defaults are saved those values are gone.
    for (const bool isSaved : {false, true})
    {
        match.Click("pause_menu", "bttn_options");
        match.Click("pause_options", "bttn_pause_options_default");
        EXPECT_TRUE(match.IsShown("pause_options"));
        // Sound follows the dialog at once, so the default is already in the settings before
        // anything is saved; cancelling puts 100 back.
        EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), 255u) << "as heard";
        match.Click("pause_options", isSaved ? "bttn_pause_options_save" : "bttn_pause_options_cancel");
        EXPECT_EQ(SystemConfig::GetSetting("MouseScroll"), isSaved ? 127u : 77u);
        EXPECT_EQ(SystemConfig::GetSetting("PlayerColour"), isSaved ? 0u : 1u);
        EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), isSaved ? 255u : 100u);
        // Shadows are not among the settings that the defaults button resets, so 2 stays in both
        // rounds.
        EXPECT_EQ(SystemConfig::GetSetting("Shadows"), 2u);
    }
}

TEST_F(Dialogs, SavingNeverTakesAnotherSavedGameAway)
{
    match.Click("pause_menu", "bttn_save_game");
    match.Press(Plat::Key_Enter); // no name
    EXPECT_TRUE(match.IsShown("SaveGamePopup"));
    match.Press(Plat::Key_Escape);
    EXPECT_FALSE(match.IsShown("SaveGamePopup"));

    SaveAs("../x");
    // The path in the name does not lead out of the folder, and the title still keeps it letter
    // for letter.
    ASSERT_EQ(GetSaves().size(), 1u); // where saved games lie, whatever it is called
    EXPECT_EQ(GetSaves()[0].saveTitle, u"../x");
    EXPECT_FALSE(match.IsShown("SaveGamePopup"));
    EXPECT_FALSE(match.IsShown("MessageBoxPopup"));

    // The same title again makes a second file. The first is not overwritten, and no question is
    // asked.
    SaveAs("../x");
    EXPECT_FALSE(match.IsShown("SaveGamePopup"));
    EXPECT_EQ(GetSaves().size(), 2u);
}

TEST_F(Dialogs, AFailedSaveIsTold)
{
    std::string folder = "Save:Skirmish";
    // Replaces the alias by the real path in the same string, which the file functions below need.
    ASSERT_TRUE(FilePath::ConvertFromAlias(folder, StreamWrite));
    std::filesystem::remove_all(folder);
    // A plain file now has the folder's name, so nothing can be written beneath it and the save
    // must fail.
    std::ofstream(folder) << "no folder";
    SaveAs("evening");
    EXPECT_TRUE(match.IsShown("MessageBoxPopup"));
    // The dialog stays open under the message, so the typed name is not lost and the player can
    // try again.
    EXPECT_TRUE(match.IsShown("SaveGamePopup"));
    match.Press(Plat::Key_Enter);
    EXPECT_FALSE(match.IsShown("MessageBoxPopup"));
    // Clears the name, so that a folder can stand there again.
    std::filesystem::remove(folder);
}

TEST_F(Dialogs, ALoadedGameGoesOnWhereItWas)
{
    match.Press(Plat::Key_Escape);
    // Three seconds put the saved frame well ahead of a match that has just been restarted;
    // otherwise the comparisons below could not tell the two apart.
    match.Play(3);
    match.GetUI().ShowPauseMenu();
    SaveAs("evening");
    const uint32_t saved = match.GetMatch().GetCurrentFrame();

    match.Click("pause_menu", "bttn_restart_game");
    // Restarting asks first, and Enter agrees.
    match.Press(Plat::Key_Enter);
    match.Play(0.25);
    match.Load();
    // Proves that the match really began anew, so that reaching the saved frame later can only
    // come from loading.
    EXPECT_LT(match.GetMatch().GetCurrentFrame(), saved);
    EXPECT_FALSE(match.IsShown("pause_menu"));
    EXPECT_FALSE(match.GetMatch().IsPaused());

    match.GetUI().ShowPauseMenu();
    match.Click("pause_menu", "bttn_load_game");
    match.Click("pause_load", "bttn_pause_load_game");
    match.Play(0.25);
    match.Load();
    EXPECT_GE(match.GetMatch().GetCurrentFrame(), saved);
    EXPECT_FALSE(match.IsShown("pause_load"));
}

TEST_F(Dialogs, ADamagedSavedGameLeavesTheMatchAlone)
{
    SaveAs("evening");
    std::string path = Fault::ToNarrow(GetSaves().at(0).filePath);
    ASSERT_TRUE(FilePath::ConvertFromAlias(path));
    // One byte less leaves the head readable: the game is still listed and can be chosen, and the
    // damage shows only when it is loaded.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);

    match.Click("pause_menu", "bttn_load_game");
    match.Click("pause_load", "bttn_pause_load_game");
    EXPECT_TRUE(match.IsShown("MessageBoxPopup"));
    match.Press(Plat::Key_Enter);
    // Gives a load that had been started by mistake the time to replace the match.
    match.Play(0.25);
    EXPECT_TRUE(match.IsShown("pause_load") && match.GetMatch().IsRunning());
    match.Press(Plat::Key_Escape);

    std::filesystem::resize_file(path, 100); // now its head, too
    match.Click("pause_menu", "bttn_load_game");
    // With only 100 bytes left the file cannot be offered, so there is nothing to load and the
    // button is off.
    EXPECT_FALSE(UI::Button("pause_load", "bttn_pause_load_game").IsEnabled());
}

TEST_F(Dialogs, LeavingASkirmishLosesItAndTheRecordingIsKept)
{
    match.Click("pause_menu", "bttn_quit_game");
    // Escape refuses the question and returns to the menu; Enter, further down, accepts it.
    match.Press(Plat::Key_Escape);
    EXPECT_TRUE(match.IsShown("pause_menu"));
    match.Click("pause_menu", "bttn_quit_game");
    match.Press(Plat::Key_Enter);
    match.Play(0.5);
    // Leaving first ends the match with a result; the match itself is still there until LeaveGame.
    EXPECT_TRUE(match.GetMatch().IsMatchOver());
    EXPECT_FALSE(match.IsShown("pause_menu"));
    const auto& hud = static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface());
    EXPECT_EQ(hud.GetResultText(), Localizer::GetString(5302).str());

    // The recording can still be named after the match is over, as long as it has not been left.
    match.GetHudSide().ShowSaveReplayPrompt();
    match.Type("first battle");
    match.Click("SaveReplayPopup", "btn_prompt_profile_accept");
    EXPECT_FALSE(match.IsShown("SaveReplayPopup"));
    std::vector<RecordingInfo> recordings;
    GameRecorder::EnumerateRecordings(recordings);
    EXPECT_TRUE(std::any_of(recordings.begin(), recordings.end(), [](const RecordingInfo& recording) {
        return recording.name == u"first battle";
    }));

    match.GetHudSide().LeaveGame(false);
    match.run.RunFrame();
    // Comparing the whole list also proves that the front end was started just once.
    EXPECT_EQ(match.run.frontEnd.startTypes, std::vector<int>{FrontEnd::AfterMatch});
    match.run.RunFrame();
    EXPECT_FALSE(match.IsShown("AppRestartingForm"));
}

TEST_F(Dialogs, AMatchThatIsOverClosesItsMenu)
{
    match.Click("pause_menu", "bttn_options");
    match.Mouse(Plat::InputEvent::Press, "pause_options", "slider_bar_master_volume", 0.5f);
    // The slider is let go but the change is not saved, so 0.5 is heard only for the time being.
    match.Mouse(Plat::InputEvent::Release, "pause_options", "slider_bar_master_volume", 0.5f);
    match.GetMatch().DropLocalPlayer(GameObj::ConnectionLost);
    match.run.RunFrame();
    EXPECT_FALSE(match.IsShown("pause_menu") || match.IsShown("pause_options"));
    // Closing the dialog from outside counts as cancelling: the volume goes back to what it was
    // before.
    EXPECT_EQ(SystemConfig::GetSetting("MasterVolume"), 255u);
}

TEST_F(Dialogs, SectionsOfATutorialCallTheScript)
{
    match.Press(Plat::Key_Escape);
    match.GetUI().SetTutorialMode(true);
    LuaConfig& script = *match.GetMatch().GetWorld()->GetSimManager().GetVesk()->GetState();
    // The script keeps the number it is called with in a global, which is read back below.
    ASSERT_TRUE(script.RunString("function Begin(n) begun = n end", false));
    lua_getglobal(script.GetLuaState(), "Begin");
    const LuaConfig::RefFunction begin = LuaConfig::CreateRefFunction(script.GetLuaState(), -1);
    // The reference holds the function from here on; the pop leaves the stack as it was found.
    lua_pop(script.GetLuaState(), 1);
    // Buttons are counted from 0 here but from 1 in their names and for the script: 2 is
    // tutorial_btn_03, and the script is given 3.
    match.GetUI().SetTutorialButton(2, true, u"Squads", u"How to choose them", "", begin);
    // There is no button for index 6, and the call must do no harm.
    match.GetUI().SetTutorialButton(6, true, u"There is none", u"", "", begin);

    match.GetUI().ShowPauseMenu();
    // Moving the mouse over a button is enough to show its help; nothing has been chosen yet.
    match.Mouse(Plat::InputEvent::Move, "Tutorial_Menu", "tutorial_btn_03");
    EXPECT_EQ(UI::TextLabel("Tutorial_Menu", "tutorial_help").GetText().str(), u"How to choose them");
    match.Click("Tutorial_Menu", "tutorial_btn_03");
    double begun = 0;
    EXPECT_TRUE(script.GetNumber("begun", begun));
    EXPECT_EQ(begun, 3);
    // Choosing a section also closes the menu, and the match goes on.
    EXPECT_FALSE(match.IsShown("Tutorial_Menu") || match.GetMatch().IsPaused());
}

TEST_F(Dialogs, AMessageBoxShowsTheCursorAndTheButtonAskedFor)
{
    const int cursor = Plat::Input::GetCursorVisibilityCount();
    bool isClosed = false;
    match.GetUI().ShowMessageBox(u"Title", u"Text", MatchUI::YesButton, [&] { isClosed = true; });
    EXPECT_EQ(Plat::Input::GetCursorVisibilityCount(), cursor - 1); // it counts who hides it
    // Only the button asked for may be seen; the others belong to the same box and have to be
    // hidden.
    EXPECT_FALSE(UI::Button("MessageBoxPopup", "btnAccept").IsVisible());
    match.Click("MessageBoxPopup", "btnYes");
    EXPECT_TRUE(isClosed);
    EXPECT_EQ(Plat::Input::GetCursorVisibilityCount(), cursor);
}

TEST_F(Dialogs, NoticesComeUpToFourAtATimeAndCanBeTurnedOff)
{
    std::vector<int> answers;
    const auto note = [&](bool isAccepted, bool isTicked, int id) {
        // An id stays positive only if the notice was both accepted and ticked, so one number
        // tells both answers.
        answers.push_back(isAccepted && isTicked ? id : -id);
    };
    for (int id = 1; id <= 4; ++id)
    {
        // Only the fourth notice is given true here, and it is the one whose cancel button is used
        // below.
        EXPECT_TRUE(match.GetUI().ShowNotice(u"Notice", u"Text", id == 4, id, note));
    }
    // With four open the fifth is turned down at once. Its callback is not kept for later either,
    // so no 5 turns up among the answers.
    EXPECT_FALSE(match.GetUI().ShowNotice(u"Notice", u"Text", false, 5, note));
    match.Click("MessageBoxPopup4", "button_cancel");
    match.Click("MessageBoxPopup3", "checkbutton_showonce");
    match.Click("MessageBoxPopup3", "button_ok");
    // The order is that of the clicks, not of the ids: 4 was refused first, then 3 was ticked and
    // accepted. The two notices left open have not answered.
    EXPECT_EQ(answers, (std::vector{-4, 3}));
}
