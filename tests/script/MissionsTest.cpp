// The missions of the game, played by the program itself.

#include "MatchRun.h"

#include "gamevis/MatchCamera.h"
#include "kits/calc/Vector.h"
#include "scene/weather/Atmosphere.h"
#include "world/GEWorld.h"

#include <gtest/gtest.h>

namespace
{
// Twenty minutes of play, counted in frames. It is a limit, so a match that ends sooner costs no
// more than its own length.
constexpr int longestMission = 20 * 60 * World::FramesPerSecond;

double GetNumber(MatchRun& run, const char* variable)
{
    // Starts at -1, a value that the tests don't expect, so a variable that the lookup leaves
    // untouched can't pass for a zero.
    double number = -1;
    run.GetMissionScript().GetNumber(variable, number);
    return number;
}

class Missions : public testing::TestWithParam<const char*>
{
protected:
    /// A mission in which "me" or "foe" is far stronger than the other.
    void StartWithTanksFor(const char* side)
    {
        ASSERT_TRUE(run.StartMission(GetParam()));
        // The backslashes are halved twice: four in the source are two in the string, the long
        // brackets keep both, and the quoted string inside them makes one of each pair. The side
        // is pasted in as a bare name, so the mission's script resolves it. Anything printed would
        // be an error, hence the empty answer.
        EXPECT_EQ(
            run.Run(std::string("Vesk_DoString([[for i = 1, 8 do Squad_Spawn('sbps\\\\halvorn\\\\tank', ") +
                    side + ", Marker_GetPosition(Marker_Find('village'))) end]])"),
            "");
    }

    void PlayToTheEnd()
    {
        EXPECT_TRUE(run.PlayToTheEnd(longestMission));
        // Lua puts the name of the script and a colon before the line number of an error, so this
        // finds errors from each script with that ending.
        EXPECT_FALSE(run->log.Contains(".vesk:")) << "an error of the script";
    }

    MatchRun run;
};

// Repeats each test of the suite for all four missions and names it after the mission, as in
// All/Missions.CanBeWon/m1.
INSTANTIATE_TEST_SUITE_P(All, Missions, testing::Values("m1", "m2", "m3", "k1"),
                         [](const auto& info) { return std::string(info.param); });
}

TEST_P(Missions, CanBeWon)
{
    StartWithTanksFor("me");
    // A computer takes over the human's side. Without it, nobody would give the tanks orders.
    EXPECT_EQ(run.Ask("Misc_AIControlLocalPlayer()"), "true\n");
    PlayToTheEnd();
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
}

TEST_P(Missions, AreLostByWhoeverDoesNothing)
{
    StartWithTanksFor("foe");
    // Only the enemy is ordered about. The player's side gets neither orders nor a computer, which
    // is the doing nothing of the name.
    run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(foe), Mission_Place('start_1'))]])");
    PlayToTheEnd();
    EXPECT_FALSE(run.GetMatch().GetEnd().won);
}

TEST_P(Missions, HaveMoreEnemiesForExperts)
{
    // Starts the mission anew in the same program, so one test can compare two difficulties. A
    // script that defines Wave sends one before the count; the others are compared by the troops
    // they begin with.
    const auto countEnemies = [&](int difficulty) {
        EXPECT_TRUE(run.StartMission(GetParam(), difficulty));
        run.Run("Vesk_DoString([[if Wave then Wave() end]])");
        return World::Current()->GetPlayerManager().GetPlayerAt(1)->GetSquads().size();
    };
    // Counted and stored before the second start replaces the world.
    const size_t easy = countEnemies(0);
    EXPECT_GT(countEnemies(3), easy);
}

TEST_P(Missions, GoOnWhereTheyWereSaved)
{
    ASSERT_TRUE(run.StartMission(GetParam()));
    const auto getState = [&] {
        // Three variables of the mission's script, read together so that one comparison covers
        // them.
        return std::vector{GetNumber(run, "held"), GetNumber(run, "waves"), GetNumber(run, "seconds")};
    };
    // The match is saved after 65 seconds and looked at again 15 seconds later, at about 80. The
    // loop below waits for the same moment in the loaded match.
    run.Play(65 * World::FramesPerSecond);
    // The variable belongs to the console's state and not to the mission's, so it is still there
    // when the match is replaced.
    run.Run("saved = save('Half time')");
    const std::vector<double> saved = getState();
    run.Play(15 * World::FramesPerSecond);
    const std::vector<double> later = getState();

    run.Run("loadsavegame_sp(saved)");
    // Gives the program a frame to act on the request. Otherwise RunUntilPlaying would find the
    // old match still running and return at once.
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    EXPECT_EQ(getState(), saved);
    // Goes by the match's own frame count instead of playing 15 seconds, because RunUntilPlaying
    // may already have run some frames of the loaded match.
    while (run.GetMatch().GetCurrentFrame() < 80 * World::FramesPerSecond)
    {
        run.Play(1);
    }
    EXPECT_EQ(getState(), later) << "a rule came too early or too late";
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}

