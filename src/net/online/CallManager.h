#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "net/core/Memory.h"

namespace Net
{

/// Knows every call to the online service, so that all can be given up at once and a slow one can be shown.
/// It must outlive the calls. Main thread.
class CallManager : public NetworkMemoryPool
{
public:
    /// Belongs to a job, which uses it for one call after the other.
    class Call
    {
    public:
        explicit Call(CallManager& owner);
        virtual ~Call();
        Call(const Call&) = delete;
        Call& operator=(const Call&) = delete;

        virtual bool IsInProgress() const = 0;
        virtual bool HasSucceeded() const = 0;
        /// Gives it up.
        virtual void Reset() = 0;
        virtual void LogResult(std::string_view label) const = 0;

        std::string name;       // of its job
        uint32_t startTime = 0; // see GetElapsedMilliseconds

    private:
        CallManager& mOwner;
    };

    void TerminateAllCalls();
    /// Of those in progress. False: there is none.
    bool GetLongestCall(std::string& name, uint32_t& milliseconds) const;

private:
    std::vector<Call*> mCalls;
};

}
