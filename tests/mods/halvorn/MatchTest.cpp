/*
 * Plays whole matches, mostly between computers, and checks who wins, that a seed repeats a match
 * exactly and that a loaded game goes on as the saved one did. Checksums of the world are the
 * proof that two runs agree. SavedSkirmish packs a match into two byte buffers and fills another
 * Skirmish from them. That one is constructed but not begun, because Load makes the players and
 * computers that Begin would otherwise make.
 */
#include <iostream>

#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "kits/script/LuaConfig.h"

using namespace Halvorn;

namespace
{
struct Outcome
{
    int winner;
    float seconds;
    std::vector<uint32_t> checksums; // every ten seconds
};

// Stops when the world halts or after an hour of match time, so a match that nobody wins comes
// back with winner -1. The last step can be shorter than ten seconds, as RunSeconds returns at the
// halt.
Outcome Play(const SkirmishOptions& options)
{
    Skirmish match(options);
    match.Begin();
    Outcome outcome{};
    while (!match.world->IsHalted() && match.GetSeconds() < 3600)
    {
        match.RunSeconds(10);
        outcome.checksums.push_back(match.world->ComputeChecksum());
    }
    outcome.winner = match.GetWinner();
    outcome.seconds = match.GetSeconds();
    return outcome;
}

constexpr int Won = int(PlayerResult::Won), Killed = int(PlayerResult::Killed);
}

TEST(Match, TwoComputersFightUntilOneHasWon)
{
    Skirmish match({.seed = 3});
    match.Begin();
    size_t mostSquads = 0;
    int mostPoints = 0;
    while (!match.world->IsHalted() && match.GetSeconds() < 3600)
    {
        match.RunSeconds(5);
        for (int i = 0; i < 2; ++i)
        {
            mostSquads = std::max(mostSquads, match.GetPlayer(i)->GetSquads().size());
            int points = 0;
            for (const Entity* entity : match.GetPlayer(i)->GetEntities())
            {
                // The comparison adds 0 or 1: supply points have no health and count, soldiers and
                // buildings don't.
                points += entity->GetMaxHealth() <= 0;
            }
            mostPoints = std::max(mostPoints, points);
        }
    }
    const int winner = match.GetWinner();
    ASSERT_NE(winner, -1);
    std::cout << "Player " << winner + 1 << " has won after " << match.GetSeconds() << " seconds\n";
    EXPECT_EQ(match.GetScore(winner), Won);
    EXPECT_EQ(match.GetScore(1 - winner), Killed);
    EXPECT_GT(match.GetSeconds(), 120);
    EXPECT_GT(match.commands.executed, 20u);
    EXPECT_GE(mostSquads, 4u);
    EXPECT_GE(mostPoints, 2); // a normal player is content with two of five
}

TEST(Match, TeamsWinTogether)
{
    Skirmish match({.seed = 2, .playerCount = 4});
    match.Begin();
    match.RunSeconds(3600);
    const int winner = match.GetWinner();
    ASSERT_NE(winner, -1);
    // Teams go by index modulo 2, so both neighbours in the ring are opponents: for winner 1 these
    // are 2 and 4 % 4 = 0.
    EXPECT_EQ(match.GetScore((winner + 1) % 4), Killed);
    EXPECT_EQ(match.GetScore((winner + 3) % 4), Killed);
}

TEST(Match, EqualSeedsGiveEqualMatchesAndOthersDont)
{
    const Outcome first = Play({.seed = 5}), again = Play({.seed = 5}), other = Play({.seed = 6});
    EXPECT_EQ(first.winner, again.winner);
    EXPECT_EQ(first.checksums, again.checksums);
    EXPECT_NE(first.checksums, other.checksums);
}