TEST(Mission, SavedInTheMiddleItEndsWithItsMedal)
{
    MatchRun run;
    const PropertyBagGroup* medal = PropertyBagGroupManager::Instance()->GetGroup("medalbps\\village");
    ASSERT_TRUE(run.StartMission("m1"));
    run.Run("Misc_AIControlLocalPlayer()");
    run.Play(400);
    const uint32_t frame = run.GetMatch().GetCurrentFrame();
    run.Run("saved = save('Half time')");
    run.Play(100);

    run.Run("loadsavegame_sp(saved)");
    run->RunFrame(World::FrameSeconds);
    ASSERT_TRUE(run.RunUntilPlaying());
    // Had nothing been loaded, the count would be about 100 frames beyond the save. The ten allow
    // for frames that pass while the match starts.
    EXPECT_LT(run.GetMatch().GetCurrentFrame(), frame + 10);
    // Checked before the end, since a medal held already would make the later check worthless.
    EXPECT_FALSE(CampaignState::Get()->IsMedalAwarded(medal, 0));
    // Asked for again after loading, so that the rest of the match has a computer on the human's
    // side.
    run.Run("Misc_AIControlLocalPlayer()");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
    EXPECT_TRUE(CampaignState::Get()->IsMedalAwarded(medal, 0));
    EXPECT_TRUE(run->log.Contains("Medal awarded: medalbps\\village"));
}

TEST(Mission, APlaceThatTheMapLacksIsAnError)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1"));
    // The squad that is sent appears twice, once with the missing place as its start and once as
    // its goal, as either can be the wrong one.
    for (const char* call :
         {"Mission_Place('start_9')", "Mission_Spawn('rifles', World_GetPlayerAt(1), 'start_9')",
          "Mission_SendSquad('rifles', World_GetPlayerAt(1), 'start_9', 'start_1')",
          "Mission_SendSquad('rifles', World_GetPlayerAt(1), 'start_1', 'start_9')",
          "Mission_BuildCamp(World_GetPlayerAt(1), 'start_9')"})
    {
        // Emptied for each call, or the message of the call before would satisfy the check.
        run->log.Clear();
        run.Run(std::string("Vesk_DoString([[") + call + "]])");
        EXPECT_TRUE(run->log.Contains("the map has no marker \"start_9\"")) << call;
        EXPECT_FALSE(run->log.Contains("mission.vesk:"))
            << call << ": the error is in the mission's own line";
    }
}

TEST(Mission, TheTutorialGoesOnWhenALessonIsLearned)
{
    MatchRun run;
    ASSERT_TRUE(run.StartScenario("Tutorial"));
    const auto getLesson = [&] { return GetNumber(run, "lesson"); };
    // Each step is what the player does and the seconds the lesson may take to notice it. The
    // empty one does nothing: that lesson has to pass by itself within 25 seconds.
    const std::pair<const char*, int> steps[] = {
        {"Camera_FocusOnTargetPos(Mission_Place('village'))", 2},
        {"Cmd_Move(Player_GetSquads(me), Mission_Place('point_4'))", 10},
        {"", 25},
        {"Mission_Spawn('tank', me, 'point_4') Mission_Spawn('tank', me, 'point_4', 9)", 2},
        {"Cmd_AttackMove(Player_GetSquads(me), Mission_Place('point_1'))", 60}};
    run.Play(40);
    for (int lesson = 1; const auto& [deed, seconds] : steps)
    {
        // Compares with the current lesson and then raises the number, so the loop below waits for
        // the next one. In the first step it expects 1 and then plays up to two seconds until the
        // script says 2. Five steps therefore end at lesson 6.
        EXPECT_EQ(getLesson(), lesson++);
        EXPECT_EQ(run.Run(std::string("Vesk_DoString([[") + deed + "]])"), "");
        for (int i = 0; i < seconds && getLesson() < lesson; ++i)
        {
            run.Play(World::FramesPerSecond);
        }
    }
    EXPECT_EQ(getLesson(), 6);
    run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(me), Mission_Place('wave'))]])");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_TRUE(run.GetMatch().GetEnd().won);
    EXPECT_FALSE(run->log.Contains(".vesk:"));
    // GetNumber reads numbers only, so the comparison is turned into one: 1 when the profile holds
    // the text 'true', and false otherwise.
    run.GetMissionScript().RunString(
        "done = PlayerProfile_GetVar('ArmourTutorial_Completed') == 'true' and 1", false);
    EXPECT_EQ(GetNumber(run, "done"), 1) << "the campaign would offer it again";
}

