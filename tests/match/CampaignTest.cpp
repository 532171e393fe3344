// Campaigns as files describe them, and the player's way through them.

#include <gtest/gtest.h>

#include "LocalMatch.h"
#include "kits/fault/TestLog.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "tests/support/Mutator.h"
#include "tests/support/NullAppServices.h"
#include "world/FlatGround.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"

namespace
{
// With this table a campaign gets past the check for 'UI', so that a faulty one below fails for
// the reason its test is about.
constexpr const char* ui = "UI = { EnabledImage = 'a', HoverImage = 'b', CampaignNameKey = 'Campaign', "
                           "MainTooltipKey = 'x', ContinueTooltipKey = 'x', DisabledTooltipKey = 'x' } ";

// The rest has to bring the table Missions, or the campaign is left out.
std::string MakeCampaign(const std::string& name, const std::string& rest)
{
    return "Name = '" + name + "' ModName = 'OstraHvn' Group = 'hvn' " + ui + rest;
}

/// A player who has three missions before him; the third one answers the first.
class Campaigns : public testing::Test
{
protected:
    Campaigns()
    {
        // The campaign refers to these missions by name, so their files are written before the
        // managers are created.
        for (const char* mission : {"one", "two", "three"})
        {
            const std::string path = std::string("Scenarios/SP/") + mission;
            files.Write(path + ".sgb", mission);
            files.Write(path + ".info",
                        "HeaderInfo = { maxplayers = 2, mapsize = { 64, 64 }, scenariotype = 1, "
                        "scenarioname = 'The " +
                            std::string(mission) + "' }");
        }
        // 'Three' and 'ONE' are spelled unlike the mission names above on purpose: case doesn't
        // count. 'medalbps/none' adds no medal, so the campaign has three to be won: village,
        // escort for mission two and escort for the whole.
        WriteCampaign("war",
                      MakeCampaign("War", "Missions = { "
                                          "{ mission = 'one', medals = { 'medalbps/village' } }, "
                                          "{ mission = 'two', medals = { 'medalbps/escort' } }, "
                                          "{ mission = 'Three', counterattack = 'ONE' } } "
                                          "CompletionMedals = { 'medalbps/escort', 'medalbps/none' }"));
        info.gameType = GameInfo::Campaign;
        WorldManager::Create();
        CampaignManager::Create();
        // The state goes on looking at this info. A test that changes info.gameType later changes
        // what the state does.
        CampaignState::Create(info);
    }
    ~Campaigns() override
    {
        CampaignState::Destroy();
        CampaignManager::Destroy();
        ModInterface::i()->DestroyGame();
        // The aliases are members and still lead to the folder while this body runs. The scenarios
        // must therefore be gone before WorldManager is created anew, or it could list them for
        // later tests.
        RemoveScenarios();
        WorldManager::Create();
    }

    void WriteCampaign(const std::string& key, const std::string& text) const
    {
        files.Write("Scenarios/SP/" + key + ".CAMP", text);
    }
    void RemoveScenarios() const { std::filesystem::remove_all(files.path + "/Scenarios"); }

    /// As after the next start of the program.
    void StartAgain()
    {
        // Files, aliases and info stay, so whatever is known afterwards was read from the folder.
        // Campaign pointers fetched before this call belong to the destroyed manager and have to
        // be fetched again.
        CampaignState::Destroy();
        CampaignManager::Destroy();
        CampaignManager::Create();
        CampaignState::Create(info);
    }

    static CampaignState& State() { return *CampaignState::Get(); }
    static const CampaignDesc* War() { return CampaignManager::Get()->FindCampaignByName("WAR"); }
    static const PropertyBagGroup* Medal(const char* name)
    {
        return PropertyBagGroupManager::Instance()->GetGroup(name);
    }

    void Win()
    {
        // The order matters: SetGameOutcome fills in the end that CompleteMission then acts on. A
        // win leads to the next mission in the list, from 0 to 1, even when the follow-up named in
        // the end is the later mission 2.
        MatchEnd end;
        State().SetGameOutcome(true, end);
        State().CompleteMission(end);
    }

