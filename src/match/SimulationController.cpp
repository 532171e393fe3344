#include "match/SimulationController.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/vault/Chunky.h"
#include "kits/world/CRCBlockManager.h"
#include "kits/world/World.h"
#include "match/lockstep/CommandCodec.h"
#include "match/replay/GameRecorder.h"
#include "match/setup/GameInfo.h"

namespace
{
constexpr uint32_t OrdersChunk = dbChannel("ORDR");
constexpr uint32_t NoChecksum = 0xFFFFFFFF; // 0 would mean that there is nothing to compare

/// Checksum blocks from this many frames back are needed when a peer reports an error.
constexpr uint32_t KeptChecksums = 14;

/// Moves the accumulator on. True when a period is over; then at most one more stays owed.
bool IsDue(float& accumulator, float period)
{
    if (accumulator < period)
    {
        return false;
    }
    accumulator = std::min(accumulator - period, period);
    return true;
}

void Cancel(World& world, const std::vector<uint8_t>& bytes)
{
    if (const auto command = DeserializeWorldCommand(world, bytes))
    {
        world.GetCommandManager().NotifyCommandCancel(*command);
    }
}

/// In developer mode only: they are many.
void LogCommand(uint32_t channel, const World& world, const WorldCommand& command)
{
    if (Plat::Options::Exist("dev"))
    {
        const Player* sender = command.GetSender();
        dbWarningfAux(channel, "Frame %u: command %u of player %u to %u receivers, with %u bytes",
                      world.GetCurrentFrame(), command.GetType(),
                      sender ? sender->GetID() : Player::InvalidID, command.GetReceiverCount(),
                      uint32_t(command.GetCustomData().size()));
    }
}

void DumpChecksums(uint32_t frame)
{
    dbTimeStampedTracefAux("Network - Requested CRC Block dump for frames [%d] and [%d]", frame, frame - 1);
    CRCBlockManager* blocks = CRCBlockManager::Instance();
    if (!blocks)
    {
        return;
    }
    char name[128];
    for (uint32_t i = 1; i <= SynchronizationInterface::ChecksumDelay && i <= frame; ++i)
    {
        Fault::FormatTo(name, sizeof name, "SyncError_PreviousFrame_%d", frame - i);
        blocks->DumpCRCBlock(frame - i, name);
    }
    Fault::FormatTo(name, sizeof name, "SyncError_%d", frame);
    blocks->DumpCRCBlock(frame, name);
}
}

SimulationController::SimulationController(std::unique_ptr<SynchronizationInterface> synchronization,
                                           GameRecorder* recorder, const GameInfo& info,
                                           LockstepClient& client)
    : mSynchronization(std::move(synchronization)), mRecorder(recorder), mInfo(info), mClient(client),
      mLagChannel(StatGraph::ChannelCreate("commandlag"))
{}

SimulationController::~SimulationController()
{
    StatGraph::ChannelDestroy(mLagChannel);
}

void SimulationController::QueueCommand(WorldCommand* given)
{
    AssertMainThread();
    const std::unique_ptr<WorldCommand> command(given);
    World* world = World::Current();
    if (!world || !command)
    {
        return;
    }
    std::erase_if(mQueue, [&](const Bytes& bytes) {
        const auto queued = DeserializeWorldCommand(*world, bytes);
        if (!queued || !world->SupersedesCommand(*queued, *command))
        {
            return false;
        }
        world->GetCommandManager().NotifyCommandCancel(*queued);
        return true;
    });
    Bytes bytes;
    SerializeWorldCommand(*command, bytes);
    if (!bytes.empty())
    {
        LogCommand(dbChannel("IWCM"), *world, *command);
        mQueue.push_back(std::move(bytes));
    }
}

void SimulationController::SaveOrders(Chunky& out) const
{
    out.WriteDataChunk(OrdersChunk, 1);
    for (const Bytes& bytes : mQueue)
    {
        out.WriteArray(bytes.data(), bytes.size());
    }
    out.PopChunk();
}

void SimulationController::LoadOrders(Chunky& in)
{
    if (!in.ScanNextChunk(Chunky::DataChunk, OrdersChunk))
    {
        return;
    }
    in.ReadDataChunk(OrdersChunk, 1);
    const Bytes all = in.ReadRest();
    in.PopChunk();
    mQueue.clear();
    for (std::span<const uint8_t> rest = all; !rest.empty();)
    {
        const size_t size = GetSerializedCommandSize(rest);
        if (size == 0)
        {
            dbTimeStampedTracefAux("GAME -- Damaged orders in the saved game, the rest is left out");
            return;
        }
        mQueue.emplace_back(rest.begin(), rest.begin() + ptrdiff_t(size));
        rest = rest.subspan(size);
    }
}

