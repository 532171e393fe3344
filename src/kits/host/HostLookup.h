#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace sock
{

/// Finds the address of a host without holding the caller up: the system may take many seconds for a name. An
/// address in digits is its own answer at once. A lookup may be deleted before it has ended.
class HostLookup
{
public:
    explicit HostLookup(const std::string& name);

    bool IsDone() const { return mAnswer->isDone; }

    /// In network order. Empty until the lookup is done, and for a name that is unknown.
    std::optional<uint32_t> GetIp() const;

private:
    struct Answer
    {
        std::optional<uint32_t> ip; // set before isDone
        std::atomic<bool> isDone = false;
    };

    std::shared_ptr<Answer> mAnswer; // shared with the thread that asks the system
};

}
