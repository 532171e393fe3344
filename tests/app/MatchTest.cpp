// Whole matches of the demo game as the application runs them, with menus that only take notes.

#include "RunningApp.h"

#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "match/AppData.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldManager.h"

namespace
{
/// The value of one channel in the last frame.
class Statistic final : public StatGraph::Sink
{
public:
    // The graph gets the address of this object, so it has to stay in place until its destructor
    // takes it out again.
    explicit Statistic(const char* name) : mName(name) { StatGraph::Register(this); }
    ~Statistic() override { StatGraph::Unregister(this); }

    void Render(const StatGraph::Channel* first, const StatGraph::Channel* end, bool) override
    {
        const auto found = std::find_if(
            first, end, [this](const StatGraph::Channel& channel) { return channel.name == mName; });
        // A channel that isn't among those of this frame gives -1, which fails the comparisons
        // with 0 and 30 that the tests make.
        value = found == end ? -1 : found->value;
    }

    float value = -1;

private:
    std::string mName;
};

// Leads the program from the menus into matches and back. A change is first requested and then
// carried out by the next RunFrame, so the requests are followed by one. Loading takes more
// frames, which Load runs through; frame numbers and the state of the match mean something only
// after it. The frontEnd member notes what the menus are told, and the tests compare these notes.
class Matches : public testing::Test
{
protected:
    Matches()
    {
        Plat::Options::Set("pressanykey");
        run.frontEnd.isLoadingMod = true;
        EXPECT_TRUE(run.Start());
        PlayerProfileMan::Get()->CreateProfile(u"Anton");
        EXPECT_TRUE(PlayerProfileMan::Get()->SelectProfile(u"Anton", "OstraHvn"));
        // Takes the program's own start off the list, so that a test finds only the starts that it
        // causes.
        TakeStartTypes();
    }

    GameAppData& Data() const { return *GameAppData::Get(); }
    GameObj& Match() const { return *Data().gameObj; }
    // Hands over the notes and leaves an empty list, so each call tells what came since the last
    // one.
    std::vector<int> TakeStartTypes() { return std::exchange(run.frontEnd.startTypes, {}); }

    /// As the menus do it when the player has chosen everything.
    void StartMatch()
    {
        int32_t reason = 0;
        ModInterface::i()->SetupBegin(true);
        // The second check runs only if the first one passes, so the reason printed comes from the
        // check that failed.
        ASSERT_TRUE(Data().gameInfo.Validate(true, reason, false) && Data().gameInfo.ValidateWithMod(reason))
            << reason;
        // The setup has to be applied before SetupEnd, and the start is requested only after that.
        Data().gameInfo.ApplyToModSetup();
        ModInterface::i()->SetupEnd();
        run.app->RequestTransition(GameApp::StartGame);
        run.RunFrame();
        Load();
    }

