/*
 * Checks the way from stored keys to a finished pose. Animations are saved, loaded and sampled
 * channel by channel, rotations are compared with an exact slerp, and skeletons are read and
 * sorted. The last fixture joins these: it plays animations in a list, collects the active layers,
 * binds them to a skeleton and blends them over a rest pose. Most expected numbers are angles
 * about z, as a single angle is easy to work out by hand.
 */
#include <thread>

#include <gtest/gtest.h>

#include "TestAnims.h"
#include "dca/Data.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/anim/MatrixAnim.h"
#include "renderanim/anim/Pose.h"
#include "renderanim/anim/Rotation.h"
#include "renderanim/anim/Skeleton.h"
#include "renderanim/anim/VariableModifier.h"

namespace
{
using namespace ra;

// Holds only for turns about z, where z is the sine and w the cosine of half the angle. A turn of
// -2 has a half angle of -1, which is doubled again.
float GetAngleAboutZ(const Math::Quaternionf& rotation)
{
    return 2 * std::atan2(rotation.z, rotation.w);
}

// The loaders are registered globally, so they are cleared after each test.
class AnimFile : public testing::Test
{
protected:
    AnimFile() { RegisterAnimLoaders(); }
    ~AnimFile() override { AnimLoaders::ClearLoaders(); }

    // The length is taken after saving and before the position goes back to the start. A second
    // Chunky does the reading, so nothing the writer remembers can help it.
    std::unique_ptr<Anim> SaveAndLoad(const Anim& anim)
    {
        RamStream file;
        Chunky writer(file);
        AnimLoaders::Save(anim, writer);
        size = file.GetLength();
        file.SetPosition(0);
        Chunky reader(file);
        return AnimLoaders::Load(reader, bag);
    }

