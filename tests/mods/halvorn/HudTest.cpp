/*
 * Drives the Hud of a running match without drawing anything and checks the orders it gives, the
 * texts it shows and the state it keeps. The fixture connects the hud to the commands of the match
 * and to a stub program. Orders take effect only after a delay, so tests call Wait before they
 * look at a squad. Banners and results depend on two clocks: Run steps the world, in which deaths
 * and defeats are settled, and Update advances the hud, which notices them and lets its messages
 * expire.
 */
#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/Hud.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Simulation.h"

using namespace Halvorn;

namespace
{
// Stands in for the surrounding program. Of the calls it receives it records only LeaveGame, and
// it answers the others with neutral values.
struct Program : UIInterface
{
    std::vector<bool> left; // with a victory?

    void LeaveGame(bool goesOn) override { left.push_back(goesOn); }
    bool OnInputEvent(const Plat::InputEvent&) override { return false; }
    GameMapInterface* GetMinimap() override { return nullptr; }
    GameMapInterface* GetTacticalMap() override { return nullptr; }
    SimVisInterface* GetSimVis() override { return nullptr; }
    AppChatInterface* GetChat() override { return nullptr; }
    void SetSimPause(bool, bool) override {}
    bool IsSimPaused() override { return false; }
    bool IsNISSimulationEnabled() override { return false; }
    void SetSimRate(float) override {}
    float GetSimRate() override { return 8; }
    void ShowPauseMenu() override {}
    void Reserved() override {}
    void ShowSaveReplayPrompt() override {}
    void ShowLoadMenu() override {}
    void QuitToFrontEnd() override {}
    int FindPlayerSlot(int) override { return -1; }
    std::optional<MathPrim::PackedColour> FindPlayerColour(uint32_t) override { return {}; }
    const char* GetVersionString() override { return ""; }
    bool IsBindingEvent(int, const Plat::InputEvent*) override { return false; }
    bool IsBindingEventOfKind(int, int, const Plat::InputEvent*) override { return false; }
    bool IsBindingDown(int) override { return false; }
    void SetFogTint(bool) override {}
    bool IsFogTintEnabled() override { return false; }
    void SetLocalTeam(int) override {}
    bool IsTutorialMode() override { return false; }
};

// Starts a match in which every player is human, so nothing moves or fights on a computer's
// orders. The test looks through the eyes of player 0.
class HudTest : public testing::Test
{
protected:
    explicit HudTest(uint32_t playerCount = 2, bool isMission = false)
        : match({.hasComputers = false,
                 .playerCount = playerCount,
                 .humanCount = playerCount,
                 .isMission = isMission})
    {
        // Has to come first, since the player and the hud are taken from the running match.
        match.Begin();
        me = match.GetPlayer(0);
        hud = static_cast<Hud*>(match.mod.GuiInterface());
        StartHud();
    }

    // Also called after Shutdown by the tests that begin another mission in the same world.
    void StartHud()
    {
        HudContext context;
        context.commands = &match.commands;
        context.ui = &program;
        hud->Init(me, &context);
        hud->StartHUD();
    }

    Squad* GetSquad(int player) { return match.GetPlayer(player)->GetSquads().front(); }
    const Order* GetOrder() { return GetSquad(0)->GetController()->GetOrders().GetCurrent(); }
    // A command is executed Commands::Delay frames after it was given; the extra frame lets the
    // world carry it out.
    void Wait() { match.Run(Commands::Delay + 1); }

    Skirmish match;
    Program program;
    Player* me;
    Hud* hud;
};

// Players 0 and 2 are allies against 1 and 3.
struct TeamHudTest : HudTest
{
    TeamHudTest() : HudTest(4) {}
};

struct MissionHudTest : HudTest
{
    MissionHudTest() : HudTest(2, true) {}
};
}

TEST_F(HudTest, TheSelectedSquadsObey)
{
    hud->Select({GetSquad(1)->GetEntities().front()}, false); // somebody else's
    hud->OrderTo({0, 50}, nullptr, false);
    Wait();
    EXPECT_EQ(match.commands.executed, 0u);

    hud->Select(GetSquad(0)->GetEntities(), false);
    hud->OrderTo({0, 50}, nullptr, false);
    Wait();
    ASSERT_TRUE(GetOrder());
    EXPECT_EQ(GetOrder()->kind, Order::Move);
    // The entity under the cursor decides the kind of order: an enemy makes it an attack, where
    // bare ground made it a move.
    hud->OrderTo({0, 0}, GetSquad(1)->GetEntities().front(), false);
    Wait();
    EXPECT_EQ(GetOrder()->kind, Order::Attack);

    hud->SetInputDisabled(true, true);
    hud->Stop();
    Wait();
    // The stop was ignored, so the attack is still under way.
    EXPECT_TRUE(GetOrder());
    hud->SetInputDisabled(false, false);
    hud->Stop();
    Wait();
    EXPECT_FALSE(GetOrder());
}

