/*
 * Drives the menus from the start of the program through forms, tabs, message boxes, films and
 * medals, and checks what is on screen after each step. Each test makes its own MenusRun and
 * brings it to the main menu before it does anything else. UIFrontEnd is then steered by direct
 * calls, or by a request or key press that takes a frame to show its effect. Forms and labels are
 * looked up by name, while settings and match data are read from their own singletons.
 */
#include "MenusRun.h"

#include "frontend/core/dialogs/MedalAwardedPopup.h"
#include "frontend/core/dialogs/ScreenTipPopup.h"
#include "kits/core/StatGraph.h"
#include "kits/core/SystemConfig.h"
#include "kits/tone/Tone.h"
#include "match/campaign/CampaignManager.h"
#include "world/WorldManager.h"

#include <gtest/gtest.h>

namespace
{
// Lets a test close a message box from outside: once isDone is true, the next frame that polls the
// watch takes the box away.
struct Watch final : MessageBoxStateWatch
{
    explicit Watch(bool& isDone) : isDone(isDone) {}
    bool Poll() override { return isDone; }
    // A reference, so the test can flip the value after the box has taken ownership of the watch.
    // The bool must outlive the box.
    bool& isDone;
};

// Leaves the run at the start of the mission's film. It expects the main menu to be up already,
// and a campaign "hvn" with at least one mission, since both lookups are dereferenced at once.
void BeginFirstMission(MenusRun& run)
{
    GameAppData::Get()->gameInfo.SetupFromScenario(WorldManager::Get()->GetScenarioDesc("m1", false, -1));
    const CampaignDesc::Mission& mission = *CampaignManager::Get()->FindCampaignByName("hvn")->GetMission(0);
    run.GetMenus().Begin(FrontEnd::NextMission, {.mission = &mission});
    EXPECT_TRUE(run.RunUntilShown("MovieScreen"));
}

// Thirty frames of 0.1 seconds are three seconds of film, the moment at which both subtitle tests
// look at the label.
void RunFilm(MenusRun& run)
{
    for (int i = 0; i < 30; ++i)
    {
        run->RunFrame(0.1);
    }
}
}

TEST(Menus, LeadFromTheStartToTheMainMenuAndBackAfterEachMatch)
{
    MenusRun run;
    ASSERT_TRUE(run->Start());
    EXPECT_TRUE(run.RunUntilShown("AppLoadingForm"));
    // An ASSERT, because all that follows needs the main menu to exist.
    ASSERT_TRUE(run.RunUntilShown("FE_mm_01"));
    EXPECT_FALSE(run.IsShown("AppLoadingForm"));
    EXPECT_TRUE(run.IsShown("FEMovie"));
    EXPECT_EQ(run.GetMenus().GetTopFormName(), "FE_mm_01");
    EXPECT_NE(PlayerProfileMan::Get()->GetCurrent(), nullptr);

    // Several rounds, because anything that End leaves behind or Begin fails to rebuild may show
    // only on a later pass.
    for (int match = 0; match < 3; ++match)
    {
        run.GetMenus().End(true);
        // The form has to be gone from the screen manager and from the menus' own lookup; a
        // pointer left in either would refer to a form that End has destroyed.
        EXPECT_EQ(UI::ScreenManager::i()->FindScreen("FE_mm_01"), nullptr);
        EXPECT_EQ(run.GetMenus().FindForm("FE_mm_01"), nullptr);
        EXPECT_FALSE(tonekit::initialized());
        ASSERT_TRUE(run.GetMenus().Begin(FrontEnd::AfterMatch, {}));
        EXPECT_TRUE(run.RunUntilShown("AppRestartingForm"));
        ASSERT_TRUE(run.RunUntilShown("FE_mm_01"));
    }
}

// The performance test outlives End, as it spans matches, so it is Begin with LoadSavedGame that
// has to clear both the flag and the "fps" graph.
TEST(Menus, ASavedGameEndsThePerformanceTestInWhichItIsChosen)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    UIFrontEnd& menus = run.GetMenus();
    ASSERT_TRUE(menus.StartPerformanceTest());
    menus.End(true);
    ASSERT_TRUE(menus.Begin(FrontEnd::LoadSavedGame, {}));
    EXPECT_FALSE(menus.IsPerformanceTest());
    EXPECT_FALSE(StatGraph::IsEnabled("fps"));
}

