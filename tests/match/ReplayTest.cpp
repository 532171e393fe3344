/*
 * Records short matches to disk, plays them back and compares the world's checksum frame by frame.
 * Record runs a LocalMatch with a GameRecorder attached and leaves the file in LastRecording.
 * Replay opens such a file, lets a PlaybackSynchronization feed its orders to a new match and
 * collects what comes out. Several tests change the bytes in between to see what is refused,
 * marked or noticed. The tests share the place where recordings are kept, so the files made beside
 * LastRecording have to be removed: the last test counts what is listed there.
 */
#include "LocalMatch.h"

#include "kits/fault/TestLog.h"
#include "kits/host/Options.h"
#include "tests/support/Mutator.h"
#include "tests/support/NullAppServices.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace
{
using Bytes = std::vector<uint8_t>;
constexpr const char* LastRecording = "playback:temp.rec";

// A file that can't be opened reads as no bytes.
Bytes ReadFile(const char* path)
{
    const auto stream = FilePath::OpenStream(path, StreamRead);
    Bytes bytes(stream ? size_t(stream->GetLength()) : 0);
    if (stream)
    {
        stream->Read(bytes.data(), bytes.size());
    }
    return bytes;
}

void WriteFile(const char* path, std::span<const uint8_t> bytes)
{
    const auto stream = FilePath::OpenStream(path, StreamWrite);
    stream->Write(bytes.data(), bytes.size());
    stream->Close();
}

/// Plays and records a match; answers the checksum after each frame.
std::vector<uint32_t> Record(int frames)
{
    GameRecorder recorder;
    LocalMatch match(MakeSkirmish(), &recorder);
    EXPECT_TRUE(recorder.StartRecording(match.info));
    // The chat line goes in halfway. The second part takes whatever is left, so an odd count still
    // gives exactly that many frames.
    match.Fight(frames / 2);
    recorder.RecordGameObjCommand(RecordedGameObjCommand::ChatLine, Bytes{'h', 'i'});
    match.Fight(frames - frames / 2);
    EXPECT_TRUE(recorder.WriteRecordingFile());
    return match.checksums;
}

struct Replayed
{
    uint32_t frameCount;
    std::vector<uint32_t> checksums, syncErrors;
    std::vector<RecordedGameObjCommand> commands;
    bool isOver;
};

Replayed Replay(const char* path)
{
    // Declared before the match, so that it outlives the synchronization that was built on it.
    GameRecorder recorder;
    GameInfo info;
    const uint32_t frameCount = recorder.OpenPlayback(path, info);
    if (frameCount == 0)
    {
        // A refused file gives a result that is all zero and empty, so callers can look at the
        // checksums without asking first.
        return {};
    }
    info.gameType = GameInfo::Playback;
    LocalMatch match(info, nullptr, std::make_unique<PlaybackSynchronization>(recorder));
    while (match.Step())
    {
        match.Order(0); // whoever watches can't interfere
    }
    return {frameCount, match.checksums, match.syncErrors, match.replayed, match.isPlaybackOver};
}
}

TEST(Replay, MakesTheSameMatchAgain)
{
    Fault::TestLog log;
    const std::vector<uint32_t> checksums = Record(400);
    ASSERT_EQ(checksums.size(), 400u);
    const Replayed replayed = Replay(LastRecording);
    EXPECT_EQ(replayed.frameCount, 400u);
    EXPECT_EQ(replayed.checksums, checksums);
    EXPECT_TRUE(replayed.syncErrors.empty());
    EXPECT_TRUE(replayed.isOver);
    EXPECT_EQ(replayed.commands, (std::vector<RecordedGameObjCommand>{{1, {'h', 'i'}}}));
}

