#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "tools/service/base/Poller.h"

namespace Ostra
{

/// Thrown out of a call that needs a slow hash. The call is undone and made again when the hash is there, so
/// it must change nothing outside the database before its last use of `Secrets`.
struct Postponed
{};

/// Salted, slow hashes of digests and secret answers, computed beside the serving thread.
class Secrets
{
public:
    /// The hashes that were computed for one connection, under fast hashes of what they were computed from.
    struct Memo
    {
        std::map<std::string, std::string> hashes;
        std::function<void()> onReady; // on the serving thread
        uint32_t origin = 0; // the caller's address. Addresses take turns, however much each asks for
    };

    Secrets(Poller& poller, int rounds);
    ~Secrets();

    /// What is to be stored: "rounds:salt:key".
    std::string Hash(const std::shared_ptr<Memo>& memo, const std::string& secret);
    /// False too for an empty or damaged `stored`.
    bool Matches(const std::shared_ptr<Memo>& memo, const std::string& secret, const std::string& stored);

    /// A hash that was asked for has not been handed out yet.
    bool IsBusy() const { return mOutstanding > 0; }

    /// After a call that was not postponed: a salt serves once, and few hashes are worth keeping.
    static void EndCall(Memo& memo);

private:
    struct Job
    {
        std::weak_ptr<Memo> memo;
        std::string name, secret, salt;
        int rounds;
        uint32_t origin = 0;
        std::string result = {};
    };

    const std::string& Recall(Job job);
    void Work(std::stop_token stop);
    void HandOut();

    Poller& mPoller;
    const int mRounds;
    size_t mOutstanding = 0;
    Descriptor mSignal;
    std::mutex mMutex;
    std::condition_variable_any mHasWork;
    std::deque<Job> mWaiting, mDone;
    uint32_t mLastOrigin = 0;
    std::vector<std::jthread> mWorkers;
};

/// Binary. For comparing within the process, never for storing.
std::string FastHash(const std::string& text);

/// In a time that doesn't tell where they differ.
bool AreSecretsEqual(std::string_view first, std::string_view second);

}
