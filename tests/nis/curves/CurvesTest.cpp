/*
 * Checks curves, channels, events and their helpers, each test building its own small objects and
 * comparing the outcome with values worked out by hand. Curves are filled through AddKeys and read
 * with EvaluateCurve. Tests of stored data go through Written, Saved and ReadFrom, so they compare
 * whole byte arrays or look at what a load makes of them.
 */
#include "Keys.h"
#include "kits/fault/TestLog.h"
#include "nis/curves/ChannelList.h"
#include "nis/curves/CommandList.h"
#include "nis/curves/CurveEvaluation.h"
#include "renderanim/anim/Clip.h"

using namespace NIS;

TEST(Curve, RunsBetweenItsKeysAsTheirModesSay)
{
    // The keys are (1, 0) and (3, 10), and values are cut off at 9. Linear at 1.5 is a quarter of
    // the way: 2.5. Free eases with flat ends: 3 * 0.0625 - 2 * 0.015625 = 0.15625, times 10. Zero
    // stays at 0 up to the key at 3, whose 10 becomes 9. Before the first key its value holds,
    // after the last key that one's, and NAN must give 0.
    const struct
    {
        uint32_t mode;
        float time, value;
    } cases[] = {{EventCurveKey::Linear, 1.5f, 2.5f},  {EventCurveKey::Free, 2, 5},
                 {EventCurveKey::Free, 1.5f, 1.5625f}, {EventCurveKey::Zero, 2.9f, 0},
                 {EventCurveKey::Zero, 3, 9},          {EventCurveKey::Linear, -5, 0},
                 {EventCurveKey::Linear, 50, 9},       {EventCurveKey::Linear, NAN, 0}};
    for (const auto& [mode, time, value] : cases)
    {
        CurveChannel curve(-1, 9);
        AddKeys(curve, {{1, 0}, {3, 10}}, mode);
        EXPECT_NEAR(EvaluateCurve(&curve, time), value, 1e-4f) << mode << " at " << time;
    }
}

TEST(Curve, ObeysItsFlagsAndTakesTheLastKeyOfOneTime)
{
    CurveChannel curve(-1, 9);
    EXPECT_EQ(EvaluateCurve(&curve, 0), -1);
    // Two keys share time 2, and the one added later, with value 4, decides there.
    AddKeys(curve, {{1, 2}, {2, 3}, {2, 4}, {3, 5}});
    EXPECT_EQ(EvaluateCurve(&curve, 2), 4);
    // The first key's 2 now holds at 2.5 too, although the keys around that time say 4 and 5. Past
    // the last key its own 5 still counts.
    curve.holdFirstValue = true;
    EXPECT_EQ(EvaluateCurve(&curve, 2.5f), 2);
    EXPECT_EQ(EvaluateCurve(&curve, 4), 5);
    // Outside the keys the curve now gives -1, as it did when it was empty, instead of the nearest
    // key's value.
    curve.noValueBeforeFirstKey = curve.noValueAfterLastKey = 1;
    EXPECT_EQ(EvaluateCurve(&curve, 0), -1);
    EXPECT_EQ(EvaluateCurve(&curve, 4), -1);
}

TEST(Curve, BezierSegmentsNeverTurnBackInTime)
{
    // The segment is one second long. Handles much longer than that could fold the curve back, so
    // that one moment would have several values.
    for (const float handle : {0.3f, 1.0f, 2.5f, 3.6f, 30.0f})
    {
        CurveChannel curve(-100, 100);
        curve.bezierSegments = true;
        for (const float at : {0.0f, 1.0f})
        {
            auto key = EventCurveKey::Make(at);
            key->value = at;
            key->outTangent = {handle, 0};
            key->inTangent = {1, 0};
            key->inMode = key->outMode = 7;
            curve.AddKey(std::move(key));
        }
        // The segment rises from 0 to 1, so even the first sample must lie above 0 and each later
        // one above its predecessor.
        float before = 0;
        for (float time = 0.02f; time < 1; time += 0.02f)
        {
            const float value = EvaluateCurve(&curve, time);
            EXPECT_GT(value, before) << handle << " at " << time;
            before = value;
        }
        EXPECT_GT(before, 0.8f);
    }
}