    /// A saved game of a mission, as a won one leaves it for the counterattack.
    static ScenarioDesc Save(const char* mission, ScenarioDesc::SaveType type)
    {
        // Saving needs a running game with a world, so one is set up here in the order that the
        // mod asks for. It is still there when this function returns; the destructor of the
        // fixture ends it.
        SimInterfaceImp::Instance().CreateFactories();
        ModInterface::i()->SetupBegin(true);
        ModInterface::i()->SetupEnd();
        EXPECT_TRUE(ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), u""));
        GEWorld scene(ModInterface::i()->SimInterface()->GetWorld(), {64, 64});
        scene.SetTerrain(std::make_unique<FlatGround>(64.0f, 64.0f));
        ScenarioDesc save;
        // "Campaign:" leads somewhere only while a campaign state is open, so a test calls
        // SetCampaign before it saves.
        EXPECT_TRUE(WorldManager::Get()->SaveGame(u"Saved",
                                                  WorldManager::Get()->GetScenarioDesc(mission, false, -1),
                                                  type, "Campaign:", scene, {}, {}, save));
        scene.Shutdown();
        return save;
    }

    const TestGame& game = TestGame::Get();
    // Has to stand above the aliases: members are built in the order of their declaration, and
    // both aliases read files.path.
    TempFolder files;
    TempAlias mData{"data", "campaigns", files.path, 200};
    TempAlias mSaves{"save", "test", files.path + "/saves"};
    GameInfo info;
    Fault::TestLog log;
};

TEST_F(Campaigns, AreListedInTheOrderOfTheMenus)
{
    // Neither the order of writing nor the case of the names shows in the result. Keys become
    // lower case; a, b and war come first by the alphabet, then hvn, kyv2, kyv1 and dlc2 in an
    // order of their own. Nothing here writes hvn, it comes from other data.
    for (const char* key : {"dlc2", "kyv1", "Kyv2", "B", "a"})
    {
        WriteCampaign(key, MakeCampaign(key, "Missions = { { mission = 'one' } }"));
    }
    StartAgain();

    std::vector<std::string> keys;
    for (int i = 0; i < CampaignManager::Get()->GetCampaignCount(); ++i)
    {
        keys.push_back(CampaignManager::Get()->GetCampaign(i).key);
    }
    EXPECT_EQ(keys, (std::vector<std::string>{"a", "b", "war", "hvn", "kyv2", "kyv1", "dlc2"}));
    EXPECT_EQ(CampaignManager::Get()->FindCampaignByHash(War()->GetKeyHash()), War());
}

TEST_F(Campaigns, FilesWithFaultsAreLeftOut)
{
    // One fault costs the whole campaign, not just the mission it is in: 'one' is a good mission,
    // but a medal that is no medal takes the campaign with it. In { 'one' } the first entry is
    // text where a table is expected, hence the missing table '1'.
    const struct
    {
        std::string text;
        const char* trace;
    } cases[] = {
        {"Name = 'x' ModName = 'x' Group = 'x' Missions = { { mission = 'one' } }", "missing table 'UI'"},
        {MakeCampaign("x", ""), "missing table 'Missions'"},
        {MakeCampaign("x", "Missions = {}"), "does not contain any mission"},
        {MakeCampaign("x", "Missions = { { sandmap = 'one' } }"), "missing variable 'mission'"},
        {MakeCampaign("x", "Missions = { 'one' }"), "missing table '1'"},
        {MakeCampaign("x", "Missions = { { mission = 'one', medals = { 'ebps/halvorn/tank' } } }"),
         "invalid medal (ebps/halvorn/tank) for mission (one)"},
        {"Name = 'x", "failed to load"},
    };
    for (const auto& [text, trace] : cases)
    {
        // The log must be empty before each case, or a trace of an earlier one could answer for
        // this one.
        log.Clear();
        WriteCampaign("x", text);
        StartAgain();
        EXPECT_EQ(CampaignManager::Get()->FindCampaignByName("x"), nullptr) << trace;
        EXPECT_TRUE(log.Contains(trace)) << trace;
    }
}

