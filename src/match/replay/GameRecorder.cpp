#include "match/replay/GameRecorder.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/host/Time.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "world/UnwrittenFiles.h"
#include "world/WorldManager.h"

namespace
{
constexpr const char* LastRecording = "playback:temp.rec";
constexpr const char* ExtractedSave = "playback:temp.hvnsav"; // the beginning of the replay that is played
constexpr uint32_t Version = 6;
constexpr char Tag[] = {'H', 'V', 'N', '_', '_', 'R', 'E', 'C'};
constexpr size_t DateLength = 32; // units, the ending zero included
constexpr size_t HeaderSize = 4 + sizeof Tag + 2 * DateLength;
constexpr uint32_t Post = dbChannel("POST"), PostData = dbChannel("DATA"), Info = dbChannel("INFO");
constexpr uint32_t SavedBeginning = dbChannel("SAVE");
constexpr uint32_t ChunkVersion = 1;
constexpr size_t ExpectedSize = 256 * 1024; // of a recording, bytes
constexpr size_t RecordHead = 8;
constexpr const char* MadeBy = "SimulationChecksum"; // among the setup's values; older recordings have none

struct Header
{
    uint32_t version = 0;
    char16_t dateText[DateLength] = {};
};

bool isLastRecordingStale = false; // the last match could not be written: the file is an earlier one

using Bytes = std::vector<uint8_t>;

/// Everything that precedes the records in the file.
struct Replay
{
    std::unique_ptr<ByteStream> stream; // positioned at the first record
    Header header;
    uint32_t frameCount = 0;
    Bytes savedGame; // the match started from it; empty for a new match
};

void WriteHeader(ByteStream& stream)
{
    constexpr int DateAndTime = 61121;
    char16_t date[DateLength] = {}, time[DateLength] = {}, both[DateLength] = {};
    Localizer::GetLocalizedDate(date, DateLength);
    Localizer::GetLocalizedTime(time, DateLength);
    Localizer::FormatText(both, DateLength, DateAndTime, date, time);
    ByteStreamAdapter out(stream);
    out.WriteU32(Version);
    out.WriteGenericStruct(Tag, sizeof Tag);
    out.WriteGenericStruct(both, sizeof both);
}

/// Always of the same length, so it can be written again when the number is known.
void WriteFrameCount(ByteStream& stream, uint32_t count)
{
    Chunky out(stream);
    out.WriteFolderChunk(Post, ChunkVersion);
    out.WriteDataChunk(PostData, ChunkVersion);
    out.WriteU32(count);
    out.PopChunk();
    out.PopChunk();
}

WorldManager& GetWorldManager()
{
    if (!WorldManager::Get())
    {
        throw std::runtime_error("there are no scenarios");
    }
    return *WorldManager::Get();
}

Bytes ReadRest(ByteStream& stream)
{
    Bytes bytes(size_t(stream.GetLength() - stream.GetPosition()));
    bytes.resize(stream.Read(bytes.data(), bytes.size()));
    return bytes;
}

bool WriteAll(ByteStream& stream, std::span<const uint8_t> bytes)
{
    return bytes.empty() || stream.Write(bytes.data(), bytes.size()) == bytes.size();
}

/// The player may save anew under the same name, or delete the file: the replay has its own copy.
Bytes ReadSavedGame(const ScenarioDesc& scenario)
{
    if (scenario.kind != ScenarioDesc::SavedGame)
    {
        return {};
    }
    const auto file = UnwrittenFiles::Get().Open(WorldManager::GetScenarioFilePath(scenario));
    if (!file)
    {
        throw std::runtime_error("the saved game can't be read");
    }
    return ReadRest(*file);
}

void WriteSetup(ByteStream& stream, const GameInfo& info, const Bytes& savedGame)
{
    Chunky out(stream);
    GetWorldManager().WriteScenarioDesc(info.scenario, out);
    out.WriteFolderChunk(Info, ChunkVersion);
    info.WriteChunk(out);
    if (!savedGame.empty())
    {
        out.WriteDataChunk(SavedBeginning, ChunkVersion);
        out.WriteArray(savedGame.data(), savedGame.size());
        out.PopChunk();
    }
    out.PopChunk();
}

/// The first letter of the tag tells enough.
bool ReadHeader(ByteStream& stream, Header& header)
{
    char bytes[HeaderSize];
    if (stream.Read(bytes, sizeof bytes) != sizeof bytes)
    {
        return false;
    }
    std::memcpy(&header.version, bytes, sizeof header.version);
    std::memcpy(header.dateText, bytes + 4 + sizeof Tag, sizeof header.dateText);
    header.dateText[DateLength - 1] = 0;
    return header.version == Version && bytes[4] == Tag[0];
}

uint32_t ReadFrameCount(ByteStream& stream)
{
    Chunky in(stream);
    in.ReadFolderChunk(Post, ChunkVersion);
    in.ReadDataChunk(PostData, ChunkVersion);
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    in.PopChunk();
    return count;
}

/// Gives the saved game with which the match began, if any.
Bytes ReadSetup(ByteStream& stream, GameInfo& info)
{
    ScenarioDesc scenario;
    Bytes savedGame;
    Chunky in(stream);
    GetWorldManager().ReadScenarioDesc(in, scenario);
    in.ReadFolderChunk(Info, ChunkVersion);
    info.LoadFromSaveGame(in);
    if (scenario.kind == ScenarioDesc::SavedGame)
    {
        in.ReadDataChunk(SavedBeginning, ChunkVersion);
        savedGame = in.ReadRest();
        in.PopChunk();
    }
    in.PopChunk();

    ScenarioDesc map = GetWorldManager().GetMap(scenario);
    map.kind = ScenarioDesc::ScenarioFile;
    if (GetWorldManager().CheckScenarioVersion(map, false) != WorldManager::Check::Usable)
    {
        throw std::runtime_error("its scenario is missing or another one");
    }
    info.scenario = scenario;
    info.scenario.exists = true;
    return savedGame;
}

/// Empty, with a line in the log, when it is no replay that can be played here. `info` is reset then.
std::optional<Replay> OpenReplay(std::string_view path, GameInfo& info)
{
    info.ResetInfo();
    Replay replay;
    replay.stream = FilePath::OpenStream(path, StreamRead);
    if (!replay.stream)
    {
        dbTimeStampedTracefAux("REC -- Error opening file %s for read", path);
        return {};
    }
    std::string reason = "no replay of this version";
    try
    {
        if (ReadHeader(*replay.stream, replay.header))
        {
            replay.frameCount = ReadFrameCount(*replay.stream);
            replay.savedGame = ReadSetup(*replay.stream, info);
            return replay;
        }
    }
    catch (const std::exception& error)
    {
        reason = error.what();
    }
    dbTimeStampedTracefAux("REC -- Invalid playback file %s (%s)", path, reason);
    info.ResetInfo();
    return {};
}

/// Length of the record that begins here, head included; 0 when there is no whole one.
size_t ReadRecord(std::span<const uint8_t> bytes, PlaybackRecord& record)
{
    ByteReader in(bytes);
    uint32_t length = 0;
    if (!in.ReadU32(record.kind) || !in.ReadU32(length) || length > in.GetRemaining())
    {
        return 0;
    }
    const std::span<const uint8_t> payload = bytes.subspan(RecordHead, length);
    if (record.kind == PlaybackRecord::Frame)
    {
        return GameMsgSyncCommand::StreamMessageIn(payload, record.frame) ? RecordHead + length : 0;
    }
    if (record.kind != PlaybackRecord::GameObjCommand)
    {
        return 0;
    }
    ByteReader command(payload);
    if (command.ReadU32(record.gameObjCommand.type) && command.ReadBytes(record.gameObjCommand.data))
    {
        return RecordHead + length;
    }
    dbTimeStampedTracefAux("REC -- Error reading GameObjCommand from stream -- it is too short");
    return 0;
}

bool IsLastRecording(std::string_view path)
{
    return Localizer::CompareEqual(Fault::ToWide(path), LastRecording);
}

bool WriteFile(const char* path, std::span<const uint8_t> bytes)
{
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
    return file && WriteAll(*file, bytes) && file->Close();
}
}

