/*
 * Runs the commands that actions of a model may hold, for markers, calls, scars and sounds, by
 * firing events at a placed soldier and looking at what remains. Actions are added to the model
 * first; it is then saved, fetched again and given to an instance, so the commands also pass
 * through the file. Results are read from markers, counters, the log, recorded draws or the sound
 * that comes out. The soldier stands away from the origin in the first fixture, so a mix-up of
 * model space and world space shows.
 */
#include "kits/core/Attributes.h"
#include "renderanim/commands/SoundCommands.h"
#include "renderanim/scars/ScarManager.h"
#include "tests/kits/tone/SoundTest.h"
#include "tests/renderanim/model/ModelTest.h"

namespace
{
using Math::Vector3f;

/// An object in the world, as the simulation's visuals have it: marker -1 is where the event happened.
struct PlacedContext : ra::DCAContext
{
    const Math::Matrix43f& GetTransform() const override { return transform; }
    bool IsValid() const override { return isSeen; }

    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override
    {
        if (marker == -1)
        {
            out = GetCurrentTransform();
            return GetCurrentHasTransform();
        }
        // The base class answers in the space of the model; the product takes it into the world.
        // Its own result is ignored, so a marker other than -1 always reports success here.
        DCAContext::GetMarkerTransform(marker, out);
        out = out * transform;
        return true;
    }

    // For sounds this is too far away, so the sound fixture replaces it by the identity.
    Math::Matrix43f transform = Matrix43::FromTranslation({100, 0, 0});
    bool isSeen = true;
};

void AddAction(ra::RenderModel& model, const char* name, std::vector<dca::Command> commands)
{
    model.GetActions().AddAction({dca::GetKey(name), std::move(commands)});
}

class CommandsTest : public ModelTest
{
protected:
    CommandsTest()
    {
        SystemConfig::Initialize();
        soldier.reset();      // no model may outlive the light manager
        ra::Init::Shutdown(); // scars ask for their setting when they start
        EXPECT_TRUE(ra::Init::Setup("Data:"));
        soldier = MakeSoldier();
    }
    ~CommandsTest() override { SystemConfig::Shutdown(); }

    // Takes the soldier as he is at this moment, so a test adds its actions before it calls this.
    std::unique_ptr<Instance> Place()
    {
        auto instance = std::make_unique<Instance>(SaveAndFetch("soldier", *soldier),
                                                   std::make_unique<PlacedContext>(), &attributes);
        instance->Reset();
        instance->MarkScarActive();
        Play(*instance, 0);
        return instance;
    }

    /// A shot along +z at that point of the model.
    static void Shoot(Instance& instance, const char* action, const Vector3f& place)
    {
        // The second row points to -z, against the shot. The place is given in model space and
        // moved by the 100 units at which the object stands.
        const Math::Matrix43f hit{{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, place + Vector3f{100, 0, 0}}};
        instance.TriggerEvent(&hit, dca::GetKey(action), false, 0);
    }