bool SimulationController::GenerateSyncCmd()
{
    SyncCommand command;
    command.frame = mNextFrame;
    size_t packed = 0;
    if (!mQueue.empty())
    {
        Bytes& data = command.stations.emplace_back().data;
        while (packed < mQueue.size() && data.size() + mQueue[packed].size() <= MaxCommandBytes)
        {
            data.insert(data.end(), mQueue[packed].begin(), mQueue[packed].end());
            ++packed;
        }
    }
    if (!mSynchronization->SendSyncCommand(command))
    {
        return true;
    }

    // Commands that didn't fit are lost, and the code that displays orders must be told.
    if (packed < mQueue.size())
    {
        dbTimeStampedTracefAux(
            "SimulationController::GenerateSyncCmd - couldn't send all commands, %d binned.",
            mQueue.size() - packed);
        for (size_t i = packed; World::Current() && i < mQueue.size(); ++i)
        {
            Cancel(*World::Current(), mQueue[i]);
        }
    }
    mSentFrames.push_back({mNextFrame, Plat::Time::GetTimeMilliseconds()});
    ++mNextFrame;
    mCommandsSent += uint32_t(packed);
    mQueue.clear();
    return true;
}

bool SimulationController::Update(float seconds)
{
    AssertMainThread();
    if (!mIsInitialChecksumSent)
    {
        SubmitChecksum();
        mIsInitialChecksumSent = true;
    }
    if (mIsPaused)
    {
        return false;
    }
    const World* world = World::Current();
    if (!world || world->IsHalted() || mIsStopped)
    {
        return mLastResult;
    }

    const bool isNetworked = mSynchronization->GetKind() == SynchronizationInterface::Network;
    if (isNetworked)
    {
        constexpr float CatchUp = 0.8f; // of the period, while others are ahead of us
        mCommandAccumulator += seconds;
        // By one frame everybody is behind now and then, who orders later than others: if that counted, all
        // would hurry to overtake each other, and the match would run a tenth too fast.
        const bool isBehind =
            mSynchronization->GetLocalQueueLength() + 1 < mSynchronization->GetMaxRemoteQueueLength();
        if (IsDue(mCommandAccumulator, isBehind ? mCommandPeriod * CatchUp : mCommandPeriod))
        {
            GenerateSyncCmd();
        }
    }

    const float period = mSynchronization->ComputeSimPeriod(mSimPeriod, mSimAccumulator);
    mSimAccumulator += seconds;
    if (IsDue(mSimAccumulator, period))
    {
        mSynchronization->BeforeFrame();
        if (!isNetworked)
        {
            GenerateSyncCmd();
        }
        mLastResult = ExecuteFrame();
    }
    return mLastResult;
}

bool SimulationController::ExecuteFrame()
{
    World* world = World::Current();
    if (!world)
    {
        return false;
    }
    SyncCommand command;
    SynchronizationInterface::Result result = mSynchronization->GetSyncCommand(command);

    std::vector<RecordedGameObjCommand> recorded;
    if (mSynchronization->GetRecordedGameObjCommands(recorded))
    {
        for (const RecordedGameObjCommand& entry : recorded)
        {
            mClient.ReplayRecordedCommand(entry);
        }
    }
    HandleReports();
    std::vector<DroppedPeer> dropped;
    if (mSynchronization->GetDroppedPeers(dropped))
    {
        for (const DroppedPeer& peer : dropped)
        {
            mClient.SchedulePeerForDestruction(peer.station, peer.frame);
        }
        mSynchronization->ClearDroppedPeers();
    }

    const uint32_t expected = world->GetCurrentFrame() + 1;
    if (result == SynchronizationInterface::Ready && command.frame != expected)
    {
        if (!mInfo.IsPlayback())
        {
            dbFatalfAux("GAME -- Exec invalid sync command at frame %d (sync %d)", expected, command.frame);
        }
        dbTimeStampedTracefAux("REC -- Replay holds frame %d where %d must follow, it ends here",
                               command.frame, expected);
        result = SynchronizationInterface::Over;
    }
    if (result == SynchronizationInterface::Over && mInfo.IsPlayback())
    {
        mClient.OnPlaybackOver();
    }
    if (result != SynchronizationInterface::Ready)
    {
        return false;
    }

    if (CRCBlockManager::Instance())
    {
        CRCBlockManager::Instance()->ReleaseCRCBlock(command.frame - KeptChecksums);
    }
    SimManager& simulation = world->GetSimManager();
    simulation.UnLockRandom();
    ExecuteCommands(*world, command);
    world->SimulateFrame();
    simulation.LockRandom(); // also what a script has left open
    if (mRecorder && !mInfo.IsPlayback())
    {
        mRecorder->RecordFrame(command);
    }
    SubmitChecksum();
    return true;
}

void SimulationController::SubmitChecksum()
{
    CRCBlockManager* blocks = CRCBlockManager::Instance();
    const bool isNetworked = mSynchronization->GetKind() == SynchronizationInterface::Network;
    const uint32_t checksum = blocks ? blocks->CreateCRCBlock(isNetworked) : 0;
    constexpr uint32_t logged = 80; // frames, 10 seconds
    const World* world = World::Current();
    if (isNetworked && world && world->GetCurrentFrame() % logged == 0)
    {
        dbTimeStampedTracefAux("Network - frame [%d] checksum [%08X]", world->GetCurrentFrame(), checksum);
    }
    mSynchronization->SubmitChecksum(checksum ? checksum : NoChecksum);
}

