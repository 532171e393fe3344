#include "net/online/people/CallJob.h"

#include "net/core/NetworkManager.h"
#include "net/features/account/AccountInternal.h"

namespace Net
{

AccountInternal& GetAccountFeature()
{
    return static_cast<AccountInternal&>(*NetworkManager::Get()->GetAccountInterface());
}

const std::u16string& GetLocale()
{
    return NetworkManager::Get()->GetSettings().language;
}

bool OneCallJob::Advance()
{
    if (mIsStarted)
    {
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