    void StartSkirmish()
    {
        GameInfo& info = Data().gameInfo;
        // The scenario comes first because the two players are indexed without a check below and
        // have to exist by then.
        info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "2p_demo"));
        info.gameType = GameInfo::Skirmish;
        info.SetDefaultOptions();
        info.SetWinConditions({2});
        info.players[0].raceName = "allies";
        info.players[1].raceName = "axis";
        StartMatch();
    }

    /// Until the mission runs.
    void Load()
    {
        // The limit is 200 frames, or 25 seconds of game time. A match that doesn't finish loading
        // then fails the assertion below instead of hanging the tests.
        for (int i = 0; i < 200 && Match().IsLoading(); ++i)
        {
            run.RunFrame(0.125);
        }
        // An assertion that fails in a helper only leaves the helper. The test that called it goes
        // on and may report more failures that follow from this one.
        ASSERT_TRUE(Match().IsRunning() && !Match().IsLoading());
        ASSERT_EQ(Data().state, GameAppData::InMatch);
    }

    void Play(double seconds)
    {
        // 0.125 is exact in binary, so the sum doesn't drift: Play(0.25) runs two frames and
        // Play(0) none. Other lengths are rounded up to a whole frame.
        for (double time = 0; time < seconds; time += 0.125)
        {
            run.RunFrame(0.125);
        }
    }

    void RunMissionScript(const char* code)
    {
        // The code runs in the state of the mission, not in the global one, so a match with a
        // world has to be there. The four frames afterwards give the simulation time to act on it.
        LuaConfig& mission = *Match().GetWorld()->GetSimManager().GetVesk()->GetState();
        ASSERT_TRUE(mission.RunString(code, false)) << code;
        Play(0.5);
    }

    /// The player presses the button that goes on.
    void Win()
    {
        RunMissionScript("Mission_Win(World_GetPlayerAt(1))");
        ASSERT_TRUE(Match().IsMatchOver() && Data().gameEnd.won);
        // The call only asks for what comes next, and the frame after it carries that out.
        // Depending on the mission, this is the loading of a counterattack or the way back to the
        // menus, so callers go on with Load or StartMatch.
        run.app->CheckCounterAttack();
        run.RunFrame();
    }

    /// Nothing can be written into the campaigns' folder until what stands in its place, the answer, is gone.
    static std::string BlockCampaigns()
    {
        std::string folder = "Save:Campaigns";
        EXPECT_TRUE(FilePath::ConvertFromAlias(folder, StreamWrite));
        // The state is closed before its folder is deleted and loaded again while nothing is
        // there. Only then does an empty file take the folder's name, which keeps the folder from
        // being created.
        CampaignState::Get()->CloseState();
        std::filesystem::remove_all(folder);
        CampaignState::Get()->LoadStates();
        EXPECT_TRUE(std::ofstream(folder));
        return folder;
    }

    void LoadSave(const ScenarioDesc& save)
    {
        run.app->SetScenarioRecord(save);
        run.RunFrame();
        // From within a match the saved game loads at once. In the menus the record is only passed
        // to them, so the test has to read it into gameInfo and start the match as the menus
        // would.
        if (Data().state == GameAppData::InFrontEnd)
        {
            EXPECT_EQ(run.frontEnd.savedGame, save.baseName);
            ASSERT_EQ(AppData::LoadScenarioRecord(save, Data().gameInfo), AppData::Loaded);
            StartMatch();
        }
        else
        {
            Load();
        }
    }

    RunningApp run;
};

TEST_F(Matches, ASkirmishStartsAgainIsSavedAndLeadsBack)
{
    const Statistic ticks("sim_ticks"), visuals("gamevis");
    StartSkirmish();
    Play(5);
    EXPECT_GT(Match().GetCurrentFrame(), 30u);
    StatGraph::Update(); // the null device draws no frames, and no graph
    EXPECT_GT(ticks.value, 30);
    EXPECT_GT(visuals.value, 0);
    ScenarioDesc save;
    ASSERT_TRUE(run.app->SaveGame(u"Evening", ScenarioDesc::PlayerSave, save));
    const uint32_t savedFrame = Match().GetCurrentFrame();

    run.app->RequestFrontEndRestart();
    run.RunFrame();
    Load();
    // A restart begins the scenario anew, so the frame count is small again, unlike after the
    // loading below.
    EXPECT_LT(Match().GetCurrentFrame(), 5u);

    // The name of the file comes from the map and a number, not from the title "Evening".
    LoadSave(WorldManager::Get()->FindSaveGame("Save:Skirmish\\", "2p_demo - save0"));
    EXPECT_GE(Match().GetCurrentFrame(), savedFrame);
    // Neither the restart nor the loading may pass through the menus on the way.
    EXPECT_TRUE(TakeStartTypes().empty());

    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::AfterMatch});
    EXPECT_EQ(Data().state, GameAppData::InFrontEnd);
    EXPECT_FALSE(Match().IsRunning());
    run.RunFrame();

    LoadSave(save); // now from the menus
    EXPECT_GE(Match().GetCurrentFrame(), savedFrame);
}

