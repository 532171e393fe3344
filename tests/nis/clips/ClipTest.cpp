/*
 * Records animated entities into clips, saves them to files and plays them back, comparing the
 * outcome with what was recorded. The fixture supplies a soldier with countable actions and
 * installs the recorder; RecordWalk produces the autosaved clip that playback and mutation tests
 * start from. Tracks must be added before recording starts, and the clock must advance before the
 * actions that a test wants to see after time 0. Other tests cover what the recorder leaves out, a
 * failed save, and damaged or cut files.
 */
#include "kits/vault/Chunky.h"
#include "nis/clips/NISClip.h"
#include "nis/clips/NISRecorder.h"
#include "tests/simvis/VisualTest.h"
#include "tests/support/Mutator.h"

namespace
{
using dca::GetKey;
using raclip::CmdBase;

struct Shots : dca::CommandFunction
{
    explicit Shots(int& counted) : count(counted) {}
    unsigned GetParameterCount() const override { return 0; }
    const char* GetParameterName(unsigned) const override { return ""; }
    void Execute(const dca::CommandParameters&, float, dca::Context*, dca::Data*) override { ++count; }
    int& count;
};

class ClipTest : public VisualTest
{
protected:
    ClipTest()
    {
        AddCounter(*soldier, "shots");
        AddCounter(*soldier, "UI\\ring");
        AddAction("take aim", {MakeCommand("setstate", {"Posture", "aim"})});
        // The function keeps a reference to the fixture's count, so it must not run once the
        // fixture is gone. Each "shoot" action, live or played back, raises that count by one.
        dca::CommandBPDatabase::Instance()->RegisterFunction("sound_attach", std::make_unique<Shots>(shots));
        AddAction("shoot", {MakeCommand("sound_attach", {})});
        NISRecorder::Install(8);
    }

    static NISRecorder& Recorder() { return *NISRecorder::Find(); }

    /// A soldier who walks from x = 0 to 4 in half a second, shoots at each step, takes aim and is hurt.
    void RecordWalk()
    {
        EntityAnimator* walker = Make();
        Recorder().FindOrAddTrack(Of(walker));
        Recorder().StartRecording();
        for (int frame = 1; frame <= 4; ++frame)
        {
            AnimatorDispatch::Get()->Update(Frame);
            Move(walker, {float(frame), 0, 20});
            Start(walker, "shoot");
        }
        // Half a frame more puts the last changes between two whole frames, at 0.5625 s if four
        // frames make half a second.
        AnimatorDispatch::Get()->Update(Frame / 2);
        Start(walker, "take aim");
        walker->SetVariable(GetKey("Health"), 0.5f, true);
        Recorder().AutoSave();
        // The walker has to go after the save, because FindPlayed takes the first object in the
        // manager and would otherwise find the original.
        Destroy(walker);
        Show();
    }

    // Gives null when the manager is empty or its first object is not an AnimatorVisual, so it is
    // meaningful only while nothing else is shown.
    static AnimatorVisual* FindPlayed()
    {
        const auto& objects = Viz::Manager::Get()->GetObjects();
        return objects.empty() ? nullptr : dynamic_cast<AnimatorVisual*>(objects.front());
    }

    // Leaves out commands at time 0, so that a test sees only what happened after the clock first
    // moved.
    static std::vector<CmdBase::Kind> GetKindsAfterStart(const ClipTrack& track)
    {
        std::vector<CmdBase::Kind> kinds;
        for (const auto& command : track.commands)
        {
            if (command->GetTime() > 0)
            {
                kinds.push_back(command->GetKind());
            }
        }
        return kinds;
    }