TEST_F(Campaigns, CounterattacksAnswerEarlierMissions)
{
    // Only b is a valid answer. Mission a comes first and has nothing before it to answer, and c
    // names d, which comes after it. Such links are logged and dropped, but the campaign itself
    // stays.
    WriteCampaign("x", MakeCampaign("x", "Missions = { { mission = 'a', counterattack = 'a' }, "
                                         "{ mission = 'b', counterattack = 'a' }, "
                                         "{ mission = 'c', counterattack = 'd' }, { mission = 'd' } }"));
    StartAgain();
    const CampaignDesc& campaign = *CampaignManager::Get()->FindCampaignByName("x");
    EXPECT_TRUE(log.Contains("first mission can't be a counterattack mission!"));
    EXPECT_TRUE(log.Contains("can't find counterattack mission (d) for mission (c)"));
    // The follow-up of a mission is the counterattack that answers it. Mission b answers a and
    // comes right after it, so it is the NextMission with index 1. Nothing answers b. In the war
    // campaign 'three' answers 'one' with 'two' in between, which makes it a LaterMission with
    // index 2.
    EXPECT_EQ(campaign.GetNextMission("A").kind, MatchEnd::NextMission);
    EXPECT_EQ(campaign.GetNextMission("a").mission, 1);
    EXPECT_EQ(campaign.GetNextMission("b").kind, MatchEnd::NoFollowUp);
    EXPECT_EQ(War()->GetNextMission("one").kind, MatchEnd::LaterMission);
    EXPECT_EQ(War()->GetNextMission("one").mission, 2);
}

TEST_F(Campaigns, ProgressStaysWithTheProfile)
{
    // SetCampaign answers the index of the state that it opened; a negative one means that none
    // was opened.
    ASSERT_EQ(State().SetCampaign(War()), 0);
    EXPECT_FALSE(State().HasMostRecentSave());
    EXPECT_EQ(State().AwardMedal(Medal("medalbps/village"), true), CampaignState::Award::Awarded);
    Win();
    EXPECT_TRUE(State().HasMostRecentSave());

    StartAgain();
    ASSERT_EQ(State().SetCampaign(War()), 0);
    // The campaign is opened in the state from before the restart, no second one is made.
    EXPECT_EQ(State().GetStateCount(), 1);
    EXPECT_EQ(State().GetScenarioIndex(), 1);
    EXPECT_TRUE(State().IsMedalAwarded(Medal("medalbps/village"), 0));
    EXPECT_EQ(std::u16string(State().GetInterface()->GetCurrentMissionName()), u"The two");

    EXPECT_TRUE(State().SetScenario(0)); // an earlier mission once more
    // Going back moves the current mission only; how far the player got is kept apart from it.
    EXPECT_EQ(State().GetMaxMission(), 1);
    // The three missions have the indices 0 to 2. A refused index leaves the current mission as it
    // was.
    EXPECT_FALSE(State().SetScenario(3));
    EXPECT_EQ(State().GetScenarioIndex(), 0);
}

TEST_F(Campaigns, OnlyWonMissionsMakeWayForTheNext)
{
    State().SetCampaign(War());
    MatchEnd end;
    State().SetGameOutcome(false, end);
    State().CompleteMission(end);
    EXPECT_EQ(State().GetScenarioIndex(), 0);

    State().SetGameOutcome(true, end);
    EXPECT_EQ(end.followUp, MatchEnd::LaterMission);
    EXPECT_EQ(end.followUpMission, 2);
    // The end still says that the match was won, but outside a campaign game CompleteMission must
    // not move the progress.
    info.gameType = GameInfo::Skirmish;
    State().CompleteMission(end);
    EXPECT_EQ(State().GetScenarioIndex(), 0);
    EXPECT_FALSE(State().GetInterface()->IsCampaignGame());

    info.gameType = GameInfo::Campaign;
    for (int i = 0; i < 3; ++i)
    {
        Win();
    }
    // After the last mission the player stands at the first one again, while the furthest mission
    // is 3, one past the last index, which tells that all were won.
    EXPECT_EQ(State().GetScenarioIndex(), 0);
    EXPECT_EQ(State().GetMaxMission(), 3);
}