TEST_F(Matches, TheCommandLineNamesASavedGameForTheFirstStart)
{
    StartSkirmish();
    Play(3);
    ScenarioDesc save;
    ASSERT_TRUE(run.app->SaveGame(u"Evening", ScenarioDesc::PlayerSave, save));
    const uint32_t savedFrame = Match().GetCurrentFrame();
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();

    std::string path = Fault::ToNarrow(save.filePath);
    ASSERT_TRUE(FilePath::ConvertFromAlias(path));
    // The first attempt uses the option up even though it fails, so the second finds nothing to
    // load.
    Plat::Options::Set("load", (path + ".gone").c_str());
    EXPECT_EQ(run.app->LoadFromCommandLine(), GameApp::LoadFailed);
    EXPECT_EQ(run.app->LoadFromCommandLine(), GameApp::NothingToLoad);

    Data().loadOptionPending = true; // as in a new process
    Plat::Options::Set("load", path.c_str());
    // Loading from the command line changes the setup and so stands between SetupBegin and
    // SetupEnd, as in StartMatch.
    ModInterface::i()->SetupBegin(true);
    ASSERT_EQ(run.app->LoadFromCommandLine(), GameApp::LoadStarted);
    ModInterface::i()->SetupEnd();
    run.RunFrame();
    Load();
    EXPECT_GE(Match().GetCurrentFrame(), savedFrame);
}

TEST_F(Matches, AReplayIsKeptPlayedAndPlayedAgain)
{
    StartSkirmish();
    Play(10);
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    std::string path;
    ASSERT_TRUE(run.app->SaveReplay(path, u"Evening"));

    // The second round starts while the playback of the first is still running, which has to work
    // without a stop in between.
    for (int time = 0; time < 2; ++time)
    {
        ASSERT_TRUE(run.app->StartPlayback(Fault::ToWide(path)));
        run.RunFrame();
        Load();
        EXPECT_TRUE(Match().IsPlayback());
        ScenarioDesc save;
        EXPECT_FALSE(run.app->SaveGame(u"Evening", ScenarioDesc::PlayerSave, save));
        // Ten seconds were recorded, so fifteen go past the end of the replay, where the match
        // counts as over. A second after the restart it must not be over yet.
        Play(15);
        EXPECT_TRUE(Match().IsMatchOver());
        EXPECT_GT(Match().GetCurrentFrame(), 60u);
        run.app->RequestTransition(GameApp::RestartGame);
        run.RunFrame();
        Load();
        Play(1);
        EXPECT_FALSE(Match().IsMatchOver());
    }
    EXPECT_FALSE(run.log.Contains("checksum"));
}

TEST_F(Matches, AReplayBringsTheSavedGameThatItBeganWith)
{
    StartSkirmish();
    Play(5);
    ScenarioDesc save;
    ASSERT_TRUE(run.app->SaveGame(u"Evening", ScenarioDesc::PlayerSave, save));
    const uint32_t savedFrame = Match().GetCurrentFrame();
    LoadSave(save);
    Play(10);
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    std::string path;
    ASSERT_TRUE(run.app->SaveReplay(path, u"Late evening"));
    // With the saved game deleted, the playback can get its beginning only from the replay itself.
    ASSERT_TRUE(WorldManager::DeleteSaveGame(save));

    ASSERT_TRUE(run.app->StartPlayback(Fault::ToWide(path)));
    run.RunFrame();
    Load();
    EXPECT_GE(Match().GetCurrentFrame(), savedFrame);
    Play(15);
    EXPECT_TRUE(Match().IsPlayback() && Match().IsMatchOver());
    EXPECT_GT(Match().GetCurrentFrame(), savedFrame + 60);
    EXPECT_FALSE(run.log.Contains("Checksum Error"));
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    // The playback leaves no saved game behind in its folder once it has ended.
    EXPECT_EQ(FilePath::FindFiles("playback:*.hvnsav", false, 2).GetCount(), 0);
}