TEST(Menus, FormsLieOnAStack)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    UIFrontEnd& menus = run.GetMenus();
    menus.PushFormByName("OptionsMenu");
    // An unknown name leaves the stack as it was, so "OptionsMenu" is still on top, with the main
    // menu shown beneath it.
    menus.PushFormByName("no such form");
    EXPECT_TRUE(run.IsShown("FE_mm_01"));
    EXPECT_EQ(menus.GetTopFormName(), "OptionsMenu");
    menus.PopForm();
    EXPECT_FALSE(run.IsShown("OptionsMenu"));
    menus.PopForm();
    menus.PopForm(); // nothing is left
    EXPECT_EQ(menus.GetTopFormName(), "");

    // ShowForm replaces the whole stack where PushFormByName adds to it: main menu and "extras"
    // make two forms, and showing "OptionsMenu" leaves one.
    menus.ShowForm("FE_mm_01");
    menus.PushFormByName("extras");
    menus.ShowForm("OptionsMenu");
    EXPECT_FALSE(run.IsShown("FE_mm_01"));
    EXPECT_FALSE(run.IsShown("extras"));
    EXPECT_EQ(menus.GetCurrentStack().size(), 1u);

    menus.ResetForms();
    // After a reset the stack isn't empty: it names its root form, but that form isn't shown yet.
    EXPECT_EQ(menus.GetTopFormName(), "OstraOnlineProfileSelect");
    EXPECT_FALSE(run.IsShown("OstraOnlineProfileSelect"));
}

TEST(Menus, OnlineTabsStayActiveAndShowOneAtATime)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    UIFrontEnd& menus = run.GetMenus();
    // A tab in the background is still shown as far as IsShown goes, and only IsHidden tells it
    // apart. IsShown comes first so that FindScreen, which gives nullptr for an absent form, isn't
    // dereferenced in that case.
    const auto isSeen = [&](const char* name) {
        return run.IsShown(name) && !UI::ScreenManager::i()->FindScreen(name)->IsHidden();
    };
    menus.SetRequest(UIFrontEnd::ShowCampaign);
    run->RunFrame();
    EXPECT_FALSE(run.IsShown("FE_mm_01"));
    EXPECT_TRUE(isSeen("OstraOnlineCampaign"));
    EXPECT_TRUE(run.IsShown("Achievements"));
    EXPECT_FALSE(isSeen("Achievements"));

    menus.SetRequest(UIFrontEnd::ShowAchievements);
    run->RunFrame();
    EXPECT_TRUE(isSeen("Achievements"));
    EXPECT_FALSE(isSeen("OstraOnlineCampaign"));
    // Changing the root form of an unselected tab must not bring that tab forward; the form
    // becomes visible only with SelectTab.
    menus.ShowRootForm("OnlineSelectGame"); // on the first tab, behind this one
    EXPECT_FALSE(isSeen("OnlineSelectGame"));
    EXPECT_TRUE(menus.SelectTab(TabBarForm::Games));
    EXPECT_TRUE(isSeen("OnlineSelectGame"));

    // The route is set before the reset and the request, so that EnterMenus leads to the main menu
    // and out of tab mode.
    menus.SetRoute(UIFrontEnd::ToMainMenu);
    menus.ResetForms();
    menus.SetRequest(UIFrontEnd::EnterMenus);
    run->RunFrame();
    EXPECT_FALSE(menus.IsTabMode());
    EXPECT_TRUE(isSeen("FE_mm_01"));
}

TEST(Menus, TheNewestMessageBoxIsShownAndTheOldOneComesBack)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    MessageBoxManager& boxes = run.GetMenus().GetMessageBoxes();
    std::string answers;
    // Records each answer as id and button, such as "0:4 ". For box 0 it also opens another box,
    // so the manager must cope with a change to its boxes while it is calling back.
    const auto note = [&](int id, MessageBoxControls button) {
        answers += std::to_string(id) + ":" + std::to_string(button) + " ";
        if (id == 0)
        {
            boxes.ShowSimpleMessageBox({}, {}, MessageBoxAccept); // from inside the answer
        }
    };
    UI::TextLabel text("MessageBoxPopup", "txtMsg");
    bool isDone = false;
    // Ids count up from 0, so these three boxes are 0, 1 and 2, and the last one covers the
    // others.
    boxes.ShowMessageBox({}, LocString(u"first"), MessageBoxAccept, nullptr, note);
    boxes.ShowMessageBox({}, LocString(u"second"), MessageBoxNone, std::make_unique<Watch>(isDone), note);
    boxes.ShowMessageBox({}, LocString(u"third"), MessageBoxYes | MessageBoxNo, nullptr, note);
    // Enter answers only a box with a single button. With Yes and No it must do nothing, so
    // "third" stays.
    run->Press(Plat::Key_Enter); // there are two buttons
    run->RunFrame();
    EXPECT_EQ(text.GetText().str(), u"third");
    // The first call removes box 2 and uncovers box 1; the second finds no such id and returns
    // false.
    EXPECT_TRUE(boxes.CloseMessageBox(2));
    EXPECT_FALSE(boxes.CloseMessageBox(2));
    EXPECT_EQ(text.GetText().str(), u"second");
    isDone = true;
    run->RunFrame();
    EXPECT_EQ(text.GetText().str(), u"first");
    run->Press(Plat::Key_Enter);
    run->RunFrame();
    // Only box 0 was answered. Box 2 was closed by id and box 1 by its watch, and neither of these
    // calls the callback.
    EXPECT_EQ(answers, "0:4 ");
    // The popup is still up because of the box that the callback opened.
    EXPECT_TRUE(run.IsShown("MessageBoxPopup"));
    boxes.CloseAll();
    EXPECT_FALSE(run.IsShown("MessageBoxPopup"));
}

