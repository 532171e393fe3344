/*
 * Plays through the single player menus by clicking on their real screens: campaigns, credits,
 * saves, recordings, medals and rewards, and also the form for joining by address. Tests that need
 * a match go in with RunIntoMatch and come back with LeaveMatch, and compare what the match
 * received with what the screens show afterwards. Menus, matches and tests meet in program-wide
 * objects such as GameAppData, CampaignState and the player's profile; some tests write to these
 * directly, for example to earn a medal without playing for it.
 */
#include "tests/frontend/core/MenusRun.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/menus/Rewards.h"
#include "kits/pack/SetupInterface.h"
#include "kits/world/PropertyBags.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "tests/support/Mutator.h"
#include "world/WorldManager.h"

namespace
{
class SinglePlay : public MenusTest
{
protected:
    static constexpr const char *Campaign = "OstraOnlineCampaign", *Medals = "Achievements",
                                *History = "GameHistory", *Prompt = "prompt_generic";

    static GameObj& GetMatch() { return *GameAppData::Get()->gameObj; }
    static const GameInfo& GetInfo() { return GameAppData::Get()->gameInfo; }
    static int CountGames() { return UI::CustomListBox(History, "LANGameList").GetCount(); }
    static int CountMedals() { return UI::CustomListBox(Medals, "MedalList").GetCount(); }

    /// Through the mission's film, if it has one.
    void RunIntoMatch()
    {
        // At most 400 frames of 0.125 s, or 50 seconds, so a match that never starts fails the
        // check below and does not hang. The state is tested first because the match is only asked
        // about loading once the program is in it.
        for (int i = 0;
             i < 400 && (GameAppData::Get()->state != GameAppData::InMatch || GetMatch().IsLoading()); ++i)
        {
            if (run.IsInMenus() && run.IsShown("MovieScreen"))
            {
                run->Press(Plat::Key_Escape);
            }
            run->RunFrame(0.125);
        }
        ASSERT_EQ(GameAppData::Get()->state, GameAppData::InMatch);
        // One more second of play, so that the match has a current frame above 0 when a test saves
        // it.
        for (int i = 0; i < 8; ++i)
        {
            run->RunFrame(0.125);
        }
    }

    // Works for the first start only: the tutorial is offered once, and the click on the prompt
    // relies on that offer.
    void StartFirstMission()
    {
        run.Click(Main, "bttn_campaign");
        // The save test looks for this 2 again, in the match's settings and later in the same box.
        run.Choose(Campaign, "cmbDifficulty", 2);
        run.Click(Campaign, "bttnPlayMission");
        run.Click(Prompt, "btn_cancel"); // no tutorial
        RunIntoMatch();
    }

    // The screen to expect depends on where the match was started: a game continued from the main
    // menu returns there, one started from the tabs returns to the campaign. A failed check ends
    // only this helper, so callers that must stop wrap it in ASSERT_NO_FATAL_FAILURE.
    void LeaveMatch(const char* nextScreen)
    {
        run->app->RequestTransition(GameApp::StopGame);
        ASSERT_TRUE(run.RunUntilShown(nextScreen));
        run.Settle();
    }

    static void Award(const char* medal, bool forMission)
    {
        CampaignState& state = *CampaignState::Get();
        // The campaign is set before the award, which is made through the same state object.
        state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
        state.AwardMedal(PropertyBagGroupManager::Instance()->GetGroup(medal), forMission);
    }
};
}

TEST_F(SinglePlay, TheMainMenuOffersTheInstalledCampaignsAndEachLeadsToItsMissions)
{
    for (const int card : {1, 2, 3})
    {
        const std::string name = "grp_campaign_" + std::to_string(card);
        // The menu has three cards but only two campaigns to show, so the third must be hidden.
        EXPECT_EQ(UI::GenericWidget(Main, name.c_str()).IsVisible(), card != 3) << card;
    }
    EXPECT_LT(UI::GenericWidget(Main, "grp_campaign_1").GetRect().xmin,
              UI::GenericWidget(Main, "grp_campaign_2").GetRect().xmin);
    // Nothing has been saved yet that could be continued.
    EXPECT_FALSE(UI::Button(Main, "btn_continue_1").IsEnabled());
    run.Click(Main, "btn_selectMission_2");
    EXPECT_EQ(run.GetText(Campaign, "Mission"), u"Night Crossing");
    EXPECT_FALSE(UI::Button(Campaign, "cmdHvn_Credits").IsEnabled()) << "it has no film";
    run.Click(Campaign, "bttnMainMenu");
    EXPECT_FALSE(run.IsShown(Tabs));

    run.Click(Main, "bttn_campaign");
    EXPECT_EQ(run.GetText(Campaign, "Mission"), u"Night Crossing") << "the one of the last time";
    run.Click(Tabs, "btnLogout");
    // The card's picture opens its own campaign, even though the other one was opened last.
    run.Click(Main, "btn_image_campaign_1");
    EXPECT_EQ(run.GetText(Campaign, "Mission"), u"Village on the Ostra");
    EXPECT_EQ(UI::CustomListBox(Campaign, "CampaignListBox").GetCount(), 1)
        << "the others are not reached yet";
}