TEST(Polynomial, HasItsRootsInOrderAndWithinTheInterval)
{
    // Coefficients start with the constant term: -6 + 11x - 6x² + x³.
    const float cubic[] = {-6, 11, -6, 1}, nothing[] = {0, 0, 0, 0}; // roots 1, 2 and 3
    float roots[4];
    ASSERT_EQ(SolvePolynomial(cubic, {0, 4, true, true}, roots), 3);
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_NEAR(roots[i], i + 1, 1e-4f);
    }
    // With both ends left out, the roots 1 and 3 drop away and only 2 remains.
    EXPECT_EQ(SolvePolynomial(cubic, {1, 3, false, false}, roots), 1);
    // Each x solves the zero polynomial, so the count is -1 to tell this from having no roots.
    EXPECT_EQ(SolvePolynomial(nothing, {0, 1, true, true}, roots), -1);
}

TEST(Channel, KeepsItsKeysInOrder)
{
    Channel channel(EventKind::Bool);
    uint32_t id = 0;
    // Ids 1 to 4 go to times 1, 5, 0 and 6, so the order by time becomes 3, 1, 2, 4.
    for (const float time : {1, 5, 0, 6})
    {
        channel.AddKey(Event::Create(EventKind::Bool, ++id, time));
    }
    EXPECT_EQ(channel.AddKey(Event::Create(EventKind::Bool, 2, 9)), -1) << "the id is taken";
    EXPECT_EQ(channel.AddKey(Event::Create(EventKind::Sound, 20, 9)), -1);
    // The key at 0 moves to 5 and lands before the key already there, giving the times 1, 5, 5, 6.
    // A newly added key goes behind its equals instead, hence index 3 below.
    EXPECT_EQ(channel.MoveKey(0, 5), 1u) << "not past a key of the same time";
    EXPECT_EQ(channel.AddKey(Event::Create(EventKind::Bool, 9, 5)), 3);
    EXPECT_EQ(channel.KeyAtTime(6.00005f), 4);
    EXPECT_EQ(channel.KeyAtTime(5.5f), -1);
    // The window leaves out its start and includes its end: the three keys at 5 count, the one at
    // 1 does not. A window running backwards is empty.
    EXPECT_EQ(channel.GetKeysInWindow(1, 5, 30).size(), 3u);
    EXPECT_EQ(channel.GetKeysInWindow(5, 1, 30).size(), 0u);
}

TEST(Channel, DropsOnlyKeysThatChangeNothing)
{
    const Fault::TestLog log;
    // The straight line has 1 at the middle key. Being off by 0.005 makes that key redundant,
    // being off by 0.02 keeps it.
    for (const auto& [middle, left] : {std::pair{1.005f, 2u}, {1.02f, 3u}})
    {
        CurveChannel curve(-9, 9);
        AddKeys(curve, {{0, 0}, {1, middle}, {2, 2}});
        curve.Reduce();
        EXPECT_EQ(curve.GetKeyCount(), left);
        // When the middle key goes, the first key's tangent must span the wider gap of 2 seconds.
        EXPECT_EQ(curve.GetKey(0).outTangent.x, left == 2 ? 2 : 1);
    }
    EXPECT_TRUE(log.Contains("1 Keyframes of 3 are redundant"));
}

TEST(Channel, TakesNoKeysOfAnotherKindFromAFile)
{
    Channel sounds(EventKind::Sound), cuts(EventKind::CameraCut);
    sounds.AddKey(EventSound::Make(1));
    ReadFrom(Saved(sounds), [&](Chunky& in) { cuts.Load(in); });
    EXPECT_EQ(cuts.GetKeyCount(), 0u);
}

