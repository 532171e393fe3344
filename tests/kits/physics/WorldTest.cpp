/*
 * Drops, joins, drives and removes rigid bodies in a small physics world and compares where they
 * end with values worked out by hand. The fixture owns a world with a fixed height field as its
 * ground and listens for new contacts; tests add bodies, call Run to take fixed steps, and read
 * the positions with At. Tests may change the ground or set onContact between runs to alter what
 * happens next. The last test needs no world: it stores objects as packfiles and loads them back,
 * whole and damaged.
 */
#include "kits/physics/World.h"

#include <gtest/gtest.h>

#include "kits/calc/Hash.h"
#include "kits/calc/Vector.h"
#include "kits/physics/Packfile.h"
#include "tests/support/Mutator.h"

namespace
{
using namespace PhysKit;
using Math::Vector3f;

constexpr float H = 1.0f / 60;

template<class T, class... A> Ref<Shape> MakeShape(A... arguments)
{
    return Ref<Shape>::Adopt(new T(arguments...));
}

Ref<Shape> MakeCube(float half = 0.5f)
{
    return MakeShape<hkBoxShape>(Vector3f{half, half, half});
}

/// 64 metres square; it rises along x.
struct Slope final : hkSampledHeightFieldShape
{
    // 65 samples one metre apart span 64 metres, and sample 32 is the middle. The fixture puts the
    // corner at -32, so that sample lies at x = 0, where the height is level whatever the rise.
    // With a rise of 0.3, sample 42 is 3 metres higher.
    Slope() : hkSampledHeightFieldShape({{1, 1, 1}, 65, 65}) {}
    float GetHeight(int x, int) const override { return level + rise * float(x - 32); }
    bool IsTriangleFlipped() const override { return true; }

    // Tests change these while the body is in the world. GetHeight reads them afresh with each
    // call, but sleeping bodies don't notice.
    float level = 0, rise = 0;
};

class KitWorld : public testing::Test, private hkCollisionListener
{
protected:
    KitWorld()
    {
        Add(ground.Get(), {-32, 0, -32}, MOTION_FIXED);
        world->AddCollisionListener(this);
    }

    Ref<hkRigidBody> Add(const Ref<Shape>& shape, const Vector3f& at, int motion = MOTION_DYNAMIC)
    {
        Ref<hkRigidBody> body = Make<hkRigidBody>(
            BodySetup{.shape = shape.Get(), .pose = {{0, 0, 0, 1}, at}, .motionType = motion});
        // The world keeps a reference of its own, so a caller may ignore the returned one, as the
        // constructor does with the ground.
        world->AddBody(body.Get());
        return body;
    }

    // Gives an empty reference if the world refuses the joint, as it does when both bodies are the
    // same.
    Ref<hkConstraintInstance> Join(hkRigidBody* a, hkRigidBody* b, const ConstraintSetup& setup)
    {
        return Ref<hkConstraintInstance>::Adopt(world->AddConstraint(a, b, Make<hkConstraint>(setup).Get()));
    }

    void Run(float seconds)
    {
        // The half rounds to the nearest count: 3 seconds are 180 steps, even if the division
        // comes out slightly below that.
        for (int i = 0; i < int(seconds / H + 0.5f); ++i)
        {
            world->Step(H, H);
        }
    }

    static Vector3f At(const Ref<hkRigidBody>& body) { return body->GetMotion().origin; }

    // Called from within a step, once for each new contact point. The speed is noted before
    // onContact gets the contact and may change it.
    void contactPointAddedCallback(NewContact& contact) override
    {
        speeds.push_back(contact.normalVelocity);
        if (onContact)
        {
            onContact(contact);
        }
    }

    Ref<Slope> ground = Make<Slope>();
    Ref<hkWorld> world = Make<hkWorld>(
        hkWorldCinfo{.broadPhaseWorldAabb = {{-50, -20, -50}, {50, 50, 50}},
                     .broadPhaseBorderBehaviour = hkWorldCinfo::BROADPHASE_BORDER_REMOVE_ENTITY});
    std::vector<float> speeds;
    std::function<void(NewContact&)> onContact;
};

Ref<Shape> MakeDumbbell()
{
    const Ref<CompoundShape> shape = Make<CompoundShape>();
    shape->AddChild(MakeCube().Get(), {{0, 0, 0, 1}, {1, 2, 0}}, 3);
    shape->AddChild(MakeCube().Get(), {{0, 0, 0, 1}, {3, 2, 0}});
    return shape.Get();
}

Ref<Shape> MakePyramid()
{
    const Vector3f points[] = {{-1, 0, -1}, {1, 0, -1}, {1, 0, 1}, {-1, 0, 1}, {0, 1, 0}};
    return MakeShape<HullShape>(+points, 5);
}
}

