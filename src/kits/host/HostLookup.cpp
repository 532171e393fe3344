#include "kits/host/HostLookup.h"

#include <system_error>
#include <thread>

#include "kits/host/Sockets.h"

namespace sock
{

HostLookup::HostLookup(const std::string& name) : mAnswer(std::make_shared<Answer>())
{
    if (Address address; ParseAddress(name, address))
    {
        mAnswer->ip = address.ip;
        mAnswer->isDone = true;
        return;
    }
    try
    {
        // The system's lookup can't be called off, so the thread is left to itself.
        std::thread([answer = mAnswer, name] {
            if (HostInfo host; Resolve(name, host) && !host.addresses.empty())
            {
                answer->ip = host.addresses.front();
            }
            answer->isDone = true;
        }).detach();
    }
    catch (const std::system_error&) // no more threads
    {
        mAnswer->isDone = true;
    }
}

std::optional<uint32_t> HostLookup::GetIp() const
{
    return IsDone() ? mAnswer->ip : std::nullopt;
}

}
