/*
 * Checks how work that others register is fitted into the loading of a match, and which models are
 * listed for loading ahead. NotedWork appends a sign and its letter to the fixture's string for
 * each call, so one comparison shows which work was loaded, undone or aborted, and in what order.
 * The precache tests write a Lua list to the test game's files, read it into a request and ask for
 * the models of a skirmish.
 */
#include "match/GameObjLoader.h"

#include "DemoMatch.h"
#include "match/BlueprintPrecache.h"

#include <gtest/gtest.h>

#include "tests/support/Mutator.h"

namespace
{
/// Work that writes down what is done with it.
class NotedWork : public InitList::Entry
{
public:
    /// frames: how many times it wants to be called.
    NotedWork(std::string& notes, char name, int frames = 1, bool succeeds = true)
        : mNotes(notes), mName(name), mFrames(frames), mSucceeds(succeeds)
    {}

    // Counts down before it compares, so with 3 frames it answers NotFinished twice and ends on
    // the third call. Failure, too, comes only with the last call.
    InitList::LoadResult Load() override
    {
        Note('+');
        if (--mFrames > 0)
        {
            return InitList::NotFinished;
        }
        return mSucceeds ? InitList::Done : InitList::Failed;
    }
    void Unload() override { Note('-'); }
    void Abort() override { Note('!'); }

private:
    void Note(char what) { (mNotes += what) += mName; }

    std::string& mNotes;
    char mName;
    int mFrames;
    bool mSucceeds;
};

class GameObjLoaderTest : public testing::Test
{
protected:
    // The registered work holds references to notes, so it is cleared here, before the members are
    // destroyed.
    ~GameObjLoaderTest() override { GameObjLoader::Clear(); }

    void Add(const char* step, GameObjLoader::Place place, char name, int frames = 1, bool succeeds = true)
    {
        GameObjLoader::Register(step, place, std::make_unique<NotedWork>(notes, name, frames, succeeds));
    }

    std::string notes;
};
}

TEST_F(GameObjLoaderTest, WorkOfOthersStandsAroundThatOfTheMatch)
{
    Add("Session", GameObjLoader::After, 'b', 3);
    Add("Session", GameObjLoader::After, 'c');
    Add("Session", GameObjLoader::Before, 'a');
    // Both start as the opposite of what is expected, so work that is left out fails the test.
    bool hadWorld = true, hasWorld = false;
    GameObjLoader::Register(
        "Session", GameObjLoader::Before, [&] { return !(hadWorld = GameObj::Get()->GetWorld()); }, [] {});
    GameObjLoader::Register(
        "Session", GameObjLoader::After, [&] { return hasWorld = GameObj::Get()->GetWorld(); }, [] {});

    DemoMatch demo;
    demo.Start();
    // Work that ends in one call adds no update. The three calls of b add two to the 35 of a plain
    // match.
    EXPECT_EQ(demo.Load(), 35 + 2); // the one that took three frames
    EXPECT_FALSE(hadWorld);
    EXPECT_TRUE(hasWorld);
    demo.game.ShutdownGameObj(false);
    EXPECT_EQ(notes, "+a+b+b+b+c-c-b-a");
}

TEST_F(GameObjLoaderTest, FailureAndAbandonmentUndoWhatWasDone)
{
    Add("FX System", GameObjLoader::After, 'a');
    Add("FX System", GameObjLoader::After, 'b', 1, false);
    DemoMatch demo;
    demo.Start();
    for (int i = 0; i < 50; ++i)
    {
        demo.game.Update(true, DemoMatch::Frame);
    }
    EXPECT_EQ(demo.end.reason, MatchEnd::LoadingFailed);
    // The failed b is not unloaded, as it never finished; a, which did, is undone at once. The
    // shutdown below must not undo it again.
    EXPECT_EQ(notes, "+a+b-a");
    demo.game.ShutdownGameObj(false);
    EXPECT_EQ(notes, "+a+b-a");

    GameObjLoader::Clear();
    notes.clear();
    Add("FX System", GameObjLoader::After, 'a');
    Add("FX System", GameObjLoader::After, 'b', 1000);
    demo.Start();
    // Eight characters are four calls, "+a+b+b+b", so the shutdown meets b unfinished and aborts
    // it before a is undone.
    while (notes.size() < 8)
    {
        demo.game.Update(true, DemoMatch::Frame);
    }
    demo.game.ShutdownGameObj(false);
    EXPECT_EQ(notes, "+a+b+b+b!b-a");
}

// Models --------------------------------------------------------------------------------------------------

constexpr const char* PrecacheList = R"lua(
        forceprecache = { ebpfolders = { "EBPS\\Halvorn\\ta" }, abpfiles = { "art\\models\\Flag" } }
        army_forceprecache = {
            { name = "allies", ebpfolders = { "ebps\\halvorn\\r" }, abpfiles = { "art\\models\\horn" } },
            { name = "martians", abpfiles = { "art\\models\\saucer" } },
        }
        noprecache = { abpfolders = { "art\\models\\halvorn\\rock", "art\\models\\halvorn\\tank_wreck" } }
    )lua";

TEST(BlueprintPrecache, ListsModelsThatTheArmiesOfTheMatchCanGet)
{
    TestGame::Get().files.Write("data/game/test_precache.lua", PrecacheList);
    BlueprintPrecache::Request request;
    ASSERT_TRUE(request.Read("data:game\\test_precache.lua"));
    // The saucer is missing because no martians play, and the rock because of noprecache.
    // Excluding tank_wreck leaves tank alone. Names come out in lower case, and the army's horn
    // stands before the flag that is meant for everybody.
    EXPECT_EQ(
        BlueprintPrecache::ListModels(request, MakeSkirmish()),
        (std::vector<std::string>{"art\\models\\halvorn\\rifleman", "art\\models\\halvorn\\rifleman_axis",
                                  "art\\models\\halvorn\\tank", "art\\models\\halvorn\\tank_axis",
                                  "art\\models\\horn", "art\\models\\flag"}));
    EXPECT_FALSE(request.Read("data:game\\missing.lua"));
}

TEST(BlueprintPrecache, MutatedListsAreReadAsFarAsTheyGo)
{
    const GameInfo skirmish = MakeSkirmish();
    const Fault::TestLog log;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        TestGame::Get().files.Write("data/game/test_precache.lua", mutator.MutateText(PrecacheList));
        BlueprintPrecache::Request request;
        request.Read("data:game\\test_precache.lua");
        BlueprintPrecache::ListModels(request, skirmish);
    }
}