TEST_F(KitWorld, EveryShapeLandsTellsOfEachPointOnceAndSleeps)
{
    // The resting height is that of the body's origin, not of its centre. The dumbbell's cubes sit
    // 2 metres above the origin and reach down to 1.5, so it rests at -1.5; the cylinder and the
    // pyramid have their base at the origin and rest at 0. The points are the fewest contacts
    // expected: four for each cube of the dumbbell.
    const struct
    {
        Ref<Shape> shape;
        float restingHeight;
        size_t points;
    } cases[] = {{MakeShape<hkSphereShape>(0.4f), 0.4f, 1},
                 {MakeCube(), 0.5f, 4},
                 {MakeShape<CapsuleShape>(Vector3f{-1, 0, 0}, Vector3f{1, 0, 0}, 0.3f), 0.3f, 2},
                 {MakeShape<CylinderShape>(Vector3f{0, 0, 0}, Vector3f{0, 1, 0}, 0.4f), 0, 4},
                 {MakePyramid(), 0, 4},
                 {MakeDumbbell(), -1.5f, 8}};
    for (const auto& [shape, restingHeight, points] : cases)
    {
        SCOPED_TRACE(points);
        speeds.clear();
        const Ref<hkRigidBody> body = Add(shape, {0, restingHeight + 1, 0});
        Run(3);
        EXPECT_NEAR(At(body).y, restingHeight, 0.025f);
        EXPECT_FALSE(body->IsActive());
        ASSERT_GE(speeds.size(), points);
        EXPECT_LT(speeds.size(), 30u); // not with every step
        // A fall of 1 metre ends at the root of 2 * 9.8 * 1, about 4.43 m/s. It is negative
        // because the body approaches.
        EXPECT_NEAR(speeds.front(), -4.4f, 0.3f);
        // Clears the spot, or the next shape would land on this one.
        world->RemoveBody(body.Get());
    }
}

TEST_F(KitWorld, ACrateSleepsOnASlopeUnlessAListenerMakesItSlippery)
{
    ground->rise = 0.3f;
    const Ref<hkRigidBody> held = Add(MakeCube(), {0, 0.7f, 0});
    Run(3);
    EXPECT_FALSE(held->IsActive());
    EXPECT_NEAR(At(held).x, 0, 0.4f);

    onContact = [](NewContact& contact) { contact.friction = 0; };
    const Ref<hkRigidBody> sliding = Add(MakeCube(), {0, 0.7f, 5});
    Run(3);
    // Without friction the crate gains 9.8 * 0.3 / 1.09, about 2.7 m/s², along x, which makes some
    // 12 metres in 3 seconds. Downhill is towards negative x.
    EXPECT_LT(At(sliding).x, -8);
}

TEST_F(KitWorld, NothingGoesThroughTheGroundAndWhatLeavesItIsRemoved)
{
    const Ref<hkRigidBody> fast = Add(MakeCube(0.1f), {0, 10, 0}), beside = Add(MakeCube(), {-40, 1, 0});
    // At this speed the cube covers almost 17 metres in one step and is only 0.2 metres wide, so a
    // check of its end positions alone would miss the ground.
    fast->SetLinearVelocity({0, -1000, 0});
    // The impulse and the pose after it aren't finite and must be ignored. If either took effect,
    // the body couldn't land at 0.1 below.
    fast->ApplyLinearImpulse({NAN, 0, 0});
    fast->SetPose({{0, 0, 0, 1}, {INFINITY, 0, 0}});
    Run(4);
    EXPECT_NEAR(At(fast).y, 0.1f, 0.03f);
    // It starts beside the ground, which ends at x = -32, falls below the world box at y = -20
    // after about 2 seconds, and is removed there. The ground and the fast cube remain.
    EXPECT_EQ(beside->GetWorld(), nullptr);
    EXPECT_EQ(world->CountBodies(), 2);
}

