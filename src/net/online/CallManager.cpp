#include "net/online/CallManager.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "net/core/Clock.h"

namespace Net
{

CallManager::Call::Call(CallManager& owner) : mOwner(owner)
{
    mOwner.mCalls.push_back(this);
}

CallManager::Call::~Call()
{
    std::erase(mOwner.mCalls, this);
}

void CallManager::TerminateAllCalls()
{
    AssertMainThread();
    dbTimeStampedTracefAux("CallManager - terminating all server calls in progress (%d in progress)",
                           mCalls.size());
    for (Call* call : mCalls)
    {
        if (call->IsInProgress())
        {
            call->Reset();
        }
    }
}

bool CallManager::GetLongestCall(std::string& name, uint32_t& milliseconds) const
{
    const uint32_t now = GetElapsedMilliseconds();
    const Call* longest = nullptr;
    for (const Call* call : mCalls)
    {
        if (call->IsInProgress() && (!longest || now - call->startTime > now - longest->startTime))
        {
            longest = call;
        }
    }
    name = longest ? longest->name : std::string();
    milliseconds = longest ? now - longest->startTime : 0;
    return longest;
}

}
