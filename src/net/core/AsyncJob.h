#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "net/core/Memory.h"

namespace Net
{

class AsyncJobDriver;

/// Work of the network that goes on over many frames: a driver calls Step once per update. Main thread.
class AsyncJob : public NetworkMemoryPool
{
public:
    /// The name tells what kind of work it is; features refuse a request while one of its name runs.
    explicit AsyncJob(std::string name);
    /// Leaves its driver.
    virtual ~AsyncJob();
    AsyncJob(const AsyncJob&) = delete;
    AsyncJob& operator=(const AsyncJob&) = delete;

    /// False when the job is done.
    virtual bool Step() = 0;

    const std::string& GetName() const { return mName; }

private:
    friend class AsyncJobDriver;

    std::string mName;
    AsyncJobDriver* mDriver = nullptr;
};

/// Steps its jobs in the order in which they were started. A step may start and remove jobs, its own
/// included, and may run the driver again: a job that is inside its step is then passed over.
class AsyncJobDriver
{
public:
    AsyncJobDriver() = default;
    virtual ~AsyncJobDriver() { RemoveAll(); }
    AsyncJobDriver(const AsyncJobDriver&) = delete;
    AsyncJobDriver& operator=(const AsyncJobDriver&) = delete;

    /// Each start gets a number of its own, from 0 on, over all drivers. The job's first step comes with the
    /// next update.
    int StartDynamicOwned(std::unique_ptr<AsyncJob> job);
    /// The job stays the caller's. Null gives -1.
    int StartJob(AsyncJob* job);

    /// Takes the job out, and deletes it when it is the driver's; one that is inside its step goes right
    /// after.
    void Remove(AsyncJob* job);
    void RemoveAll();

    bool IsRunning(int number) const;
    bool HasOtherJobNamed(std::string_view name, const AsyncJob* except = nullptr) const;
    std::vector<AsyncJob*> FindJobsByName(std::string_view name) const;
    std::vector<AsyncJob*> GetJobs() const;

    void Update();

private:
    struct Entry;

    int Start(AsyncJob* job, bool owned);

    std::vector<std::shared_ptr<Entry>> mEntries;
};

}