TEST(Menus, AResolutionThatNobodyConfirmsIsTakenBack)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    // These two settings hold the size to fall back on while the new one is on trial.
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("PrevWidth"), 1280);
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("PrevHeight"), 720);
    run.GetMenus().SetRequest(UIFrontEnd::AskAboutResolution);
    // About 14 seconds pass with the question still open. The loop after it adds up to 2 more, so
    // the time limit has to run out between roughly 14 and 16 seconds.
    for (float seconds = 0; seconds < 14; seconds += 0.2f)
    {
        ASSERT_TRUE(run->RunFrame(0.2));
    }
    EXPECT_TRUE(run.IsShown("prompt_generic"));
    // The work is done in the condition: the loop stops early as soon as RunFrame reports that the
    // program is ending.
    for (int i = 0; i < 10 && run->RunFrame(0.2); ++i)
    {
    }
    EXPECT_TRUE(run->app->IsRestartRequested());
    EXPECT_EQ(GameAppData::Get()->restartMode, 2);
    EXPECT_EQ(SystemConfig::GetSetting("width"), 1280u);
    EXPECT_EQ(SystemConfig::GetSetting("height"), 720u);

    LuaConfig saved;
    int32_t width = 0;
    // Reads the file itself and not the settings in memory. If loading fails, width keeps its 0
    // and the comparison below fails too.
    EXPECT_TRUE(LuaConfigSave::LoadLua(saved, "userdata:configuration.lua") &&
                LCGetInt(saved, "width", width));
    EXPECT_EQ(width, 1280) << "what else was accepted must not wait for the end of the program";
}

TEST(Menus, AResolutionOnTrialEndsWithTheProgram)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("PrevWidth"), 1280);
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("PrevHeight"), 720);
    run.GetMenus().SetRequest(UIFrontEnd::AskAboutResolution);
    run->RunFrame(0.2);
    run->RunFrame(0.2);
    ASSERT_TRUE(run.IsShown("prompt_generic"));
    // Ending the program while the question is open counts as a refusal: the old size comes back,
    // but without the restart that running out of time brings.
    run->app->Quit(0);
    run->app->StopRun();
    EXPECT_EQ(SystemConfig::GetSetting("width"), 1280u);
    EXPECT_FALSE(run->app->IsRestartRequested());
}

TEST(Menus, SayWhyAMatchCannotStart)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    UI::TextLabel text("MessageBoxPopup", "txtMsg");
    // The boxes aren't closed between the calls. The newest one is on top, so the label holds the
    // text of the latest failure.
    run.GetMenus().ShowStartFailure(GameInfo::NotReady);
    EXPECT_TRUE(run.IsShown("MessageBoxPopup"));
    EXPECT_NE(text.GetText().str().find(Localizer::GetString(1421).str()), std::u16string::npos);
    run.GetMenus().ShowStartFailure(GameInfo::LoadFailed);
    EXPECT_NE(text.GetText().str().find(Localizer::GetString(1451).str()), std::u16string::npos);
    // A code that has no text of its own falls back to text 1450.
    run.GetMenus().ShowStartFailure(1000);
    EXPECT_NE(text.GetText().str().find(Localizer::GetString(1450).str()), std::u16string::npos);
}