TEST_F(Campaigns, MedalsBelongToTheirMissions)
{
    const PropertyBagGroup *village = Medal("medalbps/village"), *escort = Medal("medalbps/escort");
    State().SetCampaign(War());
    using Award = CampaignState::Award;
    // With true the medal is looked for in the current mission, with false among the
    // CompletionMedals. Mission one lists only village, so escort is refused with true and awarded
    // with false.
    EXPECT_EQ(State().AwardMedal(nullptr, true), Award::NoMedal);
    EXPECT_EQ(State().AwardMedal(escort, true), Award::NotOfThisMission);
    EXPECT_EQ(State().AwardMedal(village, true), Award::Awarded);
    EXPECT_EQ(State().AwardMedal(village, true), Award::HadAlready);
    EXPECT_EQ(State().AwardMedal(escort, false), Award::Awarded);

    ASSERT_EQ(State().CountMedals(), 3);
    // Indices run through the medals of the missions and then those of the whole campaign: 0 is
    // village, 1 is escort of mission two, 2 is escort for completion. Index 3 is past the end and
    // answers false.
    const std::vector<bool> awarded{State().IsMedalIndexAwarded(0), State().IsMedalIndexAwarded(1),
                                    State().IsMedalIndexAwarded(2), State().IsMedalIndexAwarded(3)};
    EXPECT_EQ(awarded, (std::vector<bool>{true, false, true, false}));
    int mission = 0;
    EXPECT_EQ(State().FindMedalGroup(2, mission), escort);
    EXPECT_EQ(mission, CampaignState::WholeCampaign);
    EXPECT_TRUE(State().IsMedalAwarded(escort, CampaignState::AnyMission));

    State().CloseState();
    // Village is in the saved progress but no longer in the campaign, so the award mustn't count
    // any more. Escort is still listed for completion and stays.
    WriteCampaign("war", MakeCampaign("War", "Missions = { { mission = 'one' } } "
                                             "CompletionMedals = { 'medalbps/escort' }"));
    StartAgain();
    State().SetCampaign(War());
    EXPECT_FALSE(State().IsMedalAwarded(village, CampaignState::AnyMission)); // no longer to be won
    EXPECT_TRUE(State().IsMedalAwarded(escort, CampaignState::WholeCampaign));
}

