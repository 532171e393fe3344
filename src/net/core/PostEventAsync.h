#pragma once

#include <memory>
#include <utility>

#include "net/core/AsyncJob.h"
#include "net/core/Listener.h"

namespace Net
{

/// Tells an outcome that is known at once in the next update, like any other, and not inside the request.
class PostEventAsync : public AsyncJob
{
public:
    explicit PostEventAsync(std::unique_ptr<Event> event, std::string name = "PostEventAsync")
        : AsyncJob(std::move(name)), mEvent(std::move(event))
    {}

    bool Step() override
    {
        DispatchEvent(*mEvent);
        return false;
    }

private:
    std::unique_ptr<Event> mEvent;
};

}