TEST(Menus, ATipComesUntilThePlayerHasHadEnough)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    ScreenTipPopup& popup = *run.GetMenus().FindForm<ScreenTipPopup>("ScreenTipPopup");
    // The result tells whether the tip was shown, so one call both tries to open the popup and
    // reports on it.
    const auto isOffered = [&] { return popup.ShowIfEnabled("GameHistory", {}, LocString(u"tip")); };
    EXPECT_TRUE(isOffered());
    run->Press(Plat::Key_Enter);
    run->RunFrame();
    EXPECT_FALSE(run.IsShown("ScreenTipPopup"));
    EXPECT_TRUE(isOffered());
    // Whatever the name suggests, a checked box means that the tip is no longer offered. Dismiss
    // takes over that choice, and ShowAlways disregards it.
    UI::CheckButton("ScreenTipPopup", "chkShowMessages").SetChecked(true);
    popup.Dismiss();
    EXPECT_FALSE(isOffered());
    popup.ShowAlways("GameHistory", {}, LocString(u"tip"));
    EXPECT_TRUE(run.IsShown("ScreenTipPopup"));
}

TEST(Menus, SubtitlesCanBeSwitchedOff)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    // Has to be set before the film begins. Three seconds in, the label must be empty, at the
    // point where the next test finds text 5005.
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("ShowSubtitles"), 0);
    BeginFirstMission(run);
    RunFilm(run);
    EXPECT_EQ(UI::TextLabel("MovieScreen", "txtSubtitle").GetText().str(), u"");
    run->Press(Plat::Key_Escape);
    run->RunFrame();
}

TEST(Menus, AMissionBeginsWithItsFilm)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    BeginFirstMission(run);
    EXPECT_FALSE(run.IsShown("FE_mm_01"));

    RunFilm(run);
    EXPECT_EQ(UI::TextLabel("MovieScreen", "txtSubtitle").GetText().str(), Localizer::GetString(5005).str());
    // The match doesn't begin behind the film; it takes Escape and the two frames after it to get
    // there.
    EXPECT_EQ(GameAppData::Get()->pendingTransition, GameApp::NoTransition);
    run->Press(Plat::Key_Escape);
    run->RunFrame();
    run->RunFrame();
    EXPECT_EQ(GameAppData::Get()->state, GameAppData::InMatch);

    GameApp::Get()->ShowRestartingForm(); // the match is left
    EXPECT_TRUE(run.IsShown("AppRestartingForm"));
    // IsVisible adds 0 or 1 for each picture, so a sum of 1 means that exactly one of the five is
    // seen.
    int pictures = 0;
    for (const char* name : {"bkg_HVN", "bkg_KYV1", "bkg_KYV2", "bkg_HVNKYV1", "bkg_Qen"})
    {
        pictures += UI::ArtLabel("AppRestartingForm", name).IsVisible();
    }
    EXPECT_EQ(pictures, 1);
}

TEST(Menus, MedalsOfAWonCampaignComeBeforeItsMissions)
{
    MenusRun run;
    ASSERT_TRUE(run.StartAndShowMenu());
    MedalAwardedPopup& popup = *run.GetMenus().FindForm<MedalAwardedPopup>("MedalAwardedPopup");
    int finished = 0;
    // With no known medal there is nothing to show: the result is false and the callback isn't
    // called, as the first check of finished confirms.
    EXPECT_FALSE(popup.SetMedals({"medalbps\\unknown"}, {}, [&] { ++finished; }));
    // The unknown medal is dropped but the repeated one is kept, which leaves two medals and
    // therefore two clicks. The callback comes with the second click, when the popup closes.
    EXPECT_TRUE(popup.SetMedals({"medalbps\\village", "medalbps\\unknown", "medalbps\\village"},
                                LocString(u"Valley"), [&] { ++finished; }));
    run.GetMenus().PushForm(popup);
    const UI::TextLabel text("MedalAwardedPopup", "txtMedalAwarded");
    EXPECT_NE(text.GetText().str().find(u"Valley"), std::u16string::npos);
    const UI::Rect2f button = UI::Button("MedalAwardedPopup", "btn_continue").GetRect();
    for (int click = 0; click < 2; ++click)
    {
        EXPECT_EQ(finished, 0);
        run.Click((button.xmin + button.xmax) / 2, (button.ymin + button.ymax) / 2);
    }
    EXPECT_EQ(finished, 1);
    EXPECT_FALSE(run.IsShown("MedalAwardedPopup"));

    EXPECT_TRUE(run.GetMenus().ShowCampaignEnd());
    run.GetMenus().SetRequest(UIFrontEnd::EnterMenus);
    EXPECT_TRUE(run.RunUntilShown("OstraOnlineCampaign"));
}