    int shots = 0;
    // Files written here are the ones that paths starting with "log:" refer to.
    TempFolder logs{"log"};
};

TEST_F(ClipTest, WhatWasRecordedPlaysAgainAtAnyFrameRate)
{
    RecordWalk();
    EXPECT_TRUE(log.Contains("Clip 'log:autosave.clip' auto-saved"));
    NISClip clip(*AnimatorDispatch::Get());
    ASSERT_TRUE(clip.Bind("log:autosave.clip"));
    for (const int rate : {7, 60, 144})
    {
        // Recording has already counted four shots, and each playback adds its own, so the count
        // starts over for each rate.
        shots = 0;
        clip.Play();
        // Plays one full second, well past the end of the walk, so the final values must hold
        // until Stop. At 7 frames a second the fourth step ends at 0.571 s and passes both the
        // last shot at 0.5 s and the changes at 0.5625 s; neither may be lost or run twice.
        for (int frame = 0; frame < rate; ++frame)
        {
            clip.Update(1 / float(rate));
            Show();
        }
        const AnimatorVisual* played = FindPlayed();
        ASSERT_TRUE(played) << rate;
        EXPECT_FLOAT_EQ(played->GetTransform().row[3].x, 4);
        EXPECT_EQ(played->GetData().GetVariable(GetKey("Health")), 0.5f);
        EXPECT_EQ(shots, 4);
        EXPECT_EQ(played->GetData().GetState(GetKey("Posture")), GetKey("aim"));
        EXPECT_FALSE(played->saved);

        clip.Stop();
        Show();
        EXPECT_FALSE(FindPlayed());
    }
}

TEST_F(ClipTest, TheRecorderLeavesOutWhatMeansNothingLater)
{
    EntityAnimator *actor = Make(), *partner = Make(), *stranger = Make({9, 0, 20});
    const ClipTrack& track = Recorder().FindOrAddTrack(Of(actor));
    Recorder().FindOrAddTrack(Of(partner));
    actor->SetEvent(GetKey("too early"));
    Recorder().StartRecording();
    AnimatorDispatch::Get()->Update(Frame);

    actor->StopAction(Start(actor, "UI\\ring"));
    Start(actor, "object_collision");
    actor->SetState(GetKey("Posture"), GetKey(""), 0);
    stranger->SetEvent(GetKey("Hit"));
    actor->StopAction(Start(actor, "shots"));
    actor->SetTargetVisual(GetKey("target"), partner);
    // The stranger has no track that a clip could refer to, so its position, x = 9, is recorded as
    // a target transform. The partner has a track and stays a target visual.
    actor->SetTargetVisual(GetKey("target"), stranger);
    Move(actor, {1, 0, 20});
    // Two moves at the same time share one key, and the later one wins: the keys are the one from
    // the start and one with x = 2.
    Move(actor, {2, 0, 20});

    EXPECT_EQ(GetKindsAfterStart(track),
              (std::vector{CmdBase::StartActionKind, CmdBase::StopActionKind, CmdBase::SetTargetVisualKind,
                           CmdBase::SetTargetTransformKind}));
    EXPECT_EQ(dynamic_cast<raclip::SetTargetTransform&>(*track.commands.back()).transform.row[3].x, 9);
    ASSERT_EQ(track.transforms.keys.size(), 2u);
    EXPECT_EQ(track.transforms.keys[1].transform.row[3].x, 2);
}

TEST_F(ClipTest, TheNextRecordingStartsAnew)
{
    EntityAnimator* actor = Make();
    const ClipTrack& track = Recorder().FindOrAddTrack(Of(actor));
    for (const float x : {1, 2})
    {
        Recorder().StartRecording();
        AnimatorDispatch::Get()->Update(Frame);
        Move(actor, {x, 0, 20});
        actor->SetEvent(GetKey("Hit"));
        Recorder().AutoSave();
        // The track is the same object in both rounds. Had the first recording been kept, the
        // second would find more than two keys and a second event.
        ASSERT_EQ(track.transforms.keys.size(), 2u);
        EXPECT_EQ(track.transforms.keys[1].transform.row[3].x, x);
        EXPECT_EQ(GetKindsAfterStart(track), std::vector{CmdBase::SetEventKind});
    }
}

TEST_F(ClipTest, ASaveThatFailsIsReported)
{
    // A directory of that name keeps the file from being opened for writing.
    std::filesystem::create_directory(logs.Path("autosave.clip"));
    RecordWalk();
    EXPECT_TRUE(log.Contains("but FAILED!"));
}

TEST_F(ClipTest, EveryCommandComesBackFromItsFile)
{
    using namespace raclip;
    Clip clip;
    clip.framesPerSecond = 8;
    ClipTrack& track = clip.AddTrack(3, "tank");
    track.transforms.SetKey(1, At({1, 2, 3}), true);
    track.notes = {{"ebpname", "tank"}};
    const dca::Key a = GetKey("a"), b = GetKey("b");
    track.commands.push_back(SetEventCmd(1, a).Clone());
    track.commands.push_back(SetStateCmd(2, a, b).Clone());
    track.commands.push_back(SetVariableCmd(3, a, 5, false).Clone());
    track.commands.push_back(StartActionCmd(4, a, 1, 7).Clone());
    track.commands.push_back(StopActionCmd(5, 7).Clone());
    track.commands.push_back(SetActionParameterCmd(6, a, b).Clone());
    track.commands.push_back(SetTargetTransform(7, a, At({4, 5, 6})).Clone());
    // CloneAtTime replaces the command's own time 0 with 8, which is checked after loading.
    track.commands.push_back(SetTargetVisual(0, a, 9).CloneAtTime(8));
    const auto getBytes = [](const Clip& written) {
        EXPECT_TRUE(ClipFile::Save("log:all.clip", written));
        const auto file = FilePath::OpenStream("log:all.clip", StreamRead);
        std::string bytes(file->GetLength(), 0);
        file->Read(bytes.data(), bytes.size());
        return bytes;
    };
    const std::string bytes = getBytes(clip);
    const std::unique_ptr<Clip> read = ClipFile::Load("log:all.clip");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->tracks.at(0)->commands.at(7)->GetTime(), 8);
    // Comparing the bytes of a second save covers every field that is written, with no need to
    // compare the commands one by one. The clip is fully loaded before this save overwrites its
    // file.
    EXPECT_EQ(getBytes(*read), bytes);