TEST(Mission, TheVillageIsHeldByItsFlag)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1"));
    // Long enough to show that the count doesn't start while no one has taken the village.
    run.Play(50 * World::FramesPerSecond);
    EXPECT_EQ(GetNumber(run, "held"), 0);
    run.Run("Vesk_DoString([[tank = Mission_Spawn('tank', me, 'village', 5, 0)]])");
    run.Play(20 * World::FramesPerSecond);
    EXPECT_NEAR(GetNumber(run, "held"), 13, 2); // it takes seven seconds to raise
    // The tank leaves, yet the count has to go on: about 13 seconds before and 15 more make 28.
    // Counting only while troops are present would leave it near 13.
    run.Run("Vesk_DoString([[Cmd_Move(tank, Mission_Place('point_1'))]])");
    run.Play(15 * World::FramesPerSecond);
    EXPECT_NEAR(GetNumber(run, "held"), 28, 2);
}

TEST(Mission, AfterTheLastCinematicThePlayerSeesHisOwnAndNotUnknownLand)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1"));
    const PlayerManager& players = World::Current()->GetPlayerManager();
    // A copy, because killing may change the player's own list while the loop walks through it.
    const std::vector<Entity*> camp = players.GetPlayerAt(1)->GetEntities();
    for (Entity* entity : camp)
    {
        entity->Kill();
    }
    ASSERT_TRUE(run.PlayToTheEnd(60 * World::FramesPerSecond));
    ASSERT_TRUE(run.GetMatch().GetEnd().won);

    const Math::Vector3f target = MatchCamera::Get()->man.target;
    // One entity of the player near the point the camera looks at is enough; which one doesn't
    // matter.
    EXPECT_TRUE(std::ranges::any_of(players.GetPlayerAt(0)->GetEntities(), [&](const Entity* entity) {
        return Math::Length(entity->GetPosition() - target) < 30;
    }));
}

TEST(Mission, TroopsOnTheRoadMakeWayForTheColumnOfTheLastCinematic)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1"));
    // Parks a tank at a fixed spot and sets the script's count to 300 in the same call, which
    // brings the end within the minute allowed below instead of after a long hold.
    run.Run("Vesk_DoString([[Squad_Spawn(Mission_Blueprint(me, 'tank'), me, {38, 0, 24}) held = 300]])");
    // The newest entity is the last in the list, so this must be read before anything else is
    // spawned.
    const Entity& tank = *World::Current()->GetPlayerManager().GetPlayerAt(0)->GetEntities().back();
    const Math::Vector3f parked = tank.GetPosition();
    ASSERT_TRUE(run.PlayToTheEnd(60 * World::FramesPerSecond));
    // Compared with where it stood before the ending: having moved more than 8 shows that it gave
    // way.
    EXPECT_GT(Math::Length(tank.GetPosition() - parked), 8);
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}

TEST(Mission, TheCampIsGuardedWhileItsComputerRests)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1", 2));
    run.Run("Vesk_DoString([[for i = 1, 4 do Mission_Spawn('rifles', me, 'village', 4 * i) end]])");
    for (int i = 0; i < 5; ++i)
    {
        // The order is given again every 28 seconds, five times or 140 seconds in all, so that
        // squads which have stopped set out again.
        run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(me), Mission_Place('start_2'))]])");
        run.Play(28 * World::FramesPerSecond);
    }
    EXPECT_FALSE(run.GetMatch().IsMatchOver());
}

TEST(Mission, ARushWithAllThatOneStartsWithFails)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1", 1));
    run.Play(5 * World::FramesPerSecond);
    run.Run("Vesk_DoString([[Mission_Spawn('tank', me, 'start_1', 0, 20)]])"); // what the supplies pay for
    // Twenty rounds of ten seconds: the camp has to withstand 200 seconds of renewed attacks.
    for (int i = 0; i < 20; ++i)
    {
        run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(me), Mission_Place('start_2'))]])");
        run.Play(10 * World::FramesPerSecond);
    }
    EXPECT_FALSE(run.GetMatch().IsMatchOver());
}

TEST(Mission, TheLastCampIsNotHeldByHiding)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m3"));
    // Sends all troops away to one spot and leaves them there. The match must still come to an
    // end, and that end must be a defeat.
    run.Run("Vesk_DoString([[Cmd_Move(Player_GetSquads(me), { -112, 0, 112 })]])");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_FALSE(run.GetMatch().GetEnd().won);
}