    ObjectBag bag;
    // Length of the file that SaveAndLoad wrote last.
    uint64_t size = 0;
};

TEST_F(AnimFile, KeysComeBackAndAreInterpolatedBetweenNeighbours)
{
    KeyFramedAnim plain("wave", 2);
    CompressedAnim compressed("wave", 2);
    std::vector<uint64_t> sizes;
    // Both classes must give the same samples. They may differ only in the size of their files and
    // in the type that comes back.
    for (KeyFramedAnim* written : {&plain, static_cast<KeyFramedAnim*>(&compressed)})
    {
        written->AddChannel(
            KeyOf("bone:arm"), std::vector{0.5f, 1.5f},
            std::vector<TransformSample>{{TurnAboutZ(0), {0, 0, 0}}, {TurnAboutZ(-2), {4, 0, 0}}});
        written->AddChannel(KeyOf("heat"), std::vector{0.f, 1.f, 1.f, 2.f}, std::vector{0.f, 1.f, 5.f, 7.f});
        written->AddChannel(KeyOf("uv"), std::vector{0.f, 2.f},
                            std::vector<Math::Vector4f>{{}, {2, 4, 6, 8}});
        const std::unique_ptr<Anim> anim = SaveAndLoad(*written);
        sizes.push_back(size);
        EXPECT_EQ(typeid(*anim), typeid(*written));
        EXPECT_STREQ(anim->GetName(), "wave");
        ASSERT_EQ(anim->GetChannelCount(), 3u);

        // The keys lie at 0.5 and 1.5, so 0.75 is a quarter of the way: a turn of -0.5 and an x of
        // 1. Times before the first key or behind the last one, even past the end of the
        // animation, give that key unchanged.
        for (const auto& [time, share] : {std::pair(0.f, 0.f), {0.75f, 0.25f}, {9.f, 1.f}})
        {
            TransformSample arm;
            EXPECT_EQ(anim->Sample(0, time, nullptr, &arm), 1);
            EXPECT_NEAR(GetAngleAboutZ(arm.rotation), -2 * share, 0.001); // on the arc, not on its chord
            EXPECT_FLOAT_EQ(arm.translation.x, 4 * share);
        }
        float heat = -1;
        EXPECT_EQ(anim->SampleFloat(0, 1, nullptr, heat), 0) << "a channel of another type";
        // There are three channels, so 3 is just past the end. As with the wrong type, the result
        // is 0 and the value stays as it was.
        EXPECT_EQ(anim->SampleFloat(3, 1, nullptr, heat), 0);
        EXPECT_EQ(heat, -1);
        // Halfway between the later key at 1, which is 5, and the 7 at 2. The earlier key at 1
        // must play no part any more.
        anim->SampleFloat(1, 1.5f, nullptr, heat);
        EXPECT_EQ(heat, 6) << "two keys at one moment are a jump";
        Math::Vector4f uv;
        anim->Sample(2, 1, nullptr, &uv);
        EXPECT_EQ(uv, (Math::Vector4f{1, 2, 3, 4}));
    }
    // Compression saves 16 bytes in all, 8 for each of the two transform keys.
    EXPECT_EQ(sizes[0] - sizes[1], 2u * 8);
}

TEST(KeyFramedAnim, RefusesKeysThatCannotBeSampled)
{
    KeyFramedAnim anim("a", 1);
    const std::vector<float> none, two{0, 1}, backwards{1, 0}, broken{0, NAN};
    // In turn: no keys at all, times without values, times that run backwards, a time that is no
    // number, and a value that is none.
    for (const auto& [times, values] :
         {std::pair(none, none), {two, none}, {backwards, two}, {broken, two}, {two, broken}})
    {
        EXPECT_THROW(anim.AddChannel(KeyOf("x"), times, values), std::runtime_error);
    }
    // A quaternion of zeros has no length and so describes no rotation.
    EXPECT_THROW(
        anim.AddChannel(KeyOf("x"), std::vector{0.f}, std::vector<TransformSample>{{{0, 0, 0, 0}, {}}}),
        std::runtime_error);
    // None of the refused calls left a channel behind.
    EXPECT_EQ(anim.GetChannelCount(), 0u);
    EXPECT_THROW(KeyFramedAnim("a", -1), std::runtime_error);
}

TEST(Rotation, StaysWithinAHundredthOfADegreeOfTheArc)
{
    constexpr float tolerance = 0.000087f; // half of it in radians, as quaternions have it
    // The sum is never less than the distance of all four parts, so the test is rather too strict
    // than too loose. A quaternion and its negative are the same rotation but count as different
    // here, so the sign has to agree as well.
    const auto expectNear = [=](const Math::Quaternionf& a, const Math::Quaternionf& b, const char* what) {
        EXPECT_LT(std::hypot(a.x - b.x, a.y - b.y, a.z - b.z) + std::fabs(a.w - b.w), tolerance) << what;
    };
    // The two axes have length 1 and point different ways, so that no part of the quaternions
    // stays zero throughout.
    const Math::Quaternionf from = Quaternion::FromAxisAngle({0.6f, 0, 0.8f}, 0.7f);
    // A turn of 4 radians is shorter backwards, by about 2.28, and the interpolation must choose
    // that way.
    for (const float angle :
         {0.f, 0.001f, 0.1f, 0.3f, 1.f, 2.f, 3.1f, 4.f, 6.f}) // the last ones: the other way
    {
        const Math::Quaternionf turn = Quaternion::FromAxisAngle({0, 0.6f, 0.8f}, angle);
        const Math::Quaternionf to = Quaternion::Multiply(from, turn);
        for (const float share : {0.f, 0.1f, 0.5f, 0.77f, 1.f})
        {
            SCOPED_TRACE(testing::Message() << angle << " " << share);
            expectNear(ToQuaternion(InterpolateRotation(ToLanes(from), ToLanes(to), share)),
                       Quaternion::Slerp(from, to, share), "between");
            const Math::Quaternionf scaled = ToQuaternion(ScaleRotation(ToLanes(turn), share));
            expectNear(scaled, Quaternion::SlerpFromIdentity(turn, share), "from rest");
            // Scaled rotations must keep their length, or the bones they turn would shrink or
            // grow.
            EXPECT_NEAR(Math::Dot(scaled, scaled), 1, 1e-6f);
        }
    }
}

TEST_F(AnimFile, AMatrixAnimTurnsItsBoneByAVariable)
{
    // The axis is 3 long on purpose: only its direction may count. The variable is 50 and the
    // factor 0.01, which makes a turn of 0.5.
    const auto anim =
        SaveAndLoad(MatrixAnim("turret", {KeyOf("bone:turret"), dca::GetKey("angle"), {0, 0, 3}, 0.01f}));
    dca::DataBP definition;
    definition.AddVariable({dca::GetKey("angle"), 50});
    const dca::Data data(definition);
    const MatrixAnimContext context(data);

    // The sample goes in as well as out. The anim adds its 0.5 to the turn of 1 already there and
    // leaves the translation alone.
    TransformSample turret{TurnAboutZ(1), {0, 2, 0}};
    // Without a context there is no variable to read, so nothing is sampled and the turn is still
    // 1 for the next call.
    EXPECT_EQ(anim->SampleTransform(0, 0, nullptr, turret), 0);
    EXPECT_EQ(anim->SampleTransform(0, 0, &context, turret), 1);
    EXPECT_NEAR(GetAngleAboutZ(turret.rotation), 1.5, 0.0001);
    EXPECT_EQ(turret.translation.y, 2);

    EXPECT_STREQ(SaveAndLoad(ProceduralAnimStub("ragdoll"))->GetName(), "ragdoll");
}

// Underscores become separators one after another from the left, and the first name that exists
// wins. "a_b_c" therefore finds "a\b_c" before "a\b\c". For "d_e_f" the names tried are "d\e_f"
// and "d\e\f", but not "d_e\f", so it finds nothing.
TEST(Anim, IsFoundWithUnderscoresForSeparatorsFromTheLeft)
{
    ObjectBag bag;
    for (const char* name : {"a\\b\\c", "a\\b_c", "d_e\\f"})
    {
        bag.anims.Add(std::make_unique<ProceduralAnimStub>(name));
    }
    EXPECT_EQ(FindAnim(bag, "a_b_c"), bag.anims.Get(1));
    EXPECT_EQ(FindAnim(bag, "d_e\\f"), bag.anims.Get(2));
    EXPECT_EQ(FindAnim(bag, "d_e_f"), nullptr);
}

// The map has one entry for each member of the layout: "first" has no channel, and "second" takes
// the earlier of its two, number 1.
TEST(Anim, BuildsOneChannelMapForEachLayoutWhateverThreadAsks)
{
    KeyFramedAnim anim("a", 1);
    for (const char* channel : {"other", "second", "second"})
    {
        AddRamp(anim, channel, 0, 1);
    }
    RunTimeStruct::Layout layout;
    layout.AddMember(KeyOf("first"), RunTimeStruct::GetTypeInfo_float());
    layout.AddMember(KeyOf("second"), RunTimeStruct::GetTypeInfo_float());

    ChannelMap elsewhere;
    std::thread worker([&] { elsewhere = anim.GetChannelRemap(layout); });
    const ChannelMap here = anim.GetChannelRemap(layout);
    // The result of the worker may be read only after this.
    worker.join();
    // Compares addresses, not contents: both threads must get the one map that the animation
    // keeps.
    EXPECT_EQ(here.data(), elsewhere.data());
    EXPECT_EQ(std::vector(here.begin(), here.end()), (std::vector<int16_t>{NoChannel, 1}));
}

TEST(Skeleton, ReadsBonesOfEveryVersion)
{
    // How many floats follow the transform. The first entry is unused, as versions start at 1.
    const int wordsBehindTransform[] = {0, 7, 7, 6, 0, 1, 1, 1}; // by version
    RamStream file;
    Chunky chunky(file);
    chunky.WriteFolderChunk(dbChannel("SKEL"), 3);
    chunky.WriteDataChunk(dbChannel("INFO"), 1);
    // The number of bones that follow.
    chunky.WriteU32(7);
    chunky.PopChunk();
    for (uint32_t version = 1; version <= 7; ++version)
    {
        // Version 3 gets a stretched x axis, which has to come back with length 1.
        const float stretch = version == 3 ? 2 : 1;
        // The 5e-11 tests when tiny numbers become zero: in the local transform of version 5 they
        // do, in that of version 6 they stay, while its model transform has a 0.
        const Math::Matrix43f local{{{stretch, 0, 0}, {0, 1, 0}, {0, 0, 1}, {5e-11f, 1, 0}}};
        chunky.WriteDataChunkName(dbChannel("BONE"), version, std::to_string(version).c_str());
        // Bone 3, of version 4, names bone 5, whose parent is 4, whose parent is 3 again. The
        // circle is broken by making bone 3 a root.
        chunky.WriteI32(version == 4 ? 5 : int(version) - 2); // the one before; for one of them a later one
        chunky.WriteArray(std::vector<float>(4).data(), version == 1 ? 4 : 1);
        chunky.WriteGenericStruct(&local, sizeof local);
        chunky.WriteArray(std::vector<float>(7).data(), size_t(wordsBehindTransform[version]));
        // Only this version ends with attributes of its own.
        if (version == 7)
        {
            CustomAttributes attributes;
            attributes.SetBool("last", true);
            CustomAttributes::Write(chunky, attributes);
        }
        chunky.PopChunk();
    }
    chunky.PopChunk();

    file.SetPosition(0);
    Chunky reader(file);
    const std::unique_ptr<Skeleton> skeleton = ReadSkeleton(reader);
    ASSERT_EQ(skeleton->GetBoneCount(), 7u);
    // Bones 0, 1 and 2 form a chain, each one up from its parent, which makes 3.
    EXPECT_EQ(skeleton->GetBone(2).model.row[3].y, 3);
    EXPECT_NEAR(skeleton->GetBone(2).local.row[0].x, 1, 0.0001);
    EXPECT_EQ(skeleton->GetBone(3).parent, -1);
    EXPECT_EQ(skeleton->GetBone(4).local.row[3].x, 0);
    EXPECT_EQ(skeleton->GetBone(5).local.row[3].x, 5e-11f);
    EXPECT_EQ(skeleton->GetBone(5).model.row[3].x, 0);
    EXPECT_EQ(skeleton->GetBone(6).attributes.GetEntries().size(), 1u);
    EXPECT_EQ(skeleton->GetBone(6).poseKey, KeyOf("bone:7"));
}

TEST(Skeleton, SortsParentsFirstAndBreaksCircles)
{
    Skeleton skeleton;
    // Parents are places in this list: the hand hangs on the arm and the arm on the root, while
    // hen and egg are each other's parent.
    for (const auto& [name, parent] :
         {std::pair("hand", 2), {"root", -1}, {"arm", 1}, {"hen", 4}, {"egg", 3}})
    {
        // Added without a parent and given one afterwards, because the parent may not be in the
        // skeleton yet.
        skeleton.AddBone(name, -1, Math::Identity43).parent = parent;
    }
    skeleton.SortBones();
    std::string order;
    for (const Bone& bone : skeleton)
    {
        order += Dictionary::Instance().GetString(bone.name) + std::to_string(bone.parent) + " ";
    }
    // Parents now come before their children and their numbers follow the new places: the arm was
    // 2 and is 1, so the hand says 1. The hen lost its parent and the egg kept its own.
    EXPECT_EQ(order, "root-1 arm0 hand1 hen-1 egg3 ");
}

/// A neck with a head one unit along it, and a number that rests at 10.
class Pose : public testing::Test
{
protected:
    // The members are the neck at 0, the head at 1 and the number at 2, and the tests use these
    // indices. The layout has to be complete before the rest buffer is set up from it.
    Pose()
    {
        skeleton.AddBone("neck", -1, Matrix43::RotationZ(0.25f));
        skeleton.AddBone("MetaRig_Head", 0, Matrix43::FromTranslation({1, 0, 0}));
        skeleton.FinishSkeleton();
        for (const Bone& bone : skeleton)
        {
            RunTimeStructAddMatrix43f(layout, bone.poseKey, 1);
        }
        layout.AddMember(KeyOf("heat"), RunTimeStruct::GetTypeInfo_float());
        rest.Setup(layout);
        Member<Math::Matrix43f>(rest, 0) = skeleton.GetBone(0).model;
        Member<Math::Matrix43f>(rest, 1) = skeleton.GetBone(1).model;
        Member<float>(rest, 2) = 10;
        // One bit for each member of the layout, all of them on.
        mask.Resize(3, true);
    }

