/*
 * Checks how a tree of motions decides what plays. Each test may change the tree as written; Start
 * then sends it through a file, ties its conditions to the data and starts an instance. Setting a
 * variable or an event makes the instance start or replace states in the play list at once, while
 * Run lets time pass so that they fade. Describe turns the list into a short text, which most
 * tests compare.
 */
#include <optional>

#include <gtest/gtest.h>

#include "TestAnims.h"
#include "kits/fault/TestLog.h"
#include "kits/vault/Chunky.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/anim/MotionTreeInstance.h"

namespace
{
using namespace ra;

/// Legs that idle, walk or run, under arms that aim or fire. Every animation takes a second but "run", which
/// takes half of one.
class Motion : public testing::Test
{
protected:
    Motion()
    {
        // "set_off" belongs to no node; only a transition plays it.
        for (const std::string name : {"idle", "walk", "run", "aim", "fire", "set_off"})
        {
            bag.anims.Add(std::make_unique<KeyFramedAnim>(name.c_str(), name == "run" ? 0.5f : 1));
        }
        definition.AddVariable({dca::GetKey("speed")});
        definition.AddVariable({dca::GetKey("aiming")});
        definition.AddEvent(dca::GetKey("shot"));
        // The first child whose condition holds is played, so the order matters: a speed of 5
        // would satisfy "walk" too, but "run" stands before it. "idle" has no condition and
        // catches what is left. The arms have no such child and may play nothing.
        written.root.children = {
            MakeFirst("legs", {MakeLeaf("run", WhenAbove("speed", 3)),
                               MakeLeaf("walk", WhenAbove("speed", 0)), MakeLeaf("idle")}),
            MakeFirst("arms", {MakeLeaf("fire", WhenFired("shot"), PlayOnce),
                               MakeLeaf("aim", WhenAbove("aiming", 0))})};
    }

    /// By way of a file.
    void Load()
    {
        RamStream file;
        Chunky writer(file);
        written.Write(writer);
        file.SetPosition(0);
        Chunky reader(file);
        // Names of animations are looked up in the bag while reading.
        tree.Read(reader, bag);
        tree.Validate();
    }

    // The order is fixed: conditions come from the prepared tree, their dependencies need all of
    // them, and the instance refers to everything built before it.
    void Start()
    {
        Load();
        tree.Prepare();
        tree.AddConditions(conditions, definition);
        conditions.BuildDependencies();
        data.emplace(definition);
        instance.emplace(tree, conditions, bag, *data, list);
        instance->Start();
    }

    void Set(const char* variable, float value) { data->SetVariable(dca::GetKey(variable), value); }

    void Run(float seconds)
    {
        // Steps of a hundredth of a second. Rounding keeps a product such as 7.999 from losing a
        // step.
        for (long i = 0; i < std::lround(seconds * 100); ++i)
        {
            // Time passes in the list first, so that the instance decides by the new positions.
            list.Update(0.01f);
            instance->Update();
        }
    }

    /// In blending order, with their fade factors in tenths.
    std::string Describe() const
    {
        std::string text;
        for (size_t i = 0; i < list.GetCount(); ++i)
        {
            text += Fault::Format("%s:%d ", list.GetState(i).anim->GetName(),
                                  std::lround(list.GetState(i).fade * 10));
        }
        return text;
    }