TEST_F(Campaigns, ACounterattackIsPlayedWhereItsMissionEnded)
{
    State().SetCampaign(War());
    ScenarioDesc desc;
    ASSERT_TRUE(State().GetScenarioDesc(2, desc));
    EXPECT_EQ(desc.kind, ScenarioDesc::ScenarioFile);

    // From now on mission three starts from the saved game instead of its scenario file.
    Save("three", ScenarioDesc::CounterattackSave);
    ASSERT_TRUE(State().GetScenarioDesc(2, desc));
    EXPECT_EQ(desc.kind, ScenarioDesc::SavedGame);

    const std::string scenario = files.path + "/Scenarios/SP/three.sgb";
    // A scenario file newer than the saved game makes the save stale. The whole hour keeps the
    // result free of the resolution of file times.
    std::filesystem::last_write_time(scenario,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    ASSERT_TRUE(State().GetScenarioDesc(2, desc));
    EXPECT_EQ(desc.kind, ScenarioDesc::ScenarioFile);
    EXPECT_TRUE(log.Contains("CAMPAIGN -- Ignoring counterattack savegame"));
}

TEST_F(Campaigns, GoOnWithTheNewestSavedGame)
{
    // Constructing an application is enough for SaveMatch to find it; without one the call above
    // fails.
    struct Application : NullAppServices
    {
        bool SaveGame(const std::u16string&, uint32_t type, ScenarioDesc& out) override
        {
            // The title that SaveMatch was given isn't passed on, which is why the save is called
            // "Saved" and not "Evening" below.
            out = Save("two", ScenarioDesc::SaveType(type));
            return true;
        }
    };
    State().SetCampaign(War());
    EXPECT_FALSE(State().SaveMatch(u"Evening", ScenarioDesc::PlayerSave)); // nobody plays

    Application application;
    EXPECT_TRUE(State().SaveMatch(u"Evening", ScenarioDesc::PlayerSave));
    StartAgain();
    State().SetCampaign(War());
    ScenarioDesc desc;
    EXPECT_TRUE(State().HasMostRecentSave());
    ASSERT_TRUE(State().GetMostRecentSave(desc));
    EXPECT_EQ(desc.saveTitle, u"Saved");

    Win(); // what was saved before lies behind
    ASSERT_TRUE(State().GetMostRecentSave(desc));
    EXPECT_EQ(desc.kind, ScenarioDesc::ScenarioFile);
    EXPECT_EQ(desc.baseName, "two");
}

TEST_F(Campaigns, ProgressSurvivesAnotherLanguageAndADamagedFile)
{
    State().SetCampaign(War());
    Win();
    State().CloseState();
    // Progress hangs on the key war, from the name of the file, and not on the displayed name. So
    // mission 1 is still the current one after the campaign is renamed, and the state is found
    // under the new name.
    WriteCampaign("war", MakeCampaign("Krieg", "Missions = { { mission = 'one' }, { mission = 'two' } }"));
    StartAgain();
    State().SetCampaign(War());
    EXPECT_EQ(State().GetScenarioIndex(), 1);
    State().CloseState();
    EXPECT_EQ(State().FindCampaign(u"Krieg"), 0);

    // A state file that can't be read doesn't make the state vanish: it is still counted and
    // belongs to war, like its folder.
    files.Write("saves/Campaigns/war/campaignstate.lua", "scenario = 1 oops");
    State().OpenState(0);
    StartAgain();
    ASSERT_EQ(State().GetStateCount(), 1);
    EXPECT_EQ(State().GetState(0)->campaignId, "war");
}

TEST_F(Campaigns, MutatedFilesAreLeftOutOrPlayed)
{
    // A medal and a won mission give the state file something to damage. It is closed before the
    // samples are read below.
    State().SetCampaign(War());
    State().AwardMedal(Medal("medalbps/village"), true);
    Win();
    State().CloseState();
    const std::string campaign = "Scenarios/SP/war.CAMP", state = "saves/Campaigns/war/campaignstate.lua";
    const std::string good[] = {ReadSample(files.path + "/" + campaign),
                                ReadSample(files.path + "/" + state)};
    Mutator mutator;
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        // Even rounds damage the campaign, odd ones the state. The other file is written back
        // whole, so that neither damage nor progress adds up over the rounds.
        const bool isState = round % 2;
        files.Write(campaign, isState ? good[0] : mutator.MutateText(good[0]));
        files.Write(state, isState ? mutator.MutateText(good[1]) : good[1]);
        StartAgain();
        // If war is left out, the first campaign may be another one; the round then plays that.
        if (CampaignManager::Get()->GetCampaignCount() == 0 ||
            State().SetCampaign(&CampaignManager::Get()->GetCampaign(0)) < 0)
        {
            continue;
        }
        ++played;
        ScenarioDesc scenario;
        // Answers are ignored from here on: damaged progress may give any, but each call has to
        // return.
        State().GetMostRecentSave(scenario);
        State().GetScenarioDesc(State().GetMaxMission(), scenario);
        for (int medal = 0; medal < State().CountMedals(); ++medal)
        {
            State().IsMedalIndexAwarded(medal);
        }
        State().AwardMedal(Medal("medalbps/escort"), false);
        State().GetInterface()->GetCurrentMissionName();
        Win();
        State().CloseState();
    }
    // Keeps the test from passing with hardly a round played. Of 300 rounds 150 leave the campaign
    // file whole.
    EXPECT_GT(played, 100);
}

TEST_F(Campaigns, AMatchOpensTheCampaignOfItsScenario)
{
    EXPECT_TRUE(State().SetCampaignForScenario(WorldManager::Get()->GetScenarioDesc("two", false, -1)));
    EXPECT_EQ(State().GetCurrentCampaign(), War());
    EXPECT_EQ(State().GetScenarioIndex(), 1);
    // No campaign has this scenario, so none can be opened for it.
    EXPECT_FALSE(State().SetCampaignForScenario(WorldManager::Get()->GetScenarioDesc("field", true, -1)));
    // The key becomes part of a folder's path, so one that leads out of it is refused. The next
    // call fails because the state opened above already has the name War.
    EXPECT_EQ(State().CreateCampaignSave("../war", u"Outside"), -1);
    EXPECT_EQ(State().CreateCampaignSave("war", u"War"), -1);

    const int second = State().CreateCampaignSave("war", u"Second try");
    State().OpenState(second);
    // Each state has its own progress: the new one begins at mission 0, the first is still at 1.
    EXPECT_EQ(State().GetScenarioIndex(), 0);
    State().OpenState(0);
    EXPECT_EQ(State().GetScenarioIndex(), 1);
    // Null closes the campaign. The answer 0 is no index here, as the current index of -1 shows,
    // and the alias "Campaign:" goes with the state.
    EXPECT_EQ(State().SetCampaign(nullptr), 0);
    EXPECT_EQ(State().GetCurrentIndex(), -1);
    EXPECT_EQ(FilePath::GetFileType("Campaign:campaignstate.lua"), FileNone);
}
}