TEST(Match, AHarderComputerWinsMoreOften)
{
    for (const uint32_t easier : {0, 1, 2})
    {
        int wins = 0;
        for (int32_t seed = 1; seed <= 20; ++seed)
        {
            // The harder computer changes seats with the seed, so that neither the seat nor the
            // race decides the count. With easier = 1, seed 2 gives {2, 1} and seed 1 gives {1,
            // 2}; a win counts for index 0 with even seeds and for index 1 with odd ones.
            const uint32_t first = easier + (seed % 2 == 0);
            const Outcome outcome = Play({.seed = seed, .difficulties = {first, 2 * easier + 1 - first}});
            EXPECT_NE(outcome.winner, -1);
            wins += outcome.winner == (seed % 2 == 0 ? 0 : 1);
        }
        EXPECT_GE(wins, 13) << easier + 1 << " against " << easier;
    }
}

namespace
{
struct SavedSkirmish
{
    // One stream takes the mod's own state first and then each computer in order of index. Load
    // has to read in the same order. Commands still on their way are not saved.
    explicit SavedSkirmish(Skirmish& match) : world(TestMatch::Save(match))
    {
        RamStream stream(mod);
        Chunky out(stream);
        match.mod.SimInterface()->SaveGame(out);
        for (const auto& computer : match.computers)
        {
            computer->Save(out);
        }
    }

    // Fits matches of two players. The player objects must exist before the world is loaded into
    // them, and the computers are read before StartComputers, which starts those it finds instead
    // of creating new ones.
    void Load(Skirmish& match)
    {
        RamStream stream(mod);
        Chunky in(stream);
        match.mod.SimInterface()->LoadGame(in);
        match.AddPlayer(1000);
        match.AddPlayer(1001);
        TestMatch::Load(match, world);
        match.mod.SimInterface()->PreparePlayers();
        for (int i = 0; i < 2; ++i)
        {
            match.computers.emplace_back(match.mod.AIInterface()->CreateAI(&match.commands));
            match.computers.back()->Load(in);
        }
        match.StartComputers();
    }

    /// As version 1 of the chunks had it, which ended after so many bytes.
    void MakeOlder(std::string_view chunk, uint32_t size)
    {
        constexpr ptrdiff_t version = 4, sizeAt = 8, head = 16; // from the id on
        const uint32_t old = 1;
        auto at = mod.begin();
        // Cuts each chunk with this id down to the given size. If a chunk holds 40 bytes and size
        // is 4, the 36 bytes from offset 20 to 56 go, and the search continues right behind them.
        // Without a match nothing changes.
        while ((at = std::search(at, mod.end(), chunk.begin(), chunk.end())) != mod.end())
        {
            uint32_t whole = 0;
            std::memcpy(&whole, &at[sizeAt], sizeof whole);
            // Keeps the range to erase from running backwards. A failed ASSERT returns from the
            // function, which is why this one is void.
            ASSERT_GT(whole, size);
            std::memcpy(&at[version], &old, sizeof old);
            std::memcpy(&at[sizeAt], &size, sizeof size);
            at = mod.erase(at + head + size, at + head + whole);
        }
    }

    std::vector<uint8_t> world, mod;
};
}

TEST(Match, SavedGamesEndLikeTheOneThatWentOn)
{
    std::map<size_t, SavedSkirmish> saves; // by frame, each just after orders have arrived
    std::vector<uint32_t> wentOn;
    const auto run = [](Skirmish& match) {
        match.Run(1);
        return match.world->ComputeChecksum();
    };
    {
        Skirmish match({.seed = 3, .difficulties = {3, 1}});
        match.Begin();
        // A save is taken in the frame in which the queue runs empty, since orders under way would
        // be missing after loading and the two matches would part. Starting with true keeps the
        // first frame from counting as such a moment.
        for (bool wasEmpty = true; !match.world->IsHalted(); wasEmpty = match.commands.IsEmpty())
        {
            wentOn.push_back(run(match));
            if (!wasEmpty && match.commands.IsEmpty())
            {
                saves.emplace(wentOn.size(), match);
            }
        }
    }
    EXPECT_GT(saves.size(), 20u);
    for (auto& [frame, save] : saves)
    {
        Skirmish match({.seed = 99, .difficulties = {0, 0}}); // overwritten by what was saved
        save.Load(match);
        // After n frames wentOn holds n checksums, so wentOn[frame] belongs to the first frame
        // after the save. The minimum keeps the index inside the record for saves made near the
        // end.
        for (size_t i = frame; i < std::min(frame + 400, wentOn.size()); ++i)
        {
            ASSERT_EQ(run(match), wentOn[i]) << "frame " << i + 1 << " of the game saved at " << frame;
        }
    }
}

