/*
 * Checks what players start with, what becomes of them when they leave, lose or are replaced, and
 * how scripts and cinematics reach the world through the mod's simulation interface. The matches
 * have no computers of their own, so apart from the simulation itself things happen because a test
 * does them. Indices 0 and 1 go with the ids 1000 and 1001, and in matches of four even indices
 * play against odd ones. Where an effect needs the simulation, a test runs some frames before it
 * looks.
 */
#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "kits/script/LuaConfig.h"

using namespace Halvorn;

namespace
{
// Supply points belong to a player's entities too but have no health, so they are left out.
size_t CountForces(const Player* player)
{
    size_t count = 0;
    for (const Entity* entity : player->GetEntities())
    {
        count += entity->GetMaxHealth() > 0;
    }
    return count;
}

// Takes the first entity for the headquarters. The player must own something, so this is called
// right after Begin, before anything can be lost.
Flat::Vec GetHome(Player* player)
{
    return Flat::Of(player->GetEntities().front()->GetPosition());
}
}

TEST(Players, BeginWithWhatTheSetUpAndTheirRaceGiveThem)
{
    Skirmish match({.hasComputers = false, .items = {"item\\halvorn\\allied_escort"}});
    match.Begin();
    ASSERT_EQ(match.world->GetPlayerManager().GetPlayerCount(), 2u); // the scenario has room for four
    Player *anna = match.GetPlayer(0), *bert = match.GetPlayer(1);
    EXPECT_EQ(anna->GetName(), u"Anna");
    EXPECT_EQ(anna->GetRace(), 0);
    EXPECT_EQ(bert->GetRace(), 1);
    EXPECT_EQ(bert->GetTeam(), 1);
    EXPECT_EQ(bert->GetResource(0), 400);
    EXPECT_EQ(anna->GetSquads().size(), 2u); // one that she brought along
    EXPECT_EQ(bert->GetSquads().size(), 1u);
    EXPECT_EQ(CountForces(bert), 5u); // headquarters and four men

    DLLSimInterface& simulation = *match.mod.SimInterface();
    EXPECT_TRUE(simulation.ArePlayersAllied(1000, 1000));
    EXPECT_TRUE(simulation.ArePlayersEnemies(1000, 1001));
    // No player has the id 7, and a stranger is neither friend nor enemy.
    EXPECT_FALSE(simulation.ArePlayersAllied(1000, 7));
    EXPECT_FALSE(simulation.ArePlayersEnemies(1000, 7));
    // The match was set up for two, so index 2 gets the invalid id and no player.
    EXPECT_EQ(simulation.CreatePlayer(2), Player::InvalidID);
}

TEST(Players, StartInCornersDrawnByLotUnlessPlacesAreFixed)
{
    int swapped = 0;
    for (int32_t seed = 0; seed < 10; ++seed)
    {
        Skirmish match({.seed = seed, .hasComputers = false});
        match.Begin();
        // The two corners lie at x = -100 and x = 100, so a positive x means that the first player
        // got the second one. Over ten seeds both must occur, hence a count strictly between 0 and
        // 10.
        swapped += GetHome(match.GetPlayer(0)).x > 0;
    }
    EXPECT_GT(swapped, 0);
    EXPECT_LT(swapped, 10);
}

TEST(Players, WhoLeavesLosesAllOrLeavesItToATeamMate)
{
    // What to do with the forces, why the player goes, the result he is to be given, and whether
    // his mate gets the forces. Reasons and results are different enumerations: who surrendered
    // ends as Aborted.
    struct Case
    {
        DropBehavior behaviour;
        int reason, result;
        bool isInherited;
    };
    constexpr Case cases[] = {
        {DropBehavior::Kill, int(DropReason::ConnectionLost), int(PlayerResult::Disconnected), false},
        {DropBehavior::Kill, int(DropReason::Surrendered), int(PlayerResult::Aborted), false},
        {DropBehavior::GiveToTeamMate, int(DropReason::Kicked), int(PlayerResult::Kicked), true},
    };
    for (const Case& test : cases)
    {
        Skirmish match({.hasComputers = false, .playerCount = 4}); // players 1 and 3 against 2 and 4
        match.Begin();
        Player *leaver = match.GetPlayer(0), *mate = match.GetPlayer(2);
        // Counted before the drop, because afterwards the leaver has nothing and the mate's gain
        // could no longer be told. An heir must end with the sum of both counts, otherwise with
        // his own alone.
        const size_t forces = CountForces(leaver), others = CountForces(mate);
        match.mod.SimInterface()->SetPlayerDropBehavior(int(test.behaviour));
        match.mod.SimInterface()->KillPlayer(1000, test.reason);
        match.Run(1);
        EXPECT_TRUE(leaver->IsPlayerDead());
        EXPECT_EQ(match.GetScore(0), test.result);
        EXPECT_EQ(CountForces(leaver), 0u);
        EXPECT_EQ(CountForces(mate), others + (test.isInherited ? forces : 0));
        EXPECT_FALSE(match.world->IsHalted()); // his side goes on
    }
}