TEST_F(Matches, ACounterattackWaitsForWhoLeavesAfterTheVictory)
{
    CampaignState& state = *CampaignState::Get();
    ASSERT_EQ(state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn")), 0);
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    Play(3);
    Match().SetPaused(false, true); // its opening wants a library that isn't here
    // The mission sees it within a second.
    RunMissionScript("function Vesk_AwardMedal() end Player_Kill(World_GetPlayerAt(2))");
    Play(1);
    ASSERT_TRUE(Match().IsMatchOver() && Data().gameEnd.won);
    const uint32_t frame = Match().GetCurrentFrame();
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();

    TakeStartTypes();
    // The match was left after the victory without going on, so the menus now have to offer the
    // counterattack.
    run.app->CheckCounterAttack(); // some other day
    run.RunFrame();
    EXPECT_EQ(run.frontEnd.mission, "m2");
    StartMatch();
    // The frame count goes on from the first mission, which shows that its world was kept and not
    // built anew.
    EXPECT_GE(Match().GetCurrentFrame(), frame);
    Play(5);
    EXPECT_FALSE(Match().IsMatchOver()); // the beaten enemy has come back
    // Players count from 0 here and from 1 in Lua, so this is the one killed above as
    // World_GetPlayerAt(2).
    EXPECT_FALSE(Match().GetWorld()->GetPlayerManager().GetPlayerAt(1)->IsPlayerDead());
}

TEST_F(Matches, AVictoryCountsFromTheMomentOfItsDecision)
{
    CampaignState& state = *CampaignState::Get();
    state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    RunMissionScript("Mission_Decide(World_GetPlayerAt(1))"); // and its films follow
    ASSERT_FALSE(Match().IsMatchOver());

    run.app->RequestFrontEndRestart(); // once more
    run.RunFrame();
    Load();
    // The restart takes back the victory and plays m1 again, but the mission that it opened stays
    // open.
    EXPECT_FALSE(Data().gameEnd.won);
    EXPECT_EQ(Data().gameInfo.scenario.baseName, "m1");
    EXPECT_EQ(state.GetMaxMission(), 1);

    RunMissionScript("Mission_Decide(World_GetPlayerAt(1))");
    // Leaving after the decision counts as a victory although the match isn't over: the campaign
    // moves on, and a saved game of m2 is there to continue from.
    Match().LeaveGame(GameObj::StopGame);
    run.RunFrame();
    EXPECT_EQ(state.GetScenarioIndex(), 1);
    ScenarioDesc next;
    ASSERT_TRUE(state.GetMostRecentSave(next));
    EXPECT_EQ(next.kind, ScenarioDesc::SavedGame);
    EXPECT_EQ(next.baseName, "m2");
}

TEST_F(Matches, ACampaignGoesOnWithoutRoomOnTheDisk)
{
    CampaignState& state = *CampaignState::Get();
    state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    std::string folder = "Campaign:";
    ASSERT_TRUE(FilePath::ConvertFromAlias(folder));
    // These are the files that the victory writes: the state of the campaign and the saved game
    // that the next mission starts from.
    const std::filesystem::path files[] = {folder + "/campaignstate.lua",
                                           folder + "/m2 - counterattack.hvnsav"};
    for (const auto& file : files) // a folder in its place can't be written either
    {
        std::filesystem::remove(file);
        // The inner folder keeps the outer one from being empty, and a folder with something in it
        // isn't deleted by a simple remove.
        std::filesystem::create_directories(file / "full");
    }
    Win();
    Load();
    EXPECT_EQ(Data().gameInfo.scenario.baseName, "m2");
    UnwrittenFiles& unwritten = UnwrittenFiles::Get();
    // The mission goes on, and what couldn't be written is kept in memory. TakeNews tells that
    // something was added, and WriteAgain fails as long as the folders are in the way.
    EXPECT_TRUE(unwritten.TakeNews());
    EXPECT_FALSE(unwritten.WriteAgain());

    state.CloseState(); // what waits is read like the file
    state.OpenState(0);
    EXPECT_EQ(state.GetScenarioIndex(), 1);
    run.app->RequestFrontEndRestart();
    run.RunFrame();
    Load();
    // The restart gets the saved game of m2 as well, although it isn't on the disk yet.
    EXPECT_EQ(Data().gameInfo.scenario.kind, ScenarioDesc::SavedGame);
    EXPECT_EQ(Data().gameInfo.scenario.baseName, "m2");

    for (const auto& file : files)
    {
        std::filesystem::remove_all(file);
    }
    // The checks run from left to right: the list can be empty only after everything was written.
    EXPECT_TRUE(unwritten.WriteAgain() && unwritten.IsEmpty() && !unwritten.TakeNews());
    ScenarioDesc next;
    ASSERT_TRUE(state.GetScenarioDesc(1, next));
    EXPECT_EQ(next.kind, ScenarioDesc::SavedGame);
}

TEST_F(Matches, WhatWaitsForRoomLastsLongerThanTheProfile)
{
    const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByName("hvn");
    const std::string folder = BlockCampaigns();
    CampaignState::Get()->SetCampaign(campaign);
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    RunMissionScript("Mission_Decide(World_GetPlayerAt(1))");
    Match().LeaveGame(GameObj::StopGame);
    run.RunFrame();

    // Renaming the profile must not lose the progress that still waits for room, so the campaign
    // is chosen again and has to stand at its second mission.
    ASSERT_TRUE(PlayerProfileMan::Get()->RenameProfile(u"Berta", "OstraHvn"));
    CampaignState& state = *CampaignState::Get();
    state.SetCampaign(campaign);
    EXPECT_EQ(state.GetScenarioIndex(), 1);
    UnwrittenFiles& unwritten = UnwrittenFiles::Get();
    EXPECT_EQ(unwritten.GetNames(), u"The Halvorn Valley, Their Last Stores - Beginning");
    std::filesystem::remove(folder);
    EXPECT_TRUE(unwritten.WriteAgain());
    // Everything is on the disk now, so the states are read again from there and have to say the
    // same.
    state.LoadStates();
    state.SetCampaign(campaign);
    ScenarioDesc next;
    ASSERT_TRUE(state.GetCurrentScenarioDesc(next));
    EXPECT_EQ(next.baseName, "m2");
    EXPECT_EQ(next.kind, ScenarioDesc::SavedGame);
}

TEST_F(Matches, LeavingWhileTheNextMissionLoadsKeepsWhatWasWon)
{
    CampaignState& state = *CampaignState::Get();
    for (const int frames : {2, 0}) // after the victory has made way for the next mission, and before
    {
        SCOPED_TRACE(frames);
        state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
        // The first round has moved the campaign on, so the second goes back to the first mission.
        state.SetScenario(0);
        run.app->CheckCounterAttack();
        run.RunFrame();
        StartMatch();
        Win();
        Play(frames * 0.125);
        ASSERT_EQ(Match().GetStatus(), GameObj::LoadingCounterattack);
        run.app->RequestTransition(GameApp::StopGame);
        run.RunFrame();

        EXPECT_EQ(state.GetMaxMission(), 1);
        ScenarioDesc next;
        ASSERT_TRUE(state.GetCurrentScenarioDesc(next));
        EXPECT_EQ(next.baseName, "m2");
        EXPECT_EQ(next.kind, ScenarioDesc::SavedGame);
        // Without this the second round would find the saved game of the first instead of having
        // to write its own.
        EXPECT_TRUE(WorldManager::DeleteSaveGame(next));
    }
}

TEST_F(Matches, AMissionThatHoldsTooMuchToBeSavedSaysSo)
{
    CampaignState::Get()->SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    // The thousand entries share one string of 100,000 characters, so they take little memory.
    // Written out one by one they come to 100 million characters.
    RunMissionScript("big, text = {}, ('x'):rep(1e5) for i = 1, 1000 do big[i] = text end");
    Win();
    Load();
    EXPECT_EQ(Data().gameInfo.scenario.baseName, "m2");
    // More room wouldn't help here, so nothing is kept for another attempt. The player gets a
    // message instead, and the next mission runs all the same.
    EXPECT_FALSE(UnwrittenFiles::Get().TakeNews());
    EXPECT_EQ(NullMatchUI::lastMessage, Localizer::GetString(6120).str());
}

TEST_F(Matches, AVictoryCountsForItsOwnCampaign)
{
    CampaignState& state = *CampaignState::Get();
    const int played = state.SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    RunMissionScript("Mission_Win(World_GetPlayerAt(1))");
    ASSERT_TRUE(Match().IsMatchOver() && Data().gameEnd.won);

    // The player looks for a saved game of another campaign and leaves.
    const int other = state.SetCampaign(CampaignManager::Get()->FindCampaignByName("kyv2"));
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    // The victory belongs to the campaign that was played, not to the one chosen when the match is
    // left. The other one stays chosen and without progress, and the played one has moved on when
    // it is opened again.
    EXPECT_EQ(state.GetCurrentIndex(), other);
    EXPECT_EQ(state.GetMaxMission(), 0);
    state.OpenState(played);
    EXPECT_EQ(state.GetScenarioIndex(), 1);
}

TEST_F(Matches, TheCampaignIsWonLostSavedAndResumed)
{
    const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByName("hvn");
    CampaignState& state = *CampaignState::Get();
    ASSERT_EQ(state.SetCampaign(campaign), 0);

    run.app->CheckCounterAttack(); // the menus' button
    run.RunFrame();
    EXPECT_EQ(run.frontEnd.mission, "m1");
    StartMatch();
    Play(3);
    const uint32_t frame = Match().GetCurrentFrame();

    // The counterattack goes on in the same world, and in its own saved game.
    Win();
    EXPECT_EQ(Match().GetStatus(), GameObj::LoadingCounterattack);
    Load();
    EXPECT_GE(Match().GetCurrentFrame(), frame);
    EXPECT_EQ(Data().gameInfo.scenario.baseName, "m2");
    EXPECT_EQ(state.GetScenarioIndex(), 1);
    EXPECT_FALSE(Data().gameEnd.won);
    Play(3);
    ASSERT_TRUE(state.SaveMatch(u"Evening", ScenarioDesc::PlayerSave));
    const uint32_t savedFrame = Match().GetCurrentFrame();

    // Lost: nothing moves on, and a later start resumes what was saved.
    RunMissionScript("World_SetGameOver()");
    EXPECT_FALSE(Data().gameEnd.won);
    run.app->RequestTransition(GameApp::StopGame);
    run.RunFrame();
    // Closing the state and choosing the campaign again makes it come from what was saved, as
    // after a new start of the program.
    state.CloseState();
    state.SetCampaign(campaign);
    EXPECT_EQ(state.GetScenarioIndex(), 1);
    ScenarioDesc save;
    ASSERT_TRUE(state.GetMostRecentSave(save));
    EXPECT_EQ(save.saveTitle, u"Evening");
    TakeStartTypes();
    LoadSave(save);
    EXPECT_GE(Match().GetCurrentFrame(), savedFrame);
    EXPECT_LT(Match().GetCurrentFrame(), savedFrame + 20);

    // Missions 0 and 1 are done by now. From the third on, a victory leads to the menus, which
    // name the next mission, so each has to be started with StartMatch.
    for (int mission = 2; mission < campaign->GetMissionCount(); ++mission)
    {
        Win();
        EXPECT_EQ(run.frontEnd.mission, campaign->GetMission(mission)->mission);
        StartMatch();
        EXPECT_EQ(state.GetScenarioIndex(), mission);
    }
    Win();
    run.RunFrame();
    // After the last mission the menus are told once that the campaign has ended. It starts over
    // at mission 0, while all its missions stay open.
    EXPECT_EQ(run.frontEnd.campaignEnds, 1);
    EXPECT_EQ(TakeStartTypes().back(), FrontEnd::BackFromMatch);
    EXPECT_EQ(state.GetScenarioIndex(), 0);
    EXPECT_EQ(state.GetMaxMission(), campaign->GetMissionCount());
}

TEST_F(Matches, EndWithAMessageWhenTheMapsScriptHoldsThemUp)
{
    StartSkirmish();
    const std::u16string map = Data().gameInfo.scenario.name.text;
    // Emptying the table leaves its slots in place, so a single call of next has to search them
    // all in C before it finds nothing. The pcall around it catches errors, so an error raised
    // inside the call isn't enough to end the loop.
    RunMissionScript("t = {} for i = 1, 2 ^ 17 do t[i] = i end Rule_Add(function() "
                     "for i = 1, 2 ^ 17 do t[i] = nil end while true do pcall(next, t) end end)");
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::AfterMatch});
    EXPECT_FALSE(Match().IsRunning());
    EXPECT_NE(run.frontEnd.message.find(map), std::u16string::npos);
    EXPECT_NE(run.frontEnd.message.find(u":1: this takes too long"), std::u16string::npos);
}