/// A mission's script tells it once, long before it wakes the computer.
TEST(Match, SavedGamesHoldTheGoalAndTheLevelsOfRestingComputers)
{
    // The mission functions exist in the script state between attaching and detaching, so code
    // that calls them has to run in between.
    const auto direct = [](Skirmish& match, const char* code) {
        LuaConfig& state = *match.world->GetSimManager().GetVesk()->GetState();
        match.mod.SimInterface()->AttachScriptState(state);
        EXPECT_TRUE(state.RunString(code, false));
        match.mod.SimInterface()->DetachScriptState(state);
    };
    const auto save = [&] {
        Skirmish match;
        match.Begin();
        direct(match, "for i = 1, 2 do Mission_SetLevel(World_GetPlayerAt(i), 0)"
                      " Mission_RestComputer(World_GetPlayerAt(i), true) end"
                      " Mission_SetGoal(5236, 60, 3)");
        match.RunSeconds(1);
        return SavedSkirmish(match);
    };
    SavedSkirmish saved = save();
    Skirmish match;
    saved.Load(match);
    // Saving again at once must give the same bytes, which shows that nothing was lost or changed
    // by loading.
    EXPECT_EQ(SavedSkirmish(match).mod, saved.mod);
    direct(match, "for i = 1, 2 do Mission_RestComputer(World_GetPlayerAt(i), false) end");
    match.RunSeconds(100);
    EXPECT_EQ(match.commands.executed, 0u); // easy begins later than the others
    match.RunSeconds(100);
    EXPECT_GT(match.commands.executed, 0u);
}

TEST(Match, GamesOfTheFirstVersionStillLoad)
{
    const auto save = [](Skirmish& match) {
        SavedSkirmish saved(match);
        saved.MakeOlder("HVNS", 4);
        saved.MakeOlder("HVNA", 16); // the rest is of no use any more
        return saved;
    };
    const auto makeOlder = [&] {
        Skirmish match({.seed = 3, .difficulties = {3, 2}});
        match.Begin();
        match.RunSeconds(100);
        return save(match);
    };
    SavedSkirmish older = makeOlder();
    Skirmish match;
    older.Load(match);
    // A new save is written in the current version, so it is cut down in the same way before the
    // two are compared.
    EXPECT_EQ(save(match).mod, older.mod);
    match.RunSeconds(60);
    EXPECT_GT(match.commands.executed, 0u);
}

TEST(Match, WhoeverHoldsFewerPointsRunsOutOfVictoryPoints)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    match.Run(1);
    EXPECT_EQ(match.GetPlayer(0)->GetResource(1), 250);
    for (Entity* entity : match.world->GetEntities())
    {
        if (std::string_view(entity->GetBlueprintName()) == "ebps\\halvorn\\point")
        {
            // One point more than the opponent is enough to make him lose victory points. Leaving
            // the loop at once also means that the list isn't walked any further after the change.
            match.GetPlayer(1)->AddEntity(entity);
            break;
        }
    }
    // If one of the 250 points goes every three seconds, they last 750 seconds, which lies between
    // the two looks at 744 and 754.
    match.RunSeconds(3 * 248);
    EXPECT_FALSE(match.world->IsHalted());
    match.RunSeconds(10);
    EXPECT_TRUE(match.world->IsHalted());
    EXPECT_EQ(match.GetWinner(), 1);
    EXPECT_EQ(match.GetPlayer(1)->GetResource(1), 250);
    EXPECT_EQ(match.GetScore(0), Killed);

    Skirmish annihilation({.hasVictoryPoints = false, .hasComputers = false});
    annihilation.Begin();
    // Longer than the match above lasted, so it would have ended by now if victory points still
    // counted.
    annihilation.RunSeconds(1000);
    EXPECT_FALSE(annihilation.world->IsHalted());
}