TEST_F(KitWorld, SleepersFallWhenTheirSupportGoes)
{
    const Ref<hkRigidBody> table = Add(MakeCube(), {0, 0.5f, 0}, MOTION_FIXED),
                           upon = Add(MakeCube(), {0, 1.5f, 0});
    const Ref<hkRigidBody> near = Add(MakeCube(), {5, 0.5f, 0}), far = Add(MakeCube(), {15, 0.5f, 0});
    Run(2);
    // Has to be asleep here, or its fall would not prove that the removal wakes it.
    ASSERT_FALSE(upon->IsActive());
    world->RemoveBody(table.Get());
    Run(2);
    EXPECT_NEAR(At(upon).y, 0.5f, 0.03f);

    ground->level = -2;
    // Lowering the ground wakes nobody. The box reaches from x = 4 to 6, so only the crate at 5
    // wakes and sinks to -2 + 0.5, while the one at 15 goes on sleeping in the air.
    world->WakeBodiesIn({{4, -9, -1}, {6, 9, 1}});
    Run(2);
    EXPECT_NEAR(At(near).y, -1.5f, 0.03f);
    EXPECT_NEAR(At(far).y, 0.5f, 0.03f);
}

TEST_F(KitWorld, AKeyframedBodyArrivesAtAnyFrameRateAndCarriesASleeper)
{
    // One frame is a whole step, half a step or two steps, so the frames and the steps don't
    // coincide in the later rounds.
    for (const float frame : {H, H / 2, 2 * H})
    {
        const Ref<hkRigidBody> lift = Add(MakeCube(1), {0, 1, 0}, MOTION_KEYFRAMED),
                               crate = Add(MakeCube(), {0, 2.5f, 0});
        Run(2);
        ASSERT_FALSE(crate->IsActive());
        const int frames = int(std::lround(1 / frame));
        for (int i = 1; i <= frames; ++i)
        {
            const float share = float(i) / float(frames);
            // The time given is what the bodies still have to catch up after this frame. With
            // frames of half a step, the first gives H / 2 and moves nothing; the second gives H /
            // 2 plus the H / 2 left over, exactly the one step that is then taken.
            lift->DriveTo({Quaternion::FromAxisAngle({0, 1, 0}, share), {0, 1 + share, 0}},
                          frame + world->GetTime() - world->GetBodyTime());
            world->Step(frame, H);
        }
        EXPECT_NEAR(At(lift).y, 2, 1e-3f);
        // The lift has turned by 1 radian about y, and a quaternion holds the sine of half the
        // angle.
        EXPECT_NEAR(lift->GetMotion().rotation1.y, std::sin(0.5f), 1e-3f);
        EXPECT_NEAR(At(crate).y, 3.5f, 0.05f);
        world->RemoveBody(lift.Get());
        world->RemoveBody(crate.Get());
    }
}

TEST_F(KitWorld, TakesWholeStepsAndDropsWhatIsTooMuch)
{
    const Ref<hkRigidBody> body = Add(MakeCube(), {0, 40, 0});
    world->Step(H * 0.6f, H);
    // 0.6 of a step isn't enough for one, so nothing moves yet. The next call brings the sum to
    // 1.2: one step is taken and 0.2 is left.
    EXPECT_EQ(body->GetMotion().linearVelocity.y, 0);
    world->Step(H * 0.6f, H);
    EXPECT_NEAR(body->GetMotion().linearVelocity.y, -9.8f * H, 1e-4f);
    world->Step(100, H);
    // 100 seconds would be 6000 steps, but one call takes at most 16; with the one before that
    // makes 17. The remaining time is dropped, so both clocks agree afterwards.
    EXPECT_NEAR(body->GetMotion().linearVelocity.y, -9.8f * H * 17, 1e-3f);
    EXPECT_EQ(world->GetTime(), world->GetBodyTime());
}

TEST_F(KitWorld, ABodyFallsThroughWhatTheFilterNoLongerLetsItTouch)
{
    struct Filter final : hkReferencedObject, hkCollidableCollidableFilter
    {
        bool MayCollide(const Collidable& a, const Collidable& b) const override
        {
            // The numbers add up to 1 for the lower crate with the upper one at first, which lets
            // them touch. Once both have 1, the sum is 2 and they pass through each other, though
            // each still meets the ground.
            return a.collisionFilterInfo + b.collisionFilterInfo < 2;
        }
    };
    const Ref<Filter> filter = Make<Filter>();
    // The same object goes in twice, once for each of its two bases.
    world->SetCollisionFilter(filter.Get(), filter.Get());
    const Ref<hkRigidBody> lower = Add(MakeCube(), {0, 0.5f, 0}), upper = Add(MakeCube(), {0, 1.5f, 0});
    lower->collisionFilterInfo = 1;
    Run(2);
    EXPECT_NEAR(At(upper).y, 1.5f, 0.03f);
    upper->collisionFilterInfo = 1;
    // Setting the number is a plain assignment that the world doesn't notice. This call has it
    // look again at the pair that already touches.
    world->RefilterBody(upper.Get());
    Run(2);
    EXPECT_NEAR(At(upper).y, 0.5f, 0.03f);
}