    Fault::TestLog log;
    ObjectBag bag;
    dca::DataBP definition;
    MotionTree written, tree;
    dca::ConditionCollectionBP conditions{definition};
    // Optional because it can only be built from a finished definition, which the constructor body
    // fills.
    std::optional<dca::Data> data;
    RunTimeStruct::Layout layout;
    PlayList list{layout, nullptr};
    // Declared last and so destroyed first, while the tree, data and list it refers to still
    // exist.
    std::optional<MotionTreeInstance> instance;
};

TEST_F(Motion, FadesBetweenChildrenWithWeightsThatAddUpToOne)
{
    Start();
    EXPECT_EQ(Describe(), "idle:10 ");
    Set("speed", 1);
    // A fade takes 0.2 seconds here, so 0.08 is four tenths of it.
    Run(0.08f);
    EXPECT_EQ(Describe(), "walk:4 idle:6 ");
    Set("speed", 5); // in the middle of a fade
    Run(0.1f);
    // "run" is halfway in and leaves half to the others, which keep their proportion: 0.4 becomes
    // 0.2 and 0.6 becomes 0.3.
    EXPECT_EQ(Describe(), "run:5 walk:2 idle:3 ");
    Run(0.15f);
    EXPECT_EQ(Describe(), "run:10 ");
    EXPECT_TRUE(log.Lines(ArtChannel).empty());
}

TEST_F(Motion, ArmsKeepCoveringLegsThatStartLater)
{
    Start();
    Set("aiming", 1);
    Run(1);
    Set("speed", 1);
    Run(1);
    // "walk" started a second after "aim" but still stands behind it, as the place in the list
    // follows the tree and not the time of starting.
    EXPECT_EQ(Describe(), "aim:10 walk:10 ");
    Set("aiming", 0);
    Run(0.1f);
    EXPECT_EQ(Describe(), "aim:5 walk:10 ");
    instance->EndAll();
    // After EndAll a change of the data starts nothing.
    Set("speed", 0);
    EXPECT_EQ(Describe(), "");
}

TEST_F(Motion, StartsFromWhatTheDataSaysNow)
{
    Start();
    Set("speed", 5);
    // Starting again fades nothing: "run" is there at full strength at once.
    instance->Start();
    EXPECT_EQ(Describe(), "run:10 ");
}

TEST_F(Motion, ALoopTakesOverInStep)
{
    // This flag on the parent makes its children keep step.
    written.root.children[0].flag = true;
    Start();
    Set("speed", 1);
    Run(0.6f);
    Set("speed", 5);
    // "walk" was at 0.6 of its second, and six tenths of the half second of "run" are 0.3. No time
    // has passed since the variable was set.
    EXPECT_NEAR(list.GetState(0).position, 0.3, 0.001);
}

TEST_F(Motion, AnEnabledTransitionPlaysBetweenItsNodes)
{
    // The first one fits the nodes but its condition fails, so the second is used. Its timings are
    // the fade into "set_off" and the fade out of it.
    written.transitions = {
        {.from = KeyOf("idle"), .to = KeyOf("walk"), .timing = {5}, .condition = WhenAbove("aiming", 7)},
        {.from = KeyOf("idle"),
         .to = KeyOf("walk"),
         .timing = {0.1f, 0.3f},
         .play = {.name = KeyOf("set_off")}},
        {.from = KeyOf("walk"), .to = KeyOf("idle"), .timing = {1}}};
    Start();
    Set("speed", 1);
    Run(0.05f);
    // Half of the 0.1 seconds that the first fade takes.
    EXPECT_EQ(Describe(), "set_off:5 idle:5 ");
    Set("aiming", 0.5f); // a change elsewhere does not cut it short
    Set("aiming", 0);
    Run(0.6f);
    EXPECT_EQ(Describe(), "set_off:10 ");
    Run(0.2f);
    // The second fade takes 0.3 seconds and begins that long before the end of "set_off", at 0.7.
    // Now, at 0.85, half of it is done.
    EXPECT_EQ(Describe(), "walk:5 set_off:5 ");
    Run(0.2f);
    EXPECT_EQ(Describe(), "walk:10 ");

    Set("speed", 0);
    Run(0.3f);
    // A transition without an animation only sets the time of the fade, here one second.
    EXPECT_EQ(Describe(), "idle:3 walk:7 ");
}

TEST_F(Motion, AnEventPlaysItsAnimationOnceAndAgainWhenItComesAgain)
{
    Start();
    Set("aiming", 1);
    Run(1);
    data->SetEvent(dca::GetKey("shot"));
    Run(0.5f);
    EXPECT_EQ(Describe(), "fire:10 idle:10 ");
    data->SetEvent(dca::GetKey("shot"));
    Run(0.1f);
    // The second shot starts a new state, and the first one fades out below it. The legs are not
    // touched.
    EXPECT_EQ(Describe(), "fire:5 fire:5 idle:10 ");
    Run(0.8f);
    // The second shot is 0.9 seconds old. "aim" began to return at 0.8, so that its fade ends
    // together with the shot.
    EXPECT_EQ(Describe(), "aim:5 fire:5 idle:10 ");
    Run(0.2f);
    EXPECT_EQ(Describe(), "aim:10 idle:10 ");
}

TEST_F(Motion, StatesDoNotPileUpWhileNobodyUpdates)
{
    Start();
    for (int i = 0; i < 1000; ++i)
    {
        Set("speed", float(i % 5));
        data->SetEvent(dca::GetKey("shot"));
    }
    // States that never gained any strength are replaced, not kept. The last speed was 999 % 5 =
    // 4, hence "run", and "idle" stays full because no time has passed.
    EXPECT_EQ(Describe(), "fire:0 run:0 idle:10 ");
}

TEST_F(Motion, WarnsOfWhatIsMissingAndFindsAnimationsThatComeLater)
{
    written.root.children = {MakeLeaf("crawl")};
    written.transitions = {{.from = KeyOf("here"), .to = KeyOf("there"), .play = {.name = KeyOf("jump")}}};
    Start();
    EXPECT_EQ(log.Lines(ArtChannel),
              (std::vector<std::string>{
                  "Invalid animation [crawl], for Motion Tree Node [crawl].",
                  "Invalid transition animation [jump], for transition from Source [here] to Dest [there].",
                  "Invalid source node [here] for transition to [there].",
                  "Invalid destination node [there] for transition from [here]."}));
    EXPECT_EQ(Describe(), "");
    // An animation that was missing when the tree was read is looked up again on starting.
    bag.anims.Add(std::make_unique<KeyFramedAnim>("crawl", 1.f));
    instance->Start();
    EXPECT_EQ(Describe(), "crawl:10 ");
}

TEST_F(Motion, KeepsEverySettingInItsFile)
{
    MotionTreeNode& leaf = written.root.children[0].children[0];
    leaf.value = 0.5f;
    // The pointer is left null, as only the name goes into the file and reading has to find the
    // animation. The numbers all differ, so two settings that changed places would show.
    leaf.play = {nullptr,      KeyOf("run"),         PlayClamp, 0.1f, 0.2f, 0.3f, 0.4f, 0.5f,
                 VariableRate, dca::GetKey("speed"), 6,         7};
    Load();
    const PlayParams& play = tree.root.children[0].children[0].play;
    EXPECT_EQ(tree.root.children[0].children[0].value, 0.5f);
    EXPECT_EQ(play.anim, bag.anims.Find("run"));
    EXPECT_EQ(std::tie(play.mode, play.variableMode, play.variable),
              std::tie(leaf.play.mode, leaf.play.variableMode, leaf.play.variable));
    EXPECT_EQ(std::tuple(play.start, play.end, play.weight, play.floor, play.rate, play.offset, play.scale),
              std::tuple(0.1f, 0.2f, 0.3f, 0.4f, 0.5f, 6.f, 7.f));
}

TEST_F(Motion, RefusesATreeThatIsTooDeep)
{
    // The tree starts with two levels below its root, and each round wraps them in one more. After
    // the loop it is one level deeper than allowed.
    for (int depth = 2; depth <= MotionTree::MaxDepth; ++depth)
    {
        EXPECT_NO_THROW(Load());
        written.root.children = {MakeFirst("around", written.root.children)};
    }
    EXPECT_THROW(Load(), std::runtime_error);
}

TEST_F(Motion, MergingAddsWhatIsUnknownUnderItsParent)
{
    MotionTree added;
    // "arms" and "aim" are known already, so only "salute" goes under the arms and "blink" under
    // the root.
    added.root.children = {MakeFirst("arms", {MakeLeaf("aim"), MakeLeaf("salute")}), MakeLeaf("blink")};
    added.transitions = {{.from = KeyOf("aim"), .to = KeyOf("salute")}};
    written.Merge(added);
    // Merging the same tree again must add nothing, neither nodes nor transitions.
    written.Merge(added);
    ASSERT_EQ(written.root.children.size(), 3u);
    ASSERT_EQ(written.root.children[1].children.size(), 3u);
    EXPECT_FALSE(written.root.children[1].children[1].condition.terms.empty()) << "its own node stays";
    EXPECT_EQ(written.transitions.size(), 1u);
}
}