TEST(Events, ComeBackFromTheirChunksAndFromCopies)
{
    const Fault::TestLog log;
    const CommandList commands = {
        {3, "a", "b", {{"r", FloatProperty, 2.5f}, {"s", SecondStringProperty, std::string("x")}}},
        {1, "", "", {{"ball", SphereProperty, MathPrim::Spheref{{1, 2, 3}, 4}}, {"odd", 9, {}}}}};
    std::vector<std::unique_ptr<Event>> events;
    // Returns the concrete type so that a field can be set in the same statement. The reference
    // outlives growth of the vector, because the event itself stays on the heap.
    const auto add = [&]<class T>(std::unique_ptr<T> event) -> T& {
        return static_cast<T&>(*events.emplace_back(std::move(event)));
    };
    add(EventAnimCmd::Make(1)).command = std::make_unique<raclip::SetEventCmd>(1, dca::GetKey("Fire"));
    add(EventCameraCut::Make(2)).cameraName = "wide";
    add(EventCurveKey::Make(3)).inTangent = {-2, 5};
    add(EventBool::Make(4)).value = false;
    add(EventCameraFade::Make(5)).duration = 7;
    add(EventTrigger::Make(6)).advanceTime = 3;
    add(EventSound::Make(7)).soundName = "nis/intro";
    add(EventSimTrigger::Make(8)).commands = commands;
    add(EventKeyValue::Make(9)).value = GetKeyDictionary().GetKey("on");
    add(EventCameraCard::Make(10)).cards = {{"a", {1, 2}, {3, 4}, 5, 6, 7}, {"b"}};
    add(EventSimPointTrigger::Make(11)).commands = commands;
    add(EventVesk::Make(12)).scriptName = "Go()";
    add(EventExplosion::Make(13)).commands = commands;
    add(EventAnimation::Make(14)).blendOut = 2;
    add(EventAmbientLight::Make(15)).entries = {{"sky", 7, 1, 2}};
    add(EventMovie::Make(16)).movieValue = 1;
    add(EventFog::Make(17)).secondGradient = {{0.5f, 9}};
    for (const std::unique_ptr<Event>& event : events)
    {
        const Bytes bytes = Saved(*event);
        const auto loaded = ReadFrom(bytes, [&](Chunky& in) { return Event::Load(event->GetKind(), in); });
        EXPECT_EQ(Saved(*loaded), bytes) << int(event->GetKind());
        EXPECT_EQ(Saved(*event->Clone(1)), bytes) << int(event->GetKind());
        // The event must differ from a fresh one of its kind. Otherwise the two checks above would
        // pass even if the changed field were not saved.
        EXPECT_NE(Saved(*Event::Create(event->GetKind(), 1, event->time)), bytes);
    }
    // A time beyond the latest one is cut back to it.
    EXPECT_EQ(EventBool::Make(2000)->time, LatestEventTime);
}

TEST(Events, AreReadByTheirStoredVersion)
{
    const auto load = [](EventKind kind, const char* id, std::initializer_list<float> values) {
        const Bytes bytes = Written([&](Chunky& out) {
            out.WriteFolderChunk(dbChannel(id), 2000);
            WriteFloats(out, 2000, values);
            out.PopChunk();
        });
        return ReadFrom(bytes, [&](Chunky& in) { return Event::Load(kind, in); });
    };
    // The duration is the last of the five floats.
    EXPECT_EQ(load(EventKind::CameraFade, "CAMF", {1, 0, 8, 9, 4})->As<EventCameraFade>()->duration, 4);
    EXPECT_EQ(load(EventKind::Trigger, "TRIG", {1, 0, 0})->As<EventTrigger>()->scale, 1);
    EXPECT_EQ(load(EventKind::CameraCut, "CAMC", {1})->As<EventCameraCut>()->cameraName, "");
    EXPECT_THROW(load(EventKind::CameraCut, "CAMC", {NAN}), Chunky::Exception);
}

TEST(Noise, IsSmoothAndTheSameEachTime)
{
    // Two points on either side of 1.5 must give nearly equal values, so there is no jump there.
    EXPECT_NEAR(ValueNoise(5, 0.5f, 1.4999f), ValueNoise(5, 0.5f, 1.5f), 1e-3f);
    EXPECT_NE(ValueNoise(5, 0.5f, 1.2f), ValueNoise(6, 0.5f, 1.2f));
    EXPECT_EQ(ValueNoise(5, 0, 1), 0);
}
