#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "kits/core/StatGraph.h"
#include "kits/pack/HostInterfaces.h"
#include "match/lockstep/SynchronizationInterface.h"

class Chunky;
class GameRecorder;
class World;
class WorldCommand;
struct GameInfo;

/// The match around the lock-step, which learns here what the commands of the frames don't settle.
class LockstepClient
{
public:
    virtual ~LockstepClient() = default;

    /// Simulation id; 0 without a local player.
    virtual uint32_t GetLocalPlayerId() const = 0;

    virtual void ReplayRecordedCommand(const RecordedGameObjCommand& command) = 0;

    /// A peer is gone. Its players leave the simulation when it comes to this frame.
    virtual void SchedulePeerForDestruction(StationId station, uint32_t frame) = 0;
    virtual void OnPlaybackOver() = 0;
    virtual void OnSyncError(uint32_t frame, StationId station) = 0;
};

/// Brings the players' orders into the simulation, frame by frame.
///
/// Orders wait here until the command of the next frame is made from them. It goes to the synchronisation,
/// and when that gives back what all participants ordered for the next frame, the frame is simulated,
/// recorded, and its checksum returned. Works on World::Current(). Main thread only.
class SimulationController : public CommandInterface
{
public:
    /// More than this many bytes of orders can't be sent for one frame.
    static constexpr size_t MaxCommandBytes = 600;

    /// recorder may be null. All but the synchronisation must outlive the controller.
    SimulationController(std::unique_ptr<SynchronizationInterface> synchronization, GameRecorder* recorder,
                         const GameInfo& info, LockstepClient& client);
    ~SimulationController() override;

    /// Takes the command. Waiting ones that it supersedes are cancelled.
    void QueueCommand(WorldCommand* command) override;

    /// Once per frame of the application; simulates one frame at most. Answers as the last attempt to
    /// simulate did, and false while paused.
    bool Update(float seconds);

    /// The waiting orders, as one chunk of a saved game. Computers give theirs after each frame, so there are
    /// often some.
    void SaveOrders(Chunky& out) const;

    /// Older games have no such chunk: then nothing happens.
    void LoadOrders(Chunky& in);

    /// Offers the waiting orders as the command of the next frame. Always true.
    bool GenerateSyncCmd();

    /// True when the next frame was there and was simulated.
    bool ExecuteFrame();

    void Pause(bool isPaused);
    bool IsPaused() const { return mIsPaused; }

    /// Final for this match.
    void Stop();

    /// Frames a second; anything but a positive number is ignored.
    void SetSimRate(float rate);
    float GetSimRate() const { return 1 / mSimPeriod; }
    float GetSimPeriod() const { return mSimPeriod; } // seconds

    void SetFrameCap(int cap) { mFrameCap = cap == 0 ? 1 : cap; }
    int GetFrameCap() const { return mFrameCap; }

    /// For the first command: the world's current frame + 1.
    void SetNextFrame(uint32_t frame) { mNextFrame = frame; }

    uint32_t GetCommandsSent() const { return mCommandsSent; }
    SynchronizationInterface& GetSynchronization() { return *mSynchronization; }

    /// Shows or hides the network's channels of the statistics graph.
    static void ToggleNetStats();

private:
    using Bytes = std::vector<uint8_t>;
    struct SentFrame
    {
        uint32_t frame, milliseconds;
    };

    void SubmitChecksum();
    void HandleReports();
    void ExecuteCommands(World& world, SyncCommand& command);
    bool ExecuteCommand(World& world, StationId station, std::span<const uint8_t> bytes);
    bool IsSenderGenuine(World& world, StationId station, const Player* sender) const;
    void MeasureLag(uint32_t frame);

    std::unique_ptr<SynchronizationInterface> mSynchronization;
    GameRecorder* mRecorder;
    const GameInfo& mInfo;
    LockstepClient& mClient;

    std::deque<Bytes> mQueue; // serialised commands in order
    uint32_t mNextFrame = 1;
    uint32_t mCommandsSent = 0;
    bool mIsInitialChecksumSent = false;
    bool mIsPaused = false, mIsStopped = false;
    bool mLastResult = true;
    int mFrameCap = 1;

    // Seconds.
    float mSimAccumulator = 0, mSimPeriod = 0.125f;
    float mCommandAccumulator = 0, mCommandPeriod = 0.125f;

    StatGraph::Handle mLagChannel;     // how long the local player's orders travelled
    float mLag = 0;                    // milliseconds
    std::deque<SentFrame> mSentFrames; // that are not simulated yet
};