TEST(Players, WhoOutstaysAllHumanOpponentsHasWon)
{
    Skirmish match({.hasComputers = false, .playerCount = 4, .humanCount = 4});
    match.Begin();
    // Hands a human's place to a computer. With index 3 still human the others play on; once he
    // has gone as well, index 0 has no human opponent left and wins, though the match itself
    // continues.
    match.GetPlayer(1)->OnControlMigrated();
    EXPECT_EQ(match.GetScore(0), int(PlayerResult::Playing));
    match.GetPlayer(3)->OnControlMigrated();
    EXPECT_EQ(match.GetScore(0), int(PlayerResult::Won));
    EXPECT_EQ(match.GetScore(1), int(PlayerResult::Playing));

    match.Run(1);
    for (const int index : {0, 2}) // the computers beat them
    {
        match.GetPlayer(index)->Kill(uint32_t(PlayerResult::Killed));
    }
    match.Run(1);
    EXPECT_TRUE(match.world->IsHalted());
    // The win was scored before the defeat, and the later Kill must not overwrite it.
    EXPECT_EQ(match.GetScore(0), int(PlayerResult::Won));
}

TEST(Players, WhoLosesAllWatchesHisAlliesAndSharesTheirEnd)
{
    const auto destroy = [](Player* player) {
        // A copy, because killing may change the player's own list while the loop runs.
        const std::vector<Entity*> entities = player->GetEntities();
        for (Entity* entity : entities)
        {
            if (entity->GetMaxHealth() > 0)
            {
                entity->Kill();
            }
        }
    };
    for (const bool wins : {true, false})
    {
        Skirmish match({.hasComputers = false, .playerCount = 4}); // players 1 and 3 against 2 and 4
        match.Begin();
        Player *beaten = match.GetPlayer(0), *ally = match.GetPlayer(2);
        // Owned from the start by the one who will be beaten. It has no health, so destroy passes
        // over it and it is left to be inherited.
        Entity* point = match.world->SpawnEntity(TestMatch::Group("ebps\\halvorn\\point"), beaten, {0, 100});
        match.Run(1);
        destroy(beaten);
        match.Run(5);
        EXPECT_FALSE(beaten->IsPlayerDead());
        EXPECT_EQ(point->GetOwner(), ally);
        EXPECT_EQ(beaten->GetResource(0), 0);
        // His own 400 and the 400 of his ally; nobody has spent any, as no computer plays.
        EXPECT_EQ(ally->GetResource(0), 800);

        for (const int index : {1, 3})
        {
            // To win, 1 and 3 are destroyed, to lose, 0 and 2. Index 0 has lost his forces
            // already, so it is the end of his ally that decides.
            destroy(match.GetPlayer(wins ? index : index - 1));
        }
        match.Run(30);
        EXPECT_TRUE(match.world->IsHalted());
        EXPECT_EQ(match.GetScore(0), int(wins ? PlayerResult::Won : PlayerResult::Killed));
    }
}

TEST(Players, NoComputerStandsInForWhoLeavesAnAutomatch)
{
    for (const bool isAutomatch : {false, true})
    {
        Skirmish match({.hasComputers = false, .isAutomatch = isAutomatch});
        match.Begin();
        // The setter does not take this value as it is in an automatch: reading it back gives the
        // behaviour that leaves the forces to a team mate.
        match.mod.SimInterface()->SetPlayerDropBehavior(int(DropBehavior::ComputerTakesOver));
        EXPECT_EQ(DropBehavior(match.mod.SimInterface()->GetPlayerDropBehavior()),
                  isAutomatch ? DropBehavior::GiveToTeamMate : DropBehavior::ComputerTakesOver);
    }
}