TEST(Replay, AChangedOrderIsFoundInItsFrame)
{
    Fault::TestLog log;
    const std::vector<uint32_t> checksums = Record(100);
    Bytes bytes = ReadFile(LastRecording);

    // The first order of frame 41 sends a squad somewhere else.
    GameRecorder recorder;
    GameInfo info;
    recorder.OpenPlayback(LastRecording, info);
    PlaybackRecord record;
    while (recorder.ReadNext(record) && record.frame.frame != 41)
        ;
    ASSERT_EQ(record.frame.stations.size(), 1u);
    Bytes frame;
    GameMsgSyncCommand::StreamMessageOut(record.frame, frame);
    // The file holds a frame in the same bytes that StreamMessageOut makes, so searching for them
    // finds its place.
    const auto at = std::search(bytes.begin(), bytes.end(), frame.begin(), frame.end());
    ASSERT_NE(at, bytes.end());
    constexpr ptrdiff_t FirstOrder = 13 + 13;
    // An order of 22 bytes, for example, would end at 26 + 22 = 48, with z in bytes 44 to 47 and x
    // in 40 to 43. The low byte of a float comes first, so the sign of x is the top bit of byte
    // 43, which is end - 5.
    const ptrdiff_t end = FirstOrder + frame[FirstOrder]; // the order's length; x and z stand last
    *(at + end - 5) ^= 0x80;                              // the sign of x
    WriteFile("playback:changed.rec", bytes);

    const Replayed replayed = Replay("playback:changed.rec");
    const auto [was, is] = std::mismatch(checksums.begin(), checksums.end(), replayed.checksums.begin());
    // Entry 0 is the checksum after frame 1, so a first difference at index 40 means frame 41.
    EXPECT_EQ(was - checksums.begin() + 1, 41);
    ASSERT_FALSE(replayed.syncErrors.empty());
    EXPECT_EQ(replayed.syncErrors.front(), 41u + SynchronizationInterface::ChecksumDelay);

    // With this option the playback ends at the sync error instead of running on: after 52 frames,
    // eleven past the changed one. It has to be removed again, or later replays in this process
    // would be strict too.
    Plat::Options::Set("replayvalidation");
    const Replayed strict = Replay("playback:changed.rec");
    Plat::Options::Remove("replayvalidation");
    EXPECT_EQ(strict.checksums.size(), 52u);
    EXPECT_TRUE(strict.isOver);
    FilePath::RemoveFile("playback:changed.rec");
}

TEST(Replay, CutOrMutatedFilesAreRefusedOrEndEarly)
{
    Fault::TestLog log;
    Record(20);
    const Bytes good = ReadFile(LastRecording);
    constexpr const char* Damaged = "playback:damaged.rec";
    GameRecorder recorder;
    GameInfo info;

    uint32_t longest = 0;
    for (size_t length = 0; length < good.size(); ++length)
    {
        WriteFile(Damaged, std::span(good).first(length));
        // Cleared in each round, so that the message of a shorter cut can't satisfy the check
        // below.
        log.Clear();
        const uint32_t frames = recorder.OpenPlayback(Damaged, info);
        // One more byte must never cost a frame, and no cut file may claim all 20.
        EXPECT_GE(frames, longest);
        EXPECT_LT(frames, 20u);
        EXPECT_TRUE(log.Contains("REC -- ")) << length;
        // info is used again in each round, so a refused file must not leave the players of an
        // earlier one in it.
        EXPECT_EQ(info.GetPlayerCount(), recorder.IsPlaying() ? 2u : 0u);
        EXPECT_EQ(recorder.IsPlaybackDamaged(), recorder.IsPlaying());
        longest = frames;
    }
    // A file that lacks just its last byte loses just its last frame.
    EXPECT_EQ(longest, 19u);

    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(200); ++round)
    {
        WriteFile(Damaged, mutator.Overwrite(good));
        EXPECT_LE(Replay(Damaged).checksums.size(), 20u);
    }

    Bytes other = good;
    other[5] = 'X'; // only the first letter of the tag counts
    WriteFile(Damaged, other);
    EXPECT_EQ(recorder.OpenPlayback(Damaged, info), 20u);
    EXPECT_FALSE(recorder.IsPlaybackDamaged());
    other[0] = 5; // an older version
    WriteFile(Damaged, other);
    EXPECT_EQ(recorder.OpenPlayback(Damaged, info), 0u);
    FilePath::RemoveFile(Damaged);
}