GameRecorder::GameRecorder() = default;
GameRecorder::~GameRecorder() = default;

// Recording -----------------------------------------------------------------------------------------------

bool GameRecorder::StartRecording(const GameInfo& info)
{
    AssertMainThread();
    // The replay starts from the same numbers, and tells which program made it.
    GameInfo recorded = info;
    if (recorded.randomSeed == -1)
    {
        recorded.randomSeed = recorded.seedInUse;
    }
    recorded.SetStringValue("GameVersion", AppServices::Get().GetBuildNumber());
    recorded.SetUIntValue(MadeBy, AppServices::Get().GetSimulationChecksum());

    mIsRecording = false;
    mFrameCount = 0;
    mOutput = std::make_unique<RamStream>(ExpectedSize);
    try
    {
        WriteHeader(*mOutput);
        WriteFrameCount(*mOutput, 0);
        WriteSetup(*mOutput, recorded, ReadSavedGame(recorded.scenario));
        mIsRecording = true;
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("REC -- Error saving game info -- %s", error.what());
        mOutput.reset();
    }
    return mIsRecording;
}

void GameRecorder::RecordFrame(const SyncCommand& command)
{
    AssertMainThread();
    if (!mIsRecording)
    {
        return;
    }
    GameMsgSyncCommand::StreamMessageOut(command, mPayload);
    WriteRecord(PlaybackRecord::Frame);
    ++mFrameCount;
}

