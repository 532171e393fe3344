// The demo's models as the tool has written them, driven as the game drives them.
#include "dca/ActionDatabase.h"
#include "dca/CommandDatabase.h"
#include "dca/CommandGroup.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/vault/FilePath.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/startup/Init.h"
#include "tests/support/Folders.h"

namespace
{
// One update step in seconds; Play counts in these, and the sliding test turns a speed into a
// distance per step with it.
constexpr float Frame = 1.0f / 60;

class DemoModels : public testing::Test
{
protected:
    void SetUp() override
    {
        // The alias must stand before the setups below, which read through "Data:". TearDown takes
        // it away last, for the same reason in reverse.
        FilePath::AddAlias("data", "models", 5,
                           FilePathHD::Create(DemoDataFolder(), StreamRead, false, false));
        sp::Device::InspectDevices({});
        ASSERT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().back(), "Data:Shaders", {}));
        ASSERT_TRUE(dca::CommandBPDatabase::Setup("Data:"));
        ASSERT_TRUE(ra::Init::Setup("Data:"));
    }

    void TearDown() override
    {
        // The instance holds a reference to its model, so it goes before the model store and the
        // device are shut down.
        mInstance.reset();
        Inv::Shutdown();
        ra::Init::Shutdown();
        dca::CommandBPDatabase::Shutdown();
        sp::Device::Shutdown();
        FilePath::RemoveAlias("data", "models");
    }

    void Show(const std::string& name)
    {
        Inv::ResourceRef model;
        ra::FetchRenderModel(("art\\models\\halvorn\\" + name).c_str(), model);
        mInstance = std::make_unique<ra::RenderModelInstance>(model);
        EXPECT_FALSE(mInstance->GetModel().IsPlaceholder()) << name;
        mInstance->Reset();
    }

    void Set(const char* variable, float value)
    {
        mInstance->GetData().SetVariable(dca::GetKey(variable), value);
    }
    void Set(const char* machine, const char* state)
    {
        mInstance->GetData().SetState(dca::GetKey(machine), dca::GetKey(state));
    }

    // Advances in whole steps of Frame and poses the bones once at the end. Rounding matters,
    // because 0.1f / Frame may come out just under 6 and would lose a step if cut off. Play(0.15f)
    // makes 9 updates and Play(Frame) exactly one.
    void Play(float seconds)
    {
        for (long i = 0; i < std::lround(seconds / Frame); ++i)
        {
            mInstance->Update(Frame);
        }
        mInstance->UpdatePose();
    }

    // Rows 0 to 2 of the result are the marker's axes and row 3 is its position. A missing marker
    // is reported, but the test goes on, so later failures may only follow from that one.
    Math::Matrix43f GetMarker(const char* name) const
    {
        Math::Matrix43f marker;
        EXPECT_GE(mInstance->GetMarkerIndex(name), 0) << name;
        mInstance->GetMarkerTransform(mInstance->GetMarkerIndex(name), marker);
        return marker;
    }

    // Returns a set, so that tests can compare the visible parts with an expected list without
    // regard to their order in the mesh.
    std::set<std::string> GetShownParts() const
    {
        std::set<std::string> names;
        const ra::Mesh& root = *mInstance->GetModel().GetRootMesh();
        for (uint32_t i = 0; i < root.GetPartCount(); ++i)
        {
            if (mInstance->GetVisibleParts().Get(i))
            {
                names.insert(root.GetPartName(i));
            }
        }
        return names;
    }

    std::unique_ptr<ra::RenderModelInstance> mInstance;
};
}

