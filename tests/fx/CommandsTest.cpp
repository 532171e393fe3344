/*
 * Starts effects through the command database, as actions of an object with two markers, and
 * checks where they appear, what moves, hides or stops them, and when none starts at all. The test
 * class puts the database, the commands and the visual manager on top of the effect fixture. Start
 * builds a command from its blueprint, triggers it under handle 1 and answers the newest effect.
 * The tests then move markers, update the object or stop the action, and look at the effect or the
 * log.
 */
#include "dca/Context.h"
#include "fx/FXCommands.h"
#include "fx/FXMatch.h"
#include "fx/FXVizObject.h"
#include "fx/FXVizObjectManager.h"
#include "tests/fx/EffectFixture.h"
#include "tests/support/Folders.h"
#include "viz/Manager.h"

namespace
{
/// An object with the markers "a" and "b", which a ray hits one unit along.
struct MarkedObject : dca::Context
{
    // Only the first letter counts: "a" gives 0, "b" gives 1, and a name such as "none" gives -1.
    int GetMarkerIndex(const char* name) override { return *name == 'a' || *name == 'b' ? *name - 'a' : -1; }
    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override
    {
        // The index -1 also fills in the first marker's place; only the answer, false, tells the
        // two apart.
        out = markers[marker == 1];
        return marker >= 0;
    }
    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override
    {
        out = ray.origin + ray.direction;
        return true;
    }
    float GetRadius() const override { return 3; }
    bool IsValid() const override { return isSeen; }

    void Show(bool isShown)
    {
        // The flag changes before the broadcast, so a listener that asks IsValid already gets the
        // new state.
        isSeen = isShown;
        BroadcastToBindings(isShown);
    }

    // The second marker lies (0, 3, 4) from the first, so the distance is 5, the unit direction
    // (0, 0.6, 0.8) and the midpoint (1, 1.5, 2). The placement test expects these numbers.
    Math::Matrix43f markers[2] = {Matrix43::FromTranslation({1, 0, 0}), Matrix43::FromTranslation({1, 3, 4})};
    bool isSeen = true;
};

class EffectCommands : public EffectTest
{
protected:
    using Parameters = std::map<std::string, std::string>;

    EffectCommands()
    {
        std::filesystem::copy(WrittenDataFolder() + "/CommandBPDatabase.lua", folder.Path(""));
        dca::CommandBPDatabase::Setup("Data:");
        FXCommands::Register();
        Viz::Manager::Create();
        Manager().SetObjectManager(std::make_unique<FXVizObjectManager>());
        Write("once", "class = 'FXRingType', Duration = 1");
        Write("loop", "class = 'FXRingType', Duration = 1, Loop = true");
    }
    ~EffectCommands() override
    {
        // Undoes the constructor in reverse, so the object manager goes while the visual manager
        // still exists.
        Manager().SetObjectManager(nullptr);
        Viz::Manager::Destroy();
        dca::CommandBPDatabase::Shutdown();
    }

    /// As an action of the handle 1. Answers the effect that came of it, if any.
    FXHandle Start(const char* name, Parameters parameters, bool mayLoop = true, float lateness = 0)
    {
        // Keys that are already there are left alone, so what a test passes wins over these three.
        parameters.insert({{"fx", "once"}, {"self_marker", "a"}, {"other_marker", "b"}});
        dca::Command command;
        command.blueprint = dca::CommandBPDatabase::Instance()->FindCommandBP(name);
        for (const dca::CommandParameterBP& known : command.blueprint->parameters)
        {
            // Values go in the order of the blueprint's parameters, with its default for each one
            // that is not given.
            command.values.push_back(dca::Command::MakeValue(
                parameters.try_emplace(known.name, known.defaultValue).first->second));
        }

        const int before = Objects().Count();
        const dca::Context::TriggerScope trigger(*object, 1, mayLoop, nullptr);
        // A late start places the action at time 1 and then updates straight past it: lateness 0.9
        // updates by 1.9, so the action is reached 0.9 seconds after it was due.
        object->StartAction(dca::Action(dca::GetKey("test"), {command}), nullptr, lateness > 0 ? 1.0f : 0.0f);
        if (lateness > 0)
        {
            object->Update(1 + lateness);
        }
        if (Objects().Count() == before)
        {
            return {};
        }
        // Takes the last object in the list for the newest, which holds as long as new ones are
        // appended.
        return FXMemory::MakeHandle(
            &static_cast<FXVizObject*>(Viz::Manager::Get()->GetObjects().back())->GetEffect());
    }

