/*
 * Checks controllers that yield positions, rotations and values over time, alone, nested and
 * linked to each other. Placements acts as the source through which links and look-ats find other
 * streams by id, and it registers itself in the global ControllerTable. Saving to bytes is the
 * main means of comparison for loaded and cloned controllers. The last test binds event channels
 * and noise functions to a position.
 */
#include "Keys.h"
#include "kits/fault/TestLog.h"
#include "nis/curves/ChannelList.h"
#include "nis/curves/FloatControllers.h"
#include "nis/curves/PlacementControllers.h"

using namespace NIS;

namespace
{
/// Streams 1 and 2, each a link that has no parent yet.
class Placements : public testing::Test, public TransformSource
{
protected:
    Placements()
    {
        for (auto& stream : streams)
        {
            stream = ControllerTable::ConvertController(*ControllerTable::NewPRSController(),
                                                        ControllerKind::Link);
        }
        ControllerTable::SetStreams(this);
    }
    // The table holds a pointer to this fixture, so it has to be reset before the fixture goes
    // away.
    ~Placements() override { ControllerTable::Reset(); }

    // Ids start at 1, and the cast holds because the constructor converts both streams to links.
    LinkController& Get(uint32_t id) const { return static_cast<LinkController&>(*streams[id - 1]); }

    const TransformController* FindTransformController(uint32_t id) const override
    {
        // Any other id, 0 included, finds nothing; the tests use 0 for no target and no parent.
        return id == 1 || id == 2 ? &Get(id) : nullptr;
    }

    LinkController& Place(uint32_t id, const Math::Vector3f& position, uint32_t watched)
    {
        Get(id).InitChannels();
        Get(id).GetPosition().SetValue(position);
        Get(id).GetRotation().SetValue(Math::IdentityQuaternion);
        static_cast<LookAtController&>(Get(id).GetRotation()).target = watched;
        return Get(id);
    }

    std::unique_ptr<Controller> streams[2];
};

void FillCurves(Controller& controller, float& value)
{
    if (auto* curve = dynamic_cast<CurveController*>(&controller))
    {
        curve->InitChannel(KeyOf("v"), -99, 99);
        // The running value makes each curve different: the first gets 1 and -1, the second 2 and
        // -2. Curves swapped by loading or cloning would therefore change the saved bytes.
        AddKeys(*curve->GetChannel(), {{0, ++value}, {2, -value}});
    }
    for (uint32_t i = 0; i < controller.GetChildCount(); ++i)
    {
        FillCurves(*controller.GetChild(i), value);
    }
}
}

TEST(Controllers, OfAllKindsComeBackFromTheirChunksAndFromCopies)
{
    for (int kind = 0; kind < 12; ++kind)
    {
        const std::unique_ptr<Controller> controller = ControllerTable::NewController(ControllerKind(kind));
        float value = 0;
        FillCurves(*controller, value);
        const Bytes bytes = Saved(*controller);
        const std::unique_ptr<Controller> loaded = ReadFrom(bytes, ControllerTable::LoadController);
        EXPECT_EQ(Saved(*loaded), bytes) << kind;
        // A loaded controller gets a fresh, higher id, yet its bytes are equal, so the id is not
        // part of what is saved.
        EXPECT_GT(loaded->GetId(), controller->GetId());
        const std::unique_ptr<Controller> copy = ControllerTable::CloneController(*controller, true, 1);
        EXPECT_EQ(Saved(*copy), bytes) << kind;
        EXPECT_TRUE(!copy->GetChild(0) || copy->GetChild(0)->GetId() == controller->GetChild(0)->GetId());
    }
    EXPECT_EQ(ControllerTable::NewController(ControllerKind(12)), nullptr);
}

TEST(Controllers, WithChildrenOfTheWrongKindOrWithoutEndAreRefused)
{
    const Bytes wrongChildren = Written([](Chunky& out) {
        out.WriteFolderChunk(dbChannel("PRSC"), 1000);
        ControllerTable::NewFloatController()->Save(out);
        out.PopChunk();
    });
    EXPECT_THROW(ReadFrom(wrongChildren, ControllerTable::LoadController), Chunky::Exception);

    std::unique_ptr<Controller> nested = ControllerTable::NewFloatController();
    // Wraps the float controller in 20 layers. Each layer is valid by itself, so it is the depth
    // that makes the loader give up.
    for (int i = 0; i < 20; ++i)
    {
        std::unique_ptr<Controller> outer = ControllerTable::NewController(ControllerKind::FloatNoise);
        ASSERT_TRUE(outer->SetChild(0, std::move(nested)));
        nested = std::move(outer);
    }
    EXPECT_THROW(ReadFrom(Saved(*nested), ControllerTable::LoadController), Chunky::Exception);
}

