#pragma once

#include <functional>
#include <optional>
#include <stdexcept>

#include "kits/online/Core.h"
#include "kits/online/Message.h"

namespace OnlineKit
{
class Calls;

/// Thrown by a reader of results: the call fails with this code.
struct CallError : std::runtime_error
{
    explicit CallError(ResultCode result) : runtime_error("the service's answer is of no use"), code(result)
    {}
    ResultCode code;
};

/// Writes the results of a call into the caller's variables, on the caller's thread.
using ResultReader = std::function<void(Message& results)>;
}

namespace Quazal
{

class CallContext : public RootObject
{
public:
    virtual ~CallContext() = default;
};

/// One call and what became of it. Every call ends. An answer waits here as bytes and reaches the result
/// variables only when the owner asks for the state, so a context may be deleted with its variables at any
/// time. Used by one thread.
class ProtocolCallContext : public CallContext
{
public:
    enum State
    {
        Available = 0,
        CallInProgress = 1,
        CallSuccess = 2,
        CallFailure = 3,
        CallCancelled = 4
    };

    ProtocolCallContext() = default;
    ~ProtocolCallContext() override;
    ProtocolCallContext(const ProtocolCallContext&) = delete;
    ProtocolCallContext& operator=(const ProtocolCallContext&) = delete;

    State GetState();
    OnlineKit::ResultCode GetResultCode();
    /// Runs the pending work until the call has ended.
    void Wait();

    /// For the next call, without result variables. False while a call is in progress.
    bool MakeAvailable();

    /// New with every call, from 1.
    uint32_t GetCallId() const { return mCallId; }
    /// The method whose results the variables are for, 0 when it was not told.
    uint32_t GetMethodId() const { return mMethodId; }
    void SetMethodId(uint32_t id) { mMethodId = id; }
    void AddResult(void* variable) { mResults.push_back(variable); }
    /// Null when none was given.
    void* GetResult(size_t position) const;

private:
    friend class OnlineKit::Calls;

    State mState = Available;
    OnlineKit::ResultCode mCode = OnlineKit::Result::Success;
    uint32_t mCallId = 0, mMethodId = 0;
    std::vector<void*> mResults;

    const void* mCaller = nullptr;  // what the reader refers to
    const void* mCarrier = nullptr; // what the answer has to come from
    uint64_t mDeadline = 0;
    OnlineKit::ResultReader mReader;
    std::optional<OnlineKit::Message> mAnswer;
};

}

namespace OnlineKit
{

/// The calls in progress. For this layer only, which holds its lock meanwhile.
class Calls
{
public:
    using Context = Quazal::ProtocolCallContext;
    static constexpr uint32_t TimeoutMs = 20'000;

    /// Gives a new call id. False for none, and for a context that is not available.
    static bool Begin(Context* context);
    static void Start(Context& context, const void* caller, const void* carrier, uint32_t timeoutMs,
                      ResultReader reader);
    static void End(Context& context, ResultCode code);

    /// Ignored unless that call waits for an answer from that carrier.
    static void Answer(const void* carrier, uint32_t callId, ResultCode code, Message results);
    static bool IsWaiting(uint32_t callId);

    /// Answers that have come are kept.
    static void FailAllOn(const void* carrier);
    /// Answers that have come are dropped too: the caller is about to go.
    static void CancelAllOf(const void* caller);
    static void EndOverdue();

private:
    friend Context;
    static void ReadAnswer(Context& context);
};

}
