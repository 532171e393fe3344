// Cinematics of cameras, cuts and fades: played, and as files.

#include "kits/fault/TestLog.h"
#include "nis/curves/PlacementControllers.h"
#include "nis/playback/Player.h"
#include "nis/streams/CameraCutStream.h"
#include "nis/streams/CameraFadeStream.h"
#include "nis/streams/CameraStream.h"
#include "nis/streams/StreamKinds.h"
#include "scene/ScreenFade.h"
#include "scene/ShadowScene.h"
#include "tests/nis/curves/Keys.h"
#include "tests/support/Mutator.h"

using namespace NIS;

namespace
{
/// Notes every cut that falls into a window, as the executors of sounds and triggers do.
struct CutLog final : StreamExecutor, EnvironmentSnapshot, RemainHandler
{
    // Collects the times of the cuts in the window. All three ways of moving through time end
    // here, so a gap or overlap between their windows shows as a missing or doubled time.
    void Note(StreamInstance& instance, float from, float to)
    {
        instance.GetStream().GetInfo().ForEventsInWindow<EventCameraCut>(
            0, from, to, instance.GetPlayer().GetFrameRate(),
            [&](const Event& cut) { times.push_back(cut.time); });
    }
    // A jump counts as passing everything up to the new time. Starting at -1 brings in a cut at 0,
    // since a window leaves out its start.
    void SetTime(float time, StreamInstance& instance) override { Note(instance, -1, time); }
    void SkipToEnd(float from, float to, StreamInstance& instance) override { Note(instance, from, to); }
    void Update(const Step& step, StreamInstance& instance) override
    {
        // Several updates can fall into one frame of the cinematic. Only the one that begins a new
        // frame may report, with a window that starts where the last frame ended.
        if (step.newFrame)
        {
            Note(instance, step.previousFrameTime, step.frameTime);
        }
    }
    void Capture() override { story += "capture "; }
    void Restore() override { story += "restore "; }
    void ProcessRemain(std::span<const SquadRecord>) override { story += "remain "; }

    std::vector<float> times;
    std::string story;
};

/// Four seconds: "near" at x = 1, from 2 s on "far" at x = 2, and black from 3 s on.
class Cameras : public testing::Test, public ScreenFadeHolder
{
protected:
    Cameras()
    {
        RegisterStreamKinds(factories, this);
        player.SetExecutor(CameraStreamInfo::Kind(), std::make_unique<CameraExecutor>());
        player.SetExecutor(CameraCutStreamInfo::Kind(), std::make_unique<CameraCutExecutor>());
        player.SetExecutor(CameraFadeStreamInfo::Kind(), std::make_unique<CameraFadeExecutor>(*this));
        // Keeps the latest camera the player has shown, which the tests then inspect.
        player.GetCamera().onChange = [this](const MathPrim::Camera& camera) { seen = camera; };
        cinematic->framesPerSecond = 30;
        cinematic->endTime = 4;
        AddCamera("near", 1);
        CameraStreamInfo& far = AddCamera("far", 2);
        for (const CameraChannel channel : {FarShadowStart, FarShadowEnd})
        {
            // CreateController returns the slot it made, which is then set. Only "far" gets shadow
            // distances, so the override must come and go with this camera.
            far.GetSlot<FloatController>(far.CreateController(channel, 0))->SetValue(70);
        }
        cuts = Add<CameraCutStreamInfo>().GetSlot(0)->GetChannel();
        AddCut(0, "near");
        // Written in capitals on purpose: the cut must find the camera "far" regardless of case.
        AddCut(2, "FAR");
        fades = &Add<CameraFadeStreamInfo>();
        fades->GetSlot(0)->GetChannel()->AddKey(EventCameraFade::Make(3));
    }

    template<class Info> Info& Add()
    {
        auto stream = std::make_unique<StreamOf<Info>>(cinematic->GetNextStreamId());
        Info& info = stream->GetInfo();
        // The cinematic takes the stream over. The returned reference stays good as long as the
        // stream does.
        cinematic->AddStream(std::move(stream));
        return info;
    }