TEST_F(HudTest, SquadsOnAnAttackMoveLeaveHousesAlone)
{
    Entity* house = match.world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\house"), nullptr, {0, 50});
    ASSERT_TRUE(house && hud->IsEnemy(*house)); // a right click would attack it
    hud->Select(GetSquad(0)->GetEntities(), false);
    hud->AttackMove({0, 50}, house, false);
    Wait();
    ASSERT_TRUE(GetOrder());
    EXPECT_EQ(GetOrder()->kind, Order::AttackMove);
    // An enemy's man as target does turn the attack move into an attack, unlike the house.
    hud->AttackMove({0, 0}, GetSquad(1)->GetEntities().front(), false);
    Wait();
    EXPECT_EQ(GetOrder()->kind, Order::Attack);
}

TEST_F(HudTest, ASelectedBuildingMakesSquadsAndSendsThemWhereItWasTold)
{
    Entity* home = me->GetEntities().front();
    hud->Select({home}, false);
    hud->Produce(0);
    // With a building selected, this sets where new squads go instead of moving anything.
    hud->OrderTo({0, -60}, nullptr, false);
    Wait();
    EXPECT_EQ(home->GetController()->Get<ProducerExt>()->GetQueue().size(), 1u);
    match.RunSeconds(13);
    ASSERT_EQ(me->GetSquads().size(), 2u);
    EXPECT_TRUE(me->GetSquads().back()->GetController()->GetOrders().GetCurrent());
}

TEST_F(HudTest, ASavedSelectionComesBackWithoutTheDead)
{
    Squad* tank = match.world->SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), me, {-60, -60});
    hud->Select(GetSquad(0)->GetEntities(), false);
    // The second argument adds the tank to the selection instead of replacing it.
    hud->Select(tank->GetEntities(), true);
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    Chunky writer(out);
    hud->SaveState(writer);
    hud->Select({}, false);
    // The tank dies between saving and restoring, so the saved bytes name an entity that the world
    // no longer has.
    tank->GetEntities().front()->Kill();
    match.Run(1);

    RamStream in(bytes);
    Chunky reader(in);
    hud->RestoreState(reader);
    hud->AttackMove({0, 50}, nullptr, false);
    Wait();
    // One command for the surviving squad shows that the selection came back, although it was
    // cleared after saving.
    EXPECT_EQ(match.commands.executed, 1u);
    EXPECT_EQ(GetOrder()->kind, Order::AttackMove);
}

