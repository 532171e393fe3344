#include "net/online/matches/OneCallAsync.h"

#include "kits/fault/Fault.h"

namespace Net
{

bool OneCallAsync::Step()
{
    if (bool keepRunning = true; !IsLoggedIn(keepRunning))
    {
        if (!keepRunning)
        {
            TraceLostConnection();
            Finish(false);
        }
        return keepRunning;
    }
    if (!mIsStarted)
    {
        const Start start = StartCall();
        mIsStarted = start == Start::Done;
        return start != Start::Needless;
    }
    if (IsWaiting() || mCall.IsInProgress())
    {
        return true;
    }
    const bool succeeded = mCall.HasSucceeded();
    if (!succeeded)
    {
        TraceFailedCall();
    }
    Finish(succeeded);
    return false;
}

OneCallAsync::Start OneCallAsync::Started() const
{
    dbTimeStampedTracefAux("%s: Call started.", GetName());
    return Start::Done;
}

void OneCallAsync::TraceLostConnection() const
{
    dbTimeStampedTracefAux("%s - lost connection to server", GetName());
}

}