    CameraStreamInfo& AddCamera(const char* name, float x)
    {
        CameraStreamInfo& info = Add<CameraStreamInfo>();
        info.SetName(name);
        info.GetSlot<TransformController>(0)->SetValue(Matrix43::FromTranslation({x, 0, 0}));
        info.GetSlot<FloatController>(CameraFov)->SetValue(90);
        return info;
    }

    void AddCut(float time, const char* name)
    {
        auto cut = EventCameraCut::Make(time);
        cut->cameraName = name;
        cuts->AddKey(std::move(cut));
    }

    CutLog& LogCuts()
    {
        // The cinematic is taken out before the executor is exchanged and put back afterwards, so
        // that it starts afresh with the new log. The player owns the log, so a reference from an
        // earlier call must not be used after this.
        player.SetCinematic(nullptr);
        player.SetExecutor(CameraCutStreamInfo::Kind(), std::make_unique<CutLog>());
        player.SetCinematic(cinematic);
        return static_cast<CutLog&>(*player.GetExecutor(CameraCutStreamInfo::Kind()));
    }

    Bytes Write(const Cinematic& written)
    {
        return Written([&](Chunky& out) { WriteCinematic(out, written, factories); });
    }

    std::shared_ptr<Cinematic> Read(const Bytes& bytes)
    {
        return ReadFrom(bytes, [&](Chunky& in) { return ReadCinematic(in, factories); });
    }

    ScreenFade* GetScreenFade() override { return &fade; }
    float GetBlack() const { return fade.layers[ScreenFade::ScriptLayer].current[3]; }

    Fault::TestLog log;
    ScreenFade fade;
    // Declared before the player, which is built with it and must be destroyed first.
    StreamManager factories;
    Player player{factories};
    std::shared_ptr<Cinematic> cinematic = std::make_shared<Cinematic>();
    // Points into a stream of the cinematic, as does the pointer to the fades. Neither owns
    // anything.
    Channel* cuts;
    CameraFadeStreamInfo* fades;
    MathPrim::Camera seen;
};
}

TEST_F(Cameras, CutAndFadeAndGiveTheShadowsBack)
{
    // Plays a copy that went through a file, so this also covers writing and reading.
    player.SetCinematic(Read(Write(*cinematic)));
    player.Play();
    player.Update(1);
    EXPECT_EQ(seen.transform.row[3].x, 1);
    // The slot holds 90 degrees, the camera has radians.
    EXPECT_FLOAT_EQ(seen.fov, Math::HalfPi);
    EXPECT_FLOAT_EQ(seen.nearDistance, 0.001f);
    EXPECT_FALSE(ShadowSettings::Get().farMap.override);
    EXPECT_EQ(player.Update(2.5f), Player::Playing);
    EXPECT_EQ(seen.transform.row[3].x, 2);
    EXPECT_EQ(ShadowSettings::Get().farMap.end, 70);
    // The time is 3.5, halfway through a fade that starts at 3 and takes one second. The tolerance
    // allows for the frame the player is on.
    EXPECT_NEAR(GetBlack(), 0.5f, 0.04f);
    EXPECT_EQ(player.Update(1), Player::Ended);
    // The end leaves the screen black but takes back the shadow override.
    EXPECT_EQ(GetBlack(), 1);
    EXPECT_FALSE(ShadowSettings::Get().farMap.override);
}

TEST_F(Cameras, ForTheTransitionsAreThoseOfTheFirstAndTheLastCut)
{
    ASSERT_TRUE(GetEndCamera(*cinematic, seen));
    EXPECT_EQ(seen.transform.row[3].x, 2);
    EXPECT_EQ(seen.nearDistance, 1);
    // The last cut now names no camera. The result is "near" at x = 1, not the camera of the cut
    // before.
    AddCut(3, "nobody");
    ASSERT_TRUE(GetEndCamera(*cinematic, seen));
    EXPECT_EQ(seen.transform.row[3].x, 1);
    EXPECT_FALSE(GetStartCamera(Cinematic(), seen));
}