TEST_F(KitWorld, ABodyRemovedByAListenerGoesAfterTheStep)
{
    const Ref<hkRigidBody> body = Add(MakeCube(), {0, 1, 0});
    onContact = [&](NewContact&) {
        // During a step the removal is only noted: the call returns false and the body stays in
        // its world until the step is over. It may be asked again for further contacts of the same
        // step.
        EXPECT_FALSE(world->RemoveBody(body.Get()));
        EXPECT_NE(body->GetWorld(), nullptr);
    };
    Run(1);
    EXPECT_EQ(body->GetWorld(), nullptr);
    // Only the test's own reference is left, so the world has let go of the body completely.
    EXPECT_EQ(body->CountReferences(), 1);
}

TEST_F(KitWorld, JointsHoldWithinTheirLimits)
{
    // An arm of two metres sticks out along z from (0, 10, 0). Falling turns it forwards about x.
    const Pose pivot{{0, 0, 0, 1}, {0, 10, 0}}, end{{0, 0, 0, 1}, {0, 0, -2}};
    // A free arm hangs straight down at y = 8. With a limit of 0.5 radians it stops at y = 10 - 2
    // * sin(0.5) = 9.04 and z = 2 * cos(0.5) = 1.76. The prismatic joint slides only along x,
    // where nothing pulls. The joint that breaks at a force of 1 lets the arm fall to the ground,
    // where a cube of half size 1 rests at y = 1.
    const struct
    {
        ConstraintSetup setup;
        float y, z;
    } cases[] = {{{.type = CONSTRAINT_TYPE_BALLANDSOCKET, .frameA = pivot, .frameB = end}, 8, 0},
                 {{.type = CONSTRAINT_TYPE_HINGE, .frameA = pivot, .frameB = end}, 8, 0},
                 {{.type = CONSTRAINT_TYPE_LIMITEDHINGE,
                   .frameA = pivot,
                   .frameB = end,
                   .minLimit = -0.1f,
                   .maxLimit = 0.5f},
                  9.04f,
                  1.76f},
                 {{.type = CONSTRAINT_TYPE_RAGDOLL,
                   .frameA = pivot,
                   .frameB = end,
                   .minLimit = -0.1f,
                   .maxLimit = 0.5f},
                  9.04f,
                  1.76f},
                 {{.type = CONSTRAINT_TYPE_PRISMATIC, .frameA = pivot, .frameB = end}, 10, 2},
                 {{.type = GenericConstraint, .frameA = pivot, .frameB = end}, 10, 2},
                 {{.type = BreakableConstraint,
                   .frameA = pivot,
                   .frameB = end,
                   .breakForce = 1000,
                   .innerType = GenericConstraint},
                  10,
                  2},
                 {{.type = BreakableConstraint,
                   .frameA = pivot,
                   .frameB = end,
                   .breakForce = 1,
                   .innerType = GenericConstraint},
                  1,
                  2}};
    for (const auto& [setup, y, z] : cases)
    {
        SCOPED_TRACE(setup.type);
        const Ref<hkRigidBody> arm = Make<hkRigidBody>(BodySetup{.shape = MakeCube(1).Get(),
                                                                 .pose = {{0, 0, 0, 1}, {0, 10, 2}},
                                                                 .inertia = {4, 4, 4},
                                                                 .linearDamping = 0.8f,
                                                                 .angularDamping = 0.8f,
                                                                 .deactivatorType = 0});
        world->AddBody(arm.Get());
        const Ref<hkConstraintInstance> joint = Join(world->GetFixedBody(), arm.Get(), setup);
        // Long enough for the damping to bring the swinging arm to rest, as only the final
        // position is compared.
        Run(12);
        EXPECT_NEAR(At(arm).y, y, 0.15f);
        EXPECT_NEAR(At(arm).z, z, 0.15f);
        EXPECT_FALSE(Join(arm.Get(), arm.Get(), setup));
        world->RemoveBody(arm.Get());
        // Removing one body takes its joints off the other as well, and the test then holds the
        // last reference to the joint.
        EXPECT_TRUE(world->GetFixedBody()->GetConstraints().empty());
        EXPECT_EQ(joint->CountReferences(), 1);
    }
}