void SimulationController::HandleReports()
{
    std::vector<OutOfSyncReport> reports;
    if (!mSynchronization->GetOutOfSyncReports(reports))
    {
        return;
    }
    std::vector<uint32_t> dumped;
    for (const OutOfSyncReport& report : reports)
    {
        if (!mInfo.IsPlayback())
        {
            dbTimeStampedTracefAux("Network - Sync Error Detected - %s", report.text);
            if (std::find(dumped.begin(), dumped.end(), report.frame) == dumped.end())
            {
                dumped.push_back(report.frame);
                DumpChecksums(report.frame - 1);
            }
        }
        mClient.OnSyncError(report.frame, report.station);
    }
    mSynchronization->ClearOutOfSyncReports();
}

/// Removes the orders that were not executed: a replay has no stations and must still do the same.
void SimulationController::ExecuteCommands(World& world, SyncCommand& command)
{
    MeasureLag(command.frame);
    for (StationCommands& entry : command.stations)
    {
        for (size_t at = 0; at < entry.data.size();)
        {
            const std::span<const uint8_t> rest = std::span<const uint8_t>(entry.data).subspan(at);
            const size_t size = GetSerializedCommandSize(rest);
            if (size == 0)
            {
                dbTimeStampedTracefAux("GAME -- Damaged commands of station %I64x, the rest is left out",
                                       uint64_t(entry.station));
                entry.data.resize(at);
                break;
            }
            if (ExecuteCommand(world, entry.station, rest.first(size)))
            {
                at += size;
            }
            else
            {
                entry.data.erase(entry.data.begin() + ptrdiff_t(at),
                                 entry.data.begin() + ptrdiff_t(at + size));
            }
        }
    }
}

bool SimulationController::ExecuteCommand(World& world, StationId station, std::span<const uint8_t> bytes)
{
    const auto command = DeserializeWorldCommand(world, bytes);
    if (!command || !IsSenderGenuine(world, station, command->GetSender()))
    {
        return false;
    }
    if (command->GetSender() && command->GetSender()->GetID() == mClient.GetLocalPlayerId())
    {
        StatGraph::ChannelSubmit(mLagChannel, mLag);
    }
    LogCommand(dbChannel("PWCM"), world, *command);
    world.ExecuteCommand(*command);
    return true;
}

/// In a networked match a player's orders must come from the station that runs him. When two stations leave
/// at once, peers may disagree for some frames on who took a computer player over: there the check must not
/// decide.
bool SimulationController::IsSenderGenuine(World& world, StationId station, const Player* sender) const
{
    if (!sender || mInfo.gameType != GameInfo::Multiplayer)
    {
        return true;
    }
    const int claimed = mInfo.FindPlayerByKey(sender->GetID());
    if (claimed < 0)
    {
        return true;
    }
    const GameInfo::PlayerSlot& slot = mInfo.players[size_t(claimed)];
    if (slot.IsComputer() && (slot.stationId == station || slot.hasMigrated))
    {
        return true;
    }
    const int real = mInfo.FindPlayerById(station);
    const Player* player =
        real < 0 ? nullptr
                 : world.GetPlayerManager().GetPlayerFromID(mInfo.players[size_t(real)].simPlayerId);
    if (player == sender)
    {
        return true;
    }
    dbTimeStampedTracefAux("Detected spoofed world command (%d sent as %d), not executing it",
                           player ? player->GetID() : Player::InvalidID, sender->GetID());
    return false;
}

/// From the moment when this machine's command of the frame was made until now.
void SimulationController::MeasureLag(uint32_t frame)
{
    while (!mSentFrames.empty() && mSentFrames.front().frame <= frame)
    {
        mLag = float(Plat::Time::GetTimeMilliseconds() - mSentFrames.front().milliseconds);
        mSentFrames.pop_front();
    }
}

void SimulationController::Pause(bool isPaused)
{
    dbTimeStampedTracefAux("GAME -- SimulationController::Pause %d", mIsPaused);
    mIsPaused = isPaused;
    mSynchronization->OnPause(isPaused);
}

void SimulationController::Stop()
{
    if (!std::exchange(mIsStopped, true))
    {
        mSynchronization->Stop();
    }
}

void SimulationController::SetSimRate(float rate)
{
    if (std::isfinite(rate) && rate > 0)
    {
        mSimPeriod = 1 / rate;
    }
}

void SimulationController::ToggleNetStats()
{
    constexpr const char* Channels[] = {"net_bytes_sent",    "net_bytes_received",
                                        "net_messages_sent", "net_messages_received",
                                        "netTargetQueue",    "netRemoteQueue",
                                        "netLocalQueue",     "netPerfectPeriod",
                                        "netTargetPeriod",   "simRate"};
    const bool show = !StatGraph::IsEnabled("netTargetQueue");
    if (show)
    {
        StatGraph::SetVisible(true);
    }
    for (const char* name : Channels)
    {
        StatGraph::SetEnabled(name, show);
    }
    StatGraph::SetEnabled("netCurrentPeriod", true);
}