TEST_F(SinglePlay, CreditsEndWhereTheyWereAskedFor)
{
    // The order matters: the first case ends on the main menu, where the second begins, while the
    // second ends on the campaign screen.
    for (const auto& [screen, button] :
         {std::pair(Main, "bttn_extras"), std::pair(Campaign, "cmdHvn_Credits")})
    {
        // Comparing the pointers is enough, because the pair holds the very constant.
        if (screen == Campaign)
        {
            run.Click(Main, "bttn_campaign");
        }
        run.Click(screen, button);
        EXPECT_TRUE(run.IsShown("MovieScreen"));
        EXPECT_FALSE(run.IsShown(screen));
        run->Press(Plat::Key_Escape);
        EXPECT_TRUE(run.RunUntilShown(screen));
        EXPECT_FALSE(run.IsShown("MovieScreen"));
    }
}

TEST_F(SinglePlay, TheTutorialIsOfferedOnce)
{
    run.Click(Main, "bttn_campaign");
    run.Click(Campaign, "bttnPlayMission");
    run.Click(Prompt, "btn_accept");
    RunIntoMatch();
    EXPECT_EQ(GetInfo().scenario.baseName, "tutorial");
    LeaveMatch(Campaign);
    // No click on the prompt this time: if it appeared again, the match would not start and
    // RunIntoMatch would fail.
    run.Click(Campaign, "bttnPlayMission");
    RunIntoMatch();
    EXPECT_EQ(GetInfo().scenario.baseName, "m1");
}

TEST_F(SinglePlay, ASavedMissionGoesOnFromTheMainMenuAndFromTheHistory)
{
    StartFirstMission();
    EXPECT_EQ(GetInfo().campaignDifficulty, 2);
    ASSERT_TRUE(CampaignState::Get()->SaveMatch(u"Evening", ScenarioDesc::PlayerSave));
    // No frame runs between saving and this line, so this is the frame that the save holds.
    const uint32_t frame = GetMatch().GetCurrentFrame();
    ASSERT_GT(frame, 0u);

    LeaveMatch(Campaign);
    EXPECT_EQ(UI::TextComboBox(Campaign, "cmbDifficulty")->GetSelectedIndex(), 2);
    run.Click(Campaign, "bttnMainMenu");
    run.Click(Main, "btn_continue_1");
    RunIntoMatch();
    // A mission begun anew would be near the old frame count again, as RunIntoMatch lets it play
    // equally long. Being more than 4 frames past it shows that the saved match went on.
    EXPECT_GT(GetMatch().GetCurrentFrame(), frame + 4);

    ASSERT_NO_FATAL_FAILURE(LeaveMatch(Main));
    run.Click(Main, "btn_selectMission_2"); // another campaign is open
    run.Click(Tabs, "GameSavedTab");
    run.Click(History, "StartButton");
    RunIntoMatch();
    EXPECT_GT(GetMatch().GetCurrentFrame(), frame + 4);
    ASSERT_TRUE(CampaignState::Get()->HasCampaign());
    // The second campaign was the open one, so the save must have brought back its own.
    EXPECT_EQ(CampaignState::Get()->GetCurrentCampaign()->key, "hvn");
    LeaveMatch(Campaign);
}