    // Optional so that a test can destroy the object and make a new one in its place.
    std::optional<MarkedObject> object{std::in_place};
};
}

// A scale of -1 ends up as 1, "object" takes the radius 3, and intersect_self lands one unit from
// "a" towards "b", at (1, 0.6, 0.8). With both markers at "a" there is no direction between them
// and the position stays at the marker. The bad position "above" falls back to the marker too,
// while an unknown marker leaves the effect at the origin with scale 1, though 2 was asked for.
TEST_F(EffectCommands, PlaceTheEffectByMarkers)
{
    const struct
    {
        Parameters parameters;
        Math::Vector3f position, axis;
        float length, scale;
    } cases[] = {
        {{{"length", "2.5"}, {"scale", "-1"}}, {1, 0, 0}, {0, 1, 0}, 2.5f, 1},
        {{{"position", "other"}, {"orientation", "left"}, {"scale", "object"}}, {1, 3, 4}, {-1, 0, 0}, 1, 3},
        {{{"position", "between"}, {"orientation", "toward_other"}, {"length", "distance"}},
         {1, 1.5f, 2},
         {0, 0.6f, 0.8f},
         5,
         1},
        {{{"position", "intersect_self"}, {"orientation", "toward_self"}},
         {1, 0.6f, 0.8f},
         {0, -0.6f, -0.8f},
         1,
         1},
        {{{"position", "intersect_self"}, {"other_marker", "a"}, {"orientation", "right_local"}},
         {1, 0, 0},
         {1, 0, 0},
         1,
         1},
        {{{"position", "above"}}, {1, 0, 0}, {0, 1, 0}, 1, 1},
        {{{"self_marker", "none"}, {"scale", "2"}}, {0, 0, 0}, {0, 1, 0}, 1, 1},
    };
    for (const auto& [parameters, position, axis, length, scale] : cases)
    {
        const FXObject& effect = *Start("fx_orphan", parameters).GetObject();
        EXPECT_NEAR3(effect.GetPosition(), position);
        EXPECT_NEAR3(effect.GetTransform().row[1], axis);
        EXPECT_EQ(std::pair(effect.GetLength(), effect.GetScale()), std::pair(length, scale));
    }
    EXPECT_TRUE(log.Contains("Command [fx_orphan] has bad 'position' parameter [above]."));
    EXPECT_TRUE(log.Contains("fx_attach::Execute: Object transform not set correctly."));
}

// Marker "a" goes from x = 1 to 2 in half a second, so the attached effect moves at 2 units a
// second. The inherited one has no velocity until the second update, where going from 2 to 4 gives
// 4. The orphan stays at 1.
TEST_F(EffectCommands, DifferInFollowingAndStopping)
{
    const FXHandle attached = Start("fx_attach", {}),
                   tied = Start("fx_attach", {{"stop_with_marker", "true"}}), orphan = Start("fx_orphan", {}),
                   heir = Start("fx_inherit", {});
    object->markers[0].row[3].x = 2;
    object->Update(0.5f);
    EXPECT_NEAR3(attached.object->GetVelocity(), 2, 0, 0);
    EXPECT_NEAR3(heir.object->GetVelocity(), 0, 0, 0);
    object->markers[0].row[3].x = 4;
    object->Update(0.5f);
    EXPECT_NEAR3(heir.object->GetVelocity(), 4, 0, 0);
    EXPECT_EQ(attached.GetPosition().x + heir.GetPosition().x, 8);
    EXPECT_EQ(orphan.GetPosition().x, 1);

    object->StopAction(1);
    EXPECT_TRUE(tied.object->IsStopRequested() && heir.object->IsStopRequested());
    EXPECT_FALSE(attached.object->IsStopRequested() || orphan.object->IsStopRequested());
    Viz::Manager::Get()->Traverse(2);
    Viz::Manager::Get()->Flush();
    // After the effects have run out, the object needs one more update before its actions count as
    // finished.
    object->Update(0.1f);
    EXPECT_FALSE(object->HasRunningActions());
}

