#include "match/replay/PlaybackSynchronization.h"

#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "match/replay/PlaybackStream.h"

bool PlaybackSynchronization::GetOutOfSyncReports(std::vector<OutOfSyncReport>& out)
{
    out = mReports;
    return !out.empty();
}

SynchronizationInterface::Result PlaybackSynchronization::GetSyncCommand(SyncCommand& out)
{
    PlaybackRecord record;
    while (mStream.ReadNext(record))
    {
        if (record.kind == PlaybackRecord::GameObjCommand)
        {
            mGameObjCommands.push_back(std::move(record.gameObjCommand));
            continue;
        }
        out = std::move(record.frame);
        CheckSyncChecksum(out);
        return !mReports.empty() && Plat::Options::Exist("replayvalidation") ? Over : Ready;
    }
    dbTimeStampedTracefAux("PlaybackSynchronization::GetSyncCommand - info, recorded game finished.");
    return Over;
}

bool PlaybackSynchronization::GetRecordedGameObjCommands(std::vector<RecordedGameObjCommand>& out)
{
    if (mGameObjCommands.empty())
    {
        return false;
    }
    out = std::move(mGameObjCommands);
    mGameObjCommands.clear();
    return true;
}

void PlaybackSynchronization::SubmitChecksum(uint32_t checksum)
{
    if (mChecksums.empty())
    {
        mChecksums.assign(ChecksumDelay, checksum);
        return;
    }
    mChecksums.pop_front();
    mChecksums.push_back(checksum);
}

void PlaybackSynchronization::CheckSyncChecksum(const SyncCommand& command)
{
    const uint32_t expected = mChecksums.empty() ? 0 : mChecksums.front();
    if (command.checksum == expected)
    {
        return;
    }
    OutOfSyncReport& report = mReports.emplace_back();
    report.frame = command.frame;
    dbTimeStampedTracefAux("REC -- SyncCmd Checksum Error - Frame=%d  sync->checksum=%08Xm_nextChecksum=%08X",
                           command.frame, command.checksum, expected);
}