// The model walks on the spot, so a foot that stands firm must travel backwards at exactly the
// walking speed. Whatever is left after adding that speed back is sliding.
TEST_F(DemoModels, FeetDoNotSlideAtAnySpeed)
{
    const struct
    {
        const char *model, *posture;
        float speed;
    } cases[] = {{"rifleman", "idle", 0.8f},
                 {"rifleman", "aim", 1.8f},
                 {"rifleman", "idle", 4},
                 {"rifleman", "aim", 3},
                 {"rifleman_axis", "idle", 4}};
    for (const auto& [model, posture, speed] : cases)
    {
        Show(model);
        Set("Speed", speed);
        Set("Posture", posture);
        Play(1);

        constexpr int frames = 240;
        int standing = 0;
        float slid = 0;
        Math::Vector3f before = GetMarker("foot_l").row[3];
        for (int i = 0; i < frames; ++i)
        {
            Play(Frame);
            const Math::Vector3f now = GetMarker("foot_l").row[3];
            // Both ends of the step must be near the ground, or the moments of lifting and landing
            // would count as sliding.
            if (std::max(now.y, before.y) < 0.006f)
            {
                ++standing;
                // At speed 4 a firm foot moves by -4/60 in z per frame. Adding {0, 0, 4/60} gives
                // zero, and any sideways or upward movement remains in the length.
                slid += Math::Length(now - before + Math::Vector3f{0, 0, speed * Frame});
            }
            EXPECT_GT(now.y, -0.02f) << model << " at " << speed;
            before = now;
        }
        // The foot must stand in more than 48 of the 240 frames; without this, a foot that hardly
        // touches the ground would leave the next average with little or nothing to measure.
        EXPECT_GT(standing, frames / 5) << model << " at " << speed;
        // The slid distance over the standing time is a mean slip speed, which may reach 8% of the
        // walking speed: 0.32 at speed 4.
        EXPECT_LT(slid / (float(standing) * Frame), speed * 0.08f) << model << " at " << speed;
    }
}

// Ahead is +z. The side of 1 or -1 flips the sign of the head's position, so that one check serves
// both falls.
TEST_F(DemoModels, ASoldierAimsAheadAndFallsTheWayHeIsTold)
{
    for (const auto& [fall, side] : {std::pair{"forward", 1.0f}, {"backward", -1.0f}})
    {
        Show("rifleman");
        mInstance->SetPosesOnlyVisibleBones(false); // the rifle is another model
        Set("Posture", "aim");
        Play(1);
        // An axis of length 1 with z above 0.99 is within about 8 degrees of straight ahead.
        EXPECT_GT(GetMarker("weapon").row[2].z, 0.99f);

        Set("Fall", fall);
        Set("Posture", "dying");
        Play(2);
        const Math::Vector3f fallen = GetMarker("head").row[3];
        EXPECT_LT(fallen.y, 0.35f) << fall;
        EXPECT_GT(fallen.z * side, 1) << fall;

        Set("Posture", "dead");
        Play(0.1f);
        // The dead pose must take over where the dying one ended, or the body would jump when the
        // posture changes.
        EXPECT_LT(Math::Length(GetMarker("head").row[3] - fallen), 0.01f) << fall;
    }
}

TEST_F(DemoModels, EachSoldierHasOneOfFourLooks)
{
    for (const char* name : {"rifleman", "rifleman_axis"})
    {
        std::set<std::string> looks;
        Show(name);
        // Runs from 0 to 1 in steps of 0.025 with both ends included, so a gap or an overlap at
        // the limits of the range is noticed too.
        for (int i = 0; i <= 40; ++i)
        {
            Set("Variation", float(i) / 40);
            Play(Frame);
            const std::set<std::string> shown = GetShownParts();
            // Stops the test on failure, since the next line dereferences the first element and
            // needs the set to be filled.
            ASSERT_EQ(shown.size(), 1u) << name << " " << i;
            looks.insert(*shown.begin());
        }
        EXPECT_EQ(looks.size(), 4u) << name;
    }
}