TEST_F(SinglePlay, TheHistoryFiltersAndDeletesAndSurvivesDamagedFiles)
{
    StartFirstMission();
    ScenarioDesc evening, morning;
    ASSERT_TRUE(run->app->SaveGame(u"Evening", ScenarioDesc::PlayerSave, evening));
    ASSERT_TRUE(run->app->SaveGame(u"Morning", ScenarioDesc::PlayerSave, morning));
    LeaveMatch(Campaign);
    run.Click(Tabs, "GameSavedTab");
    ASSERT_EQ(CountGames(), 2);

    // Both filters must match, without regard to case and from the beginning of the text: "eve"
    // finds Evening, but "ning" finds nothing although both names end with it, and "Ostra" misses
    // "Village on the Ostra".
    const struct
    {
        const char16_t *name, *map;
        int count;
    } filters[] = {{u"eve", u"", 1}, {u"ning", u"", 0}, {u"", u"VILLAGE", 2}, {u"Morning", u"Ostra", 0}};
    for (const auto& filter : filters)
    {
        UI::EditText(History, "gameName_edit_CP").SetText(filter.name);
        UI::EditText(History, "mapName_edit_CP").SetText(filter.map);
        run.Settle();
        // The loop variable is a reference into the array, so the difference is the index of the
        // failing case; a copy would break this.
        EXPECT_EQ(CountGames(), filter.count) << &filter - filters;
        EXPECT_EQ(UI::Button(History, "StartButton").IsEnabled(), filter.count > 0);
    }
    // The last case left texts that match nothing, so they are cleared before the campaign filter
    // is tried by itself.
    run.Click(History, "revert_btn_CP");
    run.Click(History, "campaignFilterCB0");
    EXPECT_EQ(CountGames(), 0);
    run.Click(History, "ToggleFilterButton_CP");
    EXPECT_EQ(CountGames(), 2);

    UI::CustomListBox(History, "LANGameList").SelectItem(1);
    const std::u16string older =
        InListRow<UI::TextLabel>(History, "LANGameList", 1, "GameName_tx")->GetText();
    // "No" comes first, since it must leave the row and its selection in place for the second
    // round, in which "Yes" removes it.
    for (const auto& [answer, left] : {std::pair("btnNo", 2), std::pair("btnYes", 1)})
    {
        run.Click(History, "bttnLoad_Delete");
        EXPECT_NE(run.GetMessage().find(older), std::u16string::npos) << answer;
        run.Click(Box, answer);
        EXPECT_EQ(CountGames(), left);
    }

    // One of the two was just deleted. Writing to both spares finding out which one is still
    // listed.
    for (const ScenarioDesc* save : {&evening, &morning})
    {
        FilePath::OpenStream(Fault::ToNarrow(save->filePath), StreamWrite)->Write("damaged", 7);
    }
    // The list was read before the damage, so the row can still be started, and the fault only
    // shows on loading.
    run.Click(History, "StartButton");
    EXPECT_EQ(run.GetMessage(), Localizer::GetString(6471).str());
    run.Click(Box, "btnAccept");
    // Choosing an entry fills the list again, and now the damaged saves are left out.
    run.Choose(History, "GameSortComboBox", 0);
    EXPECT_EQ(CountGames(), 0);
}

TEST_F(SinglePlay, ARecordingShowsItsPlayersAndPlays)
{
    GameInfo& info = GameAppData::Get()->gameInfo; // missions are not recorded
    info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "2p_demo"));
    info.gameType = GameInfo::Skirmish;
    info.SetDefaultOptions();
    info.SetWinConditions({2});
    // One recording holds both spellings of a race, the plain name here and the blueprint's below.
    info.players[0].raceName = "allies";
    info.players[1].raceName = ModInterface::i()->SetupGet()->GetRaceBlueprint(1); // as the lobby names it
    FEHelpers::LaunchMatch();
    RunIntoMatch();
    LeaveMatch(Main);
    run.Click(Main, "bttn_campaign");
    run.Click(Tabs, "GameSavedTab");
    // The box decides what is listed; entry 2 brings up the recording.
    run.Choose(History, "GameSortComboBox", 2);
    ASSERT_EQ(CountGames(), 1);
    EXPECT_FALSE(InListRow<UI::ArtLabel>(History, "team1_list", 0, "ArtCPU1")->IsVisible());
    EXPECT_TRUE(InListRow<UI::ArtLabel>(History, "team2_list", 0, "ArtCPU2")->IsVisible());
    run.Click(History, "StartButton");
    RunIntoMatch();
    EXPECT_TRUE(GetMatch().IsPlayback());
    LeaveMatch(Campaign); // by whose tabs he came
}

TEST_F(SinglePlay, MedalsAreListedAndFiltered)
{
    Award("medalbps/village", true);
    run.Click(Main, "bttn_campaign");
    run.Click(Tabs, "AchievementsTab");
    // One medal was awarded but two are listed, so the unearned ones are shown as well.
    ASSERT_EQ(CountMedals(), 2);
    EXPECT_EQ(run.GetText(Medals, "lbMedalName"), u"The Village");
    EXPECT_EQ(run.GetText(Medals, "lbMissionName"), u"Village on the Ostra");
    // Filters stay set from click to click, so each count builds on those before it. Hiding the
    // unearned leaves 1 and hiding the first campaign 0; the toggle switches everything on (2),
    // then off (0). The rewards are not affected (1), the medals are still hidden on return (0),
    // and reverting restores both.
    const std::pair<const char*, int> clicks[] = {{"filterButton02", 1}, // what is not earned
                                                  {"filterButton00", 0}, // the first campaign
                                                  {"ToggleFilterButton", 2}, {"ToggleFilterButton", 0},
                                                  {"RewardsTab", 1},         {"MedalsTab", 0},
                                                  {"revert_btn", 2}};
    for (const auto& [button, count] : clicks)
    {
        run.Click(Medals, button);
        EXPECT_EQ(CountMedals(), count) << button;
    }
}