TEST_F(KitWorld, EachKindOfJointLeavesItsOwnWaysFree)
{
    // The x axis of these frames points down. The body gets a push of 1 m/s along z.
    const Math::Quaternionf down = Quaternion::FromAxisAngle({0, 0, 1}, -Math::HalfPi);
    const Pose top{down, {0, 30, 0}}, middle{down, {0, 0, 0}}, level{{0, 0, 0, 1}, {0, 30, 0}};
    // On the path the body falls freely for 2 seconds, 19.6 metres from 30 to 10.4, while the push
    // along z is held. In the plane it keeps its height and drifts 2 metres. The others stop at
    // their limit or length: 30 - 3, 30 - 0.5 and 30 - 1. The motor only turns it, at 2 radians a
    // second about x.
    const struct
    {
        ConstraintSetup setup;
        float y, z, spin;
    } cases[] = {
        {{.type = CONSTRAINT_TYPE_POINTTOPATH, .frameA = top, .frameB = middle}, 10.4f, 0, 0},
        {{.type = CONSTRAINT_TYPE_POINTTOPLANE, .frameA = top, .frameB = middle}, 30, 2, 0},
        {{.type = CONSTRAINT_TYPE_PRISMATIC, .frameA = top, .frameB = middle, .maxLimit = 3}, 27, 0, 0},
        {{.type = CONSTRAINT_TYPE_STIFFSPRING, .frameA = top, .frameB = middle, .length = 0.5f}, 29.5f, 0, 0},
        {{.type = CONSTRAINT_TYPE_WHEEL, .frameA = level, .frameB = {}, .minLimit = -1}, 29, 0, 0},
        {{.type = CONSTRAINT_TYPE_POWEREDHINGE,
          .frameA = level,
          .frameB = {},
          .motorSpeed = 2,
          .motorForce = 100},
         30,
         0,
         2}};
    for (const auto& [setup, y, z, spin] : cases)
    {
        SCOPED_TRACE(setup.type);
        const Ref<hkRigidBody> body = Add(MakeCube(), {0, 30, 0});
        body->SetDeactivator(nullptr);
        body->SetLinearVelocity({0, 0, 1});
        Join(world->GetFixedBody(), body.Get(), setup);
        Run(2);
        EXPECT_NEAR(At(body).y, y, 0.25f);
        EXPECT_NEAR(At(body).z, z, 0.1f);
        EXPECT_NEAR(body->GetMotion().angularVelocity.x, spin, 0.1f);
        world->RemoveBody(body.Get());
    }
}

TEST_F(KitWorld, APhantomFindsTheNearestPointOfEachBodyInIt)
{
    struct Collector final : hkCdPointCollector
    {
        void AddPoint(hkRigidBody&, const Vector3f& position) override { found.push_back(position); }
        std::vector<Vector3f> found;
    };
    // Each cube's nearest point is half a metre closer than its centre, so the sphere of radius 40
    // reaches the one at 39 (38.5) but not the one at 41 (40.5). The box ends at 21 and has only
    // the first three.
    for (const float x : {0.0f, 3.0f, 20.0f, 39.0f, 41.0f})
    {
        Add(MakeCube(), {x, 5, 0});
    }
    // Its nearest edge is 34.5 metres away along both x and z, about 48.8 in all, so a test of
    // boxes alone would count it wrongly.
    Add(MakeCube(), {35, 5, 35}); // in the sphere's box
    for (const auto& [volume, count] :
         {std::pair{MakeShape<hkSphereShape>(40.0f), 4u}, {MakeShape<hkBoxShape>(Vector3f{21, 1, 1}), 3u}})
    {
        const Ref<hkSimpleShapePhantom> phantom =
            Make<hkSimpleShapePhantom>(volume.Get(), Pose{{0, 0, 0, 1}, {0, 5, 0}}, 0u);
        world->AddPhantom(phantom.Get());
        Collector collector;
        // No step is taken in this test: the phantom finds the bodies as soon as it is in the
        // world.
        phantom->FindBodies(collector);
        // The order in which bodies are found is not relied upon; the checks below go by x.
        std::ranges::sort(collector.found, {}, &Vector3f::x);
        ASSERT_EQ(collector.found.size(), count);
        // The first cube contains the phantom's centre, and its point is expected 0.01 above that
        // centre.
        EXPECT_NEAR(collector.found[0].y, 5.01f, 1e-4f);
        EXPECT_NEAR(collector.found[1].x, 2.5f, 0.01f);
        EXPECT_NEAR(collector.found[2].x, 19.5f, 0.01f);
    }
}