TEST(Mission, TheLastCampIsHeldWhileAllAreAtHome)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m3"));
    run.Play(5 * World::FramesPerSecond);
    // Shows that nothing counts before the troops are sent home, so the later value comes from
    // that order.
    EXPECT_EQ(GetNumber(run, "held"), 0);
    run.Run("Vesk_DoString([[Cmd_Move(Player_GetSquads(me), Mission_Place('start_1'))]])");
    run.Play(40 * World::FramesPerSecond);
    const double held = GetNumber(run, "held");
    EXPECT_GT(held, 0);
    run.Run("Vesk_DoString([[Mission_Spawn('tank', me, 'point_2')]])"); // one more is out there
    run.Play(5 * World::FramesPerSecond);
    // Five seconds pass but the count may grow by one at most, for a second that was counted
    // before the script noticed the tank.
    EXPECT_LE(GetNumber(run, "held"), held + 1);
}

TEST(Mission, WhoBringsAnArmyToTheCounterattackMeetsOne)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1", 1));
    // Eight tanks at offsets 3 to 24, so they don't all stand on the marker.
    run.Run("Vesk_DoString([[for i = 1, 8 do Mission_Spawn('tank', me, 'village', 3 * i) end]])");
    run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(me), Mission_Place('start_2'))]])");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    ASSERT_TRUE(run.GetMatch().GetEnd().won);

    run.GetMatch().StartCounterattack("m2");
    ASSERT_TRUE(run.RunUntilPlaying());
    run.Play(2);
    // Fetched after the counterattack has begun, because it brings a new world with other players.
    const PlayerManager& players = World::Current()->GetPlayerManager();
    EXPECT_GE(players.GetPlayerAt(1)->GetSquads().size(), players.GetPlayerAt(0)->GetSquads().size());
    // Compares each enemy with each of ours after just two frames, before either side has had time
    // to walk far.
    for (const Entity* enemy : players.GetPlayerAt(1)->GetEntities())
    {
        for (const Entity* ours : players.GetPlayerAt(0)->GetEntities())
        {
            EXPECT_GT(Math::Length(enemy->GetPosition() - ours->GetPosition()), 15)
                << "a guard appears among our troops";
        }
    }
}

TEST(Mission, WhatIsLeftIsTooLittleForARaid)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m3"));
    run.Run("Vesk_DoString([[Cmd_AttackMove(Player_GetSquads(me), Mission_Place('start_2'))]])");
    // The troops of the beginning attack the enemy's start without reinforcements from the test,
    // and the mission has to end in a defeat.
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_FALSE(run.GetMatch().GetEnd().won);
}

TEST(Mission, ThePerformanceTestEndsByItself)
{
    MatchRun run;
    ASSERT_TRUE(run.StartScenario("PerformanceT"));
    EXPECT_TRUE(run.PlayToTheEnd(45 * World::FramesPerSecond));
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}

TEST(Mission, TheNightRaidBeginsInTheDark)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("k1"));
    run.Play(2);
    EXPECT_EQ(run.GetMatch().GetGameWorld()->GetAtmosphere()->timeOfDay, 23);
}

TEST(Mission, TheWavesOfTheOperationComeForTheHumansOnEitherBank)
{
    // The script numbers banks from one: the human in slot 0 has to get bank 1, and in slot 1 bank
    // 2. Each round builds a new program.
    for (const uint32_t human : {0u, 1u})
    {
        MatchRun run;
        ASSERT_TRUE(run.StartSkirmish("4p_wall", human));
        EXPECT_EQ(GetNumber(run, "bank"), human + 1);
        run.Play(100 * World::FramesPerSecond); // the first wave
        EXPECT_FALSE(run->log.Contains(".vesk:"));
    }
}

TEST(Mission, EachWaveOfTheOperationIsStrongerThanTheLast)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish("4p_wall", 0, 1));
    const auto getWorth = [] { // of both sides, and only the waves grow
        // The sum of what all squads on the map cost. Taken before and after a wave, the
        // difference is the wave alone, since no frame is run in between and nothing can fall.
        float worth = 0;
        for (const Squad* squad : World::Current()->GetSquads())
        {
            worth += float(squad->GetBlueprint()->QueryBag<SquadBag>().cost);
        }
        return worth;
    };
    float last = 0;
    for (int wave = 1; wave <= 10; ++wave)
    {
        const float before = getWorth();
        ASSERT_TRUE(run.GetMissionScript().RunString("SendWave()", false));
        // Strictly more than the wave before. As last begins at 0, the first wave must be worth
        // something as well.
        EXPECT_GT(getWorth() - before, last) << wave;
        last = getWorth() - before;
    }
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}

