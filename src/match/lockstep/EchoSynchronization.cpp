#include "match/lockstep/EchoSynchronization.h"

SynchronizationInterface::Result EchoSynchronization::GetSyncCommand(SyncCommand& out)
{
    if (mCommands.empty())
    {
        return Waiting;
    }
    out = std::move(mCommands.front());
    mCommands.pop_front();
    return Ready;
}

void EchoSynchronization::SubmitChecksum(uint32_t checksum)
{
    mChecksums.insert(mChecksums.end(), mIsPrimed ? 1 : ChecksumDelay, checksum);
    mIsPrimed = true;
}

bool EchoSynchronization::SendSyncCommand(SyncCommand& command)
{
    if (mChecksums.empty())
    {
        return false;
    }
    command.checksum = mChecksums.front();
    mChecksums.pop_front();
    mCommands.push_back(command);
    return true;
}