TEST_F(Cameras, NoEventIsLostOrPlayedTwice)
{
    for (int frame = 1; frame <= 120; ++frame)
    {
        // Even frames get a cut exactly on the frame, odd ones 0.4 of a frame earlier: frame 1 at
        // 0.6 / 30 = 0.02 s, frame 2 at 2 / 30 s. The last falls on the end at 4 s, and the one of
        // frame 60 shares its time with the cut to "FAR".
        AddCut((float(frame) - 0.4f * float(frame % 2)) / 30, "");
    }
    std::vector<float> all;
    std::ranges::transform(cuts->GetKeys(), std::back_inserter(all), &Event::time);
    // Starts on a frame, between frames, just before the end and before zero. Cuts earlier than
    // the start must be noted as well.
    for (const float start : {0.0f, 0.21f, 3.98f, -0.7f, -2.0f})
    {
        cinematic->startTime = start;
        // At 7 a second one update spans several frames of the cinematic, at 144 several updates
        // fall into one.
        for (const float rate : {7, 30, 60, 144})
        {
            // Skips at once, on the way, or after the end has been reached, where Skip must add
            // nothing.
            for (const int skipAfter : {0, 1, 11, 9999})
            {
                const CutLog& noted = LogCuts();
                player.Play();
                for (int i = 0; i < skipAfter && player.Update(1 / rate) == Player::Playing; ++i)
                {
                }
                player.Skip();
                EXPECT_EQ(noted.times, all)
                    << start << ", " << rate << " a second, skipped after " << skipAfter;
            }
        }
    }

    cinematic->startTime = 0;
    const CutLog& noted = LogCuts();
    // 1.02 * 30 = 30.6, which is also where the cut of frame 31 lies. It must be noted once, by
    // the jump or by the play that follows.
    player.SetTime(1.02f); // nearer to the frame after it
    player.Play();
    player.Update(9);
    EXPECT_EQ(noted.times, all);

    // 3.99 * 30 = 119.7, so the end rounds to frame 120 and its cut at 4 s still counts.
    cinematic->endTime = 3.99f; // nearer to the last frame
    for (const bool skips : {false, true})
    {
        const CutLog& last = LogCuts();
        player.Play();
        // The cast gives both branches the type void, which the conditional operator needs.
        skips ? player.Skip() : void(player.Update(9));
        EXPECT_EQ(last.times, all) << skips;
    }
}

TEST_F(Cameras, WhatWasCapturedIsRestoredOnceHoweverItEnds)
{
    const CutLog& noted = LogCuts();
    player.Stop(); // before it began
    player.Stop();
    player.Play();
    player.Pause();
    player.Update(9);
    player.Play();
    player.SetCinematic(nullptr);
    // The two stops before the first play leave no trace. The first run hands over what remains
    // before it restores, while the second, dropped with its cinematic, only restores.
    EXPECT_EQ(noted.story, "capture remain restore capture restore ");
}

TEST_F(Cameras, AFadeGoesOnFromTheColourOfTheLastOne)
{
    auto back = EventCameraFade::Make(5);
    back->colour = 0;
    back->duration = 2;
    fades->GetSlot(0)->GetChannel()->AddKey(std::move(back));
    // The top byte is the opacity. The first fade is complete by 4 and holds until the next begins
    // at 5; that one is halfway at 6 and clear at 7.
    EXPECT_EQ(fades->ComputeFadeColour(4.5f) >> 24, 0xFFu);
    EXPECT_NEAR(fades->ComputeFadeColour(6) >> 24, 0x80, 1);
    EXPECT_EQ(fades->ComputeFadeColour(7), 0u);
}

TEST_F(Cameras, CardsFadeAndTheLaterOneOfAnImageWins)
{
    for (const float time : {1.0f, 4.0f})
    {
        // Both cards use the same image, spelt in different case. The first ends at an alpha of 1
        // / 4 = 0.25, the second at 1.
        auto event = EventCameraCard::Make(time);
        event->cards = {
            {.texture = time > 1 ? "TITLE" : "title", .startAlpha = 0, .endAlpha = time / 4, .fadeTime = 2}};
        fades->GetSlot(1)->GetChannel()->AddKey(std::move(event));
    }
    EXPECT_TRUE(fades->CollectCards(1).empty());
    // One of two seconds has passed, so the alpha is half of 0.25. The collected card carries its
    // current alpha in endAlpha.
    EXPECT_EQ(fades->CollectCards(2).at(0).endAlpha, 0.125f);
    ASSERT_EQ(fades->CollectCards(9).size(), 1u);
    EXPECT_EQ(fades->CollectCards(9).at(0).endAlpha, 1);
}

