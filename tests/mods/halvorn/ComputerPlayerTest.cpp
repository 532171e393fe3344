/*
 * Runs simulated matches to check what computer players know, capture, buy, attack and defend. The
 * tests stop some of the computers, place squads by hand and let the clock run, then look at
 * owners, health, squads or the winner. Player indices start at 0, and in matches of four 0 and 2
 * play against 1 and 3.
 */
#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Outlook.h"
#include "mods/halvorn/VictoryRules.h"

using namespace Halvorn;

namespace
{
float SumHealth(const Player* player)
{
    float health = 0;
    for (const Entity* entity : player->GetEntities())
    {
        health += entity->GetHealth();
    }
    return health;
}

// Points are told from men and buildings by having no maximum health.
int CountPoints(Player* player)
{
    return int(std::ranges::count_if(player->GetEntities(),
                                     [](const Entity* entity) { return entity->GetMaxHealth() <= 0; }));
}

Squad* SpawnRifles(Skirmish& match, int player, Flat::Vec place)
{
    return match.world->SpawnSquad(TestMatch::Group("sbps\\halvorn\\rifles"), match.GetPlayer(player), place);
}
}

TEST(ComputerPlayer, KnowsOnlyWhatItsSideSees)
{
    Skirmish match({.hasComputers = false, .playerCount = 4}); // players 1 and 3 against 2 and 4
    match.Begin();
    const Squad* hidden = SpawnRifles(match, 1, {0, 80});
    const Squad* near = SpawnRifles(match, 1, {-60, -70});
    // Builds a new Outlook on each call, so the answer reflects squads spawned since the last one.
    const auto sees = [&](int player, const Squad* squad) {
        return std::ranges::count(Outlook(*match.world, *match.GetPlayer(player)).enemies,
                                  squad->GetEntities().front()) > 0;
    };
    EXPECT_TRUE(sees(0, near));
    EXPECT_TRUE(sees(2, near));
    EXPECT_FALSE(sees(0, hidden));
    SpawnRifles(match, 2, {0, 50}); // an ally's men look, too
    EXPECT_TRUE(sees(0, hidden));
    EXPECT_FALSE(sees(1, hidden)); // its own are no enemies
}

TEST(ComputerPlayer, FirstLeavesTheSupplyPointsAtAHumansCampToHim)
{
    for (const bool isHuman : {false, true})
    {
        Skirmish match({.difficulties = {3, 3}, .playerCount = 4, .humanCount = isHuman});
        match.Begin();
        // Only player 2 goes on acting, so a change of the point's owner can only be his doing.
        for (const int idle : {0, 1, 3})
        {
            match.computers[size_t(idle)]->Stop();
        }
        const Entity* point = nullptr; // nearer to the first player than to his ally
        for (const Entity* entity : match.world->GetEntities())
        {
            if (CaptureExt::Find(*entity) && entity->GetPosition().x < -60)
            {
                point = entity;
            }
        }
        ASSERT_TRUE(point);
        match.RunSeconds(115);
        // After 115 seconds the point is still neutral if the first player is human; after 215 the
        // ally has taken it either way.
        EXPECT_EQ(point->GetOwner(), isHuman ? nullptr : match.GetPlayer(2));
        // He has captured other points meanwhile, so leaving this one alone isn't mere idleness.
        EXPECT_GT(CountPoints(match.GetPlayer(2)), 1);
        match.RunSeconds(100);
        EXPECT_EQ(point->GetOwner(), match.GetPlayer(2));
    }
}

/// He has as many squads as one can buy in that time with two supply points.
TEST(ComputerPlayer, HardsFirstAttackCanBeHeld)
{
    for (int seed = 1; seed <= 4; ++seed)
    {
        Skirmish match({.seed = seed, .difficulties = {1, 2}});
        match.Begin();
        match.computers[0]->Stop();
        for (const float ahead : {18.0f, 24.0f, 30.0f})
        {
            // The three squads stand in a row at x = -82, -76 and -70, with y = -82.
            SpawnRifles(match, 0, {ahead - 100, 18 - 100});
        }
        match.RunSeconds(265); // the next one begins at 270
        EXPECT_TRUE(HasHeadquarters(*match.GetPlayer(0))) << "seed " << seed;
        EXPECT_FALSE(match.GetPlayer(0)->GetSquads().empty()) << "seed " << seed;
    }
}

/// Its army stands far in front of the headquarters when four squads have got past it.
TEST(ComputerPlayer, BringsItsArmyHomeAgainstARush)
{
    for (const uint32_t difficulty : {1, 2, 3})
    {
        Skirmish match({.difficulties = {difficulty, difficulty}});
        match.Begin();
        // Keeps the opponent from launching attacks of its own, so the spawned squads are the
        // whole rush.
        match.computers[1]->Stop();
        match.RunSeconds(110);
        for (const float aside : {-12.0f, -4.0f, 4.0f, 12.0f})
        {
            // Places the squads on a line across the diagonal, from (-124, -100) to (-100, -124).
            SpawnRifles(match, 1, {-112 + aside, -112 - aside});
        }
        match.RunSeconds(120);
        EXPECT_TRUE(HasHeadquarters(*match.GetPlayer(0))) << "level " << difficulty;
    }
}

TEST(ComputerPlayer, SpendsWhatItGets)
{
    for (const uint32_t difficulty : {1, 2, 3})
    {
        Skirmish match({.difficulties = {difficulty, difficulty}});
        match.Begin();
        float sum = 0;
        int seconds = 0;
        for (; seconds < 400 && !match.world->IsHalted(); ++seconds)
        {
            match.RunSeconds(1);
            sum += match.GetPlayer(0)->GetResource(Supplies);
        }
        // Dividing by the seconds actually played keeps the average right when the match ends
        // before 400.
        EXPECT_LT(sum / float(seconds), 200) << "level " << difficulty; // the price of a rifle squad
    }
}

TEST(ComputerPlayer, FindsTheLastEnemyWhereverHeHides)
{
    for (const uint32_t difficulty : {1, 3})
    {
        // Without victory points the match can't be decided by score, so the computer has to find
        // the squad in the far corner.
        Skirmish match({.difficulties = {difficulty, difficulty}, .hasVictoryPoints = false});
        match.Begin();
        match.computers[1]->Stop();
        SpawnRifles(match, 1, {-110, 110});
        match.RunSeconds(1800);
        EXPECT_EQ(match.GetWinner(), 0) << difficulty;
    }
}

TEST(ComputerPlayer, LeavesANewcomerTimeOnEasy)
{
    // Both players take the role once, so the result doesn't hang on one side of the map.
    for (const int newcomer : {0, 1})
    {
        Skirmish match({.difficulties = {0, 0}});
        match.Begin();
        match.computers[size_t(newcomer)]->Stop(); // he reads the screen
        const float health = SumHealth(match.GetPlayer(newcomer));
        match.RunSeconds(300);
        // Exact equality is meant: a single hit, or an entity gained or lost, would change the
        // sum.
        EXPECT_EQ(SumHealth(match.GetPlayer(newcomer)), health);
        EXPECT_EQ(CountPoints(match.GetPlayer(1 - newcomer)), 1); // of five
        match.RunSeconds(300);
        EXPECT_FALSE(match.world->IsHalted());
        match.RunSeconds(900);
        // By now 1500 seconds have passed, so the easy computer is slow but does win in the end.
        EXPECT_EQ(match.GetWinner(), 1 - newcomer);
    }
}