    template<class T> static T& Member(RunTimeStruct::Buffer& buffer, int index)
    {
        return *static_cast<T*>(buffer.GetMemberPtr(index));
    }

    /// Turns the neck by `change` radians, and raises the number by as much.
    void Play(float change, float weight, float floor = 0)
    {
        // The play list gets a bare pointer, so the fixture has to own the animation for as long
        // as the list lives.
        KeyFramedAnim& anim = *anims.emplace_back(std::make_unique<KeyFramedAnim>("a", 1.f));
        // One key is enough for a steady value. It replaces the rest rotation, so the 0.25 of the
        // neck is part of it.
        anim.AddChannel(KeyOf("bone:neck"), std::vector{0.f},
                        std::vector<TransformSample>{{TurnAboutZ(0.25f + change)}});
        AddRamp(anim, "heat", 10 + change, 10 + change);
        PlayStateHandle handle;
        playList.Play({.anim = &anim, .weight = weight, .floor = floor}, 1, handle);
    }

    void Evaluate()
    {
        std::vector<const PlayState*> layers;
        CollectActiveLayers(playList, layers);
        // Evaluation writes only the members in the mask; the others show what was copied here.
        pose = rest;
        EvaluatePose(BuildPoseBinding(rest, &skeleton), layers, rest, pose, mask);
    }

