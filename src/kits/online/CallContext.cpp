#include "kits/online/CallContext.h"

#include <chrono>
#include <map>
#include <thread>

namespace
{
std::map<uint32_t, Quazal::ProtocolCallContext*> callsInProgress;
uint32_t lastCallId = 0;

/// `visit` may end the call that it is given.
void VisitCalls(const auto& visit)
{
    for (auto call = callsInProgress.begin(); call != callsInProgress.end();)
    {
        visit(*call++->second);
    }
}
}

namespace Quazal
{

ProtocolCallContext::~ProtocolCallContext()
{
    const OnlineKit::KitLock lock;
    OnlineKit::Calls::End(*this, OnlineKit::Result::Aborted);
}

ProtocolCallContext::State ProtocolCallContext::GetState()
{
    const OnlineKit::KitLock lock;
    if (mAnswer)
    {
        OnlineKit::Calls::ReadAnswer(*this);
    }
    return mState;
}

OnlineKit::ResultCode ProtocolCallContext::GetResultCode()
{
    const OnlineKit::KitLock lock;
    GetState();
    return mCode;
}

void ProtocolCallContext::Wait()
{
    while (OnlineKit::RunPendingWork(), GetState() == CallInProgress)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

bool ProtocolCallContext::MakeAvailable()
{
    const OnlineKit::KitLock lock;
    if (GetState() == CallInProgress)
    {
        return false;
    }
    mState = Available;
    mCode = OnlineKit::Result::Success;
    mMethodId = 0;
    mResults.clear();
    return true;
}

void* ProtocolCallContext::GetResult(size_t position) const
{
    return position < mResults.size() ? mResults[position] : nullptr;
}

}

namespace OnlineKit
{

bool Calls::Begin(Context* context)
{
    if (!context || context->mState != Context::Available)
    {
        return false;
    }
    lastCallId = lastCallId % ~0u + 1;
    context->mCallId = lastCallId;
    return true;
}

void Calls::Start(Context& context, const void* caller, const void* carrier, uint32_t timeoutMs,
                  ResultReader reader)
{
    context.mState = Context::CallInProgress;
    context.mCaller = caller;
    context.mCarrier = carrier;
    context.mDeadline = Quazal::SystemClock::GetTime() + timeoutMs;
    context.mReader = std::move(reader);
    callsInProgress[context.mCallId] = &context;
}

void Calls::End(Context& context, ResultCode code)
{
    if (context.mState == Context::CallInProgress)
    {
        callsInProgress.erase(context.mCallId);
    }
    context.mState = Result::IsError(code) ? Context::CallFailure : Context::CallSuccess;
    context.mCode = code;
    context.mReader = nullptr;
    context.mAnswer.reset();
}

bool Calls::IsWaiting(uint32_t callId)
{
    const auto found = callsInProgress.find(callId);
    return found != callsInProgress.end() && !found->second->mAnswer;
}

void Calls::Answer(const void* carrier, uint32_t callId, ResultCode code, Message results)
{
    if (!IsWaiting(callId))
    {
        return;
    }
    Context& context = *callsInProgress[callId];
    if (context.mCarrier != carrier)
    {
        return;
    }
    if (Result::IsError(code))
    {
        End(context, code);
    }
    else
    {
        context.mAnswer = std::move(results);
    }
}

void Calls::ReadAnswer(Context& context)
{
    Message results = std::move(*context.mAnswer);
    const ResultReader reader = std::move(context.mReader);
    End(context, Result::Success);
    try
    {
        if (reader)
        {
            reader(results);
        }
    }
    catch (const CallError& error)
    {
        End(context, error.code);
    }
}

void Calls::FailAllOn(const void* carrier)
{
    VisitCalls([&](Context& context) {
        if (context.mCarrier == carrier && !context.mAnswer)
        {
            End(context, Result::ConnectionFailure);
        }
    });
}

void Calls::CancelAllOf(const void* caller)
{
    VisitCalls([&](Context& context) {
        if (context.mCaller != caller)
        {
            return;
        }
        End(context, Result::Aborted);
        context.mState = Context::CallCancelled;
    });
}

void Calls::EndOverdue()
{
    const uint64_t now = callsInProgress.empty() ? 0 : Quazal::SystemClock::GetTime();
    VisitCalls([&](Context& context) {
        if (now >= context.mDeadline && !context.mAnswer)
        {
            End(context, Result::CallTimeout);
        }
    });
}

}