TEST(Mission, OperationsEndWithTheLastHeadquartersOfASide)
{
    for (const char* map : {"4p_wall", "8p_road"})
    {
        for (const int loser : {0, 1})
        {
            SCOPED_TRACE(std::string(map) + ", team " + std::to_string(loser));
            MatchRun run;
            ASSERT_TRUE(run.StartSkirmish(map));
            run.Play(2);
            // Collected first and killed afterwards, because deaths may change the world's list
            // during the walk.
            std::vector<Entity*> camps;
            for (Entity* entity : World::Current()->GetEntities())
            {
                const std::string_view name = entity->GetBlueprintName();
                if (entity->GetOwner() && entity->GetOwner()->GetTeam() == loser &&
                    name.starts_with("ebps\\halvorn\\headquarters"))
                {
                    camps.push_back(entity);
                }
            }
            for (Entity* camp : camps)
            {
                // Asked before each kill, so losing some headquarters must not end the match. With
                // two of them it goes on after the first and is over after the second.
                EXPECT_FALSE(run.GetMatch().IsMatchOver());
                camp->Kill();
                run.Play(2 * World::FramesPerSecond);
            }
            EXPECT_TRUE(run.GetMatch().IsMatchOver());
            // The human is in slot 0 and so in team 0, which wins when team 1 loses its
            // headquarters.
            EXPECT_EQ(run.GetMatch().GetEnd().won, loser == 1);
            EXPECT_FALSE(run->log.Contains(".vesk:"));
        }
    }
}

TEST(Mission, InTheBattleOfTanksLossesAreReplacedAndNothingIsBought)
{
    MatchRun run;
    ASSERT_TRUE(run.StartSkirmish("8p_armour"));
    run.Play(2);
    const Player& player = *World::Current()->GetPlayerManager().GetPlayerAt(0);
    ASSERT_EQ(player.GetSquads().size(), 3u);
    EXPECT_EQ(player.GetResource(0), 0);
    // One loss is enough to take the squad off the list: two are left after 10 seconds, and the
    // third is back by 42. The first check also shows that the replacement isn't immediate.
    player.GetSquads().back()->GetEntities().front()->Kill();
    run.Play(10 * World::FramesPerSecond);
    EXPECT_EQ(player.GetSquads().size(), 2u);
    run.Play(32 * World::FramesPerSecond);
    EXPECT_EQ(player.GetSquads().size(), 3u);
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}

TEST(Mission, EveryMapForSeveralPlayersIsPlayedToItsEnd)
{
    for (const char* map : {"8p_demo", "4p_wall", "2p_hamlet", "8p_road"})
    {
        MatchRun run;
        ASSERT_TRUE(run.StartSkirmish(map, 0, 3)) << map; // easy ones take an hour
        run.Run("Misc_AIControlLocalPlayer()");
        // Three times twenty minutes, an hour of play, with computers on all sides.
        EXPECT_TRUE(run.PlayToTheEnd(3 * longestMission)) << map;
        EXPECT_FALSE(run->log.Contains(".vesk:")) << map;
        EXPECT_FALSE(run->log.Contains("scenario pack")) << map;
    }
}

TEST(Mission, WhoBeginsTheCounterattackWithAllPointsHasToDefendThem)
{
    MatchRun run;
    ASSERT_TRUE(run.StartMission("m1", 1));
    // Two tanks at each of the five points, at offsets 4 and 8, so that all points fall to the
    // player.
    run.Run("Vesk_DoString([[for i = 1, 5 do for j = 1, 2 do Mission_Spawn('tank', me, 'point_' .. i, 4 * j) "
            "end end]])");
    // Must come before the count is set: the points have to be taken while the match still runs,
    // and a flag needs seconds to rise.
    run.Play(15 * World::FramesPerSecond);
    run.Run("Vesk_DoString([[held = 300]])");
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));

    run.GetMatch().StartCounterattack("m2");
    ASSERT_TRUE(run.RunUntilPlaying());
    run.Play(200 * World::FramesPerSecond);
    // After 200 seconds the counterattack must still be open, so holding all points doesn't decide
    // it at once. Who wins later is left open; it only has to end.
    EXPECT_FALSE(run.GetMatch().IsMatchOver());
    ASSERT_TRUE(run.PlayToTheEnd(longestMission));
    EXPECT_FALSE(run->log.Contains(".vesk:"));
}
