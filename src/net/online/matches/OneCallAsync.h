#pragma once

#include "net/online/session/QuazalAsyncJob.h"

namespace Net
{

/// A job of a logged-in profile that makes one call.
class OneCallAsync : public AsyncJob, protected QuazalAsyncJob
{
public:
    bool Step() final;

protected:
    enum class Start
    {
        Done,
        Later,
        Needless // the job ends without Finish
    };

    explicit OneCallAsync(const char* name) : AsyncJob(name), QuazalAsyncJob(name) {}

    static Quazal::OstraMatchBundlingProtocolClient* Protocol() { return Session().GetMatchProtocol(); }

    /// Traces that the call is on its way.
    Start Started() const;

private:
    virtual Start StartCall() = 0;
    /// Holds the end back.
    virtual bool IsWaiting() { return false; }
    virtual void TraceLostConnection() const;
    virtual void TraceFailedCall() const { mCall.LogResult(GetName()); }
    /// The last thing that the job does, also when the connection is lost.
    virtual void Finish(bool /*succeeded*/) {}

    bool mIsStarted = false;
};

}