TEST(Replay, KnowsWhetherThisVersionHasMadeIt)
{
    Fault::TestLog log;
    NullAppServices app;
    constexpr const char *saved = "playback:saved.rec", *old = "playback:old.rec",
                         *otherMap = "playback:map.rec";
    Record(10);
    ASSERT_TRUE(GameRecorder::SaveReplay(saved, u"x"));
    Bytes bytes = ReadFile(LastRecording);
    constexpr std::string_view value = "SimulationChecksum"; // which older versions don't write
    const auto at = std::search(bytes.begin(), bytes.end(), value.begin(), value.end());
    ASSERT_NE(at, bytes.end());
    *at = 'x';
    // The name is changed in place, so the file keeps its size and nothing moves. The letter is
    // put back afterwards, so that the next copy differs in the map's checksum alone.
    WriteFile(old, bytes);
    *at = value[0];
    GameInfo recorded;
    ASSERT_TRUE(GameRecorder::ReadPlaybackInfo(LastRecording, recorded));
    const auto map = std::ranges::search(bytes, recorded.scenario.checksum);
    ASSERT_FALSE(map.empty());
    ++map.front();
    WriteFile(otherMap, bytes);

    // The saved file stands here twice: whether it is of another version depends on the checksum
    // that the application reports while it is opened. A recording of another version still opens
    // with its 10 frames and is only marked.
    for (const auto& [path, simulation, isOther] : {std::tuple(LastRecording, 1u, false),
                                                    {saved, 1u, false},
                                                    {saved, 2u, true},
                                                    {old, 1u, true},
                                                    {otherMap, 1u, true}})
    {
        app.simulationChecksum = simulation;
        GameRecorder recorder;
        GameInfo info;
        EXPECT_EQ(recorder.OpenPlayback(path, info), 10u);
        EXPECT_EQ(recorder.IsPlaybackOfOtherVersion(), isOther) << path << simulation;
    }
    FilePath::RemoveFile(saved);
    FilePath::RemoveFile(old);
    FilePath::RemoveFile(otherMap);
}

TEST(Replay, AFullDiskKeepsTheOldRecordingButNotAsThisMatch)
{
    Fault::TestLog log;
    Record(10);
    GameRecorder recorder;
    ASSERT_TRUE(recorder.StartRecording(MakeSkirmish()));
    EXPECT_EQ(Replay(LastRecording).frameCount, 10u); // the old one stands while the new one grows

    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit falls to 16 bytes. The hard one stays as it is, since an ordinary
    // process couldn't raise it again.
    const rlimit full{16, limit.rlim_max};
    // A write beyond the limit raises SIGXFSZ, which by default ends the process. Ignored, it lets
    // the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool isWritten = recorder.WriteRecordingFile();
    // Put back before the checks, so that nothing they write meets the limit.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(isWritten);
    EXPECT_TRUE(log.Contains("Failure writing record game to disk"));
    EXPECT_FALSE(recorder.IsRecording());
    // LastRecording still holds the earlier match, which must not be saved as if it were the one
    // that failed.
    EXPECT_FALSE(GameRecorder::SaveReplay("playback:saved.rec", u"x"));
    EXPECT_EQ(FilePath::GetFileType("playback:saved.rec"), FileNone);
    EXPECT_EQ(Replay(LastRecording).frameCount, 10u);
}

TEST(Replay, IsSavedUnderANameAndListed)
{
    Fault::TestLog log;
    Record(10);
    const std::optional<std::string> path = GameRecorder::ReadTempInfo();
    ASSERT_TRUE(path);
    EXPECT_TRUE(path->starts_with("playback:field.20")) << *path;
    ASSERT_TRUE(GameRecorder::SaveReplay(*path, u"Victory!"));
    WriteFile("playback:broken.rec", Bytes(100));

    // Apart from the date in the header and the name, which is as long as the old one, nothing differs.
    Bytes saved = ReadFile(path->c_str()), temp = ReadFile(LastRecording);
    ASSERT_EQ(saved.size(), temp.size());
    size_t changed = 0;
    // The bytes before 76 are left out because the date stands there. The new name has eight
    // characters, and each may change one byte at most.
    for (size_t i = 76; i < saved.size(); ++i)
    {
        changed += saved[i] != temp[i];
    }
    EXPECT_LE(changed, 8u);

    std::vector<RecordingInfo> list;
    GameRecorder::EnumerateRecordings(list);
    GameRecorder::SortRecordings(list);
    // Three recordings lie there, but the one of 100 zero bytes is logged and left out.
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0].path, u"playback:temp.rec");
    EXPECT_EQ(list[1].name, u"Victory!");
    EXPECT_EQ(list[1].playerCount, 2u);
    EXPECT_EQ(list[1].players[0].name, u"Änne");
    EXPECT_EQ(list[1].players[1].raceName, "axis");
    EXPECT_TRUE(log.Contains("GAME -- Error reading header for recorded game playback:broken.rec"));
    FilePath::RemoveFile(*path);
    FilePath::RemoveFile("playback:broken.rec");
}
