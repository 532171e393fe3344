#pragma once

#include <cstdint>
#include <deque>
#include <map>

#include "match/lockstep/SyncCommand.h"

/// The commands of one station that wait for their frames.
class ReceiveQueue
{
public:
    enum State
    {
        STATE_CONNECTED = 0,
        STATE_CONSOLIDATING = 1, // gone; the others agree on its last command
        STATE_DISCONNECTED = 2   // what is here is all that there will be
    };

    struct Entry
    {
        SyncCommand command;
        int64_t received = 0; // microseconds, monotonic
    };

    ReceiveQueue(StationId station, bool isLocal) : mStation(station), mIsLocal(isLocal) {}

    StationId GetStation() const { return mStation; }
    bool IsLocal() const { return mIsLocal; }
    State GetState() const { return mState; }
    void SetState(State state) { mState = state; }

    /// A later copy replaces an earlier one. Frames that are over, and those far ahead, are passed over.
    void OnReceive(SyncCommand command);

    bool HasNext() const { return !mPending.empty() && mPending.begin()->first == mNextFrame; }

    /// Of the next command; only when there is one.
    const SyncCommand& GetNext() const { return mPending.begin()->second.command; }

    /// How many frames in a row are there, from the next one on.
    uint32_t ReadyCount() const;

    /// Only when there is a next command. All its entries name this station.
    Entry PopNext();

    /// What other peers may lack: the commands after that frame, also those that were taken not long ago.
    std::vector<SyncCommand> GetCommandsAfter(uint32_t frame) const;

    /// The station is gone, and this was its last frame that counts. From the drop frame on its players are
    /// out of the simulation.
    void Close(uint32_t lastFrame, uint32_t dropFrame);
    uint32_t GetDropFrame() const { return mDropFrame; }

private:
    const StationId mStation;
    const bool mIsLocal;
    State mState = STATE_CONNECTED;
    uint32_t mNextFrame = 1;
    uint32_t mDropFrame = 0;
    std::map<uint32_t, Entry> mPending; // by frame
    std::deque<SyncCommand> mHistory;   // the last ones that were taken
};