TEST_F(Matches, EndAfterAnErrorWhenNobodyCanResumeThem)
{
    StartSkirmish();
    // With this option nobody is there to resume a match that an error has stopped, so it has to
    // end by itself and tell the menus why.
    Plat::Options::Set("Init", "script.lua");
    RunMissionScript("Rule_Add(function() error('lost') end)");
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::AfterMatch});
    EXPECT_EQ(run.frontEnd.message, Localizer::GetString(1754).str());
}

TEST_F(Matches, EndWhenNobodyAnswersWhetherToTryAgain)
{
    const std::string folder = BlockCampaigns();
    CampaignState::Get()->SetCampaign(CampaignManager::Get()->FindCampaignByName("hvn"));
    run.app->CheckCounterAttack();
    run.RunFrame();
    StartMatch();
    TakeStartTypes();
    Plat::Options::Set("Init", "script.lua");
    Match().RequestPause(true, true); // as the question does
    // Two frames have to be enough. The pause would otherwise last for good, since no answer
    // comes.
    Play(0.25);
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::AfterMatch});
    EXPECT_EQ(run.frontEnd.message, Localizer::GetString(6092).str());
    // The way is cleared at the end so that what waits gets written and isn't left over for later
    // tests.
    std::filesystem::remove(folder);
    EXPECT_TRUE(UnwrittenFiles::Get().WriteAgain());
}

TEST_F(Matches, AScenarioThatIsGoneLeadsBackToTheMenus)
{
    StartSkirmish();
    // The path changes while the match runs, so only the restart notices that the map isn't there.
    Data().gameInfo.scenario.SetPath("data:scenarios\\mp\\gone.sgb");
    run.app->RequestFrontEndRestart();
    // The loading fails some frames later, so the loop waits for the first note of the menus, for
    // 100 frames at most.
    for (int i = 0; i < 100 && run.frontEnd.startTypes.empty(); ++i)
    {
        run.RunFrame();
    }
    EXPECT_EQ(TakeStartTypes(), std::vector<int>{FrontEnd::AfterMatch});
    EXPECT_EQ(Data().gameEnd.reason, MatchEnd::LoadingFailed);
    EXPECT_EQ(run.frontEnd.failures, std::vector<int>{GameInfo::LoadFailed});
    EXPECT_FALSE(Match().IsRunning());

    StartSkirmish(); // and the next one runs
    Play(1);
}
}