TEST_F(EffectCommands, LoopsNeverOutlastTheirActionOrTheirObject)
{
    for (const char* command : {"fx_attach", "fx_orphan", "fx_inherit"})
    {
        const FXHandle stopped = Start(command, {{"fx", "loop"}});
        object->StopAction(1);
        EXPECT_TRUE(stopped.object->IsStopRequested()) << command;

        const FXHandle abandoned = Start(command, {{"fx", "loop"}});
        // Destroys the old object without a StopAction, and that alone has to stop its loop.
        object.emplace();
        EXPECT_TRUE(abandoned.object->IsStopRequested()) << command;
    }
    // Six loops were started but two lines are expected, so a repeated complaint must not be
    // logged again.
    EXPECT_EQ(log.Lines(ArtChannel), (std::vector<std::string>{"Nonstopping FX should NOT be looping.",
                                                               "Orphaned FX should NOT be looping."}));
    log.Clear();
    for (int i = 0; i < 12; ++i)
    {
        EXPECT_TRUE(Start("fx_inherit", {{"fx", "loop"}}, false).object->IsStopRequested());
    }
    // Ten complaints and the line about muting make 11; the starts after that log nothing.
    ASSERT_EQ(log.Lines().size(), 11u);
    EXPECT_EQ(log.Lines().back(), "Muting spew of bind updater.  Fix art and re-test.");
}

TEST_F(EffectCommands, EffectsOfAHiddenObjectAreHidden)
{
    object->isSeen = false;
    const FXHandle attached = Start("fx_attach", {}),
                   tied = Start("fx_attach", {{"stop_with_marker", "true"}}), orphan = Start("fx_orphan", {}),
                   heir = Start("fx_inherit", {});
    const auto shown = [&] {
        std::string flags;
        for (const FXHandle& effect : {attached, tied, orphan, heir})
        {
            flags += Viz::Manager::Get()->GetRecord(effect.object->index).visible ? '1' : '0';
        }
        return flags;
    };
    object->markers[0].row[3].x = 2;
    object->Update(0.1f);
    EXPECT_EQ(shown(), "0000");
    // The marker has moved to 2, but the tied effect stays behind while its object is hidden.
    EXPECT_EQ(tied.GetPosition().x, 1);
    // Showing the object reaches the attached effect and the orphan at once, the tied one with the
    // next update, and the inherited one not at all. Hiding it again takes away just the tied one.
    object->Show(true);
    EXPECT_EQ(shown(), "1010");
    object->Update(0.1f);
    EXPECT_EQ(shown(), "1110");
    object->Show(false);
    EXPECT_EQ(shown(), "1010");
}

TEST_F(EffectCommands, StartNothingThatIsNotWorthIt)
{
    // The effect lasts 1 second, so a start 0.9 seconds late still leaves something to show and
    // one that is 1 second late leaves nothing. A loop starts even 9 seconds late.
    EXPECT_FALSE(Start("fx_attach", {}, true, 0.9f).IsNull());
    EXPECT_TRUE(Start("fx_attach", {}, true, 1).IsNull());
    EXPECT_FALSE(Start("fx_attach", {{"fx", "loop"}}, true, 9).IsNull());

    dca::CommandBPDatabase::Instance()->SetFunctionSuppressed("fx_inherit", true);
    EXPECT_TRUE(Start("fx_inherit", {}).IsNull());
    EXPECT_FALSE(Start("fx_inherit", {{"fx", "loop"}}).IsNull());

    Objects().SetSpawnFilter(std::make_unique<GEFXSpawnFilter>([this]() -> const auto& { return camera; }));
    // This is 50 units behind the camera, which stands at z = -10 and looks along z.
    object->markers[0].row[3].z = -60;
    EXPECT_TRUE(Start("fx_attach", {}).IsNull());
    // The count proves that it was the filter that turned the effect down.
    EXPECT_EQ(Objects().GetSpawnFilter()->GetRejectCount(), 1u);
    EXPECT_FALSE(Start("fx_attach", {{"length", "20"}}).IsNull());
    EXPECT_FALSE(Start("fx_attach", {{"spawn_offscreen", "true"}}).IsNull());

    // Running terrain actions let the same offscreen start through; density 1 then blocks it all
    // the same.
    Manager().SetTerrainActionsRunning(true);
    EXPECT_FALSE(Start("fx_attach", {}).IsNull());
    Manager().ApplyDensity(1);
    EXPECT_TRUE(Start("fx_attach", {}).IsNull());
}