    // Instances hold a pointer to this; they are locals of the tests and so are gone before the
    // fixture is.
    KeyValueContainer attributes;
};

TEST_F(CommandsTest, ADynamicMarkerLandsOnTheSurfaceOrWhereTheEventWas)
{
    AddAction(*soldier, "hit",
              {MakeCommand("dynamic_marker", {"on", "true"}), MakeCommand("dynamic_marker", {"", "True"}),
               MakeCommand("marker_remember", {"wound", "on"})});
    const std::unique_ptr<Instance> man = Place();
    Shoot(*man, "hit", {0, 2, -0.6f});
    // The shot starts at z = -0.6 and meets the surface at z = 0, so the marker moves there, and
    // the remembered one takes over that place.
    EXPECT_TRUE(IsClose(Locate(*man, "on"), {0, 2, 0}));
    EXPECT_TRUE(IsClose(Locate(*man, "wound"), {0, 2, 0}));
    // This one stays where the event was: "True" with a capital does not count as "true".
    EXPECT_TRUE(IsClose(Locate(*man, "dynamic"), {0, 2, -0.6f}));

    Shoot(*man, "hit", {3, 2, -0.6f});
    // Three units to the side the shot meets nothing, so the marker falls back to the place of the
    // event.
    EXPECT_TRUE(IsClose(Locate(*man, "on"), {3, 2, -0.6f}));

    dca::CommandBPDatabase::Instance()->SetFunctionSuppressed("dynamic_marker", true);
    Shoot(*man, "hit", {5, 5, 5});
    // The database is shared by the whole program. Left suppressed, the command would stay silent
    // in the next event and in later tests.
    dca::CommandBPDatabase::Instance()->SetFunctionSuppressed("dynamic_marker", false);
    man->TriggerEvent(nullptr, dca::GetKey("hit"), false, 0);
    EXPECT_TRUE(log.Contains("DYNMARKER CREATE -- Could not get transform from SIM"));
    // Neither the suppressed command nor the event without a place may move the marker.
    EXPECT_TRUE(IsClose(Locate(*man, "on"), {3, 2, -0.6f}));
}

TEST_F(CommandsTest, ACalledActionRunsAtOnceOrLaterAndKnowsThePlace)
{
    AddCounter(*soldier, "soon");
    AddAction(*soldier, "mark", {MakeCommand("dynamic_marker", {"there"})});
    AddAction(*soldier, "both",
              {MakeCommand("action_call", {"soon"}), MakeCommand("action_delaycall", {"mark", "0.5"})});
    const std::unique_ptr<Instance> man = Place();
    Shoot(*man, "both", {1, 2, 3});
    EXPECT_EQ(Get(*man, "soon"), 1);
    Play(*man, 0.4f, 4);
    // Only 0.4 of the 0.5 seconds have passed; the next 0.2 bring the total to 0.6.
    EXPECT_EQ(man->GetMarkerIndex("there"), -1);
    Play(*man, 0.2f, 2);
    // The matrix of the shot was a local of Shoot and is long gone, so a delayed action needs the
    // place kept by value.
    EXPECT_TRUE(IsClose(Locate(*man, "there"), {1, 2, 3}));

    man->TriggerEvent(nullptr, dca::GetKey("both"), false, 0);
    Play(*man, 1, 2);
    EXPECT_TRUE(log.Contains("Could not get transform"));
}

TEST_F(CommandsTest, AnActionThatCallsItselfEnds)
{
    // The test passes if the event returns at all and the log has something on the art channel.
    AddAction(*soldier, "again", {MakeCommand("action_call", {"again"})});
    const std::unique_ptr<Instance> man = Place();
    Shoot(*man, "again", {});
    EXPECT_GT(log.Count(ArtChannel), 0);
}

TEST_F(CommandsTest, AHitLeavesAScarThatOutlastsTheLevelOfDetail)
{
    AddAction(*soldier, "hit",
              {MakeCommand("dynamic_marker", {"hit"}),
               MakeCommand("OS_CreateLocalScar", {"hit", "0.3", "bullet"})});
    AddAction(*soldier, "miss", {MakeCommand("OS_CreateLocalScar", {"nowhere", "0.3", "bullet"})});
    AddAction(*soldier, "heal", {MakeCommand("OS_ClearScars", {})});
    const std::unique_ptr<Instance> man = Place();
    Shoot(*man, "miss", {});
    EXPECT_TRUE(log.Contains("Marker 'nowhere' not found on object"));

    const Vector3f atTheFoot{-1, 0, -0.1f};
    Shoot(*man, "hit", atTheFoot);
    ASSERT_TRUE(man->HasScars());
    EXPECT_EQ(man->GetScarRecord()->GetHits()[0]->kind->type->name, "bullet");

    // Counts what a single draw of scars covers. Any other number of draws answers 0, so an extra
    // draw fails the test as well. The recorder points at a local and has to be taken off before
    // the return.
    const auto countScarredIndices = [&] {
        std::vector<sp::Device::DrawRecord> draws;
        services.device->SetRecorder(&draws);
        man->UpdateScars();
        services.device->SetRecorder(nullptr);
        return draws.size() == 1 ? draws[0].indices : 0;
    };
    // Near by, each bone contributes six indices; at the coarse level below six remain in all, yet
    // the scar is still there.
    EXPECT_EQ(countScarredIndices(), 6 * SoldierBoneCount);
    man->SetLODValue(50);
    Play(*man, 0);
    EXPECT_EQ(countScarredIndices(), 6);

    Shoot(*man, "heal", {});
    // Healing alone would allow new scars; with the flag cleared the same shot leaves none.
    man->ClearScarActive();
    Shoot(*man, "hit", atTheFoot);
    EXPECT_FALSE(man->HasScars());

    // A half still counts as no, a full one as yes. The record is decided when the instance is
    // made, so each value gets a new instance.
    attributes.Set("NoScar", 0.5f);
    EXPECT_TRUE(Place()->GetScarRecord());
    attributes.Set("NoScar", 1.0f);
    EXPECT_FALSE(Place()->GetScarRecord());
}

/// A soldier at the listener's place, who hums as loud as his "Speed" says, and softer out of sight.
class SoundCommandTest : public SoundTest
{
protected:
    SoundCommandTest()
    {
        WriteTone("tone.wav", 1);
        // The channels are curves of pairs: Speed 0 to 1 raises the volume from 0 to 1, while
        // sound_fow 0 to 1 lowers it from 1 to 0.
        Write("hum.bsc", "files = {'tone.wav'} loop = true near = 5 far = 20 channels = {"
                         "{'Speed', 'volume', {0, 0, 1, 1}}, {'sound_fow', 'volume', {0, 1, 1, 0}}}");
        Write("crash.bsc", "files = {'tone.wav'} channels = {{'impact_velocity', 'volume', {0, 0, 10, 1}}}");
        Start(tonekit::Output::Memory);
        EXPECT_TRUE(SoundCommandFunction_Register());

        const std::unique_ptr<ra::RenderModel> model = MakeSoldier();
        for (const char* sound : {"hum", "crash"})
        {
            AddAction(*model, sound, {MakeCommand("sound_attach", {sound, "hip"})});
        }
        auto placed = std::make_unique<PlacedContext>();
        // Taken before the move below; the instance owns the context from then on, so this pointer
        // is good only as long as the instance.
        context = placed.get();
        context->transform = Math::Identity43;
        man = std::make_unique<ra::RenderModelInstance>(SaveAndFetch("soldier", *model), std::move(placed));
        man->Reset();
        man->GetData().SetVariable(dca::GetKey("Speed"), 1);
    }

