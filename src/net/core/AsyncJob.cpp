#include "net/core/AsyncJob.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"

namespace Net
{

AsyncJob::AsyncJob(std::string name) : mName(std::move(name)) {}

AsyncJob::~AsyncJob()
{
    if (mDriver)
    {
        mDriver->Remove(this);
    }
}

struct AsyncJobDriver::Entry
{
    AsyncJob* job; // null once it was removed
    std::unique_ptr<AsyncJob> owned;
    int number;
    bool isStepping = false;

    /// The job leaves its driver. One that is inside its step must live until that returns.
    void Detach()
    {
        std::exchange(job, nullptr)->mDriver = nullptr;
        if (!isStepping)
        {
            owned.reset();
        }
    }
};

void AsyncJobDriver::RemoveAll()
{
    const auto entries = std::exchange(mEntries, {});
    for (const auto& entry : entries)
    {
        if (entry->owned)
        {
            dbTimeStampedTracefAux(
                "AsyncJobDriver::~AsyncJobDriver() - dynamically allocated job %s is still running",
                entry->job->GetName());
        }
        entry->Detach();
    }
}

int AsyncJobDriver::Start(AsyncJob* job, bool owned)
{
    static int nextNumber = 0;
    if (job->mDriver)
    {
        dbFatalfAux("AsyncJobDriver::StartDynamic - job %s runs already", job->GetName());
    }
    job->mDriver = this;
    mEntries.push_back(
        std::make_shared<Entry>(Entry{job, std::unique_ptr<AsyncJob>(owned ? job : nullptr), nextNumber}));
    return nextNumber++;
}

int AsyncJobDriver::StartDynamicOwned(std::unique_ptr<AsyncJob> job)
{
    if (!job)
    {
        dbFatalfAux("AsyncJobDriver::StartDynamic - null job param");
    }
    return Start(job.release(), true);
}

int AsyncJobDriver::StartJob(AsyncJob* job)
{
    return job ? Start(job, false) : -1;
}

void AsyncJobDriver::Remove(AsyncJob* job)
{
    const auto found = std::find_if(mEntries.begin(), mEntries.end(),
                                    [job](const auto& entry) { return entry->job == job; });
    if (found != mEntries.end())
    {
        const std::shared_ptr<Entry> entry = *found;
        mEntries.erase(found);
        entry->Detach();
    }
}

bool AsyncJobDriver::IsRunning(int number) const
{
    return std::any_of(mEntries.begin(), mEntries.end(),
                       [number](const auto& entry) { return entry->number == number; });
}

bool AsyncJobDriver::HasOtherJobNamed(std::string_view name, const AsyncJob* except) const
{
    return std::any_of(mEntries.begin(), mEntries.end(), [&](const auto& entry) {
        return entry->job != except && entry->job->GetName() == name;
    });
}

std::vector<AsyncJob*> AsyncJobDriver::FindJobsByName(std::string_view name) const
{
    std::vector<AsyncJob*> jobs = GetJobs();
    std::erase_if(jobs, [name](const AsyncJob* job) { return job->GetName() != name; });
    return jobs;
}

std::vector<AsyncJob*> AsyncJobDriver::GetJobs() const
{
    std::vector<AsyncJob*> jobs;
    for (const auto& entry : mEntries)
    {
        jobs.push_back(entry->job);
    }
    return jobs;
}

void AsyncJobDriver::Update()
{
    const auto entries = mEntries; // steps start and remove jobs
    for (const auto& entry : entries)
    {
        if (!entry->job || entry->isStepping)
        {
            continue;
        }
        entry->isStepping = true;
        const bool goesOn = entry->job->Step();
        entry->isStepping = false;
        if (!entry->job)
        {
            entry->owned.reset();
        }
        else if (!goesOn)
        {
            Remove(entry->job);
        }
    }
}

}