    for (size_t at = 0; at < bytes.size(); ++at)
    {
        // Every shorter beginning of the file, the empty one included, must be refused. A single
        // changed byte may still give a valid clip, so the load further down only has to return.
        logs.Write("cut.clip", bytes.substr(0, at));
        EXPECT_FALSE(ClipFile::Load("log:cut.clip")) << at;
        logs.Write("hit.clip", std::string(bytes).replace(at, 1, "\xFF"));
        ClipFile::Load("log:hit.clip");
    }
    clip.framesPerSecond = 0;
    // Called only for its save: a rate of 0 can be written but is refused on loading.
    getBytes(clip);
    EXPECT_FALSE(ClipFile::Load("log:all.clip"));
}

TEST_F(ClipTest, AMutatedFileIsRefusedOrPlays)
{
    RecordWalk();
    const std::string good = logs.Read("autosave.clip");
    Mutator mutator;
    NISClip clip(*AnimatorDispatch::Get());
    int played = 0;
    for (int round = 0; round < Mutator::Rounds(600); ++round)
    {
        logs.Write("bad.clip", mutator.Mutate(good));
        played += clip.Bind("log:bad.clip");
        // Runs even when Bind has refused the file, so Play and Update must cope with that too.
        clip.Play();
        for (int frame = 0; frame < 6; ++frame)
        {
            clip.Update(Frame);
            Show();
        }
    }
    // Both outcomes must occur, or the mutations would be testing only the refusal or only the
    // playback.
    EXPECT_TRUE(played > 0 && played < Mutator::Rounds(600));
}
}