    // Lets the context pass on its values first, then adds up both sides of half a second of
    // sound.
    double Hear(float seconds = 0.5f)
    {
        context->Update(seconds);
        const Heard heard = Listen(0.5);
        return heard.left + heard.right;
    }

    // Declared before the instance, so it is destroyed after it.
    ModelServices services;
    PlacedContext* context;
    std::unique_ptr<ra::RenderModelInstance> man;
};

TEST_F(SoundCommandTest, ALoopFollowsItsObjectAndEndsWithItsAction)
{
    const int handle = man->TriggerEvent(nullptr, dca::GetKey("hum"), true, 0);
    const double full = Hear();
    EXPECT_GT(full, 0.5);

    man->GetData().SetVariable(dca::GetKey("Speed"), 0.5f);
    EXPECT_NEAR(Hear(), full / 2, 0.05);
    context->isSeen = false;
    // Speed 0.5 gives half the volume, and after 2.5 seconds out of sight sound_fow halves it
    // again, hence a quarter.
    EXPECT_NEAR(Hear(2.5f), full / 4, 0.05);
    context->isSeen = true;
    EXPECT_NEAR(Hear(9), full / 2, 0.05);

    // Well past the far distance of 20.
    context->transform.row[3].x = 50;
    EXPECT_LT(Hear(), 0.01);
    context->transform.row[3].x = 0;
    EXPECT_GT(Hear(), 0.2);

    man->StopAction(handle);
    // The first half second may still hold the end of the sound, so only the second one is judged.
    Hear();
    EXPECT_LT(Hear(), 0.01);
    EXPECT_FALSE(context->HasRunningActions());
}

TEST_F(SoundCommandTest, ALoopThatNobodyWouldStopIsStoppedAtOnce)
{
    // The third argument is false here, unlike in the test above, and the handle is dropped, so
    // nothing could end the loop later.
    man->TriggerEvent(nullptr, dca::GetKey("hum"), false, 0);
    Hear();
    EXPECT_LT(Hear(), 0.01);
}

TEST_F(SoundCommandTest, ACrashIsAsLoudAsItsContact)
{
    const auto crash = [&](float velocity) {
        const uint32_t contact = context->AllocateContact();
        context->SetContactValue(contact, ra::DCAContext::ImpactVelocity, velocity);
        man->TriggerEvent(nullptr, dca::GetKey("crash"), false, 0);
        context->FreeContact(contact); // the sound keeps the last value
        const double heard = Hear();
        // Lets the rest of the tone run out, or it would add to the next crash.
        Listen(1);
        return heard;
    };
    const double hard = crash(10);
    EXPECT_GT(hard, 0.5);
    // The curve runs from 0 at velocity 0 to 1 at 10, so velocity 2 gives 0.2, a fifth of the hard
    // one.
    EXPECT_NEAR(crash(2), hard / 5, 0.05);
}
}
