#include "match/lockstep/ReceiveQueue.h"

#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "match/lockstep/SynchronizationInterface.h"

void ReceiveQueue::OnReceive(SyncCommand command)
{
    constexpr uint32_t farthest = 500; // frames; no station gets that far ahead of the slowest
    if (mState == STATE_DISCONNECTED)
    {
        dbTimeStampedTracefAux("ReceiveQueue::OnReceive - !!!Received in Disconnected State!!!, %s queue for "
                               "station [%I64u] received sync command, frame [%d], checksum [%d].",
                               mIsLocal ? "local" : "remote", uint64_t(mStation), command.frame,
                               command.checksum);
    }
    if (command.frame < mNextFrame || command.frame - mNextFrame > farthest)
    {
        return;
    }
    const uint32_t frame = command.frame;
    mPending[frame] = {std::move(command), Plat::Time::GetClock().MonotonicMicroseconds()};
}

uint32_t ReceiveQueue::ReadyCount() const
{
    uint32_t count = 0;
    for (const auto& [frame, entry] : mPending)
    {
        if (frame != mNextFrame + count)
        {
            break;
        }
        ++count;
    }
    return count;
}

ReceiveQueue::Entry ReceiveQueue::PopNext()
{
    Entry entry = std::move(mPending.begin()->second);
    mPending.erase(mPending.begin());
    ++mNextFrame;
    mHistory.push_back(entry.command);
    if (mHistory.size() > SynchronizationInterface::ChecksumDelay)
    {
        mHistory.pop_front();
    }
    for (StationCommands& commands : entry.command.stations)
    {
        commands.station = mStation;
    }
    return entry;
}

std::vector<SyncCommand> ReceiveQueue::GetCommandsAfter(uint32_t frame) const
{
    std::vector<SyncCommand> commands;
    for (const SyncCommand& command : mHistory)
    {
        if (command.frame > frame)
        {
            commands.push_back(command);
        }
    }
    for (auto entry = mPending.upper_bound(frame); entry != mPending.end(); ++entry)
    {
        commands.push_back(entry->second.command);
    }
    return commands;
}

void ReceiveQueue::Close(uint32_t lastFrame, uint32_t dropFrame)
{
    mPending.erase(mPending.upper_bound(lastFrame), mPending.end());
    mDropFrame = dropFrame;
    mState = STATE_DISCONNECTED;
}