TEST(Players, AComputerTakesOverForOneWhoLeft)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    // Kept apart from match.computers, so Run doesn't update it and it thinks just when the test
    // calls Update. Declared after the match, it is also destroyed before the game is.
    const std::unique_ptr<GameAI> computer(match.mod.AIInterface()->CreateAI(&match.commands));
    computer->Start(&match.commands, 1001, GameAI::TakenOverHuman, 1);
    EXPECT_EQ(computer->GetPlayerId(), 1001u);
    computer->Update(0);
    // Run executes due commands before it simulates a frame. An order given in frame f is due at f
    // + 3, which the fourth pass reaches, so Delay frames alone would be one too few.
    match.Run(Commands::Delay + 1);
    EXPECT_LT(match.GetPlayer(1)->GetResource(0), 400); // it buys at once
    EXPECT_EQ(match.GetPlayer(0)->GetResource(0), 400);
    const size_t executed = match.commands.executed;
    computer->Stop();
    // Much later in its own time, yet after Stop it must give no more orders, so the count stays
    // the same.
    computer->Update(1000);
    match.Run(Commands::Delay + 1);
    EXPECT_EQ(match.commands.executed, executed);
}

TEST(Players, MissionsHaveHelpers)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    LuaConfig& state = *match.world->GetSimManager().GetVesk()->GetState();
    match.mod.SimInterface()->AttachScriptState(state);
    // Scripts count players from 1, so me is index 0 here and foe is index 1, who receives the
    // tank.
    ASSERT_TRUE(state.RunString("me, foe = World_GetPlayerAt(1), World_GetPlayerAt(2)\n"
                                "squad = Mission_SendSquad('tank', foe, 'start_1', 'start_2')\n"
                                "supplies = Player_GetSupplies(me) points = Player_CountSupplyPoints(me)",
                                false));
    // Neither start value equals what is expected below, so a number that wasn't read can't pass
    // for a right one.
    double supplies = 0, points = -1;
    EXPECT_TRUE(state.GetNumber("supplies", supplies) && state.GetNumber("points", points));
    EXPECT_EQ(supplies, 400);
    EXPECT_EQ(points, 0);
    EXPECT_EQ(match.GetPlayer(1)->GetSquads().size(), 2u);

    // They neither disturb a saved game nor need to be in it.
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    Chunky writer(out);
    match.world->GetSimManager().GetVesk()->Save(writer);
    // Clears the variables after saving. Mission_Win(me) further down works because loading has
    // brought me back.
    ASSERT_TRUE(state.RunString("me, supplies = nil, nil", false));
    RamStream in(bytes);
    Chunky reader(in);
    match.world->GetSimManager().GetVesk()->Load(reader);

    ASSERT_TRUE(state.RunString("Mission_Win(me)", false));
    EXPECT_TRUE(match.world->IsHalted());
    EXPECT_EQ(match.GetWinner(), 0);
    match.mod.SimInterface()->DetachScriptState(state);
    EXPECT_EQ(state.GetType("Player_GetSupplies"), LuaConfig::Nil);
}

TEST(Players, CinematicsReachTheWorldByCommands)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    Entity* home = match.GetPlayer(0)->GetEntities().front();
    SimTriggerHandler& trigger = *match.mod.SimInterface()->GetTriggerHandler();
    // The first action takes 100 health from the headquarters, and the second, of kind 77, changes
    // nothing about that. No frame runs in this test, so the effects must be there when the call
    // returns.
    trigger.TriggerEntity(home->GetID(), {{3, "", "", {{"amount", 0, 100.0f}}}, {77, "", "", {}}});
    EXPECT_EQ(home->GetHealth(), home->GetMaxHealth() - 100);
    trigger.TriggerAt(home->GetTransform(), {{1, "", "", {{"radius", 0, 3.0f}}}});
    EXPECT_FALSE(home->IsAlive());
    // The five forces of the start without the headquarters.
    EXPECT_EQ(CountForces(match.GetPlayer(0)), 4u);

    RemainCreation& staying = *match.mod.SimInterface()->GetRemainCreation();
    Squad* squad = staying.CreateSquad(TestMatch::Group("sbps\\halvorn\\tank"));
    const RemainEntity actor{nullptr, "", "ebps\\halvorn\\tank", true, match.GetPlayer(1), 0, true, true,
                             {},      {}};
    squad->AddEntity(staying.CreateEntity(actor, home->GetTransform()));
    // The squad was created without naming an owner; the entity brings its player along, and the
    // settled squad's tank belongs to him. An empty squad is refused below.
    EXPECT_TRUE(staying.SettleSquad(squad));
    EXPECT_EQ(squad->GetEntities().front()->GetOwner(), match.GetPlayer(1));
    EXPECT_FALSE(staying.SettleSquad(staying.CreateSquad(TestMatch::Group("sbps\\halvorn\\tank"))));
}