TEST_F(Cameras, OfOldFilesBecomeControllers)
{
    CurveChannel x;
    AddKeys(x, {{0, 0}, {2, 8}});
    StreamContainer connections;
    connections.maps[0][GetKeyDictionary().GetKey("aim")] = {5};
    const Bytes old = Written([&](Chunky& out) {
        out.WriteFolderChunk(dbChannel("CMRA"), 1001);
        out.WriteDataChunk(DataChunkId, 1001);
        out.WriteU32(7);
        out.WriteString("old");
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("AllC"), 1000);
        // The unknown channel comes first, so skipping it must leave the reader at the right place
        // for those after it.
        for (const char* name : {"Unknown", "CameraTranslate", "FarClipPlane"})
        {
            out.WriteFolderChunk(dbChannel("Chan"), 1000);
            out.WriteDataChunk(dbChannel("HEAD"), 1000);
            out.WriteString(name);
            out.WriteU32(0);
            out.PopChunk();
            x.Save(out);
            out.PopChunk();
        }
        out.PopChunk();
        out.WriteFolderChunk(dbChannel("Conn"), 1000);
        connections.Save(out);
        out.PopChunk();
        out.PopChunk();
    });
    const auto stream = ReadFrom(old, [](Chunky& in) { return CameraStreamFactory().Load(in); });
    // The old curve runs from 0 to 8 in two seconds, so it is at 4 after one.
    EXPECT_NEAR(stream->GetTransformController()->EvaluatePosition(1).x, 4, 1e-4f);
    EXPECT_EQ(dynamic_cast<LookAtController&>(stream->GetTransformController()->GetRotation()).target, 5u);
    // The result is 3600, although the stored curve has 0 at this time.
    EXPECT_EQ(stream->GetInfo().GetSlot<FloatController>(CameraFar)->Evaluate(0), 3600);

    const CameraStreamFactory factory;
    const auto copy = factory.CreateStream(7, *factory.CreateBlueprint(*stream));
    // Copy and original are compared by their saved bytes, which covers whatever the factory
    // stores.
    EXPECT_EQ(Written([&](Chunky& out) { factory.Save(out, *copy); }),
              Written([&](Chunky& out) { factory.Save(out, *stream); }));
    // A factory refuses to clone a stream of another kind.
    EXPECT_EQ(CameraCutStreamFactory().CloneStream(8, *stream), nullptr);
}

TEST_F(Cameras, FilesThatCannotBePlayedAreRefused)
{
    cinematic->squadRecords = {{"first", "sbps\\tank", "help", 1}};
    EXPECT_EQ(Read(Write(*cinematic))->squadRecords.at(0).sGroupName, "help");
    for (const float end : {-1.0f, NAN, 1e30f})
    {
        cinematic->endTime = end;
        EXPECT_THROW(Read(Write(*cinematic)), Chunky::Exception) << end;
    }
    // Valid again, so that the next refusal can only come from the frame rate.
    cinematic->endTime = 4;
    cinematic->framesPerSecond = 0;
    EXPECT_THROW(Read(Write(*cinematic)), Chunky::Exception);
}

TEST_F(Cameras, MutatedFilesAreRefusedOrPlayToTheirEnd)
{
    const Bytes whole = Write(*cinematic);
    Mutator mutator;
    int refused = 0;
    for (int i = 0; i < Mutator::Rounds(3000); ++i)
    {
        const Bytes damaged = mutator.Mutate(whole);
        try
        {
            // If reading throws, the player keeps the cinematic it had. A file that is accepted
            // must also play and skip; an exception of another type fails the test.
            player.SetCinematic(Read(damaged));
            player.Play();
            player.Update(0.5f);
            player.Skip();
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    }
    // Both bounds matter: too few refusals would mean the damage goes unnoticed, too many that
    // hardly any damaged file gets as far as being played.
    EXPECT_GT(refused, 500);
    EXPECT_LT(refused, Mutator::Rounds(2900));
}