TEST_F(HudTest, BannersStayAndNoticesGo)
{
    hud->ShowMessage(u"Paused");
    // The same banner given twice appears once, and one HideMessage is enough to remove it.
    hud->ShowMessage(u"Paused");
    hud->ShowMessageText(u"Saved");
    EXPECT_EQ(hud->GetBannerText(), u"Paused\nSaved");
    hud->Update(4.9f);
    EXPECT_EQ(hud->GetBannerText(), u"Paused\nSaved");
    // The notice is now 5.1 seconds old and has expired at 5, while the banner waits for
    // HideMessage.
    hud->Update(0.2f);
    EXPECT_EQ(hud->GetBannerText(), u"Paused");
    hud->HideMessage(u"Paused");
    EXPECT_EQ(hud->GetBannerText(), u"");
    std::u16string flood(10'000, u'x'); // of a map's script
    // Changing the first letter from A to z makes 58 different banners with 580,000 characters in
    // all, of which fewer than 15,000 may be shown.
    for (flood[0] = u'A'; flood[0] <= u'z'; ++flood[0])
    {
        hud->ShowMessage(flood.c_str());
    }
    EXPECT_LT(hud->GetBannerText().size(), 15'000u);
    // Hiding each one must leave nothing behind, whether or not it was among those shown.
    for (flood[0] = u'A'; flood[0] <= u'z'; ++flood[0])
    {
        hud->HideMessage(flood.c_str());
    }
    EXPECT_EQ(hud->GetBannerText(), u"");
    hud->SetPlayerDropped(1001, 0);
    EXPECT_EQ(hud->GetBannerText(),
              u"Bert has left, so you have won. Play on against a computer player, or leave.");
}

TEST_F(TeamHudTest, WhoStaysHearsWhatBecomesOfTheForcesOfOneWhoLeaves)
{
    // Id 1001 is an opponent and 1002 the ally. What the ally leaves goes to the player himself,
    // hence the different wording of the third case.
    constexpr std::tuple<DropBehavior, uint32_t, const char16_t*> cases[] = {
        {DropBehavior::ComputerTakesOver, 1001, u"A computer player commands the forces of Bert now."},
        {DropBehavior::GiveToTeamMate, 1001,
         u"Bert has left. Bert has the army, the camp and the supplies now."},
        {DropBehavior::GiveToTeamMate, 1002,
         u"Anna has left. The army, the camp and the supplies are yours now."},
        {DropBehavior::Kill, 1002, u"Anna has left the match."}};
    for (const auto& [behavior, player, notice] : cases)
    {
        match.mod.SimInterface()->SetPlayerDropBehavior(int(behavior));
        hud->SetPlayerDropped(player, 0);
        EXPECT_EQ(hud->GetBannerText(), notice);
        // Lets the notice expire, so the next case sees only its own.
        hud->Update(10);
    }

    // Both opponents have already gone when the ally leaves, so his notice must not announce a
    // victory again.
    match.GetPlayer(1)->OnControlMigrated();
    match.GetPlayer(3)->OnControlMigrated();
    match.mod.SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
    hud->SetPlayerDropped(1002, 0);
    EXPECT_EQ(hud->GetBannerText(), u"A computer player commands the forces of Anna now.")
        << "it isn't by her that they have won";

    match.Run(1);
    // The defeat comes after the opponents left, and the reason must still recall that the match
    // had been won by then.
    me->Kill(uint32_t(PlayerResult::Killed));
    EXPECT_EQ(hud->GetReasonText(), u"You had won when your opponents left.");
}

TEST_F(TeamHudTest, HearsThatHeHasWonWhenAllOpponentsLeaveAtOnce)
{
    match.mod.SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
    // The first departure leaves one opponent, so it only reports the takeover; the second leaves
    // none and announces the victory.
    for (const uint32_t opponent : {1001, 1003})
    {
        hud->SetPlayerDropped(opponent, 0);
    }
    EXPECT_EQ(hud->GetBannerText(),
              u"A computer player commands the forces of Bert now.\n"
              u"Bert has left, so you have won. Play on against a computer player, or leave.");
}

TEST_F(MissionHudTest, WhoHasLostAllReadsSo)
{
    match.Run(1);
    // A copy, so that the loop doesn't walk the player's own list while his entities die.
    const std::vector<Entity*> entities = me->GetEntities();
    for (Entity* entity : entities)
    {
        entity->Kill();
    }
    // The defeat is settled when the world steps, so there is no reason to show before the next
    // frame.
    EXPECT_EQ(hud->GetReasonText(), u"");
    match.Run(1);
    EXPECT_TRUE(me->IsPlayerDead());
    EXPECT_EQ(hud->GetReasonText(), u"All our forces are destroyed.");
}

TEST_F(TeamHudTest, WhoLosesAllHearsThatHisAlliesFightOn)
{
    // The point has no health and is spared below, which shows that holding one doesn't count as
    // having forces left.
    match.world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\point"), me, {0, 100});
    match.Run(1);
    hud->Update(10);
    ASSERT_EQ(hud->GetBannerText(), u"");

    const std::vector<Entity*> entities = me->GetEntities();
    for (Entity* entity : entities)
    {
        if (entity->GetMaxHealth() > 0)
        {
            entity->Kill();
        }
    }
    match.Run(1);
    hud->Update(1);
    EXPECT_EQ(hud->GetBannerText(), u"You have lost everything. Your allies fight on.")
        << "and hold the point";
}

TEST_F(TeamHudTest, AnAllyIsBeatenWhenHeHasNothingLeft)
{
    // Lets the hud see the ally while he still has forces, before they are destroyed.
    hud->Update(1);
    const std::vector<Entity*> entities = match.GetPlayer(2)->GetEntities();
    for (Entity* entity : entities)
    {
        entity->Kill();
    }
    match.Run(1);
    hud->Update(1);
    // He isn't dead to the simulation while his team plays on, so the hud must judge by what he
    // has left.
    EXPECT_FALSE(match.GetPlayer(2)->IsPlayerDead());
    EXPECT_EQ(hud->GetBannerText(), u"Anna 2 has been beaten.");
}

TEST_F(TeamHudTest, WhoGetsNewSquadsIsNotBeaten)
{
    static_cast<Simulation*>(match.mod.SimInterface())->GetDirection().replacesLosses = true;
    hud->Update(1);
    for (const int fallen : {2, 0})
    {
        const std::vector<Entity*> entities = match.GetPlayer(fallen)->GetEntities();
        for (Entity* entity : entities)
        {
            entity->Kill();
        }
        match.Run(1);
        hud->Update(1);
        // An ally's loss stays unmentioned when new squads will come; only the player's own is
        // announced.
        EXPECT_EQ(hud->GetBannerText(),
                  fallen == 0 ? u"You have lost everything. New squads are on their way." : u"");
        // Gives the fallen player a building again, so that he doesn't stay without forces in the
        // next round.
        match.world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\headquarters"), match.GetPlayer(fallen),
                                 {0, 100});
    }
}

TEST_F(TeamHudTest, EverybodyHearsWhoIsBeaten)
{
    // With a team for each player, one defeat doesn't depend on an ally who is still fighting.
    for (int i = 0; i < 4; ++i)
    {
        match.GetPlayer(i)->SetTeam(i);
    }
    hud->Update(1);
    match.GetPlayer(3)->Kill(uint32_t(PlayerResult::Killed));
    match.Run(1);
    hud->Update(1);
    // A second update must not repeat the line.
    hud->Update(1);
    EXPECT_EQ(hud->GetBannerText(), u"Bert 2 has been beaten.");

    match.mod.SimInterface()->KillPlayer(1002, int(DropReason::Surrendered)); // another line tells that
    match.Run(1);
    // Five more seconds also let the notice about the first defeat expire, so an empty banner
    // means that surrender added none.
    hud->Update(5);
    EXPECT_EQ(hud->GetBannerText(), u"");

    match.GetPlayer(1)->Kill(uint32_t(PlayerResult::Killed)); // the last one: now the result speaks
    match.Run(1);
    hud->Update(1);
    EXPECT_EQ(hud->GetBannerText(), u"");
}

TEST_F(HudTest, TheResultReplacesTheNoticeOfDefeat)
{
    constexpr int beaten = 1751;
    hud->ShowMessage(Localizer::GetString(beaten).c_str());
    ASSERT_NE(hud->GetBannerText(), u"");
    // A message from ShowMessage would stay until hidden, so the popup has to remove it itself.
    hud->ShowGameOverPopup();
    EXPECT_EQ(hud->GetBannerText(), u"");
}

TEST_F(HudTest, NobodyWinsWhenAllFallInOneFrame)
{
    // Both are killed before the world steps, so neither side is left standing when the result is
    // settled.
    for (int i = 0; i < 2; ++i)
    {
        match.GetPlayer(i)->Kill(uint32_t(PlayerResult::Killed));
    }
    match.Run(1);
    hud->OnLocalGameOver();
    EXPECT_EQ(hud->GetResultText(), u"Draw");
    EXPECT_EQ(hud->GetReasonText(), u"");
}

// One way for a match to end. Loser 0 is the player who watches, so his reasons say "our" and
// those for loser 1 say "their".
struct End
{
    int loser;
    PlayerResult result;
    bool hasPoints;
    const char16_t* reason;
};

class HudReasonTest : public HudTest, public testing::WithParamInterface<End>
{};

TEST_P(HudReasonTest, IsWhatHasDecidedTheMatch)
{
    Player& loser = *match.GetPlayer(GetParam().loser);
    if (!GetParam().hasPoints)
    {
        // Brings the points to zero, which alone changes the reason for a killed player from
        // destroyed forces to points that ran out.
        loser.AddResource(VictoryPoints, -loser.GetResource(VictoryPoints));
    }
    loser.Kill(uint32_t(GetParam().result));
    match.Run(1);
    EXPECT_EQ(hud->GetReasonText(), GetParam().reason);
}

INSTANTIATE_TEST_SUITE_P(
    Ends, HudReasonTest,
    testing::Values(End{0, PlayerResult::Killed, true, u"All our forces are destroyed."},
                    End{1, PlayerResult::Killed, true, u"All their forces are destroyed."},
                    End{0, PlayerResult::Killed, false, u"Our victory points have run out."},
                    End{1, PlayerResult::Killed, false, u"Their victory points have run out."},
                    End{1, PlayerResult::Aborted, true, u"The enemy has given up."}));

TEST_F(HudTest, WhoDoesntAnswerAtTheEndLeavesAfterAWhile)
{
    match.mod.SimInterface()->KillPlayer(1001, int(DropReason::Surrendered));
    match.Run(1);
    // The opponent's surrender alone shows no result; that waits for OnLocalGameOver.
    EXPECT_EQ(hud->GetResultText(), u"");
    hud->OnLocalGameOver();
    EXPECT_EQ(hud->GetResultText(), u"Victory");
    const std::u16string notices = hud->GetBannerText();
    // Once the match is over, a departure must not add a notice to the result.
    hud->SetPlayerDropped(1001, 0);
    EXPECT_EQ(hud->GetBannerText(), notices);
    hud->Update(29);
    EXPECT_TRUE(program.left.empty());
    hud->Update(2);
    // The program is left between 29 and 31 seconds after the end. The long update checks that it
    // isn't left a second time; the one entry is true because of the victory.
    hud->Update(100);
    EXPECT_EQ(program.left, std::vector<bool>{true});
}

TEST_F(HudTest, CountsTheSquadsThatBothSidesLost)
{
    match.world->SpawnSquad(TestMatch::Group("sbps\\halvorn\\rifles"), me, {0, 50});
    match.Run(1);
    // Lets the hud see the squads alive, so that it can tell afterwards which have gone.
    hud->Update(0.1f);
    for (Squad* squad : {GetSquad(0), GetSquad(1), me->GetSquads().back()})
    {
        const std::vector<Entity*> men = squad->GetEntities();
        for (Entity* man : men)
        {
            man->Kill();
        }
    }
    match.Run(1);
    hud->Update(0.1f);
    // Losses are counted in squads, not men: two of the player's own and one of the enemy.
    EXPECT_EQ(hud->GetLosses().GetOurs(), 2);
    EXPECT_EQ(hud->GetLosses().GetTheirs(), 1);
}

TEST_F(HudTest, TheTroopsOfAPlayerWhoLeavesAreNoLosses)
{
    ASSERT_FALSE(match.GetPlayer(1)->GetSquads().empty());
    match.Run(1);
    hud->Update(0.1f);
    match.mod.SimInterface()->KillPlayer(1001, int(DropReason::Surrendered));
    match.Run(1);
    hud->Update(0.1f);
    // The surrender has removed his squads just as death would, yet they must not count as losses.
    EXPECT_TRUE(match.GetPlayer(1)->GetSquads().empty());
    EXPECT_EQ(hud->GetLosses().GetTheirs(), 0);
}

TEST_F(HudTest, TheNextMissionInThisWorldKeepsWhatThePlayerHasArranged)
{
    hud->Select({GetSquad(0)->GetEntities().front()}, false);
    // Selecting one man may select more than him, so the number is noted instead of assumed to be
    // 1.
    const size_t selected = hud->GetSelectedEntities().size();
    hud->GetSelection()->SetEnabled(false); // by a cinematic, which the end of the mission has cut short
    // This and the next two calls leave behind an open attack move, a hidden hud and disabled
    // input, which the restart must reset while it keeps the selection.
    hud->PrepareAttackMove();
    hud->ShowWorldAlone(true);
    hud->SetInputDisabled(true, true);
    hud->Shutdown();
    StartHud();
    EXPECT_TRUE(hud->IsVisible());
    EXPECT_FALSE(hud->TakeAttackMove());
    EXPECT_EQ(hud->GetSelectedEntities().size(), selected);
    // An empty selection takes effect only if both the selection and the input are enabled again.
    hud->Select({}, false);
    EXPECT_TRUE(hud->GetSelectedEntities().empty()) << "the input is still disabled";
}

TEST_F(HudTest, TimeCountsFromTheBeginningOfAMissionInAnOlderWorld)
{
    match.RunSeconds(20); // of the mission before
    hud->Shutdown();
    // The clock starts here, so the 20 seconds before must not count.
    StartHud();
    hud->Update(0.1f);
    match.RunSeconds(5);
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    Chunky writer(out);
    hud->SaveState(writer);

    RamStream in(bytes);
    Chunky reader(in);
    hud->RestoreState(reader);
    match.RunSeconds(5);
    hud->Update(0.1f);
    // Five seconds before saving and five after restoring make 10. Counting the older mission
    // would give 30, and losing the saved start would give another wrong value.
    EXPECT_EQ(hud->GetLosses().GetSeconds(*match.world), 10);
}