TEST(Packfile, GivesBackWhatWasStoredAndRefusesWhatIsMutated)
{
    const Ref<CompoundShape> all = Make<CompoundShape>();
    for (const Ref<Shape>& child : {MakeDumbbell(), MakePyramid(), MakeShape<hkSphereShape>(2.0f),
                                    MakeShape<CapsuleShape>(Vector3f{0, 0, 0}, Vector3f{0, 0, 7}, 1.0f),
                                    MakeShape<CylinderShape>(Vector3f{0, -5, 0}, Vector3f{0, 0, 0}, 1.0f)})
    {
        all->AddChild(child.Get(), {});
    }
    const Ref<hkRigidBody> body =
        Make<hkRigidBody>(BodySetup{.shape = all.Get(), .pose = {}, .mass = 8, .friction = 0.25f});
    const Ref<hkConstraint> joint = Make<hkConstraint>(
        ConstraintSetup{.type = CONSTRAINT_TYPE_RAGDOLL, .frameA = {}, .frameB = {}, .coneLimit = 0.7f});
    const auto store = [](const hkReferencedObject* object) {
        std::vector<char> bytes;
        hkArrayStreamWriter out(bytes);
        EXPECT_TRUE(WritePackfile(object, out));
        return bytes;
    };
    const auto load = [](const std::vector<char>& bytes, const char* className) {
        void* buffer = MemoryManager().Allocate(int(bytes.size()), 0);
        std::ranges::copy(bytes, static_cast<char*>(buffer));
        const Ref<hkReferencedObject> object = LoadPackfile(buffer, int(bytes.size()), className);
        // The buffer is freed before the object is used, so a loaded object must not point into
        // it.
        MemoryManager().Free(buffer, int(bytes.size()), 0);
        return object;
    };

    for (const hkReferencedObject* object :
         std::initializer_list<hkReferencedObject*>{body.Get(), joint.Get()})
    {
        const char* className = GetClassName(object);
        const std::vector<char> bytes = store(object);
        const Ref<hkReferencedObject> loaded = load(bytes, className);
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->CountReferences(), 1) << "the buffer has let go of it";
        // Storing the loaded object again must give the same bytes, which compares all stored
        // values at once.
        EXPECT_EQ(store(loaded.Get()), bytes);
        // A file that is in order is still refused when it holds another class than the one asked
        // for. The cast further down relies on this.
        EXPECT_FALSE(load(bytes, object == body.Get() ? "hkConstraint" : "hkRigidBody"));

        for (size_t i = 0; i < bytes.size(); ++i)
        {
            std::vector<char> damaged = bytes;
            // Flips seven bits, so the byte is sure to change. Each byte is damaged once, and the
            // file is also cut at each length, from empty to one byte short.
            damaged[i] ^= 0x7F;
            EXPECT_FALSE(load(damaged, className)) << i;
            EXPECT_FALSE(load({bytes.begin(), bytes.begin() + long(i)}, className)) << i;
        }

        // With a checksum that fits, it may pass, but must do no harm.
        Mutator mutator;
        for (int round = 0; round < Mutator::Rounds(2000); ++round)
        {
            std::vector<char> damaged = mutator.Overwrite(bytes);
            // The checksum sits in the four bytes at 16 and covers everything from 20 on. Computed
            // anew, it lets the damage through to the code that reads the contents, which the loop
            // above never reaches.
            const uint32_t checksum = Crc32Update(0, &damaged[20], damaged.size() - 20);
            std::memcpy(&damaged[16], &checksum, sizeof checksum);
            load(damaged, className);
        }
    }
    const Ref<hkReferencedObject> loaded = load(store(body.Get()), "hkRigidBody");
    const BodySetup setup = static_cast<hkRigidBody&>(*loaded).GetSetup();
    EXPECT_EQ(setup.mass, 8);
    EXPECT_EQ(setup.shape->GetBox({}).max, all->GetBox({}).max);

    // Storing such a mass succeeds, as store itself expects; it is the loading that must refuse
    // it.
    for (const float mass : {NAN, INFINITY, 0.0f, -1.0f})
    {
        EXPECT_FALSE(
            load(store(Make<hkRigidBody>(BodySetup{.shape = all.Get(), .pose = {}, .mass = mass}).Get()),
                 "hkRigidBody"))
            << mass;
    }
}
