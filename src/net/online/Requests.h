#pragma once

#include <memory>
#include <string_view>
#include <utility>

#include "net/core/PostEventAsync.h"

/// The jobs that requests start, all in the network manager's online driver.
namespace Net
{

/// The number of the job. A service may have had none to give: -1 then.
int StartRequest(std::unique_ptr<AsyncJob> job);

/// Without a job the listeners hear of the failure in the next update.
template<class Failure> int StartRequest(std::unique_ptr<AsyncJob> job, Failure failure)
{
    return StartRequest(
        job ? std::move(job)
            : std::make_unique<PostEventAsync>(std::make_unique<Failure>(std::move(failure))));
}

bool IsRequestRunning(std::string_view name, const AsyncJob* except = nullptr);
bool IsRequestRunning(int number);

std::vector<AsyncJob*> FindRequests(std::string_view name);

/// Whether a job of the type's name runs that the test is true for.
template<class Job, class Test> bool IsAnyRequest(Test test)
{
    for (AsyncJob* job : FindRequests(Job::Name))
    {
        if (test(static_cast<Job&>(*job)))
        {
            return true;
        }
    }
    return false;
}

}
