#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "match/replay/PlaybackStream.h"
#include "world/ScenarioDesc.h"

class ByteStream;
class RamStream;
struct GameInfo;

/// A replay as lists show it.
struct RecordingInfo
{
    struct Player
    {
        std::u16string name; // empty for an open slot, as is the rest
        uint32_t type = 0;
        std::string raceName;
        uint32_t team = 0;
    };

    std::u16string name;
    std::u16string path;
    ScenarioDesc scenario;
    uint32_t version = 0;
    uint32_t playerCount = 0;
    std::u16string dateText;
    std::vector<Player> players; // at most 8
};

/// Records matches and reads them back.
///
/// The commands of all frames from the same setup make the same match again, so that is what a replay holds.
/// A recording grows in memory and is written when the match ends, as "playback:temp.rec"; saving copies it
/// under a name. Main thread only.
///
/// A replay:
///   u32  version, 6
///   8    "HVN__REC"
///   64   date and time as text, UTF-16 with an ending zero
///        folder "POST" { data "DATA": u32 number of frames }
///        the scenario's description
///        folder "INFO" { the match setup; when the match went on from a saved game, data "SAVE": its file }
///        then to the end of the file: u32 kind, u32 length, payload
///   kind 0: the command of a frame, see GameMsgSyncCommand
///   kind 1: u32 type, u32 length, data of a command that belongs to no frame: a chat line, a player's end
class GameRecorder : public PlaybackStream
{
public:
    GameRecorder();
    ~GameRecorder() override;

    /// False, with a line in the log, when the setup can't be written: then nothing is recorded.
    bool StartRecording(const GameInfo& info);
    bool IsRecording() const { return mIsRecording; }
    void RecordFrame(const SyncCommand& command);
    void RecordGameObjCommand(uint32_t type, std::span<const uint8_t> data);

    /// Ends the recording. When it can't be written, no older one is left in its place either.
    bool WriteRecordingFile();

    /// Reads all of a replay and fills the setup. Answers the number of frames, 0 when it can't be played. A
    /// replay whose end is damaged plays as far as it is whole.
    uint32_t OpenPlayback(std::string_view path, GameInfo& info);
    bool IsPlaying() const { return mIsPlaying; }
    /// The match went on for longer than what can be played of it.
    bool IsPlaybackDamaged() const { return mIsPlaybackDamaged; }
    /// Another simulation, another map or other files of the mod make another match of it.
    bool IsPlaybackOfOtherVersion() const { return mIsPlaybackOfOtherVersion; }
    bool ReadNext(PlaybackRecord& out) override;
    void ResetPlayback() override;
    int32_t GetOrigin() const override { return mOrigin; }

    /// Only the setup.
    static bool ReadPlaybackInfo(std::string_view path, GameInfo& info);

    /// A path for saving the last recording, made of scenario, date and time. Empty when there is no
    /// recording, or such a file already.
    static std::optional<std::string> ReadTempInfo();

    /// Saves the last recording. False: nothing was saved, and what was there before still is.
    static bool SaveReplay(std::string_view path, std::u16string_view name);

    /// Replays that can't be read are left out, with a line in the log.
    static void EnumerateRecordings(std::vector<RecordingInfo>& out);

    /// The last recording first, then the newest.
    static void SortRecordings(std::vector<RecordingInfo>& recordings);

private:
    void WriteRecord(uint32_t kind);

    std::unique_ptr<RamStream> mOutput;
    std::vector<uint8_t> mPayload; // keeps its room
    std::deque<PlaybackRecord> mPlaybackQueue;
    uint32_t mFrameCount = 0;
    int32_t mOrigin = 0;
    bool mIsRecording = false, mIsPlaying = false;
    bool mIsPlaybackDamaged = false, mIsPlaybackOfOtherVersion = false;
    bool mHasExtractedSave = false; // a file for as long as the replay is played
};