TEST_F(DemoModels, TanksAimRecoilRideOnTheirSpringsAndBurnOut)
{
    for (const char* name : {"tank", "tank_axis"})
    {
        Show(name);
        Set("Turret_Angle", 90);
        Set("Barrel_Angle", 20);
        Play(0.5f);
        const Math::Matrix43f muzzle = GetMarker("fx_muzzle");
        // With the turret at 90 degrees the barrel points along +x, and raising it by 20 gives
        // {cos 20, sin 20, 0} = {0.94, 0.342, 0}.
        EXPECT_LT(Math::Length(muzzle.row[2] - Math::Vector3f{0.94f, 0.342f, 0}), 0.01f) << name;

        mInstance->GetData().SetEvent(dca::GetKey("Fire"));
        Play(0.15f);
        // Projects the muzzle's movement on its earlier direction. A negative result means it went
        // back along the barrel, here by more than 0.25.
        EXPECT_LT(Math::Dot(GetMarker("fx_muzzle").row[3] - muzzle.row[3], muzzle.row[2]), -0.25f) << name;

        const float level = GetMarker("wheel1_l").row[3].y;
        Set("wheel_L01_travel", 0.318f); // the ground is 0.1 nearer than at rest
        Set("tread_left_velocity", 0.5f);
        Play(0.5f);
        EXPECT_NEAR(GetMarker("wheel1_l").row[3].y, level + 0.1f, 0.01f) << name;
        // Only the left wheel was given a travel, so its partner on the right must keep its
        // height.
        EXPECT_NEAR(GetMarker("wheel1_r").row[3].y, level, 0.001f) << name;
        EXPECT_GT(GetMarker("wheel1_l").row[1].z, 0.4f) << name; // its top has gone forward

        // Comparing the whole set also shows that no wreck part or lower level is visible at the
        // same time.
        EXPECT_EQ(GetShownParts(), (std::set<std::string>{"hull", "turret"}));
        Set("Posture", "dying");
        // Posture and distance are changed together, so the part names must answer to both: the
        // wreck, and its level 1.
        mInstance->SetLODValue(60);
        Play(Frame);
        EXPECT_EQ(GetShownParts(), (std::set<std::string>{"hull_wreck_lod1", "turret_wreck_lod1"}));
    }
}

TEST_F(DemoModels, TanksLeaveTheirTracksAtAnyFrameRate)
{
    // Counts how often the command is run. It holds a reference, so the counter must outlive the
    // command's registration.
    struct Marks : dca::CommandFunction
    {
        explicit Marks(int& count) : count(count) {}
        unsigned GetParameterCount() const override { return 0; }
        const char* GetParameterName(unsigned) const override { return ""; }
        void Execute(const dca::CommandParameters&, float, dca::Context*, dca::Data*) override { ++count; }
        int& count;
    };
    int marks = 0;
    dca::CommandGroup commands;
    commands.Add("splat_orphan", std::make_unique<Marks>(marks));
    dca::ActionDatabase::Setup("Data:art\\actions\\");
    for (const char* name : {"tank", "tank_axis"})
    {
        for (const int framesASecond : {60, 7, 4, 2})
        {
            constexpr int seconds = 20, speed = 6;
            constexpr float length = 4; // of a mark
            Show(name);
            Set("tread_right_velocity", speed);
            marks = 0;
            for (int i = 0; i < seconds * framesASecond; ++i)
            {
                mInstance->Update(1.0f / float(framesASecond));
            }
            // In 20 seconds at speed 6 the tank covers 120, or 30 mark lengths, so more than 45
            // marks are wanted. At 2 frames a second there are only 40 updates, so some of them
            // must leave more than one mark.
            EXPECT_GT(float(marks), 1.5f * seconds * speed / length) << name << " at " << framesASecond;
        }
    }
    // The instance goes first, while the actions and the counting command still exist. The command
    // is then unregistered before the local counter it refers to ends.
    mInstance.reset();
    dca::ActionDatabase::Destroy();
    commands.Unregister();
}

TEST_F(DemoModels, RocksHaveLevelsThatTheGameHasMade)
{
    Show("rock");
    mInstance->SetLODValue(500);
    Play(Frame);
    EXPECT_EQ(GetShownParts(), std::set<std::string>{"body_lod2"});
}