void GameRecorder::RecordGameObjCommand(uint32_t type, std::span<const uint8_t> data)
{
    if (!mIsRecording)
    {
        return;
    }
    mPayload.clear();
    ByteWriter out(mPayload);
    out.WriteU32(type);
    if (!out.WriteBytes(data))
    {
        dbTimeStampedTracefAux("REC -- Error writing gameobj command -- %d bytes are too many", data.size());
        return;
    }
    WriteRecord(PlaybackRecord::GameObjCommand);
}

void GameRecorder::WriteRecord(uint32_t kind)
{
    const uint32_t head[] = {kind, uint32_t(mPayload.size())};
    mOutput->Write(head, sizeof head);
    mOutput->Write(mPayload.data(), mPayload.size());
}

bool GameRecorder::WriteRecordingFile()
{
    if (!mIsRecording)
    {
        return false;
    }
    mIsRecording = false;
    const std::unique_ptr<RamStream> recording = std::move(mOutput);
    recording->SetPosition(HeaderSize);
    WriteFrameCount(*recording, mFrameCount);

    isLastRecordingStale = !WriteFile(LastRecording, recording->GetData());
    if (isLastRecordingStale)
    {
        dbTimeStampedTracefAux("Failure writing record game to disk");
    }
    return !isLastRecordingStale;
}

// Playback ------------------------------------------------------------------------------------------------

uint32_t GameRecorder::OpenPlayback(std::string_view path, GameInfo& info)
{
    ResetPlayback();
    const std::optional<Replay> replay = OpenReplay(path, info);
    if (!replay)
    {
        return 0;
    }
    if (!replay->savedGame.empty())
    {
        mHasExtractedSave = true;
        info.scenario.filePath = Fault::ToWide(ExtractedSave);
        if (!WriteFile(ExtractedSave, replay->savedGame))
        {
            dbTimeStampedTracefAux("REC -- Error writing file %s", ExtractedSave);
            ResetPlayback();
            return 0;
        }
    }

    const Bytes bytes = ReadRest(*replay->stream);
    uint32_t frameCount = 0;
    PlaybackRecord record;
    for (size_t at = 0; at < bytes.size();)
    {
        const size_t size = ReadRecord(std::span(bytes).subspan(at), record);
        if (size == 0)
        {
            break;
        }
        at += size;
        frameCount += record.kind == PlaybackRecord::Frame;
        mPlaybackQueue.push_back(std::move(record));
    }
    mIsPlaybackDamaged = frameCount != replay->frameCount;
    if (mIsPlaybackDamaged)
    {
        dbTimeStampedTracefAux("REC -- Playback file %s is damaged: %d of %d frames are left", path,
                               frameCount, replay->frameCount);
    }
    const auto madeBy = info.uintValues.extract(Dictionary::Instance().GetKey(MadeBy));
    mIsPlaybackOfOtherVersion =
        !madeBy || madeBy.mapped() != AppServices::Get().GetSimulationChecksum() ||
        GetWorldManager().CheckScenarioVersion(info.scenario, true) == WorldManager::Check::Changed;
    mOrigin = info.gameType == GameInfo::Multiplayer ? NetworkedMatch : 0;
    mIsPlaying = true;
    return frameCount;
}

