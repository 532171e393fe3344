#include "net/online/session/CallJob.h"

#include "kits/fault/Fault.h"

namespace Net
{

void OneCallJob::TraceStart() const
{
    dbTimeStampedTracefAux("%s: Call started.", GetName());
}

void OneCallJob::GiveUp()
{
    dbTimeStampedTracefAux("%s - lost connection to server", GetName());
    Finish(false);
}

bool OneCallJob::Advance()
{
    if (mIsStarted)
    {
        if (IsWaiting())
        {
            return true;
        }
        Finish(CheckCall(mFailureText));
        return false;
    }
    const Readiness readiness = Prepare();
    if (readiness == Readiness::Refused)
    {
        Finish(false);
        return false;
    }
    if (readiness == Readiness::Ready)
    {
        mIsStarted = true;
        StartCall();
    }
    return true;
}

bool BatchJob::Step()
{
    if (bool waits = true; !IsLoggedIn(waits))
    {
        if (waits)
        {
            return true;
        }
    }
    else if (!std::exchange(mIsStarted, true))
    {
        StartCall();
        return true;
    }
    else if (mCall.IsInProgress())
    {
        return true;
    }
    else if (mCall.HasSucceeded())
    {
        StoreResults();
    }
    else
    {
        mCall.LogResult(mFailureText);
    }
    mCache.MarkAllDone(mBatch);
    return false;
}

}