TEST_F(SinglePlay, AnEarnedRewardIsSwitchedOnOnceAndIsAnItemOfTheArmy)
{
    // Starts from the main menu, so each visit has to be followed by a logout before the next one.
    const auto visit = [this] {
        run.Click(Main, "bttn_campaign");
        run.Click(Tabs, "AchievementsTab");
        run.Click(Medals, "RewardsTab");
    };
    visit();
    EXPECT_TRUE(Rewards::ReadRewards().empty());
    run.Click(Tabs, "btnLogout");

    Award("medalbps/escort", false);
    visit();
    // No click was needed to switch it on. The award was named with a slash, but the reward is
    // kept with a backslash, and the key passed to ValidateArmy has to use that spelling.
    ASSERT_EQ(Rewards::ReadRewards(), std::vector<std::string>{"medalbps\\escort"});
    EXPECT_FALSE(PlayerProfileMan::Get()->GetRewards().empty()) << "what the lobby sends";
    EXPECT_TRUE(
        ModInterface::i()->SetupGet()->ValidateArmy(1, KeyOf(""), {}, {}, {KeyOf("medalbps\\escort")}, {}));

    const UI::Rect2f row = UI::CustomListBox(Medals, "MedalList").GetItemRect(0);
    // Hits the switch by its place in the row, 82% across and 68% down: in a row from 0 to 1 that
    // is x = 0.82. A new row layout needs new fractions.
    run.Click(std::lerp(row.xmin, row.xmax, 0.82f), std::lerp(row.ymin, row.ymax, 0.68f)); // "Take along"
    EXPECT_TRUE(Rewards::ReadRewards().empty());
    run.Click(Tabs, "btnLogout");
    visit();
    // The medal is still earned, so a visit that switched on every earned reward would undo the
    // player's choice.
    EXPECT_TRUE(Rewards::ReadRewards().empty()) << "the player's choice holds";
}

TEST_F(SinglePlay, MutatedProfilesKeepNoScreenShut)
{
    Award("medalbps/escort", false);
    LuaConfig& profile = PlayerProfileMan::Get()->GetCurrent()->config;
    // Opening the tabs once lets their screens store their entries, which gives the mutations
    // something to damage. The check for "sp_campaign" makes sure that the text is not without
    // campaign data.
    for (const char* tab : {"AchievementsTab", "GameSavedTab"})
    {
        run.Click(Main, "bttn_campaign");
        run.Click(Tabs, tab);
        run.Click(Tabs, "btnLogout");
    }
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    ASSERT_TRUE(LuaConfigSave::SaveLua(stream, profile));
    const std::string good(bytes.begin(), bytes.end());
    ASSERT_NE(good.find("sp_campaign"), good.npos);

    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(100); ++round)
    {
        // Without this, values from the round before would stand in for whatever the mutated text
        // lost.
        profile.Clear();
        // The result is not looked at: text that no longer runs leaves the profile empty or half
        // filled, and the screens have to open with that too.
        profile.RunString(mutator.MutateText(good), false);
        run.Click(Main, "bttn_campaign");
        EXPECT_TRUE(run.IsShown(Campaign));
        run.Click(Tabs, "AchievementsTab");
        run.Click(Medals, "RewardsTab");
        run.Click(Medals, "MedalsTab");
        run.Click(Tabs, "btnLogout");
    }
}

TEST_F(SinglePlay, JoiningByAddressWantsFourPartsAndAFreePort)
{
    run.GetMenus().ShowForm("IPJoin");
    // The last part may run from 0 to 254 and the port from 1024 to 65535; the cases sit on both
    // sides of these limits. An empty part or one with a letter after the digits keeps the button
    // off.
    const struct
    {
        const char16_t *last, *port;
        bool isValid;
    } cases[] = {{u"254", u"1024", true}, {u"255", u"1024", false}, {u"0", u"65535", true},
                 {u"1", u"65536", false}, {u"1", u"1023", false},   {u"", u"6112", false},
                 {u"1x", u"6112", false}};
    // The first three parts are valid and stay fixed, so only the last part and the port decide
    // each case.
    for (const char* field : {"txtIP0", "txtIP1", "txtIP2"})
    {
        UI::EditText("IPJoin", field).SetText(u"10");
    }
    for (const auto& each : cases)
    {
        UI::EditText("IPJoin", "txtIP3").SetText(each.last);
        UI::EditText("IPJoin", "txtPort").SetText(each.port);
        run.Settle();
        EXPECT_EQ(UI::Button("IPJoin", "btnJoin").IsEnabled(), each.isValid) << &each - cases;
    }
}