TEST(CurveController, PutsANewKeyOnTheCurveAndChangesAnOldOne)
{
    const auto curve = ControllerTable::NewCurve("v", -99, 99);
    AddKeys(*curve->GetChannel(), {{0, 0}, {4, 8}});
    // No key exists at 2, so the new one takes the curve's value there, 8 * 2 / 4 = 4, and the 50
    // is ignored. The shape stays as it was.
    curve->SetKey(2, 50);
    EXPECT_NEAR(curve->Evaluate(1), 2, 1e-4f);
    EXPECT_NEAR(curve->Evaluate(2), 4, 1e-4f);
    // Close enough to the key at 2 to change that key to 7, which the offset then raises to 8. No
    // key is added, so the collected times hold 2 just once, sorted in with those already there.
    curve->SetKey(2.00005f, 7);
    curve->OffsetValues(1);
    EXPECT_EQ(curve->Evaluate(2), 8);
    KeyTimes times{3, 2};
    curve->CollectKeyTimes(times);
    EXPECT_EQ(times, (KeyTimes{0, 2, 3, 4}));
}

TEST(Transform, GivesBackWhatItWasSetToAndMovesAsAWhole)
{
    const Math::Matrix43f place = Matrix43::Make(EulerXYZToMatrix({0.3f, -2, 1}), {1, 2, 3});
    const auto transform = ControllerTable::NewTransform();
    transform->SetValue(place);
    transform->TransformKeys(Matrix43::FromTranslation({10, 0, 0}));
    const Math::Matrix43f moved = transform->Evaluate(5);
    EXPECT_PLACE(moved.row[0], place.row[0]);
    EXPECT_PLACE(moved.row[1], place.row[1]);
    EXPECT_PLACE(moved.row[3], 11, 2, 3);
    // At a quarter turn about y, the x and z angles turn about the same axis and cannot be told
    // apart; zero is expected for both.
    EXPECT_PLACE(MatrixToEulerXYZ({{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}}), 0, Math::HalfPi, 0);
    // Shifts the second angle by whole turns until it is within 180 degrees of the first: 350 +
    // 360 = 710 for 730. At exactly 180 it shifts no further, so 190 stays and 0 becomes 360, not
    // 720.
    EXPECT_EQ(UnwrapAngle(10, 190), 190);
    EXPECT_EQ(UnwrapAngle(730, 350), 710);
    EXPECT_EQ(UnwrapAngle(540, 0), 360);
}

TEST_F(Placements, ALookAtFacesItsTargetAndRolls)
{
    Place(2, {0, 0, 10}, 0);
    // Row 2 points at the target along z, and the 90 degrees roll about that line, taking row 0
    // from x to y.
    Place(1, {0, 0, 0}, 2).RotateKeys({0, 0, 90}, Math::IdentityQuaternion);
    EXPECT_PLACE(Get(1).Evaluate(0).row[0], 0, 1, 0);
    EXPECT_PLACE(Get(1).Evaluate(0).row[2], 0, 0, 1);
}

TEST_F(Placements, ALinkStaysWhereItsParentWasWhenItLetGo)
{
    AddKeys(*Place(2, {0, 0, 0}, 0).GetPosition().GetChild(1)->GetChannel(), {{0, 0}, {10, 10}});
    // Each link names a parent and the time it takes hold: stream 2 from 0, none from 4. The
    // parent's y equals the time, so at 6 the child still has the 4 it had on letting go.
    Place(1, {0, 0, 0}, 0).links = {{2, 0}, {0, 4}};
    EXPECT_PLACE(Get(1).EvaluatePosition(2), 0, 2, 0);
    EXPECT_PLACE(Get(1).EvaluatePosition(6), 0, 4, 0);
}

TEST_F(Placements, ThatWatchAndCarryEachOtherComeToAnEnd)
{
    Place(1, {0, 0, 0}, 2);
    Place(2, {5, 0, 0}, 1);
    EXPECT_PLACE(Get(1).Evaluate(0).row[2], 1, 0, 0);
    EXPECT_PLACE(Get(2).Evaluate(0).row[2], -1, 0, 0);
    // Each now carries the other, which has no true position. The evaluation must only return with
    // a bounded result instead of recursing for ever.
    Get(1).links = {{2, 0}};
    Get(2).links = {{1, 0}};
    EXPECT_LT(Math::Length(Get(1).Evaluate(0).row[3]), 20);
}

TEST(ChannelList, PutsNoiseOnAPositionUnlessItHasNoStrength)
{
    const auto transform = ControllerTable::NewTransform();
    ChannelList list;
    for (int axis = 0; axis < 2; ++axis)
    {
        AddKeys(list.AddChannel(EventKind::CurveKey, 0, axis), {{0, 50}});
        list.GetFunctions(0, axis).push_back(std::make_unique<FunctionNoise>());
    }
    // Only the x noise gets a strength, 2. The y noise has no key for it, so y must stay at
    // exactly 50.
    AddKeys(static_cast<FunctionNoise&>(*list.GetFunctions(0, 0)[0]).curve, {{0, 2}});
    BindVectorChannels(list, 0, transform->GetPosition());
    BindNoiseFunctions(list, transform->GetPosition());
    EXPECT_FLOAT_EQ(transform->EvaluatePosition(1).x, 50 + 2 * ValueNoise(0, 0.05f, 1));
    EXPECT_EQ(transform->EvaluatePosition(1).y, 50);
}