bool GameRecorder::ReadNext(PlaybackRecord& out)
{
    if (mPlaybackQueue.empty())
    {
        return false;
    }
    out = std::move(mPlaybackQueue.front());
    mPlaybackQueue.pop_front();
    return true;
}

void GameRecorder::ResetPlayback()
{
    if (std::exchange(mHasExtractedSave, false))
    {
        FilePath::RemoveFile(ExtractedSave);
    }
    mPlaybackQueue.clear();
    mIsPlaying = mIsPlaybackDamaged = mIsPlaybackOfOtherVersion = false;
    mOrigin = 0;
}

// The replays on the disk ---------------------------------------------------------------------------------

bool GameRecorder::ReadPlaybackInfo(std::string_view path, GameInfo& info)
{
    return OpenReplay(path, info).has_value();
}

std::optional<std::string> GameRecorder::ReadTempInfo()
{
    GameInfo info;
    if (isLastRecordingStale || !ReadPlaybackInfo(LastRecording, info))
    {
        return {};
    }
    const Plat::LocalTime now = Plat::Time::TimeNow();
    std::string path = Fault::Format("playback:%s.%04d-%02d-%02d.%02d-%02d-%02d.rec", info.scenario.baseName,
                                     now.year, now.month, now.day, now.hour, now.minute, now.second);
    if (FilePath::GetFileType(path) != FileNone)
    {
        return {};
    }
    return path;
}

bool GameRecorder::SaveReplay(std::string_view path, std::u16string_view name)
{
    GameInfo info;
    const std::optional<Replay> replay =
        isLastRecordingStale ? std::nullopt : OpenReplay(LastRecording, info);
    if (!replay)
    {
        return false;
    }
    const Bytes records = ReadRest(*replay->stream);
    info.SetMatchName(name);
    try
    {
        const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
        if (file)
        {
            WriteHeader(*file);
            WriteFrameCount(*file, replay->frameCount);
            WriteSetup(*file, info, replay->savedGame);
            if (WriteAll(*file, records) && file->Close())
            {
                return true;
            }
        }
        dbTimeStampedTracefAux("REC -- Error writing replay %s", path);
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("REC -- Error writing replay %s -- %s", path, error.what());
    }
    return false;
}

void GameRecorder::EnumerateRecordings(std::vector<RecordingInfo>& out)
{
    constexpr int LastRecordingName = 563214;
    constexpr uint32_t ShownPlayers = 8;
    out.clear();
    GameInfo info;
    for (const std::string& path : FilePath::FindFiles("playback:*.rec", false, 2))
    {
        const std::optional<Replay> replay = OpenReplay(path, info);
        if (!replay)
        {
            dbTimeStampedTracefAux("GAME -- Error reading header for recorded game %s", path);
            continue;
        }
        RecordingInfo& recording = out.emplace_back();
        recording.name =
            IsLastRecording(path) ? Localizer::GetString(LastRecordingName).str() : info.matchName;
        recording.path = Fault::ToWide(path);
        recording.scenario = info.scenario;
        recording.version = replay->header.version;
        recording.playerCount = info.GetPlayerCount();
        recording.dateText = replay->header.dateText;
        for (uint32_t i = 0; i < std::min(info.GetPlayerCount(), ShownPlayers); ++i)
        {
            const GameInfo::PlayerSlot& slot = info.players[i];
            RecordingInfo::Player& player = recording.players.emplace_back();
            player.type = slot.type;
            player.team = slot.team;
            if (slot.type != GameInfo::Open)
            {
                player.name = slot.name;
                player.raceName = slot.raceName;
            }
        }
    }
}

void GameRecorder::SortRecordings(std::vector<RecordingInfo>& recordings)
{
    using Rank = std::pair<bool, uint64_t>; // the last recording, then the time
    std::vector<std::pair<Rank, size_t>> order;
    for (size_t i = 0; i < recordings.size(); ++i)
    {
        const std::u16string& path = recordings[i].path;
        order.push_back({{IsLastRecording(Fault::ToNarrow(path)), FilePath::GetFileModTime(path)}, i});
    }
    std::stable_sort(order.begin(), order.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    std::vector<RecordingInfo> sorted;
    for (const auto& [rank, index] : order)
    {
        sorted.push_back(std::move(recordings[index]));
    }
    recordings = std::move(sorted);
}