    Skeleton skeleton;
    RunTimeStruct::Layout layout;
    RunTimeStruct::Buffer rest, pose;
    BitArray mask;
    std::vector<std::unique_ptr<KeyFramedAnim>> anims;
    PlayList playList{layout, nullptr};
};

TEST_F(Pose, EachLayerTakesItsShareOfWhatTheNewerOnesLeave)
{
    struct Case
    {
        float olderWeight, newerWeight, newerFloor, change;
    };
    // The older layer changes by 1, the newer by 0.2. Weights 1 and 0.25 give 0.25 * 0.2 + 0.75 *
    // 1 = 0.8. What no layer takes stays at rest, so 0 and 0.5 give 0.1. A floor is what the older
    // layer may still use however heavy the newer one is: with 0.5 the result is 0.2 + 0.5 = 0.7.
    // A weight of 3 counts as 1.
    for (const Case& test : {Case{0, 0, 0, 0},
                             {1, 1, 0, 0.2f},
                             {0.5f, 0.5f, 0, 0.6f},
                             {1, 0.25f, 0, 0.8f},
                             {0, 0.5f, 0, 0.1f},
                             {1, 1, 1, 1.2f},
                             {1, 1, 0.5f, 0.7f},
                             {1, 3, 0, 0.2f}})
    {
        // Empties the list, so that layers of the case before don't take part.
        playList.TearDown();
        Play(1, test.olderWeight);
        Play(0.2f, test.newerWeight, test.newerFloor);
        Evaluate();
        // The head has no channel of its own. It is carried round by the neck, so its direction
        // from the origin is the angle of the neck.
        const Math::Vector3f head = Member<Math::Matrix43f>(pose, 1).row[3];
        EXPECT_NEAR(std::atan2(head.y, head.x), 0.25f + test.change, 0.001);
        EXPECT_NEAR(Member<float>(pose, 2), 10 + test.change, 0.001);
    }
}

TEST_F(Pose, LeavesMembersOutsideTheMaskAndSwellsOnlyTheHead)
{
    Play(1, 1);
    mask.Set(2, false);
    // The switch is global and is set back right after use, before any check can end the test.
    ViewSwitches::Get().bigHeads = true;
    Evaluate();
    ViewSwitches::Get().bigHeads = false;
    EXPECT_EQ(Member<float>(pose, 2), 10);
    EXPECT_NEAR(Math::Length(Member<Math::Matrix43f>(pose, 0).row[1]), 1, 0.001);
    EXPECT_NEAR(Math::Length(Member<Math::Matrix43f>(pose, 1).row[1]), 4, 0.001);
    // The axes of the head grow to 4, but it stays one unit from the neck: its place is not
    // scaled.
    EXPECT_NEAR(Math::Length(Member<Math::Matrix43f>(pose, 1).row[3]), 1, 0.001);
}
}
